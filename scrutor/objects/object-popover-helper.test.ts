/*
 * Checks what the popover shows for a value of the inspected page and what it gives back when it
 * goes. Before each test a mouse move over an anchor and a run of the fake timers open a request,
 * whose callback is kept. Each test then answers it with a payload, and plays the backend's
 * replies where more is needed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pageURL, parseScript, startDebugger } from '../debugger/testing.ts';
import { DOMAgent } from '../dom/dom-agent.ts';
import { createChild } from '../foundation/page/elements.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { TestBackend } from '../network/testing.ts';
import { RemoteObject } from '../runtime/objects/remote-object.ts';
import { ObjectPopoverHelper, type ShowObjectCallback } from './object-popover-helper.ts';

let backend: TestBackend;
let helper: ObjectPopoverHelper<HTMLElement>;
let answer: ShowObjectCallback;

beforeEach(() => {
  backend = startDebugger();
  Velsor.domAgent = new DOMAgent();
  // The timers are replaced before the mouse moves, so that the wait of the popover can be run
  // through at once.
  vi.useFakeTimers();
  const anchor = createChild(document.body, 'span');
  anchor.textContent = 'name';
  helper = new ObjectPopoverHelper(
    anchor,
    () => anchor,
    (_anchor, show) => (answer = show),
  );
  anchor.dispatchEvent(new MouseEvent('mousemove'));
  vi.runAllTimers();
});

afterEach(() => {
  // Hidden while the fake timers are still in place and the anchor is still in the document.
  helper.hidePopover();
  vi.useRealTimers();
  document.body.replaceChildren();
});

const show = (payload: object, wasThrown = false) => answer(RemoteObject.fromPayload(payload), wasThrown);
const shown = () => document.querySelector('.popover')?.textContent;
const releases = () => backend.sent('Runtime.releaseObjectGroup').map(({ params }) => params!.objectGroup);

test.for([
  [{ type: 'string', value: 'a\n  b' }, '"a\n  b"'],
  [{ type: 'number', value: 7 }, 'seven'],
  [{ type: 'number', value: 8 }, '8'],
] as const)('%j shows as %j', ([payload, text]) => {
  // An empty text from the formatter does not count, so 8 falls back to its description. Quotes
  // are put around strings, and line breaks inside are kept.
  helper.setRemoteObjectFormatter(({ value }) => (value === 7 ? 'seven' : ''));
  show(payload);
  expect(shown()).toBe(text);
});

test('what was thrown, or comes after the popover has gone, shows nothing', () => {
  show({ type: 'string', value: 'boom' }, true);
  expect([helper.isPopoverVisible(), releases()]).toEqual([false, ['popover']]);
  // The first answer has already closed the popover, so this one is dropped before any properties
  // are requested.
  show({ type: 'object', objectId: 'late' });
  expect([shown(), backend.sent('Runtime.getProperties')]).toEqual([undefined, []]);
});

test('an element shows its id and properties, and is highlighted in the page meanwhile', () => {
  show({ type: 'object', subtype: 'node', objectId: 'node', description: 'HTMLDivElement' });
  // Two requests for properties are answered: the first brings nothing, the second the id. That id
  // is expected both behind the title and as a row of the tree.
  backend.answer('Runtime.getProperties', { result: [] });
  backend.answer('Runtime.getProperties', {
    result: [{ name: 'id', value: { type: 'string', value: 'main' } }],
  });
  expect(shown()).toMatch(/^HTMLDivElement#main.*id: "main"$/);
  expect(backend.sent('DOM.highlightNode')).toHaveLength(1);
  helper.hidePopover();
  expect(backend.sent('DOM.hideHighlight')).toHaveLength(1);
});

test('a function shows where it is defined, by a link that ends with the popover', () => {
  const script = parseScript(backend, '1', `${pageURL}app.js`);
  show({ type: 'function', objectId: 'f', description: 'function () {}' });
  // Line numbers of the backend count from zero, so 2 is shown as 3.
  backend.answer('Debugger.getFunctionDetails', { details: { location: { scriptId: '1', lineNumber: 2 } } });
  expect(shown()).toBe('(anonymous function)app.js:3function () {}');
  // Kept in a variable, as the link can no longer be looked up in the document once the popover
  // has gone.
  const link = document.querySelector('.function-location-link')!;
  helper.hidePopover();
  // Hiding has reset the linkifier, so an edit of the script must leave the old link's text as it
  // was.
  script.rawLocationToUILocation(0)!.uiSourceCode.setWorkingCopy('edited');
  expect(link.textContent).toBe('app.js:3');
});
