import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import './pie-chart.css';

/** Slices follow each other clockwise from the top, in the order in which they are added. */
export class PieChart {
  readonly element = createElementWithClass('div', 'pie-chart');
  private _lastAngle = 0;

  /** `totalValue` is what the full circle stands for. */
  constructor(private readonly _totalValue: number) {}

  addSlice(value: number, color: string): void {
    let angle = (value / this._totalValue) * 360;
    // A piece is drawn by turning one half over another, which gives half a circle at most.
    if (angle > 180) {
      this._addPiece(180, color);
      angle -= 180;
    }
    this._addPiece(angle, color);
  }

  private _addPiece(angle: number, color: string): void {
    const slice = createChild(this.element, 'div', 'pie-chart-slice');
    slice.style.transform = rotation(this._lastAngle);
    const inner = createChild(slice, 'div', 'pie-chart-slice-inner');
    inner.style.backgroundColor = color;
    inner.style.transform = rotation(angle);
    this._lastAngle += angle;
  }
}

function rotation(angle: number): string {
  return `rotate(${angle.toFixed(2)}deg)`;
}
