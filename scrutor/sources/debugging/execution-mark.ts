import type { DebuggerCallFrame } from '../../debugger/call-frame.ts';
import type { LiveLocation, UILocation } from '../../workspace/locations.ts';
import { JavaScriptSourceFrame } from '../editor/script/javascript-source-frame.ts';
import type { SourceEditors } from '../files/source-editors.ts';

/** Marks the line at which a call frame stands, wherever mappings move it. */
export abstract class ExecutionMark {
  /** The one that has the mark. */
  protected _frame: JavaScriptSourceFrame | undefined;
  private _location: LiveLocation | undefined;

  constructor(protected readonly _editors: SourceEditors) {}

  follow(callFrame: DebuggerCallFrame): void {
    this.clear();
    this._location = callFrame.createLiveLocation(location => this._moveTo(location, callFrame));
  }

  clear(): void {
    this._location?.dispose();
    this._location = undefined;
    this._removeMark();
  }

  /** Called for every place that the mark comes to; decides whether the user is taken there. */
  protected abstract _reveal(location: UILocation): void;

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
}
