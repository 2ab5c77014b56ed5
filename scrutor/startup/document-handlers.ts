import { consume, isHandled } from '../foundation/page/events.ts';
import { keyCodeOf } from '../foundation/page/keys.ts';
import { experimentsSettings } from '../foundation/settings/experiments.ts';
import { Velsor } from '../foundation/velsor.ts';
import { isMac } from '../host/platform.ts';
import { SourcesPanelDescriptor } from '../shell/descriptors/sources-panel-descriptor.ts';
import { Dialog } from '../ui/dialogs/dialog.ts';
import { typesByAltGraph } from '../ui/input/alt-graph.ts';
import { isBeingEdited } from '../ui/input/editing.ts';
import { currentFocusElement } from '../ui/input/focus.ts';
import { leavesWindow } from '../ui/input/history-keys.ts';
import { KeyboardShortcut } from '../ui/input/keyboard-shortcut.ts';
import { leaveBarsAfterClicks } from '../ui/input/passing-clicks.ts';
import { keepClicksOnPressed } from '../ui/input/steady-clicks.ts';
import { noteSelection, selectAllInUse } from '../ui/text/row-selection.ts';
import { selectedTable } from '../ui/text/selected-table.ts';
import { selectedText } from '../ui/text/selected-text.ts';
import { mayLeavePage } from '../workspace/unsaved-edits.ts';
import { openConsole } from './frontend-console.ts';
import { documentClick, documentMiddleClick } from './links.ts';
import { reload } from './reload.ts';
import { isZoomedByHost, zoom } from './zoom.ts';

/** What the front-end does for the whole document. Panels and focused controls come first. */
export function addMainEventListeners(doc: Document): void {
  doc.addEventListener('keydown', documentKeyDown, true);
  doc.addEventListener('keydown', postDocumentKeyDown);
  doc.addEventListener('copy', documentCopy);
  doc.addEventListener('dragstart', documentDragStart);
  doc.addEventListener('dragover', refuseDrop);
  doc.addEventListener('selectionchange', noteSelection);
  doc.addEventListener('selectstart', selectAllInUse);
  doc.addEventListener('mouseup', keepLatestSelection, true);
  doc.addEventListener('mouseup', stayInWindow, true);
  doc.addEventListener('contextmenu', contextMenuEventFired, true);
  keepClicksOnPressed(doc);
  leaveBarsAfterClicks(doc);
  doc.addEventListener('click', documentClick, true);
  doc.addEventListener('auxclick', documentMiddleClick, true);
}

/** The number of the R key; on layouts without Latin letters it is the key at that place. */
const keyR = 'R'.charCodeAt(0);

/** In milliseconds. A page that is still there by then was not reloaded: its user has chosen to stay, say. */
const longestUnload = 10_000;

function documentKeyDown(event: KeyboardEvent): void {
  currentFocusElement()?.handleKeyEvent?.(event);
  if (isHandled(event)) {
    consume(event, true);
    return;
  }

  // What covers a panel keeps its keys from it: Esc would close the panel's find bar instead.
  const { scrutorView } = Velsor;
  const panel = scrutorView.currentPanel();
  if (scrutorView.isCovered()) panel?.keepShortcutFromBrowser(event);
  else panel?.handleShortcut(event);
  if (!isHandled(event)) SourcesPanelDescriptor.handleShortcut(event);
  if (isHandled(event) || Velsor.inspectElementModeController?.handleShortcut(event)) return;

  const hasCommandKey = KeyboardShortcut.eventHasCtrlOrMeta(event);
  const isR = keyCodeOf(event) === keyR && !typesByAltGraph(event);
  if (isR && hasCommandKey) {
    consume(event, true);
    if (mayLeavePage()) {
      // A breakpoint in code that runs as the page unloads would hold up the reload.
      Velsor.debuggerModel.skipAllPausesUntilReloadOrTimeout(longestUnload);
      Velsor.resourceTreeModel.reloadPage(event.shiftKey);
    }
  }
  if (isR && event.altKey && !isBeingEdited(event.target as Node)) {
    reload();
    return;
  }
  if (event.key === 'F5' && !isMac()) {
    consume(event, true);
    if (mayLeavePage()) Velsor.resourceTreeModel.reloadPage(event.ctrlKey || event.shiftKey);
  }
  if (hasCommandKey && !event.altKey && isZoomedByHost()) zoomByKey(event);
}

/** By key number: the digit row's 0 types another character on some layouts. */
const zoomKeys = new Map<number, Parameters<typeof zoom>[0]>([
  [107, 1],
  [187, 1],
  [109, -1],
  [189, -1],
  [48, 'reset'],
  [96, 'reset'],
]);

function zoomByKey(event: KeyboardEvent): void {
  const step = zoomKeys.get(keyCodeOf(event));
  if (!step || (step === 'reset' && event.shiftKey)) return;
  zoom(step);
  consume(event, true);
}

