/*
 * Checks which scopes a pause opens, what the local scope lists, and how opened rows, scroll
 * position and half-typed edits fare when the variables are read again. The listener set up before
 * each test hands the pane the frame that the debugger selects, so pausing is enough to fill it.
 * The tests call the pane's update themselves for the rest: with null when the page runs on, or
 * with the selected frame for a second reading.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { callFrame, parseScript, pause, startDebugger } from '../../../debugger/testing.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../../../host/frontend-host.ts';
import type { TestBackend } from '../../../network/testing.ts';
import { TestRuntime } from '../../../runtime/testing.ts';
import { treeElementOf } from '../../../ui/tree/tree-node.ts';
import { elementWith, showPane, textsOf } from '../testing.ts';
import { ScopeChainSidebarPane } from './scope-chain-sidebar-pane.ts';

let backend: TestBackend;
let runtime: TestRuntime;
let pane: ScopeChainSidebarPane;

beforeEach(() => {
  backend = startDebugger();
  parseScript(backend, '1');
  runtime = new TestRuntime();
  pane = showPane(new ScopeChainSidebarPane());
  pane.expand();
  Velsor.debuggerModel.addEventListener('CallFrameSelected', ({ data }) => pane.update(data));
});

/**
 * Without a prototype the object lists just the given members, and no inherited ones turn up among
 * the expected rows.
 */
const bare = (members: object) => Object.assign(Object.create(null), members);
const shown = () => textsOf('.scope-chain :is(.header, li)');

/**
 * The frame's members are spread last, so a test can put back the receiver, which is otherwise
 * undefined to keep its row out of the lists. The variables are copied: reassigning a member of
 * the passed object later does not reach the pause.
 */
function pauseIn(scopes: [type: string, variables: object][], frame: object = {}, event: object = {}): void {
  const scopeChain = scopes.map(([type, variables]) => ({ type, object: runtime.payload(bare(variables)) }));
  pause(backend, [callFrame('1', 0, { scopeChain, this: undefined, ...frame })], event);
}

test('scopes are open down to the local one, closures as they were left, the global one never', () => {
  const scopes: [string, object][] = [
    ['catch', { error: 1 }],
    ['local', {}],
    ['closure', { outer: 2 }],
    ['global', { top: 3 }],
  ];
  pauseIn(scopes);
  expect(shown()).toEqual(['Catch', 'error: 1', 'Local', 'No Variables', 'Closure', 'GlobalObject']);
  // Each click toggles a section: Local closes, Closure and Global open. Only the closure's state
  // counts at the next pause, as Local is opened regardless and Global stays shut.
  for (const title of ['Local', 'Closure', 'Global']) elementWith(title, '.header').click();
  pane.update(null);
  expect(pane.bodyElement.textContent).toBe('Not Paused');
  pauseIn(scopes);
  expect(shown()).toEqual([
    'Catch',
    'error: 1',
    'Local',
    'No Variables',
    'Closure',
    'outer: 2',
    'GlobalObject',
  ]);
});

test('the local scope lists the receiver and, when it is the innermost, how the frame is left', () => {
  const frame = { this: runtime.payload(7), returnValue: runtime.payload(false) };
  const thrown = { reason: 'exception', data: { type: 'string', value: 'boom' } };
  pauseIn([['local', { a: 1 }]], frame, thrown);
  expect(shown()).toEqual(['Local', '<exception>: "boom"', '<return>: false', 'a: 1', 'this: 7']);
  // The with block now has index 0 and the local scope index 1, so the exception and return rows
  // drop out while the receiver stays.
  pauseIn(
    [
      ['with', { b: 2 }],
      ['local', {}],
    ],
    frame,
    thrown,
  );
  expect(shown()).toEqual(['With BlockObject', 'b: 2', 'Local', 'this: 7']);
});

