/*
 * Drives one file through loading, editing, committing, pretty-printing and storing, and compares
 * whole lists of calls and states, so that one event too many fails as well as one too few. Each
 * test gets a fresh workspace without a folder, whose files come from `addFile` or `slowFile`; the
 * tests on a disk start another one over it, with a folder whose `files` map plays the disk.
 * Answers of the project, the formatter and the folder are held back where their order matters,
 * and clocks are moved by hand, so that late, lost and crossing answers can be played out.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import type { ContentCallback } from '../network/content-provider.ts';
import { resourceTypes } from '../network/resource-type.ts';
import { LiveLocation, type LiveLocationDelegate, UILocation } from './locations.ts';
import { StaticContentProvider } from './providers/static-content-provider.ts';
import { addFile, startWorkspace, startWorkspaceWithFolder } from './testing.ts';
import type { UISourceCode } from './ui-source-code.ts';

const url = 'http://shop.test/app.js';

beforeEach(() => {
  startWorkspace();
  // The settings object is shared by all tests here, and one of them marks the address as saved.
  // Emptying it keeps that mark out of the tests that follow.
  settings.savedURLs.set({});
  Velsor.showErrorMessage = vi.fn();
});

// Undoes what `vi.spyOn` has put on shared objects such as `window` and the anchor prototype. Fake
// timers and plain assignments to `Velsor` are not covered, so tests that use them clean up
// through `onTestFinished`.
afterEach(() => vi.restoreAllMocks());

/** A file whose project answers when the test calls what is in `requests`. */
function slowFile() {
  // Holds the questions that the test has not yet answered. A test takes one out with `pop` to
  // answer it, so a list that is empty in the end shows that the project was not asked in vain.
  const requests: ContentCallback[] = [];
  const provider = new StaticContentProvider(resourceTypes.Script, '');
  provider.requestContent = callback => requests.push(callback);
  return { file: Velsor.networkWorkspaceProvider.addFileForURL(url, provider, true), requests };
}

/**
 * Resolves whatever the answer is, also null. Needed before a test looks at `content()`, which
 * does not load anything by itself.
 */
function loaded(file: UISourceCode): Promise<UISourceCode> {
  return new Promise(resolve => file.requestContent(() => resolve(file)));
}

/**
 * The working copy has to come first, since a commit of a clean file answers null and writes
 * nothing. The promise is never rejected by a failed write: it resolves with the error text, so a
 * test must look at the value. The commit itself has been made when this returns, before anybody
 * awaits it.
 */
function save(file: UISourceCode, text: string): Promise<string | null> {
  file.setWorkingCopy(text);
  return new Promise(resolve => file.commitWorkingCopy(resolve));
}

/**
 * A revision gives null as its content where the text was empty, so an empty commit shows up as
 * null in these lists.
 */
const textsOf = (file: UISourceCode) => file.history.map(revision => revision.content);

// The extension is looked up first, without its query, and the type of the resource decides only
// when that finds nothing. `page.scss?v=1` is looked up as scss. In `page.php?v=1.2` the last dot
// stands in the query, so php is not what is looked up, and the name falls back to the document's
// text/html, as does `css`, which has no dot.
test.each([
  ['Index.PHP', 'text/x-php'],
  ['page.scss?v=1', 'text/x-scss'],
  ['page.php?v=1.2', 'text/html'],
  ['css', 'text/html'],
])('colours %s as %s', (name, type) => {
  expect(addFile(`http://shop.test/${name}`).highlighterType()).toBe(type);
});

