/*
 * Drives the grid of one local storage with clicks, keys, page events and backend replies in a
 * chosen order, then compares its rows, the writes still open and the errors told. showItems
 * selects the storage, answers the first list and adds helpers to the panel. Rows read as
 * 'key|value', and the last one, '|', is the empty row for a new item. Edits appear in the grid
 * before they are answered, so the tests can put a stale list, an echo of an earlier write, a
 * refusal or a timeout between an edit and its answer.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { wholeTextOf } from '../../ui/text/whole-text.ts';
import { framePayload, origin, TestPanel } from '../testing.ts';

const storageId = { securityOrigin: origin, isLocalStorage: true };

async function showItems(items: Record<string, string>) {
  const shown = new TestPanel();
  shown.choose('Local Storage', origin);
  shown.backend.answer('DOMStorage.getDOMStorageItems', { entries: Object.entries(items) });
  await shown.gridRows();
  const cell = (row: number, column: number) =>
    shown.panel.element.querySelectorAll<HTMLTableRowElement>('.data tr.revealed')[row].cells[column];
  // The helpers are put on the panel itself, so a test uses both through one object. In writes,
  // '-a' is a removal and 'a=1' a set; an answered command is no longer listed.
  return Object.assign(shown, {
    cell,
    edit: (row: number, column: number) =>
      cell(row, column).dispatchEvent(new MouseEvent('dblclick', { bubbles: true })),
    report: (event: string, key?: string, newValue?: string) =>
      shown.backend.report(`DOMStorage.domStorage${event}`, { storageId, key, newValue }),
    /** The commands that change the storage and wait for an answer. */
    writes: () =>
      shown.backend.commands
        .filter(({ method }) => method.endsWith('DOMStorageItem'))
        .map(({ params }) =>
          params!.value === undefined ? `-${params!.key}` : `${params!.key}=${params!.value}`,
        ),
  });
}

test('the grid follows what the page does, and the delete button whether there is an item', async () => {
  const shown = await showItems({ a: '1', b: '2' });
  shown.report('ItemAdded', 'c', '3');
  // An addition under a key that is there changes that row; a second row would survive the removal
  // of a below.
  shown.report('ItemAdded', 'a', 'again');
  shown.report('ItemUpdated', 'b', 'two');
  // An update for a key the grid does not have makes no row.
  shown.report('ItemUpdated', 'unknown', '?');
  shown.report('ItemRemoved', 'a');
  expect(await shown.gridRows()).toEqual(['b|two', 'c|3', '|']);
  shown.report('ItemsCleared');
  expect(await shown.gridRows()).toEqual(['|']);
  expect(shown.button('Delete').checkVisibility()).toBe(false);
});

test('the chosen item stays the chosen one, whatever the page, a refresh or another tab does', async () => {
  const shown = await showItems({ a: '1', b: '2', c: '3' });
  const chosen = () => shown.panel.element.querySelector('.data .selected')?.textContent;
  const answer = (reply: object | string) => shown.backend.answer('DOMStorage.getDOMStorageItems', reply);
  shown.cell(1, 0).dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  shown.report('ItemUpdated', 'c', 'three');
  shown.report('ItemAdded', 'd', '4');
  shown.button('Refresh').click();
  // The refusal costs nothing that the events brought: c keeps its new value and d stays.
  answer('Busy');
  expect([await shown.gridRows(), chosen(), shown.errorMessages]).toEqual([
    ['a|1', 'b|2', 'c|three', 'd|4', '|'],
    'b2',
    ['Busy'],
  ]);

  shown.choose('Cookies');
  shown.report('ItemAdded', 'e', '5');
  shown.choose('Local Storage', origin);
  // The reply names c first, but b and c keep the order they had, and e follows. The chosen b is
  // found by its key, not its place: it moves from the second row to the first.
  answer({ entries: ['c', 'b', 'e'].map(key => [key, 'new']) });
  expect([await shown.gridRows(), chosen()]).toEqual([['b|new', 'c|new', 'e|new', '|'], 'bnew']);

  // A page that writes everything anew; while the item is away, nothing else is deleted in its place.
  shown.report('ItemsCleared');
  shown.report('ItemAdded', 'a', '1');
  shown.button('Delete').click();
  expect(shown.writes()).toEqual([]);
  // The choice is remembered by key while the item is away, so b is selected as soon as it is
  // back.
  shown.report('ItemAdded', 'b', 'back');
  expect([await shown.gridRows(), chosen()]).toEqual([['a|1', 'b|back', '|'], 'bback']);

  shown.backend.report('Page.frameNavigated', { frame: framePayload('main') });
  shown.choose('Local Storage', origin);
  answer({ entries: ['a', 'b'].map(key => [key, 'reloaded']) });
  await shown.gridRows();
  expect(chosen()).toBe('breloaded');
  shown.button('Delete').click();
  expect(shown.writes()).toEqual(['-b']);
});

