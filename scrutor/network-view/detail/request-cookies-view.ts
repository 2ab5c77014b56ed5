import { UIString } from '../../foundation/text/ui-string.ts';
import { CookiesTable } from '../../grids/table/cookies/cookies-table.ts';
import type { Cookie } from '../../network/cookies/cookie.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import { RequestView } from './request-view.ts';
import { type SearchedRow, tableRows } from './search/searched-rows.ts';

/** The cookies that went out with the request, and those that came back. */
export class RequestCookiesView extends RequestView {
  private _cookiesTable: CookiesTable | undefined;
  private _emptyView: EmptyView | undefined;
  /** What the table shows. A request makes new lists when its headers change. */
  private _shown: (Cookie[] | undefined)[] = [];

  override wasShown(): void {
    this._follow('RequestHeadersChanged', this._refreshCookies);
    this._follow('ResponseHeadersChanged', this._refreshCookies);
    this._refreshCookies();
  }

  override searchedRows(): Iterable<SearchedRow> | undefined {
    return this._cookiesTable ? tableRows(this._cookiesTable._dataGrid) : super.searchedRows();
  }

  private _refreshCookies(): void {
    const { requestCookies, responseCookies } = this.request;
    if (!this._cookiesTable && !requestCookies?.length && !responseCookies?.length) {
      this._emptyView ??= new EmptyView(UIString('This request has no cookies.'));
      this._emptyView.show(this.element);
      return;
    }
    const [sent, received] = this._shown;
    if (this._cookiesTable && sent === requestCookies && received === responseCookies) return;
    this._shown = [requestCookies, responseCookies];
    this._showTable().setCookieFolders([
      { folderName: UIString('Request Cookies'), cookies: requestCookies },
      { folderName: UIString('Response Cookies'), cookies: responseCookies },
    ]);
  }

  /** The same one each time: it keeps its order and the selected row. */
  private _showTable(): CookiesTable {
    if (!this._cookiesTable) {
      this._emptyView?.detach();
      this._cookiesTable = new CookiesTable(true);
      this._cookiesTable.show(this.element);
    }
    return this._cookiesTable;
  }
}
