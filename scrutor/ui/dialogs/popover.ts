import { AnchorBox, boxInWindow, createChild, positionAt, Size } from '../../foundation/page/elements.ts';
import { View } from '../view/view.ts';
import { Orientation, placePopover } from './popover-placement.ts';
import './popover.css';

/** What a popover points at. */
export type PopoverAnchor = HTMLElement | AnchorBox;

/** Decides how long its popover stays: it hears when the pointer is in the content, and when it leaves. */
export interface PopoverOwner {
  _keepPopover(): void;
  _leavePopover(): void;
}

/** Around the content; arrow and shadow are drawn there. */
const borderWidth = 25;

export function anchorBoxOf(anchor: PopoverAnchor): AnchorBox {
  return anchor instanceof AnchorBox ? anchor : boxInWindow(anchor);
}

/**
 * A floating frame with an arrow, which shows an element or a view beside its anchor. The page shows one at a
 * time. A hidden popover can be shown again, until it is disposed.
 */
export class Popover {
  static Orientation = Orientation;

  private static _visiblePopover: Popover | undefined;

  contentElement: HTMLElement | undefined;
  private readonly _frame = new View();
  private readonly _contentDiv = createChild(this.element, 'div', 'content');
  private readonly _popupArrowElement = createChild(this.element, 'div', 'arrow');
  private _hasFixedHeight = false;
  private _disposed = false;

  constructor(owner?: PopoverOwner) {
    this._frame.markAsRoot();
    if (!owner) return;
    this._contentDiv.addEventListener('mousemove', () => owner._keepPopover(), true);
    this._contentDiv.addEventListener('mouseleave', ({ relatedTarget }) => {
      if (relatedTarget) owner._leavePopover();
    });
  }

  /** The frame. */
  get element(): HTMLElement {
    return this._frame.element;
  }

  get disposed(): boolean {
    return this._disposed;
  }

  isShowing(): boolean {
    return this._frame.isShowing();
  }

  /** Without a preferred width or height the content is measured. */
  show(
    element: HTMLElement,
    anchor: PopoverAnchor,
    preferredWidth?: number,
    preferredHeight?: number,
    arrowDirection?: Orientation,
  ): void {
    if (this._disposed) return;
    this._takeOver(element);
    const size = preferredSize(measure(element), preferredWidth, preferredHeight);
    this._frame.show(document.body);
    this._contentDiv.append(element);
    this._positionElement(anchor, size, arrowDirection);
  }

  showView(view: View, anchor: PopoverAnchor, preferredWidth?: number, preferredHeight?: number): void {
    if (this._disposed) return;
    this._takeOver(view.element);
    const size = preferredSize(view.measurePreferredSize(), preferredWidth, preferredHeight);
    this._frame.show(document.body);
    view.show(this._contentDiv);
    this._positionElement(anchor, size);
  }

  hide(): void {
    this._frame.detach();
    Popover._visiblePopover = undefined;
  }

  dispose(): void {
    if (this.isShowing()) this.hide();
    this._disposed = true;
  }

  /** With false the content keeps its height, even where there is no room for it. */
  setCanShrink(canShrink: boolean): void {
    this._hasFixedHeight = !canShrink;
    this._contentDiv.classList.toggle('fixed-height', !canShrink);
  }

  /** Makes this the one visible popover, empty for now. */
  private _takeOver(contentElement: HTMLElement): void {
    Popover._visiblePopover?._frame.detach();
    Popover._visiblePopover = this;
    this.contentElement = contentElement;
    this._frame.detachChildViews();
    this._contentDiv.replaceChildren();
  }

  private _positionElement(anchor: PopoverAnchor, preferred: Size, direction?: Orientation): void {
    const { x, y, width, height, arrowEdge, arrowEnd, arrowOffset } = placePopover(
      anchorBoxOf(anchor),
      new Size(window.innerWidth, window.innerHeight),
      { preferred, direction, hasFixedHeight: this._hasFixedHeight },
    );
    const { element } = this;
    element.className = `popover ${arrowEdge}-${arrowEnd}-arrow`;
    positionAt(element, x - borderWidth, y - borderWidth);
    element.style.width = `${width + 2 * borderWidth}px`;
    element.style.height = `${height + 2 * borderWidth}px`;
    const arrow = this._popupArrowElement.style;
    arrow.left = arrowEnd === 'left' ? `${arrowOffset}px` : '';
    arrow.right = arrowEnd === 'right' ? `${arrowOffset}px` : '';
  }
}

function preferredSize(measured: Size, width?: number, height?: number): Size {
  return new Size(width || measured.width, height || measured.height);
}

/** In whole pixels, rounded up: a fraction too little would bring scroll bars. */
function measure(element: HTMLElement): Size {
  const container = createChild(document.body, 'div', 'popover-measuring');
  container.append(element);
  const { width, height } = container.getBoundingClientRect();
  element.remove();
  container.remove();
  return new Size(Math.ceil(width), Math.ceil(height));
}
