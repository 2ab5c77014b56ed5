import { modifierKeys } from '../../foundation/page/keys.ts';

const keyEvents = ['keydown', 'keyup', 'paste', 'change', 'submit'];
const pressEvents = ['pointerdown', 'pointerup', 'mousedown', 'mouseup', 'click', 'auxclick', 'dblclick'];

/** Several at once when one sets off another, as a key does that clicks a button. */
let inputs: Event[] = [];

for (const type of [...keyEvents, ...pressEvents, 'contextmenu', 'drop']) {
  window.addEventListener(type, event => (inputs = [...inputs.filter(isBeingHandled), event]), true);
}

/** Whether what runs now was set off by the user, and not by a message, a timer or an answer that comes late. */
export function isUserActing(): boolean {
  return inputs.some(isBeingHandled);
}

/**
 * Aborted by what the user does next, which the second half of a double click is not. For what they have asked for and
 * comes late: they may have gone on since.
 */
export function untilNextStep(): AbortSignal {
  const step = new AbortController();
  const end = (event: Event) => {
    if (event.type !== 'mousedown' || (event as MouseEvent).detail < 2) step.abort();
  };
  for (const type of ['keydown', 'mousedown', 'wheel'])
    window.addEventListener(type, end, { capture: true, signal: step.signal });
  return step.signal;
}

let isButtonDown = false;
window.addEventListener('mousedown', () => (isButtonDown = true), true);
/** A menu swallows the release, and so does a drag; a tab keeps that of the middle button to itself. */
const releases = ['mouseup', 'auxclick', 'dragend', 'contextmenu', 'keydown'];
/** Shift may be held, and repeated, through the whole press. */
const isRelease = (event: Event) => !(event instanceof KeyboardEvent && modifierKeys.has(event.key));
for (const type of releases)
  window.addEventListener(type, event => (isButtonDown &&= !isRelease(event)), true);

/**
 * For what must not move or take the focus under a press: runs when the button is let go, before the click. At once when
 * none is down. The event has ended the press: "dragend" when something was dragged.
 */
export function afterPress(step: (release?: Event) => void): void {
  if (!isButtonDown) {
    step();
    return;
  }
  const release = new AbortController();
  const run = (event: Event) => {
    if (!isRelease(event)) return;
    release.abort();
    step(event);
  };
  // An editor that has followed the press looks once more at where it ended, and finds everything in its place.
  for (const type of releases)
    window.addEventListener(type, run, { capture: type !== 'mouseup', signal: release.signal });
}

/** What is dropped gets the caret and the focus after the event. */
export function hasJustDropped(): boolean {
  return inputs.at(-1)?.type === 'drop';
}

/** The browser moves the focus after the event. */
export function hasJustPressedTab(): boolean {
  const latest = inputs.at(-1);
  return latest instanceof KeyboardEvent && latest.type === 'keydown' && latest.key === 'Tab';
}

function isBeingHandled(event: Event): boolean {
  return event.eventPhase !== Event.NONE;
}
