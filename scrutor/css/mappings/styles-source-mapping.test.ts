/*
 * Checks how a file and its style sheet stay in step, against a simulated backend whose answers
 * and events are given by hand. A typical test types, saves or edits elsewhere, moves the fake
 * clock, and then answers in the order that its case is about, so that late, refused and missing
 * answers can be played through. The shared backend and files are set up anew before each test.
 * The last tests work on a file in a folder: openMappedFile puts its own backend in the place of
 * the shared one and goes back to real timers, so these tests poll for the outcome.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { linkToStyleLine } from '../../console/messages/message-links.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import { FileSystemMapping } from '../../workspace/folders/file-system-mapping.ts';
import {
  addFile,
  folderPath,
  loadPage,
  navigate,
  startWorkspaceWithFolder,
} from '../../workspace/testing.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { CSSStyleDeclaration } from '../records/css-style-declaration.ts';
import {
  addStyleSheet,
  editStyleSheet,
  sheetURL,
  startCSSModel,
  startStyleSheetMapping,
  stylePayload,
} from '../testing.ts';

let backend: TestBackend;
let main: UISourceCode;
let other: UISourceCode;
/**
 * Not reset between tests: a load name that came twice could bring back revisions from an earlier
 * test.
 */
let loads = 0;

beforeEach(() => {
  vi.useFakeTimers();
  backend = startCSSModel();
  // Fresh mocks for each test, because some tests compare the whole list of calls.
  Velsor.showErrorMessage = vi.fn();
  Velsor.log = vi.fn();
  startStyleSheetMapping();
  // Revisions are stored by the load that they belong to.
  loadPage(backend, 'http://shop.test/', [], `load-${++loads}`);
  // One file is there before its sheet, the other comes after it.
  main = addFile(sheetURL, 'a {}');
  addStyleSheet(backend);
  addStyleSheet(backend, { styleSheetId: 'other', sourceURL: 'http://shop.test/other.css' });
  other = addFile('http://shop.test/other.css', 'b {}');
});
afterEach(() => vi.useRealTimers());

/**
 * The texts sent and not yet answered: an answer takes its command off the list, so an empty list
 * after an answer means that nothing more was pushed. It reads the variable when called, and so
 * also works after openMappedFile has set another backend.
 */
const pushed = () => backend.sent('CSS.setStyleSheetText').map(({ params }) => params!.text);
/**
 * One entry for each unanswered read, so an id can come twice. Some tests loop over the result to
 * answer however many reads are waiting.
 */
const reread = () => backend.sent('CSS.getStyleSheetText').map(({ params }) => params!.styleSheetId);

test('typing is pushed once it rests, a commit at once; each is a step of the undo, and not read back', () => {
  // The second text restarts the timer after 150 of its 200 ms. When the loop ends, 300 ms have
  // passed but just 150 since the last change, so nothing is sent until 50 more have gone by.
  for (const text of ['a {t', 'a {to']) {
    main.setWorkingCopy(text);
    vi.advanceTimersByTime(150);
  }
  expect(pushed()).toEqual([]);
  vi.advanceTimersByTime(50);
  main.setWorkingCopy('a {top: 0}');
  // The commit cancels the timer that the line before has started; otherwise the same text would
  // go out a second time 200 ms later.
  main.commitWorkingCopy(() => {});
  expect(pushed()).toEqual(['a {to', 'a {top: 0}']);
  // The page reports the change before it answers the push. Such a report belongs to the push and
  // must not lead to a read.
  for (let push = 0; push < 2; push++) {
    backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' });
    backend.answer('CSS.setStyleSheetText');
  }
  vi.advanceTimersByTime(2000);
  expect([pushed(), reread(), backend.sent('DOM.markUndoableState').length]).toEqual([[], [], 2]);
});

test('edits made elsewhere are read into the file, each sheet at its own pace, and not pushed back', () => {
  editStyleSheet(backend, 'main', false);
  vi.advanceTimersByTime(600);
  editStyleSheet(backend, 'other', false);
  // Now 1000 ms have passed since the edit of 'main' but 400 since that of 'other', so one of the
  // two is read.
  vi.advanceTimersByTime(400);
  expect(reread()).toEqual(['main']);
  // The finished edit and the unfinished one before it share a single read of 'other'.
  editStyleSheet(backend, 'other', true);
  vi.advanceTimersByTime(2000);
  expect(reread()).toEqual(['main', 'other']);
  for (const text of ['a { top: 0 }', 'b { top: 0 }']) backend.answer('CSS.getStyleSheetText', { text });
  expect([main.content(), other.content(), pushed()]).toEqual(['a { top: 0 }', 'b { top: 0 }', []]);
});

