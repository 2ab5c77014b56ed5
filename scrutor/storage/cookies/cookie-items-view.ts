import { NewestOnly } from '../../foundation/newest-only.ts';
import { bytesToString } from '../../foundation/text/numbers.ts';
import { asParsedURL } from '../../foundation/text/parsed-url.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { CookiesTable } from '../../grids/table/cookies/cookies-table.ts';
import { type Cookie, Cookies } from '../../network/cookies/cookie.ts';
import { forAllResources } from '../../network/page/url-display.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import { createStorageButton, StorageTableView } from '../storage-view.ts';

/** The cookies that go with what the documents of one host have loaded; read anew each time it is shown. */
export class CookieItemsView extends StorageTableView {
  private readonly _refreshButton = createStorageButton('refresh', () => this._update());
  private readonly _clearButton = createStorageButton('clear', () => this.clear());
  private readonly _deleteButton = createStorageButton('delete', () => this._cookiesTable?.deleteSelected());
  readonly statusBarItems = [this._refreshButton, this._clearButton, this._deleteButton].map(
    button => button.element,
  );

  private readonly _emptyView = new EmptyView(UIString('No cookies for this host.'));
  /** Made with the first reply. */
  private _cookiesTable: CookiesTable | undefined;
  private readonly _loading = new NewestOnly();

  /** The row's subtitle sums up what is shown. */
  constructor(
    private readonly _treeElement: { subtitleText: string },
    private readonly _cookieDomain: string,
  ) {
    super();
    this._clearButton.visible = false;
    this._deleteButton.visible = false;
    // The menu key reports what has the focus, which is the view while it has no table.
    this.element.addEventListener('contextmenu', event => {
      if (this._cookiesTable?.isShowing()) return;
      const menu = new ContextMenu(event);
      menu.appendItem(UIString('Refresh'), () => this._update());
      menu.show();
    });
  }

  override wasShown(): void {
    this._update();
  }

  /** Deletes the cookies that are shown; before any are, it asks which those will be. */
  clear(): void {
    if (this._cookiesTable) {
      this._cookiesTable.clear();
      this._update();
      return;
    }
    Cookies.getCookiesAsync(cookies => {
      this._show(cookies);
      this.clear();
    });
  }

  private _update(): void {
    const answered = this._loading.callback((refusal: string | null, cookies: Cookie[]) => {
      if (refusal === null) this._show(cookies);
      else this.showRefusal(refusal);
    });
    Cookies.getCookiesAsync(
      cookies => answered(null, cookies),
      refusal => answered(refusal, []),
    );
  }

  private _show(allCookies: Cookie[]): void {
    const { cookies, totalSize } = cookiesForDomain(allCookies, this._cookieDomain);
    this._cookiesTable ??= this._createTable();
    const table = this._cookiesTable;
    table.setCookies(cookies);

    const hasCookies = cookies.length > 0;
    this.showContent(() => {
      (hasCookies ? this._emptyView : table).detach();
      (hasCookies ? table : this._emptyView).show(this.element);
    });
    this._treeElement.subtitleText = hasCookies
      ? UIString('%d cookies (%s)', cookies.length, bytesToString(totalSize))
      : '';
    this._clearButton.visible = hasCookies;
    this._deleteButton.visible = table.selectedCookie !== undefined;
  }

  private _createTable(): CookiesTable {
    this.detachChildViews();
    return new CookiesTable(
      false,
      () => this._update(),
      () => {
        this._deleteButton.visible = true;
      },
    );
  }
}

/** The size is what a load of the page sends: a cookie counts once for every address that it goes to. */
function cookiesForDomain(allCookies: Cookie[], domain: string): { cookies: Cookie[]; totalSize: number } {
  const urls: string[] = [];
  forAllResources(({ url, documentURL }) => {
    if (asParsedURL(documentURL)?.host === domain) urls.push(url);
  });
  const cookies: Cookie[] = [];
  let totalSize = 0;
  for (const cookie of allCookies) {
    const matches = urls.filter(url => Cookies.cookieMatchesResourceURL(cookie, url)).length;
    if (matches) cookies.push(cookie);
    totalSize += matches * cookie.size();
  }
  return { cookies, totalSize };
}
