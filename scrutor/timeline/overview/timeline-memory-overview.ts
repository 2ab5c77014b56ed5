/*
 * Collects the used heap from the model's records and paints it as a filled outline that keeps
 * each size until the next column with a figure. `update` first sizes and clears the canvas, as
 * both the columns and the graph depend on its dimensions. `_heapSizes` then goes through the
 * records once, and its result feeds the drawing as well as the two labels.
 */
import { createChild } from '../../foundation/page/elements.ts';
import { bytesToString } from '../../foundation/text/numbers.ts';
import { endTimeInSeconds, forAllRecords, usedHeapSizeOf } from '../model/timeline-event.ts';
import { TimelineOverviewBase } from './timeline-overview-base.ts';

/** In bytes; 0 where there is no figure. */
interface HeapSizes {
  smallest: number;
  largest: number;
  /** The largest of each column of the screen's pixels. */
  byColumn: Float64Array;
}

/** The smallest heap lies this many of the screen's pixels above the lower edge. */
const lowerOffset = 3;

/** Draws the used heap as steps, between its smallest and its largest size. */
export class TimelineMemoryOverview extends TimelineOverviewBase {
  private readonly _maxHeapSizeLabel = createChild(this.element, 'div', 'timeline-overview-heap-label max');
  private readonly _minHeapSizeLabel = createChild(this.element, 'div', 'timeline-overview-heap-label min');

  override update(): void {
    this.resetCanvas();
    const sizes = this._heapSizes();
    this._drawSteps(sizes);
    const { largest, smallest } = sizes;
    // Sizes of 0 are skipped, so a largest size of 0 means that no record had a figure, and both
    // labels stay empty.
    this._maxHeapSizeLabel.textContent = largest ? bytesToString(largest) : '';
    this._minHeapSizeLabel.textContent = largest ? bytesToString(smallest) : '';
  }

  private _heapSizes(): HeapSizes {
    const { width } = this._canvas;
    const startTime = this._model.minimumRecordTime();
    const span = this._timeSpan();
    // One more than the width, because a record at the very end of the span falls on column
    // `width`.
    const byColumn = new Float64Array(width + 1);
    let smallest = Infinity;
    let largest = 0;
    forAllRecords(this._model.records, record => {
      const size = usedHeapSizeOf(record);
      if (!size) return;
      smallest = Math.min(smallest, size);
      largest = Math.max(largest, size);
      // A single instant has no columns, and dividing by its span would fail, but its size still
      // counts for the labels.
      if (span <= 0) return;
      const column = Math.round(((endTimeInSeconds(record) - startTime) * width) / span);
      if (size > byColumn[column]) byColumn[column] = size;
    });
    // Without a figure `smallest` is still Infinity, and this makes it 0.
    return { smallest: Math.min(smallest, largest), largest, byColumn };
  }

  private _drawSteps({ smallest, largest, byColumn }: HeapSizes): void {
    const context = this._context;
    const { width, height } = this._canvas;
    const graphHeight = height - lowerOffset;
    // The largest size lies at 0 and the smallest at `graphHeight`. The divisor is at least 1, so
    // equal sizes give a flat line at the bottom instead of 0 / 0.
    const yOf = (size: number) =>
      graphHeight - ((size - smallest) * graphHeight) / Math.max(largest - smallest, 1);

    context.translate(0.5, 0.5);
    context.beginPath();
    context.moveTo(-1, height);
    let y: number | undefined;
    for (const [column, size] of byColumn.entries()) {
      if (!size) continue;
      // The first known size is carried back to the left edge. The outline starts at -1 to keep
      // its upright side out of the picture.
      if (y === undefined) {
        y = yOf(size);
        context.lineTo(-1, y);
      }
      // Across at the old height, then up or down to the new one, which makes a step and not a
      // slope.
      context.lineTo(column, y);
      y = yOf(size);
      context.lineTo(column, y);
    }
    // No column has a size, so there is nothing to fill.
    if (y === undefined) return;
    context.lineTo(width, y);
    context.lineTo(width, height);
    context.lineTo(-1, height);
    context.closePath();

    const gradient = context.createLinearGradient(0, 0, 0, graphHeight);
    gradient.addColorStop(0, 'rgba(192,204,255,1)');
    gradient.addColorStop(1, 'rgba(192,204,255,0.4)');
    context.fillStyle = gradient;
    context.fill();
    context.lineWidth = 0.5;
    context.strokeStyle = '#666';
    context.stroke();
  }
}
