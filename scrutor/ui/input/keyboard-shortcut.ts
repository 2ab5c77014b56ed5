import { keyCodeOf } from '../../foundation/page/keys.ts';
import { isMac, platform } from '../../host/platform.ts';

/** A key with a name of its own. */
export interface Key {
  code: number;
  /** One text for every platform, or one for a Mac and one for the others. */
  name: string | { mac: string; other: string };
}

/** What lists of shortcuts hold. */
export interface ShortcutDescriptor {
  /** The key number. */
  key: number;
  /** The text that the user reads. */
  name: string;
}

const Modifiers = {
  None: 0,
  Shift: 1,
  Ctrl: 2,
  Alt: 4,
  Meta: 8,
  /** The platform's usual modifier for commands. */
  get CtrlOrMeta(): number {
    return isMac() ? this.Meta : this.Ctrl;
  },
};

const functionKeys = {
  F1: { code: 112, name: 'F1' },
  F2: { code: 113, name: 'F2' },
  F3: { code: 114, name: 'F3' },
  F4: { code: 115, name: 'F4' },
  F5: { code: 116, name: 'F5' },
  F6: { code: 117, name: 'F6' },
  F7: { code: 118, name: 'F7' },
  F8: { code: 119, name: 'F8' },
  F9: { code: 120, name: 'F9' },
  F10: { code: 121, name: 'F10' },
  F11: { code: 122, name: 'F11' },
  F12: { code: 123, name: 'F12' },
};

const Keys = {
  Backspace: { code: 8, name: '\u21a4' },
  Tab: { code: 9, name: { mac: '\u21e5', other: 'Tab' } },
  Enter: { code: 13, name: { mac: '\u21a9', other: 'Enter' } },
  Esc: { code: 27, name: { mac: '\u238b', other: 'Esc' } },
  Space: { code: 32, name: 'Space' },
  PageUp: { code: 33, name: { mac: '\u21de', other: 'PageUp' } },
  PageDown: { code: 34, name: { mac: '\u21df', other: 'PageDown' } },
  End: { code: 35, name: { mac: '\u2197', other: 'End' } },
  Home: { code: 36, name: { mac: '\u2196', other: 'Home' } },
  Left: { code: 37, name: '\u2190' },
  Up: { code: 38, name: '\u2191' },
  Right: { code: 39, name: '\u2192' },
  Down: { code: 40, name: '\u2193' },
  Delete: { code: 46, name: 'Del' },
  Zero: { code: 48, name: '0' },
  ...functionKeys,
  Semicolon: { code: 186, name: ';' },
  Plus: { code: 187, name: '+' },
  Comma: { code: 188, name: ',' },
  Minus: { code: 189, name: '-' },
  Period: { code: 190, name: '.' },
  Slash: { code: 191, name: '/' },
  Apostrophe: { code: 192, name: '`' },
  Backslash: { code: 220, name: '\\' },
  SingleQuote: { code: 222, name: "'" },
  H: { code: 72, name: 'H' },
  Ctrl: { code: 17, name: 'Ctrl' },
  Meta: { code: 91, name: 'Meta' },
  /** The key of `Apostrophe`, by its other name. */
  Tilde: { code: 192, name: 'Tilde' },
  get CtrlOrMeta(): Key {
    return isMac() ? this.Meta : this.Ctrl;
  },
} satisfies Record<string, Key>;

/**
 * The key number of a key with its modifiers, under which handlers are looked up. A text is one letter in
 * lower case; other texts give numbers that no key has, or another key's.
 */
function makeKey(keyCode: number | string, modifiers: number = Modifiers.None): number {
  const code = typeof keyCode === 'string' ? keyCode.charCodeAt(0) - 32 : keyCode;
  return (code & 255) | (modifiers << 8);
}

function makeKeyFromEvent(event: KeyboardEvent): number {
  let modifiers = Modifiers.None;
  if (event.shiftKey) modifiers |= Modifiers.Shift;
  if (event.ctrlKey) modifiers |= Modifiers.Ctrl;
  if (event.altKey) modifiers |= Modifiers.Alt;
  if (event.metaKey) modifiers |= Modifiers.Meta;
  return makeKey(keyCodeOf(event), modifiers);
}

type ModifierState = Pick<KeyboardEvent, 'ctrlKey' | 'shiftKey' | 'altKey' | 'metaKey'>;

/** Whether the platform's modifier for commands is held, and the other one is not. */
function eventHasCtrlOrMeta(event: ModifierState): boolean {
  return isMac() ? event.metaKey && !event.ctrlKey : event.ctrlKey && !event.metaKey;
}

function hasNoModifiers(event: ModifierState): boolean {
  return !event.ctrlKey && !event.shiftKey && !event.altKey && !event.metaKey;
}

/** A text that is no lower-case letter, such as "?", is only for the help: its number is no key's, or another's. */
function makeDescriptor(key: string | Key, modifiers?: number): ShortcutDescriptor {
  return {
    key: makeKey(typeof key === 'string' ? key : key.code, modifiers),
    name: shortcutToString(key, modifiers),
  };
}

/** "Ctrl + Shift + F", or the signs that stand for it on a Mac. */
function shortcutToString(key: string | Key, modifiers: number = Modifiers.None): string {
  return modifiersToString(modifiers) + keyName(key);
}

function keyName(key: string | Key): string {
  if (typeof key === 'string') return key.toUpperCase();
  if (typeof key.name === 'string') return key.name;
  return platform() === 'mac' ? key.name.mac : key.name.other;
}

function modifiersToString(modifiers: number): string {
  const names: [modifier: number, onMac: string, elsewhere: string][] = [
    [Modifiers.Ctrl, '\u2303', 'Ctrl + '],
    [Modifiers.Alt, '\u2325', 'Alt + '],
    [Modifiers.Shift, '\u21e7', 'Shift + '],
    [Modifiers.Meta, '\u2318', 'Win + '],
  ];
  const held = names.filter(([modifier]) => modifiers & modifier);
  return held.map(([, onMac, elsewhere]) => (isMac() ? onMac : elsewhere)).join('');
}

/** Turns a key and its modifiers into one number to look up, and into the text that stands for it. */
export const KeyboardShortcut = {
  Modifiers,
  Keys,
  SelectAll: makeKey('a', Modifiers.CtrlOrMeta),
  makeKey,
  makeKeyFromEvent,
  makeDescriptor,
  shortcutToString,
  eventHasCtrlOrMeta,
  hasNoModifiers,
};