test('whoever has emptied a storage finds the first item selected once the page has filled it', async () => {
  const shown = await showItems({ a: '1', b: '2' });
  shown.button('Delete').click();
  shown.button('Delete').click();
  shown.choose('Cookies');
  shown.choose('Local Storage', origin);
  // Both items that had been selected are deleted, so no choice is left to restore and the first
  // row, c, is selected.
  shown.backend.answer('DOMStorage.getDOMStorageItems', { entries: ['c', 'a'].map(key => [key, 'new']) });
  await shown.gridRows();
  shown.button('Delete').click();
  expect(shown.writes()).toEqual(['-a', '-b', '-c']);
});

test('Delete, pressed once more than there were items, spares what the page has written since', async () => {
  const shown = await showItems({ a: '1' });
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  shown.panel.element.querySelector<HTMLElement>('.data-grid')!.focus();
  await userEvent.keyboard('{Delete}');
  shown.backend.answer('DOMStorage.removeDOMStorageItem');
  shown.button('Refresh').click();
  shown.backend.answer('DOMStorage.getDOMStorageItems', { entries: [['b', '2']] });
  await shown.gridRows();
  // The clock still stands at 0, so these presses count as meant for the deleted a: b is neither
  // deleted nor opened for editing.
  await userEvent.keyboard('{Delete}{Enter}');
  expect([shown.writes(), shown.panel.element.querySelector('.editing')]).toEqual([[], null]);
  // After a second the next press is taken as meant for b.
  now.mockReturnValue(1000);
  await userEvent.keyboard('{Delete}');
  expect(shown.writes()).toEqual(['-b']);
});

test('whoever adds items goes on in the empty row after a load of the page', async () => {
  const shown = await showItems({ a: '1' });
  shown.cell(1, 0).dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  shown.backend.report('Page.frameNavigated', { frame: framePayload('main') });
  shown.choose('Local Storage', origin);
  shown.backend.answer('DOMStorage.getDOMStorageItems', { entries: [['a', '1']] });
  await shown.gridRows();
  expect(shown.cell(1, 0).closest('tr')!.className).toContain('selected');
});

test('the chosen item of a long list is in view again after a load of the page', async () => {
  const items = Object.fromEntries(Array.from({ length: 500 }, (_, index) => [`k${index}`, '']));
  const shown = await showItems(items);
  shown.cell(3, 0).dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  shown.backend.report('Page.frameNavigated', { frame: framePayload('main') });
  shown.choose('Local Storage', origin);
  // Reversed, k3 moves from index 3 to index 496, far outside the first view, so the grid has to
  // scroll to it.
  const entries = Object.entries(items).reverse();
  shown.backend.answer('DOMStorage.getDOMStorageItems', { entries });
  await expect.poll(() => shown.gridRows()).toContain('k3|');
});

