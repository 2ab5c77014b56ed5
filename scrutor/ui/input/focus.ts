import { modifierKeys } from '../../foundation/page/keys.ts';
import {
  isInsertionCaretInside,
  isSelfOrAncestor,
  selectionLeftOffset,
} from '../../foundation/page/nodes.ts';
import { hasJustDropped, hasJustPressedTab, isUserActing } from './user-input.ts';

export interface FocusElement extends HTMLElement {
  /** Hears every key before the panel and the window do, while the element has the focus; takes one with `consume`. */
  handleKeyEvent?(event: KeyboardEvent): void;
}

/** Where the focus is or was. Without an element nobody has it, or the element has left the page since. */
interface Place {
  element?: HTMLElement;
  /** The element and all around it, as long as they are in the page. */
  path: Element[];
}

const nowhere: Place = { path: [] };
let current = nowhere;

/**
 * Where the focus was before, the latest last. Several in a row may go away together, as in a drawer. One that has
 * closed by itself stays: who came from there goes back to nothing else.
 */
let former: Place[] = [];
/** More than a screen has controls, so that even after tabbing through all of them the way back is known. */
const maxFormer = 200;

/** What is selected in an editable element, or was when that lost the focus; as a rule only the caret's place. */
const selections = new WeakMap<Element, [Node, number, Node, number]>();

/** The focus stays inside the last of these. */
const boundaries: Element[] = [];

export function currentFocusElement(): FocusElement | undefined {
  noteFrameWithFocus();
  return current.element;
}

export function previousFocusElement(): HTMLElement | undefined {
  return former.at(-1)?.element;
}

/**
 * Where the focus is, or was before it came into the element. The same object as long as it has not been elsewhere, other
 * than in passing.
 */
export function placeOutside(element: Element): object | undefined {
  noteFrameWithFocus();
  return isIn(element, current) ? former.at(-1) : current;
}

/**
 * The user is in another frame of the page that embeds this one. Focusing an element here would draw their keys over,
 * whatever they are typing there.
 */
export function isUserElsewhere(): boolean {
  return window.parent !== window && !document.hasFocus() && !isUserActing();
}

/**
 * Moves the focus to the element; without one, takes it from whoever has it. Ignored while a boundary is set
 * and the element lies outside it, and while the user is elsewhere.
 */
export function setCurrentFocusElement(element: HTMLElement | undefined): void {
  moveFocus(element, Boolean(element && keepsPlace(element)));
}

function moveFocus(element: HTMLElement | undefined, preventScroll: boolean): void {
  if (element && (!isAllowed(element) || isUserElsewhere())) return;
  if (document.activeElement !== element) keepCaret();
  noteFrameWithFocus();
  const before = { current, former };
  note(element);
  if (!element) {
    previousFocusElement()?.blur();
    return;
  }
  if (element instanceof HTMLIFrameElement) {
    focusFrame(element, before);
    return;
  }
  const hadFocus = before.current.element === element && document.activeElement === element;
  element.focus({ preventScroll });
  // Not every element can take the focus, which then is still where it was.
  if (current.element === element && document.activeElement !== element) ({ current, former } = before);
  if (document.activeElement === element && !hadFocus) bringCaretBack(element);
  if (!isTextField(element)) moveCaretInto(element);
}

/**
 * A prompt at the end of a long list comes into view with the first key; until then the user keeps their place. What
 * fills a panel is where it can be seen, and would only scroll a page that embeds this one.
 */
function keepsPlace(element: HTMLElement): boolean {
  return element.isContentEditable || element.offsetHeight > window.innerHeight / 2;
}

function isAllowed(element: Element): boolean {
  const boundary = boundaries.at(-1);
  return !boundary || isSelfOrAncestor(boundary, element);
}

function note(element: HTMLElement | undefined): void {
  if (current.element === element) return;
  const others = former.filter(place => !place.element || place.element !== current.element);
  former = [...others.map(inPage), current].slice(-maxFormer);
  current = element ? { element, path: pathOf(element) } : nowhere;
}

/** What has left the page is not held on to. */
function inPage(place: Place): Place {
  return place.element?.isConnected === false ? { path: place.path.filter(node => node.isConnected) } : place;
}

function pathOf(element: Element): Element[] {
  const path: Element[] = [];
  for (let node: Element | null = element; node; node = node.parentElement) path.push(node);
  return path;
}

