/*
 * Keeps a location in a style sheet up to date while sheets come and go. It has two states: with a
 * header it listens for removed sheets, without one for added sheets. `_follow` enters a state and
 * `_leave` ends it, so a change of state calls `_leave` first and `_follow` second.
 */
import { Velsor } from '../foundation/velsor.ts';
import type { VelsorEvent } from '../foundation/velsor-object.ts';
import { LiveLocation, type LiveLocationDelegate, UILocation } from '../workspace/locations.ts';
import type { CSSStyleModel } from './css-style-model.ts';
import type { CSSLocation } from './records/css-location.ts';
import type { CSSStyleSheetHeader } from './records/css-style-sheet-header.ts';

/** Follows a place in one sheet. When the sheet goes, it waits for the next sheet of that address. */
export class CSSLiveLocation extends LiveLocation<CSSLocation> {
  private _header: CSSStyleSheetHeader | undefined;
  private _isDisposed = false;

  constructor(
    private readonly _model: CSSStyleModel,
    header: CSSStyleSheetHeader | undefined,
    rawLocation: CSSLocation,
    updateDelegate: LiveLocationDelegate,
  ) {
    super(rawLocation, updateDelegate);
    this._follow(header);
  }

  uiLocation(): UILocation | null {
    const { url, lineNumber, columnNumber } = this.rawLocation();
    if (this._header) return this._header.rawLocationToUILocation(lineNumber, columnNumber);
    // Without a header the workspace is asked by address, and line and column are taken as they
    // are. The result is null if it knows no such file.
    const uiSourceCode = Velsor.workspace.uiSourceCodeForURL(url);
    return uiSourceCode && new UILocation(uiSourceCode, lineNumber, columnNumber);
  }

  override dispose(): void {
    super.dispose();
    this._isDisposed = true;
    this._leave();
  }

  private _follow(header: CSSStyleSheetHeader | undefined): void {
    // An event that was under way at the disposal still arrives.
    if (this._isDisposed) return;
    this._header = header;
    if (header) this._model.addEventListener('StyleSheetRemoved', this._styleSheetRemoved, this);
    else this._model.addEventListener('StyleSheetAdded', this._styleSheetAdded, this);
    // Last, since the delegate may end the location.
    header?.addLiveLocation(this);
  }

  /**
   * Tells from `_header` which listener is registered, so it must run before `_follow` replaces
   * the header.
   */
  private _leave(): void {
    this._header?._removeLocation(this);
    if (this._header) this._model.removeEventListener('StyleSheetRemoved', this._styleSheetRemoved, this);
    else this._model.removeEventListener('StyleSheetAdded', this._styleSheetAdded, this);
  }

  private _styleSheetAdded({ data: header }: VelsorEvent<CSSStyleSheetHeader>): void {
    // Without the first check, a location with no address would attach itself to a sheet that has
    // none either.
    if (!header.sourceURL || header.sourceURL !== this.rawLocation().url) return;
    this._leave();
    this._follow(header);
  }

  private _styleSheetRemoved({ data: header }: VelsorEvent<CSSStyleSheetHeader>): void {
    // Removals of other sheets arrive here as well. Headers are compared by identity, since
    // another sheet may have the same address.
    if (header !== this._header) return;
    this._leave();
    this._follow(undefined);
  }
}
