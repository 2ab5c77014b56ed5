import { isBeingEdited } from './editing.ts';
import { canTakeFocus, dropFocusOf, restoreFocusFromElement } from './focus.ts';

/** The text in which the user was typing, by what took the focus from it. */
const interruptedTexts = new WeakMap<Element, HTMLElement>();

/** For what takes the focus for a while, such as a dialog or a find bar; to be called before it does. */
export function noteInterruptedText(taker: Element): void {
  const text = document.activeElement;
  if (taker.contains(text)) return;
  if (text instanceof HTMLElement && isBeingEdited(text)) interruptedTexts.set(taker, text);
  else interruptedTexts.delete(taker);
}

/** The user has turned to something else since. */
export function forgetInterruptedText(taker: Element): void {
  interruptedTexts.delete(taker);
}

/**
 * When the taker has the focus, that goes back to where it came from. To nobody if that was a text whose edit has ended
 * meanwhile: elsewhere the next keys could be commands.
 */
export function returnFocusFrom(taker: Element): void {
  const text = interruptedTexts.get(taker);
  interruptedTexts.delete(taker);
  if (text && !canTakeFocus(text)) dropFocusOf(taker);
  else restoreFocusFromElement(taker);
}
