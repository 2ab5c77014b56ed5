/*
 * Turns the findings of a run into a stack of sidebar panes, one per category in the order given.
 * A pane opens with a notice, a tree of results, or both. The results are ranked by severity and
 * then text before the row builder gets them and shows them in portions.
 */
import './audit-result-view.css';
import { createChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { TreeOutline } from '../../ui/tree/tree-outline.ts';
import { createInfoElement, SidebarPane, SidebarPaneStack } from '../../ui/view/sidebar/sidebar-pane.ts';
import { type AuditCategoryResult, type AuditRuleResult, SeverityOrder } from './audit-results.ts';
import { appendResultRows, severityOf } from './result-rows.ts';

/** The report of one run. */
export class AuditResultView extends SidebarPaneStack {
  constructor(categoryResults: readonly AuditCategoryResult[]) {
    super();
    this.element.classList.add('audit-result-view');
    for (const categoryResult of categoryResults) this.addPane(new AuditCategoryResultPane(categoryResult));
  }
}

export class AuditCategoryResultPane extends SidebarPane {
  constructor({ title, ruleResults, lackedPage, lacksAnswers }: AuditCategoryResult) {
    super(title);
    this.bodyElement.classList.add('audit-result-tree');
    this.expand();
    // This notice takes precedence over the empty ones, as a report with gaps must not read as a
    // complete one. Results that were found still follow it.
    if (lacksAnswers) {
      const text = UIString('The page has left questions unanswered: there may be more to report.');
      this.bodyElement.append(createInfoElement(text));
    } else if (!ruleResults.length) {
      const text = lackedPage ? UIString('There is no page to audit.') : UIString('Nothing to report.');
      this.bodyElement.append(createInfoElement(text));
    }
    if (!ruleResults.length) return;
    const tree = new TreeOutline(createChild(this.bodyElement, 'ol'));
    tree.expandTreeElementsWhenArrowing = true;
    // Sorts the category's own array in place, before any row exists: later portions are cut from
    // the same array by position, so reordering it afterwards would repeat or skip results.
    ruleResults.sort((a, b) => rankOf(a) - rankOf(b) || sortTextOf(a).localeCompare(sortTextOf(b)));
    appendResultRows(tree, ruleResults);
  }
}

/** Results without a severity stand last. */
function rankOf(result: AuditRuleResult): number {
  const severity = severityOf(result);
  return severity ? SeverityOrder[severity] : SeverityOrder.info + 1;
}

/**
 * Functions, nodes and arrays compare as empty text. They stand before the texts of their rank
 * and, as the sort is stable, keep their order among themselves.
 */
function sortTextOf({ value }: AuditRuleResult): string {
  return ['string', 'number', 'boolean'].includes(typeof value) ? String(value) : '';
}