test('a late list takes back nothing that was said since it was asked for', async () => {
  const shown = await showItems({ a: '1', b: '2' });
  const answer = (items: object) =>
    shown.backend.answer('DOMStorage.getDOMStorageItems', { entries: Object.entries(items) });
  shown.button('Refresh').click();
  shown.report('ItemUpdated', 'a', 'one');
  shown.report('ItemRemoved', 'b');
  shown.report('ItemAdded', 'c', '3');
  // Events since the request win over this reply: a keeps 'one', b stays away and c remains. d, of
  // which nothing was said, comes from the reply.
  answer({ a: '1', b: '2', d: '4' });
  expect(await shown.gridRows()).toEqual(['a|one', 'c|3', 'd|4', '|']);

  shown.button('Refresh').click();
  shown.report('ItemsCleared');
  shown.report('ItemAdded', 'e', '5');
  // A clear after the request makes the whole reply void, so just e, added after it, is left.
  answer({ a: 'one', c: '3' });
  expect(await shown.gridRows()).toEqual(['e|5', '|']);
});

test('items that were refused at the first look say why, and are there after the next', async () => {
  const shown = new TestPanel();
  shown.choose('Local Storage', origin);
  shown.backend.answer('DOMStorage.getDOMStorageItems', 'Busy');
  expect(shown.viewText).toContain('Busy');
  shown.button('Refresh').click();
  shown.backend.answer('DOMStorage.getDOMStorageItems', { entries: [['a', '1']] });
  expect([await shown.gridRows(), shown.viewText]).toEqual([['a|1', '|'], 'KeyValuea1']);
});

test('a new row under a key that exists takes over its value; a renamed row takes its place', async () => {
  const shown = await showItems({ a: '1', b: '2' });
  shown.edit(2, 0);
  await userEvent.keyboard('a{Enter}');
  // The old row a goes and the new one shows its value at the end, with nothing written, as the
  // storage is unchanged.
  expect([await shown.gridRows(), shown.writes()]).toEqual([['b|2', 'a|1', '|'], []]);
  // Row 0 is b now; renaming it removes b and writes its value 2 over that of a.
  shown.edit(0, 0);
  await userEvent.keyboard('a{Enter}');
  expect([await shown.gridRows(), shown.writes()]).toEqual([
    ['a|2', '|'],
    ['-b', 'a=2'],
  ]);
});

test('a refused new name costs neither the value, also when the item cannot be put back, nor the selection', async () => {
  const shown = await showItems({ a: '1' });
  // The first answer goes to the removal of a, the next to writing b, a third to putting a back;
  // undefined stands for success.
  const rename = async (...answers: (string | undefined)[]) => {
    shown.edit(0, 0);
    await userEvent.keyboard('b{Enter}');
    shown.backend.answer('DOMStorage.removeDOMStorageItem', answers.shift());
    for (const answer of answers) shown.backend.answer('DOMStorage.setDOMStorageItem', answer);
    if (!answers.at(-1)) shown.report('ItemAdded', 'a', '1');
    shown.answerNewest('DOMStorage.getDOMStorageItems', { entries: [['a', '1']] });
    await shown.gridRows();
    expect(shown.panel.element.querySelector('.data .selected')?.textContent).toBe('a1');
  };
  // The removal itself is refused, so a is still stored and nothing has to be put back.
  await rename('Closed', 'Closed');
  expect(shown.writes()).toEqual([]);
  await rename(undefined, 'Full', undefined);
  // Here neither name could be written after the removal, so the error message has to carry the
  // value.
  await rename(undefined, 'Full', 'Full');
  expect(shown.errorMessages).toContain('"a" could not be put back. Its value was: 1');
});

test('an item goes with the key that deletes it, before the page has answered, and is back after a refusal', async () => {
  const shown = await showItems({ a: '1', b: '2', c: '3' });
  shown.cell(1, 0).dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  shown.panel.element.querySelector<HTMLElement>('.data-grid')!.focus();
  await userEvent.keyboard('{Delete}');
  const chosen = shown.panel.element.querySelector('.data .selected')?.textContent;
  expect([await shown.gridRows(), chosen, shown.writes()]).toEqual([['a|1', 'c|3', '|'], 'c3', ['-b']]);
  shown.button('Delete').click();
  expect([await shown.gridRows(), shown.writes()]).toEqual([
    ['a|1', '|'],
    ['-b', '-c'],
  ]);
  // This answers the removal of b, the older of the two. The list then read again brings b back,
  // while c stays away.
  shown.backend.answer('DOMStorage.removeDOMStorageItem', 'Locked');
  shown.backend.answer('DOMStorage.getDOMStorageItems', { entries: Object.entries({ a: '1', b: '2' }) });
  expect([await shown.gridRows(), shown.errorMessages]).toEqual([['a|1', 'b|2', '|'], ['Locked']]);
});

