import { createChild } from '../../../foundation/page/elements.ts';
import { type Setting, settings } from '../../../foundation/settings/settings.ts';
import { constrain } from '../../../foundation/text/numbers.ts';
import { installDragHandle } from '../../../ui/input/dragging.ts';
import type { DataGrid } from '../data-grid.ts';
import type { DataGridNode } from '../data-grid-node.ts';
import type { Column, ResizeMethod } from './columns.ts';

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

/**
 * The widths of a grid's columns. They live as percentages on the column elements of both tables, so the
 * tables agree and follow the grid's width without being measured.
 */
export class ColumnWidths {
  resizeMethod: ResizeMethod = 'nearest';
  readonly resizers: ColumnResizer[] = [];
  private _isMeasured = false;
  /** Whether a border may have moved away from its resizer. */
  private _areResizersStale = true;
  private _weights: Setting<ColumnWeights> | undefined;

  constructor(private readonly _grid: DataGrid) {}

  private get _columns(): Column[] {
    return this._grid.columnsArray;
  }

  /** Whether the last column takes what the others leave, whatever its weight. */
  private get _hasLeastWidths(): boolean {
    return this._columns.some(({ minWidth }) => minWidth);
  }

  /** The grid may have another width now. */
  gridResized(): void {
    this._areResizersStale = true;
  }

  update(): void {
    this._measure();
    this._placeResizers();
    this._grid.dispatchEventToListeners('ColumnsResized');
  }

  /** Turns the widths that the browser has laid out into percentages, once. */
  private _measure(): void {
    if (this._isMeasured || this._hasLeastWidths || !this._grid.element.offsetWidth) return;
    const tableWidth = this._grid.dataTable.offsetWidth;
    const widths = this._columns.map(column => column.headerCell.offsetWidth);
    this._columns.forEach((column, index) => {
      setColumnWidth(column, (100 * widths[index]) / tableWidth);
    });
    this._isMeasured = true;
    this._areResizersStale = true;
  }

  setName(name: string): void {
    this._weights = settings.createSetting<ColumnWeights>(`dataGrid-${name}-columnWeights`, {});
    this.loadWeights();
  }

  loadWeights(): void {
    if (!this._weights) return;
    const stored = new Map(Object.entries(this._weights.get()));
    for (const column of this._columns) column.weight = stored.get(column.identifier) || column.weight;
    this.applyWeights();
  }

  private _saveWeights(): void {
    const weights = this._columns.map(column => [column.identifier, column.weight ?? 0]);
    this._weights?.set(Object.fromEntries(weights));
  }

  applyWeights(): void {
    const sum = this._sumOfWeights();
    if (!sum) return;
    for (const column of this._columns) {
      setColumnWidth(column, column.hidden ? 0 : (100 * (column.weight ?? 0)) / sum);
    }
    this._freeLastColumn();
    this._areResizersStale = true;
    this._placeResizers();
    this._grid.dispatchEventToListeners('ColumnsResized');
  }

  private _sumOfWeights(): number {
    return this._columns.reduce((sum, { hidden, weight = 0 }) => (hidden ? sum : sum + weight), 0);
  }

  private _freeLastColumn(): void {
    const last = this._columns.at(-1)!;
    if (!this._hasLeastWidths || last.hidden) return;
    last.element.style.width = last.dataElement.style.width = '';
  }

  /** Widths in proportion to the longest texts, down to `maxDescentLevel` levels below the top one. */
  autoSize(minPercent?: number, maxPercent?: number, maxDescentLevel = 0): void {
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
      column.element.style.width = `${percentages[index]}%`;
    });
    this._isMeasured = false;
    this.update();
  }

  /** Puts each resizer on the right border of its column. */
  private _placeResizers(): void {
    if (!this._areResizersStale || !this._grid.element.offsetWidth) return;
    this._areResizersStale = false;
    const columns = this._columns;
    const widths = columns.map(column => column.headerCell.offsetWidth);
    let previous: ColumnResizer | undefined;
    let left = 0;
    for (let index = 0; index < columns.length - 1; ++index) {
      this.resizers[index] ??= this._createResizer();
      const resizer = this.resizers[index];
      const isHidden = columns[index].hidden ?? false;
      left += widths[index];
      resizer.hidden = isHidden;
      if (isHidden) {
        // Columns without width: their border is that of the column before them.
        if (previous) moveResizer(previous, left);
        resizer.leftNeighboringColumnIndex = 0;
        resizer.rightNeighboringColumnIndex = 0;
        continue;
      }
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
    const columns = this._columns;
    const tableWidth = this._grid.dataTable.offsetWidth;
    const pointer = event.clientX - this._grid.element.getBoundingClientRect().left;
    const widths = columns.map(column => column.headerCell.offsetWidth);

    let leftIndex = resizer.leftNeighboringColumnIndex;
    let rightIndex = resizer.rightNeighboringColumnIndex;
    let leftEdge = widths.slice(0, leftIndex).reduce((sum, width) => sum + width, 0);
    if (this.resizeMethod === 'last') {
      rightIndex = columns.length - 1;
    } else if (this.resizeMethod === 'first') {
      leftEdge += widths[leftIndex] - widths[0];
      leftIndex = 0;
    }
    const span = widths[leftIndex] + widths[rightIndex];
    const rightEdge = leftEdge + span;
    const left = columns[leftIndex];
    const right = columns[rightIndex];
    const [leftLeast, rightLeast] = [left, right].map(({ minWidth = 0 }) =>
      Math.max(minWidth, ColumnResizePadding),
    );
    if (span < leftLeast + rightLeast) return;

    const border = constrain(pointer, leftEdge + leftLeast, rightEdge - rightLeast);
    setColumnWidth(left, (100 * (border - leftEdge)) / tableWidth);
    setColumnWidth(right, (100 * (rightEdge - border)) / tableWidth);
    this._freeLastColumn();
    if (left.weight !== undefined && right.weight !== undefined) {
      const sum = left.weight + right.weight;
      // With least widths, the two are not as wide as their weights say.
      const weightOfPixel = this._hasLeastWidths ? this._sumOfWeights() / tableWidth : sum / span;
      left.weight = (border - leftEdge) * weightOfPixel;
      right.weight = sum - left.weight;
    }
    this._areResizersStale = true;
    this._placeResizers();
    event.preventDefault();
    this._grid.dispatchEventToListeners('ColumnsResized');
  }
}

function moveResizer(resizer: ColumnResizer, position: number): void {
  if (resizer.position === position) return;
  resizer.position = position;
  resizer.style.left = `${position}px`;
}

function setColumnWidth({ element, dataElement, minWidth }: Column, percent: number): void {
  // The grid is a container, so that its share can be compared with pixels: a column takes no percentage there.
  const width = minWidth && percent ? `max(${percent}cqw, ${minWidth}px)` : `${percent}%`;
  element.style.width = width;
  dataElement.style.width = width;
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
