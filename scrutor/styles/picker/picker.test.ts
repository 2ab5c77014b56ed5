/*
 * Drives the colour picker in a browser through a whole Styles pane: a test builds a
 * `PaneFixture`, clicks a swatch and works the picker. Results are read from the declarations,
 * once `answerAll` has run, and from what the pane shows. `open` fills the shared `panes`; tests
 * with styles of their own fill it themselves.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { matchPayloads, rulePayload } from '../../css/testing.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { dragBy } from '../../ui/input/testing.ts';
import { PaneFixture } from '../testing.ts';

let panes: PaneFixture;

afterEach(() => panes.dispose());

/**
 * With an empty selector this finds the container itself, which is how `isOpen` uses it.
 */
const part = (selector: string) => document.querySelector<HTMLElement>(`.spectrum-container ${selector}`)!;
const isOpen = () => Boolean(part(''));

async function open(color: string): Promise<void> {
  panes = new PaneFixture(`p { color: ${color}; top: 0; }`);
  await userEvent.click(panes.row('color', '.swatch'));
}

/**
 * Setting `value` from a script fires no event, so one is sent by hand. It does not bubble and
 * reaches only listeners on the input or capturing ones.
 */
function setAlpha(percent: number): void {
  Object.assign(part('input'), { value: percent }).dispatchEvent(new Event('input'));
}

// Where the notation cannot hold the result, another is expected: `#a00` at 50 percent becomes
// `rgba(170, 0, 0, 0.5)`, as hex aa is 170, and `red` darkened to 204 has no keyword. The index in
// the title tells apart rows that start from the same colour.
test.each<[string, () => void, string]>([
  ['#a00', () => dragBy(part('.spectrum-color'), 500, -500), '#F00'],
  ['#a00', () => dragBy(part('.spectrum-color'), -500, 0), '#808080'],
  ['#a00', () => setAlpha(50), 'rgba(170, 0, 0, 0.5)'],
  ['red', () => dragBy(part('.spectrum-color'), 0, 500), 'black'],
  ['red', () => dragBy(part('.spectrum-hue'), 0, 50), 'yellow'],
  ['red', () => dragBy(part('.spectrum-color'), 500, -45), 'rgb(204, 0, 0)'],
  ['hsl(0, 100%, 50%)', () => setAlpha(7), 'hsla(0, 100%, 50%, 0.07)'],
])('%s is picked in its own notation, as far as that goes (%#)', async (color, pick, picked) => {
  await open(color);
  pick();
  panes.answerAll();
  expect(panes.declarations()).toBe(`color: ${picked}; top: 0;`);
  expect([part('.spectrum-display-value').textContent, panes.textsOf('.value')[0]]).toEqual([picked, picked]);
});

// The last column tells whether the picked colour stays: alpha 0 turns `red` into `rgba(255, 0, 0,
// 0)`, and a cancelled edit has to bring `red` back.
test.each<[string, () => unknown, boolean]>([
  ['Enter', () => userEvent.keyboard('{Enter}'), true],
  ['the swatch', () => userEvent.click(panes.row('color', '.swatch')), true],
  ['a press elsewhere', () => userEvent.click(panes.root.element, { position: { x: 310, y: 500 } }), true],
  ['another window', () => window.dispatchEvent(new Event('blur')), true],
  ['Escape', () => userEvent.keyboard('{Escape}'), false],
  ['an update', () => panes.pane.update(panes.page.node('b')), false],
  ['hiding the pane', () => panes.pane.detach(), false],
])('%s closes the picker', async (_name, close, isKept) => {
  await open('red');
  await userEvent.click(part('.spectrum-display-value'));
  setAlpha(0);
  // Without this check a picker that had closed too early would pass as closed by the step under
  // test.
  expect(isOpen()).toBe(true);
  await close();
  panes.answerAll();
  expect(panes.declarations()).toBe(`color: ${isKept ? 'rgba(255, 0, 0, 0)' : 'red'}; top: 0;`);
  // `isBusy` turns false only when the edit has ended and its changes have been answered, so a
  // mark left behind shows up here.
  expect([isOpen(), panes.pane.marks.isBusy]).toEqual([false, false]);
});

test('a look at a colour writes nothing, and a new colour leaves the others as the sheet has them', async () => {
  // With hex as the format, `white` in the last expectation shows that the untouched colour was
  // not written anew.
  settings.colorFormat.set('hex');
  panes = new PaneFixture('p { background: linear-gradient(white, red); }');
  const [first, second] = panes.all('li .swatch');
  await userEvent.click(first);
  await userEvent.keyboard('{Enter}');
  expect([isOpen(), panes.backend.commands]).toEqual([false, []]);
  await userEvent.click(second);
  setAlpha(0);
  await userEvent.keyboard('{Enter}');
  panes.answerAll();
  expect(panes.declarations()).toBe('background: linear-gradient(white, rgba(255, 0, 0, 0));');
});

test('the picker follows its swatch when the pane scrolls', async () => {
  await open('red');
  const top = () => part('').getBoundingClientRect().top;
  const before = top();
  // Makes the content tall enough for the root to scroll.
  panes.pane.element.style.height = '2000px';
  panes.root.element.scrollTop = 20;
  // Scroll events come after the assignment, so the new place is polled for.
  await expect.poll(top).toBe(before - 20);
});

test('in a rule that cannot be edited the swatch only changes the format', async () => {
  panes = new PaneFixture();
  const rule = rulePayload('p { color: red; }', { origin: 'user-agent' });
  panes.replies['CSS.getMatchedStylesForNode'] = { matchedCSSRules: matchPayloads(rule) };
  panes.select('p');
  await userEvent.click(panes.row('color', '.swatch'));
  // The changed notation proves that the click arrived, so the picker did not stay closed merely
  // because the swatch was missed.
  expect([isOpen(), panes.textsOf('.value')]).toEqual([false, ['rgb(255, 0, 0)']]);
});
