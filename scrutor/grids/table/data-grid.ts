import './data-grid.css';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { menuTitle } from '../../host/platform.ts';
import { isBeingEdited } from '../../ui/input/editing.ts';
import { RowChoice } from '../../ui/input/row-choice.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { createEmptyNote } from '../../ui/view/empty-view.ts';
import { View } from '../../ui/view/view.ts';
import { type ColumnResizer, ColumnWidths } from './columns/column-widths.ts';
import type { Column, ColumnDescriptor, Order, ResizeMethod } from './columns/columns.ts';
import { columnOf, DataGridNode, registerCell, rowOf } from './data-grid-node.ts';
import { editCellAt, type UnsentCellTexts } from './editing/cell-editing.ts';
import { CreationDataGridNode, isCreationRow } from './editing/creation-node.ts';
import { handleGridKey } from './grid-keys.ts';
import { RowList } from './rows/row-list.ts';
import { type RowComparator, sortRows } from './rows/row-order.ts';
import { listedHeightOf } from './rows/row-tree.ts';
import { RowWindow } from './rows/row-window.ts';
import { showSortableValues } from './sortable-data-grid.ts';

/** Of a grid whose rows are read one by one, in px; by itself a grid is denser. */
export const readingRowHeight = 21;

export interface DataGridEvents {
  SelectedNode: undefined;
  DeselectedNode: undefined;
  SortingChanged: undefined;
  ColumnsResized: undefined;
  /** The row whose edit was committed or cancelled, once no other cell of it is being edited. */
  EditingEnded: DataGridNode;
}

/** Called after an edit that changed a cell; the row's data holds the new text already. */
export type EditCallback = (
  node: DataGridNode,
  columnIdentifier: string,
  oldValue: unknown,
  newText: string,
) => void;

/**
 * A table with a fixed header, whose rows form a tree under an invisible root.
 *
 * The page holds the rows in view and a few more, however many there are. Changes of rows only mark the
 * grid; it writes the page once, before the next frame or when a row's `element` is asked for. Row heights
 * are data: set `rowHeight` together with the style that goes with it.
 */
export class DataGrid extends View<DataGridEvents> {
  static readonly Events = {
    SelectedNode: 'SelectedNode',
    DeselectedNode: 'DeselectedNode',
    SortingChanged: 'SortingChanged',
    ColumnsResized: 'ColumnsResized',
    EditingEnded: 'EditingEnded',
  } as const;
  static readonly Order = { Ascending: 'ascending', Descending: 'descending' } as const;
  static readonly Align = { Center: 'center', Right: 'right' } as const;
  static readonly ResizeMethod = { Nearest: 'nearest', First: 'first', Last: 'last' } as const;

  readonly columns = new Map<string, Column>();
  /** The columns in display order. */
  readonly columnsArray: Column[] = [];
  /** Indentation for each level of the tree, in pixels. */
  readonly indentWidth = 15;
  readonly disclosureColumnIdentifier: string | undefined;
  readonly dataTable = createElementWithClass('table', 'data');
  readonly headerTableBody: HTMLTableSectionElement;
  readonly dataTableBody: HTMLTableSectionElement;
  readonly scrollContainer = createElementWithClass('div', 'data-container');

  /** What could be on display, in display order; those that are filtered out have no height. */
  readonly rows = new RowList<DataGridNode>();
  selectedNode: DataGridNode | undefined;
  /** Who has chosen that one. */
  readonly choice = new RowChoice();
  /** Where the selected row stood that was removed last: the row below it, if there was one, else the one above. */
  private _gap: { beside: DataGridNode; step: 1 | -1 } | undefined;
  creationNode: CreationDataGridNode | undefined;
  /** The row with the cell that is being edited. */
  editingNode: DataGridNode | undefined;
  /** Why there is no row to see. It is asked for whenever the page is written without one. */
  emptyText: (() => string) | undefined;
  private _emptyNote: HTMLElement | undefined;
  /** For an owner that lets interrupted edits go on. */
  unsentTexts: UnsentCellTexts | undefined;
  private _rootNode = new DataGridNode();
  private _sortColumn: Column | undefined;
  /** What the rows were last sorted by. */
  private _comparator: unknown;
  private _reverseMode = false;
  private readonly _widths: ColumnWidths;
  private readonly _filler: HTMLTableRowElement;
  private readonly _window: RowWindow;

