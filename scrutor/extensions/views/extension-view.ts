import './extension-views.css';
import { createChild } from '../../foundation/page/elements.ts';
import { View } from '../../ui/view/view.ts';
import type { Subscriptions } from '../server/subscriptions.ts';

export interface ExtensionPage {
  origin: string;
  /** Within the origin. Without one the frame stays blank. */
  url: string | undefined;
}

const viewOfFrame = new WeakMap<Element, ExtensionView>();

/** A page of an extension in a frame. Once that has loaded, the extension hears when it comes and goes. */
export class ExtensionView extends View {
  private readonly _iframe: HTMLIFrameElement;
  private _hasLoaded = false;

  /** `_id` is that of the panel or pane. */
  constructor(
    private readonly _id: string,
    private readonly _page: ExtensionPage,
    frameClasses: string,
    private readonly _subscriptions: Subscriptions,
  ) {
    super();
    this.element.classList.add('extension-view', 'fill');
    this._iframe = createChild(this.element, 'iframe', frameClasses);
    if (_page.url) this._iframe.src = _page.url;
    this._iframe.addEventListener('load', () => this._onLoad());
    viewOfFrame.set(this._iframe, this);
  }

  /** The frame that the user types into, if its page is of that origin. One that is not on screen does not count. */
  static frameWithFocus(origin: string): Element | undefined {
    const frame = document.activeElement;
    const view = frame && viewOfFrame.get(frame);
    return view?.isShowing() && view._page.origin === origin ? frame! : undefined;
  }

  override wasShown(): void {
    if (this._hasLoaded) this._subscriptions.notifyViewShown(this._id, () => this._frameIndex());
  }

  override willHide(): void {
    if (this._hasLoaded) this._subscriptions.notifyViewHidden(this._id);
  }

  private _onLoad(): void {
    this._hasLoaded = true;
    if (this.isShowing()) this.wasShown();
  }

  /** The place among the frames of the window, which changes as others come and go. */
  private _frameIndex(): number {
    return Array.prototype.indexOf.call(window.frames, this._iframe.contentWindow);
  }
}

/** Where a pane shows a value. The extension hears of it as of a page, but gets no window. */
export class ExtensionNotifierView extends View {
  constructor(
    private readonly _id: string,
    private readonly _subscriptions: Subscriptions,
  ) {
    super();
    this.element.classList.add('extension-value');
  }

  override wasShown(): void {
    this._subscriptions.notifyViewShown(this._id);
  }

  override willHide(): void {
    this._subscriptions.notifyViewHidden(this._id);
  }
}
