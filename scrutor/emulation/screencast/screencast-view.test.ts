/*
 * Checks the mirror as a whole: when it casts, which frames it draws, and what the device feels of
 * the mouse and the keyboard. A test reports events in the backend's name or fires DOM events at
 * the canvas and the key field, then reads which commands the backend has received. Most input
 * needs a frame first, since only a frame tells where on the device a place of the canvas lies.
 * Where a test empties the list of commands, the checks after it see only what came later.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { longestWait } from '../../foundation/edit-queue.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { mutationsOf } from '../../network/testing.ts';
import { InspectElementModeController } from '../../shell/inspect-element-mode-controller.ts';
import { isBeingEdited } from '../../ui/input/editing.ts';
import { frameOf, Mirror, startDevice } from './testing.ts';

// Timers, spies and the stubbed devicePixelRatio are global and would reach into the next test.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** What the backend has been told of casting since the last call. */
function takeSwitches({ backend }: Mirror): string[] {
  // Emptying the list makes each call tell only what is new. Commands other than those of casting
  // drop out here, and are gone for later checks as well.
  return backend.commands
    .splice(0)
    .flatMap(({ method }) => /^Page\.(\w+)Screencast$/.exec(method)?.[1] ?? []);
}

test('casts while it is shown, anew after resizing, and not without room', () => {
  vi.useFakeTimers();
  const mirror = new Mirror(startDevice());
  const { view } = mirror;
  // Set after the mirror is made and before its first start is awaited; the resizing then has to
  // ask for device pixels. Twice 400 by 600 would be 800 by 1200, but the height stops at 1024.
  vi.stubGlobal('devicePixelRatio', 2);
  vi.advanceTimersByTime(60);
  view.doResize();
  vi.advanceTimersByTime(100);
  expect(mirror.sent('Page.startScreencast')).toEqual([
    { format: 'jpeg', quality: 80, maxWidth: 400, maxHeight: 600 },
    { format: 'jpeg', quality: 80, maxWidth: 800, maxHeight: 1024 },
  ]);
  expect(takeSwitches(mirror)).toEqual(['start', 'stop', 'start']);

  // The border of the picture alone takes 40 of these 69 px. All timers are run, so that a start
  // that was merely late would show up.
  view.element.style.width = '69px';
  view.doResize();
  vi.runAllTimers();
  expect(takeSwitches(mirror)).toEqual(['stop']);
});

test('a recording pauses it under the glass pane, also one that ran before it was made', () => {
  const backend = startDevice();
  backend.report('Timeline.started');
  const mirror = new Mirror(backend);
  const pane = () => mirror.view.element.querySelector('.screencast-glasspane:not(.hidden)')?.textContent;
  // While the pane is up, a key must not reach the device.
  mirror.keyField.dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }));
  expect([pane(), mirror.sent('Input.dispatchKeyEvent')]).toEqual(['Timeline is active', []]);
  // The second recording begins before the first ends, so there is no moment in between in which
  // casting could start.
  Velsor.cpuProfilerModel.setRecording(true);
  backend.report('Timeline.stopped');
  expect([pane(), takeSwitches(mirror)]).toEqual(['CPU profiler is active', []]);
  Velsor.cpuProfilerModel.setRecording(false);
  expect([pane(), takeSwitches(mirror)]).toEqual([undefined, ['start']]);
  // An inactive tab puts up the pane but sends no stop.
  backend.report('Page.screencastVisibilityChanged', { visible: false });
  expect([pane(), takeSwitches(mirror)]).toEqual(['The tab is inactive', []]);
});

test('a single frame is drawn; of a burst the first and the last are decoded, and none while hidden', async () => {
  const mirror = new Mirror(startDevice());
  await mirror.showFrame(10);
  expect([mirror.canvas.width, mirror.canvas.height]).toEqual([400, 600]);
  const decode = vi.spyOn(window, 'createImageBitmap');
  const close = vi.spyOn(ImageBitmap.prototype, 'close');
  // 20 is decoded at once; 30 and 40 are replaced in waiting, and 50 is decoded last. Each new
  // picture closes the one before, so 10 and 20 are closed and 50 stays open.
  for (const grey of [20, 30, 40]) mirror.sendFrame(frameOf(grey));
  await mirror.showFrame(50);
  mirror.view.detach();
  mirror.sendFrame(frameOf(60));
  expect([decode.mock.calls.length, close.mock.calls.length]).toEqual([2, 2]);
});

