import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Velsor } from '../../foundation/velsor.ts';
import { TestPanel } from '../testing.ts';

function showDatabase() {
  const shown = new TestPanel();
  shown.backend.report('Database.addDatabase', { database: { id: '1', name: 'db' } });
  shown.choose('Web SQL', 'db');
  const prompt = shown.panel.element.querySelector<HTMLElement>('.database-query-prompt')!;
  prompt.focus();
  return Object.assign(shown, {
    prompt,
    listTables: (...tableNames: string[]) =>
      shown.backend.answer('Database.getDatabaseTableNames', { tableNames }),
    /** At once, so that no completion is asked for. */
    enter(query: string): void {
      prompt.textContent = query;
      prompt.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    },
  });
}

test('a database that is opened twice has one row, which lists its tables once; a late list finds none', () => {
  const shown = showDatabase();
  shown.backend.report('Database.addDatabase', { database: { id: '1', name: 'db' } });
  expect(shown.namesBelow('Web SQL')).toEqual(['db']);
  const row = shown.row('Web SQL', 'db');
  shown.choose('Web SQL');
  shown.panel.selectDatabase(Velsor.databaseModel.databaseForId('1'));
  expect(row.selected).toBe(true);

  for (const step of ['expand', 'collapse', 'expand'] as const) row[step]();
  shown.listTables('old');
  shown.listTables('b', 'A', 'a', 'B');
  expect(shown.namesBelow('Web SQL', 'db')).toEqual(['A', 'B', 'a', 'b']);

  row.shouldRefreshChildren = true;
  shown.backend.report('Page.frameNavigated', { frame: { id: 'main' } });
  shown.listTables('late');
  expect(row.children).toEqual([]);
});

test('a click beside the prompt leads into it, also where the caret is there already', () => {
  const { prompt, panel } = showDatabase();
  panel.element.tabIndex = -1;
  getSelection()!.collapse(prompt, 0);
  panel.element.focus();
  prompt.closest<HTMLElement>('.database-query-view')!.click();
  expect(prompt.matches(':focus')).toBe(true);
});

test('a statement that finds nothing says so', async () => {
  const shown = showDatabase();
  await userEvent.keyboard('SELECT * FROM t WHERE 0{Enter}');
  shown.backend.answer('Database.executeSQL', { columnNames: ['id'], values: [] });
  const result = () => shown.panel.element.querySelector('.database-query-result')!.textContent;
  await expect.poll(result).toBe('idNothing found.');
});

test('Shift+Enter breaks the line and runs nothing', async () => {
  const shown = showDatabase();
  await userEvent.keyboard('DELETE FROM t{Shift>}{Enter}{/Shift}WHERE id = 3{Enter}');
  expect(shown.asked('Database.executeSQL')).toEqual([
    { databaseId: '1', query: 'DELETE FROM t\nWHERE id = 3' },
  ]);
});

test('a half-typed statement outlasts a load of the page, and runs in the database that the new page opens', () => {
  const shown = showDatabase();
  shown.enter('first');
  shown.backend.answer('Database.executeSQL', 'No such table');
  shown.prompt.textContent = 'half';
  shown.backend.report('Page.frameNavigated', { frame: { id: 'main', loaderId: '2' } });
  expect(shown.viewText).toBe('');
  shown.backend.report('Database.addDatabase', { database: { id: '2', name: 'db' } });
  shown.backend.report('Database.addDatabase', { database: { id: '3', name: 'other' } });
  shown.choose('Web SQL', 'other');
  expect(shown.viewText).toBe('');
  shown.choose('Web SQL', 'db');
  expect(shown.viewText).toBe('firstNo such tablehalf');
  shown.enter('half');
  expect(shown.asked('Database.executeSQL')).toEqual([{ databaseId: '2', query: 'half' }]);
});

test('of two databases with one name, a load of the page brings back the one that was chosen', () => {
  const shown = new TestPanel();
  const open = () => {
    for (const id of ['shop', 'reviews'])
      shown.backend.report('Database.addDatabase', { database: { id, domain: id, name: 'db' } });
    return shown.row('Web SQL').children;
  };
  open()[1].select(false, true);
  shown.backend.report('Page.frameNavigated', { frame: { id: 'main', loaderId: '2' } });
  const rows = open();
  shown.backend.report('Page.loadEventFired', { timestamp: 1 });
  expect(rows.map(row => row.selected)).toEqual([false, true]);
});

