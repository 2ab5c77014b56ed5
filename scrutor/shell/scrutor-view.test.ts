/*
 * Exercises the main window in a real document: one window with four panels, a to d, is built
 * while the module loads, and the tests drive it by calls and by synthetic keys, then read the
 * current panel, the focus and the layout. They share that window and run in order, so the
 * selected tab, the history and the dock side carry over from one to the next. The first test must
 * stay first, since it calls `showInitialPanel`, before which a selected tab stays blank.
 */
import { expect, test, vi } from 'vitest';
import { Piece } from '../foundation/piece.ts';
import { queryParamsObject } from '../foundation/settings/query-parameters.ts';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { View } from '../ui/view/view.ts';
import { DockController } from './dock-controller.ts';
import { Panel } from './panel.ts';
import { PanelDescriptor } from './panel-descriptor.ts';
import { ScrutorView } from './scrutor-view.ts';

/**
 * The window creates a setting of the same name; the tests write and read its stored choice
 * through this one.
 */
const lastActivePanel = settings.createSetting('lastActivePanel', '');
// Needed before the window is constructed, since its constructor listens to the dock controller
// and asks it for the layout.
Velsor.dockController = new DockController();
const endHighlight = vi.fn();
// The window calls this whenever a tab is selected; the last test counts the calls.
Object.assign(Velsor, { domAgent: { endHighlight } });
const mainWindow = new ScrutorView();
Velsor.scrutorView = mainWindow;
mainWindow.show(document.body);

const built: string[] = [];
// Set before the panels are added, because `addPanel` selects the tab whose lasting name is stored
// here.
lastActivePanel.set('b');
for (const name of ['a', 'b', 'c', 'd']) {
  const create = () => {
    // Records which panels are really made, and in which order.
    built.push(name);
    return new Panel(name);
  };
  mainWindow.addPanel(new PanelDescriptor(name, name.toUpperCase(), Piece.of(create)));
}
const current = () => mainWindow.currentPanel()?.name;

/** Returns whether the key was taken. */
function press(code: string, modifiers: KeyboardEventInit = {}): boolean {
  // "Digit3" gives the key "3", while "BracketLeft" stays as it is. A `key` among the modifiers
  // wins over this one.
  const key = code.replace(/^(Digit|Numpad)/, '');
  // Without `cancelable`, `defaultPrevented` would stay false even for a key that was taken.
  const event = new KeyboardEvent('keydown', { key, code, ctrlKey: true, cancelable: true, ...modifiers });
  document.dispatchEvent(event);
  return event.defaultPrevented;
}

test('begins with the panel shown last, and builds each when it is first needed', () => {
  // Selects the tab only: nothing listens for the selection yet, so c is neither made nor current.
  mainWindow.showPanel('c');
  expect(current()).toBeUndefined();
  mainWindow.showPanel('b');
  mainWindow.showInitialPanel();
  expect([current(), built]).toEqual(['b', ['b']]);
  expect(document.activeElement).toBe(mainWindow.currentPanel()!.element);
  const callback = vi.fn();
  mainWindow.withPanel('nosuch', callback);
  // Makes c without selecting its tab, so b stays current and stored.
  mainWindow.withPanel('c', callback);
  expect(callback).toHaveBeenCalledExactlyOnceWith(Velsor.panels.get('c'));
  expect([current(), lastActivePanel.get()]).toEqual(['b', 'b']);
  // An unknown name selects the first tab, a, but has no panel to call back with, so the count
  // stays 1.
  mainWindow.showPanel('nosuch', callback);
  expect([current(), callback.mock.calls.length]).toEqual(['a', 1]);
});

test('keys lead to neighbours, through the history and to numbered tabs', () => {
  const altKey = true;
  const shiftKey = true;
  settings.shortcutPanelSwitch.set(true);
  mainWindow.showPanel('a');
  // Code, modifiers, the panel current afterwards, and whether the key was taken. Each step starts
  // where the one before ended. From a, index 0, a step left gives -1 % 4 = -1, and `at(-1)` is d;
  // from d, (3 + 1) % 4 = 0 is a again.
  const steps: [string, KeyboardEventInit, string, boolean][] = [
    ['BracketLeft', {}, 'd', true],
    ['BracketRight', {}, 'a', true],
    ['BracketRight', { shiftKey }, 'a', false],
    ['BracketRight', { metaKey: true }, 'a', false],
    ['BracketRight', { key: '+' }, 'a', false],
    ['Numpad2', { key: 'ArrowDown' }, 'a', false],
    ['Digit3', {}, 'c', true],
    ['Digit4', { shiftKey }, 'c', false],
    ['Digit4', { altKey }, 'c', false],
    // There is no fifth, and the browser is not to show its own fifth tab instead.
    ['Digit5', {}, 'c', true],
    ['BracketRight', { altKey }, 'c', false],
    // The key AltGr is held: a character is typed.
    ['AltRight', { key: 'AltGraph', altKey }, 'c', false],
    ['BracketLeft', { altKey, modifierAltGraph: true }, 'c', false],
    ['BracketLeft', { altKey }, 'a', true],
    ['BracketLeft', { altKey, shiftKey }, 'd', true],
    ['BracketRight', { altKey }, 'a', true],
    // Cuts off what lay ahead.
    ['Numpad2', {}, 'b', true],
    ['BracketRight', { altKey }, 'b', false],
    ['BracketLeft', { altKey }, 'a', true],
  ];
  // The key must be pressed before `current()` is read, which the order within the array ensures.
  // Code and modifiers stand on both sides so that a failure names its step.
  for (const [code, modifiers, panel, isTaken] of steps)
    expect([code, modifiers, press(code, modifiers), current()]).toEqual([code, modifiers, isTaken, panel]);
  settings.shortcutPanelSwitch.set(false);
  expect(press('Digit1')).toBe(false);

  // Firefox reports AltGr for Ctrl+Alt too.
  document.dispatchEvent(new KeyboardEvent('keyup', { key: 'AltGraph' }));
  // The last step in the table went back from b to a, so b still lies ahead in the history.
  expect(press('BracketRight', { altKey, modifierAltGraph: true })).toBe(true);
  expect(current()).toBe('b');
});

