import { enableStyleClass } from '../../foundation/page/elements.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { isUserActing } from '../../ui/input/user-input.ts';
import { setWholeText, wholeTextOf } from '../../ui/text/whole-text.ts';
import type { DataGrid } from './data-grid.ts';
import { gridHeight, type ListedRow, type RowBlock } from './rows/row-list.ts';
import { listChildren, listRow, unlistChildren, unlistRow } from './rows/row-tree.ts';

/** Column identifier to what the cell shows: a text, a number or a node. Rows may keep more in it. */
export type GridData = Record<string, unknown>;

/** Told by `traverseNextNode`: 1 into a child, 0 to a sibling, below 0 when it climbed. */
export interface TraversalInfo {
  depthChange: number;
}

/** Height of a row in a grid that sets none. */
const defaultRowHeight = 16;

const rowOfElement = new WeakMap<Element, DataGridNode>();
const columnOfCell = new WeakMap<Element, string>();

/** The row that an element of the data table belongs to, or none: spacers and the filler have no row. */
export function rowOf(element: Element): DataGridNode | undefined {
  return rowOfElement.get(element);
}

export function registerCell(cell: Element, columnIdentifier: string): void {
  columnOfCell.set(cell, columnIdentifier);
}

/** The column of a data cell, or none. */
export function columnOf(cell: Element): string | undefined {
  return columnOfCell.get(cell);
}

/**
 * One row of a `DataGrid`, and a node of its tree.
 *
 * The row has an element only while it is in the page: in view, or near it. The element is made by
 * `createCells`, then `wasAttached` is called; it is dropped before `wasDetached`. What a row draws beyond
 * its `data` belongs into `wasAttached`, and an update of a row without element has nothing to do.
 */
export class DataGridNode extends VelsorObject implements ListedRow {
  /** In the order of insertion; the grid's sort shows in the sibling links. */
  children: DataGridNode[] = [];
  parent: DataGridNode | undefined = undefined;
  previousSibling: DataGridNode | undefined = undefined;
  nextSibling: DataGridNode | undefined = undefined;
  dataGrid: DataGrid | undefined = undefined;
  /** Set by the grid on its invisible root. */
  isRoot = false;

  /** The row's element without writing the page first: for the row's own code, called at every refresh. */
  _element: HTMLTableRowElement | undefined = undefined;
  /** The depth that the element was drawn for. */
  _drawnDepth = 0;
  /** Whether the row shows as soon as its ancestors are expanded. */
  _isAttached = false;
  _expanded = false;
  _block: RowBlock<ListedRow> | undefined = undefined;
  _listedHeight = gridHeight;
  /** The place among the parent's children when the grid was last sorted. */
  _index = 0;
  /** Absent until somebody asks: rows that draw their own cells have none, and there are many. */
  _data: GridData | undefined;
  private _hasChildren: boolean;
  private _selected = false;
  private _selectable = true;
  private _shouldRefreshChildren = true;
  private _rowClasses: Set<string> | undefined = undefined;
  private _savedPosition: { parent: DataGridNode; index: number } | undefined = undefined;

  constructor(data?: GridData | null, hasChildren = false) {
    super();
    this._data = data ?? undefined;
    this._hasChildren = hasChildren;
  }

  get data(): GridData {
    this._data ??= {};
    return this._data;
  }

  /** Draws the cells again. */
  set data(data: GridData | null | undefined) {
    this._data = data ?? undefined;
    this.refresh();
  }

  get hasChildren(): boolean {
    return this._hasChildren;
  }

  set hasChildren(hasChildren: boolean) {
    if (this._hasChildren === hasChildren) return;
    this._hasChildren = hasChildren;
    if (!this._element) return;
    enableStyleClass(this._element, 'parent', hasChildren);
    enableStyleClass(this._element, 'expanded', hasChildren && this._expanded);
  }

  /** Whether keys and pointer may select the row. */
  get selectable(): boolean {
    return this._selectable;
  }

  set selectable(selectable: boolean) {
    this._selectable = selectable;
  }

