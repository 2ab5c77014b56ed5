import { Velsor } from '../../foundation/velsor.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import type { FormatterLocation, FormatterSourceMapping } from '../../workspace/formatter-source-mapping.ts';
import type { ScriptFile } from '../../workspace/script-file.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { isGivenUp } from '../../workspace/unsaved-edits.ts';
import type { DebuggerLocation } from '../debugger-location.ts';
import type { Script } from '../script.ts';
import { isSnippet } from '../snippets/snippets-project-delegate.ts';
import type { URLLocation } from './backend-places.ts';
import { Breakpoint } from './breakpoint.ts';
import type { BreakpointManager } from './breakpoint-manager.ts';
import { ChangedText } from './changed-text.ts';

/** Where an editor has taken the breakpoints with their lines. */
export type MarkedLines = ReadonlyMap<Breakpoint, number>;

/**
 * The breakpoints of one file, whether that is here or not. They stand on lines of its saved text, and go with these
 * whenever that text changes, whoever has changed it. Those of a snippet keep the numbers of their lines.
 */
export class FileBreakpoints {
  /** While it is in the workspace. */
  uiSourceCode: UISourceCode | null = null;
  readonly breakpoints = new Set<Breakpoint>();
  private _scriptFile: ScriptFile | null = null;
  /** A text that has gone, while the one in its place has not come yet: the lines are still counted in it. */
  private _formerText: string | undefined;
  private _isOriginalAwaited = false;
  private _isRunningTextAwaited = false;
  /** From the saved text to the one that the page runs. */
  private _toRunningText: ChangedText | undefined;

  constructor(private readonly _manager: BreakpointManager) {}

  fileAdded(file: UISourceCode): void {
    this.uiSourceCode = file;
    file.addEventListener('SourceMappingChanged', this._mappingChanged, this);
    file.addEventListener('FormattedChanged', this._formattedChanged, this);
    file.addEventListener('WorkingCopyChanged', this._workingCopyChanged, this);
    file.addEventListener('WorkingCopyCommitted', this._pageTextKnown, this);
    file.addEventListener('TitleChanged', this._renamed, this);
    this._followScriptFile(file.scriptFile());
    this._update();
    // What another program makes of a folder's file can only be followed from the text before.
    const isFollowed =
      this._formerText !== undefined || (!isSnippet(file) && file.project().canSetFileContent());
    if (!isFollowed && !this._hasPrettyLines()) return;
    file.requestContent(() => {
      const [before, text] = [this._formerText, file.plainContent()];
      if (this.uiSourceCode !== file || text === null) return;
      if (before === undefined) {
        this._countInPrettyText();
        return;
      }
      this._formerText = undefined;
      this._manager.changeTogether(() => {
        this._follow(before, text, undefined, true);
        this.send();
      });
    });
  }

  fileLeft(): void {
    const file = this.uiSourceCode!;
    // A page that is loaded again brings the text without what was edited here. Nobody else's changes can be followed.
    const isFollowed = file.history.length > 0 || file.project().canSetFileContent();
    if (isFollowed && !isSnippet(file)) this._formerText ??= file.plainContent() ?? undefined;
    this.uiSourceCode = null;
    this._manager.changeTogether(() => {
      if (isGivenUp(file)) this._dropDrafts();
      for (const breakpoint of this.breakpoints) breakpoint._fileLeft();
    });
    file.removeEventListener('SourceMappingChanged', this._mappingChanged, this);
    file.removeEventListener('FormattedChanged', this._formattedChanged, this);
    file.removeEventListener('WorkingCopyChanged', this._workingCopyChanged, this);
    file.removeEventListener('WorkingCopyCommitted', this._pageTextKnown, this);
    file.removeEventListener('TitleChanged', this._renamed, this);
    this._followScriptFile(null);
  }

  /**
   * `marks` where an editor has the new text. With `keepsDrafts` the one before goes on as unsaved text, or may come
   * back.
   */
  savedTextChanged(before: string | null, marks: MarkedLines | undefined, keepsDrafts: boolean): void {
    const file = this.uiSourceCode!;
    const [countedIn, text] = [this._formerText ?? before, file.plainContent()];
    if (text === null || isSnippet(file) || this._isOriginalAwaited) return;
    if (countedIn === null) {
      this._followOriginal();
      return;
    }
    // The file has gone, or another program has only begun to write it.
    const isAwaited = text === '' && keepsDrafts;
    this._formerText = isAwaited ? countedIn : undefined;
    // The backend has to wait until it is clear which text the page runs.
    this._manager.changeTogether(() => {
      if (isAwaited) this._updateLocations();
      else this._follow(countedIn, text, marks, keepsDrafts);
    });
  }

