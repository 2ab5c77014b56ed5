/*
 * Drives the cookie table as a user does, with clicks on headers and rows and with keys, and reads
 * the outcome from the page and from `selectedCookie`. `Cookie.prototype.remove` is replaced for
 * the whole file, so that deletions end up in the shared `removed` list, which is emptied after
 * each test. Where the answer to a deletion matters, a test puts in its own `remove` for a single
 * call. Rows are looked up in the page only after `doResize` or a frame has followed the new list.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { longestWait } from '../../../foundation/edit-queue.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { Cookie, CookieType } from '../../../network/cookies/cookie.ts';
import { openMenu } from '../../../ui/menu/testing.ts';
import { selectedText } from '../../../ui/text/selected-text.ts';
import { nextFrame, pressKey, showGrid } from '../testing.ts';
import { CookiesTable } from './cookies-table.ts';

const removed: string[] = [];
// It never calls the callback, so a deletion stays unanswered: until `inTime` gives up, the table
// leaves the cookie out by its key in `_leaving`, even if a new list still holds it.
vi.spyOn(Cookie.prototype, 'remove').mockImplementation(function (this: Cookie) {
  removed.push(this.name());
});

afterEach(() => {
  removed.length = 0;
});

/**
 * The size is the length of the name, which lets a test foresee sizes and their sums. An attribute
 * that is undefined stands for a flag without a value, such as `Secure`.
 */
function createCookie(
  name: string,
  attributes: Record<string, string | undefined> = {},
  type?: CookieType,
): Cookie {
  const cookie = new Cookie(name, `${name}-value`, type);
  for (const [key, value] of Object.entries(attributes)) cookie.addAttribute(key, value);
  cookie.setSize(name.length);
  return cookie;
}

/** The rows in the page, each as the texts of its cells. */
function rows(): string[] {
  return [...document.querySelectorAll<HTMLTableRowElement>('.data .revealed')].map(row =>
    [...row.cells].map(cell => cell.textContent).join('|'),
  );
}

test('folders of a request, with what is known of each cookie', () => {
  const table = new CookiesTable(true);
  showGrid(table, 1000);
  table.setCookieFolders([
    { folderName: 'Request', cookies: [createCookie('sid', { domain: 'a.test' }, CookieType.Request)] },
    {
      folderName: 'Response',
      cookies: [
        createCookie('old', { Expires: '2030-01-02T03:04:05Z', Secure: undefined }, CookieType.Response),
        createCookie('young', { 'Max-Age': '3600', Expires: 'soon', Path: '/' }, CookieType.Response),
        createCookie('now', { Domain: 'b.test', HttpOnly: undefined }, CookieType.Response),
        createCookie('odd', { Expires: '0' }, CookieType.Response),
      ],
    },
    { folderName: 'Empty' },
  ]);
  table.doResize();
  // Folders keep their given order, while the cookies in each are sorted by name. The size of a
  // folder is the sum of its cookies: 3 + 5 + 3 + 3 = 14. `young` shows its age of 3600 seconds,
  // since Max-Age goes before Expires, and `odd` shows its text as it came, since it gives no
  // valid date.
  expect(rows()).toEqual([
    'Request|||||3|||',
    'sid|sid-value|N/A|N/A|N/A|3|||',
    'Response|||||14|||',
    'now|now-value|b.test||Session|3|✓||',
    'odd|odd-value|||0|3|||',
    'old|old-value|||Wed, 02 Jan 2030 03:04:05 GMT|3||✓|',
    'young|young-value||/|1.0\u2009hrs|5|||',
    'Empty|||||0|||',
  ]);
});

test('sorting by each kind of column', () => {
  const table = new CookiesTable(false);
  showGrid(table, 1000);
  table.setCookies([
    createCookie('session'),
    createCookie('date', { expires: '2030-01-01' }),
    createCookie('age', { 'max-age': '5', httpOnly: undefined }),
    createCookie('B', { expires: '2029-01-01' }),
  ]);
  const order = (column: string) => {
    document.querySelector<HTMLElement>(`th.${column}-column`)!.click();
    table.doResize();
    return [...document.querySelectorAll('.revealed .name-column')].map(cell => cell.textContent).join(' ');
  };
  table.doResize();
  // The age comes first, then the dates from 2029 to 2030, and the session cookie last. A second
  // click on the same header turns this round.
  expect(order('expires')).toBe('age B date session');
  expect(order('expires')).toBe('session date B age');
  expect(order('size')).toBe('B age date session');
  // Only `age` has the flag. The others compare as equal, so nothing is said of their order.
  expect(order('httpOnly')).toMatch(/ age$/);
  expect(order('httpOnly')).toMatch(/^age /);
  expect(order('name')).toBe('B age date session');
});

