/*
 * Lays a view over a parent element and lets the user drag its right edge. Showing attaches the
 * view and the resizers, then sets the width from the setting or, failing that, from the last
 * width used. Drags and `position` both go through `_setWidth`, which keeps the width in range,
 * lays out the view and stores the result.
 */
import './sidebar-overlay.css';
import { createElementWithClass } from '../../../foundation/page/elements.ts';
import { type Setting, settings } from '../../../foundation/settings/settings.ts';
import { installDragHandle } from '../../input/dragging.ts';
import { setCurrentFocusElement } from '../../input/focus.ts';
import type { View } from '../view.ts';

/** How far the resizer lies inside the right edge, in px. */
const resizerInset = 3;

/** Shows a view as a sidebar that lies over an element, not beside it. */
export class SidebarOverlay {
  readonly element = createElementWithClass('div', 'sidebar-overlay');
  private readonly _resizerElement = createElementWithClass('div', 'sidebar-overlay-resizer');
  private _resizerWidgetElement: HTMLElement | undefined;
  private readonly _widthSetting: Setting<number | undefined> | undefined;
  /** The width set last; serves while no width is stored. */
  private _savedWidth: number;
  private _totalWidth = 0;
  private _width = 0;
  /**
   * The width less the pointer's x at the press. Pressed at x 298 with a width of 300 it is 2, so
   * moving to 350 gives 352 and the edge does not jump.
   */
  private _dragOffset = 0;

  constructor(
    private readonly _view: View,
    widthSettingName: string | undefined,
    private readonly _minimalWidth: number,
  ) {
    this._widthSetting = widthSettingName
      ? settings.createSetting<number | undefined>(widthSettingName, undefined)
      : undefined;
    this._savedWidth = _minimalWidth;
    this._installResizer(this._resizerElement);
  }

  show(relativeToElement: HTMLElement): void {
    relativeToElement.append(this.element);
    relativeToElement.classList.add('sidebar-overlay-shown');
    this._view.show(this.element);
    this.element.append(this._resizerElement);
    if (this._resizerWidgetElement) this.element.append(this._resizerWidgetElement);
    this.position(relativeToElement);
  }

  /**
   * Reads the parent's width anew, so call it after the parent has changed its size. A stored
   * width of 0 counts as none.
   */
  position(relativeToElement: HTMLElement): void {
    this._totalWidth = relativeToElement.offsetWidth;
    this._setWidth(this._widthSetting?.get() || this._savedWidth);
  }

  focus(): void {
    setCurrentFocusElement(this._view.element);
  }

  hide(): void {
    const parent = this.element.parentElement;
    // Without a parent it is not shown, so a second call does nothing.
    if (!parent) return;
    this._view.detach();
    this.element.remove();
    parent.classList.remove('sidebar-overlay-shown');
    this._resizerElement.remove();
    this._resizerWidgetElement?.remove();
  }

  /** One more element that drags the edge. */
  set resizerWidgetElement(element: HTMLElement) {
    this._resizerWidgetElement = element;
    this._installResizer(element);
  }

  private _setWidth(requested: number): void {
    // With a minimum of 100 in a parent 400 wide, a request for 50 gives 100 and one for 600 gives
    // 400.
    const width = requested < this._minimalWidth ? this._minimalWidth : Math.min(requested, this._totalWidth);
    // An unchanged width neither lays out the view again nor writes the setting.
    if (width === this._width) return;
    this.element.style.width = `${width}px`;
    this._resizerElement.style.left = `${width - resizerInset}px`;
    this._width = width;
    this._view.doResize();
    this._savedWidth = width;
    this._widthSetting?.set(width);
  }

  private _installResizer(element: HTMLElement): void {
    installDragHandle(
      element,
      event => {
        this._dragOffset = this._width - event.pageX;
        return true;
      },
      event => {
        this._setWidth(event.pageX + this._dragOffset);
        event.preventDefault();
      },
      undefined,
      'ew-resize',
    );
  }
}