describe('content', () => {
  test('is asked for once, and again only after a refusal', () => {
    const { file, requests } = slowFile();
    const heard: unknown[] = [];
    const ask = () => file.requestContent(content => heard.push(content));
    // In each round two callers share one request. The refusal reaches both and is not kept, so
    // the second round asks the project again; its text is kept, and the fifth caller gets it
    // without a request. That makes two nulls and three texts. Were nothing asked in a round,
    // `pop` would give undefined and the call would throw.
    for (const answer of [null, 'text']) {
      ask();
      ask();
      requests.pop()!(answer);
    }
    ask();
    expect([requests, heard]).toEqual([[], [null, null, 'text', 'text', 'text']]);
  });

  test('whose answer is lost is asked for once more after a while', () => {
    const { file, requests } = slowFile();
    const heard = vi.fn();
    file.requestContent(heard);
    // Taken from the real clock before that is replaced, because the first request has been timed
    // by it. A minute later the unanswered request counts as lost, and the second caller causes
    // another one.
    const now = performance.now();
    const clock = vi.spyOn(performance, 'now').mockReturnValue(now + 60_000);
    onTestFinished(() => clock.mockRestore());
    file.requestContent(heard);
    // Fails if there was no second request. Its one answer has to serve both callers, also the one
    // who came with the lost request.
    requests[1]('text');
    expect(heard.mock.calls).toEqual([['text'], ['text']]);
  });

  test('that comes late does not undo a commit', () => {
    const { file, requests } = slowFile();
    const waiting = vi.fn();
    file.requestContent(waiting);
    file.addRevision('edited');
    // The commit has given the file a text while the request was still open. The late answer must
    // neither replace that text nor reach the waiting caller, who hears `edited` exactly once.
    requests[0]('old');
    expect([file.content(), waiting.mock.calls]).toEqual(['edited', [['edited']]]);
  });

  test('is reverted to what the project gave first, whatever it gives by now', async () => {
    const { file, requests } = slowFile();
    file.requestContent(() => {});
    requests.pop()!('as loaded');
    await save(file, 'edited');
    const done = vi.fn();
    file.revertAndClearHistory(done);
    // The optional call lets the test pass whether or not the project is asked again. If it is, it
    // answers with the edited text, as a page would that has taken the edit, and the file must
    // still go back to the first text.
    requests.pop()?.('edited');
    expect([file.content(), file.history, done.mock.calls]).toEqual(['as loaded', [], [[file]]]);
    expect(file.hasUnsavedCommittedChanges()).toBe(false);
  });
});

