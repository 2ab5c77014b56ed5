/*
 * Shows a script's text with its debugging state on it, and turns keys, clicks and menu choices in
 * the editor into requests to the panel. Breakpoints, the gutter and the popover are helpers
 * around the one inherited text editor. Messages and the execution line can come before the text
 * has loaded, so the drawing waits for `loaded`, and `onTextEditorContentLoaded` catches up from
 * the file's message list and from `_execution`. The step-into marks come last, by a callback,
 * which draws only while the `_execution` it was asked for is still the current one.
 */
import './script-frame.css';
import type { DebuggerCallFrame } from '../../../debugger/call-frame.ts';
import { DebuggerLocation } from '../../../debugger/debugger-location.ts';
import { consume } from '../../../foundation/page/events.ts';
import { experimentsSettings } from '../../../foundation/settings/experiments.ts';
import type { TextRange } from '../../../foundation/text/text-range.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import type { VelsorEvent } from '../../../foundation/velsor-object.ts';
import { menuTitle } from '../../../host/platform.ts';
import { resourceTypes } from '../../../network/resource-type.ts';
import { SourcesPanelDescriptor } from '../../../shell/descriptors/sources-panel-descriptor.ts';
import { KeyboardShortcut } from '../../../ui/input/keyboard-shortcut.ts';
import type { ContextMenu } from '../../../ui/menu/context-menu.ts';
import { projectTypes } from '../../../workspace/project-delegate.ts';
import type { PresentationMessage, UISourceCode } from '../../../workspace/ui-source-code.ts';
import { UISourceCodeFrame } from '../ui-source-code-frame.ts';
import { BreakpointGutter } from './breakpoint-gutter.ts';
import { FrameBreakpoints } from './frame-breakpoints.ts';
import { StepIntoMarkup } from './step-into-markup.ts';
import { ValuePopover } from './value-popover.ts';

/** What a script's frame asks of the panel around it. */
export interface ScriptFrameDelegate {
  addToWatch(expression: string): void;
  showUISourceCode(uiSourceCode: UISourceCode, lineNumber?: number): void;
  /** This and the next do nothing while the page runs. The frame offers each only where the panel has it. */
  continueToLocation?(location: DebuggerLocation): void;
  /**
   * Without it the step-into marks are not even asked for, as a click on one could do nothing.
   */
  doStepIntoSelection?(location: DebuggerLocation): void;
}

/** The frame of a script or a document: with breakpoints, the execution line, values and messages of the console. */
export class JavaScriptSourceFrame extends UISourceCodeFrame {
  private readonly _breakpoints: FrameBreakpoints;
  private readonly _gutter: BreakpointGutter;
  private readonly _popover = new ValuePopover(this.textEditor);
  /** Kept also while there is no text to mark it in. */
  private _execution: { lineNumber: number; callFrame: DebuggerCallFrame | null } | undefined;
  private _stepIntoMarkup: StepIntoMarkup | undefined;

  constructor(
    private readonly _scriptsPanel: ScriptFrameDelegate,
    uiSourceCode: UISourceCode,
  ) {
    super(uiSourceCode);
    this._breakpoints = new FrameBreakpoints(uiSourceCode, this);
    this._gutter = new BreakpointGutter(uiSourceCode, this.textEditor, () => this._breakpoints.isMuted);
    uiSourceCode.addEventListener('ConsoleMessageAdded', this._consoleMessageAdded, this);
    uiSourceCode.addEventListener('ConsoleMessageRemoved', this._consoleMessageRemoved, this);
    uiSourceCode.addEventListener('ConsoleMessagesCleared', this.clearMessages, this);

    // Before the editor, which has uses of its own for these.
    this.element.addEventListener('keydown', event => this._onKeyDown(event), true);
    this.element.addEventListener('mousedown', event => this._onMouseDownAndClick(event), true);
    this.element.addEventListener('click', event => this._onMouseDownAndClick(event), true);

    const keys = SourcesPanelDescriptor.ShortcutKeys;
    this.addShortcuts(keys.EvaluateSelectionInConsole, () => this._evaluateSelection());
    this.addShortcuts(keys.AddSelectionToWatch, () => this._addSelectionToWatch());
  }

