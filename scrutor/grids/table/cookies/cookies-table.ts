import './cookies-table.css';
import { CallbackBarrier } from '../../../foundation/callback-barrier.ts';
import { inTime } from '../../../foundation/in-time.ts';
import { secondsToString } from '../../../foundation/text/numbers.ts';
import { compareTo } from '../../../foundation/text/text.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { menuTitle } from '../../../host/platform.ts';
import { type Cookie, CookieType, dateOfExpiry } from '../../../network/cookies/cookie.ts';
import type { ContextMenu } from '../../../ui/menu/context-menu.ts';
import { View } from '../../../ui/view/view.ts';
import type { ColumnDescriptor } from '../columns/columns.ts';
import { DataGrid, readingRowHeight } from '../data-grid.ts';
import { DataGridNode, type GridData } from '../data-grid-node.ts';

/** Cookies under a heading; without a name they stand at the top level. */
export interface CookieFolder {
  folderName?: string;
  cookies?: readonly Cookie[];
}

class CookieNode extends DataGridNode {
  constructor(public cookie: Cookie) {
    super(cellTexts(cookie));
  }

  /** The same cookie as it is by now. */
  renew(cookie: Cookie): void {
    this.cookie = cookie;
    const texts = cellTexts(cookie);
    if (Object.entries(texts).some(([column, text]) => this.data[column] !== text)) this.data = texts;
  }
}

/**
 * Cookies in a grid, in folders or in one list. With a refresh callback the cookies are those of a store:
 * they can be deleted, and the callback has to bring the new list.
 */
export class CookiesTable extends View {
  readonly _dataGrid: DataGrid;
  /** In the order that they are shown in. */
  private _folders: { folderName?: string; cookies: Cookie[] }[] = [];
  /** Being deleted, so no longer listed: a second press of the key would meet the neighbour of a row that is there. */
  private readonly _leaving = new Set<string>();
  /** Since the list came: the next deletion, and another order of the table, may be ahead of the new one. */
  private readonly _deleted = new Set<string>();

  constructor(
    isExpandable: boolean,
    private readonly _refreshCallback?: () => void,
    selectedCallback?: () => void,
  ) {
    super();
    this.element.className = 'fill cookies-table';
    this._dataGrid = new DataGrid(
      createColumns(isExpandable),
      undefined,
      _refreshCallback && (node => this._onDeleteCookie(node)),
      _refreshCallback,
      _refreshCallback && ((menu, node) => this._onContextMenu(menu, node)),
    );
    this._dataGrid.rowHeight = readingRowHeight;
    this._dataGrid.applyColumnWeights();
    this._dataGrid.addEventListener('SortingChanged', () => {
      this._rebuildTable();
      this._dataGrid.rowsReordered();
    });
    if (selectedCallback) this._dataGrid.addEventListener('SelectedNode', selectedCallback);
    this._dataGrid.show(this.element);
  }

  setCookies(cookies: Cookie[]): void {
    this.setCookieFolders([{ cookies }]);
  }

  /** Either one folder without a name, or folders that all have one. */
  setCookieFolders(folders: CookieFolder[]): void {
    // The lists are the owner's: a request's tells in which order its cookies were sent.
    this._folders = folders.map(({ folderName, cookies = [] }) => ({ folderName, cookies: [...cookies] }));
    this._deleted.clear();
    this._rebuildTable();
  }

  get selectedCookie(): Cookie | undefined {
    return cookieOf(this._dataGrid.selectedNode);
  }

  /** As the Delete key does. */
  deleteSelected(): void {
    const node = this._dataGrid.selectedNodeInView();
    if (node) this._onDeleteCookie(node);
  }

  /** Deletes all cookies, or those of one domain, from the store. The caller asks for the new list. */
  clear(domain?: string): void {
    const cookies = this._folders.flatMap(folder => folder.cookies);
    this._remove(cookies.filter(cookie => domain === undefined || cookie.domain() === domain));
  }