test('frames that cannot be shown leave the picture, and their data stays out of the log', async () => {
  const mirror = new Mirror(startDevice());
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  await mirror.showFrame(10);
  const decode = vi.spyOn(window, 'createImageBitmap');
  const data = frameOf(99);
  // Only the frame without a scale factor is logged. The one whose viewport has no height is
  // passed over silently, and neither gets as far as decoding.
  mirror.sendFrame(data, { deviceScaleFactor: 0 });
  mirror.sendFrame(data, { viewport: { width: 200, height: 0 } });
  expect([decode.mock.calls.length, log.mock.calls.length]).toEqual([0, 1]);
  expect(log.mock.lastCall!.join()).not.toContain(data);
  // Proper base64, but no image: decoding begins and fails. Its promise is awaited, so that the
  // failure has happened before the old grey is looked for.
  mirror.sendFrame(btoa('no picture'));
  await decode.mock.results[0].value.catch(() => {});
  expect(mirror.grey()).toBe(10);

  const metadata = {
    deviceScaleFactor: 1,
    pageScaleFactor: 1,
    viewport: { x: 0, y: 0, width: 2, height: 3 },
  };
  // None of these variants may throw or block the queue; that the frame after them still appears
  // is the proof.
  for (const params of mutationsOf({ data, metadata }))
    mirror.backend.report('Page.screencastFrame', params as object);
  await mirror.showFrame(20);
});

/** The screen is 400 by 600 px with 20 above the page, so a place is the canvas's but for those. */
const zoomedIn = { pageScaleFactor: 2, offsetTop: 20, viewport: { x: 0, y: 0, width: 200, height: 290 } };

// Each row holds the events at places of the canvas, then what the device must receive. A y of 30
// arrives as 10, because 20 px lie above the page. In the drag, the second move covers no distance
// and sends nothing, and the release of button 2 still ends the scroll that button 0 began.
test.for<[string, [type: string, x: number, y: number, init?: WheelEventInit][], unknown[][]]>([
  [
    'a click',
    [
      ['pointerdown', 10, 30],
      ['pointerup', 10, 30],
      ['click', 10, 30],
    ],
    [
      ['scrollBegin', 10, 10],
      ['scrollEnd', 10, 10],
      ['mousePressed', 10, 10],
      ['mouseReleased', 10, 10],
    ],
  ],
  [
    'a drag, which ends in no click, and with whichever button comes up last',
    [
      ['pointerdown', 10, 30],
      ['pointermove', 10, 34, { buttons: 1 }],
      ['pointermove', 10, 34, { buttons: 3 }],
      ['pointerup', 10, 34, { button: 2 }],
      ['click', 10, 30],
    ],
    [
      ['scrollBegin', 10, 10],
      ['scrollUpdate', 10, 14, 0, 4],
      ['scrollEnd', 10, 14],
    ],
  ],
  [
    'a move without a button',
    [
      ['pointermove', 10, 30],
      ['pointermove', 20, 30],
    ],
    [],
  ],
  [
    'the wheel',
    [['wheel', 10, 30, { deltaY: 100 }]],
    [
      ['scrollBegin', 10, 10],
      ['scrollUpdate', 10, 10, 0, -120],
      ['scrollEnd', 10, 10],
    ],
  ],
  [
    'the wheel with Alt',
    [['wheel', 10, 30, { deltaY: 100, altKey: true }]],
    [
      ['pinchBegin', 10, 10],
      ['pinchUpdate', 10, 10, 0, 0, 1 / 1.1],
      ['pinchEnd', 10, 10],
    ],
  ],
  [
    'the middle button',
    [
      ['pointerdown', 10, 30, { button: 1 }],
      ['pointerup', 10, 30, { button: 1 }],
    ],
    [
      ['tapDown', 10, 10],
      ['tap', 10, 10],
    ],
  ],
  [
    'the right button',
    [
      ['pointerdown', 10, 50, { button: 2 }],
      ['pointermove', 10, 40, { buttons: 2 }],
      ['pointerup', 10, 40, { button: 2 }],
    ],
    [
      ['pinchBegin', 10, 30],
      ['pinchUpdate', 10, 30, 0, 0, 0.999 ** 10],
      ['pinchEnd', 10, 20],
    ],
  ],
])('what the device feels of %s', async ([, events, expected]) => {
  const mirror = new Mirror(startDevice());
  // Before the first frame no place can be worked out, so this press must leave no trace in what
  // is expected.
  mirror.mouse('pointerdown', 0, 0);
  await mirror.showFrame(10, zoomedIn);
  for (const event of events) mirror.mouse(...event);
  // Parameters that were not given drop out and shorten the row, while a delta of 0 stays in it.
  const felt = mirror.backend.commands
    .filter(({ method }) => method.startsWith('Input.'))
    .map(({ params }) =>
      ['type', 'x', 'y', 'deltaX', 'deltaY', 'pinchScale'].flatMap(name => params![name] ?? []),
    );
  expect(felt).toEqual(expected);
});