test('an item whose deletion was refused is selected again, and deleted by whoever has seen that', async () => {
  const shown = await showItems({ a: '1', b: '2', c: '3' });
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  shown.cell(1, 0).dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  shown.panel.element.querySelector<HTMLElement>('.data-grid')!.focus();
  await userEvent.keyboard('{Delete}');
  shown.backend.answer('DOMStorage.removeDOMStorageItem', 'Locked');
  shown.backend.answer('DOMStorage.getDOMStorageItems', { entries: ['a', 'b', 'c'].map(key => [key, '1']) });
  await shown.gridRows();
  // b is selected again, but at the same moment as the first press, before the user can have seen
  // it.
  await userEvent.keyboard('{Delete}');
  expect(shown.writes()).toEqual([]);
  now.mockReturnValue(1000);
  await userEvent.keyboard('{Delete}');
  expect(shown.writes()).toEqual(['-b']);
  now.mockRestore();
});

test('the row for the next new item is empty while the one before is on its way', async () => {
  const shown = await showItems({});
  shown.edit(0, 0);
  await userEvent.keyboard('first{Tab}1{Tab}');
  expect(document.activeElement!.textContent).toBe('');
});

test('what was refused is taken back, also when the list cannot be read again, as after the link is lost', async () => {
  const shown = await showItems({ a: '1', b: '2' });
  // This event makes 'one' the value to fall back to, in place of the listed 1.
  shown.report('ItemUpdated', 'a', 'one');
  shown.edit(0, 1);
  await userEvent.keyboard('edited{Enter}');
  shown.cell(1, 0).dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  shown.button('Delete').click();
  expect(await shown.gridRows()).toEqual(['a|edited', '|']);
  // The list requests are refused last, so that those sent after the refused writes are caught
  // too.
  for (const method of ['setDOMStorageItem', 'removeDOMStorageItem', 'getDOMStorageItems'])
    shown.backend.answerAll(`DOMStorage.${method}`, 'Closed');
  expect(await shown.gridRows()).toEqual(['a|one', 'b|2', '|']);
});

test('a new name that is never answered costs no value either', async () => {
  const shown = await showItems({ a: '1' });
  const loseAnswers = () => {
    vi.runAllTimers();
    // A reply can lead to the next request, so this goes on until none is open. The empty lists
    // say that neither a nor b is stored.
    while (shown.backend.commands.some(({ method }) => method === 'DOMStorage.getDOMStorageItems'))
      shown.backend.answer('DOMStorage.getDOMStorageItems', { entries: [] });
  };
  // Faked before the edit, so that the waits it begins end with runAllTimers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  shown.edit(0, 0);
  await userEvent.keyboard('b{Enter}');
  shown.backend.answer('DOMStorage.removeDOMStorageItem');
  loseAnswers();
  expect(shown.writes()).toEqual(['b=1', 'a=1']);
  // Now the write that puts a back has run out of time too, which leaves the error message to hold
  // the value.
  loseAnswers();
  vi.useRealTimers();
  expect(shown.errorMessages).toEqual(['"a" could not be put back. Its value was: 1']);
});

