/*
 * Tests the IndexedDB part of the storage tree through a whole panel with a backend that the test
 * answers by hand. Most tests start from one database with one store and index, whose first page
 * has already been answered, and then act on buttons, menus or the key input. Requests wait until
 * they are answered, so a test decides the order in which answers arrive and can leave one out.
 * What counts is what the rows, the grid and the remaining requests show afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { longestWait } from '../../foundation/edit-queue.ts';
import { openMenu } from '../../ui/menu/testing.ts';
import { framePayload, origin, TestPanel } from '../testing.ts';

// Runs after failed tests too, so fake timers cannot leak into the next test.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/**
 * The path of titles to the database's row; tests add the names of the store and the index to it.
 */
const database = ['IndexedDB', `d - ${origin}`];
const index = { name: 'i', keyPath: { type: 'array', array: ['x', 'y'] }, unique: true };
const objectStores = [{ name: 's', keyPath: { type: 'null' }, autoIncrement: true, indexes: [index] }];

/** One entry, whose value has that id. */
function pageOf(objectId: string): object {
  // The key repeats the object's id, so the grid's text tells which page is shown: the first page
  // reads 0|"first"|Object.
  const key = { type: 'string', value: objectId };
  const value = { type: 'object', objectId, description: 'Object' };
  return { objectStoreDataEntries: [{ key, primaryKey: key, value }], hasMore: true };
}

function showStore() {
  const shown = new TestPanel();
  // The answers follow the order in which the panel asks: names first, then the structure of the
  // database, and the page only once the store has been chosen.
  shown.backend.answer('IndexedDB.requestDatabaseNames', { databaseNames: ['d'] });
  shown.backend.answer('IndexedDB.requestDatabase', {
    databaseWithObjectStores: { version: '7', objectStores },
  });
  shown.choose(...database, 's');
  shown.backend.answer('IndexedDB.requestData', pageOf('first'));
  return Object.assign(shown, {
    type(text: string): void {
      const input = shown.panel.element.querySelector<HTMLInputElement>('.key-input')!;
      input.value = text;
      input.dispatchEvent(new Event('input'));
    },
    // These requests are not answered here, so the list grows through a test and holds the ids in
    // the order of their release.
    released: () => shown.asked('Runtime.releaseObject').map(({ objectId }) => objectId),
  });
}

test('a refresh adds and removes databases, whole numbers first, releases what was shown, and finds it again', () => {
  const shown = showStore();
  const tooltips = [[], ['s'], ['s', 'i']].map(path => shown.row(...database, ...path).tooltip);
  // The store has no key path, which leaves its first line empty, and its index has a list of two.
  expect(tooltips).toEqual(['Version: 7', '\nautoIncrement', 'Key path: ["x", "y"]\nunique']);
  openMenu(shown.row('IndexedDB').listItemElement!).choose('Refresh IndexedDB');
  // The doubled x must give one row. Whole numbers are sorted by value, so 2 comes before 10,
  // while 02 is not written as a whole number would be and keeps its place among the other names,
  // after x.
  shown.backend.answer('IndexedDB.requestDatabaseNames', { databaseNames: ['x', '10', '02', '2', 'x'] });
  expect(shown.namesBelow('IndexedDB').map(name => name.split(' ')[0])).toEqual(['2', '10', 'x', '02']);
  // Database d is no longer listed, so the object on its page is released and the view falls back
  // to that of the category.
  expect([shown.released(), shown.viewText]).toEqual([['first'], 'IndexedDB']);

  openMenu(shown.row('IndexedDB').listItemElement!).choose('Refresh IndexedDB');
  shown.backend.answer('IndexedDB.requestDatabaseNames', { databaseNames: ['d'] });
  // The newest, because the requests for the four databases listed in between are still open.
  shown.answerNewest('IndexedDB.requestDatabase', { databaseWithObjectStores: { objectStores } });
  expect(shown.row(...database, 's').selected).toBe(true);

  for (let refresh = 0; refresh < 2; refresh++)
    openMenu(shown.row('IndexedDB').listItemElement!).choose('Refresh IndexedDB');
  // The newer of two refreshes is answered first. The older answer, which still lists a deleted
  // database, must then change nothing.
  shown.answerNewest('IndexedDB.requestDatabaseNames', { databaseNames: ['d'] });
  shown.backend.answer('IndexedDB.requestDatabaseNames', { databaseNames: ['d', 'deleted'] });
  expect(shown.namesBelow('IndexedDB')).toHaveLength(1);
});