  override dispose(): void {
    // The file is handed in from outside, and would go on calling a disposed frame. Each removal
    // names the same function and receiver as the constructor gave.
    const file = this._uiSourceCode;
    file.removeEventListener('ConsoleMessageAdded', this._consoleMessageAdded, this);
    file.removeEventListener('ConsoleMessageRemoved', this._consoleMessageRemoved, this);
    file.removeEventListener('ConsoleMessagesCleared', this.clearMessages, this);
    this._breakpoints.dispose();
    // This also forgets `_execution`, so that step-into locations that come later are dropped.
    this.clearExecutionLine();
    super.dispose();
  }

  override willHide(): void {
    super.willHide();
    this._popover.hide();
  }

  override onTextEditorContentLoaded(): void {
    // If the debugger stopped before the text came, the line was only remembered, and gets its
    // mark here.
    this._markExecutionLine();
    // The listener ignores messages that arrive before loading, so they are taken from the file's
    // list instead.
    for (const { lineNumber, originalMessage } of this._uiSourceCode.consoleMessages())
      this.addMessageToSource(lineNumber, originalMessage);
    this._breakpoints.textWasSet();
  }

  override onTextChanged(oldRange: TextRange, newRange: TextRange): void {
    super.onTextChanged(oldRange, newRange);
    this._breakpoints.linesInserted(newRange);
  }

  protected override onWorkingCopyChanged(): void {
    this._breakpoints.textChanged();
  }

  protected override onWorkingCopyCommitted(): void {
    this._breakpoints.textChanged();
  }

  toggleBreakpointOnCurrentLine(): void {
    if (this.loaded) this._gutter.toggleBreakpoint(this.textEditor.selection().startLine, false);
  }

  override populateLineGutterContextMenu(contextMenu: ContextMenu, lineNumber: number): void {
    if (this._scriptsPanel.continueToLocation) this._appendContinueItem(contextMenu, lineNumber);
    this._gutter.appendMenuItems(contextMenu, lineNumber);
  }

  private _appendContinueItem(contextMenu: ContextMenu, lineNumber: number): void {
    // The start of the line stands for the whole line. Where that gives no `DebuggerLocation`, the
    // item still appears but is disabled.
    const location = this._uiSourceCode.uiLocationToRawLocation(lineNumber, 0);
    const continueToHere =
      location instanceof DebuggerLocation
        ? () => this._scriptsPanel.continueToLocation?.(location)
        : undefined;
    contextMenu.appendItem(
      menuTitle('Continue to Here', 'Continue to here'),
      continueToHere,
      !continueToHere,
    );
  }

  override populateTextAreaContextMenu(contextMenu: ContextMenu, lineNumber: number): void {
    // Selected text decides which items appear: with a selection, Live Edit is not offered even
    // for a script of the debugger's project.
    const [file, selected] = [this._uiSourceCode, this._selectedText()];
    if (selected) {
      contextMenu.appendItem(menuTitle('Add to Watch', 'Add to watch'), () =>
        this._scriptsPanel.addToWatch(selected),
      );
      contextMenu.appendItem(menuTitle('Evaluate in Console', 'Evaluate in console'), () =>
        Velsor.evaluateInConsole(selected),
      );
    } else if (
      file.project().type() === projectTypes.Debugger &&
      file.contentType() === resourceTypes.Script
    ) {
      contextMenu.appendItem(menuTitle('Live Edit', 'Live edit'), () => {
        const copy = Velsor.liveEditSupport.uiSourceCodeForLiveEdit(file);
        this._scriptsPanel.showUISourceCode(copy, lineNumber);
      });
    }
    contextMenu.appendSeparator();
    super.populateTextAreaContextMenu(contextMenu, lineNumber);
  }