  /** Whether every ancestor is expanded. */
  get revealed(): boolean {
    let ancestor = this.parent;
    while (ancestor && !ancestor.isRoot && ancestor._expanded) ancestor = ancestor.parent;
    return !ancestor || ancestor.isRoot;
  }

  /** 0 for the rows of the top level. */
  get depth(): number {
    let depth = 0;
    for (let ancestor = this.parent; ancestor && !ancestor.isRoot; ancestor = ancestor.parent) depth++;
    return depth;
  }

  /** Indentation of the disclosure column's text, in pixels. */
  get leftPadding(): number {
    return this.depth * (this.dataGrid?.indentWidth ?? 0);
  }

  /** Width of the zone at the start of the disclosure cell in which a click opens or closes the row. */
  get disclosureToggleWidth(): number {
    return 10;
  }

  get shouldRefreshChildren(): boolean {
    return this._shouldRefreshChildren;
  }

  /** True asks `populate` again: at once when the row is expanded, else at the next expansion. */
  set shouldRefreshChildren(refresh: boolean) {
    this._shouldRefreshChildren = refresh;
    if (!refresh || !this._expanded) return;
    this._renewChildren();
    if (this.isRoot) this._undoSort();
    this._attachChildren();
  }

  /** The top level stands as `children` does again. */
  private _undoSort(): void {
    const { children } = this;
    for (let index = 0; index <= children.length; ++index) link(children[index - 1], children[index]);
    this.dataGrid?.rowsReordered();
  }

  get selected(): boolean {
    return this._selected;
  }

  set selected(selected: boolean) {
    if (selected) this.select();
    else this.deselect();
  }

  get expanded(): boolean {
    return this._expanded;
  }

  set expanded(expanded: boolean) {
    if (expanded) this.expand();
    else this.collapse();
  }

  /** Present while the row is in the page. Asking writes what has changed in the grid. */
  get element(): HTMLTableRowElement | undefined {
    this.dataGrid?.writePage();
    return this._element;
  }

  /** The row's height in pixels when it is not the grid's. */
  get ownHeight(): number | undefined {
    return undefined;
  }

  /** Height of the row and of what shows below it, in pixels. */
  get nodeHeight(): number {
    if (!this.revealed) return 0;
    let height = 0;
    if (!this.isRoot && !this.isFilteredOut()) {
      height = this.ownHeight ?? this.dataGrid?.rowHeight ?? defaultRowHeight;
    }
    if (this._expanded) for (const child of this.children) height += child.nodeHeight;
    return height;
  }

  /** Whether a filter hides the row. The grid keeps the answer until its `updateFilter` is called. */
  isFilteredOut(): boolean {
    return false;
  }

  /** Called before the row's children are needed. */
  populate(): void {}

  /** The row's element has entered the page, with fresh cells. */
  wasAttached(): void {}

  /** The row's element has left the page and is gone. */
  wasDetached(): void {}

  /** Appends a cell for each visible column. A hidden column costs nothing this way. */
  createCells(element: HTMLTableRowElement): void {
    for (const { identifier } of this.dataGrid!.visibleColumns()) {
      element.appendChild(this.createCell(identifier));
    }
  }

  /**
   * Whether the row can draw itself over the cells of another one, whose place it takes. `createCells` is not
   * called then. A row that says yes writes in `wasAttached` all that the other may have written.
   */
  takeCells(_row: DataGridNode): boolean {
    return false;
  }

  createCell(columnIdentifier: string): HTMLTableCellElement {
    const cell = this.createTD(columnIdentifier);
    const content = cell.appendChild(document.createElement('div'));
    const value = this.data[columnIdentifier];
    if (value instanceof Node) {
      content.appendChild(value);
    } else {
      this.writeCellText(content, columnIdentifier);
      if (this.dataGrid!.columns.get(columnIdentifier)?.longText) content.title = content.textContent;
    }
    if (columnIdentifier === this.dataGrid!.disclosureColumnIdentifier) {
      cell.classList.add('disclosure');
      if (this.leftPadding) cell.style.paddingLeft = `${this.leftPadding}px`;
    }
    return cell;
  }

