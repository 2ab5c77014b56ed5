import type { Breakpoint } from '../../../debugger/breakpoints/breakpoint.ts';
import type { MarkedLines, MarkLender } from '../../../debugger/breakpoints/breakpoint-manager.ts';
import { isSnippet } from '../../../debugger/snippets/snippets-project-delegate.ts';
import type { TextRange } from '../../../foundation/text/text-range.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import type { VelsorEvent } from '../../../foundation/velsor-object.ts';
import type { SourceFrame } from '../../../source-view/frame/source-frame.ts';
import type { ScriptFile } from '../../../workspace/script-file.ts';
import type { UISourceCode } from '../../../workspace/ui-source-code.ts';
import { BreakpointMarks } from './breakpoint-marks.ts';

/**
 * Shows the breakpoints of a file in its frame's gutter. The manager knows their lines in the saved text; only while the
 * text is unsaved do the marks go with their lines by themselves, and whoever saves it asks where they are.
 *
 * While the text is not the one that the page runs the marks are muted. Snippets are never muted, and keep the numbers
 * of their lines.
 */
export class FrameBreakpoints implements MarkLender {
  private readonly _manager = Velsor.breakpointManager;
  private readonly _marks: BreakpointMarks;
  private readonly _isSnippet: boolean;
  private _scriptFile: ScriptFile | null = null;
  /** The saved text that the editor has heard of. */
  private _savedText: string | null = null;
  /** The marks stand in an unsaved text. */
  private _areLent = false;

  constructor(
    readonly file: UISourceCode,
    private readonly _frame: Pick<SourceFrame, 'loaded' | 'textEditor'>,
  ) {
    this._marks = new BreakpointMarks(_frame.textEditor);
    this._isSnippet = isSnippet(file);
    this._manager.addEventListener('file-changed', this._fileChanged, this);
    this._manager.lendMarks(this);
    file.addEventListener('SourceMappingChanged', this._updateScriptFile, this);
    file.addEventListener('CodeReplaced', this._update, this);
    this._updateScriptFile();
  }

  dispose(): void {
    this._manager.removeEventListener('file-changed', this._fileChanged, this);
    this._manager.takeBackMarks(this);
    this.file.removeEventListener('SourceMappingChanged', this._updateScriptFile, this);
    this.file.removeEventListener('CodeReplaced', this._update, this);
    this._followScriptFile(null);
  }

  get isMuted(): boolean {
    return !this._isSnippet && (this.file.isDirty() || this._isOtherCode());
  }

  marksIn(text: string): MarkedLines | undefined {
    return this._areLent && this._frame.textEditor.text() === text ? new Map(this._marks.lines()) : undefined;
  }

  /** By others than the user, or in its other form. */
  textWasSet(): void {
    if (this._isUnsaved()) this._findLost();
    this.textChanged();
    this._scriptFile?.checkMapping();
  }

  /** A line that was cut and is pasted, here or elsewhere, has come without its breakpoints. */
  linesInserted({ startLine, endLine }: TextRange): void {
    if (this._areLent && startLine < endLine) this._findLost();
  }

  private _findLost(): void {
    const marks = new Map<Breakpoint, number>();
    const doubled = new Set<Breakpoint>();
    for (const [breakpoint, line] of this._marks.lines()) {
      if (marks.has(breakpoint)) doubled.add(breakpoint);
      marks.set(breakpoint, line);
    }
    const isLost = (breakpoint: Breakpoint) => !marks.has(breakpoint) || doubled.has(breakpoint);
    const lost = this._manager.breakpointsSetIn(this.file).filter(isLost);
    if (!lost.length) return;
    const found = this._manager.linesIn(this._frame.textEditor.text(), this);
    for (const breakpoint of lost) {
      const line = found.get(breakpoint);
      if (line !== undefined) marks.set(breakpoint, line);
    }
    this._marks.show(marks, true);
  }

  /** The editor and the file have the same text again, saved or not. */
  textChanged(): void {
    if (!this._frame.loaded) return;
    this._savedText = this.file.content();
    this._areLent = this._isUnsaved();
    this._update();
  }

  private _isUnsaved(): boolean {
    return !this._isSnippet && this.file.isDirty();
  }

  /** Whether the page runs another text. What it runs of a snippet or of an editable copy is not looked at. */
  private _isOtherCode(): boolean {
    const { file } = this;
    return (
      file.isCodeReplaced() || (file.hasSourceMapping() && Boolean(this._scriptFile?.hasDivergedFromVM()))
    );
  }

  private _update(): void {
    // Of another text the editor may have yet to hear: its lines are not those that it shows.
    const isInStep = this._savedText === this.file.content() && this._areLent === this._isUnsaved();
    if (!this._frame.loaded || !isInStep) return;
    if (this._areLent) this._showLent();
    else this._showSaved();
  }

  private _showLent(): void {
    const lines = this._marks.lines();
    for (const [breakpoint, line] of lines)
      if (breakpoint.isGone() && breakpoint.uiSourceCode() === this.file)
        breakpoint.returnWith(line, this._frame.textEditor.text());
    this._marks.show(lines, true);
  }

  private _showSaved(): void {
    const lines = new Map<Breakpoint, number>();
    for (const breakpoint of this._manager.breakpointsSetIn(this.file)) {
      const line = breakpoint.primaryLine();
      if (line !== undefined) lines.set(breakpoint, line);
    }
    if (this.isMuted) {
      this._marks.show(lines, true);
      return;
    }
    const locations = this._manager.breakpointLocationsForUISourceCode(this.file);
    const shown = locations.map(({ breakpoint, uiLocation }) => [breakpoint, uiLocation.lineNumber] as const);
    this._marks.show(lines, false, shown);
  }

  private _fileChanged({ data }: VelsorEvent<UISourceCode>): void {
    if (data === this.file) this._update();
  }

  private _updateScriptFile(): void {
    this._followScriptFile(this.file.scriptFile());
    this._update();
    if (this._frame.loaded) this._scriptFile?.checkMapping();
  }

  private _followScriptFile(scriptFile: ScriptFile | null): void {
    this._scriptFile?.removeEventListener('DidDivergeFromVM', this._update, this);
    this._scriptFile?.removeEventListener('DidMergeToVM', this._update, this);
    this._scriptFile = scriptFile;
    scriptFile?.addEventListener('DidDivergeFromVM', this._update, this);
    scriptFile?.addEventListener('DidMergeToVM', this._update, this);
  }
}
