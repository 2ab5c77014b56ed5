import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import './pie-chart.css';

/** Slices follow each other clockwise from the top, in the order in which they are added. */
export class PieChart {
  readonly element = createElementWithClass('div', 'pie-chart');
  private _lastAngle = 0;

  /** `totalValue` is what the full circle stands for. */
  constructor(private readonly _totalValue: number) {}

  /** One piece whatever its size: the softened edges of two would leave a seam between them. */
  addSlice(value: number, color: string): void {
    const angle = (value / this._totalValue) * 360;
    const { style } = createChild(this.element, 'div', 'pie-chart-slice');
    style.backgroundColor = color;
    style.transform = `rotate(${this._lastAngle.toFixed(2)}deg)`;
    style.clipPath = wedge(angle);
    this._lastAngle += angle;
  }
}

/** Clockwise from the top, in degrees. Its outer sides span a quarter at most, and so stay clear of the disc. */
function wedge(angle: number): string {
  if (angle > 359.99) return 'none';
  const corners = [0, 1, 2, 3, 4].map(step => {
    const radians = ((Math.max(angle, 0) * step) / 4 / 180) * Math.PI;
    return `${(50 + 100 * Math.sin(radians)).toFixed(2)}% ${(50 - 100 * Math.cos(radians)).toFixed(2)}%`;
  });
  return `polygon(50% 50%, ${corners.join(', ')})`;
}