  /** Shows the column's data in a cell. A text that is too long for the column is still copied whole. */
  writeCellText(content: Element, columnIdentifier: string): void {
    const text = String(this.data[columnIdentifier] ?? '');
    const limit = this.dataGrid?.columns.get(columnIdentifier)?.maxTextLength;
    content.textContent = limit && text.length > limit ? `${text.slice(0, limit)}…` : text;
    setWholeText(content, text);
  }

  /** The whole row as it is copied, whether it is in the page or not: a line of cells. */
  textToCopy(): string {
    return this.cellsToCopy().join('\t');
  }

  /** Without the empty ones at the end. */
  cellsToCopy(): string[] {
    const texts = this.dataGrid!.visibleColumns().map(({ identifier }) => this.cellTextToCopy(identifier));
    while (texts.at(-1) === '') texts.pop();
    return texts;
  }

  /** To be overridden by rows that write their cells later than `createCell`. */
  protected cellTextToCopy(columnIdentifier: string): string {
    return wholeTextOf(this.cellInPage(columnIdentifier) ?? this.createCell(columnIdentifier));
  }

  protected cellInPage(columnIdentifier: string): HTMLTableCellElement | undefined {
    return [...(this._element?.cells ?? [])].find(cell => columnOf(cell) === columnIdentifier);
  }

  /** An empty cell of the column. */
  createTD(columnIdentifier: string): HTMLTableCellElement {
    const cell = document.createElement('td');
    const column = this.dataGrid?.columns.get(columnIdentifier);
    cell.className = `${columnIdentifier}-column${column?.align ? ` ${column.align}` : ''}`;
    if (column?.hidden) cell.hidden = true;
    registerCell(cell, columnIdentifier);
    return cell;
  }

  /** Draws the cells again. */
  refresh(): void {
    const element = this._element;
    if (!element || !this.dataGrid) return;
    this.dataGrid.redrawCells(element, () => {
      element.replaceChildren();
      this._fillElement(element);
    });
  }

  /** Sets a class on the row's element, now and whenever it enters the page again. */
  setRowClass(name: string, on: boolean): void {
    if (on) {
      this._rowClasses ??= new Set();
      this._rowClasses.add(name);
    } else {
      this._rowClasses?.delete(name);
    }
    if (this._element) enableStyleClass(this._element, name, on);
  }

  /** For the grid, when the row enters the page. */
  _createElement(): void {
    const element = document.createElement('tr');
    this._takeElement(element);
    this._fillElement(element);
  }

  /** For the grid: the row takes the place of one that leaves, if it can use its cells. */
  _replaceInPage(row: DataGridNode): void {
    if (row._drawnDepth !== this.depth || row.ownHeight !== this.ownHeight || !this.takeCells(row)) return;
    this._takeElement(row._element!);
    row._element = undefined;
  }

  private _takeElement(element: HTMLTableRowElement): void {
    let classes = 'revealed';
    if (this._hasChildren) classes += ' parent';
    if (this._expanded) classes += ' expanded';
    if (this._selected) classes += ' selected';
    if (this._rowClasses) for (const name of this._rowClasses) classes += ` ${name}`;
    element.className = classes;
    if (this.ownHeight) element.style.setProperty('--grid-row-height', `${this.ownHeight}px`);
    rowOfElement.set(element, this);
    this._element = element;
    this._drawnDepth = this.depth;
  }

  private _fillElement(element: HTMLTableRowElement): void {
    this.createCells(element);
    element.appendChild(document.createElement('td')).className = 'corner';
  }

  appendChild(child: DataGridNode): void {
    this.insertChild(child, this.children.length);
  }

  /** A row that has another parent moves. */
  insertChild(child: DataGridNode, index: number): void {
    if (!child) throw new Error("insertChild: Node can't be undefined or null.");
    if (child.parent === this) {
      throw new Error('insertChild: Node is already a child of this node.');
    }
    child.parent?.removeChild(child);

    const next: DataGridNode | undefined = this.children[index];
    const previous = next ? next.previousSibling : this._lastChild();
    if (next) this.children.splice(index, 0, child);
    else this.children.push(child);
    this.hasChildren = true;
    child.parent = this;
    link(previous, child);
    link(child, next);
    child._enterGrid(this.dataGrid);
    if (this._expanded && this._isAttached) child._attach();
  }

