import { createChild } from '../../foundation/page/elements.ts';
import { enclosingNodeOrSelfWithNodeName } from '../../foundation/page/nodes.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { oneOf } from '../../protocol/foreign.ts';
import { hasSelectedText } from '../../ui/text/text-selecting.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import type { TreeNode } from '../../ui/tree/tree-node.ts';
import { auditFormatters } from './audit-formatters.ts';
import { type AuditRuleResult, Severity } from './audit-results.ts';

/** How many lines a group shows at first, and how many each "Show more" adds. */
const firstRows = 200;
const furtherRows = 1000;

export function severityOf(result: AuditRuleResult): Severity | undefined {
  return oneOf(result.severity, Object.values(Severity));
}

/** Shows the next of the results that `parent` has no rows for yet. */
export function appendResultRows(
  parent: TreeNode,
  results: readonly AuditRuleResult[],
  count = firstRows,
): void {
  const start = parent.children.length;
  for (const result of results.slice(start, start + count)) {
    const row = new ResultRow(result);
    parent.appendChild(row);
    if (result.expanded) row.expand();
  }
  if (parent.children.length < results.length)
    parent.appendChild(new ShowMoreRow(results, results.length - parent.children.length));
}

/** The row of an expanded result is a heading of those below it: it has no triangle, and never closes. */
class ResultRow extends TreeElement {
  constructor(private readonly _result: AuditRuleResult) {
    super(titleOf(_result), null, Boolean(_result.children));
  }

  override onattach(): void {
    const line = this.listItemElement!;
    const { className, expanded } = this._result;
    line.classList.add('audit-row');
    if (className) line.classList.add(className);
    if (expanded) {
      line.classList.remove('parent');
      line.classList.add('parent-expanded');
    } else if (this.hasChildren) line.addEventListener('click', event => this._clicked(event));
    if (!this.parent!.root) return;
    line.classList.add('audit-result');
    const severity = severityOf(this._result);
    if (severity) createChild(line, 'span', `severity-${severity}`);
  }

  override onpopulate(): void {
    if (!this.children.length) appendResultRows(this, this._result.children!);
  }

  override collapse(): void {
    if (!this._result.expanded) super.collapse();
  }

  /** The whole line opens and closes the row, but for its links and trees, and not when its text was selected. */
  private _clicked(event: MouseEvent): void {
    if (hasSelectedText(event)) return;
    const isOnTheLine = enclosingNodeOrSelfWithNodeName(event.target, 'li') === this.listItemElement;
    if (!isOnTheLine || enclosingNodeOrSelfWithNodeName(event.target, 'a')) return;
    if (this.isEventWithinDisclosureTriangle(event)) return;
    if (this.expanded) this.collapse();
    else this.expand();
  }
}

class ShowMoreRow extends TreeElement {
  constructor(
    private readonly _results: readonly AuditRuleResult[],
    left: number,
  ) {
    super(UIString('Show more (%d left)', left));
  }

  override onattach(): void {
    this.listItemElement!.classList.add('audit-row', 'audit-show-more');
    this.listItemElement!.addEventListener('click', () => this.onenter());
  }

  override onenter(): boolean {
    const parent = this.parent!;
    parent.removeChild(this);
    appendResultRows(parent, this._results, furtherRows);
    return true;
  }
}

function titleOf({ value, violationCount }: AuditRuleResult): string | Node {
  if (typeof value === 'string') return violationCount ? UIString('%s (%d)', value, violationCount) : value;
  return displayNodeOf(Array.isArray(value) ? value.map(displayNodeOf) : value);
}

/** What an extension has sent may be anything. */
function displayNodeOf(value: unknown): Node {
  try {
    return auditFormatters.apply(value);
  } catch {
    return document.createTextNode(UIString('(invalid value)'));
  }
}
