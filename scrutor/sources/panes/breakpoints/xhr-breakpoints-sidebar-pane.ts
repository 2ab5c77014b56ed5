/*
 * Lets the user keep a list of texts that pause the debugger when the URL of a request contains
 * one of them. Rows are built from the settings at construction, and later from the inline editor.
 * Adding, renaming, ticking and removing each update the backend and then write the whole list
 * back to the settings. The map from text to row is the shared state, and the tick in a row is the
 * pane's sole record of whether that breakpoint is enabled.
 */
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { menuTitle } from '../../../host/platform.ts';
import { createBreakpointCheckbox, HitMark, refusalReporter } from '../../../nodes/breakpoint-rows.ts';
import { NativeBreakpointsSidebarPane } from '../../../nodes/native-breakpoints-sidebar-pane.ts';
import { DOMDebuggerAgent } from '../../../protocol/agents.ts';
import { recordsOf } from '../../../protocol/foreign.ts';
import { EditingConfig, startEditing } from '../../../ui/input/editing.ts';
import { ContextMenu } from '../../../ui/menu/context-menu.ts';
import './xhr-breakpoints-sidebar-pane.css';

/**
 * The form in the settings. While the pane lives, the same facts are held by the map's key and the
 * row's checkbox.
 */
interface XHRBreakpoint {
  /** What the address of a request has to contain; empty for any. */
  url: string;
  enabled: boolean;
}

/**
 * One reporter is made per user action and handed to all commands of that action, such as the
 * removal and the setting in a rename.
 */
type OnReply = ReturnType<typeof refusalReporter>;

interface Row {
  element: HTMLElement;
  checkbox: HTMLInputElement;
}

/** Owns the breakpoints on requests: stores them, and sends the enabled ones to the backend when it is made. */
export class XHRBreakpointsSidebarPane extends NativeBreakpointsSidebarPane {
  /** By text, the oldest first. */
  private readonly _breakpointElements = new Map<string, Row>();
  private readonly _hitMark = new HitMark();

  constructor() {
    super(UIString('XHR Breakpoints'));
    this.addTitleButton('add', UIString('Add XHR breakpoint'), () => this._addButtonClicked());
    this.emptyElement.addEventListener('contextmenu', event => this._contextMenu(event));
    // Stored data is not taken at its word: a value that yields no records counts as an empty
    // list, and an entry whose text is no string is skipped. Of two entries with the same text the
    // first wins.
    for (const { url, enabled } of recordsOf<XHRBreakpoint>(settings.xhrBreakpoints.get()) ?? []) {
      if (typeof url === 'string') this._setBreakpoint(url, Boolean(enabled));
    }
  }

  highlightBreakpoint(url: string): void {
    const row = this._breakpointElements.get(url);
    this._hitMark.moveTo(row?.element);
    // The pane opens only when there is a row to show.
    if (row) this.expand();
  }

  clearBreakpointHighlight(): void {
    this._hitMark.clear();
  }

  private _addButtonClicked(): void {
    this.expand();
    const editor = createElementWithClass('p', 'breakpoint-condition');
    editor.textContent = UIString('Break when URL contains:');
    const field = createChild(editor, 'span');
    field.id = 'breakpoint-condition-input';
    this._addListElement(editor, this.listElement.firstElementChild);
    this._edit(editor, field, url => {
      // The test is for undefined and not for emptiness, because an empty text is a valid entry
      // that matches any request.
      if (url === undefined) return;
      this._setBreakpoint(url, true, refusalReporter());
      this._saveBreakpoints();
    });
  }

  private _labelClicked(oldURL: string, { element, checkbox }: Row): void {
    const field = createElementWithClass('span', 'breakpoint-condition');
    field.textContent = oldURL;
    this._addListElement(field, element);
    // The row is hidden, not removed, so that a cancel can bring it back unchanged. It also has to
    // be in the list one step earlier, as the place where the field is inserted.
    element.classList.add('hidden');
    this._edit(field, field, url => {
      element.classList.remove('hidden');
      if (url === undefined) return;
      const onReply = refusalReporter();
      // The removal comes first, or `_setBreakpoint` would find an unchanged text still in the map
      // and do nothing. Renaming "cart" to an existing "api" drops the "cart" row and leaves the
      // "api" row with its own tick.
      this._removeBreakpoint(oldURL, onReply);
      // The old row has left the list by now, but its checkbox still holds the tick to carry over.
      this._setBreakpoint(url, checkbox.checked, onReply);
      this._saveBreakpoints();
    });
  }