test('an item that is renamed while the phone sleeps has one name afterwards', async () => {
  const shown = await showItems({ a: '1' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  shown.edit(0, 0);
  await userEvent.keyboard('b{Enter}');
  vi.runAllTimers();
  vi.useRealTimers();
  // Running out of time alone puts nothing back: the removal and the new name are both still open,
  // and an added a=1 would give the item two names.
  expect(shown.writes()).toEqual(['-a', 'b=1']);
  shown.backend.answer('DOMStorage.removeDOMStorageItem');
  shown.backend.answer('DOMStorage.setDOMStorageItem');
  shown.backend.answer('DOMStorage.getDOMStorageItems', { entries: [['b', '1']] });
  expect([await shown.gridRows(), shown.writes()]).toEqual([['b|1', '|'], []]);
});

test.each([
  ['renamed again', ['-a', 'b=1', '-b', 'c=1']],
  ['deleted', ['-a', 'b=1', '-b']],
])('an item that is renamed and %s while the phone sleeps does not come back', async (what, writes) => {
  const shown = await showItems({ a: '1' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  shown.edit(0, 0);
  await userEvent.keyboard('b{Enter}');
  if (what === 'deleted') shown.button('Delete').click();
  else {
    shown.edit(0, 0);
    await userEvent.keyboard('c{Enter}');
  }
  vi.runAllTimers();
  vi.useRealTimers();
  expect(shown.writes()).toEqual(writes);
  // This is what the phone has once it has carried out the writes. Neither a nor b is in it, which
  // must not be taken for a loss.
  const entries = writes.includes('c=1') ? [['c', '1']] : [];
  shown.backend.answer('DOMStorage.getDOMStorageItems', { entries });
  expect(shown.writes()).toEqual(writes);
});

test('what the backend says of the time before an edit does not take it back, nor into the next edit', async () => {
  const shown = await showItems({ a: '1', b: '2', c: '3' });
  const type = async (column: number, text: string) => {
    shown.edit(0, column);
    await userEvent.keyboard(`${text}{Enter}`);
  };
  // This request is older than both edits and the deletion, so the list answered below may change
  // none of them.
  shown.button('Refresh').click();
  await type(1, 'first');
  await type(1, 'second');
  shown.cell(2, 0).dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  shown.button('Delete').click();
  const entries = Object.entries({ a: '1', b: '2', c: '3' });
  shown.backend.answerAll('DOMStorage.getDOMStorageItems', { entries });
  // The echo of the first edit comes after the second was typed, and must not replace it.
  shown.report('ItemUpdated', 'a', 'first');
  expect(await shown.gridRows()).toEqual(['a|second', 'b|2', '|']);
  await type(0, 'n');
  expect(shown.writes()).toEqual(['a=first', 'a=second', '-c', '-a', 'n=second']);

  // The page comes last.
  shown.report('ItemRemoved', 'a');
  shown.report('ItemAdded', 'n', 'second');
  // While n=second is open, the grid holds this event back; it shows once the write is answered.
  shown.report('ItemUpdated', 'n', 'of the page');
  expect(await shown.gridRows()).toEqual(['n|second', 'b|2', '|']);
  shown.backend.answerAll('DOMStorage.setDOMStorageItem');
  expect(await shown.gridRows()).toEqual(['n|of the page', 'b|2', '|']);
});

test('an edit is not disturbed by the page, and its row catches up afterwards', async () => {
  const shown = await showItems({ a: '1', b: '2' });
  shown.edit(0, 1);
  await userEvent.keyboard('hal');
  shown.report('ItemUpdated', 'b', 'two');
  shown.report('ItemUpdated', 'a', 'one');
  await userEvent.keyboard('f');
  expect(await shown.gridRows()).toEqual(['a|half', 'b|two', '|']);
  expect(shown.cell(0, 0).closest('.selected')).not.toBeNull();
  // Escape shows 'one', which came during the edit, and not the 1 it began with.
  await userEvent.keyboard('{Escape}');
  expect(await shown.gridRows()).toEqual(['a|one', 'b|two', '|']);

  // Whoever has typed nothing writes nothing back.
  shown.edit(0, 1);
  shown.report('ItemUpdated', 'a', 'newer');
  await userEvent.keyboard('{Enter}');
  expect([(await shown.gridRows())[0], shown.writes()]).toEqual(['a|newer', []]);
});

test.for([
  ['{Escape}', ['|'], []],
  ['{Enter}', ['a|x', '|'], ['a=x']],
] as const)('an item that goes during its edit, which ends with %s', async ([key, rows, writes]) => {
  const shown = await showItems({ a: '1', b: '2' });
  shown.edit(0, 1);
  // The row being edited outlives the clear until its edit ends: Escape lets it go, Enter writes
  // it anew. b goes in both cases.
  shown.report('ItemsCleared');
  await userEvent.keyboard(`x${key}`);
  expect([await shown.gridRows(), shown.writes()]).toEqual([rows, writes]);
});

test('Shift+Enter breaks the line of a value', async () => {
  const shown = await showItems({ a: 'one\ntwo' });
  shown.edit(0, 1);
  // Shift+Enter adds a line break and a plain Enter ends the edit; the break after the 2 stays in
  // the value.
  await userEvent.keyboard('1{Shift>}{Enter}{/Shift}2{Shift>}{Enter}{/Shift}{Enter}');
  expect(shown.writes()).toEqual(['a=1\n2\n']);
});

test('what was refused or interrupted is there when its cell is opened again, unless the page has written since', async () => {
  const shown = await showItems({ a: '1', b: '2' });
  const answer = (items: object) =>
    shown.answerNewest('DOMStorage.getDOMStorageItems', { entries: Object.entries(items) });
  const opened = (row: number, column: number) => {
    shown.edit(row, column);
    return document.activeElement!.textContent;
  };
  const type = async (row: number, column: number, text: string) => {
    shown.edit(row, column);
    await userEvent.keyboard(text);
  };
  await type(0, 1, 'refused{Enter}');
  shown.backend.answer('DOMStorage.setDOMStorageItem', 'Full');
  await type(1, 0, 'new name{Enter}');
  // Both halves of the rename, removing b and writing 'new name', are refused; the typed name is
  // kept for the next edit of that cell.
  shown.backend.answer('DOMStorage.removeDOMStorageItem', 'Full');
  shown.backend.answer('DOMStorage.setDOMStorageItem', 'Full');
  answer({ a: '1', b: '2' });
  await shown.gridRows();
  expect(opened(1, 0)).toBe('new name');
  await userEvent.keyboard('{Escape}');
  expect(opened(0, 1)).toBe('refused');
  // The arrow key drops the selection of the whole text, so typing adds to 'refused' instead of
  // replacing it.
  await userEvent.keyboard('{ArrowRight} once');

  const loadPage = async (items: object) => {
    shown.backend.report('Page.frameNavigated', { frame: framePayload('main') });
    await expect.poll(() => document.activeElement).toBe(document.body);
    shown.choose('Local Storage', origin);
    answer(items);
    await shown.gridRows();
  };
  await loadPage({ a: '1' });
  // The stored value is still 1, over which the text was typed, so the text is offered again.
  expect(opened(0, 1)).toBe('refused once');
  await userEvent.keyboard('{ArrowRight} more');
  await loadPage({ a: 'of the page' });
  // The page has written another value, so the typed text is held back. It is not lost: with 1
  // stored again, it returns below.
  expect(opened(0, 1)).toBe('of the page');
  await loadPage({ a: '1' });
  expect(opened(0, 1)).toBe('refused once more');

  // Given up by the user, or arrived.
  await userEvent.keyboard('{Escape}');
  expect(opened(0, 1)).toBe('1');
  await userEvent.keyboard('2{Enter}');
  shown.backend.answer('DOMStorage.setDOMStorageItem');
  // The 2 has arrived, so nothing typed is kept, and the page's later 1 is what the cell opens
  // with.
  shown.report('ItemUpdated', 'a', '1');
  expect(opened(0, 1)).toBe('1');
});

test('Tab leads from a key to its value, also when the page has removed the item or written it anew', async () => {
  const shown = await showItems({ a: '1', b: '2' });
  shown.edit(0, 0);
  // The edited row stays after the removal, so Tab still has a value cell to go to, and typing
  // there writes the item anew.
  shown.report('ItemRemoved', 'a');
  await userEvent.keyboard('{Tab}mine{Enter}');
  expect(shown.writes()).toEqual(['a=mine']);

  shown.edit(1, 0);
  shown.report('ItemRemoved', 'b');
  shown.report('ItemAdded', 'b', 'new');
  // These are a, b and the empty row: the new b takes the row under edit instead of adding a
  // second.
  expect(await shown.gridRows()).toHaveLength(3);
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement!.textContent).toBe('new');
  await userEvent.keyboard('{Escape}');
  expect(await shown.gridRows()).toEqual(['a|mine', 'b|new', '|']);
});

test('a long value is cut in its cell, and edited and copied whole', async () => {
  const value = `${'x'.repeat(1500)}\r\n  second\nlast`;
  const shown = await showItems({ a: value });
  const cut = [`a|${'x'.repeat(1000)}…`, '|'];
  expect(await shown.gridRows()).toEqual(cut);
  shown.edit(0, 1);
  await userEvent.keyboard('{ArrowRight}!{Enter}');
  // The written value still has its carriage return and the spaces that begin its second line,
  // although the cell showed neither.
  expect([await shown.gridRows(), shown.writes()]).toEqual([cut, [`a=${value}!`]]);
  expect(wholeTextOf(shown.cell(0, 1))).toBe(`${value}!`);
});

test('a text of several lines is in view whole when its edit begins', async () => {
  const keys = Array.from({ length: 100 }, (_, index) => `k${index}`);
  const shown = await showItems(Object.fromEntries(keys.map(key => [key, 'line\n'.repeat(8)])));
  const view = shown.panel.element.querySelector('.data-container')!;
  const bottom = (element: Element) => element.getBoundingClientRect().bottom;
  // Finds the first row whose successor ends below the view, thus the last that is whole in it.
  // Without scrolling, an edit there that grows to several lines would end below the view.
  const lastInView = keys.findIndex((_, row) => bottom(shown.cell(row + 1, 1)) > bottom(view));
  shown.edit(lastInView, 1);
  expect(bottom(view.querySelector('.editing')!)).toBeLessThanOrEqual(bottom(view));
});

test('a value that is never answered gives way to what the page has', async () => {
  const shown = await showItems({ a: '1' });
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  shown.edit(0, 1);
  await userEvent.keyboard('2{Enter}');
  await expect.poll(shown.writes).toEqual(['a=2']);
  // The write's time runs out unanswered, upon which the grid asks for the list and takes its 1
  // instead of the typed 2.
  vi.runAllTimers();
  vi.useRealTimers();
  shown.backend.answer('DOMStorage.getDOMStorageItems', { entries: [['a', '1']] });
  await expect.poll(() => shown.gridRows()).toEqual(['a|1', '|']);
});

test('a refusal is told of also when the phone was asleep before', async () => {
  const shown = await showItems({ a: '1' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  shown.edit(0, 1);
  await userEvent.keyboard('2{Enter}');
  // The wait for the answer ends here; the refusal that comes later still has to be told.
  vi.runAllTimers();
  vi.useRealTimers();
  shown.backend.answer('DOMStorage.setDOMStorageItem', 'Quota exceeded');
  expect(shown.errorMessages).toEqual(['Quota exceeded']);
});

test('a refused value is reported, and of two loads only the newer counts', async () => {
  const shown = await showItems({ a: '1' });
  shown.edit(0, 1);
  await userEvent.keyboard('2{Enter}');
  shown.backend.answer('DOMStorage.setDOMStorageItem', 'Quota exceeded');
  expect(shown.errorMessages).toEqual(['Quota exceeded']);
  // The refusal has already asked for a list, so two are open now. The newer is answered first,
  // and the older reply must then change nothing.
  shown.button('Refresh').click();
  shown.answerNewest('DOMStorage.getDOMStorageItems', { entries: [['a', 'new']] });
  shown.backend.answer('DOMStorage.getDOMStorageItems', { entries: [['a', 'old']] });
  expect(await shown.gridRows()).toEqual(['a|new', '|']);
});
