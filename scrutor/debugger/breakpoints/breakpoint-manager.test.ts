/*
 * Drives the breakpoint manager through a scripted backend and compares three views after each
 * step: where breakpoints show, what is stored, and which commands await an answer. Before each
 * test a debugger starts with one loaded script, and both are kept in shared variables that tests
 * replace after a reload or restart. Nothing is answered by itself, so a test decides whether a
 * reply comes before or after a change, or is lost. The cases go from single replies through
 * reloads, pretty print and source maps to renamed, saved and edited files.
 */
import { beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import { incompleteReply } from '../../protocol/foreign.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { compilerMappingPiece } from '../mappings/debugger-script-mapping.ts';
import {
  acceptBreakpoint,
  callFrame,
  loadScript,
  parseScript,
  pause,
  placeOf,
  reloadPage,
  startDebugger,
} from '../testing.ts';

const url = 'http://shop.test/app.js';
const text = 'a();b();\nc();\nd();\ne();';

let backend: TestBackend;
let file: UISourceCode;

beforeEach(() => {
  backend = startDebugger();
  file = loadScript(backend, '1', url, text);
});

/**
 * Reads `file` at the time of the call, so after a test has put a reloaded file there, the
 * breakpoint goes into that one.
 */
const set = (lineNumber: number, condition = '') =>
  Velsor.breakpointManager.setBreakpoint(file, lineNumber, condition, true);
const shown = () =>
  Velsor.breakpointManager.allBreakpointLocations().map(({ uiLocation }) => placeOf(uiLocation));
const stored = () => settings.breakpoints.get().map(item => `${item.sourceFileId}:${item.lineNumber}`);
/**
 * Lists commands still without an answer: once one is answered it is gone from here, which the
 * loops that run until this is empty depend on.
 */
const requests = () => backend.sent('Debugger.setBreakpointByUrl').map(({ params }) => params);
const removals = () => backend.sent('Debugger.removeBreakpoint').map(({ params }) => params!.breakpointId);

function format(isFormatted: boolean): Promise<unknown> {
  return new Promise(resolve => {
    // Listens before it switches, so that an event sent at once is not missed. The listener stays,
    // but resolving a settled promise again does nothing.
    file.addEventListener('FormattedChanged', resolve);
    file.setFormatted(isFormatted);
  });
}

test('a breakpoint moves to where the backend puts it, and back to its own line when it is disabled', () => {
  const events: string[] = [];
  for (const type of ['breakpoint-added', 'breakpoint-removed'] as const) {
    Velsor.breakpointManager.addEventListener(type, ({ data }) =>
      events.push(`${type} ${data.uiLocation.lineNumber}`),
    );
  }
  const breakpoint = set(1);
  const id = acceptBreakpoint(backend, '1', 2);
  expect(events).toEqual(['breakpoint-added 1', 'breakpoint-removed 1', 'breakpoint-added 2']);
  expect(Velsor.breakpointManager.setBreakpoint(file, 2, 'n > 1', false)).toBe(breakpoint);
  expect([shown(), removals(), requests()]).toEqual([['app.js:1:0'], [id], []]);
  // The stored line is the one the user chose, 1, although the backend had moved the breakpoint to
  // 2.
  expect(settings.breakpoints.get()).toEqual([
    { sourceFileId: url, lineNumber: 1, condition: 'n > 1', enabled: false },
  ]);
});

// Each row gives the reply, the places shown after it, the stored lines in the order they were
// set, and the reason in the error message, if one is due. A reply that is a string stands for an
// error.
test.for([
  ['a refusal drops it but for its stored item, and says why', 'Busy', ['app.js:2:0'], [2, 1], 'Busy'],
  ['so does a reply without an id', {}, ['app.js:2:0'], [2, 1], incompleteReply],
  ['without a place it stays on its line', { breakpointId: 'b' }, ['app.js:1:0', 'app.js:2:0'], [2, 1]],
  [
    'so it does when its script has gone',
    { breakpointId: 'b', locations: [{ scriptId: 'gone', lineNumber: 3 }] },
    ['app.js:1:0', 'app.js:2:0'],
    [2, 1],
  ],
  [
    "on another one's line it removes itself",
    { breakpointId: 'b', locations: [{ scriptId: '1', lineNumber: 2 }] },
    ['app.js:2:0'],
    [2],
  ],
] as const)('%s', ([, reply, places, lines, reason]) => {
  set(2);
  acceptBreakpoint(backend, '1');
  set(1);
  backend.answer('Debugger.setBreakpointByUrl', reply);
  expect([shown(), stored()]).toEqual([places, lines.map(line => `${url}:${line}`)]);
  expect(vi.mocked(Velsor.showErrorMessage).mock.calls.flat()).toEqual(
    reason ? [`The breakpoint at app.js:2 could not be set: ${reason}`] : [],
  );
});

test('one that the backend keeps although it was removed is told of', () => {
  const breakpoint = set(1);
  acceptBreakpoint(backend, '1');
  breakpoint.remove();
  backend.answer('Debugger.removeBreakpoint', 'Busy');
  // The removal holds here whatever the backend answers; the refusal only leads to a message.
  expect(shown()).toEqual([]);
  expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith(
    'The breakpoint could not be removed: Busy',
  );
});

describe('a reply that comes after a change', () => {
  // The changes are functions because `file` is set in `beforeEach`, which has not run yet when
  // this table is built.
  test.for([
    ['removed', () => set(1).remove(), [], []],
    ['disabled', () => set(1).setEnabled(false), ['app.js:1:0'], []],
    ['given conditions', () => ['', 'a', 'b'].map(condition => set(1, condition)), ['app.js:1:0'], ['b']],
    ['removed and set again', () => [set(1).remove(), set(1, 'new')], ['app.js:1:0'], ['new']],
    ['gone with its page', () => [set(1), reloadPage(backend)], [], []],
  ] as const)('is taken back: %s', ([, change, places, conditions]) => {
    change();
    // Even three changes in a row leave one request under way: the next one has to wait for the
    // reply to the first.
    expect(requests()).toHaveLength(1);
    const id = acceptBreakpoint(backend, '1', 3);
    expect([removals(), shown()]).toEqual([[id], places]);
    // Of the conditions '', 'a' and 'b' only the last is sent, as those between were outdated
    // before their turn came.
    expect(requests().map(request => request!.condition)).toEqual(conditions);
    // The outdated breakpoint is taken out before the new one is asked for; the set command
    // therefore comes last.
    if (conditions.length) expect(backend.commands.at(-1)!.method).toBe('Debugger.setBreakpointByUrl');
  });
});

test('after a reload the backend holds each breakpoint once, with its condition', () => {
  const breakpoint = set(1, 'n > 1');
  const id = acceptBreakpoint(backend, '1');
  reloadPage(backend);
  // Without its script the breakpoint shows nowhere, but its id is not given up until the script
  // is back.
  expect([shown(), removals()]).toEqual([[], []]);
  file = loadScript(backend, '2', url, text);
  // The former id is removed and the line is asked for anew, together. Without the removal the
  // backend would hold the breakpoint twice.
  expect([removals(), requests()]).toEqual([
    [id],
    [{ url, lineNumber: 1, columnNumber: 0, condition: 'n > 1' }],
  ]);
  acceptBreakpoint(backend, '2');
  // The object outlives its page, so a reference taken before the reload still works.
  expect(Velsor.breakpointManager.breakpointsForUISourceCode(file)).toEqual([breakpoint]);
});

test('a new script that still names the former breakpoint does not cost the next one its place', () => {
  const accept = (breakpointId: string, scriptId: string) =>
    backend.answer('Debugger.setBreakpointByUrl', { breakpointId, locations: [{ scriptId, lineNumber: 1 }] });
  const breakpoint = set(1);
  accept('first', '1');
  reloadPage(backend);
  file = loadScript(backend, '2', url, text);
  const location = { scriptId: '2', lineNumber: 1 };
  // Arrives while the removal of 'first' and the request for its successor are both unanswered, so
  // this id must not be taken for the new one.
  backend.report('Debugger.breakpointResolved', { breakpointId: 'first', location });
  backend.answer('Debugger.removeBreakpoint');
  accept('second', '2');
  expect([removals(), shown()]).toEqual([[], ['app.js:1:0']]);
  breakpoint.remove();
  // Only the id in force is removed; 'first' has already been dealt with and is not sent again.
  expect(removals()).toEqual(['second']);
});

test('a script that is parsed later gets the breakpoint too', () => {
  set(1);
  const breakpointId = acceptBreakpoint(backend, '1');
  parseScript(backend, '2');
  // The second script id belongs to no known script, and so adds no place.
  for (const scriptId of ['2', 'gone']) {
    backend.report('Debugger.breakpointResolved', { breakpointId, location: { scriptId, lineNumber: 5 } });
  }
  expect(shown()).toEqual(['app.js:1:0', 'VM2:5:0']);
  // The breakpoint is listed once for each of its two places, yet its id must be removed only
  // once.
  Velsor.breakpointManager.removeAllBreakpoints();
  expect([shown(), stored(), removals()]).toEqual([[], [], [breakpointId]]);
});

test('many changes are stored once, and what returns with them keeps what another window has made of it', () => {
  const [first] = [set(0), set(1), set(2)];
  localStorage.breakpoints = localStorage.breakpoints.replace('"condition":""', '"condition":"n > 1"');
  const write = vi.spyOn(settings.breakpoints, 'set');
  const manager = Velsor.breakpointManager;
  manager.changeTogether(() => {
    manager.removeAllBreakpoints();
    // Passes the condition this window knows, an empty one. The store must nevertheless end up
    // with 'n > 1'.
    manager.restoreBreakpoint(file, 0, first.condition(), first.enabled());
  });
  expect(write).toHaveBeenCalledOnce();
  expect(JSON.parse(localStorage.breakpoints)).toMatchObject([{ lineNumber: 0, condition: 'n > 1' }]);
});

test('plain and pretty-printed lines are stored apart, and both return after a reload', async () => {
  // Disabled, so that it sends nothing and the only request below is that of the pretty line.
  Velsor.breakpointManager.setBreakpoint(file, 3, '', false);
  await format(true);
  set(1);
  expect(requests()).toMatchObject([{ lineNumber: 0, columnNumber: 4 }]);
  expect(stored()).toEqual([`${url}:3`, `deobfuscated:${url}:1`]);

  reloadPage(backend);
  file = loadScript(backend, '2', url, text);
  expect(shown()).toEqual(['app.js:0:0', 'app.js:3:0']);
  await format(true);
  expect(shown()).toEqual(['app.js:1:0', 'app.js:4:0']);
});

describe('with pretty print, which puts b() on a line of its own', () => {
  test.for([
    ['the plain text', false, 'app.js:2:0', { lineNumber: 1, columnNumber: 0 }],
    ['the pretty text', true, 'app.js:0:0', { lineNumber: 0, columnNumber: 4 }],
  ] as const)('a breakpoint set in %s stays with its code in the other', async ([, pretty, place, sent]) => {
    if (pretty) await format(true);
    const breakpoint = Velsor.breakpointManager.setBreakpoint(file, 1, '', false);
    await format(!pretty);
    expect(shown()).toEqual([place]);
    breakpoint.setEnabled(true);
    expect([shown(), requests()]).toMatchObject([[place], [sent]]);
  });

  test('two of the pretty text may share a plain line', async () => {
    await format(true);
    const breakpoints = [0, 1].map(line => Velsor.breakpointManager.setBreakpoint(file, line, '', false));
    await format(false);
    for (const breakpoint of breakpoints) {
      breakpoint.setEnabled(true);
      acceptBreakpoint(backend, '1');
    }
    await format(true);
    expect(shown()).toEqual(['app.js:0:0', 'app.js:1:0']);
  });

  test('one that is set before the pretty text has come is on a plain line', async () => {
    const formatted = format(true);
    set(1);
    await formatted;
    expect([shown(), stored()]).toEqual([['app.js:2:0'], [`${url}:1`]]);
  });

  test('two of one line number, a plain and a pretty one, both return', async () => {
    const item = { lineNumber: 1, enabled: true };
    settings.breakpoints.set([
      { ...item, sourceFileId: url, condition: 'plain' },
      { ...item, sourceFileId: `deobfuscated:${url}`, condition: 'pretty' },
    ]);
    // The manager reads the stored items when it is made, so the debugger has to start again after
    // they are written.
    backend = startDebugger({ keepStored: true });
    file = loadScript(backend, '1', url, text);
    acceptBreakpoint(backend, '1');
    await format(true);
    expect(shown()).toEqual(['app.js:1:0', 'app.js:2:0']);
    expect(Velsor.breakpointManager.allBreakpoints().map(one => one.condition())).toEqual([
      'pretty',
      'plain',
    ]);
  });
});

/** Agrees to everything about breakpoints that was asked. */
function settle(scriptId: string): void {
  // An answer can bring forth the next command, such as a request that waited for a removal, so it
  // looks again after each one until neither kind is left.
  for (;;) {
    if (backend.sent('Debugger.removeBreakpoint').length) backend.answer('Debugger.removeBreakpoint');
    else if (requests().length) acceptBreakpoint(backend, scriptId);
    else return;
  }
}

test('those of the pretty text outlast a load of the page, also three on one plain line', async () => {
  const start = async (scriptId: string) => {
    file = loadScript(backend, scriptId, url, 'a();b();c();\nd();');
    await format(true);
  };
  reloadPage(backend);
  await start('2');
  // Two equal conditions among four let a mix-up of lines show up in the order of the list.
  const conditions = ['x', '', 'y > 1', ''];
  for (const [line, condition] of conditions.entries()) set(line, condition);
  settle('2');
  const lines = [0, 1, 2, 3].map(line => `app.js:${line}:0`);
  expect(shown()).toEqual(lines);
  const isStored = () => settings.breakpoints.get().map(item => item.condition);

  reloadPage(backend);
  await start('3');
  settle('3');
  expect([shown(), isStored()]).toEqual([lines, conditions]);

  // A new start leaves nothing but the stored items to rebuild from, whereas the reload above kept
  // the objects.
  backend = startDebugger({ keepStored: true });
  await start('1');
  settle('1');
  expect([shown(), isStored()]).toEqual([lines, conditions]);

  // Before anybody has looked at the pretty text.
  backend = startDebugger({ keepStored: true });
  file = loadScript(backend, '1', url, 'a();b();c();\nd();');
  file.followPage('x();\na();b();c();\nd();');
  await expect.poll(stored).toEqual([1, 2, 3, 4].map(line => `deobfuscated:${url}:${line}`));
});

test('the page stops on pretty lines that this window has not shown, also after another build', async () => {
  settings.breakpoints.set([
    { sourceFileId: `deobfuscated:${url}`, lineNumber: 1, condition: '', enabled: true },
  ]);
  backend = startDebugger({ keepStored: true });
  file = loadScript(backend, '1', url, text);
  // Nothing has called `format` here: the pretty line is turned into a plain position without
  // being shown.
  await expect.poll(requests).toMatchObject([{ lineNumber: 0, columnNumber: 4 }]);
  acceptBreakpoint(backend, '1');

  reloadPage(backend);
  file = loadScript(backend, '2', url, 'first();b();');
  await expect.poll(() => requests().at(-1)).toMatchObject({ lineNumber: 0, columnNumber: 8 });
  expect(stored()).toEqual([`deobfuscated:${url}:1`]);
});

test.for(['seen', 'not asked for yet'])(
  'a breakpoint is set at its line when others change a script without a tab, whose text was %s',
  known => {
    file =
      known === 'seen' ? file : parseScript(backend, '2', `${url}2`).rawLocationToUILocation(0)!.uiSourceCode;
    set(1);
    acceptBreakpoint(backend, '1');
    file.addRevision(`new();\n${text}`);
    backend.answer('Debugger.getScriptSource', { scriptSource: text });
    backend.answer('Debugger.setScriptSource');
    expect([shown(), stored()]).toEqual([[`${file.name()}:2:0`], [`${file.url}:2`]]);
    expect(requests().at(-1)).toMatchObject({ lineNumber: 2 });
  },
);

test('one whose reply was lost is removed by the name that a pause or a new script tells', () => {
  const breakpointId = 'lost';
  const tell = {
    pause: () => pause(backend, [callFrame('1', 2)], { hitBreakpoints: [breakpointId] }),
    script: () => {
      const location = { scriptId: '1', lineNumber: 1 };
      backend.report('Debugger.breakpointResolved', { breakpointId, location });
    },
  };
  for (const tellName of Object.values(tell)) {
    const breakpoint = set(1);
    // Forgets the request without an answer, which is how a lost command is played: the id can
    // then come only from the pause or the script.
    backend.commands.length = 0;
    tellName();
    // The breakpoint is still wanted, so the id that was told is kept and serves for the removal
    // that follows.
    expect(removals()).toEqual([]);
    breakpoint.remove();
    expect(removals()).toEqual([breakpointId]);
    backend.answer('Debugger.removeBreakpoint');

    // Here the user's removal comes before the id is known. As soon as it is told, the backend is
    // asked to drop it.
    set(1).remove();
    backend.commands.length = 0;
    tellName();
    expect(removals()).toEqual([breakpointId]);
    backend.answer('Debugger.removeBreakpoint');
  }
});

// The number is how many requests go out after the wait. A lost command alone causes none; it
// takes a renewed wish for the breakpoint.
test.for([
  ['the page has been loaded anew', () => [reloadPage(backend), loadScript(backend, '2', url, text)], 1],
  ['it has been switched off and on', () => [false, true].map(enabled => set(1).setEnabled(enabled)), 1],
  ['nobody has wished for it again', () => [], 0],
] as const)('one whose command was lost is sent again after a while when %s', ([, wish, count]) => {
  // Has to come before the breakpoint is set, so that any timer started from then on is a fake
  // one. The real ones return even if an expectation fails.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  set(1);
  backend.commands.length = 0;
  wish();
  expect(requests()).toEqual([]);
  vi.advanceTimersByTime(30_000);
  expect(requests()).toHaveLength(count);
  while (requests().length) acceptBreakpoint(backend, '2');
  // Once answered, it must not be sent again, however much time goes by.
  vi.advanceTimersByTime(60_000);
  expect(requests()).toEqual([]);
});

test('a pause at a breakpoint that was removed a moment ago does not take the next one along', () => {
  const former = set(1);
  const formerId = acceptBreakpoint(backend, '1');
  former.remove();
  // Its request is unanswered when the pause names the former id, so two things are open at once:
  // that removal and this request.
  set(0);
  pause(backend, [callFrame('1', 1)], { hitBreakpoints: [formerId] });
  acceptBreakpoint(backend, '1');
  expect([removals(), shown()]).toEqual([[formerId], ['app.js:0:0']]);
});

describe('in the source of a bundle', () => {
  const source = 'http://shop.test/app.ts';
  const bundle = 'http://shop.test/bundle.js';
  const sourceText = 'a();\nb();\nc();\n\nd();';

  // The mapping is a piece that has to be loaded before a source map can lead to a file, so the
  // tests wait for it.
  beforeAll(() => new Promise<void>(resolve => compilerMappingPiece.use(() => resolve())));

  /** Its lines come behind so many others. */
  const load = (scriptId: string, linesAbove: number, sourcesContent = sourceText) => {
    parseScript(backend, scriptId, bundle, { sourceMapURL: `bundle.${scriptId}.map` });
    for (const { lineNumber } of places) {
      // Reports what the backend still holds for the address, before the source map is there, as a
      // script parsed after a reload would meet it.
      const location = { scriptId, lineNumber };
      backend.report('Debugger.breakpointResolved', { breakpointId: `${bundle}:${lineNumber}:0`, location });
    }
    const mappings = `${';'.repeat(linesAbove)}AAAA;AACA;AACA;AAEA`;
    const map = JSON.stringify({ sources: [source], sourcesContent: [sourcesContent], mappings });
    backend.answer('Network.loadResourceForFrontend', { statusCode: 200, content: map });
    file = Velsor.workspace.uiSourceCodeForURL(source)!;
  };
  /** What the backend holds. */
  let places: { lineNumber: number }[] = [];

  beforeEach(() => {
    places = [];
    load('2', 3);
    for (const line of [0, 1, 2]) set(line);
    // Taken before `settle`, after which no request is left to read the lines from.
    places = requests().map(request => ({ lineNumber: Number(request!.lineNumber) }));
    settle('2');
  });

  test('breakpoints on lines that follow each other outlast a new build', () => {
    for (const [scriptId, linesAbove] of [
      ['3', 4],
      ['4', 3],
    ] as const) {
      reloadPage(backend);
      load(scriptId, linesAbove);
      places = requests().map(request => ({ lineNumber: Number(request!.lineNumber) }));
      expect(places.map(({ lineNumber }) => lineNumber - linesAbove).sort()).toEqual([0, 1, 2]);
      settle(scriptId);
      expect([shown(), stored().length]).toEqual([['app.ts:0:0', 'app.ts:1:0', 'app.ts:2:0'], 3]);
    }
  });

  test('one on a line without code gives way to that of the next line, whose place it has', () => {
    for (const line of [4, 3]) {
      set(line);
      settle('2');
    }
    expect([shown().at(-1), stored()]).toEqual(['app.ts:4:0', [0, 1, 2, 4].map(line => `${source}:${line}`)]);
  });

  test('a breakpoint keeps its line while the page runs another text than the file shows', () => {
    load('3', 2, `new();\n${sourceText}`);
    // Breakpoints may show in other files as well, so only the places in the source are compared.
    expect(shown().filter(place => place!.startsWith('app.ts'))).toEqual(
      [0, 1, 2].map(line => `app.ts:${line}:0`),
    );
  });
});

test('two that the next page puts on one line are both kept', () => {
  set(1);
  set(2);
  settle('1');
  reloadPage(backend);
  file = loadScript(backend, '2', url, text);
  backend.answer('Debugger.removeBreakpoint');
  while (requests().length) acceptBreakpoint(backend, '2', 2);
  expect([shown(), stored()]).toEqual([['app.js:2:0', 'app.js:2:0'], [1, 2].map(line => `${url}:${line}`)]);
});

test('a file that gets another name keeps its breakpoints', () => {
  set(1);
  const rename = vi.spyOn(file.project(), 'rename');
  // Agrees at once to the name that was asked for, so the rename is complete when the call
  // returns.
  rename.mockImplementation((_file, name, callback) => callback(true, name));
  file.rename('cart.js', () => {});
  // Breakpoints are kept by the file's address, so this one must join the first under the new
  // address and not start a second list.
  set(2);
  expect([shown(), stored()]).toEqual([
    ['cart.js:1:0', 'cart.js:2:0'],
    [1, 2].map(line => `http://shop.test/cart.js:${line}`),
  ]);
});

test('a save that is answered late takes the breakpoints to their lines', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  set(1);
  let answer!: (error: string | null) => void;
  // Holds the callback back, so that the test decides when the save is answered.
  vi.spyOn(file.project(), 'setFileContent').mockImplementation((_file, _text, callback) => {
    answer = callback;
  });
  file.setWorkingCopy(`new();\n${text}`);
  file.commitWorkingCopy(() => {});
  vi.advanceTimersByTime(30_000);
  expect(stored()).toEqual([`${url}:1`]);
  file.setWorkingCopy(`new();\n${text}\ntyped();`);
  answer(null);
  expect(stored()).toEqual([`${url}:2`]);
});