  /** The call frame is asked where a step could go in. */
  setExecutionLine(lineNumber: number, callFrame: DebuggerCallFrame | null): void {
    // Clearing has to come first: it resets `_execution`, and would wipe the new stop if it ran
    // after the assignment.
    this.clearExecutionLine();
    // A new object for each stop, even on the same line, since late answers are told apart by
    // identity.
    this._execution = { lineNumber, callFrame };
    this._markExecutionLine();
  }

  clearExecutionLine(): void {
    this._removeStepIntoMarkup();
    this._popover.hide();
    this.textEditor.clearExecutionLine();
    this._execution = undefined;
  }

  /** Only under the experiment, on the execution line, once the backend has named the calls. */
  stepIntoMarkup(): StepIntoMarkup | undefined {
    return this._stepIntoMarkup;
  }

  private _markExecutionLine(): void {
    const execution = this._execution;
    if (!execution || !this.loaded) return;
    this.textEditor.setExecutionLine(execution.lineNumber);
    if (!experimentsSettings.stepIntoSelection.isEnabled() || !this._scriptsPanel.doStepIntoSelection) return;
    execution.callFrame?.getStepIntoLocations(locations => {
      // The page may have gone on or stopped elsewhere since the question, and these marks would
      // then lie over the wrong code.
      if (this._execution !== execution) return;
      // If the text is loaded again during one stop, two answers pass the check above, and the
      // highlights of the first would be left behind.
      this._removeStepIntoMarkup();
      this._stepIntoMarkup = StepIntoMarkup.create(this.textEditor, locations);
      this._stepIntoMarkup?.show();
    });
  }

  private _removeStepIntoMarkup(): void {
    this._stepIntoMarkup?.dispose();
    this._stepIntoMarkup = undefined;
  }

  private _selectedText(): string {
    // A selection dragged upwards has its start after its end, hence `normalize`.
    return this.textEditor.copyRange(this.textEditor.selection().normalize());
  }

  private _evaluateSelection(): boolean {
    const selected = this._selectedText();
    if (selected) Velsor.evaluateInConsole(selected);
    return Boolean(selected);
  }

  private _addSelectionToWatch(): boolean {
    const selected = this._selectedText();
    if (selected) this._scriptsPanel.addToWatch(selected);
    return Boolean(selected);
  }

  private _consoleMessageAdded({ data }: VelsorEvent<PresentationMessage>): void {
    // A message skipped here is not lost: loading adds those that the file holds.
    if (this.loaded) this.addMessageToSource(data.lineNumber, data.originalMessage);
  }

  private _consoleMessageRemoved({ data }: VelsorEvent<PresentationMessage>): void {
    if (this.loaded) this.removeMessageFromSource(data.lineNumber, data.originalMessage);
  }

  private _onKeyDown(event: KeyboardEvent): void {
    if (event.key !== 'Escape') return;
    // One press undoes one thing, the popover before the round of step-into marks. A press that
    // undoes neither is left for the editor.
    if (this._popover.isVisible()) this._popover.hide();
    else if (this._stepIntoMarkup && KeyboardShortcut.eventHasCtrlOrMeta(event))
      this._stepIntoMarkup.stopIteratingSelection();
    else return;
    consume(event);
  }

  /** The editor must not see the press: it would draw the line anew, and no click would follow. */
  private _onMouseDownAndClick(event: MouseEvent): void {
    const markup = this._stepIntoMarkup;
    // Zero is the first mark, so the test below is against `undefined` and not for falsiness.
    // Without marks, the optional call gives `undefined` too, and the event goes on to the editor.
    const index = markup?.findItemByCoordinates(event.clientX, event.clientY);
    if (!markup || index === undefined) return;
    if (event.type === 'mousedown') consume(event, true);
    else this._scriptsPanel.doStepIntoSelection?.(markup.getRawPosition(index));
  }
}