  /** A list that was asked for at once may still hold them, so it is asked for again behind the last answer. */
  private _remove(cookies: Cookie[], refused?: () => void): void {
    const removals = new CallbackBarrier();
    const refusals = new Set<string>();
    for (const cookie of cookies) {
      const key = keyOf(cookie);
      const answered = removals.createCallback((refusal: string | null) => {
        this._leaving.delete(key);
        if (refusal) refusals.add(refusal);
        else this._deleted.add(key);
      });
      this._leaving.add(key);
      const settled = inTime(answered, () => answered(null));
      cookie.remove(refusal => {
        // The others have not waited for this one, which is listed again.
        if (refusal && !this._leaving.has(key)) Velsor.showErrorMessage(refusal);
        settled(refusal);
      });
    }
    removals.callWhenDone(() => {
      for (const refusal of refusals) Velsor.showErrorMessage(refusal);
      // The new list may be refused as well.
      if (refusals.size) {
        this._rebuildTable();
        refused?.();
      }
      this._refreshCallback?.();
    });
  }

  /** What was listed before keeps its row, and so what is selected there. */
  private _rebuildTable(): void {
    const selected = this.selectedCookie;
    const { children: listed } = this._dataGrid.rootNode;
    const rows = this._folders.flatMap(({ folderName, cookies: all }) => {
      this._sortCookies(all);
      const cookies = all.filter(cookie => !this._isGone(keyOf(cookie)));
      if (!folderName) return rowsOf(cookies, listed);
      const folder = listed.find(({ data }) => data['name'] === folderName) ?? new DataGridNode();
      fillFolder(folder, folderName, cookies);
      return [folder];
    });
    this._dataGrid.replaceRows(rows);
    for (const row of rows) {
      row.expand();
      for (const node of [row, ...row.children]) {
        const cookie = cookieOf(node);
        if (selected && cookie && isSameCookie(cookie, selected)) node.select();
      }
    }
  }

  private _isGone(key: string): boolean {
    return this._leaving.has(key) || this._deleted.has(key);
  }

  private _sortCookies(cookies: Cookie[]): void {
    const compare = comparators.get(this._dataGrid.sortColumnIdentifier ?? 'name')!;
    const sign = this._dataGrid.isSortOrderAscending() ? 1 : -1;
    cookies.sort((a, b) => sign * compare(a, b));
  }

  /** The neighbour is chosen at once: the next deletion may come before the new list. */
  private _onDeleteCookie(node: DataGridNode): void {
    const cookie = cookieOf(node);
    if (!cookie) return;
    const isNextSelected = node.selected ? this._dataGrid.changeNodeAfterDeletion() : () => false;
    this._remove([cookie], () => {
      const rows = this._dataGrid.rootNode.children.flatMap(row => [row, ...row.children]);
      if (isNextSelected()) this._dataGrid.selectAgain(rows.find(row => cookieOf(row) === cookie));
    });
    this._rebuildTable();
    this._refreshCallback?.();
  }

  private _onContextMenu(menu: ContextMenu, node: DataGridNode): void {
    const cookie = cookieOf(node);
    if (!cookie) return;
    const domain = cookie.domain();
    if (domain) {
      const title = menuTitle('Clear All from "%s"', 'Clear all from "%s"', domain);
      menu.appendItem(title, () => this._clearAndRefresh(domain));
    }
    menu.appendItem(menuTitle('Clear All', 'Clear all'), () => this._clearAndRefresh());
  }

  private _clearAndRefresh(domain?: string): void {
    this.clear(domain);
    this._refreshCallback?.();
  }
}

/** Their least widths fit beside the list of requests in a window of 700 px. */
function createColumns(isExpandable: boolean): ColumnDescriptor[] {
  const columns: ColumnDescriptor[] = [
    {
      id: 'name',
      title: UIString('Name'),
      disclosure: isExpandable,
      sort: 'ascending',
      weight: 18,
      // In a folder, the indentation and the triangle take as much as four letters.
      wholeTexts: [isExpandable ? '    username' : 'session-id'],
    },
    { id: 'value', title: UIString('Value'), weight: 26, wholeTexts: ['123456'] },
    { id: 'domain', title: UIString('Domain'), weight: 10, wholeTexts: [UIString('N/A')] },
    { id: 'path', title: UIString('Path'), weight: 8, wholeTexts: ['/'] },
    { id: 'expires', title: UIString('Expires / Max-Age'), weight: 21, wholeTexts: [UIString('Session')] },
    { id: 'size', title: UIString('Size'), align: 'right', weight: 10, wholeTexts: ['4096'] },
    { id: 'httpOnly', title: UIString('HTTP'), align: 'center', weight: 7, wholeTexts: ['HTTP'] },
    { id: 'secure', title: UIString('Secure'), align: 'center', weight: 8, wholeTexts: ['Secure'] },
  ];
  return columns.map(column => ({ ...column, sortable: true, longText: true }));
}

