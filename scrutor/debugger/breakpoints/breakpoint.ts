import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { FormatterLocation } from '../../workspace/formatter-source-mapping.ts';
import { UILocation } from '../../workspace/locations.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { DebuggerLocation } from '../debugger-location.ts';
import type { ScriptLocation } from '../script.ts';
import type { PlaceOwner } from './backend-places.ts';
import type { BreakpointManager } from './breakpoint-manager.ts';
import type { FileBreakpoints } from './file-breakpoints.ts';

/** The key of the line that the user chose, among those of the places where the backend has put it. */
const primaryKey = '';

/**
 * A breakpoint on one line of one file. It shows on that line until the backend says where it has put it, and
 * from then on wherever those places show.
 */
export class Breakpoint implements PlaceOwner {
  /** Where its line begins in the plain text; unknown for one of a pretty text that has not been shown yet. */
  _position: FormatterLocation | undefined;
  /** The plain text has changed since the line was counted in the pretty one. */
  private _isLineOutdated = false;
  /** The unsaved text that has the line, while the saved one does not. */
  _draft: string | undefined;
  /** The user has put it there a moment ago, and the backend has not answered yet. */
  private _isNew = false;
  private _isRemoved = false;
  private _isRefused = false;
  private _liveLocations: ScriptLocation[] = [];
  private readonly _uiLocations = new Map<string, UILocation>();

  /** For the manager. The line is one of the plain text or of the pretty-printed one. */
  constructor(
    private readonly _manager: BreakpointManager,
    private readonly _file: FileBreakpoints,
    readonly isOfPrettyText: boolean,
    private _lineNumber: number,
    private _condition: string,
    private _enabled: boolean,
  ) {
    if (!isOfPrettyText) this._position = [_lineNumber, 0];
  }

  /** None while the file is not here. */
  uiSourceCode(): UISourceCode | null {
    return this._file.uiSourceCode;
  }

  /** In the saved text, or in its pretty-printed form if the breakpoint was set in that. */
  lineNumber(): number {
    return this._lineNumber;
  }

  /** In the text that the file shows now. None while that does not have its line. */
  primaryLine(): number | undefined {
    const file = this.uiSourceCode();
    if (!file || this._file.isTextAwaited()) return undefined;
    if (this._draft !== undefined && this._draft !== file.workingCopy()) return undefined;
    if (this.isOfPrettyText === file.showsFormattedText() && !this._isLineOutdated) return this._lineNumber;
    return this._position && file.formatterMapping().originalToFormatted(...this._position)[0];
  }

  condition(): string {
    return this._condition;
  }

  setCondition(condition: string): void {
    this._change(condition, this._enabled);
  }

  enabled(): boolean {
    return this._enabled;
  }

  setEnabled(enabled: boolean): void {
    this._change(this._condition, enabled);
  }

  _change(condition: string, enabled: boolean): void {
    if (condition === this._condition && enabled === this._enabled && !this._isRefused) return;
    this._manager.changeTogether(() => {
      this._condition = condition;
      this._enabled = enabled;
      this._isRefused = false;
      this._changed();
      this._showAtPrimaryLocation();
      this._updateInDebugger();
    });
  }

  /** By the user. One that has only lost its line may come back with it. */
  isRemoved(): boolean {
    return this._isRemoved;
  }

  /** By the backend, until its file comes again or the user changes it: it shows nowhere. */
  isRefused(): boolean {
    return this._isRefused;
  }

  remove(): void {
    this._manager.changeTogether(() => {
      this._isRemoved = true;
      this._leave();
    });
  }

  /** With its line, when the file was saved without that. */
  isGone(): boolean {
    return !this._file.breakpoints.has(this);
  }

  /** For an editor in which undoing has brought back its line, after a save had taken that from the file. */
  returnWith(line: number, unsavedText: string): void {
    this._file.breakpoints.add(this);
    this._position = [line, this._position?.[1] ?? 0];
    this._draft = unsavedText;
  }

  // For the manager and the breakpoints of the same file

  _leave(): void {
    this._file.breakpoints.delete(this);
    this._resetLocations();
    this._manager._backend.release(this);
    this._changed();
  }

  /** Not while its line is in an unsaved text alone. */
  _isStored(): boolean {
    return this._draft === undefined;
  }

  /** One that the user has just set gives way to another that is already where the backend puts it. */
  _begin(isNew: boolean): void {
    this._isNew = isNew;
    this._changed();
    this._showAtPrimaryLocation();
    this._updateInDebugger();
  }

  /** The saved text has changed: this is where the line begins in it. */
  _moveTo(position: FormatterLocation): void {
    const [line, column] = this._position ?? [];
    const isSame = line === position[0] && column === position[1];
    if (isSame && this._draft === undefined) return;
    this._position = position;
    this._draft = undefined;
    if (this.isOfPrettyText) this._isLineOutdated = true;
    else this._lineNumber = position[0];
    this._changed();
  }

