/*
 * Sends synthetic events through a page whose document has the main listeners, and judges by the
 * cancelled default action whether the window took an event or left it to the browser. The shell
 * is a small fake placed in the global namespace, renewed before each test, while the listeners
 * are installed once and shared. Tests that change settings, spies or elements used later put them
 * back themselves.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createChild } from '../foundation/page/elements.ts';
import { consume } from '../foundation/page/events.ts';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import type { ScrutorView } from '../shell/scrutor-view.ts';
import { type FocusElement, setCurrentFocusElement } from '../ui/input/focus.ts';
import { addMainEventListeners } from './document-handlers.ts';

const handleShortcut = vi.fn();
/**
 * It reports itself as hidden even after being shown, so each Escape that gets through asks to
 * show it.
 */
const drawer = { visible: () => false, show: vi.fn() };

// Once for the whole document: a second set of listeners could answer the same event twice.
beforeAll(() => addMainEventListeners(document));

beforeEach(() => {
  vi.clearAllMocks();
  // A new object each time, so what a test assigns onto the view does not last into the next one.
  Velsor.scrutorView = {
    isCovered: () => false,
    currentPanel: () => ({ handleShortcut }),
    drawer: () => drawer,
  } as unknown as ScrutorView;
});

/**
 * True means that the key is left to the browser: dispatchEvent answers false only when a listener
 * has cancelled the event.
 */
function press(init: KeyboardEventInit, target: Element = document.body): boolean {
  return target.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init }));
}

test('the element with the focus is offered a key before the panel, and keeps the one that it takes', () => {
  const element: FocusElement = createChild(document.body, 'button');
  element.handleKeyEvent = event => {
    if (event.key === 'a') consume(event);
  };
  setCurrentFocusElement(element);

  expect(['a', 'b'].map(key => press({ key }, element))).toEqual([false, true]);
  // The panel sees only "b", because the focused element has already consumed "a".
  expect(handleShortcut.mock.calls.map(([event]) => event.key)).toEqual(['b']);
});

test('Esc opens the drawer, but not the one that ends the work of an input method', () => {
  press({ key: 'Escape', isComposing: true });
  expect(drawer.show).not.toHaveBeenCalled();
  press({ key: 'Escape' });
  expect(drawer.show).toHaveBeenCalledOnce();
});

const [left, right] = ['ArrowLeft', 'ArrowRight'].map(key => ({ key }));

test.for<[platform: string, key: KeyboardEventInit, pressedIn: string, isLeftToBrowser: boolean]>([
  ['linux', { ...left, altKey: true }, 'input', false],
  ['linux', { ...right, altKey: true, shiftKey: true }, 'div', true],
  // Some tablets tell AltGr as Alt.
  ['linux', { key: '[', altKey: true }, 'input', true],
  ['mac', { ...left, metaKey: true }, 'div', false],
  ['mac', { ...left, metaKey: true }, 'iframe', false],
  // They move the caret.
  ['mac', { ...left, metaKey: true }, 'input', true],
  ['mac', { ...right, altKey: true }, 'input', true],
  ['mac', { key: '[', metaKey: true }, 'input', false],
  ['mac', { key: '+', code: 'BracketRight', metaKey: true }, 'div', true],
])(
  'no key leaves the window for an earlier page, also under a dialog: on %s %o in %s',
  ([platform, key, pressedIn, isLeftToBrowser]) => {
    const platformOf = vi.spyOn(ScrutorFrontendHost, 'platform').mockReturnValue(platform);
    // A covered view without a panel stands for an open dialog; the keys must be caught even then.
    Object.assign(Velsor.scrutorView, { isCovered: () => true, currentPanel: () => undefined });
    const element = createChild(document.body, pressedIn as 'div');
    expect(press(key, element)).toBe(isLeftToBrowser);
    element.remove();
    platformOf.mockRestore();
  },
);

test('no button at the thumb leaves the window', () => {
  const release = (button: number) =>
    document.body.dispatchEvent(new MouseEvent('mouseup', { bubbles: true, cancelable: true, button }));
  // Buttons 3 and 4 are back and forward on a mouse; the main, middle and right buttons keep their
  // default action.
  expect([0, 1, 2, 3, 4].map(release)).toEqual([true, true, true, false, false]);
});

test('copying where nothing is selected leaves the clipboard as it is, and fields to the browser', () => {
  getSelection()!.removeAllRanges();
  const copy = (target: Element) =>
    target.dispatchEvent(
      new ClipboardEvent('copy', { bubbles: true, cancelable: true, clipboardData: new DataTransfer() }),
    );
  // Safari would empty the clipboard.
  expect(copy(document.body)).toBe(false);
  expect(copy(createChild(document.body, 'input'))).toBe(true);
});

