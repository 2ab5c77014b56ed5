/*
 * Turns the heap statistics of timeline records into samples and paints them as stacked, stepped
 * areas. _addSample splits a total into the reported parts and a remainder, _drawGraphs piles up
 * the visible parts, and _drawMarker shades the time for which a sample holds. A part's position
 * in partNames ties these together: it selects the value in parts, the counter, the hue and the
 * place in the stack.
 */
import { createChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { isRecord, numberOf } from '../../protocol/foreign.ts';
import { CounterUIBase } from '../../timeline/counters/counter-ui-base.ts';
import { MemoryStatistics } from '../../timeline/counters/memory-statistics.ts';
import type { Counter, Plot } from '../../timeline/counters/plot.ts';
import { endTimeOf, type TimelineEvent } from '../../timeline/model/timeline-event.ts';

/** In bytes. */
interface NativeCounter extends Counter {
  total: number;
  /** In the order of `partNames`. */
  parts: number[];
}

const reportedParts = [
  'JSExternalResources',
  'CSS',
  'GlyphCache',
  'Image',
  'Resources',
  'DOM',
  'Rendering',
  'Audio',
  'Velsor',
  'JSHeap.Used',
  'JSHeap.Unused',
  'MallocWaste',
];

/** From the bottom up. */
const partNames = [...reportedParts, 'Other'];

/** The parts of the page's native memory as areas on top of each other, under the greatest total in view. */
export class NativeMemoryGraph extends MemoryStatistics<NativeCounter> {
  private readonly _totalUI = new NativeMemoryCounterUI(this, 'Total', 'black', sample => sample.total);
  private readonly _partUI = partNames.map(
    (name, position) =>
      new NativeMemoryCounterUI(this, name, partColor(position, 63), sample => sample.parts[position]),
  );
  /**
   * Total gets a check box and a figure but no area, since _drawGraphs goes through _partUI alone.
   */
  protected override readonly _counterUI = [this._totalUI, ...this._partUI];

  protected override _addSample(record: TimelineEvent): void {
    const statistics = record.nativeHeapStatistics;
    if (!isRecord(statistics)) return;
    const total = numberOf(statistics.PrivateBytes, 0);
    const parts = reportedParts.map(name => numberOf(statistics[name], 0));
    // The parts can exceed the total: with 10 MB in all and 12.5 MB of CSS the rest is -2.5 MB,
    // which is stored as 0.
    const other = parts.reduce((rest, bytes) => rest - bytes, total);
    this._counters.push({ time: endTimeOf(record), total, parts: [...parts, Math.max(other, 0)] });
  }

  protected override _drawGraphs(context: CanvasRenderingContext2D, plot: Plot<NativeCounter>): void {
    const { columns, samples } = plot;
    // Starts at 1 so that the scale keeps a height when the totals in view are all 0.
    let highest = 1;
    for (let i = plot.minimumIndex; i <= plot.maximumIndex; i++)
      highest = Math.max(highest, samples[i].total);

    const stacked = columns.map(() => 0);
    // Two points per column make a step: the value holds until the next column begins, or up to
    // the right border after the last one.
    const upperEdge = () =>
      columns.flatMap(({ x }, index) => {
        const y = plot.yOf(stacked[index], 0, highest) + 0.5;
        return [
          [x, y],
          [columns[index + 1]?.x ?? plot.width, y],
        ];
      });

    for (const [position, { visible, graphColor }] of this._partUI.entries()) {
      // A hidden part adds nothing to the stack, so the parts above it move down.
      if (!visible) continue;
      // Taken before the part is added, and reversed, so that the outline runs right along the top
      // and back along the bottom.
      const lowerEdge = upperEdge().reverse();
      for (const [index, { last }] of columns.entries()) stacked[index] += samples[last].parts[position];
      context.beginPath();
      for (const [x, y] of [...upperEdge(), ...lowerEdge]) context.lineTo(x, y);
      context.closePath();
      context.fillStyle = graphColor;
      context.fill();
      context.strokeStyle = partColor(position, 60);
      context.stroke();
    }
  }

  protected override _drawMarker(
    context: CanvasRenderingContext2D,
    plot: Plot<NativeCounter>,
    index: number,
  ): void {
    const left = plot.xOf(index);
    const right = index < plot.maximumIndex ? plot.xOf(index + 1) : plot.width;
    context.fillStyle = 'rgba(128, 128, 128, 0.3)';
    // At least one pixel wide, so that the mark stays visible where two samples share an x.
    context.fillRect(left, 0, Math.max(right - left, 1), plot.height);
  }
}

/** There are too many for the bar above the graph: each value stands beside its check box. */
class NativeMemoryCounterUI extends CounterUIBase<NativeCounter> {
  protected override readonly _valueElement = createChild(
    this._swatch.element,
    'span',
    'memory-counter-figure',
  );

  protected override _format(bytes: number): string {
    return UIString('%.1f\u2009MB', bytes / (1024 * 1024));
  }
}

function partColor(position: number, lightness: number): string {
  // The thirteen positions give hues from 0 to 240; from position 18 on they would repeat.
  return `hsl(${20 * position}, 65%, ${lightness}%)`;
}