test('a value that is committed as it was previewed is read into the file at once', () => {
  const style = CSSStyleDeclaration.parsePayload(stylePayload('top: 0;'));
  for (const isCommit of [false, true]) {
    style.propertyAt(0)!.setText('top: 1px;', isCommit, true);
    // The commit sends the value that the sheet already has from the preview, so the page reports
    // no change. The read has to come from the answer to the commit alone.
    if (!isCommit) backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' });
    expect(reread()).toEqual([]);
    backend.answer('CSS.setPropertyText', { style: stylePayload('top: 1px;') });
  }
  expect(reread()).toEqual(['main']);
  // The read that the preview would have caused later is dropped, as the commit has already asked
  // for the text.
  vi.advanceTimersByTime(2000);
  expect(reread()).toEqual(['main']);
});

test('a value that is tried out and taken back leaves neither a revision nor something to save', () => {
  const style = CSSStyleDeclaration.parsePayload(stylePayload('top: 0;'));
  const change = (top: string, isMajor: boolean) => {
    style.propertyAt(0)!.setText(`top: ${top};`, isMajor, true);
    backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' });
    backend.answer('CSS.setPropertyText', { style: stylePayload(`top: ${top};`) });
  };
  const read = (top: string) => {
    backend.answer('CSS.getStyleSheetText', { text: `a { top: ${top} }` });
    return [main.content(), main.history.length, main.hasUnsavedCommittedChanges()];
  };
  // Also when the file has got the text meanwhile.
  for (const pause of [0, 1000]) {
    // With a pause of 0 the file never sees 5px; with 1000 it takes 5px as a trial, through
    // followPage and without a revision. Either way the value goes back to 0 and there is nothing
    // to save.
    change('5px', false);
    vi.advanceTimersByTime(pause);
    if (pause) expect(read('5px')).toEqual(['a { top: 5px }', 0, false]);
    change('0', false);
    // Makes the file read at once, without the delay of a preview: no time passes before the
    // answer below.
    style._endSmallChanges(true);
    expect(read('0')).toEqual(['a { top: 0 }', 0, false]);
  }
  change('5px', false);
  vi.advanceTimersByTime(1000);
  read('5px');
  // The file already shows 5px from the trial. The commit brings no new text, yet it must still
  // add the one revision and leave something to save.
  change('5px', true);
  expect(read('5px')).toEqual(['a { top: 5px }', 1, true]);
});

test('a declaration that is switched off is read into the file at once', () => {
  CSSStyleDeclaration.parsePayload(stylePayload('top: 0;')).propertyAt(0)!.setDisabled(true);
  backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' });
  // The report comes while the toggle is unanswered, so the read waits for the answer.
  expect(reread()).toEqual([]);
  backend.answer('CSS.toggleProperty', { style: stylePayload('/* top: 0; */') });
  expect(reread()).toEqual(['main']);
});

test('an edit made elsewhere does not pass what has been typed, and not saved, for saved', () => {
  main.setWorkingCopy('a { top: 0 }');
  vi.advanceTimersByTime(200);
  backend.answer('CSS.setStyleSheetText');
  editStyleSheet(backend, 'main', true);
  backend.answer('CSS.getStyleSheetText', { text: 'a { top: 1px }' });
  vi.advanceTimersByTime(200);
  // The page has accepted the typed text, so the file is not ahead and may follow. Because it is
  // dirty, _followText passes no revision and the file stays dirty. Nothing is pushed, since
  // changes during _take are not taken for edits.
  expect([main.workingCopy(), main.isDirty(), pushed()]).toEqual(['a { top: 1px }', true, []]);
});

