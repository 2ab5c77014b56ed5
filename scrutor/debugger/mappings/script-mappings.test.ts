/*
 * Checks in which file the positions of scripts are shown, and which edits reach the page. The
 * tests report scripts, commit texts to files, and then answer or refuse the waiting protocol
 * commands by hand, so that the states between a request and its answer can be examined too. The
 * backend is made anew before each test, and helpers use whichever is current. Places are written
 * as name, line and column, as in "app.js:0:0"; a name that begins with "VM" is that of the
 * debugger's own file for a script.
 */
import { beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ScrutorFrontendAPI } from '../../host/frontend-api.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import type { TestBackend } from '../../network/testing.ts';
import { createTestFolder, type TestFolder } from '../../workspace/folders/testing.ts';
import { projectTypes } from '../../workspace/project-delegate.ts';
import { addFile, folderPath } from '../../workspace/testing.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { DebuggerLocation } from '../debugger-location.ts';
import {
  acceptBreakpoint,
  callFrame,
  loadScript,
  pageURL,
  parseScript,
  pause,
  placeOf,
  reloadPage,
  startDebugger,
} from '../testing.ts';
import { compilerMappingPiece } from './debugger-script-mapping.ts';

const url = `${pageURL}app.js`;

/**
 * Some tests start the debugger a second time and assign the new backend here, so helpers have to
 * read the variable when they are called.
 */
let backend: TestBackend;

// Waits until the piece has called back, since the source map tests look at places right after a
// map has been delivered.
beforeAll(() => new Promise<void>(resolve => compilerMappingPiece.use(() => resolve())));
beforeEach(() => {
  backend = startDebugger();
});

/** Every place that the position comes to show at. */
function follow(scriptId: string, lineNumber: number): (string | null)[] {
  // The array goes on growing after it has been returned, so a test calls this first, changes
  // something, and compares at the end.
  const places: (string | null)[] = [];
  Velsor.debuggerModel.createLiveLocation(new DebuggerLocation(scriptId, lineNumber, 0), location => {
    // An update that leaves the position where it was adds no entry, but a return does: from the
    // file to the VM file and back makes three.
    if (places.at(-1) !== placeOf(location)) places.push(placeOf(location));
  });
  return places;
}

/** Where the frames of the present pause show. */
function placesOfFrames(): (string | null)[] {
  // Repeats are kept, unlike in follow, because two frames may stand at the same place and the
  // tests compare the list frame by frame.
  const places: (string | null)[] = [];
  for (const frame of Velsor.debuggerModel.callFrames ?? [])
    frame.createLiveLocation(location => places.push(placeOf(location)));
  return places;
}

function commit(file: UISourceCode, text: string): void {
  file.setWorkingCopy(text);
  file.commitWorkingCopy(() => {});
}

/**
 * Lists the files anew at each call. The tests pick them by index, in the order in which the
 * scripts were parsed.
 */
const vmFiles = () => Velsor.workspace.uiSourceCodesForProjectType(projectTypes.Debugger);

test('every script has a file of its own until the page begins anew', () => {
  parseScript(backend, '7');
  parseScript(backend, '12', `${pageURL}js/lib?v=3`);
  parseScript(backend, '13', 'http://other.test/', { startLine: 2, startColumn: 10 });
  expect(vmFiles().map(file => [file.name(), file.contentType().name(), file.isEditable()])).toEqual([
    ['VM7', 'script', false],
    ['VM12 lib?v=3', 'script', false],
    ['VM13', 'document', false],
  ]);
  const inline = vmFiles()[2];
  inline.requestContent(() => {});
  backend.answer('Debugger.getScriptSource', { scriptSource: 'go()' });
  expect(inline.content()!.split('\n')[2].indexOf('go()')).toBe(10);

  // Looked up before the reset, because the object is still asked afterwards: the VM files are
  // gone by then, while this file has only lost its source mapping and its script file.
  const file = Velsor.workspace.uiSourceCodeForURL(`${pageURL}js/lib?v=3`)!;
  backend.report('Debugger.globalObjectCleared');
  expect([vmFiles(), file.hasSourceMapping(), file.scriptFile()]).toEqual([[], false, null]);
});

test('an inline script that claims to begin further down than any document reaches begins at the top', () => {
  const lines = { startLine: 300_000_000, endLine: 300_000_001 };
  parseScript(backend, '1', pageURL, { ...lines, startColumn: 3e8 });
  parseScript(backend, '2', pageURL, { ...lines, startColumn: 20 });
  for (const file of vmFiles()) {
    file.requestContent(() => {});
    backend.answer('Debugger.getScriptSource', { scriptSource: 'go()' });
  }
  // Padding for 300 million lines would make an enormous string, so the line is dropped. The
  // column is dropped only where it is as absurd: 3e8 leaves the code at 0, while 20 leaves it at
  // 20.
  expect(vmFiles().map(file => file.content()!.indexOf('go()'))).toEqual([0, 20]);
});

