/*
 * Drives the debugger through an opened shop window, by the commands it takes and the events it
 * sends. The helpers wait for pauses and turn a pause into a short line of text, which the tests
 * compare with the cart script's own source. Lines are found by their text rather than by number,
 * so the tests follow the fixture when it moves. Within a test the order matters, since each
 * command acts on the pause that the former one left.
 */
import { SourceMap } from 'node:module';
import { expect, test } from 'vitest';
import type { RemoteObjectPayload } from '../../../scrutor/runtime/objects/remote-payload.ts';
import { appScript, assets, cartScript, home } from '../../recording/home-page/addresses.ts';
import { homeMarkup } from '../../recording/home-page/markup.ts';
import { cartSource } from '../../recording/home-page/scripts.ts';
import { openShop } from '../../testing.ts';
import type { ScriptLocation } from '../runtime/values.ts';

interface Parsed {
  scriptId: string;
  url: string;
  startLine: number;
  startColumn: number;
  isContentScript?: boolean;
  sourceMapURL?: string;
}

/**
 * An asynchronous stack has call frames too and is read through the same shape, so placeOf works
 * for both.
 */
interface Pause {
  callFrames: {
    callFrameId: string;
    functionName: string;
    location: ScriptLocation;
    scopeChain: { type: string; object: RemoteObjectPayload }[];
  }[];
  reason: string;
  data?: RemoteObjectPayload;
  hitBreakpoints?: string[];
  asyncStackTrace?: Pause;
}

interface Evaluation {
  result: RemoteObjectPayload;
  wasThrown: boolean;
}

const cartLines = cartSource.split('\n');
/**
 * Counts from zero like the protocol's lines, and takes the first line with the text. It gives -1
 * if there is none.
 */
const lineOf = (text: string) => cartLines.findIndex(line => line.includes(text));

async function openDebugger() {
  const window = await openShop();
  await window.ask('Debugger.enable');
  // The last one is taken because a reload reports the same address again under a new id.
  const scriptAt = (url: string) =>
    window.heard<Parsed>('Debugger.scriptParsed').findLast(script => script.url === url)!;
  /** Sends the command and waits for the pause that it leads to. */
  const pauseAfter = async (command: string, params?: object) => {
    // Earlier pauses are counted before the command goes out, so that an old one is not taken for
    // the answer. After two pauses it waits for a third and returns the one at index 2.
    const { length } = window.heard('Debugger.paused');
    await window.ask(`Debugger.${command}`, params);
    return (await window.hear<Pause>('Debugger.paused', length + 1))[length];
  };
  const setBreakpoint = (lineNumber: number, url = cartScript) =>
    window.ask<{ breakpointId: string; locations: ScriptLocation[] }>('Debugger.setBreakpointByUrl', {
      url,
      lineNumber,
    });
  return { window, scriptAt, pauseAfter, setBreakpoint };
}

/** Such as "totalOf < addToCart: let sum = 0;". */
function placeOf({ callFrames }: Pause): string {
  // The text is cut from the cart script as recorded, so this fits only pauses in that script, and
  // not while it is edited.
  const { lineNumber, columnNumber } = callFrames[0].location;
  return `${callFrames.map(frame => frame.functionName).join(' < ')}: ${cartLines[lineNumber].slice(columnNumber)}`;
}