  constructor(
    columns: ColumnDescriptor[],
    readonly editCallback?: EditCallback,
    readonly deleteCallback?: (node: DataGridNode) => void,
    private readonly _refreshCallback?: () => void,
    private readonly _contextMenuCallback?: (menu: ContextMenu, node: DataGridNode) => void,
  ) {
    super();
    this.element.className = 'data-grid';
    this.element.tabIndex = 0;
    const headerTable = createChild(this.element, 'table', 'header');
    const headerColumns = createChild(headerTable, 'colgroup');
    const dataColumns = createChild(this.dataTable, 'colgroup');
    this.headerTableBody = createChild(headerTable, 'tbody');
    this.dataTableBody = createChild(this.dataTable, 'tbody');
    this.scrollContainer.appendChild(this.dataTable);
    this.element.appendChild(this.scrollContainer);

    const headerRow = createChild(this.headerTableBody, 'tr');
    this._filler = createChild(this.dataTableBody, 'tr', 'filler');
    columns.forEach((descriptor, ordinal) => {
      const identifier = descriptor.id ?? String(ordinal);
      const column: Column = Object.assign(descriptor, {
        identifier,
        ordinal,
        element: createChild(headerColumns, 'col'),
        dataElement: createChild(dataColumns, 'col'),
        headerCell: createHeaderCell(headerRow, identifier, descriptor),
        fillerCell: createChild(this._filler, 'td', `${identifier}-column`),
        pixels: 0,
        textPixels: 0,
        leastPixels: 0,
      });
      for (const { style } of [column.element, column.dataElement]) style.width = descriptor.width ?? '';
      this.columns.set(identifier, column);
      this.columnsArray.push(column);
      registerCell(column.fillerCell, identifier);
    });
    for (const group of [headerColumns, dataColumns]) createChild(group, 'col', 'corner');
    createChild(headerRow, 'th', 'corner');
    createChild(this._filler, 'td', 'corner');

    this.disclosureColumnIdentifier = this.columnsArray.find(column => column.disclosure)?.identifier;
    this._window = new RowWindow(this, this.scrollContainer, this.dataTableBody, this._filler);
    this._widths = new ColumnWidths(this);
    this.setRootNode(this._rootNode);
    const sorted = this.columnsArray.find(column => column.sort);
    if (sorted) this.markColumnAsSortedBy(sorted.identifier, sorted.sort!);

    // The browser would make a stop for the Tab key of a scroller. A click focuses it all the same, and it has
    // to keep the focus: no text can be selected when that moves on under the pressed button.
    this.scrollContainer.tabIndex = -1;
    headerTable.addEventListener('click', event => this._onHeaderClick(event));
    this.element.addEventListener('keydown', event => handleGridKey(this, event));
    this.dataTable.addEventListener('mousedown', event => this._onMouseDown(event));
    this.dataTable.addEventListener('click', event => this._onClick(event));
    this.dataTable.addEventListener('dblclick', event => this._onDoubleClick(event));
    this.dataTable.addEventListener('contextmenu', event => this._onContextMenu(event));
    // The menu key reports the grid while no row is selected.
    this.element.addEventListener('contextmenu', event => {
      if (event.target === event.currentTarget || event.target === this.scrollContainer)
        this._onContextMenu(event);
    });
  }

  /** A grid that sorts itself: one column for each name, filled row after row from `values`. None without names. */
  static createSortableDataGrid(columnNames: string[], values: unknown[]): DataGrid | undefined {
    if (!columnNames.length) return undefined;
    const grid = new DataGrid(columnNames.map(title => ({ title, sortable: true })));
    showSortableValues(grid, values);
    return grid;
  }

