/*
 * Tests the plain and the editable settings list in a browser, with real clicks and typing. The
 * first test logs the events as text, so that their order can be compared too. The others start
 * from createMappings, which builds an editable list and records what it commits. There, a click
 * opens an item, and moving the focus out of it ends the edit with either a commit or a return to
 * the old texts.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { EditableSettingsList, type SettingsListData } from './editable-settings-list.ts';
import { SettingsList, type SettingsListItemId } from './settings-list.ts';

afterEach(() => document.body.replaceChildren());

test('a list selects and removes', async () => {
  const list = new SettingsList(['path'], (element, _columnId, itemId) => element.append(itemId!));
  document.body.append(list.element);
  const events: string[] = [];
  for (const type of Object.values(SettingsList.Events))
    list.addEventListener(type, ({ data }) => events.push(`${type} ${data}`));
  // Empties the log as it returns it, so each check sees only what happened since the one before.
  const takeEvents = () => events.splice(0);
  const remove = (id: string) => {
    const button = list.itemForId(id)!.querySelector('button')!;
    return userEvent.click(button);
  };

  for (const id of ['a', 'c', 'd']) list.addItem(id);
  list.addItem('b', 'c');
  expect([list.itemIds(), list.element.textContent]).toEqual([['a', 'b', 'c', 'd'], 'abcd']);

  // The button consumes its click, so the row underneath is not selected on the way out.
  await remove('b');
  expect([takeEvents(), list.selectedItem()]).toEqual([['Removed b'], undefined]);
  await userEvent.click(list.itemForId('c')!);
  // The selected item goes, so the selection moves to "a", the first one left. That happens inside
  // removeItem, which is why "Selected a" comes before "Removed c".
  await remove('c');
  expect(takeEvents()).toEqual(['Selected c', 'Selected a', 'Removed c']);
  expect([list.selectedId(), list.selectedItem()]).toEqual(['a', list.itemForId('a')]);
  // An unknown id is ignored without an event.
  list.removeItem('gone');
  // A double click arrives as two clicks and then the double click itself, and selecting "d" again
  // is announced again.
  await userEvent.dblClick(list.itemForId('d')!);
  expect(takeEvents()).toEqual(['Selected d', 'Selected d', 'DoubleClicked d']);
});

/** Two mappings, of which "a" leads to "/a". A text with a blank is not valid. */
function createMappings() {
  const edits: [SettingsListItemId, SettingsListData][] = [];
  // The callbacks in turn give a cell's text, return the ids of the columns that are wrong, and
  // take a commit.
  const list = new EditableSettingsList(
    ['url', 'path'],
    (itemId, columnId) => (columnId === 'url' ? itemId : `/${itemId}`),
    (_itemId, data) => Object.keys(data).filter(columnId => data[columnId].includes(' ')),
    (itemId, data) => edits.push([itemId, data]),
  );
  // The null puts each item before the row for new entries, which is there from the start and has
  // to stay last.
  for (const id of ['a', 'b']) list.addItem(id, null);
  const outside = document.createElement('input');
  document.body.append(list.element, outside);
  const column = (id: SettingsListItemId, name: string) =>
    list.itemForId(id)!.querySelector<HTMLElement>(`.settings-list-column-${name}`)!;
  const field = (id: SettingsListItemId, name: string) => column(id, name).querySelector('input')!;
  return { list, edits, column, field, leave: () => userEvent.click(outside) };
}

test('an item is edited where it stands', async () => {
  const { list, edits, column, field, leave } = createMappings();
  expect(list.itemIds()).toEqual(['a', 'b', null]);

  // Whichever column is clicked, the focus goes to the first field.
  await userEvent.click(column('a', 'path').querySelector('span')!);
  expect(document.activeElement).toBe(field('a', 'url'));
  await leave();
  // A click on the column itself, not on its text, opens the item as well. Neither click selects
  // it.
  await userEvent.click(column('a', 'path'), { position: { x: 100, y: 3 } });
  expect(list.selectedId()).toBeUndefined();

  await userEvent.fill(field('a', 'path'), 'x y');
  expect(field('a', 'path').className).toContain('editable-item-error');
  // Going to another field of the same item does not end the edit, so the wrong text stays.
  await userEvent.click(field('a', 'url'));
  expect(field('a', 'path').value).toBe('x y');
  // Leaving with a wrong text drops it: the field shows "/a" again, unmarked, and nothing is
  // committed.
  await leave();
  expect([field('a', 'path').value, field('a', 'path').className, edits]).toEqual([
    '/a',
    'list-column-editor',
    [],
  ]);

  await userEvent.click(column('b', 'url'));
  await userEvent.fill(field('b', 'url'), 'c');
  await leave();
  // The commit names the item by its old id and carries all columns, including the path that was
  // not touched.
  expect(edits).toEqual([['b', { url: 'c', path: '/b' }]]);
});

test('the last row takes new entries, and keeps what is wrong until it is right', async () => {
  const { edits, field, leave } = createMappings();
  await userEvent.fill(field(null, 'url'), 'x y');
  // Unlike an existing item, this row keeps a wrong text for correction.
  await leave();
  expect([field(null, 'url').value, edits]).toEqual(['x y', []]);
  await userEvent.fill(field(null, 'url'), 'x');
  await userEvent.fill(field(null, 'path'), '/x');
  await leave();
  expect([field(null, 'url').value, field(null, 'path').value, edits]).toEqual([
    '',
    '',
    [[null, { url: 'x', path: '/x' }]],
  ]);
});

test('an item that is removed while it is edited commits nothing', async () => {
  const { list, edits, column, field } = createMappings();
  await userEvent.click(column('a', 'url'));
  await userEvent.fill(field('a', 'url'), 'c');
  // The field still has the focus and an uncommitted text here. Losing that focus through the
  // removal must not count as leaving the item.
  list.removeItem('a');
  expect([list.itemIds(), edits]).toEqual([['b', null], []]);
});