describe('a change that the page has made by itself', () => {
  const changeSheet = () => {
    backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' });
    vi.advanceTimersByTime(200);
  };

  test('shows in a file that is open, whose typed text the page has, and leaves nothing to save', () => {
    main.requestContent(() => {});
    changeSheet();
    backend.answer('CSS.getStyleSheetText', { text: 'a {} b {}' });
    expect([main.content(), main.isDirty(), main.history]).toEqual(['a {} b {}', false, []]);

    main.setWorkingCopy('typed');
    vi.advanceTimersByTime(200);
    // This report belongs to the push of 'typed' and causes no read. The one from changeSheet
    // below comes after the answer and does, which is why a single answer leaves no read open.
    backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' });
    backend.answer('CSS.setStyleSheetText');
    changeSheet();
    backend.answer('CSS.getStyleSheetText', { text: 'typed b {}' });
    vi.advanceTimersByTime(1000);
    expect([main.workingCopy(), main.isDirty(), pushed(), reread()]).toEqual(['typed b {}', true, [], []]);
    expect(Velsor.log).not.toHaveBeenCalled();
  });

  test.for([
    ['typed', 'a frame that is loaded anew', false],
    ['saved', 'a frame that is loaded anew', true],
    ['typed', 'another frame', false],
  ] as const)(
    'does not replace what was %s before the sheet of %s stood for the file',
    ([, who, isSaved]) => {
      main.requestContent(() => {});
      main.setWorkingCopy('mine');
      if (isSaved) main.commitWorkingCopy(() => {});
      vi.advanceTimersByTime(200);
      backend.answer('CSS.setStyleSheetText');
      const isTwin = who === 'another frame';
      // The other frame's sheet must be there before the first one goes; a frame that is loaded
      // anew gets its sheet afterwards.
      if (isTwin) addStyleSheet(backend, { styleSheetId: 'next', frameId: 'child' });
      backend.report('CSS.styleSheetRemoved', { styleSheetId: 'main' });
      if (!isTwin) addStyleSheet(backend, { styleSheetId: 'next' });
      backend.report('CSS.styleSheetChanged', { styleSheetId: 'next' });
      vi.advanceTimersByTime(200);
      backend.answer('CSS.getStyleSheetText', { text: 'a {} b {}' });
      // A StyleFile is tied to one sheet, and one that starts on 'next' does not know what that
      // sheet has. An unsaved 'mine' therefore counts as ahead, and a change of the kind 'page'
      // may not replace it.
      expect(main.workingCopy()).toBe('mine');
    },
  );

  test('is in the text of a file that is opened later', () => {
    changeSheet();
    expect(reread()).toEqual([]);
    main.requestContent(() => {});
    backend.answer('CSS.getStyleSheetText', { text: 'a {} b {}' });
    expect(main.content()).toBe('a {} b {}');
  });
});

