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
  /** From where the user has gone on. */
  private _start: StartingPlace | undefined;
  /** Whether the caret goes to the next place within the file, too. */
  private _movesCaret = false;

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
    this._start = undefined;
  }

  /**
   * As `revealNext`, and the caret goes there too, with the keys if the text has them; unless the user has moved it by
   * then, or written something.
   */
  goToNext(): void {
    this.runToNext();
    this._movesCaret = true;
  }

  /** As `goToNext`, but within the file the caret stays: while the page runs, the user may write on there. */
  runToNext(): void {
    this._wasRevealed = false;
    this._start = new StartingPlace(this._editors);
    this._movesCaret = false;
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
    const isLateText = this._wasRevealed;
    if (isLateText && !this._isBetterPlace(uiSourceCode)) return;
    this._wasRevealed = true;
    const frameBefore = this._editors.container.visibleView;
    const isCaretThere = Boolean(this._start?.hasCaret());
    const isUserThere = isCaretThere && Boolean(this._start?.hasKeys());
    // While a page loads, the other files that were open are still to come.
    const frame = this._editors.showFile(uiSourceCode, false);
    this._shownFile = uiSourceCode;
    this._wasShownPlain = !uiSourceCode.showsFormattedText();
    frame.revealLine(lineNumber);
    const isNewText = isLateText || frame !== frameBefore || !frame.loaded;
    if (isNewText || (isCaretThere && this._movesCaret))
      frame.setSelection(TextRange.createFromLocation(lineNumber, 0));
    // Whoever has chosen a frame wants to read its code. A pause may find the user typing, and leads nobody else in here.
    if (isUserThere || (isUserActing() && !isUserTyping())) frame.focus();
    // From here the line may go on to its source.
    if (isCaretThere) this._start = new StartingPlace(this._editors);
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

/** Where the user is in the visible file, to know later whether they are still there. */
class StartingPlace {
  private readonly _frame: SourceFrame | undefined;
  /** None while the text is on its way. */
  private readonly _caret: string | undefined;
  /** If it has the keys. It is another element each time that the editor comes on screen. */
  private _text: Element | undefined;

  constructor(private readonly _editors: SourceEditors) {
    this._frame = _editors.container.visibleView;
    if (this._frame?.loaded) this._caret = caretOf(this._frame);
    this._text = _editors.focusedText();
    // Whoever writes goes on with that, also when they have just taken a letter back.
    this._text?.addEventListener('input', () => (this._text = undefined), { once: true });
  }

  /** Also false when the user has written there. */
  hasCaret(): boolean {
    const frame = this._editors.container.visibleView;
    if (!frame || frame !== this._frame) return false;
    if (this._caret !== undefined) return caretOf(frame) === this._caret;
    // The text has come since, with the caret where it was to be.
    const editor = frame.textEditor;
    return editor.isClean() && String(editor.selection()) === String(editor.lastSelection());
  }

  /** Keys that were elsewhere at first do not count. */
  hasKeys(): boolean {
    return this._text !== undefined && this._text === this._editors.focusedText();
  }
}

/** With the text of its line: Delete changes that, and leaves the caret where it is. */
function caretOf({ textEditor }: SourceFrame): string {
  const selection = textEditor.selection();
  return `${selection} ${textEditor.line(selection.endLine)}`;
}