describe('commits', () => {
  test("read the editor's text once, add a revision for each new text, and are announced in order", async () => {
    const file = await loaded(addFile(url, 'zero'));
    const heard: unknown[] = [];
    file.addEventListener('WorkingCopyCommitted', () => heard.push('committed'));
    Velsor.workspace.addEventListener('UISourceCodeContentCommitted', ({ data }) => heard.push(data.content));
    // The file is clean, so this answers null at once and announces nothing: it accounts for the
    // first null in `heard`.
    file.commitWorkingCopy(error => heard.push(error));
    const getter = vi.fn(() => '');
    file.setWorkingCopyGetter(getter);
    // Reading the working copy puts the getter's text in its place, so the commit below finds a
    // string and the getter stays at one call. The text is empty on purpose: a file is dirty when
    // it has a working copy, whatever that says.
    expect([Velsor.workspace.unsavedSourceCodes(), file.workingCopy()]).toEqual([[file], '']);
    file.commitWorkingCopy(error => heard.push(error));
    expect([heard, getter.mock.calls.length, file.isDirty()]).toEqual([
      [null, 'committed', '', null],
      1,
      false,
    ]);

    // The history begins with the empty commit from above. The second `one` equals the latest
    // revision and adds none, which leaves the empty text, `one` and `two`.
    for (const text of ['one', 'one', 'two']) await save(file, text);
    // Going back is a commit too, and follows the same rule. The first call adds `one` after
    // `two`, the second finds `one` already last and adds nothing, and index 0 adds the empty
    // text: five revisions in all.
    for (const index of [1, 1, 0]) file.history[index].revertToThis();
    expect([textsOf(file), file.content()]).toEqual([[null, 'one', 'two', 'one', null], '']);
  });

  test('count as unsaved until the file manager has taken the file, which then gets every later one', async () => {
    vi.spyOn(Velsor.fileManager, 'canWriteOver').mockReturnValue(true);
    const written = vi.spyOn(ScrutorFrontendHost, 'save').mockImplementation(() => {});
    const file = addFile(url);
    await save(file, 'one');
    file.setWorkingCopy('two');
    // The text is handed over before the commit is made, and the commit of the same text does not
    // cancel that. Until the manager answers, the file is clean but its commits still count as
    // unsaved.
    file.saveToFileSystem(true);
    expect([file.isDirty(), file.hasUnsavedCommittedChanges()]).toEqual([false, true]);
    Velsor.fileManager.savedURL(url);
    // `three` goes along because the address now counts as saved. It no longer does while `three`
    // is being written, so the next text is sent for another reason: it differs from the one under
    // way.
    for (const text of ['three', 'while three is written']) await save(file, text);
    expect(file.hasUnsavedCommittedChanges()).toBe(false);
    expect(written.mock.calls).toEqual([
      [url, 'two', true],
      [url, 'three', false],
      [url, 'while three is written', false],
    ]);
    // After a refusal the file is no longer taken to be saved with the manager, so the commits
    // made so far count as unsaved again.
    Velsor.fileManager.canceledSaveURL(url);
    expect(file.hasUnsavedCommittedChanges()).toBe(true);
  });

  test('are downloaded by a plain browser only when the user saves the file, and count as unsaved from then on', async () => {
    const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
    // Even an address that is marked as saved must not start a download at each commit, since a
    // plain browser cannot write over the earlier file.
    settings.savedURLs.set({ [url]: true });
    const file = addFile(url);
    await save(file, 'one');
    expect([click.mock.calls.length, file.hasUnsavedCommittedChanges()]).toEqual([0, true]);
    file.setWorkingCopy('two');
    file.saveToFileSystem(true);
    await expect.poll(() => file.hasUnsavedCommittedChanges()).toBe(false);
    await save(file, 'three');
    expect(file.hasUnsavedCommittedChanges()).toBe(true);
    // The file is on its way to the disk when the next text comes.
    file.saveToFileSystem(false);
    // Makes `three` outdated while it is being saved. Its acceptance arrives later and must not
    // mark the file as saved, because `four` has not gone anywhere.
    await save(file, 'four');
    // Gives the answer for `three` time to arrive. Without the wait the last check would hold even
    // if a late acceptance were wrongly believed.
    await new Promise(answered => Velsor.fileManager.save('another', '', false, answered));
    await expect.poll(() => click.mock.calls).toHaveLength(2);
    expect(file.hasUnsavedCommittedChanges()).toBe(true);
  });

  test('are saved under a name that fits the type of an address without one', async () => {
    const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
    const root = 'http://api.test/';
    const resourceForURL = (url: string) => (url === root ? { mimeType: 'application/json' } : undefined);
    Object.assign(Velsor, { resourceTreeModel: { resourceForURL } });
    onTestFinished(() => {
      Object.assign(Velsor, { resourceTreeModel: undefined });
    });
    const file = addFile(root);
    file.setWorkingCopy('{}');
    file.saveToFileSystem(false);
    // The contexts of the mock are the anchors that were clicked, so the name can be read from
    // their `download` property. The address has no file name, so the host supplies the name and
    // the MIME type the extension.
    await expect.poll(() => click.mock.contexts).toMatchObject([{ download: 'api.test.json' }]);
  });

  test('without content no file is saved, and the user is told', () => {
    const written = vi.spyOn(ScrutorFrontendHost, 'save');
    const { file, requests } = slowFile();
    file.saveToFileSystem(false);
    requests[0](null);
    expect(written).not.toHaveBeenCalled();
    expect(Velsor.showErrorMessage).toHaveBeenCalledWith(
      `Could not save ${url}: its content is not available.`,
    );
  });
});

