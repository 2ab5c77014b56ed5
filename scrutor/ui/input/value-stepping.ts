import { consume } from '../../foundation/page/events.ts';
import { rangeOfWord } from '../../foundation/page/nodes.ts';

/** What ends a word in a style value. */
export const StyleValueDelimiters = ' \u00a0\t\n"\':;,/()';

/** A whole plain number, as CSS writes it. */
export const CSSNumberRegex = /^-?(?:\d+(?:\.\d+)?|\.\d+)$/;

/** The number in the old value's form: hexadecimal digits as text, everything else as a number. */
export type CustomNumberHandler = (value: string | number) => string | number;

const keyDirections = new Map([
  ['ArrowUp', 1],
  ['PageUp', 1],
  ['ArrowDown', -1],
  ['PageDown', -1],
]);

/**
 * Steps the number, or the digits of the hexadecimal colour, at the selection in the edited element by the
 * arrow keys, the page keys and the wheel, and selects the word that it has changed. True when it has done so
 * and taken the event.
 *
 * `suggestionHandler` may claim the word for itself; `customNumberHandler` corrects the new number.
 */
export function handleElementValueModifications(
  event: KeyboardEvent | WheelEvent,
  element: Element,
  finishHandler?: (originalText: string, replacement: string) => void,
  suggestionHandler?: (word: string) => boolean,
  customNumberHandler: CustomNumberHandler = value => value,
): boolean {
  if (!(event instanceof WheelEvent) && !keyDirections.has(event.key)) return false;
  const selection = element.ownerDocument.getSelection();
  if (!selection?.rangeCount) return false;
  const range = selection.getRangeAt(0);
  if (!element.contains(range.commonAncestorContainer)) return false;

  const originalText = element.textContent;
  const wordRange = rangeOfWord(range.startContainer, range.startOffset, StyleValueDelimiters, element);
  const word = wordRange.toString();
  if (suggestionHandler?.(word)) return false;
  const replacement =
    stepHexDigits(word, event, customNumberHandler) ?? stepNumber(word, event, customNumberHandler);
  if (replacement === undefined) return false;

  const text = document.createTextNode(replacement);
  wordRange.deleteContents();
  wordRange.insertNode(text);
  selection.setBaseAndExtent(text, 0, text, text.length);
  consume(event, true);
  finishHandler?.(originalText, replacement);
  return true;
}

/** The word with its last colour stepped; none without one. At either end of the range it stays as it is. */
function stepHexDigits(
  word: string,
  event: KeyboardEvent | WheelEvent,
  customNumberHandler: CustomNumberHandler,
): string | undefined {
  const [, prefix, digits, rest] = /^(.*#)([\da-f]+)(.*)$/is.exec(word) ?? [];
  if (digits === undefined) return undefined;
  return `${prefix}${customNumberHandler(modifiedHexValue(digits, event))}${rest}`;
}

/** The word with its first number stepped; none without one, or when the result is no plain number. */
function stepNumber(
  word: string,
  event: KeyboardEvent | WheelEvent,
  customNumberHandler: CustomNumberHandler,
): string | undefined {
  const [, prefix, digits, rest] = /^(.*?)(-?(?:\d+(?:\.\d+)?|\.\d+))(.*)$/s.exec(word) ?? [];
  if (digits === undefined) return undefined;
  const value = modifiedFloatNumber(Number(digits), event);
  return value === undefined ? undefined : `${prefix}${customNumberHandler(value)}${rest}`;
}

function modifiedHexValue(digits: string, event: KeyboardEvent | WheelEvent): string {
  const value = Number.parseInt(digits, 16);
  const direction = valueModificationDirection(event);
  if (!direction || !Number.isFinite(value)) return digits;
  const step = (isPageKey(event) ? 16 : 1) * (event.shiftKey ? 16 : 1);
  const result = Math.max(0, value + direction * step);
  if (result >= 16 ** digits.length) return digits;
  return result.toString(16).toUpperCase().padStart(digits.length, '0');
}

function modifiedFloatNumber(number: number, event: KeyboardEvent | WheelEvent): number | undefined {
  const result = Number((number + valueModificationDirection(event) * stepOf(event)).toFixed(6));
  return CSSNumberRegex.test(String(result)) ? result : undefined;
}

function stepOf(event: KeyboardEvent | WheelEvent): number {
  if (isPageKey(event)) return event.shiftKey ? 100 : 10;
  if (event.shiftKey) return 10;
  return event.altKey ? 0.1 : 1;
}

function isPageKey(event: KeyboardEvent | WheelEvent): boolean {
  return event instanceof KeyboardEvent && event.key.startsWith('Page');
}

/** 1 for up, -1 for down, 0 for a wheel that turns neither way. */
function valueModificationDirection(event: KeyboardEvent | WheelEvent): number {
  if (event instanceof KeyboardEvent) return keyDirections.get(event.key)!;
  // Browsers make a wheel that is turned with Shift scroll sideways.
  return -Math.sign(event.deltaY || (event.shiftKey ? event.deltaX : 0));
}
