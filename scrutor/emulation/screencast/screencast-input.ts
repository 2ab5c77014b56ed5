import { keyCodeOf, keyIdentifierOf } from '../../foundation/page/keys.ts';
import { wheelDeltas } from '../../grids/time/overview-window.ts';
import { InputAgent } from '../../protocol/agents.ts';
import type { Point } from './screencast-picture.ts';

type Button = 'left' | 'middle' | 'right';

/** How much one turn of the wheel with Alt zooms. */
const wheelPinchScale = 1.1;

const keyEventTypes = new Map([
  ['keydown', 'keyDown'],
  ['keyup', 'keyUp'],
  ['keypress', 'char'],
]);

/** The mouse as a finger on the device: the left button scrolls and clicks, the middle one taps, the right pinches. */
export class TouchGestures {
  private _lastScrollPosition: Point | undefined;
  private _pinchStart: Point | undefined;

  /** `position` is where the event lies on the device's screen. */
  forward(event: MouseEvent, position: Point): void {
    switch (buttonOf(event)) {
      case 'left':
        this._forwardLeft(event, position);
        this._lastScrollPosition = position;
        break;
      case 'middle':
        if (event.type === 'mousedown') sendGesture('tapDown', event, position);
        if (event.type === 'mouseup') sendGesture('tap', event, position);
        break;
      case 'right':
        this._forwardRight(event, position);
    }
  }

  private _forwardLeft(event: MouseEvent, position: Point): void {
    if (event instanceof WheelEvent) forwardWheel(event, position);
    else if (event.type === 'mousedown') sendGesture('scrollBegin', event, position);
    else if (event.type === 'mouseup') sendGesture('scrollEnd', event, position);
    else if (event.type === 'click') forwardClick(event, position);
    else {
      const from = this._lastScrollPosition ?? position;
      const [dx, dy] = [position.x - from.x, position.y - from.y];
      if (dx || dy) sendGesture('scrollUpdate', event, position, dx, dy);
    }
  }

  private _forwardRight(event: MouseEvent, position: Point): void {
    if (event.type === 'mousedown') {
      this._pinchStart = position;
      sendGesture('pinchBegin', event, position);
    } else if (event.type === 'mouseup') sendGesture('pinchEnd', event, position);
    else if (event.type === 'mousemove') {
      const start = this._pinchStart ?? position;
      const [dx, dy] = [position.x - start.x, position.y - start.y];
      if (dx || dy) sendGesture('pinchUpdate', event, start, 0, 0, (dy < 0 ? 0.999 : 1.001) ** Math.abs(dy));
    }
  }
}

export function forwardKey(event: KeyboardEvent): void {
  const type = keyEventTypes.get(event.type);
  if (!type) return;
  // Only the character's code says that Enter types a carriage return.
  const text = type === 'char' ? String.fromCodePoint(event.charCode) : undefined;
  const keyCode = text ? event.charCode : keyCodeOf(event);
  InputAgent.dispatchKeyEvent.invoke({
    type,
    modifiers: modifiersOf(event),
    timestamp: secondsOf(event),
    text,
    unmodifiedText: text?.toLowerCase(),
    keyIdentifier: keyIdentifierOf(event),
    windowsVirtualKeyCode: keyCode,
    nativeVirtualKeyCode: keyCode,
    autoRepeat: false,
    isKeypad: false,
    isSystemKey: false,
  });
}

/** A wheel counts as the left button. A move names the buttons that are held, the other events their own. */
function buttonOf({ type, button, buttons }: MouseEvent): Button | undefined {
  if (type === 'wheel') return 'left';
  if (type !== 'mousemove') return (['left', 'middle', 'right'] as const)[button];
  if (buttons & 1) return 'left';
  return buttons & 2 ? 'right' : undefined;
}

function forwardWheel(event: WheelEvent, position: Point): void {
  const [dx, dy] = wheelDeltas(event);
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
  return (altKey ? 1 : 0) + (ctrlKey ? 2 : 0) + (metaKey ? 4 : 0) + (shiftKey ? 8 : 0);
}

/** Since 1970. */
function secondsOf(event: Event): number {
  return (performance.timeOrigin + event.timeStamp) / 1000;
}