describe('formatting', () => {
  /** Each lets the formatter answer: it puts a line before the text. */
  let answers: (() => void)[];
  // Answers the oldest question first, and throws when there is none, so each call also proves
  // that the formatter was asked.
  const answer = () => answers.shift()!();

  // Runs after the outer `beforeEach`, as it must: `startWorkspace` sets the real formatter, which
  // this replaces.
  beforeEach(() => {
    answers = [];
    Velsor.createFormatter = () => ({
      formatContent: (_type, content, callback) =>
        answers.push(() =>
          callback(`\n${content}`, {
            originalToFormatted: (line, column = 0) => [line + 1, column],
            formattedToOriginal: (line, column = 0) => [line - 1, column],
          }),
        ),
    });
  });

  class FixedLocation extends LiveLocation<UILocation> {
    uiLocation(): UILocation {
      const { uiSourceCode, lineNumber } = this.rawLocation();
      // `overrideLocation` moves its argument in place, so each update needs a new location. With
      // the raw one, every update while formatted would push it down by another line.
      return uiSourceCode.overrideLocation(new UILocation(uiSourceCode, lineNumber, 0));
    }
  }

  function follow(file: UISourceCode, delegate: LiveLocationDelegate): LiveLocation {
    const location = new FixedLocation(new UILocation(file, 4, 0), delegate);
    location.update();
    return location;
  }

  test('waits for the content, and moves positions both ways', async () => {
    const file = addFile(url, 'plain');
    file.setSourceMapping({
      rawLocationToUILocation: () => null,
      uiLocationToRawLocation: (_file, line) => ({ line }),
    });
    const heard: string[] = [];
    let ended: LiveLocation | undefined;
    // Hears each update, and from the first pretty-printing on disposes of `ended` during the
    // round of updates. That one comes later in the same round and must not be called any more.
    // The second location ends itself by returning true, which is why `once` is heard a single
    // time.
    follow(file, location => {
      heard.push(location.linkText());
      ended?.dispose();
    });
    follow(file, location => heard.push(`once ${location.lineNumber}`) > 0);
    ended = follow(file, location => void heard.push(`ended ${location.lineNumber}`));
    file.setFormatted(true);
    expect([file.formatted(), answers]).toEqual([false, []]);
    await loaded(file);
    answer();
    expect([file.content(), file.uiLocationToRawLocation(5, 0)]).toEqual(['\nplain', { line: 4 }]);
    file.setFormatted(false);
    expect(heard).toEqual(['app.js:5', 'once 4', 'ended 4', 'app.js:6', 'app.js:5']);
  });

  test('starts from the last commit and returns to it, also to one made meanwhile', async () => {
    const file = await loaded(addFile(url, 'plain'));
    await save(file, 'edited');
    file.setFormatted(true);
    answer();
    expect(file.content()).toBe('\nedited');
    // A commit under a pretty-printed file gives a new plain text, which is sent to the formatter
    // again. Switching off must then lead to `again`, not to the text from which the formatting
    // began.
    file.addRevision('again');
    answer();
    expect([file.formatted(), file.content()]).toEqual([true, '\nagain']);
    file.setFormatted(false);
    expect(file.content()).toBe('again');
  });

  test.each([
    ['the toggle went off', (file: UISourceCode) => file.setFormatted(false), 'plain'],
    ['the user typed', (file: UISourceCode) => file.setWorkingCopy('typed'), 'typed'],
  ])('an answer is dropped when %s meanwhile', async (_what, interfere, text) => {
    const file = await loaded(addFile(url, 'plain'));
    file.setFormatted(true);
    interfere(file);
    const changed = vi.fn();
    // Registered only after the interference, so that what is counted can come from the late
    // answer alone.
    file.addEventListener('FormattedChanged', changed);
    answer();
    expect([file.formatted(), file.workingCopy(), changed.mock.calls]).toEqual([false, text, []]);
  });

  test('is refused while the file is dirty', async () => {
    const file = await loaded(addFile(url, 'plain'));
    file.setWorkingCopy('');
    file.setFormatted(true);
    expect([file.formatted(), answers]).toEqual([false, []]);
  });
});