  get rootNode(): DataGridNode {
    return this._rootNode;
  }

  /** The former root is emptied and released. */
  setRootNode(rootNode: DataGridNode): void {
    this._rootNode.removeChildren();
    this._rootNode.dataGrid = undefined;
    this._rootNode.isRoot = false;
    this._rootNode = rootNode;
    rootNode.isRoot = true;
    rootNode.hasChildren = false;
    rootNode._expanded = true;
    rootNode._isAttached = true;
    rootNode.dataGrid = this;
  }

  /** Lets the grid grow with its rows, as a part of the text around it. All its rows are in the page. */
  renderInline(): void {
    this.element.classList.add('inline');
    this._window.drawsAll = true;
    this._window.markStale();
  }

  /** Height of every row that gives none of its own, in pixels. */
  get rowHeight(): number {
    return this.rows.rowHeight;
  }

  set rowHeight(height: number) {
    if (height === this.rows.rowHeight) return;
    this.rows.rowHeight = height;
    this.element.style.setProperty('--grid-row-height', `${height}px`);
    this._window.markStale();
  }

  get sortColumnIdentifier(): string | undefined {
    return this._sortColumn?.identifier;
  }

  get sortOrder(): Order | undefined {
    if (!this._sortColumn || this._isSorted('ascending')) return 'ascending';
    return this._isSorted('descending') ? 'descending' : undefined;
  }

  isSortOrderAscending(): boolean {
    return !this._sortColumn || this._isSorted('ascending');
  }

  private _isSorted(order: Order): boolean {
    return this._sortColumn?.headerCell.classList.contains(`sort-${order}`) ?? false;
  }

  /** Moves the mark in the header and fires nothing. */
  markColumnAsSortedBy(columnIdentifier: string, sortOrder: Order): void {
    this._sortColumn?.headerCell.classList.remove('sort-ascending', 'sort-descending');
    this._sortColumn = this.columns.get(columnIdentifier);
    this._sortColumn?.headerCell.classList.add(`sort-${sortOrder}`);
  }

  /**
   * Reorders the top level's rows and their sibling links; `children` of the root stays as it is. A row that
   * is appended later stands last until the next sort.
   *
   * With `changedRows`, the rows that were added or changed since the last sort, only these are placed anew
   * and asked again whether they are filtered out. The whole list is sorted when the comparator or the
   * direction is another than last time.
   */
  sortNodes<Row extends DataGridNode>(
    comparator: RowComparator<Row>,
    reverseMode = false,
    changedRows?: Iterable<DataGridNode>,
  ): void {
    const isSameOrder = this._comparator === comparator && this._reverseMode === reverseMode;
    sortRows(this, comparator as RowComparator, reverseMode, changedRows, isSameOrder);
    this._comparator = comparator;
    this._reverseMode = reverseMode;
  }

  /**
   * Asks rows again whether they are filtered out: all of them, or those that are given. To be called when
   * the answer of `isFilteredOut` may have changed; `isNewFilter` when it is the filter that has.
   */
  updateFilter(changedRows?: Iterable<DataGridNode>, isNewFilter = !changedRows): void {
    for (const row of changedRows ?? this.rows) this.updateHeight(row);
    if (isNewFilter) this._window.expectOtherRows();
    this.rowsChanged();
  }

  /** Asks one row for its height anew. Nothing else follows: `updateFilter` is to be called after the last one. */
  updateHeight(row: DataGridNode): void {
    if (row.dataGrid === this) this.rows.setHeight(row, listedHeightOf(row));
  }

  /** The rows on display, in display order: every ancestor is expanded, and no filter hides them. */
  displayedNodes(): IterableIterator<DataGridNode> {
    return this.rows.displayed();
  }

  /** The columns that a row needs cells for. */
  visibleColumns(): Column[] {
    return this.columnsArray.filter(column => !column.hidden);
  }

  headerTableHeader(columnIdentifier: string): HTMLTableCellElement | undefined {
    return this.columns.get(columnIdentifier)?.headerCell;
  }

