import type { UISourceCode } from './ui-source-code.ts';

/** A position in the backend's terms. Only the mapping that made it knows how to read it. */
export type RawLocation = object;

/** Leads from the backend's positions to those in files, and back. Null: no answer for that place now. */
export interface SourceMapping {
  rawLocationToUILocation(rawLocation: RawLocation): UILocation | null;
  /** Line and column are those of the file's unformatted text. */
  uiLocationToRawLocation(
    uiSourceCode: UISourceCode,
    lineNumber: number,
    columnNumber: number,
  ): RawLocation | null;
}

/** A place in the shown text of a file; line and column count from 0. */
export class UILocation {
  constructor(
    public uiSourceCode: UISourceCode,
    public lineNumber: number,
    public columnNumber: number,
  ) {}

  uiLocationToRawLocation(): RawLocation | null {
    return this.uiSourceCode.uiLocationToRawLocation(this.lineNumber, this.columnNumber);
  }

  url(): string {
    return this.uiSourceCode.contentURL();
  }

  linkText(): string {
    const name = this.uiSourceCode.displayName();
    return Number.isFinite(this.lineNumber) ? `${name}:${this.lineNumber + 1}` : name;
  }
}

/** Answers true to end the live location after this update. */
export type LiveLocationDelegate = (uiLocation: UILocation) => unknown;

/** A raw location that tells its delegate where it lands, whenever mappings, formatting or edits move it. */
export abstract class LiveLocation<Raw extends RawLocation = RawLocation> {
  /** Every file in which it has ever landed. */
  private _uiSourceCodes: UISourceCode[] = [];

  constructor(
    private readonly _rawLocation: Raw,
    private readonly _updateDelegate: LiveLocationDelegate,
  ) {}

  abstract uiLocation(): UILocation | null;

  rawLocation(): Raw {
    return this._rawLocation;
  }

  update(): void {
    const uiLocation = this.uiLocation();
    if (!uiLocation) return;
    const { uiSourceCode } = uiLocation;
    if (!this._uiSourceCodes.includes(uiSourceCode)) {
      uiSourceCode.addLiveLocation(this);
      this._uiSourceCodes.push(uiSourceCode);
    }
    if (this._updateDelegate(uiLocation) === true) this.dispose();
  }

  /** Subclasses also leave their owner's lists. */
  dispose(): void {
    for (const uiSourceCode of this._uiSourceCodes) uiSourceCode.removeLiveLocation(this);
    this._uiSourceCodes = [];
  }
}
