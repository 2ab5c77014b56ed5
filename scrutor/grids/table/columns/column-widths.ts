import { createChild } from '../../../foundation/page/elements.ts';
import { type Setting, settings } from '../../../foundation/settings/settings.ts';
import { constrain } from '../../../foundation/text/numbers.ts';
import { installDragHandle } from '../../../ui/input/dragging.ts';
import type { DataGrid } from '../data-grid.ts';
import type { DataGridNode } from '../data-grid-node.ts';
import type { Column, ResizeMethod } from './columns.ts';
import { textWidthIn } from './text-width.ts';

type ColumnWeights = Record<string, number>;

/** The handle on the border between two visible columns. */
export interface ColumnResizer extends HTMLElement {
  /** Positions of the columns that it stands between; both 0 while it is hidden. */
  leftNeighboringColumnIndex: number;
  rightNeighboringColumnIndex: number;
  /** Pixels from the grid's left edge. */
  position: number;
}

/** What each of the two columns beside a dragged border keeps at least, in pixels. */
const ColumnResizePadding = 24;

/** Of the empty column at the end, which the scroll bar lies over. */
const cornerWidth = 14;

/**
 * The widths of a grid's columns. They follow the weights as far as every column has room for the texts that it always
 * shows whole. A grid without that much room scrolls sideways.
 *
 * They live as percentages on the column elements of both tables, so the tables agree.
 */
export class ColumnWidths {
  resizeMethod: ResizeMethod = 'nearest';
  readonly resizers: ColumnResizer[] = [];
  /** Whether something but the grid's width has changed since the last layout. */
  private _isStale = true;
  private _gridWidth = 0;
  /** The columns take more room than there is. */
  private _isWide = false;
  /** The user has chosen widths, so that the data no longer decide on them. */
  private _isDragged = false;
  /** Of columns that the user has dragged in a table that scrolls sideways. */
  private readonly _ownLeasts = new Map<Column, number>();
  private _weights: Setting<ColumnWeights> | undefined;

  constructor(private readonly _grid: DataGrid) {
    const { element, scrollContainer } = _grid;
    scrollContainer.addEventListener('scroll', () => {
      if (this._isWide) element.style.setProperty('--scrolled-by', `${scrollContainer.scrollLeft}px`);
    });
  }

  private get _columns(): Column[] {
    return this._grid.columnsArray;
  }

  update(): void {
    this._layOut();
    this._grid.dispatchEventToListeners('ColumnsResized');
  }

  setName(name: string): void {
    this._weights = settings.createSetting<ColumnWeights>(`dataGrid-${name}-columnWeights`, {});
    this.loadWeights();
  }

  loadWeights(): void {
    if (!this._weights) return;
    const stored = new Map(Object.entries(this._weights.get()));
    for (const column of this._columns) {
      const weight = stored.get(column.identifier) || column.weight;
      if (weight !== column.weight) this._own(column);
      column.weight = weight;
    }
    this.applyWeights();
  }

  private _saveWeights(): void {
    const weights = this._columns.map(column => [column.identifier, column.weight ?? 0]);
    this._weights?.set(Object.fromEntries(weights));
  }

  applyWeights(): void {
    this._isStale = true;
    this.update();
  }

  /** Widths in proportion to the longest texts, down to `maxDescentLevel` levels below the top one. */
  autoSize(minPercent?: number, maxPercent?: number, maxDescentLevel = 0): void {
    if (this._isDragged) return;
    const columns = this._columns;
    const lengths = columns.map(column => column.title?.length ?? 0);
    const visit = (rows: DataGridNode[], levelsLeft: number) => {
      for (const { data, children } of rows) {
        columns.forEach(({ identifier }, index) => {
          const value = data[identifier];
          if (typeof value === 'string' && value.length > lengths[index]) lengths[index] = value.length;
        });
        if (levelsLeft > 0) visit(children, levelsLeft - 1);
      }
    };
    visit(this._grid.rootNode.children, maxDescentLevel);
    const percentages = percentagesOf(lengths, minPercent, maxPercent);
    columns.forEach((column, index) => {
      column.weight = percentages[index];
    });
    this.applyWeights();
  }