test('a press that is to pick a node does not work in the page, though the mode waits for the document', async () => {
  const mirror = new Mirror(startDevice());
  await mirror.showFrame(10);
  const controller = new InspectElementModeController();
  Velsor.inspectElementModeController = controller;
  // The clock stands still, so the wait for the document cannot run out before the test wants it
  // to.
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  // The controller is global, and this puts it away even when an expectation fails.
  onTestFinished(() => {
    Velsor.inspectElementModeController = undefined;
  });
  const felt = () => {
    for (const type of ['pointerdown', 'pointerup', 'click']) mirror.mouse(type, 10, 10);
    return mirror.sent('Input.dispatchMouseEvent').length;
  };
  mirror.backend.report('DOM.documentUpdated');
  controller.toggleSearch();
  expect(felt()).toBe(0);
  // Once the longest wait is over, the press belongs to the page again: one click makes two mouse
  // events, pressed and released.
  now.mockReturnValue(longestWait);
  expect(felt()).toBe(2);
});

test('keys go to the page, but for the one of the address field', async () => {
  const mirror = new Mirror(startDevice());
  await mirror.showFrame(10);
  const press = (type: string, init: KeyboardEventInit) =>
    mirror.keyField.dispatchEvent(new KeyboardEvent(type, { cancelable: true, ...init }));
  // False means that the browser's own action was prevented. The keydown of "/" must keep its own,
  // or no keypress would follow, and Tab keeps it so that the focus can move on.
  expect([
    press('keydown', { key: 'ArrowUp', shiftKey: true, ctrlKey: true }),
    isBeingEdited(mirror.keyField),
  ]).toEqual([true, true]);
  // The browser would search the window with "/", and select all of it.
  expect([
    press('keydown', { key: '/' }),
    press('keypress', { key: '/', charCode: 47 }),
    press('keydown', { key: 'a', ctrlKey: true }),
    press('keydown', { key: 'Tab' }),
  ]).toEqual([true, false, false, true]);
  mirror.backend.commands.length = 0;
  press('keydown', { key: 'ArrowUp', shiftKey: true, ctrlKey: true });
  press('keypress', { key: 'A', charCode: 65 });
  // With it, the browser would leave the window.
  expect(press('keydown', { key: 'ArrowLeft', altKey: true })).toBe(false);
  // Ctrl+L moves the focus to the address field. The list below has three entries and must match
  // in length, so it also shows that this key was not sent.
  expect(press('keydown', { key: 'l', ctrlKey: true })).toBe(false);
  expect(document.activeElement).toBe(mirror.find('input'));
  // Shift with Ctrl makes 8 + 2 = 10. A precision of -2 lets the time be off by up to 50 seconds,
  // enough to tell seconds since 1970 from milliseconds.
  expect(mirror.sent('Input.dispatchKeyEvent')).toMatchObject([
    {
      type: 'keyDown',
      modifiers: 10,
      keyIdentifier: 'Up',
      windowsVirtualKeyCode: 38,
      nativeVirtualKeyCode: 38,
    },
    { type: 'char', text: 'A', unmodifiedText: 'a', timestamp: expect.closeTo(Date.now() / 1000, -2) },
    { type: 'keyDown', modifiers: 1, keyIdentifier: 'Left' },
  ]);
});

test('a letter that takes several keys goes to the page whole, with no part of it', async () => {
  const mirror = new Mirror(startDevice());
  await mirror.showFrame(10);
  const { keyField: field } = mirror;
  const fire = (event: Event) => field.dispatchEvent(event);
  const write = (value: string, isComposing: boolean) => {
    field.value = value;
    fire(new InputEvent('input', { data: value, inputType: 'insertText', isComposing }));
  };
  // Pressing on the picture gives the key field the focus. The commands are emptied afterwards, as
  // the press has itself sent a gesture.
  mirror.mouse('pointerdown', 10, 10);
  expect(document.activeElement).toBe(field);
  mirror.backend.commands.length = 0;
  const typed = () =>
    mirror
      .sent('Input.dispatchKeyEvent')
      .map(params => [params!.type, params!.text, params!.windowsVirtualKeyCode]);

  // Neither the accent nor the key pressed during the composition may be sent; only the finished é
  // counts.
  write('´', true);
  fire(new KeyboardEvent('keydown', { key: 'e', isComposing: true }));
  // Firefox brings the letter after the end, other browsers before it.
  write('', true);
  fire(new CompositionEvent('compositionend'));
  write('é', false);
  // Here the text stands in the field before the composition ends, and must still go out just
  // once, character by character. The field ends up empty, so nothing is left to be sent again
  // with the next letter.
  write('日本', true);
  fire(new CompositionEvent('compositionend', { data: '日本' }));
  write('', false);
  expect([typed(), field.value]).toEqual([
    [
      ['char', 'é', 233],
      ['char', '日', 26085],
      ['char', '本', 26412],
    ],
    '',
  ]);
  // Pasting is stopped before it changes the field.
  const paste = new InputEvent('beforeinput', { inputType: 'insertFromPaste', cancelable: true });
  expect(fire(paste)).toBe(false);
});