test('what was opened opens again at the next pause, in its own scope only', () => {
  const x = bare({ y: bare({ z: 1 }) });
  pauseIn([['local', { x }]]);
  for (const name of ['x', 'y']) treeElementOf(elementWith(name))!.expand();
  // For one pause x is a number with nothing to open. The remembered keys must outlast that; they
  // begin with the scope's title, so x under Catch stays closed.
  pauseIn([['local', { x: 0 }]]);
  pauseIn([
    ['catch', { x }],
    ['local', { x }],
  ]);
  expect(shown()).toEqual(['Catch', 'x: Object', 'Local', 'x: Object', 'y: Object', 'z: 1']);
});

test('a variable is assigned through the debugger, to what the expression is in the frame', async () => {
  const changed = vi.fn();
  Velsor.runtimeModel.addEventListener('ValuesChanged', changed);
  pauseIn([['local', { count: 1 }]]);
  const edit = async (text: string) => {
    await userEvent.dblClick(elementWith('count'));
    await userEvent.keyboard(`${text}{Enter}`);
  };
  await edit('42');
  expect(runtime.commands).toEqual(
    expect.arrayContaining(['Debugger.evaluateOnCallFrame', 'Debugger.setVariableValue']),
  );
  expect([shown(), changed.mock.calls.length]).toEqual([['Local', 'count: 42'], 1]);
  await edit('nowhere');
  expect([shown(), changed.mock.calls.length]).toEqual([['Local', 'count: 42'], 1]);
  expect(Velsor.showErrorMessage).toHaveBeenCalledWith(
    'Could not set count: ReferenceError: nowhere is not defined',
  );
});

test('whoever has scrolled down stays there while the variables of the frame are read again', async () => {
  pauseIn([['local', Object.fromEntries(Array.from({ length: 100 }, (_, i) => [`v${i}`, i]))]]);
  const stack = pane.bodyElement.closest('.sidebar-pane-stack')!;
  stack.scrollTop = 500;
  // The answer takes its time.
  ScrutorFrontendHost.sendMessageToBackend = () => {};
  // The very same frame object makes the pane hold its old height. Only the header is drawn
  // without an answer, and without that height the scroll position could not stay at 500.
  pane.update(Velsor.debuggerModel.selectedCallFrame());
  expect([stack.scrollTop, shown()]).toEqual([500, ['Local']]);
  // It never comes.
  await expect.poll(() => stack.scrollTop, { timeout: 5000 }).toBe(0);
});

test('a text that was typed when the page went on is set in no frame of the next pause', async () => {
  pauseIn([['local', { count: 1 }]]);
  await userEvent.dblClick(elementWith('count'));
  await userEvent.keyboard('42');
  // Ends the pause while the field is still open. The pane marks the pause as over before it
  // replaces its content, so the typed text is refused with a message.
  window.addEventListener('keydown', () => pane.update(null), { once: true });
  await userEvent.keyboard('{F8}');
  expect(runtime.commands).not.toContain('Debugger.setVariableValue');
  expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith(
    'Could not set count: The page has gone on.',
  );
});

test('a console command that is answered late takes no field away; its effect shows when the field has closed', async () => {
  // Not built with pauseIn, whose copy would miss the later change of total from 2 to 3.
  const variables = bare({ count: 1, total: 2 });
  const scopeChain = [{ type: 'local', object: runtime.payload(variables) }];
  pause(backend, [callFrame('1', 0, { scopeChain, this: undefined })]);
  await userEvent.dblClick(elementWith('count'));
  await userEvent.keyboard('half a');
  Object.assign(variables, { total: 3 });
  pane.update(Velsor.debuggerModel.selectedCallFrame());
  expect([document.activeElement!.textContent, shown()]).toEqual([
    'half a',
    ['Local', 'count: half a', 'total: 2'],
  ]);
  // Closing the field lets the postponed update run, which brings in the 3 that total has had
  // since the typing.
  await userEvent.keyboard('{Escape}');
  expect(shown()).toEqual(['Local', 'count: 1', 'total: 3']);
});
