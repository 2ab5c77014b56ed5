import type { Setting, StoredBreakpoint } from '../../foundation/settings/settings.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { DebuggerModel } from '../debugger-model.ts';
import { BackendPlaces } from './backend-places.ts';
import { Breakpoint } from './breakpoint.ts';
import { BreakpointLines, type BreakpointLocation } from './breakpoint-lines.ts';
import { isStorable, readBreakpoints, readSourceFileId, sourceFileIdOf } from './breakpoint-storage.ts';
import { FileBreakpoints, type MarkedLines } from './file-breakpoints.ts';

export type { BreakpointLocation, MarkedLines };

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    breakpointManager: BreakpointManager;
  }
}

export interface BreakpointManagerEvents {
  /** Once for each place that a breakpoint gains or loses; a change of its condition or flag brings both. */
  'breakpoint-added': BreakpointLocation;
  'breakpoint-removed': BreakpointLocation;
  /** The breakpoints of the file, or those that show in it. Once for all that is changed together. */
  'file-changed': UISourceCode;
}

/** An editor with unsaved text, in which the marks go with their lines. */
export interface MarkLender {
  readonly file: UISourceCode;
  /** None when its text is another one. */
  marksIn(text: string): MarkedLines | undefined;
}

/**
 * The user's breakpoints on lines. It has one object for each, whether its file is here or not, and what is stored is
 * an image of these.
 */
export class BreakpointManager extends VelsorObject<BreakpointManagerEvents> {
  static readonly Events = {
    BreakpointAdded: 'breakpoint-added',
    BreakpointRemoved: 'breakpoint-removed',
  } as const;

  readonly _backend: BackendPlaces;
  /** By the `uri` of the file. */
  private readonly _files = new Map<string, FileBreakpoints>();
  private readonly _lines = new BreakpointLines();
  private readonly _lenders = new Set<MarkLender>();
  private _changeDepth = 0;
  private _isStoredOutdated = false;
  private readonly _changedFiles = new Set<UISourceCode>();

  constructor(
    private readonly _setting: Setting<StoredBreakpoint[]>,
    readonly _debuggerModel: DebuggerModel,
    workspace: Workspace,
  ) {
    super();
    this._backend = new BackendPlaces(_debuggerModel);
    for (const { sourceFileId, lineNumber, condition, enabled } of readBreakpoints(_setting)) {
      const { uri, isOfPrettyText } = readSourceFileId(sourceFileId);
      const file = this._breakpointsOf(uri);
      file.breakpoints.add(new Breakpoint(this, file, isOfPrettyText, lineNumber, condition, enabled));
    }
    workspace.addEventListener('UISourceCodeAdded', ({ data }) => {
      if (this._files.size) this._files.get(data.uri())?.fileAdded(data);
    });
    workspace.addEventListener('UISourceCodeRemoved', ({ data }) => this._filesLeft(file => file === data));
    workspace.addEventListener('ProjectWillReset', ({ data }) =>
      this._filesLeft(file => file.project() === data),
    );
    workspace.addEventListener('SavedTextChanged', ({ data: { uiSourceCode, before, mayReturn } }) => {
      const file = this._fileOf(uiSourceCode);
      if (!file) return;
      this.changeTogether(() => {
        const marks = this._marksIn(uiSourceCode, uiSourceCode.plainContent() ?? '');
        file.savedTextChanged(before, marks, mayReturn);
        // Editors have yet to hear of the text.
        this._changedFiles.delete(uiSourceCode);
      });
    });
    _debuggerModel.addEventListener('GlobalObjectCleared', () =>
      this.changeTogether(() => {
        for (const breakpoint of this._all()) breakpoint._pageCleared();
      }),
    );
    _debuggerModel.addEventListener('ScriptEdited', ({ data: script }) => {
      for (const file of this._files.values()) if (file.isOf(script)) file.send(true);
    });
  }