// The third entry is what else is reported of the script. The last two rows differ in hasSourceURL
// alone: a mere name makes a network file only if the script gave it to itself.
test.for([
  ['a script with an address', url, {}, true],
  ['an inline script', url, { startLine: 3 }, false],
  ['a snippet', 'snippets:///1_1', {}, false],
  ['a content script with a mere name', 'helper', { isContentScript: true }, false],
  ['one that names itself', 'helper', { isContentScript: true, hasSourceURL: true }, true],
] as const)('whether %s is a network file', ([, address, more, isFile]) => {
  parseScript(backend, '1', address, more);
  expect(Boolean(Velsor.workspace.uiSourceCodeForURL(address))).toBe(isFile);
});

test('inline scripts move into their document when that comes', () => {
  const page = 'http://other.test/page';
  parseScript(backend, '1', page, { startLine: 2, endLine: 4 });
  parseScript(backend, '2', page, { startLine: 8, endLine: 10 });
  // Followed before the document exists, so the first place is in the VM file. The line is 9 in
  // both files, since neither of them shifts it.
  const places = follow('2', 9);
  const file = addFile(page);
  expect(places).toEqual(['VM2 page:9:0', 'page:9:0']);
  expect(file.uiLocationToRawLocation(9, 1)).toEqual(new DebuggerLocation('2', 9, 1));
});