  isScrolledToLastRow(): boolean {
    return this._window.isScrolledToEnd();
  }

  scrollToLastRow(): void {
    this._window.scrollToEnd();
  }

  /**
   * For who wants to see the last row now: a browser would glide to where that was when the key was pressed. False when
   * the rows need no scrolling.
   */
  goToEnd(): boolean {
    const { scrollHeight, clientHeight } = this.scrollContainer;
    if (scrollHeight <= clientHeight) return false;
    this.scrollToLastRow();
    this.writePage();
    return true;
  }

  /** As `goToEnd`, for the first row: where the newest come first, the browser would glide to a place below them. */
  goToStart(): boolean {
    if (!this.scrollContainer.scrollTop) return false;
    this.scrollContainer.scrollTop = 0;
    this._window.forgetPlace();
    return true;
  }

  /** For `reveal` of the rows. */
  scrollToNode(node: DataGridNode): void {
    this._window.scrollToRow(node);
  }

  /** Brings the page up to date, if it is not. */
  writePage(): void {
    this._window.write();
  }

  /** To be called when an empty grid has another reason to be so; the window calls it after each write. */
  updateEmptyText(): void {
    const text = this.rows.height ? '' : (this.emptyText?.() ?? '');
    if (text === (this._emptyNote?.textContent ?? '')) return;
    this._emptyNote ??= createEmptyNote(this.element);
    this._emptyNote.textContent = text;
  }

  /** More changes are on their way: the page waits for the next `writePage`, or for a scroll. */
  postponePage(): void {
    this._window.postpone();
  }

  /** Puts other rows below the root. What the view shows stays in its place, if it is among them. */
  replaceRows(rows: readonly DataGridNode[]): void {
    this._window.replaceRows(() => {
      this.rootNode.removeChildren();
      for (const row of rows) this.rootNode.appendChild(row);
    });
  }

  /** For the rows: draws the cells in that element anew, and leaves what is selected there. */
  redrawCells(element: HTMLElement, draw: () => void): void {
    this._window.redrawCells(element, draw);
  }

  /** For the rows: the list has changed. */
  rowsChanged(): void {
    this._window.markStale();
  }

  /** For the rows: takes a stretch out of the list. */
  rowsLeave(first: DataGridNode, last: DataGridNode): void {
    this._window.rowsLeave(first, last);
    this.rows.remove(first, last);
    this._window.markStale();
  }

  /** For the sort: these rows are about to get other places, and the rest stays in its order. */
  rowsMove(moving: readonly DataGridNode[]): void {
    this._window.rowsMove(moving);
  }

  /** For the sort and the root: the whole list has a new order. */
  rowsReordered(): void {
    this._comparator = undefined;
    this._window.forgetPlace();
    this._window.markStale();
  }

  /** The displayed row below or above, or none. */
  neighbourOf(node: DataGridNode, step: 1 | -1): DataGridNode | undefined {
    let listed = node;
    while (!this.rows.has(listed)) {
      if (!listed.parent || listed.parent.isRoot) return undefined;
      listed = listed.parent;
    }
    const isAbove = listed !== node && step < 0 && this.rows.isDisplayed(listed);
    return isAbove ? listed : this.rows.neighbour(listed, step);
  }

  firstSelectableInView(): DataGridNode | undefined {
    const first = this._window.firstInView;
    return !first || first.selectable ? first : this.selectableNeighbourOf(first, 1);
  }

  selectableNeighbourOf(node: DataGridNode, step: 1 | -1): DataGridNode | undefined {
    let next = this.neighbourOf(node, step);
    while (next && !next.selectable) next = this.neighbourOf(next, step);
    return next;
  }

  /** For the arrow keys while no row is selected: they go on from where the selected one was removed. */
  selectableNeighbourOfGap(step: 1 | -1): DataGridNode | undefined {
    const { beside, step: side } = this._gap ?? {};
    if (!beside || !this.rows.has(beside)) return step > 0 ? this.firstSelectableInView() : undefined;
    return (side !== step && this.selectableNeighbourOf(beside, step)) || beside;
  }

