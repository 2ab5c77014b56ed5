/*
 * Checks script snippets against a simulated backend: how they are stored, named, changed by
 * another window, run, and tied to breakpoints. Before each test the debugger starts anew and
 * `file` becomes the first snippet, with the lines `a();` and `b();`. The helpers `rename`, `save`
 * and `run` act on whatever `file` holds at the time, so a test that needs them for another
 * snippet reassigns it. Outside a pause, a run goes on only when the test answers its compile
 * command, which lets a second run start in between.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import { ConsoleMessage } from '../../runtime/console/console-message.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { acceptBreakpoint, callFrame, parseScript, pause, placeOf, startDebugger } from '../testing.ts';

let backend: TestBackend;
let file: UISourceCode;

beforeEach(() => {
  backend = startDebugger();
  settings.createSetting('lastSnippetEvaluationIndex', 0).set(41);
  file = create('a();\nb();');
});

afterEach(() => {
  // The spies sit on objects that the tests share, such as `Storage.prototype` and `window`. Left
  // in place, the storage that refuses to write would break the tests after it.
  vi.restoreAllMocks();
});

const project = () => Velsor.scriptSnippetModel.project();
const create = (content = '') =>
  project().uiSourceCode(Velsor.scriptSnippetModel.createScriptSnippet(content))!;
const names = () =>
  project()
    .uiSourceCodes()
    .map(file => file.name());
/**
 * Reads the storage itself and not the settings, so it shows what another window would find.
 */
const storedSnippets = () => JSON.parse(localStorage.snippets);
const breakpoints = () =>
  Velsor.breakpointManager.allBreakpointLocations().map(({ uiLocation }) => placeOf(uiLocation));
const run = () => Velsor.scriptSnippetModel.evaluateScriptSnippet(file);

function rename(name: string): boolean {
  let outcome = false;
  file.rename(name, success => (outcome = success));
  return outcome;
}

function save(text: string): string | null {
  // Remains when the callback has not come by the time the commit returns, so that silence does
  // not pass for the null of success.
  let outcome: string | null = 'no answer';
  file.setWorkingCopy(text);
  file.commitWorkingCopy(error => (outcome = error));
  return outcome;
}

/** As a backend does it: the script is reported before the reply. */
function compile(scriptId: string): void {
  parseScript(backend, scriptId, backend.sent('Debugger.compileScript')[0].params!.sourceURL as string);
  backend.answer('Debugger.compileScript', { scriptId });
}

test('snippets are there at the next start, each under a name; what is no snippet is skipped', () => {
  expect(save('c();')).toBeNull();
  const namesake = { id: '7', name: 'Snippet 1', content: 'of another window' };
  // Three of the six entries survive. '10' has no name and gets one from its id, and the namesake
  // has its id appended. Null, the id that is a number and the name that is an object are skipped.
  const stored = [{ id: '10' }, null, { id: 3 }, { id: '4', name: {} }, ...storedSnippets(), namesake];
  settings.createSetting<unknown[]>('snippets', []).set(stored);
  startDebugger({ keepStored: true });
  expect(names()).toEqual(['Snippet 1', 'Snippet 1 (7)', 'Snippet 10']);
  const received = vi.fn();
  project().uiSourceCodes()[0].requestContent(received);
  expect(received).toHaveBeenCalledWith('c();');
});

test('a new snippet takes neither the number of a deleted one nor the name of another', () => {
  // Snippet 2 is created and deleted, and snippet 1 then takes the name 'Snippet 3'. The next one
  // may not be 2 again, and 3 would give a name in use, so it becomes 4.
  project().deleteFile(create().path());
  rename('Snippet 3');
  create('new');
  expect(storedSnippets()).toEqual([
    { id: '1', name: 'Snippet 3', content: 'a();\nb();' },
    { id: '4', name: 'Snippet 4', content: 'new' },
  ]);
});

