import { UIString } from '../../foundation/text/ui-string.ts';
import { CookiesTable } from '../../grids/table/cookies/cookies-table.ts';
import type { Cookie } from '../../network/cookies/cookie.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import { RequestView } from './request-view.ts';

/** The cookies that went out with the request, and those that came back. */
export class RequestCookiesView extends RequestView {
  private _cookiesTable: CookiesTable | undefined;
  private _emptyView: EmptyView | undefined;
  /** What the table shows. A request makes new lists when its headers change. */
  private _shown: (Cookie[] | undefined)[] = [];

  override wasShown(): void {
    this.request.addEventListener('RequestHeadersChanged', this._refreshCookies, this);
    this.request.addEventListener('ResponseHeadersChanged', this._refreshCookies, this);
    if (this._gotCookies) {
      const [sent, received] = this._shown;
      const isCurrent = sent === this.request.requestCookies && received === this.request.responseCookies;
      if (!this._cookiesTable || !isCurrent) this._buildCookiesTable();
    } else if (!this._emptyView) {
      this._emptyView = new EmptyView(UIString('This request has no cookies.'));
      this._emptyView.show(this.element);
    }
  }

  override willHide(): void {
    this.request.removeEventListener('RequestHeadersChanged', this._refreshCookies, this);
    this.request.removeEventListener('ResponseHeadersChanged', this._refreshCookies, this);
  }

  private get _gotCookies(): boolean {
    const { requestCookies, responseCookies } = this.request;
    return Boolean(requestCookies?.length || responseCookies?.length);
  }

  private _buildCookiesTable(): void {
    const { requestCookies, responseCookies } = this.request;
    this._shown = [requestCookies, responseCookies];
    this.detachChildViews();
    this._cookiesTable = new CookiesTable(true);
    this._cookiesTable.setCookieFolders([
      { folderName: UIString('Request Cookies'), cookies: requestCookies },
      { folderName: UIString('Response Cookies'), cookies: responseCookies },
    ]);
    this._cookiesTable.show(this.element);
  }

  private _refreshCookies(): void {
    this._cookiesTable = undefined;
    if (this._gotCookies && this.isShowing()) this._buildCookiesTable();
  }
}