test('of two readings of a table only the newer counts', () => {
  const shown = showDatabase();
  shown.row('Web SQL', 'db').expand();
  shown.listTables('a');
  shown.choose('Web SQL', 'db', 'a');
  shown.button('Refresh').click();
  shown.answerNewest('Database.executeSQL', { columnNames: [], values: [] });
  shown.backend.answer('Database.executeSQL', { columnNames: ['id'], values: [1] });
  expect(shown.viewText).toBe('The “a”\ntable is empty.');
});

test('a table that is read again keeps its order, its place and unchanged rows, until its columns change', async () => {
  const shown = showDatabase();
  shown.row('Web SQL', 'db').expand();
  shown.listTables('a');
  shown.choose('Web SQL', 'db', 'a');
  const answer = (columnNames: string[], length: number) =>
    shown.backend.answer('Database.executeSQL', { columnNames, values: Array.from({ length }, (_, n) => n) });
  const scroller = () => shown.panel.element.querySelector('.data-container')!;
  answer(['id'], 500);
  for (const _ of ['ascending', 'descending']) shown.panel.element.querySelector('th')!.click();
  scroller().scrollTop = 2100;
  await expect.poll(() => shown.gridRows()).toContain('399');
  shown.button('Refresh').click();
  answer(['id'], 501);
  await expect.poll(() => shown.gridRows()).toContain('400');
  expect(scroller().scrollTop).toBe(2100);

  const cell = shown.panel.element.querySelector('.revealed td')!;
  shown.button('Refresh').click();
  answer(['id'], 502);
  await expect.poll(() => shown.gridRows()).toContain('401');
  expect(cell.isConnected).toBe(true);

  shown.button('Refresh').click();
  answer(['id', 'name'], 4);
  expect(await shown.gridRows()).toEqual(['0|1', '2|3']);
});

test('a table is read by its quoted name, and its view closes when a statement drops it', () => {
  const shown = showDatabase();
  shown.row('Web SQL', 'db').expand();
  shown.listTables('a"b');
  shown.enter('  DROP table "a""b"');
  shown.choose('Web SQL', 'db', 'a"b');
  expect(shown.asked('Database.executeSQL')[1].query).toBe('SELECT * FROM "a""b"');
  shown.answerNewest('Database.executeSQL', { columnNames: [], values: [] });
  expect(shown.viewText).toBe('The “a"b”\ntable is empty.');
  shown.button('Refresh').click();
  shown.answerNewest('Database.executeSQL', { sqlError: { message: 'Locked' } });
  const error = 'An error occurred trying to\nread the “a"b” table.';
  expect([shown.viewText, shown.errorMessages]).toEqual(['The “a"b”\ntable is empty.', [error]]);

  shown.backend.answer('Database.executeSQL', {});
  shown.listTables();
  shown.listTables();
  expect([shown.viewText, shown.button('Refresh'), shown.namesBelow('Web SQL', 'db')]).toEqual([
    '',
    null,
    [],
  ]);
});

test.for<[object | string, string]>([
  [{ columnNames: [], values: [] }, ''],
  ['No database', 'qNo database'],
  [{ sqlError: { message: 'Syntax', code: 2 } }, 'qSyntax'],
  [{ sqlError: { message: '', code: 2 } }, 'qDatabase no longer has expected version.'],
  [{ sqlError: { message: '', code: 5 } }, 'qAn unexpected error 5 occurred.'],
])('the console after the reply %j', ([reply, text]) => {
  const shown = showDatabase();
  shown.enter('');
  shown.enter('q');
  expect(shown.asked('Database.executeSQL')).toEqual([{ databaseId: '1', query: 'q' }]);
  shown.backend.answer('Database.executeSQL', reply);
  expect(shown.viewText).toBe(text);
});

test.for([
  [200, 200, 200],
  [201, 20, 60],
])('of a result of %i rows the page holds %i to %i', async ([rows, least, most]) => {
  const shown = showDatabase();
  shown.enter('q');
  shown.backend.answer('Database.executeSQL', { columnNames: ['n'], values: Array(rows).fill(1) });
  const { length } = await shown.gridRows();
  expect(length).toBeGreaterThanOrEqual(least);
  expect(length).toBeLessThanOrEqual(most);
});

test.for([
  ['{Enter}', 'x(in'],
  ['{Tab}{Enter}', 'x(Invoices '],
])('a table is proposed ahead of the keywords; %s runs "%s"', async ([keys, query]) => {
  const shown = showDatabase();
  await userEvent.keyboard('x(in');
  await expect
    .poll(() => {
      while (shown.asked('Database.getDatabaseTableNames').length) shown.listTables('Invoices', 'other');
      return shown.prompt.textContent;
    })
    .toBe('x(Invoices ');
  await userEvent.keyboard(keys);
  expect(shown.asked('Database.executeSQL')[0].query).toBe(query);
});
