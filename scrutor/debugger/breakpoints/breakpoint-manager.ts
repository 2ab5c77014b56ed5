import { EditQueue } from '../../foundation/edit-queue.ts';
import { remove } from '../../foundation/lists.ts';
import type { Setting, StoredBreakpoint } from '../../foundation/settings/settings.ts';
import { type VelsorEvent, VelsorObject } from '../../foundation/velsor-object.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import type { DebuggerModel } from '../debugger-model.ts';
import { Breakpoint } from './breakpoint.ts';
import { BreakpointLines, type BreakpointLocation } from './breakpoint-lines.ts';
import { BreakpointStorage, sourceFileIdOf } from './breakpoint-storage.ts';

export type { BreakpointLocation };

/**
 * In ms. A page that is busy takes its breakpoints late, and would refuse a second one for the place while the first
 * is on its way.
 */
const longestWait = 30_000;

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    breakpointManager: BreakpointManager;
  }
}

/** Takes a text, and gives for each old line where that is in the text, if it is there. */
export type LineFinder = (text: string) => (line: number) => number | undefined;

/** Once for each place that a breakpoint gains or loses; a change of its condition or flag brings both. */
export interface BreakpointManagerEvents {
  'breakpoint-added': BreakpointLocation;
  'breakpoint-removed': BreakpointLocation;
}

/** The user's breakpoints on lines: stored, set in the backend, and brought back when their file returns. */
export class BreakpointManager extends VelsorObject<BreakpointManagerEvents> {
  static readonly Events = {
    BreakpointAdded: 'breakpoint-added',
    BreakpointRemoved: 'breakpoint-removed',
  } as const;

  readonly _storage: BreakpointStorage;
  /** All that are set in the backend. Those whose file has left the workspace are called provisional. */
  readonly _breakpointForDebuggerId = new Map<string, Breakpoint>();
  private readonly _requestQueues = new Map<string, EditQueue>();
  private readonly _lines = new BreakpointLines();
  /** By the file that they were set in, wherever they show. */
  private readonly _breakpointsByFile = new Map<UISourceCode, Breakpoint[]>();
  private readonly _restoredSourceFileIds = new Set<string>();
  /** By the id of a file that has left: for its plain and its pretty-printed text. */
  private readonly _movesOnReturn = new Map<string, LineFinder>();

