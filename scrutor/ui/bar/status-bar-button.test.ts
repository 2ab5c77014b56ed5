/*
 * Tests the status-bar button in a browser page: the classes its state sets, the ticks while it is
 * held, the strip of long-click options, and where the focus goes when it is disabled or hidden.
 * Time is faked before each test, so intervals started by a press advance only as the test says;
 * the test that waits for the browser switches back to real time. Synthetic mouse events drive the
 * button, and the body is emptied afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../foundation/page/elements.ts';
import { installFocusTracking } from '../input/focus.ts';
import { StatusBarButton } from './status-bar-button.ts';

installFocusTracking();

beforeEach(() => {
  vi.useFakeTimers();
});

afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

/**
 * The returned log is live: later events are pushed to the same array, so a test empties it with
 * `length = 0` between rounds.
 */
function show(button: StatusBarButton, style = ''): string[] {
  const fired: string[] = [];
  for (const type of ['click', 'longClickDown', 'longClickPress'] as const) {
    button.addEventListener(type, () => fired.push(type));
  }
  button.element.style.cssText = `position: fixed; left: 100px; ${style}`;
  document.body.append(button.element);
  return fired;
}

/**
 * The default target is the document, where an open strip listens for the release. Without `init`,
 * `button` is 0, the main one.
 */
function mouse(type: string, target: Element | Document = document, init?: MouseEventInit): void {
  target.dispatchEvent(new MouseEvent(type, { bubbles: true, ...init }));
}

test('the state shows as one class', () => {
  const toggle = new StatusBarButton('Record', 'record');
  const side = new StatusBarButton('Side', 'side', 3);
  toggle.toggled = true;
  expect(toggle.element.className).toBe('record status-bar-item toggled-on');
  for (const [state, className] of [
    ['left', 'side status-bar-item toggled-left'],
    ['right', 'side status-bar-item toggled-right'],
    [0, 'side status-bar-item'],
  ] as const) {
    side.state = state;
    expect(side.element.className).toBe(className);
  }
  expect(() => side.toggled).toThrow('use state');
});

test('a held button ticks until it is released, left, disabled or clicked', () => {
  const button = new StatusBarButton('Step', 'step');
  const fired = show(button);
  button.makeLongClickEnabled();
  const ends: [string, () => void][] = [
    ['released', () => mouse('mouseup', button.element)],
    ['left', () => mouse('mouseleave', button.element)],
    [
      'removed',
      () => {
        // The next tick is due at 800 ms, within these 200. It finds the button off the page and
        // stops the interval, so putting the button back revives nothing.
        button.element.remove();
        vi.advanceTimersByTime(200);
        document.body.append(button.element);
      },
    ],
    ['disabled', () => button.setEnabled(false)],
  ];
  for (const [name, end] of ends) {
    fired.length = 0;
    mouse('mousedown', button.element);
    vi.advanceTimersByTime(650);
    end();
    vi.advanceTimersByTime(1000);
    // With a tick every 200 ms, 650 ms hold three, at 200, 400 and 600: one `longClickDown` and
    // two `longClickPress`. The 1000 ms after the end must add none.
    expect(fired, name).toEqual(['longClickDown', 'longClickPress', 'longClickPress']);
  }

  button.setEnabled(true);
  fired.length = 0;
  // The secondary button starts no interval. The main one does, but the click stops it before its
  // first tick.
  mouse('mousedown', button.element, { button: 2 });
  vi.advanceTimersByTime(650);
  mouse('mousedown', button.element);
  button.element.click();
  vi.advanceTimersByTime(650);
  expect(fired).toEqual(['click']);
});

test('the strip of options lies over the button, and releasing chooses', () => {
  // In the main window nothing gives the document a height.
  document.documentElement.style.height = '0';
  const list = createChild(document.body, 'ol');
  list.tabIndex = 0;
  // Two entries make the strip two buttons high. Near the top it fits below, so the order is
  // reversed and the copy comes first; at the bottom edge it opens upwards and the copy stays
  // last, at index 1.
  for (const [edge, copyPosition] of [
    ['top: 10px', 0],
    ['bottom: 0', 1],
  ] as const) {
    const button = new StatusBarButton('Resume', 'resume');
    const other = new StatusBarButton('Resume slowly', 'slow');
    const fired = show(button, edge);
    const chosen = vi.fn();
    other.addEventListener('click', chosen);
    button.setLongClickOptionsEnabled(() => [other]);

    const open = () => {
      list.focus();
      button.element.focus();
      mouse('mousedown', button.element);
      vi.advanceTimersByTime(200);
      return [...document.querySelectorAll('.alternate-status-bar-buttons-bar > button')];
    };
    const copy = open()[copyPosition];
    const { top } = button.element.getBoundingClientRect();
    expect(Math.abs(copy.getBoundingClientRect().top - top)).toBeLessThanOrEqual(1);
    mouse('mouseup');
    // The copy starts out marked, so a release without a move chooses it and counts as a click on
    // the button itself.
    expect(fired).toEqual(['longClickDown', 'click']);
    expect(document.querySelector('.alternate-status-bar-buttons-bar')).toBeNull();
    expect(document.activeElement).toBe(list);

    const emphasized = open()[copyPosition];
    // `buttons: 1` means that the main button is still down; without it `emphasize` ignores the
    // event and the mark stays on the copy.
    mouse('mouseleave', emphasized, { buttons: 1 });
    mouse('mousemove', other.element, { buttons: 1 });
    mouse('mouseup');
    expect(chosen).toHaveBeenCalledOnce();

    mouse('mouseleave', open()[copyPosition], { buttons: 1 });
    mouse('mouseup');
    expect(chosen).toHaveBeenCalledOnce();
    expect(fired.filter(type => type === 'click')).toHaveLength(1);
    button.element.remove();
  }
});

test('a button that rests while its work is done keeps the keyboard, unless the user has gone on', async () => {
  vi.useRealTimers();
  const button = new StatusBarButton('Refresh', 'refresh');
  const other = document.createElement('input');
  document.body.append(button.element, other);
  const work = async (meanwhile: () => unknown = () => {}) => {
    button.element.focus();
    button.setEnabled(false);
    // The browser takes the focus from a disabled element in its own time, so wait for that before
    // `meanwhile` plays the user.
    await expect.poll(() => document.activeElement).toBe(document.body);
    await meanwhile();
    button.setEnabled(true);
    return document.activeElement;
  };
  expect(await work()).toBe(button.element);
  expect(await work(() => other.focus())).toBe(other);
  const typeIntoFieldThatGoes = async () => {
    other.focus();
    await userEvent.keyboard('half');
    other.remove();
  };
  // The focus is free here too, but the user has typed since, so the button must not take it.
  expect(await work(typeIntoFieldThatGoes)).toBe(document.body);
});

test('a button that goes under the keyboard hands it to the list; the same key presses no other button', () => {
  const list = createChild(document.body, 'ol');
  list.tabIndex = 0;
  const prompt = createChild(document.body, 'input');
  for (const [origin, goal] of [
    [list, list],
    [prompt, document.body],
  ]) {
    origin.focus();
    const [refresh, clear, remove] = ['Refresh', 'Clear', 'Delete'].map(
      title => new StatusBarButton(title, ''),
    );
    for (const button of [refresh, clear, remove]) {
      show(button);
      button.element.focus();
    }
    clear.visible = false;
    // Hiding a button without the focus moves nothing. Hiding the focused one must pass over the
    // buttons focused earlier, or a repeated key would press one of them.
    expect(document.activeElement).toBe(remove.element);
    remove.visible = false;
    expect(document.activeElement).toBe(goal);
  }
});
