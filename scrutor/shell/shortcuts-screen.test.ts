/*
 * Fills a shortcuts screen and reads the rendered help back as text, so that the order of
 * sections, the delimiters and the caps are checked together.
 */
import { expect, test } from 'vitest';
import { KeyboardShortcut } from '../ui/input/keyboard-shortcut.ts';
import { createShortcutsTab } from './settings/shortcuts-tab.ts';
import { ShortcutsScreen } from './shortcuts-screen.ts';

test('sections stand in the order of their first request, each line with its keys', () => {
  const { makeDescriptor, Keys, Modifiers } = KeyboardShortcut;
  const { Ctrl, Alt } = Modifiers;
  const screen = new ShortcutsScreen();
  // Asked for first and left empty, yet this fixes its place ahead of "Panels", whose lines are
  // added earlier.
  screen.section('Console');
  screen
    .section('Panels')
    .addRelatedKeys([makeDescriptor('[', Ctrl | Alt), makeDescriptor(']', Ctrl | Alt)], 'Back/forward');
  screen.section('Console').addAlternateKeys([makeDescriptor(Keys.F1), makeDescriptor('?')], 'Help');
  screen.section('Console').addKey(makeDescriptor('l', Ctrl), 'Clear');

  const { element } = createShortcutsTab(screen.sections());
  const lines = [...element.querySelectorAll('.help-line')].map(line => line.textContent);
  expect(lines).toEqual([
    'Console',
    'F1or?:Help',
    'Ctrl+L:Clear',
    'Panels',
    'Ctrl+Alt+[/Ctrl+Alt+]:Back/forward',
  ]);
  // One cap each for F1 and "?", two for Ctrl+L, and three for each of the two bracket
  // combinations: 1 + 1 + 2 + 3 + 3 = 10.
  expect(element.querySelectorAll('.help-key')).toHaveLength(10);
});
