/*
 * Turns a list of category ids into one run over the recorded requests, either at once or after a
 * page reload. While a reload is pending, a single stored callback stands for the waiting run, and
 * page events or a closed backend settle it. During the run each category reports into a result of
 * its own, and the panel gets them all together when the last category is done.
 */
import { CompositeProgress, type Progress } from '../foundation/progress.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { userMetrics } from '../foundation/user-metrics.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import type { RunnableCategory } from './audit-category.ts';
import type { RuleResultCallback } from './audit-rule.ts';
import type { AuditsPanel } from './audits-panel.ts';
import { AuditCategoryResult } from './results/audit-results.ts';

/** Carries out runs and hands their results to the panel. A run whose progress is cancelled is never delivered. */
export class AuditController {
  /** Starts the run that waits for the page to load, or ends it when the page has stayed. */
  private _pageReloadCallback: ((isLoaded: boolean) => void) | undefined;

  constructor(private readonly _auditsPanel: AuditsPanel) {
    Velsor.resourceTreeModel.addEventListener('Load', () => {
      // A load reported while the page is being left does not count as the awaited one.
      if (!Velsor.resourceTreeModel.isLeavingPage) this._reloadEnded(true);
    });
    Velsor.resourceTreeModel.addEventListener('ReloadRefused', () => this._reloadEnded(false));
    ScrutorBackend.whenClosed(() => this._reloadEnded(false));
  }

  /** Unless `runImmediately`, the page is reloaded first; `startedCallback` tells when that is over. */
  initiateAudit(
    categoryIds: readonly string[],
    progress: Progress,
    runImmediately: boolean,
    startedCallback: () => void,
    finishedCallback: () => void,
  ): void {
    // Unknown ids are dropped. If none is left, neither callback is called.
    const categories = categoryIds.flatMap(id => this._auditsPanel.getCategory(id) ?? []);
    if (!categories.length) return;
    const start = () => {
      startedCallback();
      this._executeAudit(categories, progress, finishedCallback);
    };
    userMetrics.AuditsStarted.record();
    if (runImmediately) {
      start();
      return;
    }
    const reloadEnded = (isLoaded: boolean) => (isLoaded ? start() : finishedCallback());
    // Stored before the reload is requested, so that even an immediate refusal finds it. A later
    // waiting run takes the place of an earlier one.
    this._pageReloadCallback = reloadEnded;
    progress.addEventListener('Canceled', () => {
      // The comparison keeps a late cancellation of one run from dropping another that has since
      // begun to wait.
      if (this._pageReloadCallback === reloadEnded) this._pageReloadCallback = undefined;
    });
    Velsor.resourceTreeModel.reloadPage();
  }

  clearResults(): void {
    this._auditsPanel.clearResults();
  }

  private _reloadEnded(isLoaded: boolean): void {
    const reloadEnded = this._pageReloadCallback;
    // Cleared before the call, so a second event cannot start the run again, and a run that begins
    // to wait during the call is not wiped out.
    this._pageReloadCallback = undefined;
    reloadEnded?.(isLoaded);
  }

  private _executeAudit(
    categories: RunnableCategory[],
    progress: Progress,
    finishedCallback: () => void,
  ): void {
    progress.setTitle(UIString('Running audit'));
    const hasPage = Boolean(Velsor.resourceTreeModel.mainFrame);
    const mainResourceURL = (hasPage && Velsor.inspectedPageURL) || UIString('Recorded traffic');
    // A copy, so requests recorded during the run do not change what the categories examine.
    const requests = Velsor.networkLog.requests.slice();
    const composite = new CompositeProgress(progress);
    const shares = categories.map(() => composite.createSubProgress());
    const results = categories.map(
      ({ displayName, needsPage }) => new AuditCategoryResult(displayName, needsPage && !hasPage),
    );

    // Counted in full before any category runs, because one may finish within its own `run`. With
    // two categories the first call leaves 1 and returns, and the second reaches 0 and delivers.
    let categoriesLeft = categories.length;
    const categoryDone = () => {
      // After a cancellation `finishedCallback` is not called either.
      if (--categoriesLeft || progress.isCanceled()) return;
      progress.done();
      this._auditsPanel.auditFinishedCallback(mainResourceURL, results);
      finishedCallback();
    };
    for (const [index, category] of categories.entries()) {
      const keep: RuleResultCallback = result => {
        // A result without children adds no entry, but its `lacksAnswers` below still marks the
        // whole category.
        if (result?.children) results[index].addRuleResult(result);
        if (result?.lacksAnswers) results[index].lacksAnswers = true;
      };
      category.run(requests, keep, categoryDone, shares[index]);
    }
  }
}
