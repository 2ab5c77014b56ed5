import { format, standardFormatters } from '../../foundation/text/format.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { displayNameForURL } from '../../network/page/url-display.ts';
import { linkifyURLAsNode, type ResourceLink } from '../../ui/link/links.ts';
import type { AuditValue, DeferredValue } from './audit-formatters.ts';

export const Severity = { Info: 'info', Warning: 'warning', Severe: 'severe' } as const;
export type Severity = (typeof Severity)[keyof typeof Severity];

/** The smaller stands first. */
export const SeverityOrder: Readonly<Record<Severity, number>> = { severe: 1, warning: 2, info: 3 };

type Substitution = string | number | Node | DeferredValue;

/** What one category has found in one run. */
export class AuditCategoryResult {
  /** In the order of their coming, until they are shown. */
  readonly ruleResults: AuditRuleResult[] = [];
  /** The page has refused something that a rule had to know. */
  lacksAnswers = false;

  constructor(
    readonly title: string,
    /** The category needs a page, and there was none. */
    readonly lackedPage = false,
  ) {}

  addRuleResult(ruleResult: AuditRuleResult): void {
    this.ruleResults.push(ruleResult);
  }
}

/** A line of a report, and those below it. Few of a long log's findings are ever shown, so none holds an element. */
export class AuditRuleResult {
  /** Only of a top line. An extension may send any value; what is no `Severity` is shown as none. */
  severity: unknown;
  /** Shown beside a text, unless it is 0. */
  violationCount = 0;
  /** The page has refused something that the rule had to know: it may have missed findings. */
  lacksAnswers = false;
  /** Absent until the first is added. */
  children: AuditRuleResult[] | undefined;

  constructor(
    public value: AuditValue,
    readonly expanded = false,
    readonly className?: string,
  ) {}

  static linkifyDisplayName(url: string): ResourceLink {
    return linkifyURLAsNode(url, displayNameForURL(url));
  }

  static resourceDomain(domain: string | undefined): string {
    return domain || UIString('[empty domain]');
  }

  addChild(value: AuditValue, expanded?: boolean, className?: string): AuditRuleResult {
    const child = new AuditRuleResult(value, expanded, className);
    this.children ??= [];
    this.children.push(child);
    return child;
  }

  addURL(url: string): AuditRuleResult {
    return this.addChild(() => AuditRuleResult.linkifyDisplayName(url));
  }

  addURLs(urls: Iterable<string>): void {
    for (const url of urls) this.addURL(url);
  }

  addSnippet(snippet: string): AuditRuleResult {
    return this.addChild(snippet, false, 'source-code');
  }

  /** "%r" shows an address as a link. "%s" also takes a node, or a function that is called when the line is shown. */
  addFormatted(template: string, ...substitutions: Substitution[]): AuditRuleResult {
    return this.addChild(() => formatAsFragment(template, substitutions));
  }
}

const formatters = {
  ...standardFormatters,
  r: (url: unknown) => AuditRuleResult.linkifyDisplayName(String(url)),
};

function formatAsFragment(template: string, substitutions: Substitution[]): DocumentFragment {
  const values = substitutions.map(value => (typeof value === 'function' ? value() : value));
  const append = (fragment: DocumentFragment, piece: unknown) => {
    fragment.append(piece instanceof Node ? piece : String(piece));
    return fragment;
  };
  const { formattedResult } = format(template, values, formatters, new DocumentFragment(), append);
  formattedResult.normalize();
  return formattedResult;
}