describe('editing the file of a script', () => {
  let file: UISourceCode;

  beforeEach(() => {
    // The text of the script is known from here on, so a commit to this file leads straight to
    // setScriptSource, without a getScriptSource to be answered before it.
    file = loadScript(backend, '1', url, 'a();');
  });

  test('its places leave while the text differs from what runs, and return once the page has taken it', () => {
    // Gives the script file the source to compare with. While that is unknown and no edit is
    // waiting, _isOtherText says false, and the refused text below would not count as different.
    file.scriptFile()!.checkMapping();
    const places = follow('1', 0);
    const events: string[] = [];
    for (const type of ['DidDivergeFromVM', 'DidMergeToVM'] as const) {
      file.scriptFile()!.addEventListener(type, () => events.push(type));
    }
    file.setWorkingCopy('b');
    commit(file, 'b(');
    backend.refuse('Debugger.setScriptSource', 'No', {
      compileError: { message: 'Unexpected end', lineNumber: 1, columnNumber: 2 },
    });
    // The refused text stays in the file, where it can be put right. The position has gone to the
    // VM file, whose history is still empty because the page has taken nothing.
    expect([places.at(-1), file.content(), vmFiles()[0].history.length]).toEqual(['VM1 app.js:0:0', 'b(', 0]);

    commit(file, 'b();');
    backend.answer('Debugger.setScriptSource');
    expect(places).toEqual(['app.js:0:0', 'VM1 app.js:0:0', 'app.js:0:0']);
    // One event of each kind is enough for two commits: between the refusal of "b(" and the answer
    // to "b();" the file stays diverged, so nothing is reported again.
    expect([events, vmFiles()[0].content()]).toEqual([['DidDivergeFromVM', 'DidMergeToVM'], 'b();']);
    expect(vi.mocked(Velsor.log).mock.calls).toEqual([
      [`LiveEdit compile failed: Unexpected end at ${url}:1:2`, 'error'],
      ['Recompilation and update succeeded.', 'debug'],
    ]);
  });

  test('its places stay at their code through the edits that the page takes', () => {
    file.scriptFile()!.checkMapping();
    const places = follow('1', 0);
    commit(file, 'new();\na();');
    backend.answer('Debugger.setScriptSource');
    expect(places.at(-1)).toBe('app.js:1:0');
    commit(file, '(\nnew();\na();');
    backend.refuse('Debugger.setScriptSource', 'No');
    expect(places.at(-1)).toBe('VM1 app.js:1:0');
    commit(file, 'a();');
    backend.answer('Debugger.setScriptSource');
    expect(places.at(-1)).toBe('app.js:0:0');
    for (const [text, place] of [
      ['new();\na();\nbelow();', '1:0'],
      ['\nnew();\na(); }\nchanged', '2:0'],
      ['new();\n  a(); };', '1:2'],
    ]) {
      commit(file, text);
      backend.answer('Debugger.setScriptSource');
      expect(places.at(-1)).toBe(`app.js:${place}`);
    }
  });

  // Neither row has a compileError. Without data the error is logged alone; with data that
  // logDetailedError cannot read, the data is printed as JSON and the error follows it.
  test.for([
    [undefined, 'LiveEdit failed: No'],
    [{ code: 3 }, 'Unknown LiveEdit error: {"code":3}; No'],
  ] as const)('a refusal with %j is a warning', ([data, text]) => {
    commit(file, 'b();');
    backend.refuse('Debugger.setScriptSource', 'No', data);
    expect(Velsor.log).toHaveBeenCalledExactlyOnceWith(text, 'warning');
  });

  test('a file that the user has saved is saved once with each commit', () => {
    const written = vi.spyOn(ScrutorFrontendHost, 'save').mockImplementation(() => {});
    vi.spyOn(Velsor.fileManager, 'canWriteOver').mockReturnValue(true);
    Velsor.fileManager.savedURL(url);
    commit(file, 'b();');
    // Comes between the commit and the answer of the page. Neither this call nor that answer may
    // write the file a second time.
    Velsor.fileManager.savedURL(url);
    backend.answer('Debugger.setScriptSource');
    expect(written).toHaveBeenCalledExactlyOnceWith(url, 'b();', false);
  });

  test('a text that has left its disk stays in the page, which takes the next one', () => {
    const project = file.project();
    vi.spyOn(project, 'canSetFileContent').mockReturnValue(true);
    vi.spyOn(project, 'requestFileContent').mockImplementation((_file, callback) => callback(null));
    file.checkContentUpdated();
    // The content is gone but the working copy keeps the text, which makes the file dirty.
    // textCommitted sends nothing for a dirty file; otherwise the page would be given an empty
    // script here.
    expect([file.content(), file.workingCopy()]).toEqual(['', 'a();']);
    commit(file, 'b();');
    expect(backend.sent('Debugger.setScriptSource').map(({ params }) => params!.scriptSource)).toEqual([
      'b();',
    ]);
  });

  test('of two edits the later one runs, whichever is answered first', () => {
    file.scriptFile()!.checkMapping();
    for (const text of ['b();', 'c();']) commit(file, text);
    // Now "c();" is answered first and "b();" after it. _unansweredEdits holds only the newest
    // edit of a script, so the late answer finds nothing to end, and it must not bring "b();" back
    // as the text of the script.
    backend.commands.reverse();
    for (let edit = 0; edit < 2; edit++) backend.answer('Debugger.setScriptSource');
    expect([file.scriptFile()!.hasDivergedFromVM(), vmFiles()[0].content()]).toEqual([false, 'c();']);
  });

  test('an edit that is never answered ends with the next one that is', () => {
    file.scriptFile()!.checkMapping();
    commit(file, 'b();');
    // Takes the waiting command away, so "b();" stays unanswered and the file counts as diverged.
    // The edit for "c();" then takes its place in _unansweredEdits, and the answer to that one
    // clears the entry.
    backend.commands.length = 0;
    expect(file.scriptFile()!.hasDivergedFromVM()).toBe(true);
    commit(file, 'c();');
    backend.answer('Debugger.setScriptSource');
    expect(file.scriptFile()!.hasDivergedFromVM()).toBe(false);
  });

  test.for([
    ['the first text', []],
    ['an earlier edit', ['a(1);']],
  ] as const)(
    'a refused edit can be put right after the window was opened again, while %s runs',
    async ([, accepted]) => {
      for (const text of accepted) {
        commit(file, text);
        backend.answer('Debugger.setScriptSource');
      }
      commit(file, 'b(');
      backend.refuse('Debugger.setScriptSource', 'No');
      // The revision is not stored at once. If the window were opened again before that, the
      // refused text would be missing from it.
      await expect.poll(() => JSON.stringify(localStorage)).toContain('b(');
      backend = startDebugger({ keepStored: true });
      const reopened = parseScript(backend, '1', url).rawLocationToUILocation(0, 0)!.uiSourceCode;
      onTestFinished(() => Velsor.workspace.storedRevisions.clear(reopened));
      expect(reopened.content()).toBe('b(');

      commit(reopened, 'b();');
      // The new window has not shown the text that runs, so the edit waits until
      // _rememberEarlierTexts has looked for it: "a();" is the unedited content, "a(1);" a
      // revision in the history. One answer can lead to a further request, hence the loop.
      while (backend.sent('Debugger.getScriptSource').length)
        backend.answer('Debugger.getScriptSource', { scriptSource: accepted.at(-1) ?? 'a();' });
      expect(backend.sent('Debugger.setScriptSource')[0]?.params).toMatchObject({ scriptSource: 'b();' });
    },
  );

  test('a file that has outlived its page edits no script that has the same id now', () => {
    parseScript(backend, '2', url);
    backend.report('Debugger.globalObjectCleared');
    // Id 1 now belongs to other.js. An edit that went by the id alone would replace the code of
    // that script.
    parseScript(backend, '1', `${pageURL}other.js`);
    commit(file, 'b();');
    expect(backend.sent('Debugger.setScriptSource')).toEqual([]);
  });
});

