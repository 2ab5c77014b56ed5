import { Velsor } from '../../foundation/velsor.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Script } from '../script.ts';
import { BaseScriptFile } from './base-script-file.ts';
import { LiveEditSupport } from './live-edit-support.ts';

const sourceURLLine = /^\/\/[@#]\ssourceURL=\s*\S*\s*$/m;

/** Follows the edits of a file that the page runs, and sends what is committed to the page. */
export class ResourceScriptFile extends BaseScriptFile {
  /** None for a document: its scripts cannot be replaced, and only unsaved edits set it apart. */
  private readonly _script: Script | undefined;
  /** The text that runs, once it is known. */
  private _scriptSource: string | undefined;
  private _state: 'in step' | 'diverging' | 'diverged' | 'merging' = 'in step';

  /** `_updateLocations` is called while the file diverges and while it merges. */
  constructor(
    private readonly _uiSourceCode: UISourceCode,
    script: Script,
    private readonly _updateLocations: () => void,
  ) {
    super();
    this._script = _uiSourceCode.contentType() === resourceTypes.Script ? script : undefined;
    _uiSourceCode.addEventListener('WorkingCopyCommitted', this._workingCopyCommitted, this);
    _uiSourceCode.addEventListener('WorkingCopyChanged', this._update, this);
    this._update();
  }

  hasDivergedFromVM(): boolean {
    return this._state === 'diverged';
  }

  override isDivergingFromVM(): boolean {
    return this._state === 'diverging';
  }

  override isMergingToVM(): boolean {
    return this._state === 'merging';
  }

  override checkMapping(): void {
    if (this._scriptSource !== undefined) return;
    this._script?.requestContent(source => {
      this._scriptSource = source;
      this._update();
    });
  }

  dispose(): void {
    this._uiSourceCode.removeEventListener('WorkingCopyCommitted', this._workingCopyCommitted, this);
    this._uiSourceCode.removeEventListener('WorkingCopyChanged', this._update, this);
  }

  private _workingCopyCommitted(): void {
    const script = this._script;
    // A file of a folder outlives the page, and the id may be another script's by now.
    if (!script || Velsor.debuggerModel.scriptForId(script.scriptId) !== script) return;
    let source = this._uiSourceCode.workingCopy() ?? '';
    // Without the comment the script would lose its name.
    if (script.hasSourceURL && !sourceURLLine.test(source)) source += `\n //# sourceURL=${script.sourceURL}`;
    Velsor.debuggerModel.setScriptSource(script.scriptId, source, (error, errorData) => {
      if (!error) this._scriptSource = source;
      this._update();
      if (error) LiveEditSupport.logDetailedError(error, errorData, script);
      else LiveEditSupport.logSuccess();
    });
  }

  private _update(): void {
    const isDiverged = this._isDiverged();
    if (isDiverged === this.hasDivergedFromVM()) return;
    this._state = isDiverged ? 'diverging' : 'merging';
    this._updateLocations();
    this._state = isDiverged ? 'diverged' : 'in step';
    this.dispatchEventToListeners(isDiverged ? 'DidDivergeFromVM' : 'DidMergeToVM', this._uiSourceCode);
  }

  private _isDiverged(): boolean {
    if (this._uiSourceCode.formatted()) return false;
    if (this._uiSourceCode.isDirty()) return true;
    if (this._scriptSource === undefined) return false;
    const text = this._uiSourceCode.workingCopy() ?? '';
    if (!this._scriptSource.startsWith(text)) return true;
    const rest = this._scriptSource.slice(text.length).trim();
    return Boolean(rest) && !sourceURLLine.test(rest);
  }
}
