/*
 * Judges from the response headers how well browsers and proxies can cache what was loaded. The
 * base class sorts the requests into cacheable and explicitly non-cacheable responses, then lets
 * the concrete rule run its checks over them. Each check that finds something adds a group of
 * addresses to the result. All checks of a run share one set of addresses, from which the final
 * count is taken.
 */
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { AuditRule, type RuleSteps } from '../audit-rule.ts';
import type { AuditRuleResult } from '../results/audit-results.ts';
import { forEach, type Steps } from '../steps.ts';
import { addURLGroup } from './request-groups.ts';
import { isCacheableResource, ResponseCaching } from './response-caching.ts';

/** The result of one run, and the addresses that stand in any of its groups. */
interface Findings {
  result: AuditRuleResult;
  urls: Set<string>;
}

abstract class CacheControlRule extends AuditRule {
  /**
   * Thirty days, which makes 2,592,000,000 milliseconds.
   */
  static readonly MillisPerMonth = 1000 * 60 * 60 * 24 * 30;

  protected *doRun(requests: readonly NetworkRequest[], result: AuditRuleResult): RuleSteps {
    const cacheable: ResponseCaching[] = [];
    const nonCacheable: ResponseCaching[] = [];
    yield* forEach(requests, request => {
      // Requests that fail this test enter neither list, so no check ever sees them.
      if (!isCacheableResource(request)) return;
      const response = new ResponseCaching(request);
      (response.isExplicitlyNonCacheable ? nonCacheable : cacheable).push(response);
    });
    const findings: Findings = { result, urls: new Set() };
    // The groups appear in the report in the order in which the checks run, with the non-cacheable
    // ones last.
    yield* this.runChecks(cacheable, findings);
    yield* this.handleNonCacheableResources(nonCacheable, findings);
    // An address may stand in several groups, and is one finding all the same.
    result.violationCount = findings.urls.size;
    return result;
  }

  /**
   * Gets only responses that are not explicitly non-cacheable, so the checks need not test for
   * that again.
   */
  protected abstract runChecks(responses: ResponseCaching[], findings: Findings): Steps;

  /**
   * Does nothing unless overridden, which is why the proxy rule stays silent about these
   * responses.
   */
  protected *handleNonCacheableResources(_responses: ResponseCaching[], _findings: Findings): Steps {}

  /** Lists the addresses for which the check holds, each once, however often it was fetched. */
  protected *execCheck(
    messageText: string,
    check: (response: ResponseCaching) => boolean,
    responses: ResponseCaching[],
    findings: Findings,
  ): Steps {
    // This set belongs to one group and keeps the order of first appearance. The shared set beside
    // it collects across groups: an address listed by two checks is in both groups but counts
    // once.
    const urls = new Set<string>();
    yield* forEach(responses, response => {
      if (!check(response)) return;
      urls.add(response.url);
      findings.urls.add(response.url);
    });
    // Without this test a check that finds nothing would leave a heading with no addresses.
    if (urls.size) yield* addURLGroup(findings.result, messageText, urls);
  }
}

export class BrowserCacheControlRule extends CacheControlRule {
  constructor() {
    super('http-browsercache', 'Leverage browser caching');
  }

  protected *runChecks(responses: ResponseCaching[], findings: Findings): Steps {
    const month = CacheControlRule.MillisPerMonth;
    // The lower bound is excluded and the upper one included, so adjoining ranges never claim the
    // same response twice. A lifetime of exactly one month is not greater than a month and falls
    // into the range below it.
    const isFreshBetween = (least: number, most: number) => (response: ResponseCaching) =>
      !response.setsCookie &&
      response.freshnessLifetimeGreaterThan(least) &&
      !response.freshnessLifetimeGreaterThan(most);

    yield* this.execCheck(
      'The following resources are missing a cache expiration. Resources that do not specify an expiration may not be cached by browsers:',
      response => !response.setsCookie && !response.hasExplicitExpiration,
      responses,
      findings,
    );
    // Does not look at the lifetime beyond its being positive, so a response listed here can
    // appear again in one of the two groups below.
    yield* this.execCheck(
      'The following resources specify a "Vary" header that disables caching in most versions of Internet Explorer:',
      response => response.freshnessLifetimeGreaterThan(0) && response.hasUnusualVary,
      responses,
      findings,
    );
    yield* this.execCheck(
      'The following cacheable resources have a short freshness lifetime:',
      isFreshBetween(0, month),
      responses,
      findings,
    );
    // Covers lifetimes above 30 and up to 330 days. Anything longer is near enough to a year and
    // is not listed.
    yield* this.execCheck(
      'To further improve cache hit rate, specify an expiration one year in the future for the following cacheable resources:',
      isFreshBetween(month, 11 * month),
      responses,
      findings,
    );
  }

  protected override handleNonCacheableResources(responses: ResponseCaching[], findings: Findings): Steps {
    // Hands back the generator without running it; the base class drives it with its own yield*.
    // Every response was already selected there, so the check accepts all.
    return this.execCheck(
      'The following resources are explicitly non-cacheable. Consider making them cacheable if possible:',
      () => true,
      responses,
      findings,
    );
  }
}

export class ProxyCacheControlRule extends CacheControlRule {
  constructor() {
    super('http-proxycache', 'Leverage proxy caching');
  }

  protected *runChecks(responses: ResponseCaching[], findings: Findings): Steps {
    // Responses that set a cookie are left to the last check, so this group and that one never
    // share a response.
    yield* this.execCheck(
      'Resources with a "?" in the URL are not cached by most proxy caching servers:',
      response => response.hasQuery && !response.setsCookie && response.isPubliclyCacheable,
      responses,
      findings,
    );
    // Compressible responses are left out, so a script or style sheet without the header is not
    // named here, while a picture is.
    yield* this.execCheck(
      'Consider adding a "Cache-Control: public" header to the following resources:',
      response => !response.isCompressible && !response.saysPublic && !response.setsCookie,
      responses,
      findings,
    );
    yield* this.execCheck(
      'The following publicly cacheable resources contain a Set-Cookie header. This security vulnerability can cause cookies to be shared by multiple users.',
      response => response.setsCookie && response.isPubliclyCacheable,
      responses,
      findings,
    );
  }
}
