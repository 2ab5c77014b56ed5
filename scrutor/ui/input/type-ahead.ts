import { longestWait } from '../../foundation/edit-queue.ts';
import { consume } from '../../foundation/page/events.ts';
import { typesByAltGraph } from './alt-graph.ts';
import { isBeingEdited } from './editing.ts';
import { isUserActing } from './user-input.ts';

/** One for each field that is to open when the backend has answered, with what is to happen when the user gives it up. */
const waits = new Map<object, (() => void) | undefined>();
let heldKeys: KeyboardEvent[] = [];
let listeners = new AbortController();
let waitingSince = 0;
/** Had the focus when the waiting began. */
let formerFocus: Element | null = null;
/** The tree that waits for a row, if the keys are meant for that. */
let waitingTree: Element | undefined;

/**
 * What the user types while the next field waits for the backend is meant for that field. It is kept, and typed there
 * when the returned function is called: once the field is open, or when none will open. A press elsewhere drops it,
 * and so does an answer that does not come in time, or another field that has opened meanwhile and is typed into. Then
 * the next field should not open any more either: it would take the focus from what the user does now.
 */
export function keepKeysForNextField(giveUpField?: () => void): () => void {
  if (!waits.size) {
    formerFocus = document.activeElement;
    waitingTree = undefined;
    listeners = new AbortController();
    const { signal } = listeners;
    window.addEventListener('keydown', onKeyDown, { capture: true, signal });
    window.addEventListener('mousedown', onPress, { capture: true, signal });
    window.addEventListener('focusin', onFocusIn, { capture: true, signal });
  }
  const wait = {};
  waits.set(wait, giveUpField);
  waitingSince = performance.now();
  return () => {
    if (!waits.delete(wait) || waits.size) return;
    listeners.abort();
    typeHeldKeys();
  };
}

/**
 * The same for a tree whose next rows wait for the backend. Its keys act once these are there, in their order: earlier they
 * would move, edit or delete what the user has just left.
 */
export function keepKeysForNextRows(tree: Element, giveUpRows?: () => void): () => void {
  const actByKeptKeys = keepKeysForNextField(giveUpRows);
  if (waits.size === 1) waitingTree = tree;
  return actByKeptKeys;
}

function onKeyDown(event: KeyboardEvent): void {
  const isElsewhere = isInOtherField(event) || (waitingTree && event.target !== waitingTree);
  if (performance.now() - waitingSince > longestWait || isElsewhere) giveUp();
  else if (!isCommand(event)) {
    heldKeys.push(event);
    consume(event, true);
  }
}

/** The second half of a double click belongs to the first, which may have asked for the field. */
function onPress({ detail }: MouseEvent): void {
  if (detail < 2) giveUp();
}

/** A command may open a field of its own, such as that of a dialog. What was typed before is not meant for it. */
function onFocusIn(event: FocusEvent): void {
  if (isUserActing() && isInOtherField(event)) giveUp();
}

function isInOtherField({ target }: Event): boolean {
  return target !== formerFocus && target instanceof Node && isBeingEdited(target);
}

function isCommand(event: KeyboardEvent): boolean {
  // In a tree F2 and the arrows concern its rows, also with Ctrl. Tab leads out of it.
  if (waitingTree && /^(F2|Tab|Arrow.*)$/.test(event.key)) return event.key === 'Tab';
  const hasCommandKey = (event.ctrlKey || event.metaKey) && !typesByAltGraph(event);
  return hasCommandKey || /^(F\d+|Shift|Control|Alt|AltGraph|Meta)$/.test(event.key);
}

function giveUp(): void {
  const givenUp = [...waits.values()];
  waits.clear();
  listeners.abort();
  heldKeys = [];
  for (const giveUpField of givenUp) giveUpField?.();
}

/** One of the keys may lead on to a further field, for which the others then wait. */
function typeHeldKeys(): void {
  while (heldKeys.length && !waits.size) {
    const target = document.activeElement;
    if (target && isBeingEdited(target)) typeInto(target, heldKeys.shift()!);
    else if (target && target === waitingTree) press(target, heldKeys.shift()!);
    else giveUp();
  }
}

function typeInto(field: Element, event: KeyboardEvent): void {
  // Whoever handles the key in the field does so first, as with a real one.
  if (!press(field, event)) return;
  if ([...event.key].length === 1) document.execCommand('insertText', false, event.key);
  else if (event.key === 'Backspace') document.execCommand('delete');
}

/** False when somebody has handled the key. */
function press(target: Element, event: KeyboardEvent): boolean {
  return target.dispatchEvent(new KeyboardEvent(event.type, event));
}