  /** To be told of every row that is about to leave the grid, and without one of every selection. */
  _updateGap(leaving?: DataGridNode): void {
    if (leaving && leaving !== (this.selectedNode ?? this._gap?.beside)) return;
    this._gap = leaving && (this._besideGap(leaving, 1) ?? this._besideGap(leaving, -1));
  }

  private _besideGap(leaving: DataGridNode, step: 1 | -1): typeof this._gap {
    const beside = this.selectableNeighbourOf(leaving, step);
    return beside && { beside, step };
  }

  /** Turns the creation row into an ordinary one and appends a new, empty one. */
  addCreationNode(hasChildren: boolean): void {
    this.creationNode?.makeNormal();
    const empty = Object.fromEntries(this.columnsArray.map(({ identifier }) => [identifier, undefined]));
    this.creationNode = new CreationDataGridNode(empty, hasChildren);
    this.rootNode.appendChild(this.creationNode);
  }

  /** For deletions: the selected row, if it is in view. Else it only comes into view, and nothing is returned. */
  selectedNodeInView(): DataGridNode | undefined {
    const node = this.selectedNode;
    if (node && this._window.isInView(node)) return node;
    node?.reveal();
    this.choice.shown();
    return undefined;
  }

  /**
   * Selects the row below the selected one, else the row above. The owner removes the deleted row. The returned function
   * tells whether nobody has selected another one since: if the deletion is refused, `selectAgain` is then due.
   */
  changeNodeAfterDeletion(): () => boolean {
    if (!this.selectedNode) return () => false;
    let next = this.selectableNeighbourOf(this.selectedNode, 1);
    if (!next || isCreationRow(next)) next = this.selectableNeighbourOf(this.selectedNode, -1);
    next?.revealAndSelect();
    return () => this.selectedNode === next;
  }

  /** For a row whose deletion was refused. The next key may still be meant for the neighbour, so the user has to see it. */
  selectAgain(row: DataGridNode | undefined): void {
    row?.select();
    if (row?.selected) this.choice.standsIn(row);
  }

  /** The row whose element encloses the target, or none. */
  dataGridNodeFromNode(target: Node): DataGridNode | undefined {
    let element = target instanceof Element ? target : target.parentElement;
    for (element = closest(element, 'tr'); element; element = closest(element.parentElement, 'tr')) {
      const row = rowOf(element);
      if (row?.dataGrid === this) return row;
    }
    return undefined;
  }

  /** The column of the data cell that encloses the target, or none. */
  columnIdentifierFromNode(target: Node): string | undefined {
    const cell = closest(target instanceof Element ? target : target.parentElement, 'td');
    return cell ? columnOf(cell) : undefined;
  }

  /** How the columns trade width when a border is dragged. */
  get resizeMethod(): ResizeMethod {
    return this._widths.resizeMethod;
  }

  set resizeMethod(method: ResizeMethod) {
    this._widths.resizeMethod = method;
  }

  /** The handles on the borders between the header's cells. */
  get resizers(): readonly ColumnResizer[] {
    return this._widths.resizers;
  }

  /** Keeps the column weights under that name. */
  setName(name: string): void {
    this._widths.setName(name);
  }

  updateWidths(): void {
    this._widths.update();
  }

  /** Widths from the longest texts of the top level's rows and of `maxDescentLevel` levels below. */
  autoSizeColumns(minPercent?: number, maxPercent?: number, maxDescentLevel?: number): void {
    this._widths.autoSize(minPercent, maxPercent, maxDescentLevel);
  }

  applyColumnWeights(): void {
    this._widths.applyWeights();
  }

  isColumnVisible(column: ColumnDescriptor): boolean {
    return !column.hidden;
  }