test('a store: the selection survives the new list, and goes on after a deletion', () => {
  let stored = ['a', 'b', 'c'].map(name => createCookie(name, { domain: `${name}.test`, path: '/' }));
  const selections: unknown[] = [];
  const table: CookiesTable = new CookiesTable(
    false,
    () => {
      // Plays the store: what `remove` was called for is missing from the next list, which the
      // table asks for right after a deletion.
      stored = stored.filter(cookie => !removed.includes(cookie.name()));
      table.setCookies([...stored]);
    },
    () => selections.push(table.selectedCookie?.name()),
  );
  showGrid(table);
  table.setCookies([...stored]);
  table.doResize();
  const grid = document.querySelector<HTMLElement>('.data-grid')!;
  // A row has nine cells, so cell `row * 9` is the first one of that row.
  const press = (row: number) =>
    document
      .querySelectorAll('.revealed td')
      [row * 9].dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  // As the menu key asks for it, with no row selected.
  expect(openMenu(grid).labels).toEqual(['Refresh']);
  press(1);
  expect(table.selectedCookie?.name()).toBe('b');
  // The names are the same, but domain and path are missing. The key is made of all three, so
  // these count as other cookies and the selection is lost.
  table.setCookies(stored.map(cookie => createCookie(cookie.name())));
  expect(table.selectedCookie).toBeUndefined();

  table.setCookies([...stored]);
  table.doResize();
  press(2);
  grid.focus();
  // On a Mac, it takes a word back.
  expect(pressKey('Backspace', { altKey: true })).toBe(true);
  // `c` is the last row, so the selection moves back to `b`.
  pressKey('Delete');
  expect(removed).toEqual(['c']);
  expect(table.selectedCookie?.name()).toBe('b');
  table.clear('a.test');
  expect(removed).toEqual(['c', 'a']);
  expect(selections).toContain('b');
});

test('a refused deletion is told of, also by a phone that was asleep before', () => {
  const errors: string[] = [];
  Velsor.showErrorMessage = error => void errors.push(error);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const table = new CookiesTable(false, () => {});
  table.setCookies([createCookie('a')]);
  // The first refusal comes in time and is told of once all removals are answered. The second
  // comes after `inTime` has settled the removal without one, when the key has left `_leaving`, so
  // the callback of `remove` shows it by itself.
  for (const pause of [0, 2 * longestWait]) {
    vi.mocked(Cookie.prototype.remove).mockImplementationOnce(callback => {
      setTimeout(() => callback!(`Refused after ${pause}`), pause);
    });
    table.clear();
    vi.runAllTimers();
  }
  // Comes before the check, since a failing `expect` throws and would leave the fake timers to the
  // tests that follow.
  vi.useRealTimers();
  expect(errors).toEqual(['Refused after 0', 'Refused after 10000']);
});

test('after a refused deletion the same cookie is selected again', () => {
  Velsor.showErrorMessage = () => {};
  const cookies = ['a', 'b', 'c'].map(name => createCookie(name));
  // This list holds `b` all the time, so only `_leaving` keeps it out of the rows while the answer
  // is pending.
  const table = new CookiesTable(false, () => table.setCookies([...cookies]));
  showGrid(table);
  table.setCookies([...cookies]);
  table.doResize();
  document.querySelectorAll('.revealed td')[9].dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  let refuse!: () => void;
  vi.mocked(Cookie.prototype.remove).mockImplementationOnce(callback => {
    refuse = () => callback!('Locked');
  });
  table.deleteSelected();
  expect(table.selectedCookie?.name()).toBe('c');
  // The row of `b` comes back and is selected again only because the selection is still on `c`,
  // where the deletion had put it.
  refuse();
  expect(table.selectedCookie?.name()).toBe('b');
});

test('a new list leaves what is being read in its place, and what is selected there', async () => {
  const names = Array.from({ length: 100 }, (_, index) => `c${index + 100}`);
  const table = new CookiesTable(false, () => {});
  showGrid(table);
  // The cookies are new objects with the same keys, so their rows are renewed and not replaced.
  const listFrom = (first: number) =>
    table.setCookies(names.slice(first).map(name => createCookie(name, { path: '/' })));
  listFrom(0);
  table.doResize();
  const scroller = document.querySelector('.data-container')!;
  scroller.scrollTop = 50 * 21;
  await nextFrame();
  const cell = (text: string) =>
    [...document.querySelectorAll('.name-column div')].find(({ textContent }) => textContent === text)!;
  const top = cell('c152').getBoundingClientRect().top;
  getSelection()!.setBaseAndExtent(cell('c152').firstChild!, 0, cell('c153').firstChild!, 4);
  // Takes away 40 rows above the ones being read: `c152` goes from index 52 to 12, and yet must
  // stay at the same height in the window.
  listFrom(40);
  await nextFrame();
  expect(cell('c152').getBoundingClientRect().top).toBe(top);
  expect(selectedText()).toBe('c152\tc152-value\t\t/\tSession\t4\nc153');
  getSelection()!.removeAllRanges();
});

test('captured cookies cannot be deleted', () => {
  // Without a refresh callback, the grid is given no handler for deletion or for the menu.
  const table = new CookiesTable(true);
  showGrid(table);
  table.setCookies([createCookie('a', { domain: 'a.test', path: '/' }, CookieType.Response)]);
  table.doResize();
  const cell = document.querySelector('.revealed td')!;
  cell.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  document.querySelector<HTMLElement>('.data-grid')!.focus();
  expect(pressKey('Delete')).toBe(true);
  // It has to be cancelable: otherwise `defaultPrevented` would stay false whatever the grid did,
  // and the check below would prove nothing.
  const event = new MouseEvent('contextmenu', { bubbles: true, cancelable: true });
  cell.dispatchEvent(event);
  expect(event.defaultPrevented).toBe(false);
  expect(removed).toEqual([]);
});
