/** A list that has elements only for the rows in view, and what it tells about all of them. */
export interface SelectableRows<Row extends object = object> {
  /** Its children are the rows in the page, in their order, and what stands for all others. */
  readonly element: HTMLElement;
  /** The row that encloses the node. */
  rowOf(node: Node): Row | undefined;
  elementOf(row: Row): HTMLElement | undefined;
  isDisplayed(row: Row): boolean;
  /** The next displayed row in a direction, also seen from one that a filter hides. */
  neighbour(row: Row, step: 1 | -1): Row | undefined;
  /** The displayed rows from that one on, or from the first. */
  rowsFrom(row: Row | undefined): Iterable<Row>;
  /** What the whole row is copied as, whether it is in the page or not. */
  textToCopy(row: Row): string;
  /** The same in parts, if the list is a table. */
  cellsToCopy?(row: Row): string[];
  /** Brings the page up to date with the list. */
  update(): void;
}

const listsByElement = new WeakMap<Node, SelectableRows>();
const listsByArea = new WeakMap<Node, SelectableRows>();

/** The list that has its rows in this element. */
export function rowsIn(element: Node): SelectableRows | undefined {
  return listsByElement.get(element);
}

/** The list in whose area the node lies. */
export function rowsAround(node: Node | null): SelectableRows | undefined {
  for (let area = node; area; area = area.parentNode) {
    const list = listsByArea.get(area);
    if (list) return list;
  }
  return undefined;
}

/** From the start of what is selected to its end, of which a browser may make several ranges. None for a caret. */
export function selectedRange(): Range | undefined {
  const selection = getSelection();
  if (!selection?.rangeCount || selection.isCollapsed) return undefined;
  const range = selection.getRangeAt(0).cloneRange();
  const { endContainer, endOffset } = selection.getRangeAt(selection.rangeCount - 1);
  range.setEnd(endContainer, endOffset);
  return range;
}

/** Where a range begins or ends. */
export interface Place {
  container: Node;
  offset: number;
}

export const startOf = (range: Range): Place => ({
  container: range.startContainer,
  offset: range.startOffset,
});
export const endOf = (range: Range): Place => ({ container: range.endContainer, offset: range.endOffset });

/** The child that holds the place, or lies behind it. */
export function childAt(parent: Node, { container, offset }: Place): ChildNode | null {
  if (container === parent) return parent.childNodes[offset] ?? null;
  let child = container;
  while (child.parentNode !== parent) child = child.parentNode!;
  return child as ChildNode;
}

/** The row that holds the place, else the next one in the page in that direction. */
export function rowAt<Row extends object>(
  list: SelectableRows<Row>,
  place: Place,
  step: 1 | -1,
): Row | undefined {
  let child: Node | null = childAt(list.element, place);
  // A place between two children lies before the second one.
  if (step < 0 && place.container === list.element)
    child = child ? child.previousSibling : list.element.lastChild;
  while (child && !list.rowOf(child)) child = step > 0 ? child.nextSibling : child.previousSibling;
  return child ? list.rowOf(child) : undefined;
}

/**
 * Where the latest selection or caret was. Firefox takes both away before it reports that "Select all" begins; other
 * browsers leave none after a click into what is selected.
 */
let latestAnchor: Node | null = null;

/** For each change of the selection: `selectAllInUse` has to know of it. */
export function noteSelection(): void {
  latestAnchor = getSelection()?.anchorNode ?? latestAnchor;
}

/**
 * For the start of a selection: the browser's "Select all" begins at the body. Where a list was in use it means
 * that list, with the rows that are not in the page; elsewhere the view that was in use, without those beside it.
 */
