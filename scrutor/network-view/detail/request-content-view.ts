import { NewestOnly } from '../../foundation/newest-only.ts';
import { missingCodeText } from '../../foundation/piece.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { type CodeView, codeViewPiece } from '../../source-view/code-view.ts';
import { awaitedView, EmptyView, refusalView } from '../../ui/view/empty-view.ts';
import type { View } from '../../ui/view/view.ts';
import { RequestView } from './request-view.ts';
import type { SearchedRow } from './search/searched-rows.ts';

/** The base of the tabs that show the response's body. They ask for it when they are first shown. */
export class RequestContentView extends RequestView {
  private _innerView: View | undefined;
  private readonly _looks = new NewestOnly();
  private _isWaiting = false;
  private _refusal: string | null | undefined;

  constructor(request: NetworkRequest) {
    super(request);
    // Keeps the focus for a text that has yet to come.
    this.element.tabIndex = -1;
  }

  hasContent(): boolean {
    return true;
  }

  /** What the tab shows now: nothing until it was looked at. */
  get innerView(): View | undefined {
    return this._innerView;
  }

  set innerView(view: View | undefined) {
    if (view !== this._innerView) this._innerView?.detach();
    this._innerView = view;
    view?.show(this.element);
    if (document.activeElement === this.element) view?.focus();
    this.dispatchEventToListeners('TextChanged');
  }

  override defaultFocusedElement(): HTMLElement | undefined {
    return this._innerView?.defaultFocusedElement() ?? super.defaultFocusedElement();
  }

  override wasShown(): void {
    this._ensureInnerViewShown();
  }

  /** A text that came now would be taken away from the tab that shows it. This one asks again when it is shown. */
  override willHide(): void {
    super.willHide();
    this._looks.forget();
  }

  override searchedRows(): Iterable<SearchedRow> | undefined {
    if (this._isWaiting) return undefined;
    return this._innerView instanceof RequestView ? this._innerView.searchedRows() : super.searchedRows();
  }

  /** Sets the inner view. The request's `content` is known now, unless it was refused or there is none. */
  contentLoaded(_codeView: CodeView): void {}

  /** In place of a body: why it was refused, or the text that there is none. */
  protected _createEmptyView(text: string): EmptyView {
    return this._refusal && !this.request.isBodiless ? refusalView(this._refusal) : new EmptyView(text);
  }

  override canHighlightPosition(): boolean {
    return this._innerView?.canHighlightPosition() ?? false;
  }

  override highlightPosition(line: number, column?: number): void {
    if (this.canHighlightPosition()) this._innerView!.highlightPosition(line, column);
  }

  private _ensureInnerViewShown(): void {
    this._isWaiting = true;
    const show = (codeView?: CodeView) => {
      this._isWaiting = false;
      if (codeView) this.contentLoaded(codeView);
      else this.innerView = new EmptyView(missingCodeText(UIString('The code view could not be loaded.')));
    };
    this.request.requestContent(
      this._looks.callback((_content, refusal) => {
        this._refusal = refusal;
        const showIfLookedAt = this._looks.callback(show);
        codeViewPiece.use(showIfLookedAt, showIfLookedAt);
      }),
    );
    if (this._isWaiting) this.innerView = this._createWaitingView();
  }

  private _createWaitingView(): EmptyView {
    const view = awaitedView(UIString('The response is still on its way.'));
    view.setDefaultFocusedElement(this.element);
    return view;
  }
}