  /** Gives every visible column its pixels. What it reads, it reads before it writes. */
  private _layOut(): void {
    const { element } = this._grid;
    const gridWidth = element.clientWidth;
    if (!gridWidth || (gridWidth === this._gridWidth && !this._isStale)) return;
    const columns = this._grid.visibleColumns();
    // Without weights, the first layout is the browser's own.
    for (const column of columns) column.weight ??= column.headerCell.offsetWidth;
    const paddings = columns.map(({ fillerCell }) => getComputedStyle(fillerCell)).map(paddingOf);
    columns.forEach((column, index) => {
      column.leastPixels = this._ownLeasts.get(column) ?? leastWidth(column, paddings[index]);
    });
    const room = gridWidth - (element.classList.contains('inline') ? 0 : cornerWidth);
    const widths = fitWidths(columns, room);
    columns.forEach((column, index) => {
      column.pixels = widths[index];
      column.textPixels = widths[index] - paddings[index];
    });
    this._gridWidth = gridWidth;
    this._isStale = false;
    this._write(gridWidth - room);
  }

  private _write(corner: number): void {
    const { element, dataTable, headerTableBody } = this._grid;
    const columns = this._grid.visibleColumns();
    const tableWidth = columns.reduce((sum, { pixels }) => sum + pixels, corner);
    const isWide = tableWidth > this._gridWidth + 1;
    for (const { style } of [dataTable, headerTableBody.parentElement!])
      style.width = isWide ? `${tableWidth}px` : '';
    for (const { element: header, dataElement, pixels } of columns)
      header.style.width = dataElement.style.width = `${(100 * pixels) / tableWidth}%`;
    this._placeResizers();
    if (isWide === this._isWide) return;
    this._isWide = isWide;
    element.classList.toggle('wide', isWide);
    // The scroll bar below the rows takes some of the view's height.
    this._grid.viewResized();
  }

  /** Puts each resizer on the right border of its column. */
  private _placeResizers(): void {
    const columns = this._columns;
    let previous: ColumnResizer | undefined;
    let left = 0;
    for (let index = 0; index < columns.length - 1; ++index) {
      this.resizers[index] ??= this._createResizer();
      const resizer = this.resizers[index];
      const isHidden = columns[index].hidden ?? false;
      resizer.hidden = isHidden;
      if (isHidden) {
        resizer.leftNeighboringColumnIndex = 0;
        resizer.rightNeighboringColumnIndex = 0;
        continue;
      }
      left += columns[index].pixels;
      moveResizer(resizer, left);
      resizer.leftNeighboringColumnIndex = index;
      if (previous) previous.rightNeighboringColumnIndex = index;
      previous = resizer;
    }
    if (previous) previous.rightNeighboringColumnIndex = columns.length - 1;
  }

  private _createResizer(): ColumnResizer {
    const resizer = Object.assign(createChild(this._grid.element, 'div', 'data-grid-resizer'), {
      leftNeighboringColumnIndex: 0,
      rightNeighboringColumnIndex: 0,
      position: 0,
    });
    const end = () => {
      this._saveWeights();
      this._grid.dispatchEventToListeners('ColumnsResized');
    };
    installDragHandle(
      resizer,
      () => resizer.rightNeighboringColumnIndex !== 0,
      event => this._drag(resizer, event),
      end,
      'col-resize',
    );
    return resizer;
  }

  private _drag(resizer: ColumnResizer, event: PointerEvent): void {
    const { element, scrollContainer } = this._grid;
    const scrolledBy = this._isWide ? scrollContainer.scrollLeft : 0;
    const pointer = event.clientX - element.getBoundingClientRect().left + scrolledBy;
    const columns = this._columns;
    let left = columns[resizer.leftNeighboringColumnIndex];
    let right = columns[resizer.rightNeighboringColumnIndex];
    let leftEdge = resizer.position - left.pixels;
    event.preventDefault();
    this._isDragged = true;
    if (this._isWide) {
      // Beside columns that have nothing to give, one grows with its table.
      this._ownLeasts.set(left, Math.max(pointer - leftEdge, ColumnResizePadding));
      this.applyWeights();
      return;
    }
    if (this.resizeMethod === 'last') {
      right = columns.at(-1)!;
    } else if (this.resizeMethod === 'first') {
      leftEdge += left.pixels - columns[0].pixels;
      left = columns[0];
    }
    const span = left.pixels + right.pixels;
    const [leftLeast, rightLeast] = [left, right].map(({ leastPixels }) =>
      Math.max(leastPixels, ColumnResizePadding),
    );
    if (span < leftLeast + rightLeast) return;
    const width = constrain(pointer - leftEdge, leftLeast, span - rightLeast);
    if (width === left.pixels) return;
    const visible = this._grid.visibleColumns();
    const weightOfPixel = sumOf(visible, 'weight') / sumOf(visible, 'pixels');
    left.pixels = width;
    right.pixels = span - left.pixels;
    if (this.resizeMethod === 'last') {
      // The last column takes what is left, also of another window. No weight at all would mean that none is known.
      const sum = left.weight! + right.weight!;
      left.weight = left.pixels * weightOfPixel;
      right.weight = Math.max(sum - left.weight, weightOfPixel);
      this._own(left);
    } else {
      for (const column of visible) column.weight = column.pixels * weightOfPixel;
    }
    this.applyWeights();
  }

