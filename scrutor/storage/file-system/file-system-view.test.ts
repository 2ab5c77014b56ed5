/*
 * Drives the file system panel through its rows and buttons while the tests play the backend.
 * `start` builds the panel with helpers that answer pending requests and read the tree's rows.
 * Nothing is answered by itself, so each test must reply in the order in which the code asks: the
 * root, then a listing, then metadata, then content.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { experimentsSettings } from '../../foundation/settings/experiments.ts';
import { openMenu } from '../../ui/menu/testing.ts';
import { origin, TestPanel } from '../testing.ts';

// Undoes the spies on the experiment and on `confirm`, which would otherwise reach into the next
// test.
afterEach(() => vi.restoreAllMocks());

/** A name with a slash at its end is a directory. */
function entryOf(name: string): object {
  // 'd/' gets the name 'd' but keeps 'd/' as its URL, so a file and a directory of the same name
  // differ in both URL and kind.
  return { url: name, name: name.replace('/', ''), isDirectory: name.endsWith('/'), isTextFile: true };
}

const rootReply = { errorCode: 0, root: entryOf('root/') };

function start() {
  vi.spyOn(experimentsSettings.fileSystemInspection, 'isEnabled').mockReturnValue(true);
  const shown = new TestPanel();
  // Answers each pending request of a command, with a reply that may depend on its URL. With none
  // pending it does nothing.
  const answerAll = (command: string, reply: (url: unknown) => object) => {
    for (const { url } of shown.asked(`FileSystem.${command}`))
      shown.backend.answer(`FileSystem.${command}`, reply(url));
  };
  const rows = () => [...shown.panel.element.querySelectorAll('.file-system-view ol.children li')];
  return Object.assign(shown, {
    answerAll,
    open(...names: string[]): void {
      // Only one root is answered, so a single row stands below the category. It must be there
      // before it can be chosen, and choosing it is what asks for the listing.
      shown.backend.answer('FileSystem.requestFileSystemRoot', rootReply);
      shown.choose('FileSystem', `persistent - ${origin}`);
      answerAll('requestDirectoryContent', () => ({ errorCode: 0, entries: names.map(entryOf) }));
    },
    // The root's own row is not among these, so index 0 is its first child, here and in `press`.
    listed: () => rows().map(row => row.textContent + (row.matches('.parent') ? '/' : '')),
    press: (index: number) => rows()[index].dispatchEvent(new MouseEvent('mousedown')),
  });
}

test('a new listing keeps the rows that stay, and tells a file from the directory that it has replaced', () => {
  const shown = start();
  shown.open('b', 'Z', 'x/', 'gone');
  expect(shown.listed()).toEqual(['x/', 'Z', 'b', 'gone']);
  // Selects 'b', the one row that both listings share, to show that its selection survives.
  shown.press(2);
  shown.button('Refresh').click();
  shown.answerAll('requestDirectoryContent', () => ({
    errorCode: 0,
    entries: ['x', 'b', 'y/'].map(entryOf),
  }));
  expect(shown.listed()).toEqual(['y/', 'b', 'x']);
  expect(shown.panel.element.querySelector('.file-system-view li.selected')!.textContent).toBe('b');
});

test('directories stand first in every order of the table', async () => {
  const shown = start();
  shown.open('a', 'bbb', 'cc', 'd/');
  // The sizes are the lengths of the URLs: 1 for 'a', 3 for 'bbb', 2 for 'cc' and 2 for 'd/'. By
  // size alone, descending, 'bbb' would come before 'd'.
  shown.answerAll('requestMetadata', url => ({ errorCode: 0, metadata: { size: String(url).length } }));
  const size = shown.panel.element.querySelector<HTMLElement>('th.size-column')!;
  size.click();
  size.click();
  expect((await shown.gridRows()).map(row => row.split('|')[0])).toEqual(['d', 'bbb', 'cc', 'a']);
});

test('a file is read again only when it has changed, or after a failure, which is reported', () => {
  const shown = start();
  shown.open('a');
  shown.press(0);
  // A refresh lists the root again, and that listing makes the selected file ask for its metadata.
  // Hence the order of the two answers.
  const modifiedAt = (modificationTime: number) => {
    shown.button('Refresh').click();
    shown.answerAll('requestDirectoryContent', () => ({ errorCode: 0, entries: [entryOf('a')] }));
    shown.answerAll('requestMetadata', () => ({ errorCode: 0, metadata: { size: 4, modificationTime } }));
  };
  modifiedAt(1);
  shown.backend.answer('FileSystem.requestFileContent', { errorCode: 0, content: 'text', charset: 'latin1' });
  // The same time causes no reading. The later time 2 causes the only request that is pending
  // below, and it carries the charset that the first answer named.
  modifiedAt(1);
  modifiedAt(2);
  expect(shown.asked('FileSystem.requestFileContent')).toEqual([
    { url: 'a', readAsText: true, start: 0, end: 4, charset: 'latin1' },
  ]);
  shown.backend.answer('FileSystem.requestFileContent', { errorCode: 4 });
  expect(shown.errorMessages).toEqual(['Failed to read file: 4']);
  // The time is still 2, so it is the failure alone that causes this reading.
  modifiedAt(2);
  shown.backend.answer('FileSystem.requestFileContent', { errorCode: 0, content: 'new text' });
  expect(shown.viewText).toContain('new text');
});

test('a file system goes with its root, not before the user and the backend have agreed', () => {
  const shown = start();
  shown.open();
  vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValue(true);
  // In the first round the user declines and no request is there to answer. In the second the
  // backend refuses with 2, and in the third the deletion succeeds. Each round begins by checking
  // that the one before has left the row in place.
  for (const errorCode of [0, 2, 0]) {
    expect(shown.namesBelow('FileSystem')).toHaveLength(1);
    shown.button('Delete').click();
    shown.answerAll('deleteEntry', () => ({ errorCode }));
  }
  expect([shown.namesBelow('FileSystem'), shown.button('Delete')]).toEqual([[], null]);
});

test('roots that were asked for before a refresh are not listed', () => {
  const shown = start();
  const menu = openMenu(shown.row('FileSystem').listItemElement!);
  menu.choose(menu.labels[0]);
  // This answers the requests from before the refresh as well as those after it. If the old ones
  // counted, names would appear twice.
  shown.answerAll('requestFileSystemRoot', () => rootReply);
  expect(shown.namesBelow('FileSystem')).toEqual([`persistent - ${origin}`, `temporary - ${origin}`]);
});