test('reports its scripts where they stand, and serves their texts, maps and sources', async () => {
  const { window, scriptAt } = await openDebugger();
  expect(scriptAt('')).toBeDefined();
  expect(window.heard<Parsed>('Debugger.scriptParsed').filter(script => script.isContentScript)).toHaveLength(
    1,
  );
  const { scriptId, startLine, startColumn } = scriptAt(home);
  const { scriptSource } = await window.ask<{ scriptSource: string }>('Debugger.getScriptSource', {
    scriptId,
  });
  // Cuts the page's markup at the reported start: whole lines first, then the columns of the line
  // that is left in front. The script's text must follow there, right up to its closing tag.
  const rest = homeMarkup.split('\n').slice(startLine).join('\n').slice(startColumn);
  expect(rest.startsWith(`${scriptSource}</script>`)).toBe(true);

  const match = {
    result: [{ lineNumber: lineOf('let sum'), lineContent: expect.stringContaining('let sum = 0;') }],
  };
  // Matches "let sum" only as a pattern and only if case is ignored, so both are tested at once.
  const search = { query: 'LET s.m', isRegex: true };
  expect(await window.ask('Debugger.searchInContent', { ...scriptAt(cartScript), ...search })).toEqual(match);
  expect(await window.ask('Page.searchInResource', { frameId: 'shop', url: cartScript, ...search })).toEqual(
    match,
  );

  const load = (url: string) =>
    window.ask<{ statusCode: number; content: string }>('Network.loadResourceForFrontend', { url });
  // The script names its map relative to its own address, so the two are joined before loading.
  const map = JSON.parse((await load(new URL(scriptAt(cartScript).sourceMapURL!, cartScript).href)).content);
  const original = (await load(`${assets}/${map.sources[0]}`)).content.split('\n');
  // The fixture's three files belong together.
  for (const text of ['const count =', 'setTimeout(']) {
    // Looks up the place of the text in the built script and expects the same text on the original
    // line. If the map has no entry there, the check sees false and fails.
    const entry = new SourceMap(map).findEntry(lineOf(text), cartLines[lineOf(text)].indexOf(text));
    expect('originalLine' in entry && original[entry.originalLine]).toContain(text);
  }
  expect((await load('http://127.0.0.1:1/')).statusCode).toBe(404);
});

test('steps walk the run by depth', async () => {
  const { window, pauseAfter, scriptAt } = await openDebugger();
  // Column 0 lies before the statement, so the pause is expected at the first code from there on.
  const location = {
    scriptId: scriptAt(cartScript).scriptId,
    lineNumber: lineOf('const count'),
    columnNumber: 0,
  };
  const walk: [command: string, place: string, params?: object][] = [
    ['pause', 'addToCart: const line = { product, quantity };'],
    ['continueToLocation', 'addToCart: const count = cart.lines.length;', { location }],
    ['stepOver', 'addToCart: cart.total = totalOf(cart.lines);'],
    ['stepInto', 'totalOf < addToCart: let sum = 0;'],
    ['stepInto', 'totalOf < addToCart: sum += priceOf(line);'],
    ['stepOver', 'totalOf < addToCart: const discount = discounts[cart.coupon] ?? 0;'],
    ['stepOut', 'addToCart: badge.textContent'],
  ];
  // One after the other, as each step starts from the pause before it.
  for (const [command, place, params] of walk)
    expect(placeOf(await pauseAfter(command, params))).toContain(place);
  // The answer itself carries the new call frames, so no further pause is awaited. The frame is
  // back at its first statement, where the walk began.
  const restarted = await window.ask<Pause>('Debugger.restartFrame', { callFrameId: 'frame:0' });
  expect(placeOf(restarted)).toBe(walk[0][1]);

  await window.ask('Debugger.resume');
  await expect(window.ask('Debugger.stepOver')).rejects.toThrow('not paused');
  // Six commands of the walk move on from a pause, and the last resume makes seven. The first
  // pause, the restart and the refused step add nothing.
  expect(window.heard('Debugger.resumed')).toHaveLength(walk.length);
});