test('a panel that comes late is shown to whoever waits for it, and leaves alone who has moved on', async () => {
  for (const [name, movesOn] of [
    ['awaited', false],
    ['left', true],
  ] as const) {
    // Lets the test decide when the panel's code arrives.
    const code = Promise.withResolvers<() => Panel>();
    mainWindow.addPanel(new PanelDescriptor(name, name, new Piece(() => code.promise)));
    const reveal = vi.fn((panel: Panel) => mainWindow.setCurrentPanel(panel));
    mainWindow.showPanel(name, reveal);
    // The tab is selected and stored at once, though its panel is still on its way.
    expect([current(), lastActivePanel.get()]).toEqual([undefined, name]);
    // As a click on the tab does.
    document.getElementById(`tab-${name}`)!.focus();
    if (movesOn) mainWindow.showPanel('a');
    code.resolve(() => new Panel(name));
    await expect.poll(() => reveal).toHaveBeenCalledOnce();
    // `withPanel` noted the selected tab when it was asked. If that is now a, the
    // `setCurrentPanel` in the callback selects nothing.
    expect(current()).toBe(movesOn ? 'a' : name);
    expect(document.activeElement).toBe(mainWindow.currentPanel()!.element);
  }
});

test('a panel may bring itself to the front while it is being made', () => {
  const create = vi.fn(() => {
    const panel = new Panel('eager');
    // Selects the tab, which asks for the same panel while this call is still making it; that must
    // not start a second one.
    mainWindow.setCurrentPanel(panel);
    return panel;
  });
  mainWindow.addPanel(new PanelDescriptor('eager', 'Eager', Piece.of(create)));
  mainWindow.withPanel('eager', () => {});
  expect([current(), create.mock.calls.length]).toEqual(['eager', 1]);
});

test('a title that is longer than the tool bar leaves the other tabs in it', () => {
  mainWindow.addPanel(
    new PanelDescriptor(
      'long',
      'long '.repeat(500),
      Piece.of(() => new Panel('long')),
    ),
  );
  mainWindow.showPanel('long');
  for (const name of ['a', 'long']) expect(document.getElementById(`tab-${name}`)).not.toBeNull();
  mainWindow.removePanel('long');
});

test.each([
  [0, 0, undefined],
  [1, 0, '1 error'],
  [3, 1, '3 errors, 1 warning'],
  [0, 2, '2 warnings'],
])('%i errors and %i warnings are counted as %s', (errors, warnings, title) => {
  // The counter is rebuilt for each new pair, so going from 3 and 1 to 0 and 2 must leave no error
  // count behind.
  mainWindow.setErrorAndWarningCounts(errors, warnings);
  const counter = document.getElementById('error-warning-count')!;
  expect(counter.checkVisibility()).toBe(title !== undefined);
  if (!title) return;
  // The text holds bare numbers side by side: "3 errors, 1 warning" becomes "31".
  expect([counter.title, counter.textContent]).toEqual([title, title.replace(/\D/g, '')]);
});

test('an inspected page that is drawn into the window leaves tool bar and panels free', () => {
  queryParamsObject.overlayContents = 'true';
  Velsor.zoomFactor = () => 1;
  const setInsets = vi.spyOn(ScrutorFrontendHost, 'setContentsInsets');
  const toolbar = () => mainWindow.element.querySelector('.toolbar')!.getBoundingClientRect();

  Velsor.dockController.setDockSide('bottom');
  // ceil(300 * 1) = 300 px are kept free below the page, and the tool bar starts at that border.
  expect([setInsets.mock.lastCall, toolbar().top]).toEqual([[0, 0, 300, 0], innerHeight - 300]);
  Velsor.dockController.setDockSide('right');
  // At the right, 3 px for the resizer are added to the inset, 300 + 3 = 303, but the panels still
  // begin 300 px from the edge.
  expect([setInsets.mock.lastCall, toolbar().left]).toEqual([[0, 0, 0, 303], innerWidth - 300]);
  Velsor.dockController.setDockSide('undocked');
  expect([toolbar().top, toolbar().width]).toEqual([0, innerWidth]);
});

test('the screencast takes a third of the window on any dock side, and is detached when it is hidden', () => {
  // Otherwise the overlaid page of the test before would still ask for a split when docked.
  delete queryParamsObject.overlayContents;
  const screencast = new View();
  const panelsLeft = () => mainWindow.mirvashElement().getBoundingClientRect().left;
  mainWindow.showScreencastView(screencast);
  for (const side of ['bottom', 'right', 'undocked'] as const) {
    Velsor.dockController.setDockSide(side);
    // The panels get two thirds, rounded: of 1000 px they take 667 and leave 333. Below 480 px a
    // third would fall short of the screencast's least width of 160.
    expect([screencast.isShowing(), panelsLeft()]).toEqual([true, Math.round(innerWidth / 3)]);
  }
  mainWindow.hideScreencastView();
  expect([screencast.isShowing(), panelsLeft()]).toEqual([false, 0]);
});

test('what the user was pointing at in a panel is lit no longer than the panel is shown', () => {
  mainWindow.showPanel('a');
  // Earlier selections, including the one just above, have called the shared mock too.
  endHighlight.mockClear();
  mainWindow.showPanel('b');
  expect(endHighlight).toHaveBeenCalledOnce();
});
