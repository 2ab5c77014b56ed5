import { isComposing } from './keys.ts';

const handled = new WeakSet<Event>();

/**
 * Stops an input event and marks it as dealt with: a global handler that had asked others to handle the
 * event then leaves it alone.
 */
export function consume(event: Event, preventDefault?: boolean): void {
  event.stopImmediatePropagation();
  if (preventDefault) event.preventDefault();
  handled.add(event);
}

export function isHandled(event: Event): boolean {
  return handled.has(event);
}

/** `consume` as a listener: the default action stays. */
export function consumeEvent(event: Event): void {
  consume(event);
}

/** Not while an input method is composing: there Enter accepts its proposal. */
export function isEnterKey(event: KeyboardEvent): boolean {
  return event.key === 'Enter' && !isComposing(event);
}