  /** The last child as displayed: a sorted root shows its children in another order. */
  private _lastChild(): DataGridNode | undefined {
    if (!this.isRoot) return this.children.at(-1);
    let last = this.dataGrid?.rows.last;
    while (last && last.parent !== this) last = last.parent;
    return last;
  }

  private _enterGrid(dataGrid: DataGrid | undefined): void {
    this.dataGrid = dataGrid;
    this._isAttached = false;
    this._shouldRefreshChildren = true;
    for (const child of this.children) child._enterGrid(dataGrid);
  }

  removeChild(child: DataGridNode): void {
    if (!child) throw new Error("removeChild: Node can't be undefined or null.");
    if (child.parent !== this) {
      throw new Error('removeChild: Node is not a child of this node.');
    }
    this.dataGrid?._updateGap(child);
    child.deselect();
    child._detach();
    this.children.splice(this.children.indexOf(child), 1);
    if (child.previousSibling) child.previousSibling.nextSibling = child.nextSibling;
    if (child.nextSibling) child.nextSibling.previousSibling = child.previousSibling;
    child._leaveParent();
    if (!this.children.length) this.hasChildren = false;
  }

  removeChildren(): void {
    const { children } = this;
    for (const child of children) child.deselect();
    unlistChildren(this);
    for (const child of children) {
      child._detach();
      child._leaveParent();
    }
    this.children = [];
    this.hasChildren = false;
  }

  private _leaveParent(): void {
    this.dataGrid = undefined;
    this.parent = undefined;
    this.previousSibling = undefined;
    this.nextSibling = undefined;
  }

  /** For rows that reorder their `children` in place: call it for every position afterwards. */
  _recalculateSiblings(myIndex: number): void {
    if (!this.parent) return;
    const { children } = this.parent;
    link(children[myIndex - 1], this);
    link(this, children[myIndex + 1]);
  }

  /** Shows the row, and what is expanded below it, once its ancestors are expanded. */
  _attach(): void {
    if (!this.dataGrid || this._isAttached) return;
    this._markAttached();
    if (this.revealed) listRow(this.dataGrid, this);
  }

  private _markAttached(): void {
    this._isAttached = true;
    if (this._expanded) for (const child of this.children) child._markAttached();
  }

  _detach(): void {
    if (!this._isAttached) return;
    unlistRow(this);
    this._isAttached = false;
    for (const child of this.children) child._detach();
  }

  expand(): void {
    if (!this._hasChildren || this._expanded || this.isRoot) return;
    const renew = this._shouldRefreshChildren;
    if (renew) this._renewChildren();
    this._expanded = true;
    this._element?.classList.add('expanded');
    if (renew) this._attachChildren();
    else if (this._isAttached && this.revealed) listChildren(this.dataGrid!, this);
  }

  private _renewChildren(): void {
    unlistChildren(this);
    for (const child of this.children) child._detach();
    this.populate();
    this._shouldRefreshChildren = false;
  }

  private _attachChildren(): void {
    if (!this._isAttached || !this.dataGrid) return;
    for (const child of this.children) if (!child._isAttached) child._markAttached();
    if (this.revealed) listChildren(this.dataGrid, this);
  }

  collapse(): void {
    if (this.isRoot || !this._expanded) return;
    unlistChildren(this);
    this._expanded = false;
    this._element?.classList.remove('expanded');
  }

  expandRecursively(): void {
    let item: DataGridNode | undefined = this;
    while (item) {
      item.expand();
      item = item.traverseNextNode(false, this);
    }
  }

  collapseRecursively(): void {
    let item: DataGridNode | undefined = this;
    while (item) {
      item.collapse();
      item = item.traverseNextNode(false, this, true);
    }
  }

  /** Expands the ancestors and scrolls as little as it takes to see the row. */
  reveal(): void {
    if (this.isRoot) return;
    for (let ancestor = this.parent; ancestor && !ancestor.isRoot; ancestor = ancestor.parent) {
      if (!ancestor.expanded) ancestor.expand();
    }
    this.dataGrid?.scrollToNode(this);
  }

