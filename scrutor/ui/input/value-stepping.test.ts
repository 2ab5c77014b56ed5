/*
 * Drives the stepping of numbers and hexadecimal colours with made-up key and wheel events on a
 * real span. A text with "|" in it becomes the span's content and the caret's place, and the
 * function then works on that live selection. What is checked is the return value, the text, the
 * new selection and whether the event was taken.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createChild } from '../../foundation/page/elements.ts';
import { isHandled } from '../../foundation/page/events.ts';
import { handleElementValueModifications } from './value-stepping.ts';

let element: HTMLElement;

beforeEach(() => {
  element = createChild(document.body, 'span');
});

afterEach(() => document.body.replaceChildren());

type Arguments = Parameters<typeof handleElementValueModifications>;
/**
 * The arguments after the event and the element, so that step can pass them on with their declared
 * types.
 */
type Handlers = Arguments extends [unknown, unknown, ...infer Rest] ? Rest : never;

/** With the caret at the "|" of the text. */
function step(text: string, event: KeyboardEvent | WheelEvent, ...handlers: Handlers): boolean {
  element.textContent = text.replace('|', '');
  // The bar is gone from the text, so its old index is exactly the caret's offset.
  getSelection()!.collapse(element.firstChild, text.indexOf('|'));
  return handleElementValueModifications(event, element, ...handlers);
}

/** "Shift+PageUp" */
function press(keys: string): KeyboardEvent {
  const names = keys.split('+');
  // The pattern must match the whole name: "Up" becomes "ArrowUp", while "PageUp" stays.
  const key = names.at(-1)!.replace(/^(Up|Down)$/, 'Arrow$1');
  return new KeyboardEvent('keydown', {
    key,
    shiftKey: names.includes('Shift'),
    altKey: names.includes('Alt'),
    cancelable: true,
  });
}

// A limit still takes the event: "#FFF" plus 1 would need a fourth digit, so the digits come back
// unchanged and the result is true. "#00a" with Shift+PageUp adds 16 * 16: 10 + 256 = 266, which
// is 10A.
test.each([
  ['1|0px', 'Up', '11px'],
  ['1|0px', 'Shift+Up', '20px'],
  ['1|0px', 'PageUp', '20px'],
  ['1|0px', 'Shift+PageUp', '110px'],
  ['1|0px', 'Alt+Up', '10.1px'],
  ['1|0px', 'Alt+PageUp', '20px'],
  ['|0.1', 'Alt+Down', '0'],
  ['-1|', 'Up', '0'],
  ['|.5em', 'Up', '1.5em'],
  ['1.5.3|', 'Up', '2.5.3'],
  ['1px 2|px, 3px', 'Up', '1px 3px, 3px'],
  ['rgb(1, 2|)', 'Down', 'rgb(1, 1)'],
  ['#0F0|', 'PageDown', '#0E0'],
  ['#000|', 'Down', '#000'],
  ['#a|bc', 'Up', '#ABD'],
  ['#00a|', 'Shift+PageUp', '#10A'],
  ['#FFF|', 'Up', '#FFF'],
])('%s with %s gives %s', (text, keys, expected) => {
  const event = press(keys);
  expect(step(text, event)).toBe(true);
  expect(element.textContent).toBe(expected);
  expect(isHandled(event) && event.defaultPrevented).toBe(true);
});

test('the changed word stays selected, so that the next step acts on it', () => {
  const finished = vi.fn();
  step('a 9|px b', press('Up'), finished);
  expect(finished).toHaveBeenCalledExactlyOnceWith('a 9px b', '10px');
  expect(String(getSelection()!.getRangeAt(0))).toBe('10px');
  // No caret is set here: the step starts from the selection that the first one left.
  handleElementValueModifications(press('Up'), element);
  expect(element.textContent).toBe('a 11px b');
});

test('the wheel steps up when it turns away from the user', () => {
  step('5|', new WheelEvent('wheel', { deltaY: -120 }));
  expect(element.textContent).toBe('6');
  // A wheel that is turned with Shift scrolls sideways.
  step('5|0', new WheelEvent('wheel', { deltaX: 120, shiftKey: true }));
  // Shift makes the step 10, and a positive deltaX counts as down: 50 - 10.
  expect(element.textContent).toBe('40');
});

test('other keys, words and places are left alone', () => {
  const suggests = (word: string) => word === '10px';
  expect(step('1|0px', press('Left'))).toBe(false);
  expect(step('au|to', press('Up'))).toBe(false);
  expect(step('1|0px', press('Up'), undefined, suggests)).toBe(false);
  // This is 1e21, which JavaScript writes as "1e+21", no plain number, so nothing is replaced.
  expect(step(`1|${'0'.repeat(21)}`, press('Up'))).toBe(false);
  element.textContent = '10px';
  // The range now belongs to the body, which the span does not contain.
  getSelection()!.selectAllChildren(document.body);
  expect(handleElementValueModifications(press('Up'), element)).toBe(false);
  expect(element.textContent).toBe('10px');
});

test('the caller may correct the number', () => {
  // It gets -1 and returns 0; for hexadecimal digits it would get text.
  const notNegative = (value: string | number) => Math.max(Number(value), 0);
  step('0|px', press('Down'), undefined, undefined, notNegative);
  expect(element.textContent).toBe('0px');
});