  /**
   * For a wish of the user: deactivated breakpoints become active again. A breakpoint that shows on the line is
   * changed.
   */
  setBreakpoint(
    uiSourceCode: UISourceCode,
    lineNumber: number,
    condition: string,
    enabled: boolean,
  ): Breakpoint {
    this._debuggerModel.setBreakpointsActive(true);
    return this._set(uiSourceCode, lineNumber, condition, enabled, true);
  }

  /** Like `setBreakpoint`, for one that the user had set before: deactivated breakpoints stay so. */
  restoreBreakpoint(
    uiSourceCode: UISourceCode,
    lineNumber: number,
    condition: string,
    enabled: boolean,
  ): Breakpoint {
    return this._set(uiSourceCode, lineNumber, condition, enabled, false);
  }

  private _set(
    uiSourceCode: UISourceCode,
    lineNumber: number,
    condition: string,
    enabled: boolean,
    isNew: boolean,
  ): Breakpoint {
    const file = this._fileOf(uiSourceCode) ?? this._breakpointsOf(uiSourceCode.uri());
    if (!file.uiSourceCode) file.fileAdded(uiSourceCode);
    const found =
      this.breakpointAt(uiSourceCode, lineNumber) ??
      [...file.breakpoints].find(breakpoint => breakpoint.primaryLine() === lineNumber);
    if (found) {
      found._change(condition, enabled);
      return found;
    }
    const breakpoint = file.create(lineNumber, condition, enabled);
    this.changeTogether(() => breakpoint._begin(isNew));
    return breakpoint;
  }

  /** One that shows on the line. */
  findBreakpoint(uiSourceCode: UISourceCode, lineNumber: number): Breakpoint | null {
    return this._lines.first(uiSourceCode, lineNumber);
  }

  /** As `findBreakpoint`, else the one that was set on the line, wherever that has led. */
  breakpointAt(uiSourceCode: UISourceCode, lineNumber: number): Breakpoint | null {
    const isOfLine = (breakpoint: Breakpoint) =>
      breakpoint.primaryLine() === lineNumber && !breakpoint.isRefused();
    const shown = this.findBreakpoint(uiSourceCode, lineNumber);
    return this.breakpointsSetIn(uiSourceCode).find(isOfLine) ?? shown;
  }

  /** Wherever they show. */
  breakpointsSetIn(uiSourceCode: UISourceCode): Breakpoint[] {
    return [...(this._fileOf(uiSourceCode)?.breakpoints ?? [])];
  }

  /** From the top down, each once for every place where it shows. */
  breakpointsForUISourceCode(uiSourceCode: UISourceCode): Breakpoint[] {
    return this._lines.inFile(uiSourceCode).map(({ breakpoint }) => breakpoint);
  }

  allBreakpoints(): Breakpoint[] {
    return this._lines.all().map(({ breakpoint }) => breakpoint);
  }

  breakpointLocationsForUISourceCode(uiSourceCode: UISourceCode): BreakpointLocation[] {
    return this._lines.inFile(uiSourceCode);
  }

  allBreakpointLocations(): BreakpointLocation[] {
    return this._lines.all();
  }

  toggleAllBreakpoints(toggleState: boolean): void {
    this.changeTogether(() => {
      for (const breakpoint of this.allBreakpoints()) breakpoint.setEnabled(toggleState);
    });
  }

  /** Those that show. What is stored for files that are not here stays. */
  removeAllBreakpoints(): void {
    this.changeTogether(() => {
      for (const breakpoint of this.allBreakpoints()) breakpoint.remove();
    });
  }

  /** Takes all breakpoints out of the backend, and changes nothing here. */
  removeProvisionalBreakpoints(): void {
    for (const id of this._backend.ids()) this._debuggerModel.removeBreakpoint(id);
  }

  /** Until `takeBackMarks`, whoever saves the file is asked where its breakpoints stand. */
  lendMarks(lender: MarkLender): void {
    this._lenders.add(lender);
  }

  takeBackMarks(lender: MarkLender): void {
    this._lenders.delete(lender);
  }

