/*
 * Shows a sidebar list of line breakpoints that mirrors the breakpoint manager. The constructor
 * first adds a row for each location the manager already has, then listens for additions and
 * removals. Ticks and menu items act on the breakpoint or the manager, and a removal changes the
 * list only when the manager's event comes back. A map from breakpoint to row serves sorting,
 * highlighting, removal and the counts in the menu, so it has to change together with the list
 * elements. The source text in a row is filled in separately, once the file's content is
 * delivered.
 */
import type { Breakpoint } from '../../../debugger/breakpoints/breakpoint.ts';
import type {
  BreakpointLocation,
  BreakpointManager,
} from '../../../debugger/breakpoints/breakpoint-manager.ts';
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { compareTo, lineEndings, trimEnd } from '../../../foundation/text/text.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { menuTitle } from '../../../host/platform.ts';
import { createBreakpointCheckbox, HitMark } from '../../../nodes/breakpoint-rows.ts';
import { NativeBreakpointsSidebarPane } from '../../../nodes/native-breakpoints-sidebar-pane.ts';
import { ContextMenu } from '../../../ui/menu/context-menu.ts';
import type { UILocation } from '../../../workspace/locations.ts';
import type { UISourceCode } from '../../../workspace/ui-source-code.ts';

/** The line counts from zero. */
export type ShowSourceLine = (uiSourceCode: UISourceCode, lineNumber: number) => void;

interface BreakpointItem {
  uiLocation: UILocation;
  element: HTMLElement;
  checkbox: HTMLInputElement;
}

/** The one line of a minified script would take the browser seconds to lay out. */
const maxLineLength = 1000;

/** Lists the breakpoints on lines. It keeps none of its own: changes go to the manager, and rows follow its events. */
export class JavaScriptBreakpointsSidebarPane extends NativeBreakpointsSidebarPane {
  /** A breakpoint that stands in several places has the row of the one reported last. */
  private readonly _items = new Map<Breakpoint, BreakpointItem>();
  private readonly _hitMark = new HitMark();
  /** All rows of a file are made anew when the user begins to type in it: its lines are looked for once. */
  private readonly _lineTables = new WeakMap<UISourceCode, { content: string; endings: number[] }>();

  constructor(
    private readonly _breakpointManager: BreakpointManager,
    private readonly _showSourceLineDelegate: ShowSourceLine,
  ) {
    super(UIString('Breakpoints'));
    this.emptyElement.addEventListener('contextmenu', event => {
      const contextMenu = new ContextMenu(event);
      appendActivationItem(contextMenu);
      contextMenu.show();
    });
    // Each location goes through the same path as a later event, so the starting rows are sorted
    // by the same rule.
    for (const location of _breakpointManager.allBreakpointLocations()) this._breakpointAdded(location);
    _breakpointManager.addEventListener('breakpoint-added', ({ data }) => this._breakpointAdded(data));
    _breakpointManager.addEventListener('breakpoint-removed', ({ data }) =>
      this._breakpointRemoved(data.breakpoint),
    );
  }

  highlightBreakpoint(breakpoint: Breakpoint): void {
    this._hitMark.moveTo(this._items.get(breakpoint)?.element);
  }

  clearBreakpointHighlight(): void {
    this._hitMark.clear();
  }

  reset(): void {
    this._reset();
    // The map has to be emptied with the list, or `_firstItemAfter` could offer a row of the old
    // list as the place to insert at.
    this._items.clear();
  }

  private _breakpointAdded({ breakpoint, uiLocation }: BreakpointLocation): void {
    // The old row goes before the new place is looked for, so it cannot be chosen as its own
    // neighbour. Deleting the key also moves the breakpoint to the end of the map, where `set`
    // alone would keep its old position and so its old age.
    this._breakpointRemoved(breakpoint);
    const item = this._createItem(breakpoint, uiLocation);
    this._addListElement(item.element, this._firstItemAfter(uiLocation)?.element);
    this._items.set(breakpoint, item);
    this.expand();
  }

  private _breakpointRemoved(breakpoint: Breakpoint): void {
    const item = this._items.get(breakpoint);
    // A breakpoint seen for the first time has no row yet, and `_breakpointAdded` relies on this
    // doing nothing then.
    if (!item) return;
    this._items.delete(breakpoint);
    this._removeListElement(item.element);
  }