  /** Nobody had looked at the text when it was changed. */
  private _followOriginal(): void {
    const file = this.uiSourceCode!;
    // That of a folder is overwritten by now.
    if (file.project().canSetFileContent()) return;
    this._isOriginalAwaited = true;
    file.requestOriginalContent(original => {
      this._isOriginalAwaited = false;
      const text = file.plainContent();
      if (this.uiSourceCode !== file || original === null || text === null) return;
      this._manager.changeTogether(() => {
        this._follow(original, text);
        this.send();
      });
    });
  }

  /** In which the lines are counted. */
  private _savedText(): string | null {
    return this._formerText ?? this.uiSourceCode?.plainContent() ?? null;
  }

  /** Whether the file shows another text than the one in which the lines are counted, which may come again. */
  isTextAwaited(): boolean {
    const text = this.uiSourceCode?.workingCopy() ?? null;
    return this._formerText !== undefined && text !== null && text !== this._formerText;
  }

  /** Where they stand in an unsaved text. */
  linesIn(text: string): Map<Breakpoint, number> {
    const changes = new Map<string, ChangedText>();
    const lines = new Map<Breakpoint, number>();
    for (const breakpoint of this.breakpoints) {
      const before = breakpoint._draft ?? this._savedText() ?? text;
      const change = changes.get(before) ?? new ChangedText(before, text);
      changes.set(before, change);
      const position = breakpoint._position && change.newPosition(breakpoint._position);
      if (position) lines.set(breakpoint, position[0]);
    }
    return lines;
  }

  /** The line is one of the text that the file shows now. */
  create(lineNumber: number, condition: string, enabled: boolean): Breakpoint {
    const file = this.uiSourceCode!;
    const isPretty = file.showsFormattedText();
    const breakpoint = new Breakpoint(this._manager, this, isPretty, lineNumber, condition, enabled);
    this.breakpoints.add(breakpoint);
    if (isPretty) breakpoint._countInPrettyText(file.formatterMapping());
    if (!file.isDirty() || isSnippet(file)) return breakpoint;
    const text = file.workingCopy() ?? '';
    const position = new ChangedText(text, file.plainContent() ?? '').newPosition([lineNumber, 0]);
    if (position) breakpoint._moveTo(position);
    else breakpoint._moveToDraft(text);
    return breakpoint;
  }

  isOf(script: Script): boolean {
    const file = this.uiSourceCode;
    if (!file || script.sourceURL) return file?.url === script.sourceURL;
    const location = file.plainPositionToRawLocation(0, 0) as DebuggerLocation | null;
    return location?.scriptId === script.scriptId;
  }

  /**
   * Where the page has the code of a position in the saved text: null when it does not have it, and undefined when that
   * cannot be told now. With `isGuessed` the page counts as running the saved text until it is known to run another.
   */
  codeAt(position: FormatterLocation, isGuessed: boolean): DebuggerLocation | URLLocation | null | undefined {
    const file = this.uiSourceCode;
    const scriptFile = file?.scriptFile();
    if (!file?.hasSourceMapping()) return undefined;
    const running = scriptFile?.runningText() ?? null;
    if (running === null && scriptFile?.runsOtherText() && !isGuessed) {
      this._awaitRunningText();
      return undefined;
    }
    const found = running === null ? position : this._positionIn(running, position);
    if (!found) return null;
    const [lineNumber, columnNumber] = found;
    const location = file.plainPositionToRawLocation(lineNumber, columnNumber) as DebuggerLocation | null;
    return location ?? (file.url ? { url: file.url, lineNumber, columnNumber } : undefined);
  }

  private _awaitRunningText(): void {
    const file = this.uiSourceCode!;
    const location = file.plainPositionToRawLocation(0, 0) as DebuggerLocation | null;
    const script = location && this._manager._debuggerModel.scriptForId(location.scriptId);
    if (!script || this._isRunningTextAwaited) return;
    this._isRunningTextAwaited = true;
    script.requestContent(text => {
      this._isRunningTextAwaited = false;
      if (text !== null && this.uiSourceCode === file) this.send();
    });
  }

  private _positionIn(running: string, position: FormatterLocation): FormatterLocation | undefined {
    const saved = this._savedText() ?? running;
    if (!this._toRunningText?.isBetween(saved, running))
      this._toRunningText = new ChangedText(saved, running);
    return this._toRunningText.newOrReplacedPosition(position);
  }

  /** The backend gets what it lacks. With `isRenewed` it has lost all, or has other code. */
  send(isRenewed = false): void {
    this._manager.changeTogether(() => {
      for (const breakpoint of this.breakpoints) breakpoint._updateInDebugger(isRenewed);
    });
  }

  private _update(): void {
    this._manager.changeTogether(() => {
      this._updateLocations();
      this.send();
    });
  }

