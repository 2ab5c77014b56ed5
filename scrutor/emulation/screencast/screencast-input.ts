/*
 * Turns mouse, wheel and key events on the mirror into input commands for the device. A press is
 * remembered from pointerdown to pointerup, and the button that began it decides which gesture its
 * events become; wheel turns, clicks and keys are sent without such memory. Everything ends in
 * InputAgent, with the time in seconds. Positions must already be in the device's pixels, as
 * nothing is converted here.
 */
import { keyCodeOf, keyIdentifierOf } from '../../foundation/page/keys.ts';
import { wheelDeltas } from '../../grids/time/overview-window.ts';
import { InputAgent } from '../../protocol/agents.ts';
import type { Point } from './screencast-picture.ts';

/** How much one turn of the wheel with Alt zooms. */
const wheelPinchScale = 1.1;

const keyEventTypes = new Map([
  ['keydown', 'keyDown'],
  ['keyup', 'keyUp'],
  ['keypress', 'char'],
]);

/** From the moment when a pointer goes down until it comes up, whichever other buttons are pressed meanwhile. */
interface Press {
  button: number;
  start: Point;
  last: Point;
}

/** A pointer as a finger on the device: the left button scrolls and clicks, the middle one taps, the right pinches. */
export class TouchGestures {
  private _press: Press | undefined;

  /** `position` is where the event lies on the device's screen. */
  forward(event: MouseEvent, position: Point): void {
    // A wheel event is a MouseEvent too, so it is sorted out first; during a press it would
    // otherwise count as a move.
    if (event instanceof WheelEvent) forwardWheel(event, position);
    else if (event.type === 'click') forwardClick(event, position);
    else this._forwardPress(event, position);
  }

  private _forwardPress(event: MouseEvent, position: Point): void {
    if (event.type === 'pointerdown') this._press = { button: event.button, start: position, last: position };
    if (!this._press) return;
    const { button, start, last } = this._press;
    // The former place has been read above, so a scroll gets the step since the previous event. On
    // pointerup the press is forgotten, but the button read from it still closes the gesture.
    this._press.last = position;
    if (event.type === 'pointerup') this._press = undefined;

    if (button === 0) forwardScroll(event, position, last);
    if (button === 1) forwardTap(event, position);
    if (button === 2) forwardPinch(event, position, start);
  }
}

export function forwardKey(event: KeyboardEvent): void {
  const type = keyEventTypes.get(event.type);
  if (!type) return;
  // Only the character's code says that Enter types a carriage return.
  const text = type === 'char' ? String.fromCodePoint(event.charCode) : undefined;
  const keyCode = text ? event.charCode : keyCodeOf(event);
  sendKey(type, secondsOf(event), keyCode, keyIdentifierOf(event), modifiersOf(event), text);
}

/** For a text that no single key has typed. */
export function forwardText(text: string): void {
  // Goes by code points, so a character of two UTF-16 units is sent whole: 日本 gives two events,
  // with the codes 26085 and 26412.
  for (const key of text) {
    const character = new KeyboardEvent('keypress', { key });
    sendKey('char', secondsOf(character), key.codePointAt(0)!, keyIdentifierOf(character), 0, key);
  }
}

function sendKey(
  type: string,
  timestamp: number,
  keyCode: number,
  keyIdentifier: string,
  modifiers: number,
  text?: string,
): void {
  InputAgent.dispatchKeyEvent.invoke({
    type,
    modifiers,
    timestamp,
    text,
    unmodifiedText: text?.toLowerCase(),
    keyIdentifier,
    windowsVirtualKeyCode: keyCode,
    nativeVirtualKeyCode: keyCode,
    autoRepeat: false,
    isKeypad: false,
    isSystemKey: false,
  });
}

function forwardScroll(event: MouseEvent, position: Point, last: Point): void {
  // A move without distance, as when a further button goes down, sends nothing. From 10, 10 to 10,
  // 14 the deltas are 0 and 4.
  const [dx, dy] = [position.x - last.x, position.y - last.y];
  if (event.type === 'pointerdown') sendGesture('scrollBegin', event, position);
  else if (event.type === 'pointerup') sendGesture('scrollEnd', event, position);
  else if (dx || dy) sendGesture('scrollUpdate', event, position, dx, dy);
}

function forwardTap(event: MouseEvent, position: Point): void {
  if (event.type === 'pointerdown') sendGesture('tapDown', event, position);
  if (event.type === 'pointerup') sendGesture('tap', event, position);
}

function forwardPinch(event: MouseEvent, position: Point, start: Point): void {
  // Counted from where the press began, not from the last event: 10 px upwards give 0.999 to the
  // power of 10, about 0.99, and a purely sideways move gives 1.
  const [dx, dy] = [position.x - start.x, position.y - start.y];
  if (event.type === 'pointerdown') sendGesture('pinchBegin', event, position);
  else if (event.type === 'pointerup') sendGesture('pinchEnd', event, position);
  else if (dx || dy) sendGesture('pinchUpdate', event, start, 0, 0, (dy < 0 ? 0.999 : 1.001) ** Math.abs(dy));
}

function forwardWheel(event: WheelEvent, position: Point): void {
  const [dx, dy] = wheelDeltas(event);
  // A wheel has no press or release, so each event is sent as a complete gesture. The zeros before
  // the scale only fill the places of the deltas.
  if (event.altKey) {
    sendGesture('pinchBegin', event, position);
    sendGesture('pinchUpdate', event, position, 0, 0, dy < 0 ? 1 / wheelPinchScale : wheelPinchScale);
    sendGesture('pinchEnd', event, position);
  } else {
    sendGesture('scrollBegin', event, position);
    sendGesture('scrollUpdate', event, position, Math.round(dx), Math.round(dy));
    sendGesture('scrollEnd', event, position);
  }
}

/**
 * The browser reports a click as one event, the backend takes a press and a release; both get the
 * same place and time.
 */
function forwardClick(event: MouseEvent, { x, y }: Point): void {
  for (const type of ['mousePressed', 'mouseReleased'])
    InputAgent.dispatchMouseEvent(type, x, y, 0, secondsOf(event), 'left', 1, true);
}

function sendGesture(
  type: string,
  event: MouseEvent,
  { x, y }: Point,
  deltaX?: number,
  deltaY?: number,
  pinchScale?: number,
): void {
  InputAgent.dispatchGestureEvent(type, x, y, secondsOf(event), deltaX, deltaY, pinchScale);
}

/** The protocol's bits, which are not those of the shortcut tables. */
function modifiersOf({ altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent): number {
  // Ctrl with Shift gives 2 + 8 = 10.
  return (altKey ? 1 : 0) + (ctrlKey ? 2 : 0) + (metaKey ? 4 : 0) + (shiftKey ? 8 : 0);
}

/** Since 1970. */
function secondsOf(event: Event): number {
  // Both terms are in milliseconds, and timeStamp counts from timeOrigin.
  return (performance.timeOrigin + event.timeStamp) / 1000;
}
