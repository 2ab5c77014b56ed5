import type { RunnableCategory } from '../../audits/audit-category.ts';
import type { RuleResultCallback } from '../../audits/audit-rule.ts';
import { type AuditValue, auditFormatters } from '../../audits/results/audit-formatters.ts';
import { AuditRuleResult } from '../../audits/results/audit-results.ts';
import type { Progress } from '../../foundation/progress.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { isRecord, listOf } from '../../protocol/foreign.ts';
import { AuditSeverity, Events } from '../messages.ts';
import type { ClientObjects } from '../server/client-objects.ts';
import { ExtensionStatus, Refusal } from '../server/extension-status.ts';
import type { Subscriptions } from '../server/subscriptions.ts';
import { ExtensionAuditFormatters } from './extension-audit-formatters.ts';

export interface CategoryRecord {
  id: string;
  displayName: string;
  /** Of the extension that has added it. */
  origin: string;
  /** A run ends by itself with so many results. */
  resultCount: number | undefined;
}

let lastRunNumber = 0;

/** A category of the Audits panel whose findings come from an extension. */
export class ExtensionAuditCategory implements RunnableCategory {
  readonly id: string;
  readonly displayName: string;
  private readonly _runs = new Set<ExtensionAuditCategoryResults>();

  constructor(
    private readonly _record: CategoryRecord,
    private readonly _objects: ClientObjects,
    private readonly _subscriptions: Subscriptions,
  ) {
    this.id = _record.id;
    this.displayName = _record.displayName;
  }

  run(
    _requests: unknown,
    ruleResultCallback: RuleResultCallback,
    categoryDoneCallback: () => void,
    progress: Progress,
  ): void {
    const id = this._nextRunId();
    const forget = () => {
      this._objects.remove(id);
      this._runs.delete(auditRun);
    };
    const ended = () => {
      forget();
      categoryDoneCallback();
    };
    const make = () => new ExtensionAuditCategoryResults(this._record, ruleResultCallback, ended, progress);
    const auditRun = this._objects.create(id, this._record.origin, make);
    this._runs.add(auditRun);
    progress.addEventListener('Canceled', forget);

    const topic = Events.AuditStarted + this.id;
    if (this._subscriptions.hasSubscribers(topic)) this._subscriptions.post(topic, id);
    else auditRun.breakOff();
  }

  /** The page that would have ended them has gone. */
  breakOffRuns(): void {
    for (const auditRun of this._runs) auditRun.breakOff();
  }

  /** Pages choose the ids of their objects, and may have taken the next one. */
  private _nextRunId(): string {
    const id = `${this.id}-${++lastRunNumber}`;
    return this._objects.has(id) ? this._nextRunId() : id;
  }
}

/** One run of such a category. It has no time limit: the extension ends it, or the user's "Stop". */
export class ExtensionAuditCategoryResults {
  /** Without something that the extension wanted to report, the run does not pass for all that there is. */
  isWhole = true;
  private _actualResults = 0;

  constructor(
    private readonly _category: CategoryRecord,
    private readonly _ruleResultCallback: RuleResultCallback,
    private readonly _doneCallback: () => void,
    private readonly _progress: Progress,
  ) {
    _progress.setTotalWork(1);
  }

  /** Values and severity are checked when they are shown. Details that are no tree of nodes refuse the request. */
  addResult(displayName: string, description: unknown, severity: unknown, details: unknown): void {
    const result = new AuditRuleResult(displayName);
    result.addChild(description as AuditValue);
    result.severity = severity;
    if (details !== undefined && details !== null) this._addNode(result, details);
    this._ruleResultCallback(result);

    const { resultCount = 0 } = this._category;
    if (!(resultCount > 0)) return;
    this.updateProgress(Math.min(++this._actualResults / resultCount, 1));
    if (this._actualResults === resultCount) this.done();
  }

  /** From 0 to 1. */
  updateProgress(progress: number): void {
    this._progress.setWorked(progress);
  }

  /** For a run that its extension cannot finish. */
  breakOff(): void {
    this.isWhole = false;
    this.done();
  }

  done(): void {
    if (!this.isWhole) this._sayThatItIsNotWhole();
    this._progress.done();
    this._doneCallback();
  }

  private _sayThatItIsNotWhole(): void {
    const result = new AuditRuleResult(UIString('This audit was not finished'));
    result.addChild(UIString('Its extension has failed or gone: there may be more to report.'));
    result.severity = AuditSeverity.Warning;
    this._ruleResultCallback(result);
  }

  private _addNode(parent: AuditRuleResult, node: unknown): void {
    if (!isRecord(node)) throw new Refusal(ExtensionStatus.E_BADARGTYPE('details', typeof node, 'object'));
    const value = auditFormatters.partiallyApply(ExtensionAuditFormatters, this._category, node.contents);
    const row = parent.addChild(value, node.expanded === true);
    for (const child of listOf(node.children)) this._addNode(row, child);
  }
}
