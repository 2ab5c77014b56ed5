import type { Breakpoint } from '../../../debugger/breakpoints/breakpoint.ts';
import type { BreakpointLocation } from '../../../debugger/breakpoints/breakpoint-manager.ts';
import { lineFollower } from '../../../foundation/text/text-comparison.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import type { VelsorEvent } from '../../../foundation/velsor-object.ts';
import type { SourceFrame } from '../../../source-view/frame/source-frame.ts';
import type { ScriptFile } from '../../../workspace/script-file.ts';
import type { UISourceCode } from '../../../workspace/ui-source-code.ts';
import { isSnippet } from '../../navigator/snippets-navigator-view.ts';
import { BreakpointMarks, type MarkedLines } from './breakpoint-marks.ts';

/**
 * Keeps the marks in a frame's gutter and the breakpoints of its file in step.
 *
 * As a rule the marks follow the breakpoints. While the text is not the one that the page runs they are muted:
 * they go with their lines, and once the texts agree again the breakpoints are set anew where the marks stand.
 * Snippets are never muted.
 */
export class FrameBreakpoints {
  private readonly _manager = Velsor.breakpointManager;
  private readonly _marks: BreakpointMarks;
  private readonly _isSnippet: boolean;
  /** Where the marks stand in the committed text, which comes back when edits are discarded. */
  private _uneditedMarks: MarkedLines = new Map();
  private _scriptFile: ScriptFile | null = null;
  private _isMuted = false;
  /** While muted: the committed text is still the one in which the breakpoints were counted. */
  private _isTextKept = false;

  constructor(
    private readonly _file: UISourceCode,
    private readonly _frame: Pick<SourceFrame, 'loaded' | 'textEditor'>,
  ) {
    this._marks = new BreakpointMarks(_frame.textEditor);
    this._isSnippet = isSnippet(_file);
    this._manager.addEventListener('breakpoint-added', this._breakpointChanged, this);
    this._manager.addEventListener('breakpoint-removed', this._breakpointChanged, this);
    _file.addEventListener('SourceMappingChanged', this._updateScriptFile, this);
    this._updateScriptFile();
  }

  dispose(): void {
    this._manager.removeEventListener('breakpoint-added', this._breakpointChanged, this);
    this._manager.removeEventListener('breakpoint-removed', this._breakpointChanged, this);
    this._file.removeEventListener('SourceMappingChanged', this._updateScriptFile, this);
    this._followScriptFile(null);
  }

  get isMuted(): boolean {
    return this._isMuted;
  }

  /** The editor has a new text, and with it no marks. */
  textWasSet(): void {
    // A file may have been edited before it had a frame: then its saved text comes first.
    if (this._isOtherCode() && !(this._isMuted && this._file.isDirty())) this._muteSaved();
    else if (this._isMuted) this._marks.show(this._uneditedMarks, true);
    else this._showBreakpoints();
    this._scriptFile?.checkMapping();
  }

  /**
   * For a text that is not made by typing: the marks stay with the lines that it keeps. The breakpoints follow when
   * the file has told what became of its text.
   */
  keepLines(showText: () => void): void {
    const { textEditor } = this._frame;
    if (!this._isMuted) this._markAbsent();
    const [marks, oldText] = [this._marks.lines(), textEditor.text()];
    showText();
    const newLineOf = lineFollower(oldText, textEditor.text());
    const kept: MarkedLines = new Map();
    for (const [line, breakpoint] of marks) {
      const newLine = this._isGuest(breakpoint) ? undefined : newLineOf(line);
      if (newLine !== undefined) kept.set(newLine, breakpoint);
    }
    this._isMuted = true;
    this._marks.show(kept, true);
  }

  /** The text that was edited here goes with its page, and breakpoints that come back were counted in it. */
  private _leaveLostText(): void {
    const [file, manager] = [this._file, this._manager];
    const follow = (lostText: string | null) => (text: string) => lineFollower(lostText ?? '', text);
    manager.moveOnReturn(file, false, follow(file.plainContent()));
    if (file.showsFormattedText()) manager.moveOnReturn(file, true, follow(file.content()));
  }

  private _removeAll(): void {
    this._uneditedMarks = new Map();
    this._marks.show(this._uneditedMarks, false);
    for (const breakpoint of this._manager.breakpointsForUISourceCode(this._file))
      if (!this._isGuest(breakpoint)) breakpoint.remove();
  }

  /** Those of a file that is being edited show in its script's file meanwhile, and are not that one's. */
  private _isGuest(breakpoint: Breakpoint): boolean {
    const owner = breakpoint.uiSourceCode();
    return owner !== this._file && Boolean(owner?.scriptFile()?.hasDivergedFromVM());
  }

  /** A line that was cut and is pasted back, or pasted over itself, has come without its mark. */
  editsTakenBack(): void {
    this._marks.show(this._uneditedMarks, this._isMuted);
  }

  workingCopyChanged(): void {
    // A snippet's breakpoints keep their line numbers, so its marks must not wander with the text.
    if (this._isSnippet) {
      this._restore();
      this._showBreakpoints();
    } else if (this._file.isDirty() && !this._scriptFile) this._mute();
    else if (!this._file.isDirty() && !this._isOtherCode()) this._restore();
  }

  workingCopyCommitted(): void {
    this._isTextKept = false;
    if (this._isMuted) this._uneditedMarks = this._marks.lines();
    if (!this._isOtherCode()) this._restore();
    else if (this._isMuted) this._manager.followSavedText(this._file, this._uneditedMarks);
  }

