/*
 * Checks how panes and the overlay of a sidebar show, hide and size themselves in a real browser
 * page. A root view of fixed size is made anew for each test, and panes go into a holder, a stack
 * or tabs, before their visibility is read back. Expansion runs through a callback that the holder
 * gives the pane, so the order of `expand` and `addPane` matters. The overlay test is one long
 * sequence in which each step starts from the width the last one left.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../../foundation/page/elements.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import { dragBy } from '../../input/testing.ts';
import { View } from '../view.ts';
import { SidebarOverlay } from './sidebar-overlay.ts';
import { SidebarPane, SidebarPaneStack, SidebarTabbedPane } from './sidebar-pane.ts';

let root: View;

beforeEach(() => {
  root = new View();
  root.markAsRoot();
  root.element.style.cssText = 'position: absolute; left: 0; top: 0; width: 600px; height: 300px';
  root.show(document.body);
});

afterEach(() => root.detach());

test('panes in a stack expand under their titles', async () => {
  const [first, second] = [new SidebarPane('First'), new SidebarPane('Second')];
  let shown = 0;
  first.addEventListener('wasShown', () => shown++);
  const stack = new SidebarPaneStack();
  stack.show(root.element);
  // With no holder yet there is no expand callback, so the pane only notes the wish; `addPane`
  // sets the callback, which then runs at once and shows the pane.
  first.expand();
  expect(first.isShowing()).toBe(false);
  stack.addPane(first);
  stack.addPane(second);
  expect([shown, first.isShowing(), second.isShowing()]).toEqual([1, true, false]);

  const titles = stack.element.querySelectorAll<HTMLElement>('.sidebar-pane-title');
  expect(titles[0].nextElementSibling).toBe(first.element);
  await userEvent.click(titles[0]);
  titles[1].focus();
  await userEvent.keyboard('{Enter}');
  expect([first.isShowing(), second.isShowing()]).toEqual([false, true]);
  // Dispatched by hand because `dispatchEvent` returns false exactly when a handler has called
  // `preventDefault` on a cancelable event.
  const space = new KeyboardEvent('keydown', { key: ' ', cancelable: true });
  // Left to the browser, the key would scroll the stack.
  expect([titles[1].dispatchEvent(space), second.isShowing()]).toEqual([false, false]);
});

test('panes in tabs are selected when expanded', () => {
  const panes = [new SidebarPane('First'), new SidebarPane('Second')];
  const tabs = new SidebarTabbedPane();
  tabs.show(root.element);
  for (const pane of panes) tabs.addPane(pane);
  expect(tabs.selectedTabId).toBe('First');
  panes[1].expand();
  expect([tabs.selectedTabId, panes[1].isShowing()]).toEqual(['Second', true]);
});

test('a pane with the title of another gets a tab of its own', () => {
  const panes = [new SidebarPane('Styles'), new SidebarPane('Styles')];
  const tabs = new SidebarTabbedPane();
  tabs.show(root.element);
  for (const pane of panes) tabs.addPane(pane);
  // Adding the panes leaves the first one selected, so the walk begins with the second: each
  // `expand` then has to change the tab. The ids are "Styles" and "Styles+".
  for (const pane of panes.toReversed()) {
    pane.expand();
    expect(panes.filter(other => other.isShowing())).toEqual([pane]);
  }
});

test('an overlay keeps within its bounds and remembers its width', () => {
  const covered = createChild(root.element, 'div');
  covered.style.cssText = 'position: relative; width: 600px; height: 200px';
  const view = new View();
  const overlay = new SidebarOverlay(view, 'overlay-test', 225);
  overlay.show(covered);
  expect([overlay.element.offsetWidth, view.isShowing()]).toEqual([225, true]);

  const resizer = overlay.element.querySelector('.sidebar-overlay-resizer')!;
  // Each drag starts where the last ended: 225 + 100 = 325, then 600 as the covered element is no
  // wider, then back to the initial 225 as the least, then 225 + 75 = 300.
  const cases = [
    [100, 325],
    [1000, 600],
    [-1000, 225],
    [75, 300],
  ] as const;
  for (const [distance, width] of cases) {
    dragBy(resizer, distance);
    expect(overlay.element.offsetWidth).toBe(width);
  }
  overlay.hide();
  // Hiding twice must be harmless.
  overlay.hide();
  expect([covered.childElementCount, covered.className, view.isShowing()]).toEqual([0, '', false]);

  // The default of 0 would come back if no width had been stored.
  expect(settings.createSetting('overlay-test', 0).get()).toBe(300);
  // Narrower than both the remembered 300 and the least width of 225; the covered element's width
  // wins.
  covered.style.width = '150px';
  overlay.show(covered);
  expect(overlay.element.offsetWidth).toBe(150);
  overlay.hide();
});
