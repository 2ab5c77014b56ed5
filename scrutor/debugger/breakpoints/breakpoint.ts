import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { FormatterLocation } from '../../workspace/formatter-source-mapping.ts';
import { UILocation } from '../../workspace/locations.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { DebuggerLocation } from '../debugger-location.ts';
import type { BreakpointCallback } from '../debugger-model.ts';
import type { ScriptLocation } from '../script.ts';
import type { BreakpointManager } from './breakpoint-manager.ts';
import { sourceFileIdOf } from './breakpoint-storage.ts';

/** The key of the line that the user chose, among those of the places where the backend has put it. */
const primaryKey = '';

/**
 * A breakpoint on one line of one file. It shows on that line until the backend says where it has put it, and
 * from then on wherever those places show.
 */
export class Breakpoint {
  sourceFileId!: string;
  private readonly _projectId: string;
  private readonly _path: string;
  private _isOnFormattedLine!: boolean;
  /** Where its line begins in the plain text, for the times when the file shows the other of its two texts. */
  private _plainPosition: FormatterLocation;
  private _isRemoved = false;
  private _condition: string | undefined;
  private _enabled: boolean | undefined;
  /** While it is set in the backend. */
  private _debuggerId: string | undefined;
  /** Grows with every change, so that a request can tell that it has been overtaken. */
  private _revision = 0;
  private _liveLocations: ScriptLocation[] = [];
  private readonly _uiLocations = new Map<string, UILocation>();

  /** For the manager, which gives it condition and flag next. */
  constructor(
    private readonly _manager: BreakpointManager,
    file: UISourceCode,
    private _lineNumber: number,
  ) {
    this._countIn(file);
    this._projectId = file.project().id();
    this._path = file.path();
    this._plainPosition = file.formatterMapping().formattedToOriginal(_lineNumber);
  }

  projectId(): string {
    return this._projectId;
  }

  path(): string {
    return this._path;
  }

  /** In the text that the file showed when the breakpoint was made. */
  lineNumber(): number {
    return this._lineNumber;
  }

  /** The same line in the text that the file shows now. */
  primaryLine(): number {
    const mapping = this.uiSourceCode()?.formatterMapping();
    if (!mapping || this._isLineShown()) return this._lineNumber;
    return mapping.originalToFormatted(...this._plainPosition)[0];
  }

  /** For a text that was saved while the page runs another: the backend's breakpoint stays where it is. */
  _moveTo(lineNumber: number): void {
    const file = this.uiSourceCode();
    if (file) this._countIn(file);
    this._lineNumber = lineNumber;
    this._plainPosition = [lineNumber, 0];
    this._manager._storage._updateBreakpoint(this);
    if (this._uiLocations.has(primaryKey)) this._showAtPrimaryLocation();
  }

  /** The line is one of the text that the file shows now. */
  private _countIn(file: UISourceCode): void {
    this.sourceFileId = sourceFileIdOf(file);
    this._isOnFormattedLine = file.showsFormattedText();
  }

  /** Looked up each time: after a reload it is another object. */
  uiSourceCode(): UISourceCode | null {
    return this._manager._workspace.uiSourceCode(this._projectId, this._path);
  }

  condition(): string {
    return this._condition!;
  }

  setCondition(condition: string): void {
    this._updateBreakpoint(condition, this.enabled());
  }

  enabled(): boolean {
    return this._enabled!;
  }

  setEnabled(enabled: boolean): void {
    this._updateBreakpoint(this.condition(), enabled);
  }

  /** True already when it leaves its lines. */
  isRemoved(): boolean {
    return this._isRemoved;
  }

  remove(keepInStorage = false): void {
    this._isRemoved = true;
    this._resetLocations();
    this._removeFromDebugger();
    this._manager._dropBreakpoint(this);
    if (!keepInStorage) this._manager._storage._removeBreakpoint(this);
  }

  _updateBreakpoint(condition: string, enabled: boolean): void {
    if (condition === this._condition && enabled === this._enabled) return;
    this._removeFromDebugger();
    this._condition = condition;
    this._enabled = enabled;
    this._manager._storage._updateBreakpoint(this);
    this._showAtPrimaryLocation();
    this._updateInDebugger();
  }

  /** What the backend has stays there, to be adopted when the file returns; what it has not yet is called off. */
  _fileLeft(): void {
    this._revision++;
    this._resetLocations();
  }

  /** For a file that shows its other text now. */
  _updateLocations(): void {
    if (this._uiLocations.has(primaryKey)) this._showAtPrimaryLocation();
    for (const liveLocation of this._liveLocations) liveLocation.update();
  }

  /** For one that was switched on while its file had another text than the page. */
  _sendIfAbsent(): void {
    if (this._debuggerId === undefined) this._updateInDebugger();
  }

