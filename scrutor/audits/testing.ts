import { NetworkRequest } from '../network/request/network-request.ts';
import { resourceTypes } from '../network/resource-type.ts';
import type { TestBackend } from '../network/testing.ts';
import { ProgressIndicator } from '../ui/bar/progress-indicator.ts';
import type { AuditRule } from './audit-rule.ts';
import { auditFormatters } from './results/audit-formatters.ts';
import type { AuditRuleResult } from './results/audit-results.ts';

export interface Exchange {
  method?: string;
  status?: number;
  type?: keyof typeof resourceTypes;
  size?: number;
  cached?: boolean;
  headers?: Record<string, string>;
}

/** By default a GET that was answered 200 with 300 bytes of script. */
export function exchange(url: string, fields: Exchange = {}): NetworkRequest {
  const { method = 'GET', status = 200, type = 'Script', size = 300, cached = false, headers = {} } = fields;
  return Object.assign(new NetworkRequest(url, url, '', '', ''), {
    requestMethod: method,
    statusCode: status,
    type: resourceTypes[type],
    resourceSize: size,
    cached,
    responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
  });
}

export function exchanges(
  count: number,
  url: (index: number) => string,
  fields?: Exchange,
): NetworkRequest[] {
  return Array.from({ length: count }, (_, index) => exchange(url(index), fields));
}

/** The rule's report, or none where the run would keep nothing of it. */
export function runRule(
  rule: AuditRule,
  requests: NetworkRequest[] = [],
  progress = new ProgressIndicator(),
): Promise<AuditRuleResult | undefined> {
  return new Promise(resolve => rule.run(requests, result => resolve(result?.children && result), progress));
}

/** The texts below a result, indented by their depth; a link stands there as its target in angle brackets. */
export function linesOf(result: AuditRuleResult | undefined, indent = ''): string[] {
  return (result?.children ?? []).flatMap(child => {
    const line = document.createElement('div');
    line.append(auditFormatters.apply(child.value));
    for (const link of line.querySelectorAll('a')) link.replaceWith(`<${link.getAttribute('href')}>`);
    return [indent + line.textContent.replaceAll('\u2009', ' '), ...linesOf(child, `${indent}  `)];
  });
}

export type Answers = Record<string, (params: Record<string, unknown>) => object | string>;

/** Answers until the rule has reported, the newest command first. What has no answer is refused. */
export async function answerRule(
  backend: TestBackend,
  rule: AuditRule,
  answers: Answers,
  requests?: NetworkRequest[],
): Promise<{ result: AuditRuleResult | undefined; mostUnderWay: number }> {
  backend.commands.length = 0;
  let hasReported = false;
  const report = runRule(rule, requests).finally(() => {
    hasReported = true;
  });
  let mostUnderWay = 0;
  while (!hasReported) {
    while (backend.commands.length) {
      mostUnderWay = Math.max(mostUnderWay, backend.commands.length);
      // The backend answers the first of a name.
      backend.commands.unshift(backend.commands.pop()!);
      const [{ method, params = {} }] = backend.commands;
      backend.answer(method, answers[method]?.(params) ?? 'Refused');
    }
    await new Promise(resolve => setTimeout(resolve));
  }
  return { result: await report, mostUnderWay };
}
