import type { Progress } from '../foundation/progress.ts';
import type { NetworkRequest } from '../network/request/network-request.ts';
import type { AuditRule, RuleResultCallback } from './audit-rule.ts';
import type { Severity } from './results/audit-results.ts';

/** What the launcher offers and the controller runs: a built-in category, or one of an extension. */
export interface RunnableCategory {
  readonly id: string;
  readonly displayName: string;
  /** Without a page it has nothing to look at. */
  readonly needsPage?: boolean;
  /**
   * `requests` is shared with the other categories of the run. The progress is this category's own, and fires
   * "Canceled" when the run is stopped; the category then need not call back any more.
   */
  run(
    requests: readonly NetworkRequest[],
    ruleResultCallback: RuleResultCallback,
    categoryDoneCallback: () => void,
    progress: Progress,
  ): void;
}

/** A list of rules, made at the first run and kept for the later ones. */
export abstract class AuditCategory implements RunnableCategory {
  /** Given by whoever registers the category. */
  id = '';
  private readonly _rules: AuditRule[] = [];

  constructor(readonly displayName: string) {}

  /** Adds the rules, at least one. */
  protected abstract initialize(): void;

  protected addRule(rule: AuditRule, severity: Severity): void {
    rule.severity = severity;
    this._rules.push(rule);
  }

  run(
    requests: readonly NetworkRequest[],
    ruleResultCallback: RuleResultCallback,
    categoryDoneCallback: () => void,
    progress: Progress,
  ): void {
    if (!this._rules.length) this.initialize();
    let rulesLeft = this._rules.length;
    progress.setTotalWork(rulesLeft);
    const report: RuleResultCallback = result => {
      ruleResultCallback(result);
      progress.worked();
      if (--rulesLeft === 0) categoryDoneCallback();
    };
    for (const rule of this._rules) rule.run(requests, report, progress);
  }
}
