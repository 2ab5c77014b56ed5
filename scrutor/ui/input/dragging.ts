import { containsEventPoint } from '../../foundation/page/elements.ts';
import { isMac } from '../../host/platform.ts';
import { GlassPane } from './glass-pane.ts';

/** Returns whether the drag may start. */
export type DragStart = (event: PointerEvent) => boolean;
/** Called for every move; returns true to end the drag at once, without a call of `DragEnd`. */
export type DragMove = (event: PointerEvent) => unknown;
export type DragEnd = (event: PointerEvent) => void;

interface Drag {
  move: DragMove;
  end: DragEnd | undefined;
  /** Where the pointer went down. */
  origin: Element;
  pointerId: number;
  /** Up as soon as the pointer leaves the origin: nothing else then shows a cursor of its own. */
  glassPane?: GlassPane;
}

let live: Drag | undefined;

/** Makes the element a handle: see `elementDragStart`. */
export function installDragHandle(
  element: HTMLElement,
  dragStart: DragStart | undefined,
  drag: DragMove,
  dragEnd: DragEnd | undefined,
  cursor: string,
): void {
  keepTouches(element);
  element.addEventListener('pointerdown', event => elementDragStart(dragStart, drag, dragEnd, cursor, event));
}

/** A finger that drags the element would scroll the page after the first move, which ends the drag. */
export function keepTouches(element: HTMLElement): void {
  element.style.touchAction = 'none';
}

/**
 * Turns a "pointerdown" into a drag, one at a time in the page. The pointer is captured, so moves and the
 * release arrive wherever they happen, outside the window too.
 */
export function elementDragStart(
  dragStart: DragStart | undefined,
  drag: DragMove,
  dragEnd: DragEnd | undefined,
  cursor: string,
  event: PointerEvent,
): void {
  if (event.button !== 0 || (event.ctrlKey && isMac()) || live) return;
  if (dragStart && !dragStart(event)) return;
  live = { move: drag, end: dragEnd, origin: event.target as Element, pointerId: event.pointerId };
  capturePointer(live.origin, event.pointerId);
  for (const [type, listener] of listeners) document.addEventListener(type, listener, true);
  document.body.style.cursor = cursor;
}

/** Called with the event's own listeners gone, the cursor reset and the next drag possible. */
function stopDragging(): Drag | undefined {
  const stopped = live;
  for (const [type, listener] of listeners) document.removeEventListener(type, listener, true);
  document.body.style.removeProperty('cursor');
  stopped?.glassPane?.dispose();
  live = undefined;
  return stopped;
}

const listeners: [string, (event: Event) => void][] = [
  ['pointermove', event => onMove(event as PointerEvent)],
  ['pointerup', event => onEnd(event as PointerEvent)],
  ['pointercancel', event => onEnd(event as PointerEvent)],
  ['lostpointercapture', event => onLostCapture(event as PointerEvent)],
  // Follows the "pointerdown" and would begin to select text or move the focus.
  ['mousedown', event => event.preventDefault()],
];

function onMove(event: PointerEvent): void {
  if (!live || event.pointerId !== live.pointerId) return;
  if (!live.glassPane && !containsEventPoint(live.origin, event)) live.glassPane = new GlassPane();
  if (live.move(event) === true) stopDragging();
}

function onEnd(event: PointerEvent): void {
  if (event.pointerId !== live?.pointerId) return;
  const { end } = stopDragging()!;
  event.preventDefault();
  end?.(event);
}

/** An element that moves within the page, as a dragged tab does, loses the pointer. */
function onLostCapture(event: PointerEvent): void {
  if (event.pointerId === live?.pointerId) capturePointer(document.documentElement, event.pointerId);
}

export function capturePointer(element: Element, pointerId: number): void {
  try {
    element.setPointerCapture(pointerId);
  } catch {
    // The pointer is up already, or was made by a script: there is nothing to capture.
  }
}