export function selectAllInUse(event: Event): void {
  const selection = getSelection();
  if (event.target !== document.body || !selection) return;
  const { activeElement } = document;
  const anchorNode = selection.anchorNode ?? (activeElement?.contains(latestAnchor) ? latestAnchor : null);
  const list = rowsAround(activeElement) ?? rowsAround(anchorNode);
  const area = list
    ? list.element
    : viewAround(activeElement?.contains(anchorNode) ? anchorNode : activeElement);
  // What lies under a dialog is inert, and is not meant.
  if (!area?.checkVisibility() || area.closest('[inert]')) return;
  event.preventDefault();
  selection.removeAllRanges();
  // Copying the blank cells of an empty table would only cost the user what is in the clipboard.
  if (list && !hasText(list)) return;
  const range = document.createRange();
  if (list) range.selectNode(area);
  // From within, so that the next "Select all" means the same view.
  else range.selectNodeContents(area);
  selection.addRange(range);
}

function hasText(list: SelectableRows): boolean {
  for (const row of list.rowsFrom(undefined)) if (list.textToCopy(row).trim()) return true;
  return false;
}

/** The innermost view that is shown around the node. */
function viewAround(node: Node | null): Element | null | undefined {
  return (node instanceof Element ? node : node?.parentElement)?.closest('.visible');
}

/** Keeps what the user has selected in a list, while rows come into the page, leave it, or leave the list. */
export class RowSelection<Row extends object> {
  /** Asking for the selection lays out the page, so it is asked only when there may be one. */
  private _mayExist = false;
  /**
   * The rows in which the selection is to begin and end, now that others have left the list; null when there is
   * none on that side.
   */
  private _newStart: Row | null | undefined;
  private _newEnd: Row | null | undefined;
  /** With the caret that a click has left: Shift and another click select from there, wherever that is by then. */
  private _caretRow: Row | undefined;

  /** A selection may begin anywhere in the area. */
  constructor(
    private readonly _list: SelectableRows<Row>,
    area: HTMLElement,
  ) {
    listsByElement.set(_list.element, _list as unknown as SelectableRows);
    listsByArea.set(area, _list as unknown as SelectableRows);
    area.addEventListener('selectstart', ({ target }) => {
      this._mayExist = true;
      this._caretRow = _list.rowOf(target as Node);
    });
  }

  /** To be called before rows leave the list; answers with the next row in that direction that stays. */
  rowsLeave(survivor: (row: Row, step: 1 | -1) => Row | undefined): void {
    const range = this._range();
    if (!range) return;
    const { rowOf } = this._list;
    const start = this._newStart === undefined ? rowOf(range.startContainer) : this._newStart;
    const end = this._newEnd === undefined ? rowOf(range.endContainer) : this._newEnd;
    const newStart = start && (survivor(start, 1) ?? null);
    const newEnd = end && (survivor(end, -1) ?? null);
    if (newStart !== start) this._newStart = newStart;
    if (newEnd !== end) this._newEnd = newEnd;
  }

  /**
   * To be called when the page is about to be written. These rows have to be in it: those in which the selection
   * begins and ends, and the ones beside them, to which the arrow keys lead; without a selection that of the caret.
   */
  rowsToKeep(): Row[] {
    const range = this._range();
    if (!range) return this._rowOfCaret();
    this._caretRow = undefined;
    this._newStart = this._newRowAt(startOf(range), 1, this._newStart);
    this._newEnd = this._newRowAt(endOf(range), -1, this._newEnd);
    const { _list: list } = this;
    const start = this._newStart ?? list.rowOf(range.startContainer);
    const end = this._newEnd ?? list.rowOf(range.endContainer);
    return [start, end].flatMap(row => {
      const around = row ? [list.neighbour(row, -1), row, list.neighbour(row, 1)] : [];
      return around.filter(row => row !== undefined && list.isDisplayed(row)) as Row[];
    });
  }

  private _rowOfCaret(): Row[] {
    const row = this._caretRow;
    if (row && this._list.elementOf(row) && this._list.isDisplayed(row)) return [row];
    this._caretRow = undefined;
    return [];
  }

