import type { NetworkRequest } from '../../network/request/network-request.ts';
import { type ResourceType, resourceTypes } from '../../network/resource-type.ts';
import type { AuditRuleResult } from '../results/audit-results.ts';
import { forEach, type Steps } from '../steps.ts';

/** Hosts stand in the order of their first request, requests in that of the log. A host may be empty. */
export type RequestsByHost = Map<string, NetworkRequest[]>;

/** What a page can fetch from anywhere, and in any order. */
export const staticTypes = [resourceTypes.Stylesheet, resourceTypes.Image];

/** Without `types` all count. What has no absolute address is left out. */
export function* getDomainToResourcesMap(
  requests: readonly NetworkRequest[],
  types?: readonly ResourceType[],
): Steps<RequestsByHost> {
  const groups: RequestsByHost = new Map();
  yield* forEach(requests, request => {
    if (types && !types.includes(request.type)) return;
    const { isValid, host } = request.parsedURL;
    if (!isValid) return;
    const group = groups.get(host);
    if (group) group.push(request);
    else groups.set(host, [request]);
  });
  return groups;
}

/** Writes an explanation with its addresses below it, and counts them as findings. */
export function* addURLGroup(result: AuditRuleResult, message: string, urls: Iterable<string>): Steps {
  const group = result.addChild(message, true);
  yield* forEach(urls, url => {
    group.addURL(url);
    result.violationCount++;
  });
}
