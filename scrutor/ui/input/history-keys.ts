import { isMac } from '../../host/platform.ts';
import { KeyboardShortcut } from './keyboard-shortcut.ts';

/**
 * Whether browsers go to the page before or after this one by the key. On a Mac the brackets do so too. They count by
 * what is typed: the key at their place zooms on some. Elsewhere AltGr types them, which some tablets tell as Alt.
 */
export function leavesWindow(event: KeyboardEvent): boolean {
  const { Alt, Meta } = KeyboardShortcut.Modifiers;
  const modifiers = KeyboardShortcut.makeKeyFromEvent(event) >> 8;
  const keys = isMac() ? /^(Arrow(Left|Right)|[[\]])$/ : /^Arrow(Left|Right)$/;
  return modifiers === (isMac() ? Meta : Alt) && keys.test(event.key);
}
