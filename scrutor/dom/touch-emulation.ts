import { PageAgent } from '../protocol/agents.ts';
import { idOf } from '../protocol/foreign.ts';
import { touchHandlersScript } from './page-functions.ts';

/** Has the page believe that it runs on a touch screen, also after each load. */
export class TouchEmulation {
  private _isWanted = false;
  private _isRegistering = false;
  private _scriptId: string | undefined;

  setEnabled(enabled: boolean, callback?: (error: string | null) => void): void {
    this._isWanted = enabled;
    this._updateScript();
    PageAgent.setTouchEmulationEnabled(enabled, callback);
  }

  private _updateScript(): void {
    if (this._isRegistering) return;
    if (this._isWanted && this._scriptId === undefined) this._registerScript();
    else if (!this._isWanted && this._scriptId !== undefined) {
      PageAgent.removeScriptToEvaluateOnLoad(this._scriptId);
      this._scriptId = undefined;
    }
  }

  private _registerScript(): void {
    this._isRegistering = true;
    PageAgent.addScriptToEvaluateOnLoad(touchHandlersScript, (error, identifier) => {
      this._isRegistering = false;
      const scriptId = idOf(identifier);
      if (error || scriptId === undefined) return;
      this._scriptId = scriptId;
      // The emulation may have been switched off meanwhile.
      this._updateScript();
    });
  }
}
