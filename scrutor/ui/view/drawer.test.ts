import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createChild } from '../../foundation/page/elements.ts';
import { settings } from '../../foundation/settings/settings.ts';
import type { ScrutorView } from '../../shell/scrutor-view.ts';
import { dragBy } from '../input/testing.ts';
import { Drawer } from './drawer.ts';
import { View } from './view.ts';

class ToolView extends View {
  readonly afterShow = vi.fn();
}

/** A main window 500 px high without panels. */
class MainWindow extends View {
  /**
   * Takes the height that the drawer leaves, and holds fields that lie outside the drawer.
   */
  readonly area = createChild(this.element, 'div');
  readonly drawer: Drawer;

  constructor() {
    super();
    this.markAsRoot();
    this.element.className = 'vbox';
    this.element.style.cssText = 'position: fixed; bottom: 0; left: 0; width: 600px; height: 500px';
    this.area.style.flex = '1';
    // The cast holds as long as Drawer calls nothing but the three methods below on its view.
    this.drawer = new Drawer(this as unknown as ScrutorView);
    this.element.append(this.drawer.element);
  }
  mirvashElement() {
    return this.element;
  }
  currentPanel(): unknown {
    return undefined;
  }
  /**
   * Never calls back, so the console tab keeps the empty view it was registered with.
   */
  withPanel() {}
}

let mainWindow: MainWindow;
let drawer: Drawer;
const height = () => drawer.element.offsetHeight;

beforeEach(() => {
  vi.useFakeTimers();
  openWindow();
});

function openWindow(): void {
  mainWindow = new MainWindow();
  drawer = mainWindow.drawer;
  mainWindow.show(document.body);
}

afterEach(() => {
  // Ends a running animation while the timers are still fake, and stores an open drawer as closed.
  drawer.hide(true);
  mainWindow.detach();
  vi.useRealTimers();
});

test('opens on a registered view, and comes back as it was left', () => {
  const view = new ToolView();
  const createView = vi.fn(arrived => arrived(view));
  drawer.registerView('tool', 'Tool', createView);
  expect(createView).not.toHaveBeenCalled();

  drawer.showView('tool');
  // The view is attached before the first frame; 23 is the bare tab strip from which the animation
  // starts.
  expect([drawer.visible(), view.isShowing(), height()]).toEqual([true, true, 23]);
  vi.runAllTimers();
  expect(view.afterShow).toHaveBeenCalledOnce();
  expect(height()).toBe(200);

  // Dragging up by 60 turns the initial 200 into 260; a drag that starts on a tab is refused.
  dragBy(drawer.element.querySelector('.tabbed-pane-header')!, 0, -60);
  expect(height()).toBe(260);
  dragBy(drawer.element.querySelector('.tabbed-pane-header-tab')!, 0, -60);
  expect(height()).toBe(260);

  drawer.hide();
  expect([drawer.visible(), drawer.isHiding()]).toEqual([false, true]);
  // Opening again ends the closing first.
  drawer.show(true);
  expect([height(), view.isShowing(), drawer.selectedViewId()]).toEqual([260, true, 'tool']);
  drawer.hide(true);
  expect([height(), view.isShowing(), drawer.isHiding()]).toEqual([0, false, false]);
});

test('shows other tabs while the console has a panel of its own, and closes where the console would be', () => {
  const isShowing = vi.fn().mockReturnValue(true);
  const panel = { name: 'console', isShowing, focus: vi.fn(), doResize() {}, statusBarResized() {} };
  mainWindow.currentPanel = () => panel;
  drawer.toggle();
  // With no other tab to stand in for the console, the panel gets the focus and the drawer stays
  // closed.
  expect([drawer.visible(), panel.focus.mock.calls.length]).toEqual([false, 1]);

  drawer.registerView('tool', 'Tool', arrived => arrived(new View()));
  drawer.toggle();
  expect([drawer.visible(), drawer.selectedViewId()]).toEqual([true, 'tool']);
  drawer.showCloseableView('passing', 'Passing', new View());
  // The selection must fall back to `tool`: landing on `console` would hide the drawer while the
  // panel shows it.
  drawer.closeView('passing');
  expect([drawer.visible(), drawer.selectedViewId()]).toEqual([true, 'tool']);
  vi.runAllTimers();
  drawer.element
    .querySelector<HTMLElement>('#tab-console')!
    .dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  expect(drawer.visible()).toBe(false);
  vi.runAllTimers();

  // The state another window may leave behind. Loading respects the panel, whereas `show(true)`
  // skips that check.
  settings.createSetting('showDrawerOnLoad', false).set(true);
  settings.createSetting('lastSelectedViewInDrawer', '').set('console');
  drawer.showOnLoadIfNecessary();
  expect(drawer.visible()).toBe(false);
  drawer.show(true);
  expect(drawer.visible()).toBe(true);
});

