/*
 * Opens the settings screen through its controller in a browser, and checks which tab it shows,
 * how the keys move through it and where the focus ends up. The screen's code is loaded once,
 * ahead of the tests. The page, the shared Velsor objects and the controller are made anew for
 * each test, because the screen and its tabs read those objects while they are built. The
 * remembered tab outlasts a test, so it is reset as well.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { installFocusTracking } from '../../ui/input/focus.ts';
import { HandlerRegistry } from '../../ui/link/handler-registry.ts';
import { View } from '../../ui/view/view.ts';
import { IsolatedFileSystemManager } from '../../workspace/folders/isolated-file-system-manager.ts';
import type { ScrutorView } from '../scrutor-view.ts';
import { ShortcutsScreen } from '../shortcuts-screen.ts';
import { SettingsController, settingsScreenPiece } from './settings-controller.ts';
import { generalTab, workspaceTab } from './tab-pieces.ts';

installFocusTracking();

/**
 * Uses the same key as the screen's own setting, so the tests can read and change what the screen
 * remembers.
 */
const lastTab = settings.createSetting('lastSelectedSettingsTab', '');
let controller: SettingsController;
let panelField: HTMLInputElement;

// With the pieces already here, the tests can check the title right after showSettingsScreen,
// without waiting for an import.
beforeAll(() =>
  Promise.all(
    [settingsScreenPiece, generalTab, workspaceTab].map(
      piece => new Promise<unknown>(arrived => piece.use(arrived)),
    ),
  ),
);

beforeEach(() => {
  document.body.replaceChildren();
  const mainWindow = new View();
  mainWindow.markAsRoot();
  mainWindow.show(document.body);
  // The cast covers a plain view with a single extra method, which is all these tests provide of a
  // ScrutorView.
  Velsor.scrutorView = Object.assign(mainWindow, {
    mirvashElement: () => mainWindow.element,
  }) as unknown as ScrutorView;
  Velsor.shortcutsScreen = new ShortcutsScreen();
  Velsor.isolatedFileSystemManager = new IsolatedFileSystemManager();
  Velsor.openAnchorLocationRegistry = new HandlerRegistry(settings.createSetting('test-handler', ''));
  lastTab.set('general');
  controller = new SettingsController();
  panelField = document.createElement('input');
  mainWindow.element.append(controller.statusBarItem, panelField);
  // This is where the focus is expected to return when the screen closes.
  panelField.focus();
});

const shownTitle = () => document.querySelector('#settings-screen h3')?.textContent;
const click = (selector: string) => userEvent.click(document.querySelector(selector)!);

test('opens on the tab that was asked for or shown last', async () => {
  // No tab has this id, so the first one, General, stays selected.
  lastTab.set('gone');
  await userEvent.click(controller.statusBarItem);
  expect(shownTitle()).toBe('General');
  await click('#tab-shortcuts');
  expect([shownTitle(), lastTab.get()]).toEqual(['Shortcuts', 'shortcuts']);
  controller.showSettingsScreen('general');
  // An unknown id must leave the tab chosen just before in place.
  controller.showSettingsScreen('nonsense');
  expect(shownTitle()).toBe('General');
  await click('#tab-shortcuts');
  await userEvent.keyboard('{Escape}');
  // A new controller makes a new screen, which can know the last tab only from the setting.
  controller = new SettingsController();
  controller.showSettingsScreen();
  expect(shownTitle()).toBe('Shortcuts');
  await userEvent.keyboard('{Escape}');
});

test('by keyboard: Space ticks, Enter and Esc close, and the focus goes back where it was', async () => {
  settings.preserveConsoleLog.set(false);
  for (const key of ['{Enter}', '{Escape}']) {
    controller.showSettingsScreen('general');
    // What lies under the screen does not get the focus.
    panelField.focus();
    // The controls come in document order, so Tab must reach each input and select in turn and
    // stop at nothing in between, such as the picture of the drawer button.
    for (const control of document.querySelectorAll('#settings-screen :is(input, select)')) {
      await userEvent.keyboard('{Tab}');
      expect(document.activeElement).toBe(control);
    }
    // Goes back from the last box, the panel shortcut, to the one before it, "Preserve log upon
    // navigation", and presses Space. The first round ticks it and the second unticks it, and
    // Space must not close the screen.
    await userEvent.keyboard('{Shift>}{Tab}{/Shift} ');
    expect(settings.preserveConsoleLog.get()).toBe(key === '{Enter}');
    await userEvent.keyboard(key);
    expect([shownTitle(), document.activeElement]).toEqual([undefined, panelField]);
  }
});

test('the arrow keys go through the tabs, and Tab leads from there into their pages and back', async () => {
  controller.showSettingsScreen('general');
  // With three tabs this ends on Shortcuts whether the arrows stop at the ends or wrap around.
  await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}{ArrowDown}');
  expect(shownTitle()).toBe('Shortcuts');
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement?.textContent).toBe('Full list of keyboard shortcuts and gestures');
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{ArrowUp}');
  expect(shownTitle()).toBe('Workspace');
  await userEvent.keyboard('{Enter}');
  expect([shownTitle(), document.activeElement]).toEqual([undefined, panelField]);
});

test('closes by key after its focused control has gone with another tab', async () => {
  controller.showSettingsScreen('general');
  await userEvent.keyboard('{Tab}');
  // This removes the page whose control has the focus. Unless the screen takes the focus back,
  // Escape would not reach it.
  controller.showSettingsScreen('shortcuts');
  await userEvent.keyboard('{Escape}');
  expect([shownTitle(), document.activeElement]).toEqual([undefined, panelField]);
});