test('a refresh shows new versions and stores of a listed database, and keeps the page that is shown', async () => {
  const shown = showStore();
  shown.button('Show next page.').click();
  shown.backend.answer('IndexedDB.requestData', pageOf('second'));
  // Collapsed by hand, to show that an update of rows that are there already does not open their
  // parent again.
  shown.row(...database).collapse();
  openMenu(shown.row(...database).listItemElement!).choose('Refresh IndexedDB');
  shown.backend.answer('IndexedDB.requestDatabaseNames', { databaseNames: ['d'] });
  shown.backend.answer('IndexedDB.requestDatabase', {
    databaseWithObjectStores: { version: '8', objectStores: [...objectStores, { name: 'new' }] },
  });
  expect([shown.row(...database).tooltip, shown.namesBelow(...database)]).toEqual([
    'Version: 8',
    ['s', 'new'],
  ]);
  expect([shown.row(...database).expanded, shown.row(...database, 's').selected]).toEqual([false, true]);
  // The new request has no answer yet, so this is still the old page in the rebuilt grid, numbered
  // from 50 as before.
  expect(await shown.gridRows()).toEqual(['50|"second"|Object']);
  expect(shown.asked('IndexedDB.requestData')).toMatchObject([{ skipCount: 50 }]);
});

test('a store that was chosen in an earlier window is chosen again as soon as it is listed', () => {
  // The second argument is the URL of the chosen row, in the form that the store's row builds for
  // itself.
  const shown = new TestPanel(undefined, `indexedDB://${origin}/d/s`);
  shown.backend.answer('IndexedDB.requestDatabaseNames', { databaseNames: ['d'] });
  shown.backend.answer('IndexedDB.requestDatabase', { databaseWithObjectStores: { objectStores } });
  expect(shown.row(...database, 's').selected).toBe(true);
});

test('names that come for an origin that has gone are dropped', () => {
  const shown = new TestPanel();
  // The frame goes while the names are still being asked for, so the answer finds no origin to
  // belong to.
  shown.backend.report('Page.frameDetached', { frameId: 'main' });
  shown.backend.answer('IndexedDB.requestDatabaseNames', { databaseNames: ['d'] });
  expect(shown.namesBelow('IndexedDB')).toEqual([]);
});

/**
 * Keys in the form in which the protocol carries them.
 */
const text = (string: string) => ({ type: 'string', string });
const number = (number: number) => ({ type: 'number', number });

// What is typed, and the key it must lead to. JSON that is no key, such as false or [{}], is taken
// as text, and undefined stands for no range at all.
test.for<[string, object | undefined]>([
  ['0', number(0)],
  ['"0"', text('0')],
  [' [1, "a"] ', { type: 'array', array: [number(1), text('a')] }],
  ['abc', text('abc')],
  ['false', text('false')],
  ['[{}]', text('[{}]')],
  ['null', undefined],
  ['', undefined],
])('the start key %j', ([typed, lower]) => {
  const shown = showStore();
  // The first key asks for skip count 0 and the next page for 50. The key under test differs from
  // the first one, so it begins at 0 again, and typing it twice adds no further request.
  shown.type('other');
  shown.button('Show next page.').click();
  shown.type(typed);
  shown.type(typed);
  const requests = shown.asked('IndexedDB.requestData');
  expect(requests.map(({ skipCount }) => skipCount)).toEqual([0, 50, 0]);
  // The range includes its lower key and has no upper end. For a row without a key, the left side
  // of && makes the expected range undefined.
  expect(requests[2].keyRange).toEqual(lower && { lower, upper: null, lowerOpen: false, upperOpen: true });
});

test('a page that was overtaken is released, and does not replace the newer one', async () => {
  const shown = showStore();
  shown.button('Show next page.').click();
  shown.button('Show next page.').click();
  // The page at 100 arrives first and replaces the first one, which is released. The page at 50
  // then comes too late and is released without being shown.
  shown.answerNewest('IndexedDB.requestData', pageOf('third'));
  shown.backend.answer('IndexedDB.requestData', pageOf('second'));
  expect([await shown.gridRows(), shown.released()]).toEqual([['100|"third"|Object'], ['first', 'second']]);
});

test('another start key or page is shown from its first entry, a refresh where it was', async () => {
  const shown = showStore();
  const { objectStoreDataEntries } = pageOf('v') as { objectStoreDataEntries: object[] };
  const page = { objectStoreDataEntries: Array(50).fill(objectStoreDataEntries[0]), hasMore: true };
  const container = shown.panel.element.querySelector('.data-grid-container')!;
  const places: number[] = [];
  for (const action of [
    () => shown.button('Refresh').click(),
    () => shown.button('Refresh').click(),
    () => shown.type('30'),
    () => shown.button('Show next page.').click(),
  ]) {
    // The first refresh starts from a page with a single entry, which is too short to scroll, so
    // its place stays 0. Only the second, with 50 rows in the grid, can show that 200 is kept.
    container.scrollTop = 200;
    action();
    shown.backend.answer('IndexedDB.requestData', page);
    expect(await shown.gridRows()).toHaveLength(50);
    places.push(container.scrollTop);
  }
  expect(places).toEqual([0, 200, 0, 0]);
});