const reload = () => {
  // Detached without hiding, so the settings still say that the drawer is open.
  mainWindow.detach();
  openWindow();
  drawer.registerView('tool', 'Tool', arrived => arrived(new View()));
  drawer.showOnLoadIfNecessary();
};

test.for<[string, () => void, string]>([
  ['as long as nobody has chosen it', () => {}, 'console'],
  ['also after a reload', reload, 'console'],
  ['but not when the user has typed there', () => drawer.element.dispatchEvent(new Event('input')), 'tool'],
])('what stands in for the console makes room for it elsewhere, %s', ([, step, expected]) => {
  mainWindow.currentPanel = () => ({ name: 'console', isShowing: () => true, doResize() {} });
  drawer.registerView('tool', 'Tool', arrived => arrived(new View()));
  drawer.toggle();
  step();
  expect([drawer.visible(), drawer.selectedViewId()]).toEqual([true, 'tool']);
  // Must come before `hide`, which would call `statusBarResized` on the panel, and this one has
  // none.
  mainWindow.currentPanel = () => undefined;
  drawer.hide(true);
  drawer.toggle();
  expect(drawer.selectedViewId()).toBe(expected);
});

test('takes the focus from a text when it has opened, but not from one that the user has turned to since', () => {
  const view = new ToolView();
  drawer.registerView('tool', 'Tool', arrived => arrived(view));
  const [before, since] = [0, 1].map(() => createChild(mainWindow.area, 'input'));
  // The calls add up over both rounds, so the round that expects none has to come first.
  for (const [field, calls] of [
    [since, 0],
    [before, 1],
  ] as const) {
    before.focus();
    drawer.showView('tool');
    field.focus();
    vi.runAllTimers();
    expect(view.afterShow).toHaveBeenCalledTimes(calls);
    drawer.hide(true);
  }
});

test('leaves room above and follows the window', () => {
  drawer.show(true);
  dragBy(drawer.element.querySelector('.tabbed-pane-header')!, 0, -450);
  // 650 is asked for, but 80 stay free above: 500 - 80 = 420, and later 300 - 80 = 220.
  expect(height()).toBe(420);
  mainWindow.element.style.height = '300px';
  drawer.resize();
  expect(height()).toBe(220);
});

test('remembers across reloads whether it was open and on which lasting tab', () => {
  drawer.registerView('tool', 'Tool', arrived => arrived(new View()));
  drawer.showView('tool', true);
  const passing = new View();
  drawer.showCloseableView('passing', 'Passing', passing);
  expect([drawer.selectedViewId(), passing.isShowing()]).toEqual(['passing', true]);
  // A closeable tab is not stored, as it would be gone after a reload.
  expect(settings.createSetting('lastSelectedViewInDrawer', '').get()).toBe('tool');

  const next = new MainWindow();
  next.show(document.body);
  next.drawer.registerView('tool', 'Tool', arrived => arrived(new View()));
  next.drawer.showOnLoadIfNecessary();
  expect([next.drawer.visible(), next.drawer.selectedViewId()]).toEqual([true, 'tool']);
  next.drawer.hide(true);
  next.drawer.showOnLoadIfNecessary();
  expect(next.drawer.visible()).toBe(false);
  // `afterEach` knows only the first window.
  next.detach();
});
