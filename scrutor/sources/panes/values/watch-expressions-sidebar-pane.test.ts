/*
 * Drives the watch pane through a scripted backend and compares the rows on the page with the
 * stored expressions. Most tests collect the pending evaluations and answer them by hand, in
 * whatever order or delay the case needs; the last one uses a runtime that really evaluates.
 * Covered are the timing of values, passes that overtake each other, editing and deleting without
 * any answers, menus, hidden panes and reopened rows.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { callFrame, parseScript, pause, startDebugger } from '../../../debugger/testing.ts';
import { longestWait } from '../../../foundation/edit-queue.ts';
import { briefWait } from '../../../foundation/in-time.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import type { TestBackend } from '../../../network/testing.ts';
import { ScrutorBackend } from '../../../protocol/client.ts';
import { TestRuntime } from '../../../runtime/testing.ts';
import { installFocusTracking } from '../../../ui/input/focus.ts';
import { openMenu } from '../../../ui/menu/testing.ts';
import { treeElementOf } from '../../../ui/tree/tree-node.ts';
import { elementWith, showPane, textsOf } from '../testing.ts';
import { WatchExpressionsSidebarPane } from './watch-expressions-sidebar-pane.ts';

installFocusTracking();

let backend: TestBackend;

beforeEach(() => {
  backend = startDebugger();
});

function watch(...stored: unknown[]): WatchExpressionsSidebarPane {
  // The setting must be filled first, since the rows are made from it when the pane is built. It
  // takes unknown values to allow for malformed entries.
  settings.watchExpressions.set(stored as string[]);
  const pane = showPane(new WatchExpressionsSidebarPane());
  // Drops what was sent while the pane was being set up, so that only what follows the expansion
  // is counted.
  backend.commands.length = 0;
  pane.expand();
  return pane;
}

const shown = () => textsOf('.sidebar-pane :is(li, .info)');
const stored = () => settings.watchExpressions.get();
const addButton = () => document.querySelector('.pane-title-button.add')!;
const number = (value: number) => ({ result: { type: 'number', value } });

/** The evaluations since the last call, each to be answered when the test likes. */
function takeEvaluations(): ((result: object) => void)[] {
  // Splicing empties the log, so each call sees new commands only. The release of the group names
  // the same group but has no expression, which filters it out.
  const commands = backend.commands
    .splice(0)
    .filter(({ params }) => params?.objectGroup === 'watch-group' && params.expression);
  return commands.map(
    ({ id }) =>
      result =>
        ScrutorBackend.dispatch(JSON.stringify({ id, result })),
  );
}

test('values come together and in the order of the list; a failed answer holds none of them back', () => {
  watch('a', null, 'b', '', 5, 'c', 'd');
  expect(shown()).toEqual(['a', 'b', 'c', 'd']);
  // The refusal goes to a, which leaves three evaluations to take. The empty answer for d, without
  // any result, counts as a failure as well.
  backend.answer('Runtime.evaluate', 'Not supported');
  const [b, c, d] = takeEvaluations();
  d({});
  b(number(2));
  // Three of four have answered, so nothing is shown yet.
  expect(shown()).toEqual(['a', 'b', 'c', 'd']);
  c({ result: { type: 'string', value: 'secret' }, wasThrown: true });
  expect(shown()).toEqual(['a: <not available>', 'b: 2', 'c: <not available>', 'd: <not available>']);
  expect(elementWith('c').outerHTML).not.toContain('secret');
  expect(textsOf('li.dimmed')).toHaveLength(3);
});

test('a value that never comes keeps the others back only for a moment', () => {
  // Must precede the pane, whose first pass already sets timers.
  vi.useFakeTimers();
  const pane = watch('a', 'b', 'c');
  for (const answer of takeEvaluations()) answer(number(1));
  pane.refreshExpressions();
  const [a, b, c] = takeEvaluations();
  a(number(2));
  vi.advanceTimersByTime(briefWait);
  expect(shown()).toEqual(['a: 2', 'b: 1', 'c: 1']);
  b(number(2));
  expect(shown()).toEqual(['a: 2', 'b: 2', 'c: 1']);
  // Both timers started with the pass, so this goes past the longer one. The pass is still the
  // newest, which is why c can deliver its value even now.
  vi.advanceTimersByTime(longestWait);
  expect(shown()).toEqual(['a: 2', 'b: 2', 'c: <not available>']);
  c(number(2));
  expect(shown()).toEqual(['a: 2', 'b: 2', 'c: 2']);
  vi.useRealTimers();
});

