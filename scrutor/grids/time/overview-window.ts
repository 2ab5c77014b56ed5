import './overview-grid.css';
import { createChild, totalOffsetLeft } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { constrain } from '../../foundation/text/numbers.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { installDragHandle } from '../../ui/input/dragging.ts';

export interface OverviewGridEvents {
  WindowChanged: undefined;
}

/** The narrowest window that a click or a drag makes, in px. Half of it is the narrowest that is drawn. */
const minSelectableSize = 14;
/**
 * The narrowest window that zooming makes, as a fraction of the strip. The charts' times have 24 bits, so
 * there is little to see in less, and a window without any width could not be zoomed out of.
 */
const minZoomedSize = 1e-6;
/** A dragged edge this close to the side of the strip snaps to it, in px. */
const snapDistance = 10;
/** Px of sideways movement for each unit of the wheel, unless that would pass over what was never shown. */
const windowScrollSpeedFactor = 0.3;
/** What one notch of a wheel counts. */
export const wheelNotch = 120;
/** How much wider or narrower a key makes the window: from half an hour to one frame in some twenty steps. */
const keyZoomFactor = 2;

interface Edges {
  left: number;
  right: number;
}

/**
 * A stretch of a strip that the user makes, moves, resizes and zooms. Its edges are fractions of the width of
 * the parent element.
 */
export class OverviewWindow extends VelsorObject<OverviewGridEvents> {
  /** As set last, even when so narrow a window is drawn wider. */
  windowLeft = 0;
  windowRight = 1;

  private _enabled = true;
  /**
   * Where wheel and keys have brought the window, and where its owner has put it then, who may show whole things
   * only. The next step goes on from the first, or small steps would never get anywhere.
   */
  private _lastStep?: { wanted: Edges; shown: Edges };
  private readonly _windowElement: HTMLElement;
  private readonly _rulersElement: HTMLElement;
  private readonly _leftResizeElement: HTMLElement;
  private readonly _rightResizeElement: HTMLElement;

  constructor(
    private readonly _parentElement: HTMLElement,
    dividersLabelBarElement: HTMLElement,
  ) {
    super();
    this._windowElement = createChild(_parentElement, 'div', 'overview-grid-window');
    this._rulersElement = createChild(_parentElement, 'div', 'overview-grid-window-rulers');
    createChild(_parentElement, 'div', 'overview-grid-dividers-background');
    this._leftResizeElement = createChild(_parentElement, 'div', 'overview-grid-window-resizer');
    this._rightResizeElement = createChild(_parentElement, 'div', 'overview-grid-window-resizer');
    this._rightResizeElement.classList.add('overview-grid-window-resizer-right');
    this._draw();

    this._installSelector();
    this._installMover(dividersLabelBarElement);
    this._installResizer(this._leftResizeElement, position => this._resizeWindowLeft(position));
    this._installResizer(this._rightResizeElement, position => this._resizeWindowRight(position));
    _parentElement.addEventListener('wheel', event => this._onWheel(event), {
      capture: true,
      passive: false,
    });
    _parentElement.addEventListener('dblclick', () => this.setWindow(0, 1), true);
    _parentElement.tabIndex = 0;
    // A press that begins a drag moves no focus by itself.
    _parentElement.addEventListener('pointerdown', () => _parentElement.focus({ preventScroll: true }));
    _parentElement.addEventListener('keydown', event => this._onKeyDown(event));
  }

  /** The whole width again, and enabled. No event tells of it. */
  reset(): void {
    this.windowLeft = 0;
    this.windowRight = 1;
    this._enabled = true;
    this._draw();
  }

  /** While disabled, nobody can draw a new window or drag a handle; moving and zooming go on. */
  setEnabled(enabled: boolean): void {
    this._enabled = enabled;
  }

  setWindow(windowLeft: number, windowRight: number): void {
    this.windowLeft = windowLeft;
    this.windowRight = windowRight;
    this._draw();
    this.dispatchEventToListeners('WindowChanged');
  }

  /** In px from the left side of the strip; an edge that is not given stays. */
  setWindowPosition(start?: number | null, end?: number | null): void {
    const { clientWidth } = this._parentElement;
    this.setWindow(
      typeof start === 'number' ? start / clientWidth : this.windowLeft,
      typeof end === 'number' ? end / clientWidth : this.windowRight,
    );
  }

  /** Makes the window wider by the factor, within its limits; the reference point keeps its place in it. */
  zoom(factor: number, referencePoint: number): void {
    const former = this._edgesToZoom(factor);
    const formerSize = Math.max(former.right - former.left, minZoomedSize);
    const size = constrain(factor * formerSize, minZoomedSize, 1);
    const left = constrain(
      referencePoint + (former.left - referencePoint) * (size / formerSize),
      0,
      1 - size,
    );
    this._step({ left, right: left + size });
  }

  /** Moves the window sideways by notches of a wheel, to the right where they are above 0. */
  private _scroll(notches: number): void {
    const { windowLeft, windowRight, _parentElement } = this;
    const speed = (wheelNotch * windowScrollSpeedFactor) / _parentElement.clientWidth;
    const { left, right } = this._wantedEdges();
    const delta = constrain(notches * Math.min(speed, windowRight - windowLeft), -left, 1 - right);
    this._step({ left: left + delta, right: right + delta });
  }

  private _step(wanted: Edges): void {
    this.setWindow(wanted.left, wanted.right);
    this._lastStep = { wanted, shown: { left: this.windowLeft, right: this.windowRight } };
  }

  private _wantedEdges(): Edges {
    const step = this._lastStep;
    const isThere = step?.shown.left === this.windowLeft && step.shown.right === this.windowRight;
    return isThere ? step.wanted : { left: this.windowLeft, right: this.windowRight };
  }