  /** The saved text does not have its line, but this one, in which it was counted, may be an unsaved one by now. */
  _moveToDraft(text: string): void {
    this._draft = text;
    this._changed();
    this._manager._backend.release(this);
  }

  /** The pretty-printed form of the saved text is known. */
  _countInPrettyText(mapping: ReturnType<UISourceCode['formatterMapping']>): void {
    if (!this.isOfPrettyText || this._draft !== undefined) return;
    if (this._isLineOutdated && this._position) {
      this._isLineOutdated = false;
      this._lineNumber = mapping.originalToFormatted(...this._position)[0];
      this._changed();
    } else this._position = mapping.formattedToOriginal(this._lineNumber);
  }

  /** What the backend has stays there, and shows wherever that is; what it has not yet is called off. */
  _fileLeft(): void {
    if (this._manager._backend.isAsked(this)) this._manager._backend.release(this);
    this._isNew = false;
    this._resetLocations();
  }

  /** The scripts in which it was have gone, and with them what the backend had against it. */
  _pageCleared(): void {
    this._isRefused = false;
    this._showAtPrimaryLocation();
  }

  /** Its file has come, or shows another text now. */
  _updateLocations(): void {
    if (this._liveLocations.length) for (const liveLocation of this._liveLocations) liveLocation.update();
    else this._showAtPrimaryLocation();
  }

  /** For `isRenewed` see `BackendPlaces.claim`. */
  _updateInDebugger(isRenewed = false): void {
    const backend = this._manager._backend;
    const code = this._position && this._file.codeAt(this._position, backend.isOutdated(this));
    if (!this._enabled || this._isRefused || this._draft !== undefined || code === null) {
      backend.release(this);
      if (this._liveLocations.length) this._showAtPrimaryLocation();
    } else if (code) {
      const isSetAnew = backend.claim(this, code, isRenewed);
      if (isSetAnew && this._liveLocations.length) this._showAtPrimaryLocation();
    } else backend.conditionChanged(this);
  }

  // What the backend says

  _didSet(locations: DebuggerLocation[]): void {
    const isNew = this._isNew;
    this._isNew = false;
    this._manager.changeTogether(() => {
      this._resetLocations();
      const model = this._manager._debuggerModel;
      const uiLocations = locations.flatMap(location => model.rawLocationToUILocation(location) ?? []);
      const isTaken = ({ uiSourceCode, lineNumber }: UILocation) => {
        const other = this._manager.findBreakpoint(uiSourceCode, lineNumber);
        // Those of a pretty-printed text may share one line of the plain one.
        const mayShare = (this.isOfPrettyText || other?.isOfPrettyText) && !uiSourceCode.showsFormattedText();
        return other?._isNew === false && !mayShare;
      };
      if (isNew && uiLocations.some(isTaken)) {
        this.remove();
        return;
      }
      for (const location of locations) this._addResolvedLocation(location);
      if (!this._liveLocations.length) this._showAtPrimaryLocation();
    });
  }

  _didRefuse(reason: string): void {
    const place = `${this.uiSourceCode()?.displayName() ?? ''}:${(this.primaryLine() ?? this._lineNumber) + 1}`;
    this._isRefused = true;
    this._manager.changeTogether(() => this._resetLocations());
    Velsor.showErrorMessage(UIString('The breakpoint at %s could not be set: %s', place, reason));
  }

  /** After a load this is where its code was before, until its file is tied to the new page. */
  _didResolve(location: DebuggerLocation): void {
    const isFormer = this.uiSourceCode() && this._manager._backend.isOutdated(this);
    if (!isFormer) this._addResolvedLocation(location);
  }

  private _addResolvedLocation(location: DebuggerLocation): void {
    const key = location.key();
    if (this._uiLocations.has(key)) return;
    const script = this._manager._debuggerModel.scriptForId(location.scriptId);
    const update = (uiLocation: UILocation) => {
      const file = this.uiSourceCode();
      const near = script?.rawLocationToUILocation(location.lineNumber, location.columnNumber);
      // The page runs the address again, and the file shows the text before: there the line is where it was.
      const isOfOtherText = uiLocation.uiSourceCode !== file && near?.uiSourceCode === file;
      this._manager.changeTogether(() => {
        this._hide(key);
        if (!isOfOtherText) this._hide(primaryKey);
        this._show(key, uiLocation);
        if (isOfOtherText && this._uiLocations.size === 1) this._showPrimary();
      });
    };
    const liveLocation = script?.createLiveLocation(location, update, true);
    if (liveLocation) this._liveLocations.push(liveLocation);
  }

  private _changed(): void {
    this._manager._changed(this.uiSourceCode());
  }

  // Where it shows

  private _showAtPrimaryLocation(): void {
    this._manager.changeTogether(() => {
      this._resetLocations();
      this._showPrimary();
    });
  }

  private _showPrimary(): void {
    const file = this.uiSourceCode();
    const line = this.primaryLine();
    if (file && line !== undefined && !this._isRefused) this._show(primaryKey, new UILocation(file, line, 0));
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