  select(supressSelectedEvent?: boolean): void {
    if (!this.dataGrid || !this.selectable) return;
    if (isUserActing()) this.dataGrid.choice.chosen();
    if (this._selected) return;
    this.dataGrid.selectedNode?.deselect();
    this._selected = true;
    this.dataGrid.selectedNode = this;
    this.dataGrid._updateGap();
    this._element?.classList.add('selected');
    if (!supressSelectedEvent) this.dataGrid.dispatchEventToListeners('SelectedNode');
  }

  deselect(supressDeselectedEvent?: boolean): void {
    if (!this._selected || this.dataGrid?.selectedNode !== this) return;
    this._selected = false;
    this.dataGrid.selectedNode = undefined;
    this._element?.classList.remove('selected');
    if (!supressDeselectedEvent) this.dataGrid.dispatchEventToListeners('DeselectedNode');
  }

  revealAndSelect(): void {
    if (this.isRoot) return;
    this.reveal();
    this.select();
  }

  /**
   * The next row in document order, or none.
   * @param skipHidden whether rows below a collapsed one are passed over
   * @param stayWithin the row whose subtree is not left
   */
  traverseNextNode(
    skipHidden?: boolean,
    stayWithin?: DataGridNode,
    dontPopulate?: boolean,
    info?: TraversalInfo,
  ): DataGridNode | undefined {
    if (!dontPopulate && this._hasChildren) this.populate();
    if (info) info.depthChange = 0;

    const first = this._firstChild();
    if (first && (!skipHidden || (this.revealed && this._expanded))) {
      if (info) info.depthChange = 1;
      return first;
    }
    let node: DataGridNode = this;
    if (node === stayWithin) return undefined;
    const counts = (row: DataGridNode) => row.nextSibling && (!skipHidden || row.revealed);
    while (!counts(node)) {
      if (node.isRoot || !node.parent || node.parent === stayWithin) return undefined;
      node = node.parent;
      if (info) info.depthChange--;
    }
    return node.nextSibling;
  }

  private _firstChild(): DataGridNode | undefined {
    return this.isRoot ? this.dataGrid?.rows.first : this.children[0];
  }

  /** The previous row in document order, or none. */
  traversePreviousNode(skipHidden?: boolean, dontPopulate?: boolean): DataGridNode | undefined {
    let node = !skipHidden || this.revealed ? this.previousSibling : undefined;
    if (!node) return this.parent?.isRoot ? undefined : this.parent;
    for (;;) {
      if (!dontPopulate && node.hasChildren) node.populate();
      const last: DataGridNode | undefined = node.children.at(-1);
      if (!last || (skipHidden && !(node.revealed && node.expanded))) return node;
      node = last;
    }
  }

  /** Whether a pointer event lies on the triangle that opens and closes the row. */
  isEventWithinDisclosureTriangle(event: MouseEvent): boolean {
    if (!this._hasChildren || !(event.target instanceof Element)) return false;
    const cell = event.target.closest('td');
    if (!cell?.classList.contains('disclosure')) return false;
    const left = cell.getBoundingClientRect().left + this.leftPadding;
    return event.clientX >= left && event.clientX <= left + this.disclosureToggleWidth;
  }

  /** Remembers the place under the parent until `restorePosition`. */
  savePosition(): void {
    if (this._savedPosition) return;
    if (!this.parent) throw new Error('savePosition: Node must have a parent.');
    const index = this.parent.children.indexOf(this);
    this._savedPosition = { parent: this.parent, index };
  }

  restorePosition(): void {
    if (!this._savedPosition) return;
    const { parent, index } = this._savedPosition;
    if (this.parent !== parent) parent.insertChild(this, index);
    this._savedPosition = undefined;
  }
}

/** Makes two rows neighbours; without one, the other is the first or the last. */
export function link(previous: DataGridNode | undefined, next: DataGridNode | undefined): void {
  if (previous) previous.nextSibling = next;
  if (next) next.previousSibling = previous;
}
