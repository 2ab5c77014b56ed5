/*
 * Serves the text of one URL by loading it through the inspected page. A search goes through
 * `requestContent` too, so it costs a load of its own, and the matching happens here.
 */
import {
  type ContentCallback,
  type ContentProvider,
  performSearchInContent,
  type SearchCallback,
} from '../../network/content-provider.ts';
import { loadThroughPage } from '../../network/page/load-through-page.ts';
import type { ResourceType } from '../../network/resource-type.ts';

/** A source that a source map names. The backend fetches it, anew at every request. */
export class CompilerSourceMappingContentProvider implements ContentProvider {
  constructor(
    private readonly _sourceURL: string,
    private readonly _contentType: ResourceType,
  ) {}

  contentURL(): string {
    return this._sourceURL;
  }

  contentType(): ResourceType {
    return this._contentType;
  }

  requestContent(callback: ContentCallback): void {
    // With `??` an empty source stays the empty text; null is left for a load that brought no
    // content.
    loadThroughPage(this._sourceURL, undefined, (resource, failure) =>
      callback(resource?.content ?? null, failure),
    );
  }

  searchInContent(query: string, caseSensitive: boolean, isRegex: boolean, callback: SearchCallback): void {
    // Null says that nothing could be searched, unlike an empty list.
    this.requestContent(content =>
      callback(content === null ? null : performSearchInContent(content, query, caseSensitive, isRegex)),
    );
  }
}
