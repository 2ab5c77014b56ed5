/*
 * Pins the numbers that `makeKey` and `makeKeyFromEvent` give, then the texts that
 * `makeDescriptor` builds for two platforms. Handlers are looked up by these numbers, so the
 * events must come out the same as the constants.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { KeyboardShortcut } from './keyboard-shortcut.ts';

const { Keys, Modifiers } = KeyboardShortcut;

test('key numbers', () => {
  expect(KeyboardShortcut.makeKey('a')).toBe(65);
  // 'a' has code 97, less 32 is 65; Ctrl is 2, shifted by 8 bits 512, together 577.
  expect(KeyboardShortcut.makeKey('a', Modifiers.Ctrl)).toBe(577);
  expect(KeyboardShortcut.makeKey('a', Modifiers.Meta)).toBe(2113);
  // Only the low byte counts as the key: 321 & 255 is 65.
  expect(KeyboardShortcut.makeKey(256 + 65)).toBe(65);

  const event = new KeyboardEvent('keydown', { key: 'Backspace', shiftKey: true });
  expect(KeyboardShortcut.makeKeyFromEvent(event)).toBe(264);
  const selectAll = new KeyboardEvent('keydown', { key: 'a', ctrlKey: true });
  expect(KeyboardShortcut.makeKeyFromEvent(selectAll)).toBe(KeyboardShortcut.SelectAll);
  expect(KeyboardShortcut.eventHasCtrlOrMeta(selectAll)).toBe(true);
  const both = new KeyboardEvent('keydown', { key: 'a', ctrlKey: true, metaKey: true });
  expect(KeyboardShortcut.eventHasCtrlOrMeta(both)).toBe(false);
});

test.for([
  ['Linux', ['Ctrl + Shift + F', 'Esc']],
  ['Mac OS X', ['⌃⇧F', '⎋']],
] as const)('shortcuts read as %s writes them', ([platform, names]) => {
  // `isMac` is asked whenever a name is built, so the platform must be set before `makeDescriptor`
  // runs.
  const userAgent = vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(platform);
  onTestFinished(() => userAgent.mockRestore());
  const { makeDescriptor } = KeyboardShortcut;
  const texts = [makeDescriptor('f', Modifiers.Ctrl | Modifiers.Shift), makeDescriptor(Keys.Esc)];
  expect(texts.map(({ name }) => name)).toEqual(names);
  expect(texts[1].key).toBe(27);
});