  /** For an editor that shows an unsaved text: where the breakpoints of its file stand in that. */
  linesIn(text: string, lender: MarkLender): MarkedLines {
    const file = this._fileOf(lender.file);
    return this._marksIn(lender.file, text, lender) ?? file?.linesIn(text) ?? new Map();
  }

  /** The editor of a page that has gone may have brought its text into the file that has come back. */
  private _marksIn(file: UISourceCode, text: string, asking?: MarkLender): MarkedLines | undefined {
    for (const lender of this._lenders) {
      if (lender === asking || (lender.file !== file && lender.file.uri() !== file.uri())) continue;
      const marks = lender.marksIn(text);
      if (marks) return marks;
    }
    return undefined;
  }

  /** What is changed is stored and sent once, at the end. */
  changeTogether(change: () => void): void {
    this._changeDepth++;
    try {
      change();
    } finally {
      this._changeDepth--;
      if (!this._changeDepth) this._settle();
    }
  }

  private _settle(): void {
    if (this._isStoredOutdated) {
      this._isStoredOutdated = false;
      this._setting.set(this._storedItems());
    }
    this._backend.settle();
    const changedFiles = [...this._changedFiles];
    this._changedFiles.clear();
    for (const file of changedFiles) this.dispatchEventToListeners('file-changed', file);
  }

  private _storedItems(): StoredBreakpoint[] {
    return [...this._files].flatMap(([uri, file]) => {
      if (file.uiSourceCode && !isStorable(file.uiSourceCode)) return [];
      const stored = [...file.breakpoints].filter(breakpoint => breakpoint._isStored());
      return stored.map(breakpoint => ({
        sourceFileId: sourceFileIdOf(uri, breakpoint.isOfPrettyText),
        lineNumber: breakpoint.lineNumber(),
        condition: breakpoint.condition(),
        enabled: breakpoint.enabled(),
      }));
    });
  }

  // For the breakpoints, while something is changed together

  /** What is stored of them, or their lines. */
  _changed(uiSourceCode: UISourceCode | null): void {
    this._isStoredOutdated = true;
    if (uiSourceCode) this._changedFiles.add(uiSourceCode);
  }

  _uiLocationAdded(location: BreakpointLocation): void {
    this._lines.add(location);
    this._changedFiles.add(location.uiLocation.uiSourceCode);
    this.dispatchEventToListeners('breakpoint-added', location);
  }

  _uiLocationRemoved(location: BreakpointLocation): void {
    this._changedFiles.add(location.uiLocation.uiSourceCode);
    if (this._lines.remove(location)) this.dispatchEventToListeners('breakpoint-removed', location);
  }

  _fileRenamed(formerURI: string, uri: string): void {
    const file = this._files.get(formerURI);
    if (!file) return;
    this._files.delete(formerURI);
    this._files.set(uri, file);
    this.changeTogether(() => this._changed(file.uiSourceCode));
  }

  private _all(): Breakpoint[] {
    return [...this._files.values()].flatMap(({ breakpoints }) => [...breakpoints]);
  }

  private _fileOf(uiSourceCode: UISourceCode): FileBreakpoints | undefined {
    const file = this._files.size ? this._files.get(uiSourceCode.uri()) : undefined;
    return file?.uiSourceCode === uiSourceCode ? file : undefined;
  }

  private _breakpointsOf(uri: string): FileBreakpoints {
    const file = this._files.get(uri) ?? new FileBreakpoints(this);
    this._files.set(uri, file);
    return file;
  }

  private _filesLeft(hasLeft: (uiSourceCode: UISourceCode) => boolean): void {
    for (const [uri, file] of this._files) {
      const { uiSourceCode } = file;
      if (!uiSourceCode || !hasLeft(uiSourceCode)) continue;
      file.fileLeft();
      if (!file.breakpoints.size || !isStorable(uiSourceCode)) this._files.delete(uri);
    }
  }
}