test.for<[string, number]>([
  ['network', 1],
  ['snippets', 0],
])('F5 and Ctrl+R ask before they throw away what is typed into a file of the %s', ([type, questions]) => {
  // The same unsaved text is reported for both types, so only the project's type decides whether a
  // question is asked.
  const file = { project: () => ({ type: () => type }), workingCopy: () => 'typed' };
  const reloadPage = vi.fn();
  Object.assign(Velsor, {
    workspace: { unsavedSourceCodes: () => [file] },
    resourceTreeModel: { reloadPage },
    debuggerModel: { skipAllPausesUntilReloadOrTimeout() {} },
  });
  for (const key of [{ key: 'F5' }, { key: 'r', ctrlKey: true }]) {
    // The user refuses the first time and agrees the second.
    const confirm = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true);
    reloadPage.mockClear();
    press(key);
    // For the network file the first press asks once and reloads 0 times, and the second brings
    // the reloads to 1. For a snippet there is no question, so the counts are 1 and then 2.
    expect([confirm.mock.calls.length, reloadPage.mock.calls.length]).toEqual([questions, 1 - questions]);
    press(key);
    expect(reloadPage).toHaveBeenCalledTimes(2 - questions);
    confirm.mockRestore();
  }
});

test('where the host zooms, the keys do so on every layout; elsewhere they are left to the browser', () => {
  const isLeftToBrowser = () => press({ key: '+', code: 'NumpadAdd', ctrlKey: true });
  // The host is still a stub here, so the key is left alone; below, a real host without a zoom
  // function must give the same result.
  expect(isLeftToBrowser()).toBe(true);
  const isStub = vi.spyOn(ScrutorFrontendHost, 'isStub', 'get').mockReturnValue(false);
  ScrutorFrontendHost.setZoomFactor = undefined;
  expect(isLeftToBrowser()).toBe(true);
  // A key left to the browser must not move the stored level either.
  expect(settings.zoomLevel.get()).toBe(0);
  const factors: number[] = [];
  ScrutorFrontendHost.setZoomFactor = zoom => factors.push(zoom);
  // Plus and minus are recognised by the character on whatever key carries it, while zero is found
  // by its position, since that key types "à" here. From level 0 the steps lead to 1, 2, 1 and
  // back to 0, with the factors 1.1, 1.25, 1.1 and 1.
  const levels = [
    { key: '+', code: 'BracketRight' },
    { key: '+', code: 'NumpadAdd' },
    { key: '-', code: 'Slash' },
    { key: 'à', code: 'Digit0' },
  ].map(init => {
    press({ ...init, ctrlKey: true });
    return settings.zoomLevel.get();
  });
  delete ScrutorFrontendHost.setZoomFactor;
  isStub.mockRestore();
  expect([levels, factors]).toEqual([
    [1, 2, 1, 0],
    [1.1, 1.25, 1.1, 1],
  ]);
});

test('the menu key opens the menu of the selected row, not of what lies in the middle of the list', () => {
  const list = createChild(document.body, 'ol', 'tree-outline');
  const row = createChild(list, 'li', 'selected');
  const clicked: (EventTarget | null)[] = [];
  list.addEventListener('contextmenu', event => {
    clicked.push(event.target);
    consume(event);
  });
  list.tabIndex = 0;
  list.focus();
  // The menu key is told by button -1 and is redirected to the selected row; a real right click,
  // button 2, keeps the list as its target.
  for (const button of [-1, 2]) list.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, button }));
  expect(clicked).toEqual([row, list]);
  list.remove();
});

test('a right click in an open field leaves the row alone: the menu is that of the browser', () => {
  const row = createChild(document.body, 'div');
  const onMenu = vi.fn((event: MouseEvent) => consume(event));
  // Capturing, the row would hear the event before the field inside it, so for the fields the
  // document has to stop it even earlier.
  row.addEventListener('contextmenu', onMenu, true);
  row.innerHTML =
    '<i contenteditable="plaintext-only"><b></b></i><input><textarea></textarea><input type="checkbox"><u></u>';
  for (const target of row.querySelectorAll('b, input, textarea, u'))
    target.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, button: 2 }));
  // A checkbox is an input but holds no text, so its right click reaches the row just like that on
  // plain text.
  const [checkbox, text] = [...row.children].slice(-2);
  expect(onMenu.mock.calls.map(([event]) => event.target)).toEqual([checkbox, text]);
  row.remove();
});

test('a file or a link that nobody takes is not opened in place of the window; fields take texts', () => {
  const row = createChild(document.body, 'div');
  const fields = ['input', 'p'].map(name => createChild(row, name as 'p'));
  fields[1].contentEditable = 'plaintext-only';
  const target = createChild(row, 'div');
  // Accepts the drag on its own, so the window must leave its drop effect as it is.
  target.addEventListener('dragover', event => event.preventDefault());
  const effects = (type: string) =>
    [row, ...fields, target].map(element => {
      const dataTransfer = new DataTransfer();
      if (type === 'Files') dataTransfer.items.add(new File(['{}'], 'recording.json'));
      else dataTransfer.setData(type, 'http://a.test/');
      // A browser lets only a real drag set this.
      Object.defineProperty(dataTransfer, 'dropEffect', { value: 'copy', writable: true });
      const event = new DragEvent('dragover', { bubbles: true, cancelable: true, dataTransfer });
      element.dispatchEvent(event);
      // A cancelled event with the effect "none" means that the drop is refused; an event that is
      // not cancelled leaves the decision to the browser.
      return event.defaultPrevented ? dataTransfer.dropEffect : 'left to the browser';
    });
  // The results stand for the row, the input, the editable paragraph and the accepting element.
  // Fields refuse files too, but a link may be dropped into them as text.
  expect(effects('Files')).toEqual(['none', 'none', 'none', 'copy']);
  expect(effects('text/uri-list')).toEqual(['none', 'left to the browser', 'left to the browser', 'copy']);
  row.remove();
});
