/**
 * The number by which shortcut tables know the key of an event. It follows what the key types, so "z" is
 * where the user's layout has it; on layouts without Latin letters the key's place decides. Only the digit
 * row always counts by place: "the third key" stays the third on a layout that types digits with Shift.
 *
 * Engines number ; = - and the Meta key differently, therefore `event.keyCode` is the last resort.
 * A key that an input method is composing gives 229.
 */
export function keyCodeOf(event: KeyboardEvent): number {
  if (isComposing(event)) return composingKeyCode;
  const { key, code } = event;
  const placed = placedKeys.get(code);
  if (placed !== undefined && key.length === 1) return placed;
  return (
    namedKeys.get(key) ??
    functionKeyCode(key) ??
    letterCode(key) ??
    punctuation.get(key) ??
    letterCode(code.startsWith('Key') ? code.slice(3) : '') ??
    punctuationPlaces.get(code) ??
    event.keyCode
  );
}

/**
 * The name by which the protocol and extensions know the key: "Enter", "Up", "F5" and their like, else "U+" and
 * the hexadecimal number of its capital character.
 */
export function keyIdentifierOf({ key }: KeyboardEvent): string {
  const character = controlCharacters.get(key) ?? key;
  if (!isOneCharacter(character)) return key.replace(/^Arrow/, '') || 'Unidentified';
  // The capital of "ß" has two letters.
  const capital = isOneCharacter(character.toUpperCase()) ? character.toUpperCase() : character;
  return `U+${capital.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`;
}

/** The reverse of `keyIdentifierOf`. The key's place is lost in it; punctuation gets that of the US layout. */
export function keyOfIdentifier(identifier: string, shiftKey: boolean): { key: string; code?: string } {
  const number = /^U\+(10[\dA-F]{4}|[\dA-F]{4,5})$/.exec(identifier)?.[1];
  if (!number) return { key: identifier.replace(/^(?:Left|Up|Right|Down)$/, 'Arrow$&') };
  const capital = String.fromCodePoint(Number.parseInt(number, 16));
  const name = [...controlCharacters].find(([, character]) => character === capital)?.[0];
  const code = punctuationKeys.find(([, , characters]) => characters.includes(capital))?.[1];
  return { key: name ?? (shiftKey ? capital : capital.toLowerCase()), code };
}

/** Whether the key goes to an input method. Safari tells it by the old key number alone. */
export function isComposing(event: KeyboardEvent): boolean {
  return event.isComposing || event.key === 'Process' || event.keyCode === composingKeyCode;
}

/**
 * The text that a key event types: empty while Ctrl or Meta is held, and Alt too except on "keypress".
 * Events of other types have none.
 */
export function typedText(event: KeyboardEvent): string | undefined {
  if (!['keydown', 'keypress', 'keyup'].includes(event.type)) return undefined;
  if (event.ctrlKey || event.metaKey || (event.altKey && event.type !== 'keypress')) return '';
  return isOneCharacter(event.key) ? event.key : '';
}

/** Keys that do nothing by themselves. */
export const modifierKeys: ReadonlySet<string> = new Set(['Alt', 'AltGraph', 'Meta', 'Shift', 'Control']);

const composingKeyCode = 229;

const controlCharacters = new Map([
  ['Backspace', '\b'],
  ['Tab', '\t'],
  ['Escape', '\x1b'],
  ['Delete', '\x7f'],
]);

const namedKeys = new Map([
  ['Backspace', 8],
  ['Tab', 9],
  ['Enter', 13],
  ['Shift', 16],
  ['Control', 17],
  ['Alt', 18],
  ['Escape', 27],
  [' ', 32],
  ['PageUp', 33],
  ['PageDown', 34],
  ['End', 35],
  ['Home', 36],
  ['ArrowLeft', 37],
  ['ArrowUp', 38],
  ['ArrowRight', 39],
  ['ArrowDown', 40],
  ['Insert', 45],
  ['Delete', 46],
  ['Meta', 91],
]);

/** Keys that count by their place: digit row and keypad. */
const placedKeys = new Map([
  ...Array.from({ length: 10 }, (_, digit): [string, number] => [`Digit${digit}`, 48 + digit]),
  ...Array.from({ length: 10 }, (_, digit): [string, number] => [`Numpad${digit}`, 96 + digit]),
  ['NumpadMultiply', 106],
  ['NumpadAdd', 107],
  ['NumpadSubtract', 109],
  ['NumpadDecimal', 110],
  ['NumpadDivide', 111],
]);

/** Number, place, and the characters that stand for the key, without Shift and with it. */
const punctuationKeys: [number, string, string][] = [
  [186, 'Semicolon', ';:'],
  [187, 'Equal', '=+'],
  [188, 'Comma', ',<'],
  [189, 'Minus', '-_'],
  [190, 'Period', '.>'],
  [191, 'Slash', '/?'],
  [192, 'Backquote', '`~'],
  [219, 'BracketLeft', '[{'],
  [220, 'Backslash', '\\|'],
  [221, 'BracketRight', ']}'],
  [222, 'Quote', '\'"'],
];
const punctuation = new Map(
  punctuationKeys.flatMap(([number, , characters]) => [...characters].map(character => [character, number])),
);
const punctuationPlaces = new Map(punctuationKeys.map(([number, place]) => [place, number]));

function isOneCharacter(text: string): boolean {
  return [...text].length === 1;
}

function functionKeyCode(key: string): number | undefined {
  const number = /^F(\d+)$/.exec(key)?.[1];
  return number ? 111 + Number(number) : undefined;
}

/** Also for digits, which events made by scripts may carry without a place. */
function letterCode(text: string): number | undefined {
  return /^[a-z0-9]$/i.test(text) ? text.toUpperCase().charCodeAt(0) : undefined;
}