/** Views move about in the page, and may have left what goes away before that. */
function isIn(element: Element, place: Place): boolean {
  return place.path.includes(element) || element.contains(place.element ?? null);
}

/** A frame takes the focus without an event, and in Firefox some time after the window has lost it. */
function noteFrameWithFocus(): void {
  const { activeElement: frame } = document;
  if (frame instanceof HTMLIFrameElement && isAllowed(frame)) note(frame);
}

/** Firefox gives a frame of another site the focus only once the key event is over that has asked for it. */
function focusFrame(
  frame: HTMLIFrameElement,
  before: { current: typeof current; former: typeof former },
): void {
  // One that has it would take it from the element inside.
  if (document.activeElement === frame) return;
  frame.focus();
  if (document.activeElement === frame) return;
  setTimeout(() => {
    if (current.element !== frame) return;
    frame.focus();
    if (document.activeElement !== frame) ({ current, former } = before);
  });
}

/**
 * For an element that goes away: when it holds the focus, that goes back to where it was before, and to nothing else.
 * To nobody if that has closed meanwhile: elsewhere the next keys could be commands.
 */
export function restoreFocusFromElement(element: Element | undefined): void {
  if (!element || !isIn(element, current)) return;
  const places = former.filter(place => !isIn(element, place));
  const origin = (isButton(element) ? lastList(places) : places.pop()) ?? nowhere;
  const goal = isOpen(origin) ? origin : nowhere;
  // The user may be on the way to the next field, far from where the first was opened.
  moveFocus(goal.element, true);
  // What has come over it meanwhile will give the focus back to it.
  if (isIn(element, current)) current = goal;
  // As if the element had never been there.
  if (current.element === goal.element) former = places;
}

/**
 * For a press in passing: the function gives the focus back to who has it now, or from a button to the list before it.
 * When the press has closed a field, nobody has it: the list around would take what is typed next for commands.
 */
export function rememberFocus(): () => void {
  noteFrameWithFocus();
  const [origin, places] = [current, former];
  return () => {
    const isFromButton = origin.element && isButton(origin.element);
    const place = (isFromButton ? lastList(places.filter(isOpen)) : origin) ?? nowhere;
    const goal = isOpen(place) ? place : nowhere;
    moveFocus(goal.element, true);
    if (current.element === goal.element) [current, former] = [goal, places];
  };
}

function isOpen({ element }: Place): boolean {
  return element !== undefined && canTakeFocus(element);
}

/** Who has pressed a button away by key may press it again. That must press no other button, and go into no text. */
function lastList(places: Place[]): Place | undefined {
  const latest = places.findLast(({ element }) => !element || !isButton(element));
  const isText = latest?.element && (isTextField(latest.element) || latest.element.isContentEditable);
  return isText ? undefined : latest;
}

function isButton(element: Element): boolean {
  return element.matches('button, [type="checkbox"]');
}

/**
 * For a field that closes because the user goes on to `goal`. What is given the focus by that was never where the user
 * is, and does not keep it. Only the Tab key may lead to another goal than the browser has: a field that opens for it.
 */
export function goOnTo(goal: HTMLElement, close: () => void): void {
  const [places, field] = [former, current];
  close();
  if (current === field) return;
  if (hasJustPressedTab()) {
    if (current.element === places.at(-1)?.element) goal.focus();
    return;
  }
  goal.focus();
  if (current.element === goal) former = [...places, field];
}

/** Texts can only while they are edited, and buttons while they are in use. */
export function canTakeFocus(element: HTMLElement): boolean {
  const isStop = element.tabIndex >= 0 || element.hasAttribute('tabindex') || element.isContentEditable;
  return isStop && element.checkVisibility() && !element.matches(':disabled');
}

/** When the element has the focus, nobody has it afterwards. */
export function dropFocusOf(element: Element): void {
  if (isIn(element, current)) setCurrentFocusElement(undefined);
}

/**
 * To be called by who moves the caret while a key may lead out of the field: the browser reports the move too late.
 * A code editor knows its own caret, which may be moved while it is without the focus.
 */
export function keepCaret(): void {
  const { activeElement: element } = document;
  if (!(element instanceof HTMLElement) || !element.isContentEditable || element.role === 'textbox') return;
  const { anchorNode, anchorOffset, focusNode, focusOffset } = window.getSelection()!;
  if (anchorNode && focusNode && element.contains(anchorNode) && element.contains(focusNode))
    selections.set(element, [anchorNode, anchorOffset, focusNode, focusOffset]);
}

