import { VelsorObject } from '../../foundation/velsor-object.ts';
import type { ScriptFile, ScriptFileEvents } from '../../workspace/script-file.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';

/** Follows the edits of a file, and tells when its text parts from the one that runs and when they meet again. */
export abstract class ComparingScriptFile extends VelsorObject<ScriptFileEvents> implements ScriptFile {
  private _state: 'in step' | 'diverging' | 'diverged' | 'merging' = 'in step';

  /** `_updateLocations` is called while the file diverges and while it merges. */
  constructor(
    protected readonly _uiSourceCode: UISourceCode,
    private readonly _updateLocations: () => void,
  ) {
    super();
    _uiSourceCode.addEventListener('WorkingCopyChanged', this._update, this);
  }

  hasDivergedFromVM(): boolean {
    return this._state === 'diverged';
  }

  runsOtherText(): boolean {
    return this._isOtherText();
  }

  isDivergingFromVM(): boolean {
    return this._state === 'diverging';
  }

  isMergingToVM(): boolean {
    return this._state === 'merging';
  }

  abstract runningText(): string | null;

  abstract checkMapping(): void;

  abstract textCommitted(before: string | null): void;

  dispose(): void {
    this._uiSourceCode.removeEventListener('WorkingCopyChanged', this._update, this);
  }

  /** Of the saved text: a file with unsaved edits is apart from what runs anyhow. */
  protected abstract _isOtherText(): boolean;

  protected _update(): void {
    const isDiverged = this._uiSourceCode.isDirty() || this._isOtherText();
    if (isDiverged === this.hasDivergedFromVM()) return;
    this._state = isDiverged ? 'diverging' : 'merging';
    this._updateLocations();
    this._state = isDiverged ? 'diverged' : 'in step';
    this.dispatchEventToListeners(isDiverged ? 'DidDivergeFromVM' : 'DidMergeToVM', this._uiSourceCode);
  }
}
