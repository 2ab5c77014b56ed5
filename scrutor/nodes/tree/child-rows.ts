import type { DOMNode } from '../../dom/dom-node.ts';
import { longestWait } from '../../foundation/edit-queue.ts';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { runInSlices } from '../../host/slices.ts';
import { keepKeysForNextRows } from '../../ui/input/type-ahead.ts';
import { isUserActing } from '../../ui/input/user-input.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import type { ElementsTreeElement } from './elements-tree-element.ts';
import { visibleChildren } from './listed-children.ts';

/** The number of children that get a row at first; the others wait behind a button. */
const InitialChildrenLimit = 500;

/** "Show All Nodes" looks at the clock after each batch of this many rows, which takes a few milliseconds. */
const rowsPerStep = 200;

/**
 * The rows below one row: those of its children up to a limit, the button for the others, and the closing tag.
 *
 * A row stays as long as its node does. None ever has to move, since a node that moves in the page comes back as a
 * new one.
 */
export class ChildRows {
  closingRow: ElementsTreeElement | undefined;
  private _showAllRow: ShowAllRow | undefined;
  /** Never shrinks. */
  private _limit = InitialChildrenLimit;
  /** Whether rows may be missing. */
  private _isStale = true;
  /** When the nodes were asked for; none unless an answer is due. */
  private _askedAt: number | undefined;

  constructor(private readonly _row: ElementsTreeElement) {}

  /**
   * Makes the rows that are missing, once the nodes are there and while the tree is on screen. Nodes that the backend
   * refuses, or does not send in time, are asked for again at the next call. A row whose nodes cannot be had, as those
   * of a page that has gone, closes: open, it would look empty.
   */
  fill(): void {
    const isAnswerDue = this._askedAt !== undefined && performance.now() - this._askedAt < longestWait;
    if (!this._isStale || isAnswerDue || !this._row.treeOutline?.isVisible) return;
    this._askedAt = performance.now();
    const { treeOutline, selected } = this._row;
    const isOpenedByUser = selected && isUserActing() && document.activeElement === treeOutline.element;
    const actByKeptKeys = isOpenedByUser ? keepKeysForNextRows(treeOutline.element) : undefined;
    this._row.node.getChildNodes(children => {
      this._askedAt = undefined;
      this._takeNodes(children);
      actByKeptKeys?.();
    });
  }

  private _takeNodes(children: readonly DOMNode[] | undefined): void {
    if (!this._row.treeOutline?.isVisible || !this._row.hasChildren) return;
    this._isStale = !children;
    if (!children) this._row.collapse();
    this._followModel();
  }

  /** The node's children have changed. What is gone goes at once; what is new gets no row until it can be seen. */
  invalidate(): void {
    this._isStale = true;
    if (this._row.expanded && this._row.revealed()) this.fill();
    else this._removeStrayRows();
  }

  clear(): void {
    this._selectOwnerInsteadOf(() => true);
    this._row.removeChildren();
    this.closingRow = this._showAllRow = undefined;
    this._isStale = true;
  }

  /** The child's row, with all rows before it. None for a node that is not listed here. */
  show(child: DOMNode): TreeElement | undefined {
    const index = visibleChildren(this._row.node).indexOf(child);
    if (index === -1) return undefined;
    this._limit = Math.max(this._limit, index + 1);
    this._followModel();
    return this._row.children[index];
  }

  private *_showAll(): Generator<void> {
    const leastLimit = this._limit + InitialChildrenLimit;
    while (this._row.treeOutline && this._showAllRow) {
      this._limit += rowsPerStep;
      this._followModel();
      yield;
    }
    this._limit = Math.max(this._limit, leastLimit);
  }

  /** How many rows stand for children. */
  private get _count(): number {
    return this._row.children.length - (this._showAllRow ? 1 : 0) - (this.closingRow ? 1 : 0);
  }

  private _followModel(): void {
    this._removeStrayRows();
    const row = this._row;
    const outline = row.treeOutline;
    if (!outline) return;
    const nodes = visibleChildren(row.node);
    for (let index = 0; index < Math.min(nodes.length, this._limit); index++) {
      if (row.children[index]?.representedObject === nodes[index]) continue;
      row.insertChild(outline._createRow(nodes[index]), index);
      // A newcomer pushes no row out.
      this._limit = Math.max(this._limit, this._count);
    }
    this._offerTheRest(nodes.length - this._count);
    if (this.closingRow || row.node.nodeType() !== Node.ELEMENT_NODE) return;
    this.closingRow = outline._createRow(row.node, true);
    row.appendChild(this.closingRow);
  }

  private _removeStrayRows(): void {
    const row = this._row;
    const isStray = (child: TreeElement) =>
      child !== this.closingRow &&
      child !== this._showAllRow &&
      (child as ElementsTreeElement).node.parentNode !== row.node;
    // What the user deletes makes room for its neighbour, whether the page tells of it first or answers first. Were its
    // owner selected for that moment, the next Delete would take that.
    this._selectOwnerInsteadOf((child, isByUser) => isStray(child) && !isByUser);
    for (let index = this._count - 1; index >= 0; index--) {
      if (isStray(row.children[index])) row.removeChildAtIndex(index);
    }
  }

  /** The focus stays where it is: the page has made the change, and the user may be typing anywhere. */
  private _selectOwnerInsteadOf(isGoing: (child: TreeElement, isByUser: boolean) => boolean): void {
    const outline = this._row.treeOutline;
    const selected = outline?.selectedTreeElement;
    let child = selected;
    while (child && child.parent !== this._row) child = child.parent?.root ? undefined : child.parent;
    if (!outline || !selected || !child) return;
    const isByUser = child.isRemovedByUser(selected);
    if (!isGoing(child, isByUser)) return;
    this._row.select(true);
    // Where there were neighbours, the page has taken them at the same time.
    if (isByUser && this._count === 1) outline.choice.chosen();
    else outline.selectedStandsIn(selected.representedObject);
  }

  private _offerTheRest(count: number): void {
    if (count && !this._showAllRow) {
      const showAllRow = new ShowAllRow(() => runInSlices(this._showAll()));
      this._row.insertChild(showAllRow, this._count);
      this._showAllRow = showAllRow;
    } else if (!count && this._showAllRow) {
      this._row.removeChildAtIndex(this._count);
      this._showAllRow = undefined;
    }
    this._showAllRow?.setCount(count);
  }
}

class ShowAllRow extends TreeElement {
  private readonly _button = createElementWithClass('button', 'show-all-nodes');

  constructor(showAll: () => void) {
    super();
    this.title = this._button;
    this.selectable = false;
    this._button.addEventListener('click', () => {
      // The button is about to go, and the keys should still reach the tree.
      this.treeOutline?.element.focus({ preventScroll: true });
      showAll();
    });
  }

  setCount(count: number): void {
    this._button.textContent = UIString('Show All Nodes (%d More)', count);
  }
}
