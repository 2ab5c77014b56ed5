import { sprintf } from '../../foundation/text/format.ts';
import { bytesToString } from '../../foundation/text/numbers.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { type ResourceType, resourceTypes } from '../../network/resource-type.ts';
import { AuditRule, type RuleSteps } from '../audit-rule.ts';
import { AuditRuleResult } from '../results/audit-results.ts';
import { forEach } from '../steps.ts';
import { addURLGroup, getDomainToResourcesMap, staticTypes } from './request-groups.ts';

/** Up to so many bytes, compression costs more than it saves. */
const tooSmallToCompress = 150;

const compressedEncoding = /\b(?:gzip|deflate|br|zstd)\b/i;

/** A host that needs no lookup. */
const IPAddressRegexp = /^(?:\d{1,3}(?:\.\d{1,3}){3}|\[.*\])$/;

export class GzipRule extends AuditRule {
  constructor() {
    super('network-gzip', 'Enable gzip compression');
  }

  protected *doRun(requests: readonly NetworkRequest[], result: AuditRuleResult): RuleSteps {
    const savings = new Map<string, number>();
    let total = 0;
    yield* forEach(requests, request => {
      if (request.cached || request.statusCode === 304) return;
      if (!this._shouldCompress(request) || this._isCompressed(request)) return;
      const saving = (2 * request.resourceSize) / 3;
      savings.set(request.url, (savings.get(request.url) ?? 0) + saving);
      total += saving;
    });
    if (!total) return undefined;

    const summary = result.addChild(
      sprintf(
        'Compressing the following resources with gzip could reduce their transfer size by about two thirds (~%s):',
        bytesToString(total),
      ),
      true,
    );
    yield* forEach(savings, ([url, saving]) =>
      summary.addFormatted('%r could save ~%s', url, () => bytesToString(saving)),
    );
    result.violationCount = savings.size;
    return result;
  }

  private _shouldCompress(request: NetworkRequest): boolean {
    return (
      request.type.isTextType() && request.resourceSize > tooSmallToCompress && request.parsedURL.host !== ''
    );
  }

  private _isCompressed(request: NetworkRequest): boolean {
    return compressedEncoding.test(request.responseHeaderValue('Content-Encoding') ?? '');
  }
}

/** Reports once some host is two above the allowance, and then names all that are above it. */
abstract class CombineExternalResourcesRule extends AuditRule {
  constructor(
    id: string,
    name: string,
    private readonly _type: ResourceType,
    private readonly _resourceTypeName: string,
    private readonly _allowedPerDomain: number,
  ) {
    super(id, name);
  }

  protected *doRun(requests: readonly NetworkRequest[], result: AuditRuleResult): RuleSteps {
    const summary = result.addChild(
      'There are multiple resources served from same domain. Consider combining them into as few files as possible.',
      true,
    );
    let penalty = 0;
    for (const [host, ofHost] of yield* getDomainToResourcesMap(requests, [this._type])) {
      const urls = new Set<string>();
      yield* forEach(ofHost, request => urls.add(request.url));
      yield;
      const extra = urls.size - this._allowedPerDomain;
      if (extra <= 0) continue;
      penalty += extra - 1;
      const domain = AuditRuleResult.resourceDomain(host);
      summary.addChild(sprintf('%d %s resources served from %s.', urls.size, this._resourceTypeName, domain));
      result.violationCount += urls.size;
    }
    return penalty ? result : undefined;
  }
}

export class CombineJsResourcesRule extends CombineExternalResourcesRule {
  constructor(allowedPerDomain: number) {
    super(
      'page-externaljs',
      'Combine external JavaScript',
      resourceTypes.Script,
      'JavaScript',
      allowedPerDomain,
    );
  }
}

export class CombineCssResourcesRule extends CombineExternalResourcesRule {
  constructor(allowedPerDomain: number) {
    super('page-externalcss', 'Combine external CSS', resourceTypes.Stylesheet, 'CSS', allowedPerDomain);
  }
}

export class MinimizeDnsLookupsRule extends AuditRule {
  constructor(private readonly _hostCountThreshold: number) {
    super('network-minimizelookups', 'Minimize DNS lookups');
  }

  protected *doRun(requests: readonly NetworkRequest[], result: AuditRuleResult): RuleSteps {
    const summary = result.addChild(
      'The following domains only serve one resource each. If possible, avoid the extra DNS lookups by serving these resources from existing domains.',
    );
    yield* forEach(yield* getDomainToResourcesMap(requests), ([host, ofHost]) => {
      if (ofHost.length > 1 || !host || IPAddressRegexp.test(host)) return;
      summary.addSnippet(host);
      result.violationCount++;
    });
    return result.violationCount > this._hostCountThreshold ? result : undefined;
  }
}

export class ParallelizeDownloadRule extends AuditRule {
  constructor(
    private readonly _optimalHostnameCount: number,
    private readonly _minRequestThreshold: number,
    private readonly _minBalanceThreshold: number,
  ) {
    super('network-parallelizehosts', 'Parallelize downloads across hostnames');
  }

  protected *doRun(requests: readonly NetworkRequest[], result: AuditRuleResult): RuleSteps {
    const hosts = [...(yield* getDomainToResourcesMap(requests, staticTypes))]
      .sort(([, a], [, b]) => b.length - a.length)
      .slice(0, this._optimalHostnameCount);
    if (!hosts.length) return undefined;

    const [[host, busiest]] = hosts;
    const above = busiest.length - this._minRequestThreshold;
    const total = hosts.reduce((sum, [, ofHost]) => sum + ofHost.length, 0);
    const average = Math.max(total / this._optimalHostnameCount, 1);
    if (above <= 0 || above / average - 1 < this._minBalanceThreshold) return undefined;

    const message = sprintf(
      'This page makes %d parallelizable requests to %s. Increase download parallelization by distributing the following requests across multiple hostnames.',
      busiest.length,
      host,
    );
    yield* addURLGroup(
      result,
      message,
      busiest.map(request => request.url),
    );
    return result;
  }
}
