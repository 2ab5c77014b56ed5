/*
 * Plays the backend for the cookie view of one host and compares what the user sees with the
 * commands that were sent. A request stays open until a test answers it, so the tests choose which
 * reply comes late, is refused or falls between two key presses. showCookies loads a page and
 * selects its row, which shows the view and so asks for the first list.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { installFocusTracking } from '../../ui/input/focus.ts';
import { openMenu } from '../../ui/menu/testing.ts';
import { framePayload, TestPanel } from '../testing.ts';

installFocusTracking();

const cookie = (name: string, domain: string) => ({ name, value: '', domain, path: '/', size: 10 });
const cookies = [cookie('parent', '.shop.test'), cookie('foreign', 'other.test')];

function showCookies() {
  const shown = new TestPanel({
    frame: framePayload('main', { url: 'http://www.shop.test/' }),
    resources: ['a', 'b'].map(name => ({ url: `http://cdn.shop.test/${name}`, type: 'Script' })),
  });
  const row = shown.row('Cookies', 'www.shop.test');
  row.revealAndSelect();
  return { shown, row };
}

test('the row sums up the cookies that go with its files, until none is left', () => {
  const { shown, row } = showCookies();
  shown.backend.answer('Page.getCookies', { cookies });
  // The cookie of size 10 goes to three addresses, the document and two scripts: 3 * 10 = 30. The
  // foreign one is neither counted nor summed.
  expect(row.subtitleText).toBe('1 cookies (30\u2009B)');
  shown.button('Clear').click();
  expect(shown.asked('Page.deleteCookie')).toMatchObject([{ cookieName: 'parent' }]);
  // The Clear above asked for a new list as well; the foreign cookie left in it matches no file,
  // so the view counts as empty.
  shown.backend.answer('Page.getCookies', { cookies: cookies.slice(1) });
  expect([row.subtitleText, shown.viewText]).toEqual(['', 'No cookies for this host.']);
  expect(shown.button('Clear').checkVisibility()).toBe(false);
  expect(openMenu(shown.panel.element.querySelector('.empty-view')!).labels).toEqual(['Refresh']);
});

test('cookies that were refused can be asked for again from the menu', () => {
  const { shown } = showCookies();
  shown.answerNewest('Page.getCookies', 'Busy');
  // The refused request is no longer open, so the single one found below comes from the menu.
  openMenu(shown.panel.element.querySelector('.empty-view')!).choose('Refresh');
  expect(shown.asked('Page.getCookies')).toHaveLength(1);
});

test('"Clear" before the first reply deletes what that brings', () => {
  const { shown, row } = showCookies();
  // No table exists yet, so Clear sends its own request next to the one from showing the view. The
  // reply to its own starts the deletion; the other just fills the table.
  openMenu(row.listItemElement!).choose('Clear');
  shown.backend.answer('Page.getCookies', { cookies });
  shown.backend.answer('Page.getCookies', { cookies });
  expect(shown.asked('Page.deleteCookie')).toMatchObject([{ cookieName: 'parent' }]);
});

test('quick deletions go down the list, whichever lists come meanwhile; a reload keeps the selection', async () => {
  const { shown, row } = showCookies();
  const list = (...names: string[]) => ({ cookies: names.map(name => cookie(name, '.shop.test')) });
  const selected = () => shown.panel.element.querySelector('.data .selected td')?.textContent;
  shown.backend.answer('Page.getCookies', list('a', 'b', 'c', 'd', 'e'));
  await shown.gridRows();
  shown.panel.element.querySelector<HTMLElement>('.data-grid')!.focus();
  // Deleting a moves the selection to b, and the arrow key takes it on to c before the first new
  // list arrives.
  await userEvent.keyboard('{ArrowDown}{Delete}{ArrowDown}');
  shown.backend.answer('Page.getCookies', list('b', 'c', 'd', 'e'));
  await userEvent.keyboard('{Delete}');
  shown.button('Delete').click();
  expect(shown.asked('Page.deleteCookie').map(({ cookieName }) => cookieName)).toEqual(['a', 'c', 'd']);
  shown.answerNewest('Page.getCookies', 'Busy');
  expect(shown.errorMessages).toEqual(['Busy']);
  shown.backend.answer('Page.getCookies', list('b', 'e'));
  // A row that was still there would seem to be missed.
  expect((await shown.gridRows()).map(text => text[0])).toEqual(['b', 'e']);

  shown.backend.report('Page.frameNavigated', {
    frame: framePayload('main', { url: 'http://www.shop.test/' }),
  });
  expect(row.subtitleText).toBe('');
  // The row and its view outlive the navigation, so the same table returns with e selected before
  // a new list is answered.
  shown.choose('Cookies', 'www.shop.test');
  await shown.gridRows();
  expect(selected()).toBe('e');
});

test('a deleted cookie does not come back with the next deletion, nor with another order', async () => {
  const { shown } = showCookies();
  const names = ['a', 'b', 'c', 'd'];
  shown.backend.answer('Page.getCookies', { cookies: names.map(name => cookie(name, '.shop.test')) });
  await shown.gridRows();
  shown.panel.element.querySelector<HTMLElement>('.data-grid')!.focus();
  await userEvent.keyboard('{ArrowDown}{Delete}');
  shown.backend.answer('Page.deleteCookie');
  await userEvent.keyboard('{Delete}');
  // No second list has been answered: the table itself leaves out a and b.
  expect((await shown.gridRows()).map(text => text[0])).toEqual(['c', 'd']);
  shown.backend.answer('Page.deleteCookie');
  shown.panel.element.querySelector<HTMLElement>('th.name-column')!.click();
  expect((await shown.gridRows()).map(text => text[0])).toEqual(['d', 'c']);
});

test('a deletion that is answered after its list has the list read again; a refusal is told', async () => {
  const { shown } = showCookies();
  const list = (...names: string[]) => ({ cookies: names.map(name => cookie(name, '.shop.test')) });
  shown.backend.answer('Page.getCookies', list('a', 'b'));
  shown.button('Clear').click();
  shown.backend.answer('Page.getCookies', list('a', 'b'));
  shown.backend.answer('Page.deleteCookie');
  // The deletion of b is still open, and the list is read again when the last one is answered.
  expect(shown.asked('Page.getCookies')).toEqual([]);
  shown.backend.answer('Page.deleteCookie', 'Locked');
  shown.backend.answer('Page.getCookies', list('b'));
  expect((await shown.gridRows()).map(text => text[0])).toEqual(['b']);
  expect(shown.errorMessages).toEqual(['Locked']);

  shown.button('Clear').click();
  shown.backend.answer('Page.getCookies', list('b'));
  // The new list has b, but its row is held back while its deletion is open.
  expect(await shown.gridRows()).toEqual([]);
  shown.backend.answer('Page.deleteCookie', 'Closed');
  shown.backend.answer('Page.getCookies', 'Closed');
  // With the list refused too, the row returns from what the table knew.
  expect((await shown.gridRows()).map(text => text[0])).toEqual(['b']);
});

test('the keyboard stays at the table, before it has come and after the last cookie has gone', async () => {
  const { shown, row } = showCookies();
  const answer = (...list: object[]) => shown.backend.answer('Page.getCookies', { cookies: list });
  const focused = () => document.activeElement!.className;
  row.treeOutline!.element.focus();
  await userEvent.tab();
  answer(cookies[0]);
  expect(focused()).toContain('data-grid');

  await shown.gridRows();
  await userEvent.keyboard('{ArrowDown}{Delete}');
  answer();
  // If the focus fell back to the tree, the arrow key could move its selection away from this row.
  await userEvent.keyboard('{ArrowDown}{Delete}');
  expect([shown.viewText, shown.panel.element.querySelector('li.selected')]).toEqual([
    'No cookies for this host.',
    row.listItemElement,
  ]);
  openMenu(document.activeElement!).choose('Refresh');
  answer(cookies[0]);
  expect(focused()).toContain('data-grid');
});

test('when the next cookie has gone too, pressing "Delete" again by key deletes nothing', async () => {
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  const { shown } = showCookies();
  const list = (...names: string[]) => ({ cookies: names.map(name => cookie(name, '.shop.test')) });
  shown.backend.answer('Page.getCookies', list('a', 'b', 'c'));
  await shown.gridRows();
  shown.panel.element.querySelector<HTMLElement>('.data-grid')!.focus();
  await userEvent.keyboard('{ArrowDown}{Tab}{Tab}{Tab}{Enter}');
  const deleted = () => shown.asked('Page.deleteCookie').map(({ cookieName }) => cookieName);
  expect([document.activeElement, deleted()]).toEqual([shown.button('Delete'), ['a']]);
  // b, next to be selected after a, is missing here, so a repeated press at the same stopped
  // moment would hit c.
  shown.backend.answer('Page.getCookies', list('c'));
  await userEvent.keyboard('{Enter} ');
  expect(deleted()).toEqual(['a']);
  now.mockRestore();
});
