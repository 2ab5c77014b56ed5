import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { startModels } from '../../network/testing.ts';
import type { Panel, ShortcutHandler } from '../../shell/panel.ts';
import type { ScrutorView } from '../../shell/scrutor-view.ts';
import { EditingConfig, startEditing } from '../input/editing.ts';
import { installFocusTracking } from '../input/focus.ts';
import { GlassPane } from '../input/glass-pane.ts';
import { ContextMenu } from '../menu/context-menu.ts';
import { View } from '../view/view.ts';
import { Dialog, DialogDelegate } from './dialog.ts';
import { GoToLineDialog } from './go-to-line-dialog.ts';
import { HelpScreen, HelpScreenUntilReload } from './help-screen.ts';
import { RemoteDebuggingTerminatedScreen } from './termination-screen.ts';

installFocusTracking();

class MainWindow extends View {
  constructor() {
    super();
    this.markAsRoot();
    this.element.tabIndex = 0;
    this.element.style.cssText = 'position: absolute; inset: 0';
  }
  mirvashElement() {
    return this.element;
  }
}

let mainWindow: MainWindow;

beforeEach(() => {
  mainWindow = new MainWindow();
  mainWindow.show(document.body);
  mainWindow.focus();
  Velsor.scrutorView = mainWindow as unknown as ScrutorView;
});

afterEach(() => {
  mainWindow.detachChildViews();
  mainWindow.detach();
});

test('go to line: asks, reveals the line, gives the focus back', async () => {
  const lines: number[] = [];
  const view = new View();
  let canHighlight = false;
  view.canHighlightPosition = () => canHighlight;
  view.highlightPosition = line => lines.push(line);
  view.show(mainWindow.element);
  let pressKey: ShortcutHandler;
  const panel = { registerShortcuts: (_keys, handler) => (pressKey = handler) } as Partial<Panel>;
  GoToLineDialog.install(panel as Panel, () => view);
  const event = new KeyboardEvent('keydown');

  expect(pressKey!(event)).toBe(false);
  canHighlight = true;
  for (const text of ['12abc', '0', 'x']) {
    expect(pressKey!(event)).toBe(true);
    const open = Dialog.currentInstance();
    expect(pressKey!(event)).toBe(true);
    expect(Dialog.currentInstance()).toBe(open);
    await userEvent.keyboard(`{Tab}${text}{Enter}`);
    expect(Dialog.currentInstance()).toBeUndefined();
  }
  expect(lines).toEqual([11]);
  expect(document.activeElement).toBe(mainWindow.element);

  pressKey!(event);
  await userEvent.click(document.querySelector('.glass-pane')!, { position: { x: 5, y: 5 } });
  expect([Dialog.currentInstance(), document.querySelector('.glass-pane')]).toEqual([undefined, null]);
});

test('a pane over the page leaves the focus with whoever had it', () => {
  const inWindow = createChild(mainWindow.element, 'input');
  const inDrawer = createChild(document.body, 'input');
  for (const [before, isTaken, after] of [
    [inWindow, true, inWindow],
    [inDrawer, false, inDrawer],
    [inDrawer, true, mainWindow.element],
  ] as const) {
    before.focus();
    const pane = new GlassPane();
    if (isTaken) createChild(pane.element, 'input').focus();
    pane.dispose();
    expect(document.activeElement).toBe(after);
  }
  inDrawer.remove();
});

test('a dialog that is given up returns the keys to the text they came from, not to the panel', async () => {
  const prompt = createChild(document.body, 'input');
  for (const [key, goal] of [
    ['Escape', prompt],
    ['Enter', mainWindow.element],
  ] as const) {
    prompt.focus();
    const delegate = new DialogDelegate();
    delegate.element = document.createElement('div');
    Dialog.show(mainWindow.element, delegate);
    await userEvent.keyboard(`{${key}}`);
    expect(Dialog.currentInstance()).toBeUndefined();
    expect(document.activeElement).toBe(goal);
  }
  prompt.remove();
});

test('help screens replace one another and close by key and button', async () => {
  const [first, second] = [new HelpScreen('First'), new RemoteDebuggingTerminatedScreen('<i>gone</i>')];
  first.showModal();
  second.showModal();
  expect([first.isShowing(), second.isShowing()]).toEqual([false, true]);
  expect(second.contentElement.querySelector('.error-message')!.textContent).toBe('<i>gone</i>');

  await userEvent.keyboard('a');
  expect(HelpScreen.isVisible()).toBe(true);
  await userEvent.keyboard(' ');
  expect([HelpScreen.isVisible(), second.isShowing()]).toEqual([false, false]);
  expect(document.activeElement).toBe(mainWindow.element);

  first.showModal();
  await userEvent.click(first.element.querySelector('.help-close-button')!);
  expect(HelpScreen.isVisible()).toBe(false);
});

test('a screen that comes while a menu is open closes by key after it, and the focus is back', async () => {
  const field = createChild(mainWindow.element, 'input');
  field.focus();
  const menu = new ContextMenu(new MouseEvent('contextmenu'));
  menu.appendItem('Copy');
  menu.show();
  new HelpScreen('Detached').showModal();
  await userEvent.keyboard('{Escape}');
  expect([document.querySelector('.soft-context-menu'), HelpScreen.isVisible()]).toEqual([null, true]);
  await userEvent.keyboard('{Escape}');
  expect(HelpScreen.isVisible()).toBe(false);
  expect(document.activeElement).toBe(field);
});

test('a screen that comes by itself leaves an open field as it is, and gives the focus back to it', async () => {
  const field = createChild(mainWindow.element, 'span');
  const [onCommit, onCancel] = [vi.fn(), vi.fn()];
  startEditing(field, new EditingConfig(onCommit, onCancel));
  await userEvent.keyboard('half');
  new HelpScreen('Detached').showModal();
  expect(field.contains(document.activeElement)).toBe(false);
  await userEvent.keyboard('{Escape}');
  expect([document.activeElement, onCommit.mock.calls, onCancel.mock.calls]).toEqual([field, [], []]);
  await userEvent.keyboard('{Enter}');
  expect(onCommit.mock.calls[0][1]).toBe('half');
});

test('a notice about the inspected page goes when that reloads', () => {
  const backend = startModels();
  const notice = new HelpScreenUntilReload('Crashed', 'It crashed.');
  notice.showModal();
  backend.report('Debugger.globalObjectCleared');
  expect([HelpScreen.isVisible(), Velsor.debuggerModel.hasEventListeners('GlobalObjectCleared')]).toEqual([
    false,
    false,
  ]);
});
