import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { startModels } from '../../network/testing.ts';
import type { Panel } from '../../shell/panel.ts';
import type { ScrutorView } from '../../shell/scrutor-view.ts';
import { EditingConfig, startEditing } from '../input/editing.ts';
import { installFocusTracking } from '../input/focus.ts';
import { GlassPane } from '../input/glass-pane.ts';
import type { ShortcutHandler } from '../input/shortcuts.ts';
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
    // A plain element takes no focus without a tab index, and several tests expect the focus to
    // end up here.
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

/**
 * Assigns what a subclass would provide: an element, and an `onEnter` that hides the empty method
 * of the class. `Dialog.show` does nothing while a dialog is open, so a test must close one before
 * it opens the next.
 */
function showDialog(onEnter = () => {}): void {
  const delegate = new DialogDelegate();
  Object.assign(delegate, { element: document.createElement('div'), onEnter });
  Dialog.show(mainWindow.element, delegate);
}

test('go to line: asks, reveals the line, gives the focus back', async () => {
  const lines: number[] = [];
  let canHighlight = false;
  const showView = () => {
    const view = new View();
    // Reads the variable at each call, so the test can change the answer after the view is made.
    view.canHighlightPosition = () => canHighlight;
    view.highlightPosition = line => lines.push(line);
    view.show(mainWindow.element);
    return view;
  };
  let view = showView();
  let pressKey: ShortcutHandler;
  // Keeps the handler instead of binding keys, so the test can call it directly and see what it
  // returns.
  const panel = { registerShortcuts: (_keys, handler) => (pressKey = handler) } as Partial<Panel>;
  GoToLineDialog.install(panel as Panel, () => view);
  const event = new KeyboardEvent('keydown');

  expect(pressKey!(event)).toBe(false);
  canHighlight = true;
  // Lines are counted from 1 for the user and from 0 for the view: "12abc" is read as 12 and
  // reveals 11. "0" and "x" close the dialog and reveal nothing.
  for (const text of ['12abc', '0', 'x']) {
    expect(pressKey!(event)).toBe(true);
    const open = Dialog.currentInstance();
    expect(pressKey!(event)).toBe(true);
    expect(Dialog.currentInstance()).toBe(open);
    // The dialog swallows Tab, so the text still lands in its field.
    await userEvent.keyboard(`{Tab}${text}{Enter}`);
    expect(Dialog.currentInstance()).toBeUndefined();
  }
  expect(lines).toEqual([11]);
  expect(document.activeElement).toBe(mainWindow.element);

  // A load of the page brings the text in another view.
  pressKey!(event);
  // The old view would now report -1. Getting 6 for the typed 7 shows that the view is looked up
  // on Enter, not when the dialog opens.
  view.highlightPosition = () => lines.push(-1);
  view = showView();
  await userEvent.keyboard('7{Enter}');
  expect(lines).toEqual([11, 6]);

  pressKey!(event);
  // This point lies on the pane outside the dialog. The click focuses the pane, whose focus
  // listener cancels the dialog.
  await userEvent.click(document.querySelector('.glass-pane')!, { position: { x: 5, y: 5 } });
  expect([Dialog.currentInstance(), document.querySelector('.glass-pane')]).toEqual([undefined, null]);
});

test('a pane over the page leaves the focus with whoever had it', () => {
  const inWindow = createChild(mainWindow.element, 'input');
  const inDrawer = createChild(document.body, 'input');
  // A pane that never took the focus leaves it alone. Once something on the pane has taken it, it
  // returns to a field inside the main window, but for a field outside goes to the window itself.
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

test('a dialog that is given up returns the keys to where they came from, not to the panel', async () => {
  const prompt = createChild(document.body, 'input');
  const list = createChild(document.body, 'ol');
  list.tabIndex = 0;
  // Escape cancels, which sends the focus back to its origin even outside the main window. Enter
  // closes without cancelling, so the focus goes to the main window.
  for (const [origin, key, goal] of [
    [prompt, 'Escape', prompt],
    [list, 'Escape', list],
    [prompt, 'Enter', mainWindow.element],
  ] as const) {
    origin.focus();
    showDialog();
    await userEvent.keyboard(`{${key}}`);
    expect(Dialog.currentInstance()).toBeUndefined();
    expect(document.activeElement).toBe(goal);
  }
  prompt.remove();
  list.remove();
});

test('help screens replace one another and close by key and button', async () => {
  const [first, second] = [new HelpScreen('First'), new RemoteDebuggingTerminatedScreen('<i>gone</i>')];
  first.showModal();
  second.showModal();
  expect([first.isShowing(), second.isShowing()]).toEqual([false, true]);
  expect(second.contentElement.querySelector('.error-message')!.textContent).toBe('<i>gone</i>');

  // A letter leaves the screen open; a space closes it.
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
  // The first Escape closes just the menu, although the screen came later.
  expect([document.querySelector('.soft-context-menu'), HelpScreen.isVisible()]).toEqual([null, true]);
  await userEvent.keyboard('{Escape}');
  expect(HelpScreen.isVisible()).toBe(false);
  expect(document.activeElement).toBe(field);
});

test.for<[string, () => void]>([
  ['a screen that comes by itself', () => new HelpScreen('Detached').showModal()],
  [
    'a screen that the user opens',
    () => {
      // Opens the screen from within a key event, as a user's shortcut would. `once` matters: the
      // keys typed later also end in `keyup` and would open it again.
      window.addEventListener('keyup', () => new HelpScreen('Settings').showModal(), { once: true });
      window.dispatchEvent(new KeyboardEvent('keyup'));
    },
  ],
  ['a dialog', () => showDialog()],
])('%s leaves an open field as it is, and gives the focus back to it', async ([, show]) => {
  const field = createChild(mainWindow.element, 'span');
  const [onCommit, onCancel] = [vi.fn(), vi.fn()];
  startEditing(field, new EditingConfig(onCommit, onCancel));
  await userEvent.keyboard('half');
  show();
  expect(field.contains(document.activeElement)).toBe(false);
  await userEvent.keyboard('{Escape}');
  // Escape reached only what lay over the field. The edit was neither committed nor cancelled, so
  // Enter can still commit the text typed before.
  expect([document.activeElement, onCommit.mock.calls, onCancel.mock.calls]).toEqual([field, [], []]);
  await userEvent.keyboard('{Enter}');
  expect(onCommit.mock.calls[0][1]).toBe('half');
});

test('a field is left when the dialog over it leads elsewhere', async () => {
  const field = createChild(mainWindow.element, 'span');
  const onCommit = vi.fn();
  startEditing(field, new EditingConfig(onCommit, vi.fn()));
  await userEvent.keyboard('half');
  // As a file does that the dialog opens: it hides what was there.
  showDialog(() => field.style.setProperty('display', 'none'));
  expect(onCommit).not.toHaveBeenCalled();
  // `onEnter` hides the field before the dialog closes, so the focus can't return to it. The edit
  // then ends with a commit of the typed text.
  await userEvent.keyboard('{Enter}');
  expect([document.activeElement, onCommit.mock.calls[0]?.[1]]).toEqual([mainWindow.element, 'half']);
});

test('a notice about the inspected page goes when that reloads', () => {
  const backend = startModels();
  const notice = new HelpScreenUntilReload('Crashed', 'It crashed.');
  notice.showModal();
  backend.report('Debugger.globalObjectCleared');
  // The notice must also drop its listener on the model, which would otherwise hold on to it after
  // it has closed.
  expect([HelpScreen.isVisible(), Velsor.debuggerModel.hasEventListeners('GlobalObjectCleared')]).toEqual([
    false,
    false,
  ]);
});
