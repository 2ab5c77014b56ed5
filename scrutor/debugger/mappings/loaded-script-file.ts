import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { ComparingScriptFile } from './comparing-script-file.ts';
import { withPlainEnds } from './same-code.ts';

/**
 * For a file whose edits reach the page only when that is loaded anew: a document, or a source that was compiled.
 * Until then the text that was there when the page was loaded is the one that runs.
 */
export class LoadedScriptFile extends ComparingScriptFile {
  /** `_loadedText` may be known from elsewhere; else it is the file's text before its first change. */
  constructor(
    uiSourceCode: UISourceCode,
    updateLocations: () => void,
    private _loadedText?: string,
  ) {
    super(uiSourceCode, updateLocations);
    this._update();
  }

  runningText(): string | null {
    return this._loadedText ?? null;
  }

  checkMapping(): void {
    this._update();
  }

  textCommitted(before: string | null): void {
    this._loadedText ??= before ?? undefined;
    this._update();
  }

  protected _isOtherText(): boolean {
    const text = this._uiSourceCode.plainContent();
    if (text === null || this._loadedText === undefined || text === this._loadedText) return false;
    return withPlainEnds(text) !== withPlainEnds(this._loadedText);
  }
}