test('a text for a file that nobody has read replaces what runs, also when an earlier one was refused', () => {
  const script = parseScript(backend, '1', url);
  const { uiSourceCode: file } = script.rawLocationToUILocation(0, 0)!;
  const answerSources = () => {
    while (backend.sent('Debugger.getScriptSource').length)
      backend.answer('Debugger.getScriptSource', { scriptSource: 'a();' });
  };
  // There is no text before this one, so _edit treats it as unseen and sends it without a
  // comparison. It asks for the running "a();" all the same and remembers it as shown, which is
  // what lets the next two commits through after the refusal.
  commit(file, 'b(');
  answerSources();
  backend.refuse('Debugger.setScriptSource', 'No');
  for (const text of ['b();', 'c();']) {
    commit(file, text);
    answerSources();
  }
  // The refused "b(" has had its answer and is no longer listed. "c();" is sent although "b();"
  // still waits.
  expect(backend.sent('Debugger.setScriptSource').map(({ params }) => params!.scriptSource)).toEqual([
    'b();',
    'c();',
  ]);
});

describe('a script that runs again under its address with another text', () => {
  /** The tab of the file has its text, and the text of the second run is on its way. */
  function runTwice(): UISourceCode {
    const file = loadScript(backend, '1', url, 'a();');
    file.scriptFile()!.checkMapping();
    // Binding the file again calls checkMapping, which asks for the text of script 2. Each test
    // decides what that is when it answers.
    parseScript(backend, '2', url);
    return file;
  }
  // Lists only edits that still wait for their answer, in the order in which they were sent.
  const edited = () => backend.sent('Debugger.setScriptSource').map(({ params }) => params!.scriptId);

  test('shows in a file of its own, and is not replaced by a save, however early that comes', () => {
    const file = runTwice();
    const places = follow('2', 0);
    commit(file, 'a(1);');
    // "b();" is not among the texts that the file has shown, nor among its earlier ones, so
    // sendIfShown holds the edit back from script 2 and logs why. Script 1 runs "a();", which the
    // file did show, and gets the edit.
    while (backend.sent('Debugger.getScriptSource').length)
      backend.answer('Debugger.getScriptSource', { scriptSource: 'b();' });
    expect([edited(), places.at(-1), file.scriptFile()!.hasDivergedFromVM()]).toEqual([
      ['1'],
      'VM2 app.js:0:0',
      true,
    ]);
    expect(Velsor.log).toHaveBeenCalledExactlyOnceWith(
      'LiveEdit failed: The text that the page runs is not known to this file.',
      'warning',
    );
  });

  test('shows a pause in the text that really runs, and all other places in the file', () => {
    const texts: Record<string, string> = { 1: 'a();', 2: 'b();', 3: 'b();' };
    for (const scriptId of Object.keys(texts)) parseScript(backend, scriptId, url);
    const places = follow('1', 0);
    pause(
      backend,
      Object.keys(texts).map(scriptId => callFrame(scriptId, 0)),
    );
    // An answer may bring about the next request, so this goes on until none is left. The first
    // pass runs unchecked: if the pause asked for no text at all, the test fails right there.
    for (let next = true; next; next = backend.sent('Debugger.getScriptSource').length > 0) {
      const { scriptId } = backend.sent('Debugger.getScriptSource')[0].params!;
      backend.answer('Debugger.getScriptSource', { scriptSource: texts[String(scriptId)] });
    }
    // The file goes by the last script, whose text is "b();". Script 2 runs the same text and may
    // show there, while the frame of script 1 would point into code that it does not run.
    expect(placesOfFrames()).toEqual(['VM1 app.js:0:0', 'app.js:0:0', 'app.js:0:0']);
    // The position outside the pause is of script 1 as well, yet it stays in the file: only frames
    // are moved to the text that really runs.
    expect(places).toEqual(['app.js:0:0']);
    expect(vmFiles()[1].uiLocationToRawLocation(0, 0)).toEqual(new DebuggerLocation('2', 0, 0));
  });

  test('is the one that is shown by a file that nobody has opened yet', () => {
    parseScript(backend, '1', url);
    // Nothing was loaded while script 1 was the last one, so the file takes its first text from
    // script 2 and has nothing to differ from.
    const file = loadScript(backend, '2', url, 'b();');
    expect([file.content(), file.scriptFile()!.hasDivergedFromVM()]).toEqual(['b();', false]);
  });

  test('takes edits in each of its copies while they have the text of the file', () => {
    const file = runTwice();
    backend.answer('Debugger.getScriptSource', { scriptSource: 'a();' });
    commit(file, 'a(1);');
    // Both scripts ran the text that the file had, so both get the edit. Until they have answered,
    // the file counts as diverged, whatever the texts are.
    expect([edited(), file.scriptFile()!.hasDivergedFromVM()]).toEqual([['1', '2'], true]);
    // The list is made once, before the first answer, so both edits are answered although each
    // answer shortens what is waiting.
    for (const _ of edited()) backend.answer('Debugger.setScriptSource');
    expect(file.scriptFile()!.hasDivergedFromVM()).toBe(false);
  });
});

