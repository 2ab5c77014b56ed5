import { Velsor } from '../../foundation/velsor.ts';
import {
  type ContentCallback,
  type ContentProvider,
  performSearchInContent,
  type SearchCallback,
} from '../../network/content-provider.ts';
import type { ResourceType } from '../../network/resource-type.ts';
import { NetworkAgent } from '../../protocol/agents.ts';
import { numberOf } from '../../protocol/foreign.ts';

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
    const take = (error: string | null, statusCode?: unknown, _headers?: unknown, content?: unknown) => {
      const status = numberOf(statusCode, 0);
      if (!error && status < 400 && typeof content === 'string') {
        callback(content);
        return;
      }
      console.error(
        `Could not load content for ${this._sourceURL} : ${error || `HTTP status code: ${status}`}`,
      );
      callback(null);
    };
    const frameId = Velsor.resourceTreeModel.mainFrame?.id ?? '';
    NetworkAgent.loadResourceForFrontend(frameId, this._sourceURL, undefined, take);
  }

  searchInContent(query: string, caseSensitive: boolean, isRegex: boolean, callback: SearchCallback): void {
    this.requestContent(content =>
      callback(content === null ? [] : performSearchInContent(content, query, caseSensitive, isRegex)),
    );
  }
}