/** Gets only the keys that nothing has stopped. */
function postDocumentKeyDown(event: KeyboardEvent): void {
  const asksForHelp = event.key === '?' && (event.metaKey || !isBeingEdited(event.target as Node));
  if (event.key === 'F1' || asksForHelp) {
    // A dialog would keep the focus under the screen.
    if (!Dialog.currentInstance()) Velsor.settingsController.showSettingsScreen('general');
    consume(event, true);
    return;
  }
  if (leavesWindow(event) && !movesCaret(event)) event.preventDefault();
  if (isHandled(event) || Velsor.scrutorView.isCovered()) return;
  const { Esc, Tilde } = KeyboardShortcut.Keys;
  // An Esc that an input method takes has another number.
  const keyCode = keyCodeOf(event);
  if (keyCode === Esc.code) toggleDrawer();
  if (keyCode === Tilde.code && KeyboardShortcut.eventHasCtrlOrMeta(event)) openConsole();
}

/** On a Mac, Cmd and an arrow lead to an end of the line. The frame of a captured page is no text. */
function movesCaret({ key, target }: KeyboardEvent): boolean {
  return isMac() && key.length > 1 && (target as Element).matches(':read-write');
}

/** With the buttons at the thumb, browsers go to the page before or after this one. */
function stayInWindow(event: MouseEvent): void {
  if (event.button > 2) event.preventDefault();
}

function toggleDrawer(): void {
  const drawer = Velsor.scrutorView.drawer();
  if (drawer.visible()) drawer.hide();
  else if (!experimentsSettings.doNotOpenDrawerOnEsc.isEnabled()) drawer.show();
}

function documentCopy(event: ClipboardEvent): void {
  Velsor.scrutorView.currentPanel()?.handleCopyEvent?.(event);
  if (!event.defaultPrevented && handOverSelection(event, event.clipboardData)) event.preventDefault();
}

/** The target is a text when it is the selection that is dragged. */
function documentDragStart(event: DragEvent): void {
  if (event.target instanceof Text) handOverSelection(event, event.dataTransfer);
}

/**
 * What nobody takes, such as a recording that is dropped beside its panel, a browser would open in place of this window,
 * with all that it has captured. Fields take texts.
 */
function refuseDrop(event: DragEvent): void {
  const { target, dataTransfer } = event;
  if (event.defaultPrevented || !dataTransfer) return;
  const element = target instanceof Element ? target : (target as Node).parentElement;
  if (element?.matches(':read-write') && !dataTransfer.types.includes('Files')) return;
  event.preventDefault();
  dataTransfer.dropEffect = 'none';
}

/**
 * With Ctrl, Firefox adds another selection to the first one. Here there is one, as in other browsers, so that
 * copying does not take along what lies between the two.
 */
function keepLatestSelection(event: MouseEvent): void {
  const selection = getSelection();
  if (!selection || selection.rangeCount < 2 || !KeyboardShortcut.eventHasCtrlOrMeta(event)) return;
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
  selection.setBaseAndExtent(anchorNode!, anchorOffset, focusNode!, focusOffset);
}

/** What is selected in a field is nothing but its text, which the browser or the editor hands over itself. */
function handOverSelection({ target }: Event, data: DataTransfer | null): boolean {
  const element = target instanceof Element ? target : (target as Node).parentElement;
  if (!data || element?.closest('input, textarea, [contenteditable], [role="textbox"]')) return false;
  const text = selectedText();
  if (!text) {
    // The browser would hand over what separates the blank cells of a table, or empty the clipboard, as Safari does.
    getSelection()?.removeAllRanges();
    return true;
  }
  data.clearData();
  data.setData('text/plain', text);
  const table = selectedTable();
  if (table) data.setData('text/html', table);
  return true;
}

/** Not the code view, which has a menu of its own. */
const fields = 'input:read-write, textarea, [contenteditable="plaintext-only"], .multiline-editor';

/** A view that has shown a menu of its own has handled the event. Fields keep that of the browser, which can paste. */
function contextMenuEventFired(event: MouseEvent): void {
  if (event.target instanceof Element && event.target.closest(fields)) {
    event.stopPropagation();
    return;
  }
  const row = rowForMenuKey(event);
  if (row) showMenuOf(row, event);
  if (isHandled(event)) event.preventDefault();
}

const rightButton = 2;

/**
 * The menu key reports the focused tree or table as the target, and its middle as the place. The selected row is
 * meant.
 */
function rowForMenuKey({ target, button }: MouseEvent): Element | null {
  if (button === rightButton || !(target instanceof Element) || target !== document.activeElement)
    return null;
  return target.matches('.tree-outline, .data-grid, .data-container')
    ? target.querySelector('.selected')
    : null;
}

function showMenuOf(row: Element, event: MouseEvent): void {
  row.scrollIntoView({ block: 'nearest' });
  const { left: clientX, bottom: clientY } = row.getBoundingClientRect();
  const onRow = new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX, clientY });
  row.dispatchEvent(onRow);
  if (isHandled(onRow)) consume(event);
}