// Shows what isSameCode lets pass: behind the file's text there may be empty lines and comments
// for the debugger. In the fourth row "b();" stands between them, which makes it other code in
// spite of the comment at the end.
test.for([
  ['a();\n', false],
  ['a();\n//# sourceURL=app.js\n', false],
  ['a();b();', true],
  ['a();\nb();\n//# sourceURL=app.js\n', true],
  ['', true],
] as const)('a file "a();" of the script %j has diverged: %s', ([scriptSource, hasDiverged]) => {
  const file = addFile(url, 'a();');
  // checkMapping asks for nothing while the file has no text of its own to compare, so the content
  // has to be loaded first.
  file.requestContent(() => {});
  parseScript(backend, '1', url);
  file.scriptFile()!.checkMapping();
  backend.answer('Debugger.getScriptSource', { scriptSource });
  expect(file.scriptFile()!.hasDivergedFromVM()).toBe(hasDiverged);
});

test('a script that names itself keeps its name over an edit', () => {
  parseScript(backend, '1', 'named.js', { hasSourceURL: true });
  const file = Velsor.workspace.uiSourceCodeForURL('named.js')!;
  file.requestContent(() => {});
  backend.answer('Debugger.getScriptSource', { scriptSource: 'a();' });
  for (const text of ['b();', 'b();\n//@ sourceURL=mine.js']) commit(file, text);
  expect(backend.sent('Debugger.setScriptSource').map(({ params }) => params!.scriptSource)).toEqual([
    'b();\n //# sourceURL=named.js',
    'b();\n//@ sourceURL=mine.js',
  ]);
});

test('a script without a file is edited in a copy, any other in its file', () => {
  const file = loadScript(backend, '1', url, 'a();');
  const anonymous = loadScript(backend, '2', '', 'a();');
  const forEdit = (file: UISourceCode) => Velsor.liveEditSupport.uiSourceCodeForLiveEdit(file);
  // The VM file is given, and the mapped network file comes back, so no copy is made for this
  // script.
  expect(forEdit(vmFiles()[0])).toBe(file);
  const copy = forEdit(anonymous);
  // A second request has to find the copy in the table. Another copy would split the edits of one
  // script over two files.
  expect(forEdit(anonymous)).toBe(copy);
  commit(copy, 'b();');
  backend.refuse('Debugger.setScriptSource', 'Not now');
  // Nothing has been committed since the refusal, so the repeated command comes from SavedAgain
  // alone. After a success the same call would send nothing.
  copy.saveAgain();
  expect(backend.commands.at(-1)!.params).toEqual({ scriptId: '2', scriptSource: 'b();' });
  backend.answer('Debugger.setScriptSource');
  expect(anonymous.content()).toBe('b();');
  reloadPage(backend);
  expect(Velsor.workspace.uiSourceCodesForProjectType(projectTypes.LiveEdit)).toEqual([]);
});