test('quick clicks that lead behind the last entry end at the last page', async () => {
  const shown = showStore();
  shown.button('Show next page.').click();
  shown.button('Show next page.').click();
  shown.backend.answer('IndexedDB.requestData', pageOf('last'));
  // The clicks asked for 50 and 100. The empty page at 100 makes the view step back by one page
  // and ask for 50 again, which the next answer serves.
  shown.backend.answer('IndexedDB.requestData', { objectStoreDataEntries: [], hasMore: false });
  shown.backend.answer('IndexedDB.requestData', pageOf('last'));
  expect(await shown.gridRows()).toEqual(['50|"last"|Object']);
});

test('a page that never comes leaves all buttons in use, and paging goes on from the one that is shown', () => {
  // Before the panel is made, so that the waits started by its loads run on the fake clock.
  vi.useFakeTimers();
  const shown = showStore();
  shown.button('Show next page.').click();
  vi.advanceTimersByTime(longestWait);
  expect(shown.button('Refresh').disabled).toBe(false);
  // Giving up has set the wanted position back to the page that is shown, at 0. The click
  // therefore asks for 50 once more and not for 100.
  shown.button('Show next page.').click();
  expect(shown.asked('IndexedDB.requestData')).toMatchObject([{ skipCount: 50 }, { skipCount: 50 }]);
});

test('after a failed load the page stays, and paging goes on from it', async () => {
  const shown = showStore();
  shown.button('Show next page.').click();
  expect(shown.button('Refresh').disabled).toBe(true);
  // A plain string is answered as an error.
  shown.backend.answer('IndexedDB.requestData', 'Busy');
  expect(shown.errorMessages).toEqual(['Busy']);
  expect([await shown.gridRows(), shown.button('Refresh').disabled]).toEqual([['0|"first"|Object'], false]);
  shown.button('Show next page.').click();
  expect(shown.asked('IndexedDB.requestData')).toMatchObject([{ skipCount: 50, indexName: '' }]);
});

test('a store that is cleared from a menu that has outlasted a load of the page is shown empty', async () => {
  const shown = showStore();
  // The menu belongs to the row from before the navigation. When Clear is chosen, that row has
  // been replaced, so the database has to be loaded again for the new row to read its page anew.
  const menu = openMenu(shown.row(...database, 's').listItemElement!);
  shown.backend.report('Page.frameNavigated', { frame: framePayload('main', { loaderId: '2' }) });
  const structure = { databaseWithObjectStores: { objectStores } };
  shown.backend.answer('IndexedDB.requestDatabaseNames', { databaseNames: ['d'] });
  shown.backend.answer('IndexedDB.requestDatabase', structure);
  shown.choose(...database, 's');
  shown.backend.answer('IndexedDB.requestData', pageOf('first'));
  expect(await shown.gridRows()).toHaveLength(1);
  menu.choose('Clear');
  shown.backend.answer('IndexedDB.clearObjectStore', {});
  shown.backend.answer('IndexedDB.requestDatabase', structure);
  shown.backend.answer('IndexedDB.requestData', { objectStoreDataEntries: [], hasMore: false });
  expect(await shown.gridRows()).toEqual([]);
});

test('a store that cannot be cleared is read again, and the user told why', () => {
  const shown = showStore();
  shown.button('Clear object store').click();
  shown.backend.answer('IndexedDB.clearObjectStore', 'In use');
  // The first page was answered long ago, so the one open request is the reading after the failed
  // clearing.
  expect([shown.errorMessages, shown.asked('IndexedDB.requestData').length]).toEqual([['In use'], 1]);
});

test('a first page that was refused is asked for again when its store is next shown', async () => {
  const shown = showStore();
  shown.choose(...database, 's', 'i');
  shown.backend.answer('IndexedDB.requestData', 'Busy');
  shown.choose(...database, 's');
  // The store has its page already and asks for nothing; the index, whose page was refused, asks
  // again when it is chosen next.
  expect(shown.asked('IndexedDB.requestData')).toEqual([]);
  shown.choose(...database, 's', 'i');
  shown.backend.answer('IndexedDB.requestData', pageOf('second try'));
  expect(await shown.gridRows()).toHaveLength(1);
});
