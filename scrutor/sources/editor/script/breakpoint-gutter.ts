/*
 * Turns clicks on line numbers and choices from a line's menu into changes of breakpoints. A click
 * goes through `toggleBreakpoint`, while the menu items act on the breakpoint directly; both first
 * look up what the line has, and both create through `_setBreakpoint`. No breakpoint is remembered
 * between actions, so each click or new menu starts from what the manager holds then.
 */
import type { Breakpoint } from '../../../debugger/breakpoints/breakpoint.ts';
import { consume } from '../../../foundation/page/events.ts';
import { UserActionNames, userMetrics } from '../../../foundation/user-metrics.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { notifications } from '../../../foundation/velsor-object.ts';
import { menuTitle } from '../../../host/platform.ts';
import type { GutterClickEventData, TextEditor } from '../../../source-view/editor/text-editor.ts';
import type { ContextMenu } from '../../../ui/menu/context-menu.ts';
import type { UISourceCode } from '../../../workspace/ui-source-code.ts';
import { editCondition } from './condition-editor.ts';

/** What the user can do to breakpoints at the line numbers: nothing while the marks are muted. */
export class BreakpointGutter {
  constructor(
    private readonly _file: UISourceCode,
    private readonly _editor: TextEditor,
    private readonly _isMuted: () => boolean,
  ) {
    _editor.addEventListener('GutterClick', ({ data }) => this._clicked(data));
  }

  /** Sets a breakpoint where there is none. One that is there is removed, or only switched off or on. */
  toggleBreakpoint(line: number, onlyDisable: boolean): void {
    // Asked here as well as in `_clicked`, because this method can also be called without a click.
    if (this._isMuted()) return;
    // With `onlyDisable`, a first call on an enabled breakpoint switches it off and a second
    // switches it on again; on an empty line the flag makes no difference.
    const breakpoint = this._breakpointAt(line);
    if (!breakpoint) this._setBreakpoint(line, '');
    else if (onlyDisable) breakpoint.setEnabled(!breakpoint.enabled());
    else breakpoint.remove();
  }

  appendMenuItems(menu: ContextMenu, line: number): void {
    const append = (title: string, action: () => void) => menu.appendItem(title, action, this._isMuted());
    const breakpoint = this._breakpointAt(line);
    // The conditional item sets nothing until the box is committed, so Esc leaves the line without
    // a breakpoint.
    if (!breakpoint) {
      append(menuTitle('Add Breakpoint', 'Add breakpoint'), () => this._setBreakpoint(line, ''));
      append(menuTitle('Add Conditional Breakpoint…', 'Add conditional breakpoint…'), () =>
        editCondition(this._editor, line, '', condition => this._setBreakpoint(line, condition)),
      );
      return;
    }
    append(menuTitle('Remove Breakpoint', 'Remove breakpoint'), () => breakpoint.remove());
    // The condition is read when the item is chosen, not when the menu is built.
    append(menuTitle('Edit Breakpoint…', 'Edit breakpoint…'), () =>
      editCondition(this._editor, line, breakpoint.condition(), condition =>
        breakpoint.setCondition(condition),
      ),
    );
    if (breakpoint.enabled())
      append(menuTitle('Disable Breakpoint', 'Disable breakpoint'), () => breakpoint.setEnabled(false));
    else append(menuTitle('Enable Breakpoint', 'Enable breakpoint'), () => breakpoint.setEnabled(true));
  }

  private _clicked({ lineNumber, event }: GutterClickEventData): void {
    // Shift is missing from this list because it selects `onlyDisable`. Clicks turned away here
    // are not consumed.
    if (this._isMuted() || event.button !== 0 || event.altKey || event.ctrlKey || event.metaKey) return;
    this.toggleBreakpoint(lineNumber, event.shiftKey);
    consume(event, true);
  }

  private _breakpointAt(line: number): Breakpoint | null {
    return Velsor.breakpointManager.breakpointAt(this._file, line);
  }

  /**
   * An empty condition makes a plain breakpoint. Both ways of adding one pass here, so each is
   * reported as a user action.
   */
  private _setBreakpoint(line: number, condition: string): void {
    Velsor.breakpointManager.setBreakpoint(this._file, line, condition, true);
    notifications.dispatchEventToListeners(userMetrics.UserAction, {
      action: UserActionNames.SetBreakpoint,
      url: this._file.originURL(),
      line,
      enabled: true,
    });
  }
}