  /** Rows stand by address, then by line, then by age. */
  private _firstItemAfter(uiLocation: UILocation): BreakpointItem | undefined {
    let first: BreakpointItem | undefined;
    for (const item of this._items.values()) {
      if (compareLocations(item.uiLocation, uiLocation) <= 0) continue;
      // Among equal rows the strict comparison keeps the one met first. The map runs from oldest
      // to newest, so that is the upper one on the screen.
      if (!first || compareLocations(item.uiLocation, first.uiLocation) < 0) first = item;
    }
    return first;
  }

  private _createItem(breakpoint: Breakpoint, uiLocation: UILocation): BreakpointItem {
    const { uiSourceCode, lineNumber } = uiLocation;
    const element = createElementWithClass('li', 'cursor-pointer');
    const checkbox = createBreakpointCheckbox(breakpoint.enabled(), checked =>
      breakpoint.setEnabled(checked),
    );
    element.append(checkbox, uiLocation.linkText());
    const sourceText = createChild(element, 'div', 'source-text monospace');
    // The row is returned without waiting for the content. Absent content counts as an empty
    // string.
    uiSourceCode.requestContent(content => {
      sourceText.textContent = trimEnd(this._lineOf(uiSourceCode, content ?? '', lineNumber), maxLineLength);
    });
    element.addEventListener('click', () => this._showSourceLineDelegate(uiSourceCode, lineNumber));
    // Listening in the capture phase lets the row act before listeners on the elements inside it,
    // such as the checkbox.
    element.addEventListener('contextmenu', event => this._breakpointContextMenu(breakpoint, event), true);
    return { uiLocation, element, checkbox };
  }

  /** Empty beyond the end. */
  private _lineOf(uiSourceCode: UISourceCode, content: string, lineNumber: number): string {
    let table = this._lineTables.get(uiSourceCode);
    // This also holds when there is no table yet, as undefined differs from every string. Ten
    // breakpoints in one unchanged file thus split it once, while edited content replaces the
    // table.
    if (table?.content !== content) {
      table = { content, endings: lineEndings(content) };
      this._lineTables.set(uiSourceCode, table);
    }
    const { endings } = table;
    if (lineNumber >= endings.length) return '';
    return content.slice(lineNumber ? endings[lineNumber - 1] + 1 : 0, endings[lineNumber]);
  }

  private _breakpointContextMenu(breakpoint: Breakpoint, event: MouseEvent): void {
    const manager = this._breakpointManager;
    const listed = this._items.size;
    // The count comes from the boxes in the rows, not from the manager, and is taken once, as the
    // menu opens.
    const checked = [...this._items.values()].filter(item => item.checkbox.checked).length;
    const contextMenu = new ContextMenu(event);
    contextMenu.appendItem(menuTitle('Remove Breakpoint', 'Remove breakpoint'), () => breakpoint.remove());
    // With a single row the item above already does the same.
    if (listed > 1) {
      contextMenu.appendItem(menuTitle('Remove All Breakpoints', 'Remove all breakpoints'), () =>
        manager.removeAllBreakpoints(),
      );
    }
    contextMenu.appendSeparator();
    appendActivationItem(contextMenu);
    if (listed > 1) {
      const enableTitle = menuTitle('Enable All Breakpoints', 'Enable all breakpoints');
      const disableTitle = menuTitle('Disable All Breakpoints', 'Disable all breakpoints');
      contextMenu.appendSeparator();
      // With three rows of which two are ticked, the last argument is false here and in the next
      // call. With all three ticked it is true here only.
      contextMenu.appendItem(enableTitle, () => manager.toggleAllBreakpoints(true), checked === listed);
      contextMenu.appendItem(disableTitle, () => manager.toggleAllBreakpoints(false), checked <= 1);
    }
    contextMenu.show();
  }
}

function compareLocations(a: UILocation, b: UILocation): number {
  // The line decides only when the addresses are equal. Columns are not compared, so two
  // breakpoints on one line count as equal and fall back to age.
  return compareTo(a.uiSourceCode.originURL(), b.uiSourceCode.originURL()) || a.lineNumber - b.lineNumber;
}

function appendActivationItem(contextMenu: ContextMenu): void {
  // Read once when the menu is built, so the title and the value that the item sets always belong
  // together.
  const areActive = Velsor.debuggerModel.breakpointsActive();
  const title = areActive
    ? menuTitle('Deactivate Breakpoints', 'Deactivate breakpoints')
    : menuTitle('Activate Breakpoints', 'Activate breakpoints');
  contextMenu.appendItem(title, () => Velsor.debuggerModel.setBreakpointsActive(!areActive));
}