function keyOf(cookie: Cookie): string {
  return JSON.stringify([cookie.name(), cookie.domain(), cookie.path()]);
}

function cookieOf(node: DataGridNode | undefined): Cookie | undefined {
  return node instanceof CookieNode ? node.cookie : undefined;
}

function fillFolder(folder: DataGridNode, name: string, cookies: Cookie[]): void {
  const rows = rowsOf(cookies, folder.children);
  folder.removeChildren();
  for (const row of rows) folder.appendChild(row);
  folder.data = { name, size: cookies.reduce((sum, cookie) => sum + cookie.size(), 0) };
  folder.setRowClass('row-group', true);
}

/** A cookie that is listed keeps its row. */
function rowsOf(cookies: Cookie[], listed: readonly DataGridNode[]): CookieNode[] {
  const rows = new Map(listed.filter(row => row instanceof CookieNode).map(row => [keyOf(row.cookie), row]));
  return cookies.map(cookie => {
    const row = rows.get(keyOf(cookie));
    if (!row) return new CookieNode(cookie);
    rows.delete(keyOf(cookie));
    row.renew(cookie);
    return row;
  });
}

/** A cookie that was sent is another one than that of its name in the answer. */
function isSameCookie(a: Cookie, b: Cookie): boolean {
  return a.type() === b.type() && keyOf(a) === keyOf(b);
}

function cellTexts(cookie: Cookie): GridData {
  const isFromRequest = cookie.type() === CookieType.Request;
  const notKnown = UIString('N/A');
  return {
    name: cookie.name(),
    value: cookie.value(),
    domain: isFromRequest ? notKnown : (cookie.domain() ?? ''),
    path: isFromRequest ? notKnown : (cookie.path() ?? ''),
    expires: isFromRequest ? notKnown : expiryText(cookie),
    size: cookie.size(),
    httpOnly: cookie.httpOnly() ? '✓' : '',
    secure: cookie.secure() ? '✓' : '',
  };
}

function expiryText(cookie: Cookie): string {
  const maxAge = cookie.maxAge();
  if (maxAge) return secondsToString(Number(maxAge));
  const expires = cookie.expires();
  if (!expires) return UIString('Session');
  const date = dateOfExpiry(expires);
  return Number.isNaN(date.getTime()) ? String(expires) : date.toUTCString();
}

type CookieComparator = (a: Cookie, b: Cookie) => number;

const comparators = new Map<string, CookieComparator>([
  ['name', (a, b) => compareTo(a.name(), b.name())],
  ['value', (a, b) => compareTo(a.value(), b.value())],
  ['domain', (a, b) => compareTo(a.domain() ?? '', b.domain() ?? '')],
  ['path', (a, b) => compareTo(a.path() ?? '', b.path() ?? '')],
  ['expires', compareExpiry],
  ['size', (a, b) => a.size() - b.size()],
  ['httpOnly', (a, b) => Number(a.httpOnly()) - Number(b.httpOnly())],
  ['secure', (a, b) => Number(a.secure()) - Number(b.secure())],
]);

/** Session cookies last; before them those with a date, and first those with an age. */
function compareExpiry(a: Cookie, b: Cookie): number {
  if (a.session() || b.session()) return Number(a.session()) - Number(b.session());
  if (a.maxAge() && b.maxAge()) return Number(a.maxAge()) - Number(b.maxAge());
  const left = a.expires();
  const right = b.expires();
  if (left && right) return dateOfExpiry(left).getTime() - dateOfExpiry(right).getTime() || 0;
  return Number(Boolean(left)) - Number(Boolean(right));
}