  /**
   * Draws what is in a row's element anew. A selection that begins or ends there does so again, as far as the text
   * still reaches; one that ended behind a text ends behind the new one.
   */
  redraw(element: HTMLElement, draw: () => void): void {
    // Unlike the range, these two are had without a layout for each row.
    const { anchorNode, focusNode } = getSelection()!;
    const isTouched = element.contains(anchorNode) || element.contains(focusNode);
    const range = isTouched ? selectedRange() : undefined;
    if (!range) {
      draw();
      return;
    }
    const wasBackward = isBackward(range);
    const start = spotIn(element, startOf(range));
    const end = spotIn(element, endOf(range));
    draw();
    if (start) range.setStart(...placeOfSpot(element, start));
    if (end) range.setEnd(...placeOfSpot(element, end.isAtEnd ? { ...end, offset: Infinity } : end));
    select(range, wasBackward);
  }

  private _range(): Range | undefined {
    const range = this._mayExist ? selectedRange() : undefined;
    this._mayExist = range !== undefined;
    if (!range) this._newStart = this._newEnd = undefined;
    return range;
  }

  /** None for a place that is in a displayed row, be it that the row had left the list and is back. */
  private _newRowAt(place: Place, step: 1 | -1, known: Row | null | undefined): Row | null | undefined {
    const { _list: list } = this;
    const row = list.rowOf(place.container);
    if (row && list.isDisplayed(row)) return undefined;
    if (known) return list.isDisplayed(known) ? known : (list.neighbour(known, step) ?? null);
    if (row) return list.neighbour(row, step) ?? null;
    // A drag may have ended beside the rows in the page, where others will be after the next scroll.
    return known ?? (list.element.contains(place.container) ? rowAt(list, place, step) : undefined);
  }

  /** To be called once the rows to keep are in the page, and those that have left the list are not. */
  settle(): void {
    const { _newStart: start, _newEnd: end, _list: list } = this;
    if (start === undefined && end === undefined) return;
    this._newStart = this._newEnd = undefined;
    const selection = getSelection()!;
    // Nothing is selected for a moment when all of it that was in the page has gone.
    const range = selectedRange() ?? document.createRange();
    const wasBackward = isBackward(range);
    const first = start && list.elementOf(start);
    const last = end && list.elementOf(end);
    if (last) range.setEnd(last, last.childNodes.length);
    // A start behind the end takes the end along.
    if (first) range.setStart(first, 0);
    if (start === null || end === null || range.collapsed || range.startContainer === document) {
      selection.removeAllRanges();
      return;
    }
    select(range, wasBackward);
  }
}

/** Whether the user has selected from the range's end to its start. */
function isBackward({ endContainer, endOffset }: Range): boolean {
  const { anchorNode, anchorOffset } = getSelection()!;
  return anchorNode === endContainer && anchorOffset === endOffset;
}

function select({ startContainer, startOffset, endContainer, endOffset }: Range, backward: boolean): void {
  const selection = getSelection()!;
  if (backward) selection.setBaseAndExtent(endContainer, endOffset, startContainer, startOffset);
  else selection.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
}

/** A place by the positions of the nodes around it, so that it can be found among new ones. */
interface Spot {
  path: number[];
  offset: number;
  isAtEnd: boolean;
}

function spotIn(element: HTMLElement, { container, offset }: Place): Spot | undefined {
  if (!element.contains(container)) return undefined;
  const path: number[] = [];
  for (let node = container; node !== element; node = node.parentNode!)
    path.unshift([...node.parentNode!.childNodes].indexOf(node as ChildNode));
  return { path, offset, isAtEnd: offset === lengthOf(container) };
}

function placeOfSpot(element: HTMLElement, { path, offset }: Pick<Spot, 'path' | 'offset'>): [Node, number] {
  let node: Node = element;
  for (const index of path) node = node.childNodes[index] ?? node;
  return [node, Math.min(offset, lengthOf(node))];
}

function lengthOf(node: Node): number {
  return node instanceof Text ? node.length : node.childNodes.length;
}