test('a breakpoint moves to the next code, sets the run off, and stops it while it is active', async () => {
  const { window, pauseAfter, setBreakpoint } = await openDebugger();
  const comment = lineOf('// A coupon');
  const { breakpointId, locations } = await setBreakpoint(comment);
  // Nothing can stop on the comment, so the breakpoint lands on the code one line below.
  expect(locations).toMatchObject([{ lineNumber: comment + 1, columnNumber: 8 }]);
  // A line without code gives no place, yet the command succeeds.
  expect((await setBreakpoint(0, home)).locations).toEqual([]);
  // No command to run was sent: setting the breakpoint was enough to bring this pause.
  const [first] = await window.hear<Pause>('Debugger.paused');
  expect(first).toMatchObject({ reason: 'other', hitBreakpoints: [breakpointId] });
  // The depth of asynchronous stacks has not been set yet, so none is sent.
  expect(first.asyncStackTrace).toBeUndefined();

  await window.ask('Debugger.setPauseOnExceptions', { state: 'uncaught' });
  await window.ask('Debugger.setAsyncCallStackDepth', { maxDepth: 4 });
  // This second breakpoint must be passed over while breakpoints are inactive, and must stop the
  // run at the end of the test.
  await setBreakpoint(lineOf('const left'));
  expect(placeOf(await pauseAfter('stepOver'))).toContain('return Math.round');
  await window.ask('Debugger.setBreakpointsActive', { active: false });
  // With breakpoints off, the next thing to stop the run is its exception.
  const last = await pauseAfter('resume');
  expect(last).toMatchObject({
    reason: 'exception',
    data: { description: expect.stringMatching(/^RangeError: Only 1/) },
  });
  expect(placeOf(last.asyncStackTrace!)).toMatch(/^onClick: setTimeout/);

  await window.ask('Debugger.resume');
  await window.ask('Debugger.setBreakpointsActive', { active: true });
  // The first breakpoint would otherwise stop the new run before it gets to the second.
  await window.ask('Debugger.removeBreakpoint', { breakpointId });
  await pauseAfter('pause');
  expect(placeOf(await pauseAfter('resume'))).toContain('reserve < addToCart: const left');
});

test('names are looked up in the scopes of the frame, and nothing else is evaluated', async () => {
  const { window, pauseAfter } = await openDebugger();
  // Setting the breakpoint sets the run off, so this command can be awaited like a step.
  const { callFrames } = await pauseAfter('setBreakpointByUrl', {
    url: cartScript,
    lineNumber: lineOf('return net'),
  });
  const evaluate = (expression: string, frame = 0) =>
    window.ask<Evaluation>('Debugger.evaluateOnCallFrame', {
      callFrameId: callFrames[frame].callFrameId,
      expression,
    });
  // The same name depends on the frame: "count" is known in frame 2 and unknown in frame 0.
  // Inherited members do not count as names or properties, which is why "constructor" is not
  // defined and "line.constructor" is undefined. A call is answered with an error and not run.
  const cases: [expression: string, frame: number, shown: string, wasThrown?: true][] = [
    ['net', 0, '160'],
    ['line.product.price', 0, '80'],
    ['cart.lines.length', 0, '1'],
    ['this.innerWidth', 0, '412'],
    ['count', 2, '1'],
    ['count', 0, 'ReferenceError: count is not defined', true],
    ['constructor', 0, 'ReferenceError: constructor is not defined', true],
    ['line.constructor.name', 0, "TypeError: Cannot read property 'name' of undefined", true],
    ['process.exit()', 0, 'Error: This page runs no scripts', true],
  ];
  for (const [expression, frame, description, wasThrown = false] of cases)
    expect(await evaluate(expression, frame)).toMatchObject({ result: { description }, wasThrown });

  const { scopeChain } = callFrames[0];
  expect(scopeChain.map(({ type }) => type)).toEqual(['local', 'closure', 'global']);
  expect(await window.ask('Runtime.getProperties', scopeChain[0].object)).toMatchObject({
    result: [{ name: 'line' }, { name: 'net', value: { value: 160 } }],
  });
  const { result } = await evaluate('totalOf');
  // A function is described by its source text, from its head to its closing brace.
  expect(result.description).toMatch(/^function totalOf\(lines\) \{[\s\S]*100;\s+\}$/);
  expect(await window.ask('Debugger.getFunctionDetails', { functionId: result.objectId })).toMatchObject({
    details: { functionName: 'totalOf', location: { lineNumber: lineOf('function totalOf') } },
  });

  // With all pauses skipped, the step finds nowhere to stop and the run goes on to its end.
  await window.ask('Debugger.setSkipAllPauses', { skipped: true });
  await window.ask('Debugger.stepInto');
  // The scope objects belonged to the pause and can no longer be read once it is over.
  await expect(window.ask('Runtime.getProperties', scopeChain[0].object)).rejects.toThrow();
  await expect(window.ask('Debugger.resume')).rejects.toThrow('not paused');
});

