import type { ContentCallback, ContentProvider, SearchCallback } from '../../network/content-provider.ts';
import type { ResourceType } from '../../network/resource-type.ts';
import type { UISourceCode } from '../ui-source-code.ts';

/** A text that was once committed to a file. */
export class Revision implements ContentProvider {
  constructor(
    readonly uiSourceCode: UISourceCode,
    readonly _text: string,
    readonly timestamp: Date,
  ) {}

  /** Null for the empty text. */
  get content(): string | null {
    return this._text || null;
  }

  /** Commits the text anew, unless the file has it already. */
  revertToThis(): void {
    if (this._text !== this.uiSourceCode.plainContent()) this.uiSourceCode.addRevision(this._text);
  }

  contentURL(): string {
    return this.uiSourceCode.originURL();
  }

  contentType(): ResourceType {
    return this.uiSourceCode.contentType();
  }

  requestContent(callback: ContentCallback): void {
    callback(this._text);
  }

  /** Revisions are never searched. */
  searchInContent(
    _query: string,
    _caseSensitive: boolean,
    _isRegex: boolean,
    callback: SearchCallback,
  ): void {
    callback([]);
  }
}