  /** Whether the page runs another text. What it runs of a snippet or of an editable copy is not looked at. */
  private _isOtherCode(): boolean {
    if (this._isSnippet || !this._file.hasSourceMapping()) return false;
    return Boolean(this._scriptFile?.hasDivergedFromVM());
  }

  private _breakpointChanged({ data }: VelsorEvent<BreakpointLocation>): void {
    if (this._isMuted && data.breakpoint.isRemoved()) this._forgetMuted(data.breakpoint);
    const { uiSourceCode, lineNumber: line } = data.uiLocation;
    if (uiSourceCode !== this._file || !this._frame.loaded || this._ignoresBreakpointEvents()) return;
    const breakpoint = this._manager.findBreakpoint(this._file, line);
    if (!breakpoint) {
      this._uneditedMarks.delete(line);
      this._marks.remove(line);
      return;
    }
    this._uneditedMarks.set(line, breakpoint);
    this._marks.add(line, breakpoint, false);
  }

  /** It may show in another file by now, and its marks on other lines: else it would return with them. */
  private _forgetMuted(removed: Breakpoint): void {
    for (const [line, breakpoint] of this._marks.lines())
      if (breakpoint === removed) this._marks.remove(line);
    for (const [line, breakpoint] of this._uneditedMarks)
      if (breakpoint === removed) this._uneditedMarks.delete(line);
  }

  /** When the texts part or meet, the breakpoints move to the script's own file or back; their marks stay. */
  private _ignoresBreakpointEvents(): boolean {
    if (this._isSnippet) return false;
    return (
      this._isMuted || Boolean(this._scriptFile?.isDivergingFromVM() || this._scriptFile?.isMergingToVM())
    );
  }

  private _showBreakpoints(): void {
    if (!this._frame.loaded) return;
    const locations = this._manager.breakpointLocationsForUISourceCode(this._file);
    this._uneditedMarks = new Map(
      locations.map(({ breakpoint, uiLocation }) => [uiLocation.lineNumber, breakpoint]),
    );
    this._marks.show(this._uneditedMarks, false);
  }

  /** A frame without a text has no marks by which it could restore anything. */
  private _mute(): void {
    if (this._isMuted || this._isSnippet || !this._frame.loaded) return;
    // Nobody has typed: the page has been loaded with another text, and marks may already stand on lines of that.
    if (!this._file.isDirty()) {
      this._muteSaved();
      return;
    }
    this._isMuted = true;
    this._isTextKept = true;
    this._markAbsent();
    this._marks.show(this._marks.lines(), true);
  }

  /**
   * Breakpoints of this file that show in another, by a source map, have no marks here. They need them from the first
   * edit on: without one, a breakpoint counts as gone with its line.
   */
  private _markAbsent(): void {
    const marked = this._marks.lines();
    const isMarked = new Set(marked.values());
    const absent = this._manager.breakpointsSetIn(this._file).filter(breakpoint => !isMarked.has(breakpoint));
    if (!absent.length) return;
    const newLineOf = lineFollower(this._file.content() ?? '', this._frame.textEditor.text());
    for (const breakpoint of absent) {
      const line = breakpoint.primaryLine();
      const newLine = newLineOf(line);
      this._uneditedMarks.set(line, breakpoint);
      if (newLine === undefined) continue;
      // A line that undo has brought back has the mark of a breakpoint that this one may have replaced.
      const other = marked.get(newLine);
      if (!other || other.isRemoved()) this._marks.add(newLine, breakpoint, true);
    }
  }

  /** The breakpoints show where their code is, and know their lines in the saved text, plain or pretty. */
  private _muteSaved(): void {
    this._isMuted = true;
    this._uneditedMarks = new Map(
      this._manager.breakpointsSetIn(this._file).map(breakpoint => [breakpoint.primaryLine(), breakpoint]),
    );
    this._marks.show(this._uneditedMarks, true);
  }

  private _restore(): void {
    if (!this._isMuted) return;
    this._isMuted = false;
    if (this._isTextKept) {
      this._isTextKept = false;
      this._manager.sendAbsent(this._file);
      this._showBreakpoints();
      return;
    }
    const marks = this._marks.lines();
    this._manager.changeTogether(() => {
      this._removeAll();
      // When the script has gone, they have not come back from its file.
      for (const breakpoint of marks.values()) if (!breakpoint.isRemoved()) breakpoint.remove();
      for (const [line, breakpoint] of marks)
        this._manager.restoreBreakpoint(this._file, line, breakpoint.condition(), breakpoint.enabled());
    });
    this._showBreakpoints();
  }

  private _didMergeToVM(): void {
    if (!this._isMuted) this._showBreakpoints();
    // Else the editor has yet to hear of its new text: its marks stand in the wrong one.
    else if (this._frame.textEditor.text() === this._file.workingCopy()) this._restore();
  }

  private _updateScriptFile(): void {
    const hadScriptFile = this._scriptFile !== null;
    this._followScriptFile(this._file.scriptFile());
    if (hadScriptFile && !this._scriptFile && this._file.hasUnsavedCommittedChanges()) this._leaveLostText();
    if (this._isOtherCode()) this._mute();
    else if (hadScriptFile && !this._file.isDirty()) this._restore();
    if (this._frame.loaded) this._scriptFile?.checkMapping();
  }

  private _followScriptFile(scriptFile: ScriptFile | null): void {
    this._scriptFile?.removeEventListener('DidDivergeFromVM', this._mute, this);
    this._scriptFile?.removeEventListener('DidMergeToVM', this._didMergeToVM, this);
    this._scriptFile = scriptFile;
    scriptFile?.addEventListener('DidDivergeFromVM', this._mute, this);
    scriptFile?.addEventListener('DidMergeToVM', this._didMergeToVM, this);
  }
}