test('a file that is being edited keeps new breakpoints from the backend', () => {
  // The text on screen is no longer the one the backend runs, so a line number in it would mean
  // nothing there. The breakpoint shows but is not sent.
  file.setWorkingCopy('other');
  set(0);
  expect([shown(), requests()]).toEqual([['app.js:0:0'], []]);
});

test('a script without an address gets its breakpoint by id, which is not stored', () => {
  file = loadScript(backend, '2', '', text);
  set(1);
  backend.answer('Debugger.setBreakpoint', {
    breakpointId: 'b',
    actualLocation: { scriptId: '2', lineNumber: 2 },
  });
  expect([shown(), stored()]).toEqual([['VM2:2:0'], []]);
});

test('only a breakpoint that the user sets activates the others', () => {
  Velsor.debuggerModel.setBreakpointsActive(false);
  // Restoring, as an undo would, leaves the user's choice to deactivate breakpoints alone; only
  // `set` below sends the second command.
  Velsor.breakpointManager.restoreBreakpoint(file, 1, '', true);
  expect(Velsor.debuggerModel.breakpointsActive()).toBe(false);
  set(2);
  expect(backend.sent('Debugger.setBreakpointsActive').map(({ params }) => params!.active)).toEqual([
    false,
    true,
  ]);
});

test('stored items that are no breakpoints are skipped, and restoring writes nothing', () => {
  const item = { sourceFileId: url, lineNumber: 2, condition: '', enabled: true };
  // Each of these fails in its own way: no object, no fields, a line number that is a string, a
  // condition that is null.
  const broken = [null, 1, {}, { ...item, lineNumber: '1' }, { ...item, lineNumber: 3, condition: null }];
  const items = [...broken, item, { ...item, condition: 'later' }] as never;
  settings.breakpoints.set(items);
  backend = startDebugger({ keepStored: true });
  parseScript(backend, '1', url);
  // Of two items for the same line the later one wins, and one request is sent for both.
  expect([shown(), requests().map(request => request!.condition)]).toEqual([['app.js:2:0'], ['later']]);
  // Compares identity: writing the setting, even with equal content, would put another array in
  // its place.
  expect(settings.breakpoints.get()).toBe(items);
});