test.each([
  ['the page', () => backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' })],
  ['the Styles pane', () => editStyleSheet(backend, 'main', true)],
])('what %s has changed is not lost without a word to what is being typed', (_who, change) => {
  main.requestContent(() => {});
  main.setWorkingCopy('typed');
  vi.advanceTimersByTime(100);
  change();
  // The push falls due 100 ms into this wait. The sheet is marked as outdated by then and 'typed'
  // is not its last known text, so the push goes out with a warning. No earlier push could explain
  // the change, so the warning comes without asking the page.
  vi.advanceTimersByTime(200);
  expect([main.workingCopy(), pushed()]).toEqual(['typed', ['typed']]);
  expect(vi.mocked(Velsor.log).mock.calls).toEqual([
    [expect.stringMatching(/^main\.css was changed elsewhere/), 'warning'],
  ]);
});

test('a save right after an edit in the Styles pane does not take that back, and the file follows', () => {
  main.requestContent(() => {});
  main.setWorkingCopy('typed');
  vi.advanceTimersByTime(200);
  backend.answer('CSS.setStyleSheetText');
  for (const text of ['typed; edited', 'typed; edited again']) {
    editStyleSheet(backend, 'main', true);
    // The file still has the text in which the two last met, so _push sees that only the sheet has
    // changed and reads it. Sending the file's text here would undo the edit.
    main.commitWorkingCopy(() => {});
    expect(pushed()).toEqual([]);
    for (const _ of reread()) backend.answer('CSS.getStyleSheetText', { text });
    expect(main.content()).toBe(text);
  }
  expect(Velsor.log).not.toHaveBeenCalled();
});

test.each([
  ['typed', []],
  ['typed by the page', [[expect.stringMatching(/^main\.css was changed elsewhere/), 'warning']]],
])(
  'a push of which the page tells twice is no change elsewhere while the sheet has its text: %s',
  (text, warnings) => {
    main.requestContent(() => {});
    main.setWorkingCopy('typed');
    vi.advanceTimersByTime(200);
    // One report is put down to the push; the second looks like a change elsewhere and marks the
    // sheet as outdated.
    for (let time = 0; time < 2; time++) backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' });
    backend.answer('CSS.setStyleSheetText');
    main.setWorkingCopy('typed on');
    vi.advanceTimersByTime(200);
    // The question has to go out before the push, or the page would answer with the text that has
    // just replaced the one in doubt. An answer of 'typed' matches an earlier push and gives no
    // warning.
    const [question, push] = backend.commands.slice(-2);
    expect([question.method, push.method]).toEqual(['CSS.getStyleSheetText', 'CSS.setStyleSheetText']);
    for (const _ of reread()) backend.answer('CSS.getStyleSheetText', { text });
    expect(vi.mocked(Velsor.log).mock.calls).toEqual(warnings);
  },
);

test('the push of one sheet does not hide the change of another', () => {
  main.addRevision('a { top: 0 }');
  backend.report('CSS.styleSheetChanged', { styleSheetId: 'other' });
  // A push to 'main' is still open here; it must not swallow the report about 'other'.
  expect(reread()).toEqual(['other']);
});

test.each([
  ['waits', 0, undefined, 'typed'],
  ['is in flight', 200, undefined, 'typed'],
  ['was refused', 200, 'No', 'typed'],
  ['was accepted', 200, {}, 'typed'],
  ['was never answered', 6000, undefined, 'typed'],
])('a reread that meets a push which %s', (_state, wait, reply, text) => {
  // The read is sent while there is no push. With a wait of 0 its answer is dropped because the
  // timer still runs; in the other cases because follow finds a newer push than when it asked,
  // whether that was answered or not.
  editStyleSheet(backend, 'main', true);
  main.setWorkingCopy('typed');
  vi.advanceTimersByTime(wait);
  if (reply) backend.answer('CSS.setStyleSheetText', reply);
  backend.answer('CSS.getStyleSheetText', { text: 'from the page' });
  expect(main.workingCopy()).toBe(text);
  expect(vi.mocked(Velsor.showErrorMessage).mock.calls).toEqual(reply === 'No' ? [['No']] : []);
});

test('a push that is never answered does not keep later edits from the file', () => {
  main.setWorkingCopy('a { top: 0 }');
  main.commitWorkingCopy(() => {});
  // Longer than longestWait, so isPushing is false again. Here the read is sent after the push,
  // and the text is saved, so a finished edit may replace it.
  vi.advanceTimersByTime(6000);
  editStyleSheet(backend, 'main', true);
  backend.answer('CSS.getStyleSheetText', { text: 'a { top: 1px }' });
  expect(main.content()).toBe('a { top: 1px }');
});

test('a text that the page has refused is pushed again with the next save', () => {
  main.setWorkingCopy('a { top: 0 }');
  main.commitWorkingCopy(() => {});
  // The push is still in flight, so saving again sends no second one.
  main.saveAgain();
  expect(pushed()).toEqual(['a { top: 0 }']);
  backend.answer('CSS.setStyleSheetText', 'No');
  // The refusal leaves the file ahead of the sheet, so this save pushes. After the page accepts,
  // the texts agree and the last save has nothing to send.
  main.saveAgain();
  expect(pushed()).toEqual(['a { top: 0 }']);
  backend.answer('CSS.setStyleSheetText');
  main.saveAgain();
  expect(pushed()).toEqual([]);
});

test.each([
  ['it was typed, and then saved', () => main.commitWorkingCopy(() => {}), 'typed'],
  ['it was there before, and what was typed is undone', () => main.resetWorkingCopy(), 'a {}'],
])('a refused text keeps no later edit from the file where the sheet has it: %s', (_, change, text) => {
  main.requestContent(() => {});
  main.setWorkingCopy('typed');
  vi.advanceTimersByTime(200);
  // In the first case the sheet takes 'typed' and refuses the repeated push of the same text. In
  // the second it refuses 'typed' and then 'a {}', which it had all along. Both end with a refusal
  // although the texts agree.
  backend.answer('CSS.setStyleSheetText', text === 'typed' ? {} : 'Busy');
  change();
  vi.advanceTimersByTime(200);
  backend.answer('CSS.setStyleSheetText', 'Busy');
  // Following does not clear _isKeptApart. The second edit gets through because _isAhead also
  // compares the texts, and these agree after the first.
  for (const edited of [`${text} edited`, `${text} edited again`]) {
    editStyleSheet(backend, 'main', true);
    backend.answer('CSS.getStyleSheetText', { text: edited });
    expect(main.content()).toBe(edited);
  }
});

test('the file follows its sheet also after another frame with the same one has gone', () => {
  addStyleSheet(backend, { styleSheetId: 'twin', frameId: 'child' });
  main.requestContent(() => {});
  main.setWorkingCopy('typed');
  vi.advanceTimersByTime(200);
  backend.answer('CSS.setStyleSheetText');
  backend.report('CSS.styleSheetRemoved', { styleSheetId: 'twin' });
  editStyleSheet(backend, 'main', true);
  backend.answer('CSS.getStyleSheetText', { text: 'typed, edited' });
  // This needs the knowledge that the sheet had 'typed'. A StyleFile begun anew when the twin goes
  // would lack it, take the unsaved text for ahead and leave the edit out.
  expect(main.workingCopy()).toBe('typed, edited');
});

test('a save that meets a sheet on its way out goes to the one that takes its place, and no further', () => {
  main.setWorkingCopy('a { top: 0 }');
  main.commitWorkingCopy(() => {});
  for (const [present, next, error] of [
    ['main', 'second', 'No such sheet'],
    ['second', 'third', null],
  ] as const) {
    // In the first round 'main' has not answered when it goes, so the save passes to 'second'.
    // That one accepts it before it goes, and 'third' gets nothing.
    expect(pushed()).toEqual(['a { top: 0 }']);
    if (!error) backend.answer('CSS.setStyleSheetText');
    backend.report('CSS.styleSheetRemoved', { styleSheetId: present });
    // The error arrives after the sheet has gone. It is not shown, since the text waits for the
    // next sheet.
    if (error) backend.answer('CSS.setStyleSheetText', error);
    addStyleSheet(backend, { styleSheetId: next });
  }
  expect(pushed()).toEqual([]);
  expect(Velsor.showErrorMessage).not.toHaveBeenCalled();
});

test('a text that the page has refused stays when it takes the one before only afterwards', () => {
  for (const text of ['a { top: 1px }', 'a { top: 2px }']) {
    main.setWorkingCopy(text);
    vi.advanceTimersByTime(200);
  }
  // The backend answers the first matching command, so this lets the newer push be answered first.
  backend.commands.reverse();
  backend.answer('CSS.setStyleSheetText', 'Busy');
  // Accepting 1px makes it the known sheet text but does not lift the refusal of 2px. The file
  // thus stays ahead, and the read below must not replace 2px.
  backend.answer('CSS.setStyleSheetText');
  editStyleSheet(backend, 'main', true);
  backend.answer('CSS.getStyleSheetText', { text: 'a { top: 1px }' });
  expect(main.workingCopy()).toBe('a { top: 2px }');
});

test('of two pushes the sheet has the newer text, whichever is answered last', () => {
  main.requestContent(() => {});
  for (const text of ['older', 'newer']) {
    main.setWorkingCopy(text);
    vi.advanceTimersByTime(200);
  }
  backend.commands.reverse();
  // The answer to 'newer' removes 'older' from the list, and the late answer to 'older' is then
  // ignored. If it made 'older' the known text, the save below would push 'newer' over the edit.
  for (let push = 0; push < 2; push++) backend.answer('CSS.setStyleSheetText');
  editStyleSheet(backend, 'main', true);
  main.commitWorkingCopy(() => {});
  expect(pushed()).toEqual([]);
});

test('what was typed before a navigation is not pushed into the next page', () => {
  main.setWorkingCopy('typed');
  navigate(backend);
  // The new sheet has the same address and id as the old one, so the check in _send would let the
  // text through. The waiting timer itself must be gone.
  addStyleSheet(backend);
  vi.advanceTimersByTime(200);
  expect(pushed()).toEqual([]);
});

test('a file is bound while any sheet has its address, and a document never', () => {
  addStyleSheet(backend, { styleSheetId: 'twin', frameId: 'child' });
  addStyleSheet(backend, { styleSheetId: 'inline', sourceURL: 'http://shop.test/', isInline: true });
  Velsor.workspace.uiSourceCodeForURL('http://shop.test/')!.addRevision('<p>');
  for (const styleSheetId of ['main', 'twin']) {
    backend.report('CSS.styleSheetRemoved', { styleSheetId });
    // Without 'main' the text goes to 'twin'; without both there is no sheet left to send it to.
    main.addRevision(`without ${styleSheetId}`);
  }
  expect(backend.sent('CSS.setStyleSheetText').map(({ params }) => params)).toEqual([
    { styleSheetId: 'twin', text: 'without main' },
  ]);
});

test('added rules and sheets that name themselves get a file, to which messages link', () => {
  // Made before its sheet exists; the text is checked once the sheet has come.
  const link = linkToStyleLine('http://shop.test/named.css', 3, 1);
  const sheets = [
    { origin: 'scrutor' },
    { sourceURL: 'http://shop.test/named.css', hasSourceURL: true },
    { sourceURL: 'http://shop.test/inline.css', hasSourceURL: true, isInline: true },
    { sourceURL: 'http://shop.test/plain.css' },
  ] as const;
  const names = sheets.map((sheet, index) => {
    const header = addStyleSheet(backend, { styleSheetId: `s${index}`, ...sheet });
    return header.rawLocationToUILocation(0)?.uiSourceCode.name();
  });
  expect(names).toEqual(['scrutor-stylesheet', 'named.css', undefined, undefined]);
  expect(link.textContent).toBe('named.css:3');
});

test.each([
  ['is refused', () => backend.refuse('CSS.getStyleSheetText', 'Not now')],
  ['never comes', () => backend.commands.splice(0)],
])(
  'a file on the disk with a text of its own is not replaced unasked when the loaded one %s',
  async (_, lose) => {
    const { files, confirm } = await openMappedFile('worked on');
    // The first read of the sheet is lost, so what the page had loaded stays unknown and the
    // file's text cannot be matched with it. That is when the user is asked.
    lose();
    editStyleSheet(backend, 'main', true);
    backend.answer('CSS.getStyleSheetText', { text: 'a { top: 0 }' });
    await expect.poll(() => confirm.mock.calls.length).toBe(1);
    expect(files.get('main.css')).toBe('worked on');
  },
);

test('a file on the disk that keeps its own text asks once, and follows again when that has been pushed', async () => {
  const { files, confirm } = await openMappedFile('worked on');
  const edit = (text: string) => {
    editStyleSheet(backend, 'main', true);
    backend.answer('CSS.getStyleSheetText', { text });
  };
  backend.answer('CSS.getStyleSheetText', { text: 'a {}' });
  edit('a { top: 0 }');
  await expect.poll(() => confirm.mock.calls.length).toBe(1);
  // No second question: the user's refusal keeps the file apart, and _followText returns before it
  // gets to ask.
  edit('a { top: 1px }');

  const file = Velsor.workspace.uiSourceCodeForURL(sheetURL)!;
  file.setWorkingCopy('mine');
  await new Promise(resolve => file.commitWorkingCopy(resolve));
  // The push has ended the separation, and the answer makes 'mine' the known sheet text. The next
  // edit then finds the file unchanged and is written without a question.
  backend.answer('CSS.setStyleSheetText');
  edit('mine, edited');
  await expect.poll(() => files.get('main.css')).toBe('mine, edited');
  expect(confirm).toHaveBeenCalledOnce();
});

test('a file on the disk keeps its line ends when the server sends others', async () => {
  const { files, confirm } = await openMappedFile('a {\r\n}\r\n');
  // The texts differ in their line ends alone, which the comparison ignores, so the file counts as
  // the loaded one and no question comes. Its single kind of line end is then put into what is
  // written.
  backend.answer('CSS.getStyleSheetText', { text: 'a {\n}\n' });
  for (const value of [0, 1]) {
    editStyleSheet(backend, 'main', true);
    backend.answer('CSS.getStyleSheetText', { text: `a {\n  top: ${value};\n}\n` });
    await expect.poll(() => files.get('main.css')).toBe(`a {\r\n  top: ${value};\r\n}\r\n`);
  }
  expect(confirm).not.toHaveBeenCalled();

  // A save right after an edit in the Styles pane does not take that back.
  const file = Velsor.workspace.uiSourceCodeForURL(sheetURL)!;
  editStyleSheet(backend, 'main', false);
  // Sets the text that the file already has, so that the save carries no change of its own.
  file.setWorkingCopy(file.plainContent()!);
  file.commitWorkingCopy(() => {});
  expect(pushed()).toEqual([]);
});

/** The sheet's file lies in a folder, and the user keeps its text when asked. */
async function openMappedFile(text: string) {
  vi.useRealTimers();
  const mapping = new FileSystemMapping();
  mapping.addFileSystem(folderPath);
  mapping.addFileMapping(folderPath, 'http://shop.test/', '/');
  const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false);
  onTestFinished(() => {
    mapping.removeFileSystem(folderPath);
    confirm.mockRestore();
  });
  const started = await startWorkspaceWithFolder({ 'main.css': text });
  // Replaces the shared backend, so that pushed, reread and the calls in the tests reach the one
  // that this workspace talks to.
  backend = started.backend;
  startStyleSheetMapping();
  loadPage(backend);
  addStyleSheet(backend);
  return { files: started.folder.files, confirm };
}
