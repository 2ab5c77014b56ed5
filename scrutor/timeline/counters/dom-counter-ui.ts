import { createChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { type CounterOwner, CounterUIBase } from './counter-ui-base.ts';
import type { Counter, Plot } from './plot.ts';

export interface CounterDescription<Sample> {
  title: string;
  currentValueFormat: string;
  color: string;
  valueGetter(sample: Sample): number | undefined;
}

/** What the samples of one column do to a line. */
interface Step {
  x: number;
  lowest: number;
  highest: number;
  last: number;
}

const markerRadius = 2;

/** One counter as a line that fills the graph's height, with the range that this stands for. */
export class DOMCounterUI<Sample extends Counter> extends CounterUIBase<Sample> {
  protected override readonly _valueElement: HTMLElement;
  private readonly _rangeElement = createChild(this._swatch.element, 'span', 'memory-counter-figure');
  private readonly _currentValueFormat: string;
  // As drawn last.
  private _lowest = 0;
  private _highest = 1;

  constructor(owner: CounterOwner, currentValuesBar: HTMLElement, counter: CounterDescription<Sample>) {
    super(owner, counter.title, counter.color, counter.valueGetter);
    this._currentValueFormat = counter.currentValueFormat;
    this._valueElement = createChild(currentValuesBar, 'span', 'memory-counter-value');
    this._valueElement.style.color = counter.color;
  }

  override clear(): void {
    super.clear();
    this._rangeElement.textContent = '';
  }

  /** The range is kept up to date while the line is switched off. */
  drawGraph(context: CanvasRenderingContext2D, plot: Plot<Sample>): void {
    const steps = this._steps(plot);
    if (steps.length) this._setRange(steps);
    else this.clear();
    if (!steps.length || !this.visible) return;

    // Before the first value the line lies at the bottom.
    let y = this._yOf(plot, this._valueAt(plot.samples, plot.minimumIndex) ?? this._lowest);
    context.beginPath();
    context.moveTo(0, y);
    for (const { x, lowest, highest, last } of steps) {
      const [yOfLowest, yOfHighest, yOfLast] = [lowest, highest, last].map(value => this._yOf(plot, value));
      // A level is one stroke: a line of many pieces looks dashed.
      if (yOfLowest === y && yOfHighest === y) continue;
      for (const to of [y, yOfLowest, yOfHighest, yOfLast]) context.lineTo(x + 0.5, to);
      y = yOfLast;
    }
    context.lineTo(plot.width, y);
    context.strokeStyle = this.graphColor;
    context.stroke();
  }

  drawMarker(context: CanvasRenderingContext2D, plot: Plot<Sample>, index: number, x: number): void {
    const value = this._valueAt(plot.samples, index);
    if (!this.visible || value === undefined) return;
    context.beginPath();
    context.arc(x + 0.5, this._yOf(plot, value), markerRadius, 0, 2 * Math.PI);
    context.fillStyle = context.strokeStyle = this.graphColor;
    context.fill();
    context.stroke();
  }

  protected override _format(value: number): string {
    return UIString(this._currentValueFormat, value);
  }

  private _steps({ columns, samples, minimumIndex }: Plot<Sample>): Step[] {
    return columns.flatMap(({ x, first, last }) => {
      let step: Step | undefined;
      for (let index = first; index <= last; index++) {
        const value =
          index === minimumIndex ? this._valueAt(samples, index) : this.valueGetter(samples[index]);
        if (value === undefined) continue;
        step ??= { x, lowest: value, highest: value, last: value };
        if (value < step.lowest) step.lowest = value;
        if (value > step.highest) step.highest = value;
        step.last = value;
      }
      return step ?? [];
    });
  }

  private _setRange(steps: Step[]): void {
    this._lowest = Math.min(...steps.map(step => step.lowest));
    this._highest = Math.max(...steps.map(step => step.highest)) || 1;
    this._rangeElement.textContent = UIString('[%d:%d]', this._lowest, this._highest);
  }

  /** Half a pixel off the grid, where a line of one pixel is sharp. */
  private _yOf(plot: Plot<Sample>, value: number): number {
    return plot.yOf(value, this._lowest, this._highest) + 0.5;
  }
}
