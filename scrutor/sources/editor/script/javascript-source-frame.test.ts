/*
 * Drives the frame of a script inside the sources panel of a whole window: what a resting pointer
 * evaluates, what the menus offer, and how the calls of a line are stepped into. Each test opens
 * the same two-line script and pauses in it at some point. Replies of the backend are given by
 * hand, so a test can look at what was asked and also reply too late.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { callFrame, loadScript, pause } from '../../../debugger/testing.ts';
import { experimentsSettings } from '../../../foundation/settings/experiments.ts';
import { Preferences } from '../../../foundation/settings/preferences.ts';
import { TextRange } from '../../../foundation/text/text-range.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { openMenu } from '../../../ui/menu/testing.ts';
import { textsOf } from '../../panes/testing.ts';
import { showSources, startWindow, tabTitles } from '../../testing.ts';
import { gutterCell } from '../testing.ts';

const text = 'return this.cart.total + f(1)[0].x + "name";\nsum(price(a), tax(b));';

// Faked timers and the experiments preference are global, and would otherwise carry over into the
// next test.
afterEach(() => {
  vi.useRealTimers();
  Preferences.experimentsEnabled = false;
});

function start(url = 'http://shop.test/a.js') {
  const backend = startWindow();
  const panel = showSources();
  panel.showUISourceCode(loadScript(backend, '1', url, text));
  const editor = panel.visibleView!.textEditor;
  /** Sends mouse events to the first character of the word. */
  const point = (word: string, ...types: string[]) => {
    // Only the first occurrence of the word counts; whether it comes after the line break tells
    // its line.
    const line = text.indexOf(word) > text.indexOf('\n') ? 1 : 0;
    const { x, y } = editor.cursorPositionToCoordinates(line, editor.line(line).indexOf(word))!;
    // A few pixels further in, the point is inside the character and not on its edge.
    const init = { clientX: x + 2, clientY: y + 5, bubbles: true, cancelable: true };
    for (const type of types)
      document.elementFromPoint(x + 2, y + 5)!.dispatchEvent(new MouseEvent(type, init));
  };
  /** Answers what is evaluated once the pointer has rested there. */
  const restOn = (word: string) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    point(word, 'mousemove');
    // A second passes at once on the faked clock, enough for the delay before an evaluation. If
    // nothing was asked the result is undefined.
    vi.advanceTimersByTime(1000);
    return backend.sent('Debugger.evaluateOnCallFrame').at(-1)?.params?.expression;
  };
  return { backend, panel, editor, point, restOn };
}

// What stands left of total is evaluated with it. The x hangs on the call f(1), and nothing is
// asked for it, nor for return or the word in quotes.
test.for([
  ['total', 'this.cart.total'],
  ['this', 'this'],
  ['price', 'price'],
  ['return', undefined],
  ['name', undefined],
  ['x +', undefined],
])('in a pause, resting on %s evaluates %s', ([word, expression]) => {
  const { backend, restOn } = start();
  // Without a pause there is no call frame to evaluate in.
  expect(restOn(word!)).toBeUndefined();
  pause(backend, [callFrame('1', 0)]);
  expect(restOn(word!)).toBe(expression);
});

test('a value is shown for the selection until Esc, and not for an answer that comes too late', () => {
  const { backend, editor, restOn } = start();
  pause(backend, [callFrame('1', 0)]);
  const answer = () =>
    backend.answer('Debugger.evaluateOnCallFrame', { result: { type: 'number', value: 42 } });
  const shown = () => [textsOf('.popover'), textsOf('.source-frame-eval-expression').join('')];
  // Selected backwards, from column 12 to 4, which still gives price(a). As long as it is
  // selected, total, which lies outside, is not evaluated.
  editor.setSelection(new TextRange(1, 12, 1, 4));
  expect(restOn('total')).toBeUndefined();
  expect(restOn('price')).toBe('price(a)');
  answer();
  expect(shown()).toEqual([['42'], 'price(a)']);
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  expect(shown()).toEqual([[], '']);

  // Asks again, but the page runs on before the reply, whose value belongs to a pause that is
  // over.
  restOn('price');
  backend.report('Debugger.resumed');
  answer();
  expect(shown()).toEqual([[], '']);
});

test('the menus offer the selection, a copy of a script to edit, and a line to run to', () => {
  const { backend, panel, editor } = start('');
  const content = () => editor.element.querySelector('.cm-line:last-child')!;
  editor.setSelection(new TextRange(1, 4, 1, 9));
  openMenu(content()).choose('Evaluate in Console');
  expect(Velsor.evaluateInConsole).toHaveBeenCalledWith('price');
  openMenu(content()).choose('Add to Watch');
  expect(panel.sidebarPanes.watchExpressions.section.watchExpressions).toContain('price');

  pause(backend, [callFrame('1', 0)]);
  openMenu(gutterCell(1)).choose('Continue to Here');
  expect(backend.sent('Debugger.continueToLocation')[0].params).toMatchObject({
    location: { lineNumber: 1 },
  });

  editor.setSelection(TextRange.createFromLocation(0, 0));
  openMenu(content()).choose('Live Edit');
  // The copy is a second tab beside that of the script, and the one now shown.
  expect([tabTitles().length, panel.visibleView!.canEditSource()]).toEqual([2, true]);
});

test('the calls of a line are marked, and stepped into by key or by click', async () => {
  // Both switches are set before the window starts, so that it comes up with them on.
  Preferences.experimentsEnabled = true;
  experimentsSettings.stepIntoSelection.setEnabled(true);
  const { backend, point } = start();
  const pauseOnCalls = () => {
    pause(backend, [callFrame('1', 1)]);
    // The columns of price, tax and sum. The first in the reply is the one emphasized, not the
    // leftmost.
    const stepInPositions = [4, 14, 0].map(columnNumber => ({ scriptId: '1', lineNumber: 1, columnNumber }));
    backend.answer('Debugger.getStepInPositions', { stepInPositions });
  };
  const emphasized = () => textsOf('.source-frame-stepin-mark-highlighted').join('');
  const targets = () => backend.sent('Debugger.continueToLocation').map(({ params }) => params!.location);
  pauseOnCalls();
  expect([emphasized(), textsOf('.source-frame-stepin-mark').join('')]).toEqual(['price', 'sumtax']);

  const panel = showSources();
  const next = (shiftKey = false) => {
    panel.handleShortcut(new KeyboardEvent('keydown', { key: 'F11', ctrlKey: true, shiftKey }));
    return emphasized();
  };
  await userEvent.keyboard('{Control>}');
  // With Control held the choice goes from left to right, and after tax to none. Letting go at
  // that point steps nowhere and emphasizes price again.
  expect([emphasized(), next(), next(), next(), next()]).toEqual(['', 'sum', 'price', 'tax', '']);
  await userEvent.keyboard('{/Control}');
  expect([emphasized(), targets()]).toEqual(['price', []]);
  await userEvent.keyboard('{Control>}');
  // Backwards from none comes the last call, tax, and letting go of Control runs to its column,
  // 14.
  expect(next(true)).toBe('tax');
  await userEvent.keyboard('{/Control}');
  expect(emphasized()).toBe('');

  pauseOnCalls();
  // No call begins at b), so this click adds no target: the 14 below is from the keys, the 0 from
  // the click on sum.
  point('b)', 'mousedown', 'mouseup', 'click');
  point('sum', 'mousedown', 'mouseup', 'click');
  expect(targets()).toMatchObject([{ columnNumber: 14 }, { columnNumber: 0 }]);
});
