/*
 * Puts a new `FileManager` over the plain page's host for each test and replaces the browser's
 * last step: the mocked click on a download link leaves an entry in `saved`. Some tests replace
 * operations of the host as well. Its answers arrive in tasks of their own, hence
 * `hostHasAnswered`; a download follows an asynchronous check, hence the polling. The host
 * outlives a single test, so whatever is opened there must be closed, or its URL stays taken.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ScrutorFrontendAPI } from '../frontend-api.ts';
import { ScrutorFrontendHost } from '../frontend-host.ts';
import { postTask } from '../post-task.ts';
import { FileManager } from './file-manager.ts';
import { FileOutputStream, type OutputStream, writePieces } from './output-stream.ts';

/** What the browser was asked to save. */
let saved: { name: string; content: Promise<string> }[];

/** The host answers in order: what it owes by now has come afterwards. */
const hostHasAnswered = () => new Promise<void>(resolve => postTask(resolve));

beforeEach(() => {
  saved = [];
  Velsor.fileManager = new FileManager();
  // Stands in for the browser's table of blob addresses: the first blob becomes `blob:0`, and the
  // click looks its content up by the link's address.
  const blobs = new Map<string, Blob>();
  vi.spyOn(URL, 'createObjectURL').mockImplementation(blob => {
    blobs.set(`blob:${blobs.size}`, blob as Blob);
    return `blob:${blobs.size - 1}`;
  });
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push({ name: this.download, content: blobs.get(this.href)!.text() });
  });
});

// The marks of saved URLs lie in the settings, not in the file manager, so a new manager alone
// would still see those of the test before.
afterEach(() => {
  vi.restoreAllMocks();
  settings.savedURLs.set({});
});

test('a whole save is one download, and is remembered', async () => {
  const answers: (boolean | string)[] = [];
  Velsor.fileManager.addEventListener('SavedURL', event => answers.push(event.data));
  const url = 'http://h/a/app.js?v=1/2';
  const save = () => {
    Velsor.fileManager.save(url, 'text ä', false, accepted => answers.push(accepted));
    // Holds both times: the first answer is still a task to come, and the second save begins by
    // removing the mark that the first one left.
    expect(Velsor.fileManager.isURLSaved(url)).toBe(false);
    Velsor.fileManager.close(url);
  };
  save();
  await hostHasAnswered();
  // The event comes before the callback, as `savedURL` dispatches first and answers then.
  expect(answers).toEqual([url, true]);
  expect(Velsor.fileManager.isURLSaved(url)).toBe(true);
  save();
  await expect.poll(() => saved.map(file => file.name)).toEqual(['app.js', 'app.js']);
  expect(await saved[0].content).toBe('text ä');
  await hostHasAnswered();
  expect(answers).toHaveLength(4);
});

test('a page that has no name of its own is saved under one that programs open', async () => {
  // Neither path ends in a name, so the host's name and the default extension are used; the dot in
  // the query must not count as one.
  for (const url of ['https://shop.test/?q=a.b', 'https://shop.test/bags/']) {
    Velsor.fileManager.save(url, '', false);
    Velsor.fileManager.close(url);
  }
  await expect.poll(() => saved.map(file => file.name)).toEqual(['shop.test.html', 'shop.test.html']);
});

test('a refused save calls the last callback and leaves no mark', () => {
  const answers: string[] = [];
  vi.spyOn(ScrutorFrontendHost, 'save').mockReturnValue();
  Velsor.fileManager.save('a', '', true, accepted => answers.push(`first ${accepted}`));
  Velsor.fileManager.save('a', '', true, accepted => answers.push(`second ${accepted}`));
  // The second save has replaced the first one's callback. This answer takes it out of the map, so
  // the next one finds nothing to call.
  Velsor.fileManager.canceledSaveURL('a');
  Velsor.fileManager.canceledSaveURL('a');
  expect(answers).toEqual(['second false']);
  expect(Velsor.fileManager.isURLSaved('a')).toBe(false);
});

test('a host may answer before its operation has returned', async () => {
  let written = '';
  vi.spyOn(ScrutorFrontendHost, 'save').mockImplementation(url =>
    url ? ScrutorFrontendAPI.savedURL(url) : ScrutorFrontendAPI.canceledSaveURL(url),
  );
  vi.spyOn(ScrutorFrontendHost, 'append').mockImplementation((url, text) => {
    written += text;
    ScrutorFrontendAPI.appendedToURL(url);
  });
  const refused = new Promise(answer => Velsor.fileManager.save('', 'text', true, answer));
  expect(await refused).toBe(false);

  // Were the acknowledgements heard at once, each would write the next piece from inside the
  // previous write, and this many nested calls could exhaust the stack.
  const pieces = Array.from({ length: 20_000 }, () => 'x');
  const stream = new FileOutputStream();
  await new Promise(accepted => stream.open('capture.har', accepted));
  const closed = new Promise<void>(resolve => {
    vi.spyOn(ScrutorFrontendHost, 'close').mockImplementation(() => resolve());
  });
  writePieces(stream, pieces.values());
  await closed;
  expect(written).toBe(pieces.join(''));
});

