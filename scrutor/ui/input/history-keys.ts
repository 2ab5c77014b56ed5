import { isMac } from '../../host/platform.ts';
import { KeyboardShortcut } from './keyboard-shortcut.ts';

/**
 * Whether browsers go to the page before or after this one by the key. The brackets count by what is typed: the key at
 * their place zooms on some Macs. Elsewhere they mean nothing with Alt.
 */
export function leavesWindow(event: KeyboardEvent): boolean {
  const { Alt, Meta } = KeyboardShortcut.Modifiers;
  const modifiers = KeyboardShortcut.makeKeyFromEvent(event) >> 8;
  return modifiers === (isMac() ? Meta : Alt) && /^(Arrow(Left|Right)|[[\]])$/.test(event.key);
}