  /** The user has given the column its width. Where the last column takes what is left, that one's is nobody's. */
  private _own(column: Column): void {
    column.isOwn = this.resizeMethod !== 'last' || column !== this._columns.at(-1);
  }
}

function moveResizer(resizer: ColumnResizer, position: number): void {
  if (resizer.position === position) return;
  resizer.position = position;
  resizer.style.left = `${position}px`;
}

function paddingOf({ paddingLeft, paddingRight, borderRightWidth }: CSSStyleDeclaration): number {
  return [paddingLeft, paddingRight, borderRightWidth].reduce(
    (sum, width) => sum + Number.parseFloat(width),
    0,
  );
}

/** With room for each of the texts that the column always shows whole. */
function leastWidth({ wholeTexts = [], headerCell, fillerCell }: Column, padding: number): number {
  if (!wholeTexts.length) return 0;
  // Some of them may be titles.
  const fonts = [headerCell, fillerCell].map(cell => getComputedStyle(cell).font);
  const widths = fonts.flatMap(font => wholeTexts.map(text => textWidthIn(font, text)));
  return Math.ceil(Math.max(...widths)) + 1 + padding;
}

/**
 * Shares the room by the weights. What columns need beyond their share comes from the widest ones, and from those that
 * have their widths from the user only when nothing else is left. If all columns together need more than there is,
 * each has its least width.
 */
export function fitWidths(
  columns: Pick<Column, 'weight' | 'leastPixels' | 'isOwn'>[],
  room: number,
): number[] {
  const weights = sumOf(columns, 'weight');
  const leasts = columns.map(({ leastPixels }) => leastPixels);
  if (!weights || totalOf(leasts) >= room) return leasts;
  let widths = columns.map(({ weight = 0 }, index) => Math.max(leasts[index], (room * weight) / weights));
  for (const areOwn of [false, true]) {
    const cut = (limit: number) =>
      widths.map((width, index) =>
        Boolean(columns[index].isOwn) === areOwn ? Math.max(leasts[index], Math.min(width, limit)) : width,
      );
    let low = 0;
    let high = room;
    // Halved until less than a hundredth of a pixel is left.
    while (high - low > 0.01) {
      const limit = (low + high) / 2;
      if (totalOf(cut(limit)) > room) high = limit;
      else low = limit;
    }
    widths = cut(low);
  }
  return widths;
}

function totalOf(numbers: number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}

function sumOf<Key extends string>(records: Partial<Record<Key, number>>[], key: Key): number {
  return totalOf(records.map(record => record[key] ?? 0));
}

/** Shares of 100 % in proportion to the measures, in whole points and within the bounds that are given. */
export function percentagesOf(measures: number[], minPercent = 0, maxPercent = 0): number[] {
  const minimum = Math.min(minPercent, Math.floor(100 / measures.length));
  const sum = measures.reduce((total, measure) => total + measure, 0);
  const percentages = measures.map(measure => {
    const share = Math.round(sum ? (100 * measure) / sum : 100 / measures.length);
    if (minimum && share < minimum) return minimum;
    return maxPercent && share > maxPercent ? maxPercent : share;
  });
  if (minPercent) shift(percentages, -1, percent => percent > minimum);
  if (maxPercent) shift(percentages, 1, percent => percent < maxPercent);
  return percentages;
}

/** Takes or gives one point a column, from left to right and again, until the sum is 100 or none can. */
function shift(percentages: number[], step: 1 | -1, canChange: (percent: number) => boolean): void {
  let missing = step * (100 - percentages.reduce((total, percent) => total + percent, 0));
  for (let changed = true; changed && missing > 0; ) {
    changed = false;
    for (let index = 0; index < percentages.length && missing > 0; ++index) {
      if (!canChange(percentages[index])) continue;
      percentages[index] += step;
      missing--;
      changed = true;
    }
  }
}
