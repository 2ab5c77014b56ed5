import type { DebuggerCallFrame } from '../../debugger/call-frame.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import type { SourceFrame } from '../../source-view/frame/source-frame.ts';
import { isUserTyping } from '../../ui/input/typing.ts';
import { isUserActing } from '../../ui/input/user-input.ts';
import type { LiveLocation, UILocation } from '../../workspace/locations.ts';
import { showsRunningCode } from '../../workspace/script-file.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { JavaScriptSourceFrame } from '../editor/script/javascript-source-frame.ts';
import type { StepIntoMarkup } from '../editor/script/step-into-markup.ts';
import type { SourceEditors } from '../files/source-editors.ts';

/**
 * Marks the line at which a call frame stands, wherever mappings move it. The line is brought into view once, and again
 * when its source becomes known; else the mark moves quietly, until the user asks for something that leads to a new place.
 */
export class ExecutionLine {
  /** The one that has the mark. */
  private _frame: JavaScriptSourceFrame | undefined;
  private _location: LiveLocation | undefined;
  private _wasRevealed = false;
  /** In which the present frame's line was brought into view. */
  private _shownFile: UISourceCode | undefined;
  /** It was in that file's plain text; the pretty one may be still to come. */
  private _wasShownPlain = false;
  /** Whether the caret may be moved in the frame that shows the next place. */
  private _takesCaretAlong = (_frame: SourceFrame) => false;

  constructor(protected readonly _editors: SourceEditors) {}

  follow(callFrame: DebuggerCallFrame): void {
    this.clear();
    this._location = callFrame.createLiveLocation(location => this._moveTo(location, callFrame));
  }

  clear(): void {
    this._location?.dispose();
    this._location = undefined;
    this._shownFile = undefined;
    this._removeMark();
  }

  revealNext(): void {
    this._wasRevealed = false;
    this._takesCaretAlong = () => false;
  }

  /** As `revealNext`, and the caret goes there too; unless the user has moved it by then, or written something. */
  goToNext(): void {
    this._wasRevealed = false;
    const frameNow = this._editors.container.visibleView;
    const caretNow = String(frameNow?.textEditor.selection());
    this._takesCaretAlong = frame => frame !== frameNow || String(frame.textEditor.selection()) === caretNow;
  }

  stepIntoMarkup(): StepIntoMarkup | undefined {
    return this._frame?.stepIntoMarkup();
  }

  private _moveTo(location: UILocation, callFrame: DebuggerCallFrame): void {
    this._removeMark();
    const frame = this._editors.viewForFile(location.uiSourceCode);
    if (frame instanceof JavaScriptSourceFrame) this._frame = frame;
    this._frame?.setExecutionLine(location.lineNumber, callFrame);
    this._reveal(location);
  }

  private _removeMark(): void {
    this._frame?.clearExecutionLine();
    this._frame = undefined;
  }

  /** Called for every place that the mark comes to. */
  protected _reveal({ uiSourceCode, lineNumber }: UILocation): void {
    if (this._wasRevealed && !this._isBetterPlace(uiSourceCode)) return;
    this._wasRevealed = true;
    // While a page loads, the other files that were open are still to come.
    const frame = this._editors.showFile(uiSourceCode, false);
    this._shownFile = uiSourceCode;
    this._wasShownPlain = !uiSourceCode.showsFormattedText();
    frame.revealLine(lineNumber);
    if (this._takesCaretAlong(frame)) frame.setSelection(TextRange.createFromLocation(lineNumber, 0));
    // Whoever has chosen a frame wants to read its code. A pause may find the user typing.
    if (isUserActing() && !isUserTyping()) frame.focus();
  }

  /**
   * Whether the line has left a text that shows the running code, and in which the user still is: its source has become
   * known, or the pretty text. An edit takes the line away as well, but the user stays with the text.
   */
  private _isBetterPlace(file: UISourceCode): boolean {
    const shown = this._shownFile;
    if (shown === file)
      return this._wasShownPlain && file.showsFormattedText() && this._editors.currentFile === file;
    if (!shown || !showsRunningCode(shown.scriptFile())) return false;
    // A script's own copy may have given way to the file of its address.
    return this._editors.currentFile?.url === shown.url;
  }
}