  private _updateLocations(): void {
    for (const breakpoint of this.breakpoints) breakpoint._updateLocations();
  }

  /** `marks` where an editor has taken them to their lines. With `keepsDrafts` those without one wait for it. */
  private _follow(before: string, text: string, marks?: MarkedLines, keepsDrafts = false): void {
    this._followUnseen(before);
    const change = new ChangedText(before, text);
    const fromDraft = (draft: string) => (keepsDrafts ? new ChangedText(draft, text) : undefined);
    const taken = new Set<number>();
    for (const breakpoint of [...this.breakpoints]) {
      const { _position: position, _draft: draft, isOfPrettyText } = breakpoint;
      if (!position) continue;
      let newPosition = (draft === undefined ? change : fromDraft(draft))?.newOrReplacedPosition(position);
      if (marks) {
        const line = marks.get(breakpoint);
        const column = newPosition && newPosition[0] === line ? newPosition[1] : 0;
        newPosition = line === undefined ? undefined : [line, column];
      }
      if (newPosition && (isOfPrettyText || !taken.has(newPosition[0]))) {
        if (!isOfPrettyText) taken.add(newPosition[0]);
        breakpoint._moveTo(newPosition);
      } else if (!keepsDrafts) breakpoint._leave();
      else if (draft === undefined) breakpoint._moveToDraft(before);
    }
    this._countInPrettyText();
    this._updateLocations();
  }

  private _hasPrettyLines(): boolean {
    return [...this.breakpoints].some(breakpoint => breakpoint.isOfPrettyText);
  }

  /** That is not shown, but its lines are what is stored. */
  private _countInPrettyText(): void {
    const file = this.uiSourceCode!;
    const text = file.plainContent();
    if (text === null || file.formatted() || !this._hasPrettyLines()) return;
    this._prettyPrint(text, mapping => {
      if (file.plainContent() !== text || file.formatted()) return;
      this._take(mapping);
      this._update();
    });
  }

  /** Of lines in a pretty text that this window has not shown, nobody has known yet where they were in the plain one. */
  private _followUnseen(before: string): void {
    const unseen = [...this.breakpoints].filter(breakpoint => !breakpoint._position);
    if (!unseen.length) return;
    this._prettyPrint(before, mapping => {
      const change = new ChangedText(before, this.uiSourceCode!.plainContent() ?? before);
      this._manager.changeTogether(() => {
        for (const breakpoint of unseen) {
          if (breakpoint._position) continue;
          const position = change.newOrReplacedPosition(mapping.formattedToOriginal(breakpoint.lineNumber()));
          if (position) breakpoint._moveTo(position);
          else breakpoint._leave();
        }
        this._countInPrettyText();
        this._update();
      });
    });
  }

  private _prettyPrint(text: string, take: (mapping: FormatterSourceMapping) => void): void {
    const file = this.uiSourceCode!;
    const formatter = Velsor.createFormatter?.(file.contentType());
    if (formatter)
      formatter.formatContent(file.highlighterType(), text, (_, mapping) => {
        if (this.uiSourceCode === file) take(mapping);
      });
    // It comes with the Sources panel.
    else
      Velsor.scrutorView?.withPanel('sources', () => {
        if (this.uiSourceCode === file) this._prettyPrint(text, take);
      });
  }

  private _take(mapping: FormatterSourceMapping): void {
    this._manager.changeTogether(() => {
      for (const breakpoint of this.breakpoints) breakpoint._countInPrettyText(mapping);
    });
  }

  private _renamed({ data: formerURI }: VelsorEvent<string>): void {
    this._manager._fileRenamed(formerURI, this.uiSourceCode!.uri());
  }

  private _mappingChanged(): void {
    this._followScriptFile(this.uiSourceCode!.scriptFile());
    this.send(true);
  }

  private _formattedChanged(): void {
    const file = this.uiSourceCode!;
    if (file.showsFormattedText()) this._take(file.formatterMapping());
    this._update();
  }

  /** What stands in an unsaved text alone goes with that. */
  private _workingCopyChanged(): void {
    if (!this.uiSourceCode!.isDirty()) this._manager.changeTogether(() => this._dropDrafts());
  }

  private _dropDrafts(): void {
    for (const breakpoint of [...this.breakpoints]) if (breakpoint._draft !== undefined) breakpoint._leave();
  }

  private _followScriptFile(scriptFile: ScriptFile | null): void {
    this._scriptFile?.removeEventListener('DidMergeToVM', this._pageTextKnown, this);
    this._scriptFile = scriptFile;
    scriptFile?.addEventListener('DidMergeToVM', this._pageTextKnown, this);
  }

  private _pageTextKnown(): void {
    this.send();
  }
}
