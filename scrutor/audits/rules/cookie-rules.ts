/*
 * Measures the cookies that requests carry, and reports hosts with large ones and static resources
 * that are sent with any. The base class fetches the page's cookies and passes them on only if
 * there are some. Both rules group the requests by host and then visit each match of cookie and
 * request, adding up sizes in a callback. They write their groups once that walk is over.
 */
import { sprintf } from '../../foundation/text/format.ts';
import { bytesToString } from '../../foundation/text/numbers.ts';
import { type Cookie, Cookies } from '../../network/cookies/cookie.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { AuditRule, type RuleSteps } from '../audit-rule.ts';
import { AuditRuleResult } from '../results/audit-results.ts';
import { answerOf, forEach, type Steps } from '../steps.ts';
import { addURLGroup, getDomainToResourcesMap, type RequestsByHost, staticTypes } from './request-groups.ts';

/** Judges the page's cookies by the requests that would carry them. */
abstract class CookieRuleBase extends AuditRule {
  protected override readonly needsPage = true;

  protected *doRun(requests: readonly NetworkRequest[], result: AuditRuleResult): RuleSteps {
    // The second callback settles the question with undefined, which keeps a refusal apart from a
    // page that has no cookies. Without it the rule would go on waiting after a refusal.
    const cookies = yield* answerOf<Cookie[] | undefined>(answered =>
      Cookies.getCookiesAsync(answered, () => answered(undefined)),
    );
    if (!cookies) result.lacksAnswers = true;
    else if (cookies.length) yield* this.processCookies(cookies, requests, result);
    return result;
  }

  /** There is at least one cookie. */
  protected abstract processCookies(
    cookies: Cookie[],
    requests: readonly NetworkRequest[],
    result: AuditRuleResult,
  ): Steps;

  /** Visits every pair of a cookie and a request that carries it, cookie by cookie. */
  protected *mapResourceCookies(
    requestsByHost: RequestsByHost,
    cookies: Cookie[],
    callback: (request: NetworkRequest, cookie: Cookie) => void,
  ): Steps {
    for (const cookie of cookies) {
      const domain = cookie.domain() ?? '';
      for (const [host, requests] of requestsByHost) {
        // Pauses once for each pair of cookie and host, so that a long walk yields even when no
        // domain matches.
        yield;
        // The domain is tested once per host, which spares the test of each request where it
        // cannot match. The full test below is still needed, as requests to one host can differ in
        // path: a cookie for /big goes with e/big but not with e/.
        if (!Cookies.cookieDomainMatchesResourceDomain(domain, host)) continue;
        yield* forEach(requests, request => {
          if (Cookies.cookieMatchesResourceURL(cookie, request.parsedURL)) callback(request, cookie);
        });
      }
    }
  }
}

/** The sizes of some cookies, in bytes. */
class CookieSizes {
  largest = 0;
  private _sum = 0;
  private _count = 0;

  add(cookie: Cookie): void {
    this.largest = Math.max(this.largest, cookie.size());
    this._sum += cookie.size();
    this._count++;
  }

  /**
   * Needs at least one added cookie, as it would otherwise divide zero by zero and give NaN. Both
   * uses keep to this: the page has cookies, and a host gets its entry just before its first
   * cookie.
   */
  get average(): number {
    return Math.round(this._sum / this._count);
  }
}

export class CookieSizeRule extends CookieRuleBase {
  private readonly _maxBytesThreshold = 1000;

  constructor(private readonly _avgBytesThreshold: number) {
    super('http-cookiesize', 'Minimize cookie size');
  }

  protected *processCookies(
    cookies: Cookie[],
    requests: readonly NetworkRequest[],
    result: AuditRuleResult,
  ): Steps {
    const ofPage = new CookieSizes();
    // Here each cookie counts once, whether or not a request carries it.
    for (const cookie of cookies) ofPage.add(cookie);
    result.addChild(
      sprintf('The average cookie size for all requests on this page is %s', bytesToString(ofPage.average)),
    );

    // A cookie counts once for each request that carries it.
    const sizesByHost = new Map<string, CookieSizes>();
    // The grouping in the argument runs to its end before the walk over the pairs begins.
    yield* this.mapResourceCookies(yield* getDomainToResourcesMap(requests), cookies, (request, cookie) => {
      const { host } = request.parsedURL;
      if (!sizesByHost.has(host)) sizesByHost.set(host, new CookieSizes());
      sizesByHost.get(host)!.add(cookie);
    });

    const hosts = [...sizesByHost];
    // Adds one group, largest first, or nothing if no host is over the limit. It sorts the shared
    // array anew for each measure. A host can enter both groups and then adds two to the count:
    // cookies of 1500 and 100 bytes have a largest of 1500 and an average of 800.
    const listHosts = (
      measure: 'largest' | 'average',
      isTooLarge: (size: number) => boolean,
      message: string,
    ) => {
      hosts.sort(([, a], [, b]) => b[measure] - a[measure]);
      const listed = hosts.filter(([, sizes]) => isTooLarge(sizes[measure]));
      if (!listed.length) return;
      const group = result.addChild(message, true);
      for (const [host, sizes] of listed)
        group.addChild(`${AuditRuleResult.resourceDomain(host)}: ${bytesToString(sizes[measure])}`);
      result.violationCount += listed.length;
    };
    listHosts(
      'largest',
      size => size > this._maxBytesThreshold,
      'The following domains have a cookie size in excess of 1KB. This is harmful because requests with cookies larger than 1KB typically cannot fit into a single network packet.',
    );
    listHosts(
      'average',
      size => size > this._avgBytesThreshold && size < this._maxBytesThreshold,
      sprintf(
        'The following domains have an average cookie size in excess of %d bytes. Reducing the size of cookies for these domains can reduce the time it takes to send requests.',
        this._avgBytesThreshold,
      ),
    );
  }
}

export class StaticCookielessRule extends CookieRuleBase {
  constructor(private readonly _minResources: number) {
    super('http-staticcookieless', 'Serve static content from a cookieless domain');
  }

  protected *processCookies(
    cookies: Cookie[],
    requests: readonly NetworkRequest[],
    result: AuditRuleResult,
  ): Steps {
    // Addresses count once, but the bytes are added for every request and cookie: six requests to
    // five addresses with a 50-byte cookie make 300 bytes.
    const urls = new Set<string>();
    let totalBytes = 0;
    const requestsByHost = yield* getDomainToResourcesMap(requests, staticTypes);
    yield* this.mapResourceCookies(requestsByHost, cookies, (request, cookie) => {
      urls.add(request.url);
      totalBytes += cookie.size();
    });
    // Compares different addresses that carried a cookie, not requests, so polling one picture
    // never reaches the limit.
    if (urls.size < this._minResources) return;
    const message = sprintf(
      '%s of cookies were sent with the following static resources. Serve these static resources from a domain that does not set cookies:',
      bytesToString(totalBytes),
    );
    yield* addURLGroup(result, message, urls);
  }
}