  _updateInDebugger(): void {
    const file = this.uiSourceCode();
    if (!this._enabled || !file?.hasSourceMapping()) return;
    if (file.scriptFile()?.hasDivergedFromVM() && !this._isLeftInOldText(file)) return;
    this._removeFromDebugger();
    const revision = this._revision;
    this._manager._requestQueueFor(this).enqueue(done => {
      const isSent =
        revision === this._revision &&
        this._send((id, locations, refusal) => {
          if (revision === this._revision) this._didSetBreakpointInDebugger(id, locations, refusal);
          else if (id) this._manager._debuggerModel.removeBreakpoint(id);
          done();
        });
      if (!isSent) done();
    });
  }

  /**
   * While the user edits a file, the page may be loaded anew, and then runs the saved text. What the backend still has
   * was counted in the text before.
   */
  private _isLeftInOldText(file: UISourceCode): boolean {
    if (this._debuggerId === undefined || !file.isDirty()) return false;
    const location = file.plainPositionToRawLocation(...this._plainPosition) as DebuggerLocation | null;
    const script = location && this._manager._debuggerModel.scriptForId(location.scriptId);
    return script?.sourceURL === file.url;
  }

  /** False when the backend could not be told which line is meant. */
  private _send(callback: BreakpointCallback): boolean {
    const model = this._manager._debuggerModel;
    const file = this.uiSourceCode();
    if (!file) return false;
    // The text may be another after a reload.
    if (this._isLineShown())
      this._plainPosition = file.formatterMapping().formattedToOriginal(this._lineNumber);
    const location = file.plainPositionToRawLocation(...this._plainPosition) as DebuggerLocation | null;
    if (location) model.setBreakpointByScriptLocation(location, this.condition(), callback);
    else if (file.url) model.setBreakpointByURL(file.url, this._lineNumber, 0, this.condition(), callback);
    else return false;
    return true;
  }

  private _didSetBreakpointInDebugger(
    id: string | null,
    locations: DebuggerLocation[],
    refusal: string,
  ): void {
    if (!id) {
      const place = `${this.uiSourceCode()?.displayName() ?? this._path}:${this.primaryLine() + 1}`;
      this._resetLocations();
      this._manager._dropBreakpoint(this);
      Velsor.showErrorMessage(UIString('The breakpoint at %s could not be set: %s', place, refusal));
      return;
    }
    this._debuggerId = id;
    this._manager._breakpointForDebuggerId.set(id, this);
    const model = this._manager._debuggerModel;
    const uiLocations = locations.flatMap(location => model.rawLocationToUILocation(location) ?? []);
    if (!uiLocations.length) {
      this._showAtPrimaryLocation();
      return;
    }
    this._resetLocations();
    const isTaken = (at: UILocation) => this._manager.findBreakpoint(at.uiSourceCode, at.lineNumber);
    // Those of a pretty-printed text may all share one line of the plain one.
    if (this._isLineShown() && uiLocations.some(isTaken)) {
      this.remove();
      return;
    }
    for (const location of locations) this._addResolvedLocation(location);
  }

  private _removeFromDebugger(): void {
    this._revision++;
    if (this._debuggerId === undefined) return;
    this._manager._debuggerModel.removeBreakpoint(this._debuggerId, error => {
      if (error) Velsor.showErrorMessage(UIString('The breakpoint could not be removed: %s', error));
    });
    this._manager._breakpointForDebuggerId.delete(this._debuggerId);
    this._debuggerId = undefined;
  }

  _addResolvedLocation(location: DebuggerLocation): void {
    const key = location.key();
    const liveLocation = this._manager._debuggerModel.createLiveLocation(location, uiLocation => {
      this._hide(key);
      this._hide(primaryKey);
      this._show(key, uiLocation);
    });
    if (liveLocation) this._liveLocations.push(liveLocation);
  }

  private _showAtPrimaryLocation(): void {
    this._resetLocations();
    const file = this.uiSourceCode();
    if (file) this._show(primaryKey, new UILocation(file, this.primaryLine(), 0));
  }

  /** Whether the file shows the text, plain or pretty-printed, in which the line was counted. */
  _isLineShown(): boolean {
    return this.uiSourceCode()?.showsFormattedText() === this._isOnFormattedLine;
  }

  private _resetLocations(): void {
    for (const key of [...this._uiLocations.keys()]) this._hide(key);
    for (const liveLocation of this._liveLocations) liveLocation.dispose();
    this._liveLocations = [];
  }

  private _show(key: string, uiLocation: UILocation): void {
    this._uiLocations.set(key, uiLocation);
    this._manager._uiLocationAdded({ breakpoint: this, uiLocation });
  }

  private _hide(key: string): void {
    const uiLocation = this._uiLocations.get(key);
    if (!uiLocation) return;
    this._uiLocations.delete(key);
    this._manager._uiLocationRemoved({ breakpoint: this, uiLocation });
  }
}
