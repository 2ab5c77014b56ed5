import './timeline-grid.css';
import {
  createChild,
  createElementWithClass,
  removeSubsequentNodes,
} from '../../foundation/page/elements.ts';

/**
 * Converts between time and pixels for a grid. Times may have any unit, as long as it is the same everywhere.
 * While there is no range yet, the boundaries are not numbers, or equal.
 */
export interface Calculator {
  /** In px from the left edge of the grid. */
  computePosition(time: number): number;
  /** Labels a time that is counted from `minimumBoundary`. Times that lie `step` apart must not read the same. */
  formatTime(time: number, step: number): string;
  /** The time at the left edge. */
  minimumBoundary(): number;
  /** Dividers stand at whole steps from here. */
  zeroTime(): number;
  /** The time at the right edge. */
  maximumBoundary(): number;
  boundarySpan(): number;
  /**
   * Above 0: where the range starts, in px; dividers then go on behind its end, up to the right edge. Exactly 0:
   * the first 50 px stay free of dividers.
   */
  paddingLeft?: number;
}

/** The least distance between dividers, in px: a label fits in. */
const minimumSlice = 64;
/** In px; a label to the left of a divider in there would be cut off. */
const freeZoneAtLeft = 50;
/** The width of a character in a label, in px; rather too large than too small. */
const characterWidth = 6;

/** A time ruler behind a chart: lines at round times with their labels, lines for events, and two curtains. */
export class TimelineGrid {
  readonly element = createElementWithClass('div', 'timeline-grid');
  readonly dividersElement = createChild(this.element, 'div', 'resources-dividers');
  /** For the caller's rows. */
  readonly itemsGraphsElement = createChild(this.element, 'div', 'resources-graphs');
  private readonly _leftCurtainElement = createChild(this.element, 'div', 'resources-curtain hidden');
  private readonly _rightCurtainElement = createChild(this.element, 'div', 'resources-curtain hidden');
  /** Labels and event dividers; it may be moved elsewhere in the page. */
  readonly gridHeaderElement = createChild(this.element, 'div', 'resources-grid-header');
  readonly dividersLabelBarElement = createChild(
    this.gridHeaderElement,
    'div',
    'resources-dividers-label-bar',
  );
  private readonly _eventDividersElement = createChild(
    this.gridHeaderElement,
    'div',
    'resources-event-dividers',
  );
  private _gridSliceTime: number | undefined;

  /** The time between two dividers, as `updateDividers` chose it last. */
  get gridSliceTime(): number | undefined {
    return this._gridSliceTime;
  }

  /** Returns true. Without a range or a width there are no dividers. */
  updateDividers(calculator: Calculator): true {
    const width = this.dividersElement.clientWidth;
    const pixelsPerTime = width / calculator.boundarySpan();
    const step = sliceTime(pixelsPerTime);
    this._gridSliceTime = step;

    const zero = calculator.zeroTime();
    const first = Math.ceil((calculator.minimumBoundary() - zero) / step) * step + zero;
    const { paddingLeft } = calculator;
    const beyondRight = paddingLeft && paddingLeft > 0 ? minimumSlice / pixelsPerTime : 0;
    // Not a number without a range or a width.
    const count = Math.ceil((calculator.maximumBoundary() + beyondRight - first) / step);

    let divider = this.dividersElement.firstElementChild as HTMLElement | null;
    let labelDivider = this.dividersLabelBarElement.firstElementChild as HTMLElement | null;
    let lastLabelPosition = -Infinity;
    for (let i = 0; i < count; i++) {
      const time = first + step * i;
      const position = calculator.computePosition(time);
      if (paddingLeft === 0 && position < freeZoneAtLeft) continue;
      // Its line would be out of sight, and its label cut in the middle of the number.
      if (position > width) break;

      divider ??= createChild(this.dividersElement, 'div', 'resources-divider');
      labelDivider ??= this._createLabelDivider();
      const label = calculator.formatTime(time - calculator.minimumBoundary(), step);
      const labelStart = position - label.length * characterWidth;
      // "34.70 s" must not read ".70 s".
      const isCut = paddingLeft !== undefined && labelStart < 0;
      const hasRoom = !isCut && labelStart > lastLabelPosition;
      labelDivider.firstElementChild!.textContent = hasRoom ? label : '';
      if (hasRoom && label) lastLabelPosition = position;
      divider.style.left = labelDivider.style.left = `${(100 * position) / width}%`;
      divider = divider.nextElementSibling as HTMLElement | null;
      labelDivider = labelDivider.nextElementSibling as HTMLElement | null;
    }
    removeSubsequentNodes(divider);
    removeSubsequentNodes(labelDivider);
    return true;
  }

  private _createLabelDivider(): HTMLElement {
    const divider = createChild(this.dividersLabelBarElement, 'div', 'resources-divider');
    createChild(divider, 'div', 'resources-divider-label');
    return divider;
  }

  removeDividers(): void {
    this.dividersElement.replaceChildren();
    this.dividersLabelBarElement.replaceChildren();
  }

  addEventDivider(divider: Element): void {
    this._eventDividersElement.append(divider);
  }

  /** The list may have holes. The lines lie above everything that the header holds already. */
  addEventDividers(dividers: (Element | undefined)[]): void {
    this._eventDividersElement.append(...dividers.filter(divider => divider !== undefined));
    this.gridHeaderElement.append(this._eventDividersElement);
  }

  removeEventDividers(): void {
    this._eventDividersElement.replaceChildren();
  }

  hideEventDividers(): void {
    this._eventDividersElement.classList.add('hidden');
  }

  showEventDividers(): void {
    this._eventDividersElement.classList.remove('hidden');
  }

  hideCurtains(): void {
    this._leftCurtainElement.classList.add('hidden');
    this._rightCurtainElement.classList.add('hidden');
  }

  /** Shades all but a gap; px from the left edge. */
  showCurtains(gapOffset: number, gapWidth: number): void {
    this._leftCurtainElement.style.width = `${gapOffset}px`;
    this._leftCurtainElement.classList.remove('hidden');
    this._rightCurtainElement.style.left = `${gapOffset + gapWidth}px`;
    this._rightCurtainElement.classList.remove('hidden');
  }

  /** Keeps lines and curtains in view while the grid scrolls with its rows. */
  setScrollAndDividerTop(scrollTop: number, _dividersTop?: number): void {
    for (const element of [this.dividersElement, this._leftCurtainElement, this._rightCurtainElement])
      element.style.top = `${scrollTop}px`;
  }
}

/** The time between two dividers: the shortest one of the form 1, 2 or 5 times a power of ten that is wide enough. */
export function sliceTime(pixelsPerTime: number): number {
  let step = 10 ** Math.ceil(Math.log10(minimumSlice / pixelsPerTime));
  if (step * pixelsPerTime >= 5 * minimumSlice) step /= 5;
  if (step * pixelsPerTime >= 2 * minimumSlice) step /= 2;
  return step;
}