describe('on a disk', () => {
  async function fileOnDisk() {
    const { folder, project } = await startWorkspaceWithFolder({ 'a.js': 'a=1' });
    const file = await loaded(project.uiSourceCode('a.js')!);
    return { folder, file, check: () => new Promise<void>(resolve => file.checkContentUpdated(resolve)) };
  }

  test('a failed write is reported, and leaves the file dirty over the text that the disk still has', async () => {
    const { folder, file, check } = await fileOnDisk();
    const announced = vi.fn();
    Velsor.workspace.addEventListener('UISourceCodeContentCommitted', announced);
    folder.failures.write = 'quota-exceeded';
    // The second save is made while the first is still under way, so the failure must leave the
    // newest text as the working copy, not the one that failed first.
    const errors = await Promise.all([save(file, 'one'), save(file, 'two')]);
    expect(errors[1]).toBe(
      "File system error: QUOTA_EXCEEDED_ERR when setting content for file '/home/u/site//a.js'",
    );
    const question = vi.spyOn(window, 'confirm').mockReturnValue(true);
    await check();
    expect([file.workingCopy(), file.content(), folder.files.get('a.js')]).toEqual(['two', 'a=1', 'a=1']);
    expect([question.mock.calls, announced.mock.calls]).toEqual([[], []]);

    // Here the user types before the failure is known. Putting the failed text back would then
    // destroy the newer one.
    const failing = save(file, 'three');
    file.setWorkingCopy('typed on');
    await failing;
    expect(file.workingCopy()).toBe('typed on');
    folder.failures = {};
    expect([await save(file, 'é'), folder.files.get('a.js'), file.isDirty()]).toEqual([null, 'é', false]);
  });

  test('a text is unsaved until the folder has answered, and shown so when that takes long', async () => {
    const { file } = await fileOnDisk();
    const project = file.project();
    let onDisk = 'a=1';
    let answer!: (error: string | null) => void;
    vi.spyOn(project, 'requestFileContent').mockImplementation((_file, callback) => callback(onDisk));
    // The disk changes only when the test answers without an error. Until then a reading still
    // gives the earlier text, as with a folder that is slow.
    vi.spyOn(project, 'setFileContent').mockImplementation((_file, text, callback) => {
      answer = error => {
        if (!error) onDisk = text;
        callback(error);
      };
    });
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const state = () => [
      file.isDirty(),
      file.presentText(),
      file.plainContent(),
      Velsor.workspace.unsavedSourceCodes().length,
    ];

    const saved = save(file, 'one');
    // Already looks committed, yet is counted as unsaved because the write has not been answered.
    // After 30 seconds the file turns dirty again over `a=1`, and a late success makes it clean
    // after all.
    expect(state()).toEqual([false, 'one', 'one', 1]);
    vi.advanceTimersByTime(30_000);
    expect(state()).toEqual([true, 'one', 'a=1', 1]);
    expect(Velsor.showErrorMessage).toHaveBeenCalledWith(
      'a.js has not been saved yet: its folder does not answer.',
    );
    answer(null);
    expect([await saved, ...state()]).toEqual([null, false, 'one', 'one', 0]);

    // In both rounds the answer comes after the user has typed on, and that text stays. Only the
    // committed text differs: the success moves it to `two`, and the failure of `three` leaves it
    // there.
    for (const [error, stored] of [
      [null, 'two'],
      ['No', 'two'],
    ] as const) {
      save(file, error ? 'three' : 'two');
      vi.advanceTimersByTime(30_000);
      file.setWorkingCopy('typed on');
      answer(error);
      expect(state()).toEqual([true, 'typed on', stored, 1]);
    }
  });

  test('a change from outside is taken up, after a question where it would cost an edit', async () => {
    const { folder, file, check } = await fileOnDisk();
    const question = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true);
    const states: unknown[] = [];
    // Each row is the text on the disk and what the user types before the check. A clean file
    // takes `one` silently. `two` meets an edit, is declined, and is not asked about again while
    // it stays the same. `three` is a new change, so the second question comes and is accepted.
    // When the file is gone, its last text stays as a working copy over an empty content.
    for (const [text, typed] of [['one'], ['two', 'mine'], ['two'], ['three'], [undefined]]) {
      if (text) folder.files.set('a.js', text);
      else folder.files.clear();
      if (typed) file.setWorkingCopy(typed);
      await check();
      states.push([file.content(), file.workingCopy(), question.mock.calls.length]);
    }
    expect(states).toEqual([
      ['one', 'one', 0],
      ['one', 'mine', 1],
      ['one', 'mine', 1],
      ['three', 'three', 2],
      ['', 'three', 2],
    ]);
  });

  describe('when the window gets the focus', () => {
    const comeBack = () => window.dispatchEvent(new Event('focus'));
    const textOf = (file: UISourceCode) =>
      new Promise<string | null>(resolve => file.requestContent(text => resolve(text)));

    test('whoever asks gets what another program has written, without a question', async () => {
      const texts = Object.fromEntries(Array.from({ length: 300 }, (_, index) => [`${index}.js`, 'old']));
      const { folder, project } = await startWorkspaceWithFolder(texts);
      const files = await Promise.all(project.uiSourceCodes().map(loaded));
      const question = vi.spyOn(window, 'confirm');
      let [readers, mostReaders] = [0, 0];
      // Bound before the spy takes its place, since the mock would otherwise call itself.
      const read = project.requestFileContent.bind(project);
      vi.spyOn(project, 'requestFileContent').mockImplementation((file, callback) => {
        mostReaders = Math.max(mostReaders, ++readers);
        read(file, (...answer) => {
          readers--;
          callback(...answer);
        });
      });
      for (const path of folder.files.keys()) folder.files.set(path, 'new');
      const [edited, gone, ...others] = files;
      edited.setWorkingCopy('mine');
      folder.files.delete(gone.path());
      comeBack();
      // Asked for the last file, which must not have to wait for the turn of some three hundred
      // others.
      expect(await textOf(others.at(-1)!)).toBe('new');
      await expect.poll(() => others.filter(file => file.content() !== 'new')).toEqual([]);
      expect([edited.content(), edited.workingCopy(), gone.content()]).toEqual(['old', 'mine', 'old']);
      // The one that was asked for, beside the one whose turn it was.
      expect([question.mock.calls, mostReaders]).toEqual([[], 2]);
    });

    test('a change during the reading is found too, and a folder that is silent keeps nobody waiting', async () => {
      const { folder, file } = await fileOnDisk();
      folder.files.set('a.js', 'one');
      comeBack();
      const text = textOf(file);
      // The first asker is to hear `two`, so it must still be waiting here: the text stops
      // counting as old while it is being read. The second focus thus falls into that reading,
      // whose `one` may not be handed out.
      await expect.poll(() => file.isTextOld()).toBe(false);
      folder.files.set('a.js', 'two');
      comeBack();
      expect([await text, await textOf(file)]).toEqual(['two', 'two']);

      vi.useFakeTimers();
      onTestFinished(() => void vi.useRealTimers());
      vi.spyOn(file.project(), 'requestFileContent').mockImplementation(() => {});
      comeBack();
      const known = textOf(file);
      // The folder never answers, so after this time the asker gets the text that was known last.
      vi.advanceTimersByTime(5000);
      expect(await known).toBe('two');
    });
  });

  test('what another program has written is replaced only after a question, at every save', async () => {
    const { folder, file, check } = await fileOnDisk();
    const question = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true);
    folder.files.set('a.js', 'theirs');
    expect(await save(file, 'mine')).toBe('a.js was not saved: it was changed externally.');
    // The same foreign text was declined just now, so the check does not ask about it. The next
    // save does, as it would overwrite that text; the two after it find what the file itself has
    // written.
    await check();
    expect([folder.files.get('a.js'), file.workingCopy(), file.isDirty()]).toEqual(['theirs', 'mine', true]);
    expect(await save(file, 'mine')).toBeNull();
    await Promise.all([save(file, 'two'), save(file, 'three')]);
    expect([folder.files.get('a.js'), question.mock.calls.length]).toEqual(['three', 2]);
  });

  test('saves that come while an earlier one is being written are no change from outside', async () => {
    const { folder, file } = await fileOnDisk();
    const question = vi.spyOn(window, 'confirm');
    const duringTheWrite: Promise<string | null>[] = [];
    const put = folder.files.set.bind(folder.files);
    // Starts two more saves from inside the write of `one`, before that is stored. When their turn
    // comes the disk differs from what was loaded, but only by the file's own doing, so no
    // question may appear.
    vi.spyOn(folder.files, 'set').mockImplementation((path, text) => {
      if (text === 'one' && !duringTheWrite.length)
        duringTheWrite.push(...['two', 'three'].map(next => save(file, next)));
      return put(path, text);
    });
    await save(file, 'one');
    expect(await Promise.all(duringTheWrite)).toEqual([null, null]);
    expect([folder.files.get('a.js'), question.mock.calls]).toEqual(['three', []]);
  });

  test('neither pretty-printing nor a commit right before or during the check counts as a change from outside', async () => {
    const { folder, file, check } = await fileOnDisk();
    // The check has to wait for the write before it; the next pair has the save arrive during the
    // check. Had either mistaken the older text on the disk for a foreign change, the content or
    // the list of revisions would differ.
    await Promise.all([save(file, 'a=0'), check()]);
    expect([file.content(), folder.files.get('a.js')]).toEqual(['a=0', 'a=0']);
    await Promise.all([check(), save(file, 'a=2')]);
    file.setFormatted(true);
    await expect.poll(() => file.content()).not.toBe('a=2');
    // The comparison must use the plain text. The shown one differs from the disk by its
    // formatting alone, and taking that for a change would add a third revision.
    await check();
    expect([textsOf(file), file.content()?.trim()]).toEqual([['a=0', 'a=2'], 'a = 2']);
  });
});
