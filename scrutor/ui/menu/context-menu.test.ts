/*
 * Drives menus drawn in the page as a user would, with synthetic key and mouse events, and reads
 * the outcome from the elements in the document. A menu is filled, shown for a "contextmenu" event
 * and turned into descriptors; a choice comes back as an entry id that leads to its handler. The
 * focus, the registered providers and the handlers of the menu shown last are shared by the tests,
 * so an open menu is closed after each one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { isHandled } from '../../foundation/page/events.ts';
import { installFocusTracking } from '../input/focus.ts';
import { ContextMenu, type ContextSubMenuItem } from './context-menu.ts';
import { contextMenuItemSelected } from './menu-choice.ts';

installFocusTracking();

afterEach(() => {
  vi.useRealTimers();
  // Escape takes the menu's listeners off the window; removing its elements alone would leave them
  // there to swallow the next test's keys.
  if (menus().length) press('Escape');
  document.body.replaceChildren();
});

function menuAt(clientX: number, clientY: number): ContextMenu {
  return new ContextMenu(new MouseEvent('contextmenu', { clientX, clientY, cancelable: true }));
}

const menus = () => [...document.querySelectorAll<HTMLElement>('.soft-context-menu')];
const item = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('.soft-context-menu-item')].find(({ textContent }) =>
    textContent.includes(label),
  )!;
const highlighted = () =>
  [...document.querySelectorAll('.soft-context-menu-item-mouse-over')].map(({ textContent }) =>
    textContent.replace(/[✓▶ ]/g, ''),
  );

function press(...keys: string[]): void {
  for (const key of keys) {
    // The target is read anew for each key, since the one before may have moved the focus into a
    // submenu.
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  }
}

function mouse(type: string, target: Element, init?: MouseEventInit): void {
  target.dispatchEvent(new MouseEvent(type, { bubbles: true, ...init }));
}

test('separators stand only between entries, and every provider has a group of its own', () => {
  // Providers stay registered for the tests that follow. This one adds nothing, so the separators
  // asked for around it must not show up twice.
  ContextMenu.registerProvider({ appendApplicableItems() {} });
  ContextMenu.registerProvider({
    appendApplicableItems: (_event, menu, target) => menu.appendItem(`Reveal ${target}`),
  });
  const event = new MouseEvent('contextmenu');
  const menu = new ContextMenu(event);
  // The leading request is dropped in an empty menu, the double one counts once, and the last
  // waits for a further entry, which the submenu never gets.
  const fill = (part: ContextSubMenuItem) => {
    part.appendSeparator();
    part.appendItem('A');
    part.appendSeparator();
    part.appendSeparator();
    part.appendItem('B');
    part.appendSeparator();
  };
  fill(menu);
  menu.appendApplicableItems(['request']);
  fill(menu.appendSubMenuItem('More'));
  menu.show();
  const [top] = menus();
  expect([...top.children].map(entry => entry.textContent.replace('✓ ', ''))).toEqual([
    'A',
    '',
    'B',
    '',
    'Reveal request',
    '',
    'More▶',
  ]);
  expect(isHandled(event)).toBe(true);
  // Up enters at the last entry, and Right opens its submenu without the delay. The three children
  // there are A, a separator and B.
  press('ArrowUp', 'ArrowRight');
  expect(menus()[1].children).toHaveLength(3);
});

test('a menu without entries is not shown and leaves its event alone', () => {
  const event = new MouseEvent('contextmenu', { cancelable: true });
  new ContextMenu(event).show();
  expect(menus()).toEqual([]);
  expect([isHandled(event), event.defaultPrevented]).toEqual([false, false]);
});

test('the keys skip what cannot be chosen; the handler finds the menu gone and the focus back', () => {
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  const chosen: unknown[] = [];
  // Taken down at the moment of the call, so it shows that the menu closes and returns the focus
  // before the handler runs.
  const report = () => chosen.push([menus().length, document.activeElement]);
  const menu = menuAt(0, 0);
  menu.appendItem('Off', report, true);
  menu.appendItem('First', report);
  menu.appendSeparator();
  menu.appendSubMenuItem('Empty', true);
  const more = menu.appendSubMenuItem('More');
  more.appendItem('Inner', report);
  more.appendItem('Last', report);
  const globalKeys = vi.fn();
  // The menu listens on the window, which comes before the document in the capture phase, so this
  // hears no key while a menu is open.
  document.addEventListener('keydown', globalKeys, true);
  menu.show();

  // F5 is swallowed. The first step passes over Off to First, the second over the separator and
  // Empty to More, and the third finds no further entry and stays.
  press('F5', 'ArrowDown', 'ArrowDown', 'ArrowDown');
  expect(highlighted()).toEqual(['More']);
  press('ArrowRight');
  expect(highlighted()).toEqual(['More', 'Inner']);
  // Left keeps the submenu open but clears its highlight, so Right enters it at Inner again.
  press('ArrowLeft', 'ArrowRight', 'ArrowDown', 'ArrowDown');
  expect(highlighted()).toEqual(['More', 'Last']);
  press('Enter');
  expect(chosen).toEqual([[0, field]]);

  // Submenus and separators take no id, so in the order of appending Off has 0, First 1, Inner 2
  // and Last 3. The handlers outlive the closed menu.
  contextMenuItemSelected(1);
  expect(chosen).toHaveLength(2);
  menu.show();
  mouse('mouseup', item('Off'));
  expect(menus()).toHaveLength(1);
  // Whatever took the focus meanwhile, the keys are the menu's.
  field.focus();
  press('ArrowUp', 'ArrowRight', 'Escape');
  expect(menus()).toEqual([]);
  expect(document.activeElement).toBe(field);
  expect(chosen).toHaveLength(2);
  expect(globalKeys).not.toHaveBeenCalled();
  press('Escape');
  expect(globalKeys).toHaveBeenCalledOnce();
  document.removeEventListener('keydown', globalKeys, true);
});

test('menus stay inside the window, beside the pointer where there is room', () => {
  const { innerWidth, innerHeight } = window;
  for (const [x, y, rows] of [
    [10, 10, 3],
    [innerWidth - 2, innerHeight - 2, 3],
    [innerWidth - 2, 100, 200],
  ] as const) {
    const menu = menuAt(x, y);
    const more = menu.appendSubMenuItem('More');
    for (let row = 0; row < rows; row++) {
      menu.appendItem(`Row ${row}`);
      more.appendItem(`Inner row ${row}`);
    }
    menu.show();
    press('ArrowDown', 'ArrowRight');
    const boxes = menus().map(element => element.getBoundingClientRect());
    expect(boxes).toHaveLength(2);
    for (const box of boxes) {
      expect(box.left).toBeGreaterThanOrEqual(0);
      expect(box.top).toBeGreaterThanOrEqual(0);
      expect(box.right).toBeLessThanOrEqual(innerWidth);
      expect(box.bottom).toBeLessThanOrEqual(innerHeight);
    }
    expect(x < innerWidth / 2 ? boxes[0].left : boxes[0].right).toBeCloseTo(x);
    // The submenu leaves the entry that opened it under the pointer.
    expect(Math.min(boxes[0].right, boxes[1].right) - Math.max(boxes[0].left, boxes[1].left)).toBeCloseTo(3);
    press('Escape');
  }
});

test('open menus stay whole when the window narrows', async () => {
  const { innerWidth, innerHeight } = window;
  const menu = menuAt(innerWidth - 2, 100);
  menu.appendSubMenuItem('More').appendItem('Inner');
  menu.show();
  press('ArrowDown', 'ArrowRight');
  await page.viewport(innerWidth / 2, innerHeight);
  // The resize event may come some time after the viewport has changed, so the position is polled.
  // The top-level menu, opened 2 pixels from the old right edge, now has to end at the new one.
  for (const element of menus()) {
    await expect.poll(() => element.getBoundingClientRect().right).toBeLessThanOrEqual(innerWidth / 2);
  }
  expect(highlighted()).toEqual(['More', 'Inner']);
  await page.viewport(innerWidth, innerHeight);
});

test('a resting pointer opens a submenu; moving into it keeps its entry highlighted', () => {
  vi.useFakeTimers();
  const menu = menuAt(50, 50);
  menu.appendItem('Plain');
  menu.appendSubMenuItem('More').appendItem('Inner');
  menu.show();
  mouse('mousemove', item('More'));
  vi.advanceTimersByTime(140);
  mouse('mousemove', item('Plain'));
  vi.advanceTimersByTime(200);
  expect(menus()).toHaveLength(1);

  mouse('mousemove', item('More'));
  vi.advanceTimersByTime(150);
  expect(menus()).toHaveLength(2);
  // The pointer goes to an element that is neither in the top-level menu nor the pane, so More
  // keeps its highlight and the submenu stays open.
  mouse('mouseout', item('More'), { relatedTarget: item('Inner') });
  mouse('mousemove', item('Inner'));
  expect(highlighted()).toEqual(['More', 'Inner']);
  mouse('mousemove', item('Plain'));
  expect(menus()).toHaveLength(1);
});

test('a pointer that only rests where the menu opens or scrolls leaves the choice to the keys', () => {
  const menu = menuAt(50, 50);
  for (const label of ['Edit', 'Delete', 'Refresh']) menu.appendItem(label);
  menu.show();
  // Entries do not listen for "mouseover", so Down still steps in at the first entry and not at
  // Delete.
  mouse('mouseover', item('Edit'));
  press('ArrowDown');
  expect(highlighted()).toEqual(['Edit']);
  press('ArrowDown', 'ArrowDown');
  mouse('mouseout', item('Edit'));
  mouse('mouseover', item('Delete'));
  expect(highlighted()).toEqual(['Refresh']);
});

test.each([
  ['beside the menu', '.soft-context-menu-glass-pane', 0],
  ['on an entry', '.soft-context-menu-item', 1],
])('the release of the opening click does nothing %s, any other closes the menu', (_name, place, choices) => {
  // A release ends the opening click if it comes within 300 milliseconds and has hardly moved: 4
  // pixels still pass, while 5 pixels or 400 milliseconds do not.
  for (const [clientX, delay, isOpening] of [
    [54, 200, true],
    [50, 400, false],
    [55, 200, false],
  ] as const) {
    const opening = new MouseEvent('contextmenu', { clientX: 50, clientY: 50 });
    const release = new MouseEvent('mouseup', { clientX, clientY: 50, button: 2, bubbles: true });
    // An event's time is read-only and set when it is created, so an own property on top of it
    // replaces real waiting.
    Object.defineProperty(release, 'timeStamp', { value: opening.timeStamp + delay });
    const menu = new ContextMenu(opening);
    const chosen = vi.fn();
    menu.appendItem('Plain', chosen);
    menu.show();
    document.querySelector(place)!.dispatchEvent(release);
    const expected = isOpening ? [1, 0] : [0, choices];
    expect([menus().length, chosen.mock.calls.length], `${clientX} ${delay}`).toEqual(expected);
    if (isOpening) press('Escape');
  }
});
