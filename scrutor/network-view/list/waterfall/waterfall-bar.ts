import { createChild, createElementWithClass, enableStyleClass } from '../../../foundation/page/elements.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import type { BarPercentages, NetworkTimeCalculator } from './calculators.ts';

/**
 * Tenths of a percent are less than half a pixel. Every new request stretches the scale a little; a bar that
 * stays where it is costs no layout.
 */
const visible = (percent: number) => Math.round(10 * percent) / 10;

/** In percent: where the last bars begin, so that their two pixels stay inside the column. */
const lastStart = 99.6;

/** Pixels that a label keeps clear beside it. */
const labelPadding = 10;

/**
 * A request on the time scale: a light bar from its start to its end, and over it a darker one from the
 * response on. What the bar says in words is written when the pointer comes.
 */
export class WaterfallBar {
  readonly element = createElementWithClass('div', 'network-graph-side');
  private readonly _barArea = createChild(this.element, 'div', 'network-graph-bar-area');
  private readonly _leftBar = createChild(this._barArea, 'div', 'network-graph-bar waiting');
  private readonly _rightBar = createChild(this._barArea, 'div', 'network-graph-bar');
  private _labels?: { left: HTMLElement; right: HTMLElement };
  private _request?: NetworkRequest;
  private _calculator?: NetworkTimeCalculator;
  private _percentages: BarPercentages = { start: 0, middle: 0, end: 0 };

  constructor() {
    this.element.addEventListener('mouseover', () => this._refreshLabels());
  }

  show(request: NetworkRequest, calculator: NetworkTimeCalculator): void {
    if (request !== this._request) this._removeLabels();
    this._request = request;
    this._calculator = calculator;
    const state = request.cached ? ' resource-cached' : '';
    this.element.className = `network-graph-side network-type-${request.type.name()}${state}`;

    const { start, middle: response, end } = calculator.computeBarGraphPercentages(request);
    // A response that never came lies at the end of the scale, far behind the failure.
    const middle = Math.min(response, end);
    this._percentages = { start, middle, end };
    const right = `${visible(100 - end)}%`;
    this._leftBar.style.inset = `0 ${right} 0 ${visible(Math.min(start, lastStart))}%`;
    this._rightBar.style.inset = `0 ${right} 0 ${visible(Math.min(middle, lastStart))}%`;
    // Under a resting pointer the labels go along. Their widths are read when all bars have moved.
    if (this._labels && this.element.matches(':hover')) requestAnimationFrame(() => this._refreshLabels());
  }

  private _removeLabels(): void {
    this._labels?.left.remove();
    this._labels?.right.remove();
    this._labels = undefined;
  }

  private _refreshLabels(): void {
    if (!this._request || !this._calculator) return;
    this._labels ??= {
      left: createChild(this._barArea, 'div', 'network-graph-label waiting'),
      right: createChild(this._barArea, 'div', 'network-graph-label'),
    };
    const labels = this._calculator.computeBarGraphLabels(this._request);
    const { left, right } = this._labels;
    left.textContent = labels.left;
    right.textContent = labels.right;
    for (const element of [this._leftBar, this._rightBar, left, right]) element.title = labels.tooltip ?? '';
    this._placeLabels(left, right);
  }

  /** A label stands on its bar if it fits there, else beside it, else it is left out. */
  private _placeLabels(left: HTMLElement, right: HTMLElement): void {
    for (const label of [left, right]) {
      label.style.left = label.style.right = '';
      label.classList.remove('before', 'after', 'hidden');
    }
    const { start, middle, end } = this._percentages;
    const side = this.element.offsetWidth;
    const leftBar = this._leftBar.offsetWidth;
    const rightBar = this._rightBar.offsetWidth;
    const leftLabel = left.offsetWidth;
    const rightLabel = right.offsetWidth;

    const isBefore = leftLabel > leftBar - labelPadding;
    const isAfter = rightLabel > rightBar - leftBar - labelPadding;
    let isLeftHidden = isBefore && (side * start) / 100 < leftLabel + labelPadding;
    let isRightHidden = isAfter && (side * (100 - end)) / 100 < rightLabel + labelPadding;
    if (leftBar === rightBar) {
      // Without a waiting part both labels say the same.
      if (isBefore && !isAfter) isLeftHidden = true;
      if (isAfter && !isBefore) isRightHidden = true;
    }

    enableStyleClass(left, 'hidden', isLeftHidden);
    enableStyleClass(left, 'before', isBefore);
    if (!isBefore) left.style.left = `${start}%`;
    left.style.right = `${100 - (isBefore ? start : middle)}%`;

    enableStyleClass(right, 'hidden', isRightHidden);
    enableStyleClass(right, 'after', isAfter);
    right.style.left = `${isAfter ? end : middle}%`;
    if (!isAfter) right.style.right = `${100 - end}%`;
  }
}