test('what the storage refuses is not saved, at the second try neither', () => {
  file.requestContent(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  // Both tries have the same text. The second would succeed if a refused text were remembered as
  // the saved one.
  expect([save('c();'), save('c();')]).toEqual(
    Array(2).fill(expect.stringContaining('Could not save Snippet 1')),
  );
  expect([file.isDirty(), rename('Other')]).toEqual([true, false]);
});

describe('what another window has done to a snippet', () => {
  type Stored = { id: string; name: string; content: string };
  const elsewhere = (change: (list: Stored[]) => Stored[]) => {
    // Written past the settings. A storage event goes only to other windows, so nothing announces
    // this change here, and the code under test has to look for itself.
    localStorage.snippets = JSON.stringify(change(storedSnippets()));
  };
  const saveElsewhere = (content: string) =>
    elsewhere(list => list.map(snippet => ({ ...snippet, content })));
  const text = () => {
    file.requestContent(() => {});
    file.checkContentUpdated();
    return file.presentText();
  };

  test('shows when it is opened, looked at again, and run', () => {
    saveElsewhere('first');
    expect(text()).toBe('first');
    saveElsewhere('second');
    expect(text()).toBe('second');
    saveElsewhere('third');
    // There is no call of `text()` before this, so the run itself has to pick up the newer text.
    run();
    expect(backend.sent('Debugger.compileScript')[0].params!.expression).toBe('third');
    compile('5');
    const shownAt = () => placeOf(Velsor.debuggerModel.scriptForId('5')!.rawLocationToUILocation(0));
    expect([text(), shownAt()]).toEqual(['third', 'Snippet 1:0:0']);
    saveElsewhere('fourth');
    // `text()` comes first in the array because it brings 'fourth' into the file. Script 5 still
    // runs 'third', so its place moves from the snippet to a file of its own.
    expect([text(), shownAt()]).toEqual(['fourth', 'VM5 1_42:0:0']);
  });

  test.for([false, true])('is replaced by a save only with a yes: %s', isReplaced => {
    const ask = vi.spyOn(window, 'confirm').mockReturnValue(isReplaced);
    text();
    saveElsewhere('theirs');
    expect(save('ours')).toEqual(isReplaced ? null : expect.stringContaining('changed externally'));
    expect([storedSnippets()[0].content, file.isDirty()]).toEqual(
      isReplaced ? ['ours', false] : ['theirs', true],
    );
    expect(ask).toHaveBeenCalledOnce();
    // What one has saved, one has seen.
    ask.mockReturnValue(true);
    save('more');
    save('even more');
    // After a yes, the later saves ask nothing more: one question in all. After a no, 'more' asks
    // again and now gets a yes, and 'even more' follows without a question: two.
    expect([storedSnippets()[0].content, ask.mock.calls.length]).toEqual(['even more', isReplaced ? 1 : 2]);
  });

  test('stays when the text is saved here: a new name, another snippet', () => {
    text();
    elsewhere(([snippet]) => [
      { ...snippet, name: 'Theirs' },
      { id: '9', name: 'New', content: '' },
    ]);
    // Only the text of this snippet is written. The name and the list are taken as the other
    // window left them, and no question is needed since the text there had not changed.
    expect(save('ours')).toBeNull();
    expect(storedSnippets()).toEqual([
      { id: '1', name: 'Theirs', content: 'ours' },
      { id: '9', name: 'New', content: '' },
    ]);
  });

  test('leaves its former name to its file here, which no other snippet takes', () => {
    elsewhere(([snippet]) => [{ ...snippet, name: 'Theirs' }]);
    text();
    const renamed = file;
    file = create('mine');
    // 'Snippet 1' is still the name of the first file in this window, and 'Theirs' is its name in
    // the storage. Both are refused to the new snippet.
    expect(['Snippet 1', 'Theirs'].map(rename)).toEqual([false, false]);
    file = renamed;
    expect(save('ours')).toBeNull();
    expect(storedSnippets().map(({ content }: Stored) => content)).toEqual(['ours', 'mine']);
  });

  test('leaves the text of a deleted one unsaved in its editor, from where it can come back', () => {
    text();
    elsewhere(() => []);
    expect([text(), file.isDirty()]).toEqual(['a();\nb();', true]);
    // The text equals the one last saved, yet it has to be written, and it returns under its
    // former id and name.
    expect(save('a();\nb();')).toBeNull();
    expect(storedSnippets()).toEqual([{ id: '1', name: 'Snippet 1', content: 'a();\nb();' }]);
  });
});

test('breakpoints follow a new name, and go with the snippet', () => {
  create();
  Velsor.breakpointManager.setBreakpoint(file, 1, 'n', true);
  // Refused are a blank name, one with a slash, one in use, and its own name, which is what
  // remains of the last when the space is cut off.
  expect([' ', 'a/b', 'Snippet 2', ' Snippet 1'].map(rename)).toEqual([false, false, false, false]);
  expect(rename(' Mine ')).toBe(true);
  expect(breakpoints()).toEqual(['Mine:1:0']);
  // The stored breakpoint refers to the file by name, so a new name that did not reach it would
  // leave it without its file.
  expect(settings.breakpoints.get()).toMatchObject([{ sourceFileId: 'snippets:/Mine', condition: 'n' }]);
  project().deleteFile('Mine');
  expect([names(), breakpoints(), settings.breakpoints.get()]).toEqual([['Snippet 2'], [], []]);
});

test('breakpoints reach the backend between compiling and running, and stay with the script after an edit', () => {
  Velsor.breakpointManager.setBreakpoint(file, 1, '', true);
  Velsor.debuggerModel.setBreakpointsActive(false);
  backend.commands.length = 0;
  run();
  expect(backend.commands[0].params).toEqual({ expression: 'a();\nb();', sourceURL: 'snippets:///1_42' });
  compile('5');
  expect(backend.commands.map(({ method }) => method)).toEqual([
    'Debugger.setBreakpointByUrl',
    'Debugger.runScript',
  ]);
  acceptBreakpoint(backend, '5');
  expect(breakpoints()).toEqual(['Snippet 1:1:0']);

  file.setWorkingCopy('c();');
  // While the texts agree, the file and the script count as one place. After the edit the script
  // shows in its own file, and the breakpoint is listed in both.
  expect(breakpoints()).toEqual(['Snippet 1:1:0', 'VM5 1_42:1:0']);
  expect(backend.sent('Debugger.setBreakpointByUrl')).toHaveLength(1);
  expect(Velsor.debuggerModel.breakpointsActive()).toBe(false);
});

test('runs and edits by turns leave no breakpoints behind', () => {
  Velsor.breakpointManager.setBreakpoint(file, 1, '', true);
  const added: string[] = [];
  for (const scriptId of ['5', '6', '7']) {
    run();
    compile(scriptId);
    added.push(acceptBreakpoint(backend, scriptId));
    file.setWorkingCopy(`a();\nb(${scriptId});`);
  }
  run();
  // The fourth run is not compiled yet. By now the breakpoints of scripts 5, 6 and 7 must all be
  // gone, with only the one in the snippet left and stored.
  expect([breakpoints(), settings.breakpoints.get().length]).toEqual([['Snippet 1:1:0'], 1]);
  const removed = backend.sent('Debugger.removeBreakpoint').map(({ params }) => params!.breakpointId);
  expect(new Set(removed)).toEqual(new Set(added));
});

test('only the latest run counts, and its outcome goes to the console', () => {
  const created = vi.spyOn(ConsoleMessage, 'create');
  run();
  run();
  compile('5');
  compile('6');
  // Script 5 is compiled after the second run has begun, so it is not run and does not show in the
  // snippet's file either.
  expect(backend.sent('Debugger.runScript').map(({ params }) => params!.scriptId)).toEqual(['6']);
  const shownIn = (id: string) =>
    Velsor.debuggerModel.scriptForId(id)!.rawLocationToUILocation(0)!.uiSourceCode;
  expect(['5', '6'].map(id => shownIn(id) === file)).toEqual([false, true]);

  const result = { type: 'string', value: 'boom' };
  backend.answer('Debugger.runScript', { result, wasThrown: true });
  run();
  backend.answer('Debugger.compileScript', { syntaxErrorMessage: 'Unexpected token' });
  run();
  backend.answer('Debugger.compileScript', 'No page');
  // The three failures in order: a thrown value, passed on as an object with no text; a syntax
  // error, with its own message; and a refused command, whose error is put into a sentence.
  expect(created.mock.calls.map(call => [call[1], call[2], call[8]])).toEqual([
    ['error', '', [result]],
    ['error', 'Unexpected token', undefined],
    ['error', 'The snippet could not be run: No page', undefined],
  ]);
});

test('while the page is paused, the console runs it in the frame', () => {
  parseScript(backend, '1');
  pause(backend, [callFrame('1', 0)]);
  file.setWorkingCopy('c();');
  run();
  // The address is appended as a comment, since no compile command carries it here. Script 2 is
  // matched to the snippet by it below.
  expect(Velsor.evaluateInConsole).toHaveBeenCalledWith('c();\n//# sourceURL=snippets:///1_42\n', true);
  expect(backend.sent('Debugger.compileScript')).toEqual([]);
  expect(placeOf(parseScript(backend, '2', 'snippets:///1_42').rawLocationToUILocation(0))).toBe(
    'Snippet 1:0:0',
  );
});