describe('a script with a source map', () => {
  const fetches = () => backend.sent('Network.loadResourceForFrontend');
  const parseCompiled = (scriptId: string) =>
    parseScript(backend, scriptId, url, { sourceMapURL: 'maps/app.map' });
  /** Line 0 comes from line 5 of the source; line 1 has no source. */
  const map = JSON.stringify({ sources: ['../src/app.ts'], sourcesContent: ['source'], mappings: 'AAKA;A' });
  // Answers the map request that is waiting, with the map above unless a test gives another
  // content.
  const deliver = (content = map) =>
    backend.answer('Network.loadResourceForFrontend', { statusCode: 200, content });

  test('shows as its source wherever the map has one; the map is fetched once', () => {
    parseCompiled('1');
    parseCompiled('2');
    const places = [follow('1', 0), follow('2', 0), follow('1', 1)];
    // Both scripts name the same map, and one request serves them both.
    expect(fetches().map(({ params }) => params)).toEqual([
      {
        frameId: 'main',
        url: `${pageURL}maps/app.map`,
        requestHeaders: { 'X-Source-Map-Request-From': 'scrutor' },
      },
    ]);
    // Servers may put such a line before JSON to keep it from running as a script, so it has to be
    // skipped before the map is parsed.
    deliver(`)]}'\n${map}`);
    expect(places).toEqual([['app.js:0:0', 'app.ts:5:0'], ['app.js:0:0', 'app.ts:5:0'], ['app.js:1:0']]);
    const source = Velsor.workspace.uiSourceCodeForURL(`${pageURL}src/app.ts`)!;
    expect(source.uiLocationToRawLocation(3, 0)).toEqual(new DebuggerLocation('1', 0, 0));
    expect([source.uiLocationToRawLocation(6, 0), source.isEditable()]).toEqual([null, false]);
    backend.report('Debugger.globalObjectCleared');
    expect(source.hasSourceMapping()).toBe(false);
  });

  test.for([
    ['the text that was compiled', 'a();', undefined],
    ['no text', undefined, undefined],
    ['other line ends', 'a();\nb();\n', 'a();\r\nb();'],
  ])(
    'with a map that has %s, shows as itself while its source is another one',
    ([, compiled, text = 'a();']) => {
      const source = addFile(`${pageURL}src/app.ts`, text);
      source.requestContent(() => {});
      parseCompiled('1');
      // JSON turns an undefined entry into null, which is the map without a text. What the source
      // held before its first change then serves for the comparison.
      deliver(JSON.stringify({ ...JSON.parse(map), sourcesContent: [compiled] }));
      const places = follow('1', 0);
      commit(source, `new();\n${text}`);
      expect(places).toEqual(['app.ts:5:0', 'app.js:0:0']);
      commit(source, text);
      expect(places.at(-1)).toBe('app.ts:5:0');
    },
  );

  test('shows as itself once it has been edited, which its map knows nothing of', () => {
    const compiled = loadScript(backend, '1', url, 'a();');
    parseCompiled('2');
    deliver();
    const places = follow('2', 0);
    commit(compiled, '\na();');
    // Script 2 gets the edit only after its running text is known to be one that the file has
    // shown, so the sources are answered before the edits.
    while (backend.sent('Debugger.getScriptSource').length)
      backend.answer('Debugger.getScriptSource', { scriptSource: 'a();' });
    while (backend.sent('Debugger.setScriptSource').length) backend.answer('Debugger.setScriptSource');
    expect(places).toEqual(['app.ts:5:0', 'app.js:1:0']);
  });

  test('pauses in itself where another script of that source was made from another text', () => {
    for (const [scriptId, text] of [
      ['1', 'old'],
      ['2', 'new'],
    ]) {
      parseScript(backend, scriptId, `${url}?${scriptId}`, { sourceMapURL: `maps/${scriptId}.map` });
      deliver(JSON.stringify({ ...JSON.parse(map), sourcesContent: [text] }));
    }
    pause(backend, [callFrame('1', 0), callFrame('2', 0)]);
    // Both maps lead to one source file, which has the text that came first, "old". Script 2 was
    // made from "new", so its frame is shown in its own file, named with its query.
    expect(placesOfFrames()).toEqual(['app.ts:5:0', 'app.js?2:0:0']);
  });

  test('shows as itself when the map is no JSON, which the next script fetches again', () => {
    const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
    onTestFinished(() => logged.mockRestore());
    parseCompiled('1');
    deliver('<html>');
    parseCompiled('2');
    // The first request has been answered, so the one that waits belongs to script 2: a map that
    // could not be read is not kept for the next script.
    expect([follow('1', 0), fetches().length]).toEqual([['app.js:0:0'], 1]);
  });

  test('does not take a map that was asked for on the page before', () => {
    parseCompiled('1');
    reloadPage(backend);
    parseCompiled('1');
    const places = follow('1', 0);
    // Answers the request from before the reload, which is still first in line. It must change
    // nothing, though its script had the same id and address; the next answer belongs to the new
    // script.
    deliver();
    expect(places).toEqual(['app.js:0:0']);
    deliver();
    expect(places).toEqual(['app.js:0:0', 'app.ts:5:0']);
  });

  describe('whose source has its address, as a development server names it', () => {
    const served = `${pageURL}src/cart.ts`;
    const source = 'interface Cart {}\nexport const cart: Cart = {};\nopen(cart);\n';
    const compiled = 'export const cart = {};\nopen(cart);\n';
    const ownMap = (sourcesContent: string[], mappings = 'AACA;AACA') =>
      JSON.stringify({ sources: ['cart.ts'], sourcesContent, mappings });
    const serve = (scriptId: string, content: string, query = '') => {
      // The id within the map's address makes each script ask for a map of its own. With an
      // address that was used before there would be no request for deliver to answer.
      parseScript(backend, scriptId, served + query, { sourceMapURL: `data:,${scriptId}` });
      deliver(content);
      answerSources();
    };
    const answerSources = () => {
      // The running code ends with a comment that the text in a map lacks. It must still count as
      // the same text, as isSameCode has it.
      while (backend.sent('Debugger.getScriptSource').length)
        backend.answer('Debugger.getScriptSource', { scriptSource: `${compiled}//# sourceMappingURL=data:` });
    };

    test.for([
      ['', 'AACA;AACA'],
      ['with a map that tells lines apart no better than the text does', 'AAAA'],
      ['after a hot replacement and a reload', 'AACA;AACA', '?t=1'],
    ] as const)('shows as the text of the map, beside its own %s', ([, mappings, query]) => {
      serve('1', ownMap([source], mappings), query);
      const { uiSourceCode: file } = Velsor.debuggerModel.rawLocationToUILocation(
        new DebuggerLocation('1', 0, 0),
      )!;
      file.requestContent(() => {});
      expect([file.name(), file.content(), file.isEditable()]).toEqual(['cart.ts', source, false]);
      // The served address is taken by the script's own file, so the source gets a different one,
      // and the two can be open side by side.
      expect(file.uri()).toBe('source-map://shop.test/src/cart.ts');
      expect(file.uiLocationToRawLocation(0, 0)).toEqual(new DebuggerLocation('1', 0, 0));
      const own = Velsor.workspace.uiSourceCodeForURL(served + (query ?? ''))!;
      expect(own.uiLocationToRawLocation(1, 0)).toEqual(new DebuggerLocation('1', 1, 0));
    });

    test('has its breakpoints in the code that runs by now, also when only what it imports was replaced', () => {
      serve('1', ownMap([source]));
      const { uiSourceCode: file } = Velsor.debuggerModel.rawLocationToUILocation(
        new DebuggerLocation('1', 0, 0),
      )!;
      Velsor.breakpointManager.setBreakpoint(file, 2, '', true);
      acceptBreakpoint(backend, '1');
      // The map is the same, byte for byte.
      parseScript(backend, '2', `${served}?t=1`, { sourceMapURL: 'data:,1' });
      // No deliver comes before this, because the map has the address that script 1 used and is
      // there already.
      answerSources();
      expect(backend.sent('Debugger.setBreakpointByUrl').map(({ params }) => params)).toMatchObject([
        { url: `${served}?t=1`, lineNumber: 1 },
      ]);
      acceptBreakpoint(backend, '2');
      // One location is expected and not two, although both scripts were made from this source:
      // the code of script 1 has been replaced.
      expect(Velsor.breakpointManager.breakpointLocationsForUISourceCode(file)).toMatchObject([
        { uiLocation: { lineNumber: 2 } },
      ]);
    });

    test('tells its source while the page runs another text of that', () => {
      serve('1', ownMap([source]));
      const { uiSourceCode: file } = Velsor.debuggerModel.rawLocationToUILocation(
        new DebuggerLocation('1', 0, 0),
      )!;
      // Serves one more script, whose map has the given text, and asks the source that is already
      // open. The latest script decides: a newer text makes it replaced, and its own text, served
      // again, makes it current. The query is part of the ids, so that both rounds have ids of
      // their own.
      const isReplacedBy = (scriptId: string, text: string, query: string) => {
        serve(scriptId, ownMap([text]), query);
        return file.isCodeReplaced();
      };
      // A bundler may also evaluate the new text under the old name.
      for (const query of ['?t=1', ''])
        expect([
          isReplacedBy(`2${query}`, `// New.\n${source}`, query),
          isReplacedBy(`3${query}`, source, query),
        ]).toEqual([true, false]);
    });

    test.for([
      ['has that text', ownMap([compiled], 'AAAA;AACA')],
      ['names a source without a text', ownMap([])],
    ])('shows as itself where the map %s', ([, content]) => {
      serve('1', content);
      expect(follow('1', 1)).toEqual(['cart.ts:1:0']);
      expect(Velsor.workspace.uiSourceCodeForURL(served)!.isEditable()).toBe(true);
      // No project was made for sources of this host, so the served file is the only one for its
      // code, and it can be edited.
      expect(Velsor.workspace.project('source-map://shop.test')).toBeUndefined();
    });

    test('shows the code of a bundle, too, where it has the text of its source', () => {
      serve('1', ownMap([compiled], 'AAAA;AACA'));
      parseScript(backend, '2', `${pageURL}bundle.js`, { sourceMapURL: 'bundle.map' });
      deliver(JSON.stringify({ sources: ['src/cart.ts'], sourcesContent: [compiled], mappings: 'AACA' }));
      expect([follow('1', 1), follow('2', 0)]).toEqual([['cart.ts:1:0'], ['cart.ts:1:0']]);
      const file = Velsor.workspace.uiSourceCodeForURL(served)!;
      // Two scripts show in this line, and the way back has to choose one: the script that was
      // served under the file's address comes before the bundle.
      expect(file.uiLocationToRawLocation(1, 0)).toEqual(new DebuggerLocation('1', 1, 0));
    });

    describe('in a folder that its address is mapped to', () => {
      const ownPlace = 'source-map://shop.test/src/cart.ts:1';
      const folderFile = `file://${folderPath}/cart.ts:1`;
      const placeNow = (scriptId: string) => {
        const location = Velsor.debuggerModel.rawLocationToUILocation(new DebuggerLocation(scriptId, 0, 0))!;
        return `${location.url()}:${location.lineNumber}`;
      };
      let folder: TestFolder;

      // Sets the address mapping and the folder up first and then starts the debugger with them,
      // which replaces the backend made before the test.
      const start = (text: string) => {
        const setting = settings.createSetting<object>('fileSystemMapping', {});
        const mapping = { fileSystemPath: folderPath, urlPrefix: `${pageURL}src/`, pathPrefix: '/' };
        setting.set({ [folderPath]: [mapping] });
        onTestFinished(() => void setting.set({}));
        folder = createTestFolder(() => ScrutorFrontendAPI, folderPath, { 'cart.ts': text }, true);
        backend = startDebugger({ folder });
      };
      // The folder is read in the background, so its file has to be waited for.
      const listed = () => expect.poll(() => Velsor.workspace.uiSourceCodeForURL(served)).not.toBeNull();

      test.for([
        ['its source', source, folderFile],
        ['an edited source', `// New.\n${source}`, ownPlace],
        ['its own text', compiled, ownPlace],
      ])(
        'shows there only where the file has its source, also when that is listed later: %s',
        async ([, text, place]) => {
          // Runs both orders: first the file is listed before the script comes, then the script is
          // served without waiting for the listing. The outcome must be the same.
          for (const isLate of [false, true]) {
            start(text);
            if (!isLate) await listed();
            serve('1', ownMap([source]));
            await listed();
            await expect.poll(() => placeNow('1')).toBe(place);
          }
        },
      );

      test('is edited there where nothing was compiled', async () => {
        start(compiled);
        await listed();
        serve('1', ownMap([compiled], 'AAAA;AACA'));
        const file = Velsor.workspace.uiSourceCodeForURL(served)!;
        await new Promise<void>(resolve => file.requestContent(() => resolve()));
        commit(file, 'open();');
        // The poll calls this repeatedly. The edit is sent only once the running text is known, so
        // sources that were asked for meanwhile are answered each time; then the text for the page
        // and the one on the disk are read together.
        const edited = () => {
          answerSources();
          const [edit] = backend.sent('Debugger.setScriptSource');
          return [edit?.params?.scriptSource, folder.files.get('cart.ts')];
        };
        await expect.poll(edited).toEqual(['open();', 'open();']);
      });

      test('is not replaced by its source when that is saved, and follows its hot replacement', async () => {
        start(source);
        await listed();
        serve('1', ownMap([source]));
        await expect.poll(() => placeNow('1')).toBe(folderFile);
        const file = Velsor.workspace.uiSourceCodeForURL(served)!;
        await new Promise<void>(resolve => file.requestContent(() => resolve()));
        const edited = `// New.\n${source}`;
        commit(file, edited);
        await expect.poll(() => folder.files.get('cart.ts')).toBe(edited);
        expect([backend.sent('Debugger.setScriptSource'), placeNow('1')]).toEqual([[], `${served}:0`]);

        serve('2', ownMap([edited], 'AAEA;AACA'), '?t=1');
        await expect.poll(() => placeNow('2')).toBe(`file://${folderPath}/cart.ts:2`);
        expect(file.uiLocationToRawLocation(3, 0)).toEqual(new DebuggerLocation('2', 1, 0));

        // The page is faster than the user, who comes back from the program that has saved it.
        const newest = `// Newer.\n${edited}`;
        // Changes the disk behind the window's back: the file here still has the older text when
        // script 3 arrives, so that script shows in its own file until checkContentUpdated has
        // read the new one.
        folder.files.set('cart.ts', newest);
        serve('3', ownMap([newest], 'AAGA;AACA'), '?t=2');
        expect(placeNow('3')).toBe(`${served}?t=2:0`);
        file.checkContentUpdated();
        await expect.poll(() => placeNow('3')).toBe(`file://${folderPath}/cart.ts:3`);
      });
    });
  });

  test('fetches none while source maps are switched off', () => {
    settings.jsSourceMapsEnabled.set(false);
    // The setting is shared by the tests, and left off it would keep later ones from fetching
    // maps.
    onTestFinished(() => void settings.jsSourceMapsEnabled.set(true));
    parseCompiled('1');
    expect(fetches()).toEqual([]);
  });
});