  /** The widths follow with the next `applyColumnWeights`. */
  setColumnVisible(columnIdentifier: string, visible: boolean): void {
    const column = this.columns.get(columnIdentifier);
    if (!column || visible === this.isColumnVisible(column)) return;
    column.hidden = !visible;
    this.element.classList.toggle(`hide-${columnIdentifier}-column`, !visible);
    for (const element of [column.element, column.dataElement]) element.style.display = visible ? '' : 'none';
    column.headerCell.hidden = column.fillerCell.hidden = !visible;
    this._window.redraw();
  }

  override wasShown(): void {
    this.choice.shown();
    this._widths.loadWeights();
  }

  override willHide(): void {
    this._window.close();
  }

  override onResize(): void {
    this.updateWidths();
    this.viewResized();
    this._window.write();
  }

  /** For the columns: the rows have another height to be seen in. */
  viewResized(): void {
    this._window.measure();
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this.scrollContainer];
  }

  private _onHeaderClick(event: MouseEvent): void {
    const cell = closest(event.target as Element, 'th');
    const column = this.columnsArray.find(({ headerCell }) => headerCell === cell);
    if (!column?.sortable) return;
    const isReversed = column === this._sortColumn && this.isSortOrderAscending();
    this.markColumnAsSortedBy(column.identifier, isReversed ? 'descending' : 'ascending');
    this.dispatchEventToListeners('SortingChanged');
  }

  private _onMouseDown(event: MouseEvent): void {
    const row = this.dataGridNodeFromNode(event.target as Node);
    if (!row?.selectable || row.isEventWithinDisclosureTriangle(event)) return;
    if (event.metaKey && row.selected) row.deselect();
    else row.select();
  }

  private _onClick(event: MouseEvent): void {
    const row = this.dataGridNodeFromNode(event.target as Node);
    if (!row?.isEventWithinDisclosureTriangle(event)) return;
    if (row.expanded) {
      if (event.altKey) row.collapseRecursively();
      else row.collapse();
    } else if (event.altKey) {
      row.expandRecursively();
    } else {
      row.expand();
    }
  }

  private _onDoubleClick(event: MouseEvent): void {
    const target = event.target as Element;
    if (this._isEditable(target) && !isBeingEdited(target)) editCellAt(this, target);
  }

  private _isEditable(target: Node): boolean {
    return this.columns.get(this.columnIdentifierFromNode(target) ?? '')?.editable ?? false;
  }

  /** The menu key aims at the row, not at one of its cells. */
  private _onContextMenu(event: MouseEvent): void {
    const menu = new ContextMenu(event);
    const target = event.target as Element;
    const row = this.dataGridNodeFromNode(target);
    const isCreation = isCreationRow(row);
    if (this._refreshCallback && !isCreation) {
      menu.appendItem(UIString('Refresh'), () => this._refreshCallback!());
    }
    if (row?.selectable && !row.isEventWithinDisclosureTriangle(event)) {
      if (this.editCallback && isCreation) {
        menu.appendItem(menuTitle('Add New', 'Add new'), () => editCellAt(this, target));
      } else if (this.editCallback && (target === row.element || this._isEditable(target))) {
        // A row that has gone while the menu was open would give way to the new entry.
        menu.appendItem(UIString('Edit'), () => row.dataGrid === this && editCellAt(this, target));
      }
      if (this.deleteCallback && !isCreation) {
        menu.appendItem(UIString('Delete'), () => this.deleteCallback!(row));
      }
      this._contextMenuCallback?.(menu, row);
    }
    menu.show();
  }
}

function createHeaderCell(
  row: HTMLTableRowElement,
  identifier: string,
  { title, titleDOMFragment, sortable, align }: ColumnDescriptor,
): HTMLTableCellElement {
  const cell = createChild(row, 'th', `${identifier}-column`);
  if (align) cell.classList.add(align);
  if (sortable) cell.classList.add('sortable');
  const content = createChild(cell, 'div');
  if (titleDOMFragment) content.appendChild(titleDOMFragment);
  else content.textContent = title ?? '';
  return cell;
}

function closest<Name extends 'tr' | 'td' | 'th'>(
  element: Element | null,
  name: Name,
): HTMLElementTagNameMap[Name] | null {
  return element?.closest(name) ?? null;
}
