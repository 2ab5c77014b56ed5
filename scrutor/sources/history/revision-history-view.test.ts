/*
 * Runs the history view in a page against a started debugger, commits revisions before and after
 * the view exists, and reads its rows back as text. One test follows which files are listed, the
 * other the rows, diffs and links of a single file.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startDebugger } from '../../debugger/testing.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { addFile, navigate } from '../../workspace/testing.ts';
import { showInBox } from '../navigator/testing.ts';
import { elementWith, textsOf } from '../panes/testing.ts';
import { RevisionHistoryView } from './revision-history-view.ts';

const link = (text: string) => elementWith(text, '.revision-history-link');
const revisions = () => [...document.querySelectorAll<HTMLElement>('.revision-history-revision')];

test('files are listed by name as long as they have revisions', async () => {
  const backend = startDebugger();
  const [b, a, untouched] = ['b', 'a', 'c'].map(name => addFile(`http://shop.test/${name}.js`, 'original'));
  b.addRevision('before the view');
  showInBox(new RevisionHistoryView(Velsor.workspace), 600);
  a.addRevision('after it');
  untouched.setWorkingCopy('only typed');
  // The later a.js still comes first. Each text ends with that of the file's own revert link.
  expect(textsOf('.revision-history-file')).toEqual(['a.jsrevert', 'b.jsrevert']);
  expect(document.querySelector('a')).toBeNull();

  await userEvent.click(link('revert'));
  expect([a.content(), a.history.length, textsOf('.revision-history-file')]).toEqual([
    'original',
    0,
    ['b.jsrevert'],
  ]);
  const note = document.querySelector<HTMLElement>('.empty-note')!;
  expect(note.checkVisibility()).toBe(false);
  navigate(backend);
  expect([textsOf('.revision-history-file'), note.checkVisibility()]).toEqual([[], true]);
});

test('each revision has one row, which shows its change and, but for the newest, brings it back', async () => {
  startDebugger();
  const file = addFile('http://shop.test/d.js', 'same\nzero');
  showInBox(new RevisionHistoryView(Velsor.workspace), 600);
  // The third commit repeats the text of the second and brings no revision, so three calls leave
  // two rows.
  for (const line of ['one', 'x'.repeat(5000), 'x'.repeat(5000)]) file.addRevision(`same\n${line}`);
  elementWith('d.js').click();
  expect(revisions()).toHaveLength(2);
  for (const row of revisions()) row.click();
  const pad = '\u00a0'.repeat(3);
  // The newest row comes first: it replaced "one", and the older row below it replaced "zero".
  expect(textsOf('.revision-history-line-removed')).toEqual([`${pad}2    one`, `${pad}2    zero`]);
  expect(textsOf('.revision-history-line-added')[0]).toBe(`    ${pad}2${'x'.repeat(999)}…`);
  // Both open rows hold a link, but that of the newest is hidden and does not count.
  expect(textsOf('.revision-history-revision > .revision-history-link')).toHaveLength(1);

  await userEvent.click(link('apply revision content'));
  // Applying an old revision removes none: its text is committed as a third one, and the row that
  // was newest until now shows its link.
  expect([file.content(), revisions().length]).toEqual(['same\none', 3]);
  expect(textsOf('.revision-history-revision > .revision-history-link')).toHaveLength(2);
  link('apply original content').click();
  expect([file.content(), revisions().length]).toEqual(['same\nzero', 4]);
});
