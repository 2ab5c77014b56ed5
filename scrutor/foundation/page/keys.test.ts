import { expect, test } from 'vitest';
import { isEnterKey } from './events.ts';
import { keyCodeOf, keyIdentifierOf, keyOfIdentifier, typedText } from './keys.ts';

test.each<[string, KeyboardEventInit, number]>([
  ['letter', { key: 'z', code: 'KeyY', keyCode: 90 }, 90],
  ['letter with Shift', { key: 'A', code: 'KeyA', shiftKey: true }, 65],
  ['Cyrillic letter', { key: 'ф', code: 'KeyA' }, 65],
  ['letter with Option on a Mac', { key: '¬', code: 'KeyL', altKey: true }, 76],
  ['; in Firefox', { key: ';', code: 'Semicolon', keyCode: 59 }, 186],
  ['= in Firefox', { key: '=', code: 'Equal', keyCode: 61 }, 187],
  ['- in Firefox', { key: '-', code: 'Minus', keyCode: 173 }, 189],
  ['+ on a German layout', { key: '+', code: 'BracketRight' }, 187],
  ['right Meta on a Mac', { key: 'Meta', code: 'MetaRight', keyCode: 93 }, 91],
  ['~', { key: '~', code: 'Backquote', shiftKey: true }, 192],
  ['dead grave accent', { key: 'Dead', code: 'Backquote' }, 192],
  ['third of the digit row in France', { key: '"', code: 'Digit3' }, 51],
  ['keypad 1', { key: '1', code: 'Numpad1' }, 97],
  ['keypad 1 without Num Lock', { key: 'End', code: 'Numpad1' }, 35],
  ['keypad Enter', { key: 'Enter', code: 'NumpadEnter' }, 13],
  ['F12', { key: 'F12', code: 'F12' }, 123],
  ['digit without a place', { key: '7' }, 55],
  ['a key unknown here', { key: 'AudioVolumeMute', code: 'AudioVolumeMute', keyCode: 173 }, 173],
  ['a key of an input method', { key: 'a', code: 'KeyA', isComposing: true }, 229],
])('%s', (_name, init, keyCode) => {
  expect(keyCodeOf(new KeyboardEvent('keydown', init))).toBe(keyCode);
});

test.each([
  ['Enter', 'Enter'],
  ['ArrowUp', 'Up'],
  ['F5', 'F5'],
  ['a', 'U+0041'],
  ['ф', 'U+0424'],
  ['ß', 'U+00DF'],
  [' ', 'U+0020'],
  ['Tab', 'U+0009'],
  ['Escape', 'U+001B'],
  ['', 'Unidentified'],
])('the key "%s" is identified as %s', (key, identifier) => {
  expect(keyIdentifierOf(new KeyboardEvent('keydown', { key }))).toBe(identifier);
});

test('an identifier leads back to its key', () => {
  for (const key of ['f', 'ф', '?', ' ', 'Escape', 'Tab', 'ArrowLeft', 'F12', 'Enter', '😀'])
    expect(keyOfIdentifier(keyIdentifierOf(new KeyboardEvent('keydown', { key })), false).key).toBe(key);
  expect(keyOfIdentifier('U+0046', true).key).toBe('F');
  expect(keyOfIdentifier('U+005D', false)).toEqual({ key: ']', code: 'BracketRight' });
  expect(keyOfIdentifier('U+FFFFFF', false).key).toBe('U+FFFFFF');
});

test('typed text', () => {
  const typed = (type: string, init: KeyboardEventInit) => typedText(new KeyboardEvent(type, init));
  expect(typed('keydown', { key: 'é' })).toBe('é');
  expect(typed('keydown', { key: 'ArrowUp' })).toBe('');
  expect(typed('keypress', { key: 'a', ctrlKey: true })).toBe('');
  expect(typed('keypress', { key: 'a', altKey: true })).toBe('a');
  expect(typed('keydown', { key: 'a', altKey: true })).toBe('');
  expect(typed('input', { key: 'a' })).toBeUndefined();
});

test('Enter that accepts a proposal of an input method is no Enter', () => {
  const enter = (init: KeyboardEventInit) =>
    isEnterKey(new KeyboardEvent('keydown', { key: 'Enter', ...init }));
  expect([enter({}), enter({ isComposing: true }), enter({ keyCode: 229 })]).toEqual([true, false, false]);
});