/**
 * Browsers put the caret at the start of what they focus, also when the Tab key leads there. Elsewhere it is on purpose,
 * and so is a selection.
 */
function bringCaretBack(element: HTMLElement): void {
  const kept = selections.get(element);
  const selection = window.getSelection()!;
  const start = selectionLeftOffset(element);
  const isOnPurpose = start !== undefined && (start > 0 || !selection.isCollapsed || hasJustDropped());
  if (!kept || !element.isContentEditable || isOnPurpose) return;
  const [anchor, anchorOffset, end, endOffset] = kept;
  if (!element.contains(anchor) || !element.contains(end)) return;
  const within = (node: Node, offset: number) =>
    Math.min(offset, node instanceof Text ? node.length : node.childNodes.length);
  selection.setBaseAndExtent(anchor, within(anchor, anchorOffset), end, within(end, endOffset));
}

/** Until the boundary is removed, only elements inside it can be given the focus. */
export function addFocusBoundary(element: Element): void {
  boundaries.push(element);
}

export function removeFocusBoundary(element: Element): void {
  const index = boundaries.lastIndexOf(element);
  if (index >= 0) boundaries.splice(index, 1);
  // Who has gone on elsewhere from a menu or a dialog came from what lies under it.
  former = former.filter(place => !isIn(element, place));
}

/**
 * Keeps the records up to date, and two classes of the body: "inactive" while the window is not the active one, and
 * "before-first-key", since browsers draw a ring around what a page focuses before its user has done anything.
 */
export function installFocusTracking(): void {
  awaitFirstKey();
  window.addEventListener('focus', event => {
    if (event.target === window) document.body.classList.remove('inactive');
  });
  window.addEventListener('blur', event => {
    if (event.target !== window) return;
    document.body.classList.add('inactive');
    noteFrameWithFocus();
    // For who goes on with the pointer before anybody asks.
    setTimeout(noteFrameWithFocus);
  });
  // When the focus leaves, the caret may have gone ahead, or its element have left the page.
  document.addEventListener('selectionchange', keepCaret);
  document.addEventListener(
    'focus',
    event => {
      if (!(event.target instanceof HTMLElement)) return;
      reportRemovalOf(event.target);
      setCurrentFocusElement(event.target);
    },
    true,
  );
}

function awaitFirstKey(): void {
  document.body.classList.add('before-first-key');
  const arrived = () => {
    document.body.classList.remove('before-first-key');
    window.removeEventListener('keydown', onKeyDown, true);
    window.removeEventListener('keyup', onKeyUp, true);
  };
  // Alt may be on its way to another window.
  const onKeyDown = ({ key }: KeyboardEvent) => modifierKeys.has(key) || arrived();
  // From the address bar or a frame, the Tab key leads here without having been pressed here.
  const onKeyUp = ({ key, altKey, ctrlKey }: KeyboardEvent) => {
    if (key === 'Tab' && !altKey && !ctrlKey) arrived();
  };
  window.addEventListener('keydown', onKeyDown, true);
  window.addEventListener('keyup', onKeyUp, true);
}

/**
 * Firefox keeps silent when the focused element leaves the page. Then the element gets the events that it has had from
 * other browsers by that time, still within the user's action that took it away.
 */
function reportRemovalOf(focused: HTMLElement): void {
  const removal = new MutationObserver(() => {
    if (document.activeElement === focused) return;
    focused.dispatchEvent(new FocusEvent('blur'));
    focused.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  });
  for (let node = focused.parentNode; node; node = node.parentNode)
    removal.observe(node, { childList: true });
  focused.addEventListener('blur', () => removal.disconnect(), { capture: true, once: true });
}

const textInputTypes = new Set(['text', 'search', 'tel', 'url', 'email', 'password']);

function isTextField(element: Element): boolean {
  return (
    element instanceof HTMLTextAreaElement ||
    (element instanceof HTMLInputElement && textInputTypes.has(element.type))
  );
}

/** Keys that act on the selection, copying among them, then concern the focused element. */
function moveCaretInto(element: Element): void {
  const selection = window.getSelection();
  if (!selection?.isCollapsed || isInsertionCaretInside(element)) return;
  selection.collapse(element, 0);
}
