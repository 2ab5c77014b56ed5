import { capturePointer } from '../ui/input/dragging.ts';

/** A hand that means to click moves no further than this, in px. */
const clickTolerance = 3;

/**
 * Follows the presses on an element that is both dragged and clicked. It captures the pointer, so that the
 * element hears of every release, and tells a drag from a click: the browser ends both with "click".
 */
export class PointerPress {
  private _start: { x: number; y: number } | undefined;
  private _wasDrag = false;

  constructor(element: HTMLElement) {
    element.addEventListener('pointerdown', event => {
      this._start = { x: event.clientX, y: event.clientY };
      this._wasDrag = false;
      capturePointer(element, event.pointerId);
    });
    element.addEventListener('pointermove', ({ clientX, clientY, buttons }) => {
      if (!this._start || !buttons) return;
      this._wasDrag ||= Math.hypot(clientX - this._start.x, clientY - this._start.y) > clickTolerance;
    });
  }

  /** Of the latest press, also when the pointer has come back to where it began. */
  wasDrag(): boolean {
    return this._wasDrag;
  }
}