  /** The editor leaves the list when the editing ends. There is no text after a cancel. */
  private _edit(editor: HTMLElement, field: HTMLElement, done: (text?: string) => void): void {
    const finish = (text?: string) => {
      this._removeListElement(editor);
      done(text);
    };
    startEditing(
      field,
      new EditingConfig(
        (_field, text) => finish(text),
        () => finish(),
      ),
    );
  }

  /** A text that has a row keeps it as it is. */
  private _setBreakpoint(url: string, enabled: boolean, onReply?: OnReply): void {
    if (this._breakpointElements.has(url)) return;
    const row = this._createRow(url, enabled);
    this._addListElement(row.element, this._firstRowSortingBefore(url));
    this._breakpointElements.set(url, row);
    // A disabled breakpoint is only listed. The backend hears of it when its box is ticked.
    if (enabled) DOMDebuggerAgent.setXHRBreakpoint(url, onReply);
  }

  private _removeBreakpoint(url: string, onReply: OnReply): void {
    const row = this._breakpointElements.get(url);
    if (!row) return;
    this._removeListElement(row.element);
    this._breakpointElements.delete(url);
    // An unticked one has no setting in the backend to take back.
    if (row.checkbox.checked) DOMDebuggerAgent.removeXHRBreakpoint(url, onReply);
  }

  /** Rows run in descending order of their texts; the one without a text stays wherever it was appended. */
  private _firstRowSortingBefore(url: string): HTMLElement | undefined {
    // With rows "users", "cart" and "api", a new "login" finds "cart" and "api" smaller and goes
    // before the larger of them: "users", "login", "cart", "api". The empty text is left out, as
    // it is smaller than all others and would otherwise attract new rows to wherever it stands.
    const smaller = [...this._breakpointElements.keys()].filter(other => other && other < url);
    return smaller.length ? this._breakpointElements.get(smaller.sort().at(-1)!)!.element : undefined;
  }

  private _createRow(url: string, enabled: boolean): Row {
    const element = document.createElement('li');
    // A tick changes the backend and the settings but neither the map nor the order of the rows.
    const checkbox = createBreakpointCheckbox(enabled, checked => {
      if (checked) DOMDebuggerAgent.setXHRBreakpoint(url, refusalReporter());
      else DOMDebuggerAgent.removeXHRBreakpoint(url, refusalReporter());
      this._saveBreakpoints();
    });
    element.append(checkbox);
    const label = createChild(element, 'span', 'cursor-auto');
    label.textContent = url ? UIString('URL contains "%s"', url) : UIString('Any XHR');
    const row = { element, checkbox };
    label.addEventListener('dblclick', () => this._labelClicked(url, row));
    element.addEventListener('contextmenu', event => this._contextMenu(event, url), true);
    return row;
  }

  /** The menu of a row, or, without a text, that of the placeholder. */
  private _contextMenu(event: MouseEvent, url?: string): void {
    const contextMenu = new ContextMenu(event);
    contextMenu.appendItem(menuTitle('Add Breakpoint', 'Add breakpoint'), () => this._addButtonClicked());
    // The row for any request has an empty text, so a test for emptiness would deny it these
    // items.
    if (url !== undefined) {
      contextMenu.appendItem(menuTitle('Remove Breakpoint', 'Remove breakpoint'), () =>
        this._removeAndSave([url]),
      );
      contextMenu.appendItem(menuTitle('Remove All Breakpoints', 'Remove all breakpoints'), () =>
        this._removeAndSave([...this._breakpointElements.keys()]),
      );
    }
    contextMenu.show();
  }

  /**
   * The whole batch shares one reporter and is saved once, after the last removal.
   */
  private _removeAndSave(urls: string[]): void {
    const onReply = refusalReporter();
    for (const url of urls) this._removeBreakpoint(url, onReply);
    this._saveBreakpoints();
  }

  private _saveBreakpoints(): void {
    // Entries are written in the map's order, oldest first, and the constructor adds them in that
    // order again. The row without a text depends on this, since its place follows from when it
    // was appended.
    const rows = [...this._breakpointElements];
    settings.xhrBreakpoints.set(rows.map(([url, { checkbox }]) => ({ url, enabled: checkbox.checked })));
  }
}
