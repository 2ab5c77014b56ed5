/*
 * Checks where the links of console messages lead, which messages put a bubble into a source file,
 * and which are kept out of the console. Messages enter as backend events through `report` or as
 * results of commands; the tests then draw the latest one with `lastLink`, or read a file's
 * messages with `bubbles`. The backend and the views are set up anew before each test. Lines in
 * reported messages and frames count from 1, those in `bubbles` and `link.lineNumber` from 0.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { loadScript, pageURL, parseScript, startDebugger } from '../../debugger/testing.ts';
import { createChild } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import { ShortcutsScreen } from '../../shell/shortcuts-screen.ts';
import type { ResourceLink } from '../../ui/link/links.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { ConsoleView } from '../console-view.ts';
import type { ConsoleMessageImpl } from './console-message-impl.ts';

const url = `${pageURL}app.js`;

let backend: TestBackend;

beforeEach(() => {
  backend = startDebugger();
  Velsor.shortcutsScreen = new ShortcutsScreen();
  Velsor.consoleView = new ConsoleView();
});

/**
 * Fields in `more` come last and so replace the defaults: a message is a JavaScript error unless a
 * test says otherwise.
 */
function report(more: object): void {
  backend.report('Console.messageAdded', {
    message: { source: 'javascript', level: 'error', text: 'Oh', ...more },
  });
}

const frame = (more = {}) => ({
  functionName: 'f',
  scriptId: '1',
  url,
  lineNumber: 1,
  columnNumber: 5,
  ...more,
});
const lastLink = () =>
  (Velsor.console.messages.at(-1) as ConsoleMessageImpl).toMessageElement().querySelector<ResourceLink>('a');
const bubbles = (file: UISourceCode) => file.consoleMessages().map(message => message.lineNumber);

test("an error's link and bubble follow pretty-printing and editing, until the console is cleared", async () => {
  const file = loadScript(backend, '1', url, 'a();b();');
  report({ url, line: 9, stackTrace: [frame()] });
  const link = lastLink()!;
  expect([link.textContent, link.title, link.uiSourceCode, bubbles(file)]).toEqual([
    'app.js:1',
    `${url}:1`,
    file,
    [0],
  ]);

  file.setWorkingCopy('c();');
  // Edited text no longer matches what runs, so link and bubble move to a separate file for the
  // script as it was loaded.
  expect([link.textContent, bubbles(file), bubbles(link.uiSourceCode!)]).toEqual(['VM1 app.js:1', [], [0]]);
  file.resetWorkingCopy();
  file.setFormatted(true);
  // `b();` now stands on the second line: shown as 2, held as 1. Formatting takes time, hence the
  // poll.
  await expect.poll(() => [link.textContent, link.lineNumber, bubbles(file)]).toEqual(['app.js:2', 1, [1]]);

  Velsor.console.clearMessages();
  file.setFormatted(false);
  // Waits until the text is the original again; otherwise the link might keep its old line just
  // because nothing had changed yet.
  await expect.poll(() => file.content()).toBe('a();b();');
  expect([link.textContent, bubbles(file)]).toEqual(['app.js:2', []]);
});

test('errors and warnings wait for their script; other messages, and those of before a clear, get no bubble', () => {
  report({ url, line: 1 });
  Velsor.console.clearMessages();
  report({ url, line: 2, level: 'warning' });
  report({ url, line: 3, level: 'log' });
  report({ stackTrace: [frame()] });
  const file = loadScript(backend, '1', url, '');
  parseScript(backend, '2', url);
  expect(bubbles(file)).toEqual([1]);
});

test.for([
  ['an anonymous script', { scriptId: '2', url: '' }, 'VM2:1', true],
  ['a script that has gone', { scriptId: '3' }, '/app.js:1', false],
  ['an id that is another script by now', { scriptId: '2' }, '/app.js:1', false],
  ['a script that has gone and had no address', { scriptId: '3', url: '' }, undefined, false],
] as const)('the link to a frame in %s', ([, more, text, isLive]) => {
  // Script 2 is the one that exists, and it has no address; id 3 is never announced.
  parseScript(backend, '2');
  report({ stackTrace: [frame(more)] });
  expect([lastLink()?.textContent, Boolean(lastLink()?.uiSourceCode)]).toEqual([text, isLive]);
});

test('a function that a command yields has a link to its definition, if that can be had', () => {
  parseScript(backend, '1', url);
  const evaluate = () => {
    Velsor.consoleView.evaluateUsingTextPrompt('f', true);
    backend.answer('Runtime.evaluate', {
      result: { type: 'function', objectId: 'f', description: 'function f() {}' },
    });
  };
  const linkFor = (details: object) => {
    evaluate();
    backend.answer('Debugger.getFunctionDetails', { details });
    return lastLink()?.textContent;
  };
  expect([linkFor({ location: { scriptId: '1', lineNumber: 4 } }), linkFor({})]).toEqual([
    'app.js:5',
    undefined,
  ]);

  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
  });
  // The details of this third command are never answered. Once the timers have run out its result
  // must be there all the same: three commands, three messages.
  evaluate();
  vi.runAllTimers();
  expect(Velsor.console.messages).toHaveLength(3);
});

test('what the backend says about our own request for a source map is not shown', () => {
  for (const [requestId, from] of [
    ['ours', 'scrutor'],
    ['theirs', 'other'],
  ]) {
    const request = { url: `${url}.map`, method: 'GET', headers: { 'X-Source-Map-Request-From': from } };
    backend.report('Network.requestWillBeSent', { requestId, request, timestamp: 1 });
    report({ source: 'network', networkRequestId: requestId });
  }
  expect(Velsor.console.messages.map(message => message.request()!.requestId)).toEqual(['theirs']);
  // The message that is left out must not be counted as an error either.
  expect(Velsor.console.errors).toBe(1);
});

test('in a narrow window the place of a message keeps its line', () => {
  report({ url: `${pageURL}the-script-with-the-longest-name-of-all.js`, line: 123 });
  const message = (Velsor.console.messages.at(-1) as ConsoleMessageImpl).toMessageElement();
  const box = createChild(document.body, 'div');
  onTestFinished(() => box.remove());
  box.style.width = '300px';
  box.append(message);
  const link = message.querySelector('a')!;
  const line = document.createRange();
  // The last three characters are the line number, 123; measuring needs the message to be in the
  // page.
  line.setStart(link.firstChild!, link.textContent.length - 3);
  line.setEnd(link.firstChild!, link.textContent.length);
  const [shown, needed] = [link.getBoundingClientRect(), line.getBoundingClientRect()];
  expect(link.scrollWidth).toBeGreaterThan(link.clientWidth);
  expect(needed.left).toBeGreaterThan(shown.left);
  // One pixel is allowed for rounding.
  expect(needed.right).toBeLessThanOrEqual(shown.right + 1);
});
