import type { Progress } from '../foundation/progress.ts';
import { Velsor } from '../foundation/velsor.ts';
import { postTask } from '../host/post-task.ts';
import type { NetworkRequest } from '../network/request/network-request.ts';
import { AuditRuleResult, Severity, SeverityOrder } from './results/audit-results.ts';
import { performSteps, type Steps } from './steps.ts';

/** A rule's report. Nothing, and a result without children, both mean that it has found nothing. */
export type RuleResultCallback = (result: AuditRuleResult | undefined) => void;

/** The work of a rule, which ends with its report. */
export type RuleSteps = Steps<AuditRuleResult | undefined>;

/** Up to so many requests all rules together are done within a frame or two. */
const shortLog = 1000;

/** One check. The object serves every run, and a stopped run may overlap the next: keep no state between steps. */
export abstract class AuditRule {
  static readonly Severity = Severity;
  static readonly SeverityOrder = SeverityOrder;

  /** Such a rule is not started without a page: a backend that knows only traffic might never answer it. */
  protected readonly needsPage: boolean = false;
  private _severity: Severity | undefined;

  constructor(
    readonly id: string,
    readonly displayName: string,
  ) {}

  set severity(severity: Severity) {
    this._severity = severity;
  }

  /** Reports exactly once, unless the progress is cancelled. An exception is logged and counts as no finding. */
  run(requests: readonly NetworkRequest[], callback: RuleResultCallback, progress: Progress): void {
    if (progress.isCanceled()) return;
    if (this.needsPage && !Velsor.resourceTreeModel.mainFrame) {
      callback(undefined);
      return;
    }
    const result = new AuditRuleResult(this.displayName);
    result.severity = this._severity;
    const report: RuleResultCallback = found => callback(found ?? (result.lacksAnswers ? result : undefined));
    const start = () => performSteps(this.doRun(requests, result), progress, report);
    // Over a long log the first slices of all rules would add up to one long task.
    if (requests.length > shortLog) postTask(start);
    else start();
  }

  /** Adds the findings below `result`, which bears the rule's name and severity. */
  protected abstract doRun(requests: readonly NetworkRequest[], result: AuditRuleResult): RuleSteps;
}
