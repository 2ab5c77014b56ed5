import { anchorBoxOf, Popover, type PopoverAnchor, type PopoverOwner } from './popover.ts';

/**
 * Turns hovering over a panel into popovers: asks the panel what lies under the pointer, waits, has the panel
 * fill a new popover, and disposes it when the pointer has left both the anchor and the popover for a while.
 */
export class PopoverHelper<Anchor extends PopoverAnchor = PopoverAnchor> implements PopoverOwner {
  /** How long the pointer rests before a popover comes, in ms. */
  private _timeout = 1000;
  /** What the pointer is over, as far as it has or will have a popover. */
  private _hoverElement: Anchor | undefined;
  private _hoverTimer: number | undefined;
  private _hidePopoverTimer: number | undefined;
  private _popover: Popover | undefined;
  private _popoverAnchor: Anchor | undefined;

  /** `onHide` runs before a popover goes. With `disableOnClick` a pressed button hides in place of showing. */
  constructor(
    panelElement: HTMLElement,
    private readonly _getAnchor: (element: Element, event: MouseEvent) => Anchor | undefined,
    private readonly _showPopover: (anchor: Anchor, popover: Popover) => void,
    private readonly _onHide?: () => void,
    private readonly _disableOnClick = false,
  ) {
    panelElement.addEventListener('mousedown', event => this._mouseDown(event));
    panelElement.addEventListener('mousemove', event => this._mouseMove(event));
    panelElement.addEventListener('mouseout', event => this._mouseOut(event));
  }

  setTimeout(timeout: number): void {
    this._timeout = timeout;
  }

  isPopoverVisible(): boolean {
    return Boolean(this._popover);
  }

  /** Also gives up the popover that was about to come. */
  hidePopover(): void {
    this._cancelHoverTimer();
    this._hidePopover();
  }

  /** The pointer is where the popover belongs: neither hide it, nor replace it by what was crossed on the way. */
  _keepPopover(): void {
    if (this._hidePopoverTimer === undefined) return;
    clearTimeout(this._hidePopoverTimer);
    this._hidePopoverTimer = undefined;
    this._cancelHoverTimer();
  }

  _leavePopover(): void {
    this._startHideTimer();
  }

  private _mouseDown(event: MouseEvent): void {
    if (this._disableOnClick || !this._isInAnchor(event)) {
      this.hidePopover();
      return;
    }
    this._keepPopover();
    this._startHovering(event, 0);
  }

  private _mouseMove(event: MouseEvent): void {
    if (this._isInAnchor(event)) {
      if (this._hoverElement === this._popoverAnchor) this._keepPopover();
      return;
    }
    this._startHideTimer();
    this._startHovering(event, this._popover ? this._timeout * 0.6 : this._timeout);
  }

  private _mouseOut(event: MouseEvent): void {
    if (this._isInAnchor(event)) return;
    this._startHideTimer();
    // Inside the panel the next move asks anew; outside it no popover may come any more.
    this._cancelHoverTimer();
  }

  private _isInAnchor({ clientX, clientY }: MouseEvent): boolean {
    if (!this._hoverElement) return false;
    const { x, y, width, height } = anchorBoxOf(this._hoverElement);
    return x <= clientX && clientX <= x + width && y <= clientY && clientY <= y + height;
  }

  private _startHideTimer(): void {
    if (!this._popover || this._hidePopoverTimer !== undefined) return;
    this._hidePopoverTimer = window.setTimeout(() => {
      this._hidePopoverTimer = undefined;
      this._hidePopover();
    }, this._timeout / 2);
  }

  private _startHovering(event: MouseEvent, delay: number): void {
    this._cancelHoverTimer();
    if (event.buttons && this._disableOnClick) return;
    const anchor = this._getAnchor(event.target as Element, event);
    this._hoverElement = anchor;
    if (!anchor) return;
    this._hoverTimer = window.setTimeout(() => this._show(anchor), delay);
  }

  private _cancelHoverTimer(): void {
    if (this._hoverTimer === undefined) return;
    clearTimeout(this._hoverTimer);
    this._hoverTimer = undefined;
    this._hoverElement = this._popoverAnchor;
  }

  private _show(anchor: Anchor): void {
    this._hoverTimer = undefined;
    this._hidePopover();
    // The panel may have drawn itself anew meanwhile.
    if (anchor instanceof HTMLElement && !anchor.isConnected) return;
    this._hoverElement = anchor;
    this._popoverAnchor = anchor;
    this._popover = new Popover(this);
    this._showPopover(anchor, this._popover);
  }

  private _hidePopover(): void {
    if (!this._popover) return;
    this._onHide?.();
    this._popover.dispose();
    this._popover = undefined;
    this._popoverAnchor = undefined;
    // While the next popover is on its way, the anchor is that one's.
    if (this._hoverTimer === undefined) this._hoverElement = undefined;
  }
}