  constructor(
    breakpointsSetting: Setting<StoredBreakpoint[]>,
    readonly _debuggerModel: DebuggerModel,
    readonly _workspace: Workspace,
  ) {
    super();
    this._storage = new BreakpointStorage(breakpointsSetting);
    _workspace.addEventListener('UISourceCodeAdded', ({ data }) => this._fileAdded(data));
    _workspace.addEventListener('UISourceCodeRemoved', ({ data }) => this._fileLeft(data));
    _workspace.addEventListener('ProjectWillReset', ({ data }) => {
      for (const uiSourceCode of data.uiSourceCodes()) this._fileLeft(uiSourceCode);
    });
    _debuggerModel.addEventListener('BreakpointResolved', ({ data }) => {
      this._breakpointForDebuggerId.get(data.breakpointId)?._addResolvedLocation(data.location);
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
    return this.restoreBreakpoint(uiSourceCode, lineNumber, condition, enabled);
  }

  /** Like `setBreakpoint`, for one that the user had set before: deactivated breakpoints stay so. */
  restoreBreakpoint(
    uiSourceCode: UISourceCode,
    lineNumber: number,
    condition: string,
    enabled: boolean,
  ): Breakpoint {
    let breakpoint = this.findBreakpoint(uiSourceCode, lineNumber);
    if (!breakpoint) {
      breakpoint = new Breakpoint(this, uiSourceCode, lineNumber);
      this._adopt(uiSourceCode, breakpoint);
    }
    breakpoint._updateBreakpoint(condition, enabled);
    return breakpoint;
  }

  findBreakpoint(uiSourceCode: UISourceCode, lineNumber: number): Breakpoint | null {
    return this._lines.first(uiSourceCode, lineNumber);
  }

  /**
   * The file was saved with another text than the one that the page runs: says where its breakpoints stand in that.
   * They stay at their code in the page; those that are not named have lost their line.
   */
  followSavedText(uiSourceCode: UISourceCode, lines: ReadonlyMap<number, Breakpoint>): void {
    const lineOf = new Map([...lines].map(([line, breakpoint]) => [breakpoint, line]));
    // Of those that were counted in the file's other text, plain or pretty, several may have shared a line.
    const breakpoints = this.breakpointsSetIn(uiSourceCode).filter(
      breakpoint => breakpoint._isLineShown() || lineOf.has(breakpoint),
    );
    this._storage.saveOnceAfter(() => {
      // All leave before the first arrives: one may take the line of another.
      for (const breakpoint of breakpoints) {
        if (lineOf.has(breakpoint)) this._storage._removeBreakpoint(breakpoint);
        else breakpoint.remove();
      }
      for (const breakpoint of breakpoints) {
        const line = lineOf.get(breakpoint);
        if (line !== undefined) breakpoint._moveTo(line);
      }
    });
  }

  /**
   * For a file that leaves with its page: its breakpoints come back on the lines that they had, and go from there to
   * those of the text that the file then has. That happens before anybody else can edit it.
   */
  moveOnReturn(uiSourceCode: UISourceCode, isFormatted: boolean, findLines: LineFinder): void {
    this._movesOnReturn.set(sourceFileIdOf(uiSourceCode, isFormatted), findLines);
  }

  /** Wherever they show. */
  breakpointsSetIn(uiSourceCode: UISourceCode): Breakpoint[] {
    return [...(this._breakpointsByFile.get(uiSourceCode) ?? [])];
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

  /** For a file that has the text of the page again, and its breakpoints where they were. */
  sendAbsent(uiSourceCode: UISourceCode): void {
    for (const breakpoint of this.breakpointsSetIn(uiSourceCode)) breakpoint._sendIfAbsent();
  }

  /** For changes to many breakpoints, which are stored together. */
  changeTogether(change: () => void): void {
    this._storage.saveOnceAfter(change);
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
    for (const id of this._breakpointForDebuggerId.keys()) this._debuggerModel.removeBreakpoint(id);
  }

  /**
   * One for each line, not for each breakpoint: a backend takes one breakpoint for a place, so a new one has to
   * wait until its predecessor has an id by which it can be removed.
   */
  _requestQueueFor(breakpoint: Breakpoint): EditQueue {
    const line = `${breakpoint.projectId()}/${breakpoint.path()}:${breakpoint.lineNumber()}`;
    const queue = this._requestQueues.get(line) ?? new EditQueue(longestWait);
    this._requestQueues.set(line, queue);
    return queue;
  }

  _uiLocationAdded(location: BreakpointLocation): void {
    this._lines.add(location);
    this.dispatchEventToListeners('breakpoint-added', location);
  }

  _uiLocationRemoved(location: BreakpointLocation): void {
    if (this._lines.remove(location)) this.dispatchEventToListeners('breakpoint-removed', location);
  }

  _dropBreakpoint(breakpoint: Breakpoint): void {
    for (const breakpoints of this._breakpointsByFile.values()) remove(breakpoints, breakpoint);
  }

  private _adopt(uiSourceCode: UISourceCode, breakpoint: Breakpoint): void {
    const breakpoints = new Set(this.breakpointsSetIn(uiSourceCode));
    this._breakpointsByFile.set(uiSourceCode, [...breakpoints.add(breakpoint)]);
  }

  private _fileAdded(uiSourceCode: UISourceCode): void {
    // What the backend has kept for the pretty-printed text goes with the file's lines before that is shown again.
    const prettyId = sourceFileIdOf(uiSourceCode, true);
    for (const breakpoint of this._breakpointForDebuggerId.values())
      if (prettyId && breakpoint.sourceFileId === prettyId) this._adopt(uiSourceCode, breakpoint);
    this._restoreBreakpoints(uiSourceCode);
    const type = uiSourceCode.contentType();
    if (type !== resourceTypes.Script && type !== resourceTypes.Document) return;
    uiSourceCode.addEventListener('SourceMappingChanged', this._mappingChanged, this);
    uiSourceCode.addEventListener('FormattedChanged', this._formattedChanged, this);
  }

  private _moveReturned(uiSourceCode: UISourceCode, sourceFileId: string): void {
    const findLines = this._movesOnReturn.get(sourceFileId);
    if (!findLines) return;
    this._movesOnReturn.delete(sourceFileId);
    uiSourceCode.requestContent(text => {
      if (text === null) return;
      const newLineOf = findLines(text);
      this.changeTogether(() => {
        const lineOf = (breakpoint: Breakpoint) => newLineOf(breakpoint.lineNumber());
        const moving = this.breakpointsSetIn(uiSourceCode).filter(
          breakpoint =>
            breakpoint.sourceFileId === sourceFileId && lineOf(breakpoint) !== breakpoint.lineNumber(),
        );
        for (const breakpoint of moving) breakpoint.remove();
        for (const breakpoint of moving) {
          const line = lineOf(breakpoint);
          if (line !== undefined)
            this.restoreBreakpoint(uiSourceCode, line, breakpoint.condition(), breakpoint.enabled());
        }
      });
    });
  }

  private _mappingChanged(event: VelsorEvent): void {
    for (const breakpoint of this.breakpointsSetIn(fileOf(event))) breakpoint._updateInDebugger();
  }

  private _formattedChanged(event: VelsorEvent): void {
    const uiSourceCode = fileOf(event);
    // This comes first, since restoring takes a breakpoint that shows on the line of a stored item for that item's
    // own.
    for (const breakpoint of this.breakpointsSetIn(uiSourceCode)) breakpoint._updateLocations();
    this._restoreBreakpoints(uiSourceCode);
  }

  private _restoreBreakpoints(uiSourceCode: UISourceCode): void {
    const sourceFileId = sourceFileIdOf(uiSourceCode);
    if (!sourceFileId || this._restoredSourceFileIds.has(sourceFileId)) return;
    this._restoredSourceFileIds.add(sourceFileId);
    this._storage.mute();
    for (const { lineNumber, condition, enabled } of this._storage.breakpointItems(uiSourceCode)) {
      const provisional = [...this._breakpointForDebuggerId.values()].find(
        breakpoint => breakpoint.sourceFileId === sourceFileId && breakpoint.lineNumber() === lineNumber,
      );
      if (provisional) {
        this._adopt(uiSourceCode, provisional);
        provisional._updateInDebugger();
      } else this.restoreBreakpoint(uiSourceCode, lineNumber, condition, enabled);
    }
    this._storage.unmute();
    this._moveReturned(uiSourceCode, sourceFileId);
  }

  private _fileLeft(uiSourceCode: UISourceCode): void {
    for (const breakpoint of this.breakpointsSetIn(uiSourceCode)) breakpoint._fileLeft();
    this._breakpointsByFile.delete(uiSourceCode);
    this._restoredSourceFileIds.delete(sourceFileIdOf(uiSourceCode, false));
    this._restoredSourceFileIds.delete(sourceFileIdOf(uiSourceCode, true));
    uiSourceCode.removeEventListener('SourceMappingChanged', this._mappingChanged, this);
    uiSourceCode.removeEventListener('FormattedChanged', this._formattedChanged, this);
  }
}

/** All files share two listeners, since there are many thousands of them. */
function fileOf(event: VelsorEvent): UISourceCode {
  return event.target as unknown as UISourceCode;
}