  /** On the way back nothing has to be made up for. */
  private _edgesToZoom(factor: number): Edges {
    const wanted = this._wantedEdges();
    const isFurther = wanted.right - wanted.left < this.windowRight - this.windowLeft === factor < 1;
    return isFurther ? wanted : { left: this.windowLeft, right: this.windowRight };
  }

  private _draw(): void {
    let left = this.windowLeft;
    let width = this.windowRight - left;
    const { clientWidth } = this._parentElement;
    const narrowest = clientWidth && minSelectableSize / 2 / clientWidth;
    if (width < narrowest) {
      left -= (narrowest - width) / 2;
      width = narrowest;
    }
    this._leftResizeElement.style.left = `${100 * left}%`;
    this._rightResizeElement.style.left = `${100 * (left + width)}%`;
    for (const element of [this._windowElement, this._rulersElement]) {
      element.style.left = `${100 * left}%`;
      element.style.width = `${100 * width}%`;
    }
  }

  private _installSelector(): void {
    let selector: WindowSelector;
    const start = (event: PointerEvent) => {
      if (this._enabled) selector = new WindowSelector(this._parentElement, event.clientX);
      return this._enabled;
    };
    const end = (event: PointerEvent) => {
      const [left, right] = selector.close(event.clientX);
      this.setWindowPosition(left, right);
    };
    installDragHandle(
      this._parentElement,
      start,
      event => selector.updatePosition(event.clientX),
      end,
      'ew-resize',
    );
  }

  private _installMover(handle: HTMLElement): void {
    let pressed = { x: 0, left: 0, right: 1 };
    const start = ({ clientX: x }: PointerEvent) => {
      pressed = { x, left: this.windowLeft, right: this.windowRight };
      return true;
    };
    const move = (event: PointerEvent) => {
      const { x, left, right } = pressed;
      const delta = constrain((event.clientX - x) / this._parentElement.clientWidth, -left, 1 - right);
      this.setWindow(left + delta, right + delta);
    };
    installDragHandle(handle, start, move, undefined, 'move');
  }

  private _installResizer(handle: HTMLElement, resize: (position: number) => void): void {
    let parentLeft = 0;
    const start = () => {
      parentLeft = totalOffsetLeft(this._parentElement);
      return this._enabled;
    };
    installDragHandle(handle, start, event => resize(event.clientX - parentLeft), undefined, 'ew-resize');
  }

  private _resizeWindowLeft(position: number): void {
    const most = Math.max(this._rightResizeElement.offsetLeft - 4, 0);
    this.setWindowPosition(position < snapDistance ? 0 : Math.min(position, most));
  }

  private _resizeWindowRight(position: number): void {
    const { clientWidth } = this._parentElement;
    const least = Math.min(this._leftResizeElement.offsetLeft + minSelectableSize, clientWidth);
    const isAtSide = position > clientWidth - snapDistance;
    this.setWindowPosition(undefined, isAtSide ? clientWidth : Math.max(position, least));
  }

  private _onWheel(event: WheelEvent): void {
    const { clientWidth } = this._parentElement;
    const [x, y] = wheelDeltas(event);
    if (y) {
      const position = event.clientX - totalOffsetLeft(this._parentElement);
      this.zoom(1.1 ** (-y / wheelNotch), position / clientWidth);
    }
    if (x) {
      this._scroll(-x / wheelNotch);
      event.preventDefault();
    }
  }

  private _onKeyDown(event: KeyboardEvent): void {
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    const center = (this.windowLeft + this.windowRight) / 2;
    if (event.key === 'ArrowLeft') this._scroll(-1);
    else if (event.key === 'ArrowRight') this._scroll(1);
    else if (event.key === 'ArrowUp') this.zoom(1 / keyZoomFactor, center);
    else if (event.key === 'ArrowDown') this.zoom(keyZoomFactor, center);
    else return;
    consume(event, true);
  }
}

/** The band that shows a new window while it is drawn. Positions are those of the pointer, in the page. */
export class WindowSelector {
  private readonly _element: HTMLElement;
  private readonly _parentLeft: number;
  private readonly _width: number;
  private readonly _startPosition: number;

  constructor(parent: HTMLElement, clientX: number) {
    this._parentLeft = totalOffsetLeft(parent);
    this._width = parent.clientWidth;
    this._startPosition = clientX - this._parentLeft;
    this._element = createChild(parent, 'div', 'overview-grid-window-selector');
    this.updatePosition(clientX);
  }

  updatePosition(clientX: number): void {
    const [start, end] = this._range(clientX);
    this._element.style.left = `${start}px`;
    this._element.style.width = `${end - start}px`;
  }

  /** Takes the band away and returns the edges of the window, in px, with room to take hold of it. */
  close(clientX: number): [start: number, end: number] {
    this._element.remove();
    const [start, end] = this._range(clientX);
    const width = this._width;
    if (start === end)
      return [Math.max(0, start - minSelectableSize / 2), Math.min(width, end + minSelectableSize / 2)];
    if (end - start >= minSelectableSize) return [start, end];
    return width - end > minSelectableSize
      ? [start, start + minSelectableSize]
      : [end - minSelectableSize, end];
  }

  private _range(clientX: number): [start: number, end: number] {
    const position = constrain(clientX - this._parentLeft, 0, this._width);
    return [Math.min(this._startPosition, position), Math.max(this._startPosition, position)];
  }
}

/** Up and left are positive, and a notch counts alike whether the browser reports pixels, lines or pages. */
export function wheelDeltas({ deltaX, deltaY, deltaMode }: WheelEvent): [x: number, y: number] {
  const unitsPerNotch = [100, 3, 1][deltaMode];
  const factor = -wheelNotch / unitsPerNotch;
  return [deltaX * factor, deltaY * factor];
}