test('an overtaken pass is dropped, and none disturbs the row that is being edited', async () => {
  const pane = watch('a', 'b');
  const overtaken = takeEvaluations();
  pane.refreshExpressions();
  expect(backend.commands[0]).toMatchObject({ method: 'Runtime.releaseObjectGroup' });
  const newest = takeEvaluations();
  await userEvent.dblClick(elementWith('a'));
  await userEvent.keyboard('12');
  for (const answer of newest) answer(number(2));
  // Answered last on purpose: if the order of arrival decided, b would end up as 1.
  for (const answer of overtaken) answer(number(1));
  expect([document.activeElement!.textContent, shown()[1]]).toEqual(['12', 'b: 2']);
  // The row took in its new value while it was being edited and held back only the drawing, so 2
  // appears without another evaluation.
  await userEvent.keyboard('{Escape}');
  expect(shown()).toEqual(['a: 2', 'b: 2']);
});

test('behind a backend that never answers, an expression is added, edited and deleted', async () => {
  const pane = watch();
  expect(shown()).toEqual(['No Watch Expressions']);
  await userEvent.click(addButton());
  await userEvent.keyboard('1+1{Enter}');
  expect([shown(), stored()]).toEqual([['1+1'], ['1+1']]);
  pane.addExpression('last');

  await userEvent.dblClick(elementWith('1+1'));
  await userEvent.keyboard(' 2 {Enter}');
  expect(stored()).toEqual(['2', 'last']);
  await userEvent.dblClick(elementWith('2'));
  // Escape discards the emptied text, whereas the blank text entered below is trimmed to nothing
  // and deletes the row.
  await userEvent.keyboard('{Backspace}{Escape}');
  expect([shown(), stored()]).toEqual([
    ['2', 'last'],
    ['2', 'last'],
  ]);
  await userEvent.dblClick(elementWith('2'));
  await userEvent.keyboard(' {Enter}');
  expect(stored()).toEqual(['last']);

  // The double clicks have left the pointer in the list, so it is first moved off the rows.
  await userEvent.hover(addButton());
  expect(textsOf('.delete-button')).toEqual([]);
  await userEvent.hover(elementWith('last'));
  await userEvent.click(document.querySelector('.delete-button')!);
  expect([shown(), stored()]).toEqual([['No Watch Expressions'], []]);
});

test('an expression that is being written is neither evaluated nor stored, and goes when it is given up', async () => {
  const pane = watch();
  await userEvent.click(addButton());
  await userEvent.click(addButton());
  pane.addExpression('a');
  // Two clicks made one placeholder, listed on the page but not in the setting, and a alone is
  // evaluated.
  expect([shown(), stored(), takeEvaluations().length]).toEqual([['', 'a'], ['a'], 1]);
  await userEvent.keyboard('12{Escape}');
  expect([shown(), stored()]).toEqual([['a'], ['a']]);
});

test('the menu of a row deletes it, and all of them when there are several', () => {
  watch('a', 'b', 'c');
  openMenu(elementWith('b')).choose('Delete Watch Expression');
  expect(stored()).toEqual(['a', 'c']);
  openMenu(elementWith('a')).choose('Delete All Watch Expressions');
  expect(openMenu(elementWith('No Watch', '.info')).labels).toEqual(['Add Watch Expression']);
  watch('a');
  expect(openMenu(elementWith('a')).labels).toEqual(['Add Watch Expression', 'Delete Watch Expression']);
});

test('a hidden pane evaluates when it is shown again, in the selected frame', () => {
  const pane = watch('a');
  // A detached pane only notes that it should refresh. The evaluations from before are taken away
  // here so that the empty list below speaks for the hidden time alone.
  pane.detach();
  takeEvaluations();
  parseScript(backend, '1');
  pause(backend, [callFrame('1', 3)]);
  pane.refreshExpressions();
  expect(takeEvaluations()).toEqual([]);
  pane.expand();
  expect(backend.sent('Debugger.evaluateOnCallFrame')[0].params).toMatchObject({ callFrameId: 'frame-1-3' });
});

test('what was opened is open again with new values, also after the expression had none', () => {
  new TestRuntime();
  // Without a count the global is undefined, a value that has nothing to open.
  const setWatched = (count?: number) =>
    Object.assign(globalThis, { watched: count && Object.assign(Object.create(null), { inner: { count } }) });
  setWatched(1);
  const pane = watch('watched');
  // The order matters: the row for inner exists only once watched is open.
  for (const name of ['watched', 'inner']) treeElementOf(elementWith(name))!.expand();
  setWatched();
  pane.refreshExpressions();
  expect(shown()).toEqual(['watched: undefined']);
  // The second round shows that rows reopened by the pane itself are remembered like those the
  // user opened.
  for (const count of [2, 3]) {
    setWatched(count);
    pane.refreshExpressions();
    // The inner object has a prototype, unlike the outer one, so only the first three rows are
    // compared.
    expect(shown().slice(0, 3)).toEqual(['watched: Object', 'inner: Object', `count: ${count}`]);
  }
});