test('an edit is parsed: a faulty one is refused with its place, a sound one moves the pause along', async () => {
  const { window, pauseAfter, scriptAt } = await openDebugger();
  const { scriptId } = scriptAt(cartScript);
  // Uses send and not ask, because the error in the reply is what is looked at.
  const edit = (scriptSource: string) => window.send('Debugger.setScriptSource', { scriptId, scriptSource });
  const text = async () => window.ask('Debugger.getScriptSource', { scriptId });
  expect((await edit('let a;\nif (a {}')).error?.data).toEqual({
    compileError: { message: 'Uncaught SyntaxError: Unexpected token', lineNumber: 2, columnNumber: 7 },
  });
  // The refused edit has left the text as it was.
  expect(await text()).toEqual({ scriptSource: cartSource });

  const { lineNumber } = (await pauseAfter('pause')).callFrames[0].location;
  // Two empty lines in front push the paused statement down by two.
  expect((await edit(`\n\n${cartSource}`)).result).toMatchObject({
    callFrames: [{ location: { lineNumber: lineNumber + 2 } }],
  });
  // With no text left to find the statement in, the pause is back on its recorded line.
  expect((await edit('')).result).toMatchObject({ callFrames: [{ location: { lineNumber } }] });
  expect(await text()).toEqual({ scriptSource: '' });
});

test('a snippet is reported before its id is, and is not run', async () => {
  const { window, scriptAt } = await openDebugger();
  const compile = (expression: string) =>
    window.ask('Debugger.compileScript', { expression, sourceURL: 'snippets:///1_1' });
  expect(await compile('(')).toEqual({ syntaxErrorMessage: 'Uncaught SyntaxError: Unexpected token' });
  const compiled = await compile('1 + 1');
  // The script is looked up among the events already heard when the answer arrives, so its report
  // must have come first.
  expect(compiled).toEqual({ scriptId: scriptAt('snippets:///1_1').scriptId });
  expect(await window.ask('Debugger.runScript', compiled)).toMatchObject({
    result: { description: 'Error: This page runs no scripts' },
    wasThrown: true,
  });
});

test('a reload ends the pause, brings new scripts without the edits, and resolves breakpoints in them', async () => {
  const { window, pauseAfter, scriptAt, setBreakpoint } = await openDebugger();
  // Held from before the reload, to show later that its id is no longer valid.
  const old = scriptAt(appScript);
  const { breakpointId } = await setBreakpoint(0, appScript);
  await window.ask('Debugger.setScriptSource', { scriptId: old.scriptId, scriptSource: '1' });
  await pauseAfter('pause');
  // Sent during the pause. It should lapse with the reload, which the last line of the test relies
  // on.
  await window.ask('Debugger.setSkipAllPauses', { skipped: true, untilReload: true });
  await window.ask('Page.reload');
  await window.hear('Page.loadEventFired');

  const names = window.events
    .map(({ method }) => method)
    .filter(name => /Debugger|frameNavigated/.test(name));
  // The pause ends before the scripts are cleared, and the new page is announced before its
  // scripts.
  expect(names.slice(names.indexOf('Debugger.paused') + 1).slice(0, 4)).toEqual([
    'Debugger.resumed',
    'Debugger.globalObjectCleared',
    'Page.frameNavigated',
    'Debugger.scriptParsed',
  ]);
  const { scriptId } = scriptAt(appScript);
  // Exactly one event: the first place was given in the answer to the command, so only the reload
  // reports one.
  expect(window.heard('Debugger.breakpointResolved')).toMatchObject([
    { breakpointId, location: { scriptId } },
  ]);
  await expect(window.ask('Debugger.getScriptSource', old)).rejects.toThrow();
  // The edit to "1" is gone and the recorded text is back.
  expect(await window.ask('Debugger.getScriptSource', { scriptId })).toEqual({
    scriptSource: expect.stringContaining('step1'),
  });
  expect((await pauseAfter('pause')).reason).toBe('other');
});