test('one file at a time under one address', async () => {
  const answered = vi.fn();
  const refused = vi.fn();
  Velsor.fileManager.save('a', 'one', true, answered);
  // The host throws before the new callback is stored, so the first save's callback stays in place
  // and still gets its answer.
  expect(() => Velsor.fileManager.save('a', 'two', true, refused)).toThrow(
    'Concurrent file modification denied.',
  );
  await hostHasAnswered();
  expect(answered).toHaveBeenCalledExactlyOnceWith(true);
  expect(refused).not.toHaveBeenCalled();
  expect(() => ScrutorFrontendHost.append('b', 'two')).toThrow('File is not open for write yet.');
  ScrutorFrontendHost.close('a');
  ScrutorFrontendHost.close('a');
  for (const url of ['a', 'http://h/']) {
    ScrutorFrontendHost.save(url, 'three', true);
    ScrutorFrontendHost.close(url);
  }
  // Each download waits for its own check, so their order is not settled; names and contents are
  // sorted before comparing.
  await expect.poll(() => saved.map(file => file.name).sort()).toEqual(['a', 'a', 'h.html']);
  const contents = await Promise.all(saved.map(file => file.content));
  expect(contents.sort()).toEqual(['one', 'three', 'three']);
});

test('a stream ends its file after the last piece, and once', async () => {
  const calls: string[] = [];
  const close = vi.spyOn(Velsor.fileManager, 'close');
  const stream = new FileOutputStream();
  await new Promise(accepted => stream.open('capture.har', accepted));
  const other = new FileOutputStream();
  await new Promise(accepted => other.open('other.har', accepted));

  stream.write('one ', () => calls.push('one'));
  other.write('-');
  stream.write('two ');
  // Closing from the last callback finds that piece's entry still in the queue and leaves the
  // ending to the stream. Otherwise the file would be closed twice.
  stream.write('three', (last: OutputStream) => {
    calls.push('three');
    last.close();
  });
  expect(calls).toEqual([]);
  await hostHasAnswered();
  expect(close).toHaveBeenCalled();
  expect(calls).toEqual(['one', 'three']);
  await expect.poll(() => saved).toHaveLength(1);
  other.close();
  expect(close.mock.calls).toEqual([['capture.har'], ['other.har']]);
  await expect.poll(() => saved.map(file => file.name)).toEqual(['capture.har', 'other.har']);
  expect(await saved[0].content).toBe('one two three');
  expect(Velsor.fileManager.hasEventListeners('AppendedToURL')).toBe(false);
});

test('a long piece arrives whole, with no character cut in two', async () => {
  // The single letter shifts the pairs, so the first cut, after 200,000 characters, would split
  // one and is moved to 200,001. The text fills more than 50 blobs, so joining them is covered
  // too.
  const text = `a${'😀'.repeat(5_500_000)}`;
  const stream = new FileOutputStream();
  await new Promise(accepted => stream.open('long.txt', accepted));
  await new Promise(written => stream.write(text, written));
  await new Promise(written => stream.write('end', written));
  stream.close();
  await expect.poll(() => saved).toHaveLength(1);
  // Compared by hand, so that a failure prints a boolean and not millions of characters.
  expect((await saved[0].content) === `${text}end`).toBe(true);
});

test('a file for which the browser has no room is named, and none is saved', async () => {
  Velsor.showErrorMessage = vi.fn();
  // What becomes of the parts of a blob that has found no room.
  vi.spyOn(Blob.prototype, 'arrayBuffer').mockRejectedValue(new DOMException('', 'NotReadableError'));
  Velsor.fileManager.save('capture.har', 'text', true);
  Velsor.fileManager.close('capture.har');
  await expect.poll(() => vi.mocked(Velsor.showErrorMessage).mock.calls).toHaveLength(1);
  expect(Velsor.showErrorMessage).toHaveBeenCalledWith(expect.stringContaining('capture.har was not saved'));
  // The message is shown in place of the click, so nothing reaches `saved`.
  expect(saved).toEqual([]);
});
