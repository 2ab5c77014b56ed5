import {
  type ContentCallback,
  type ContentProvider,
  performSearchInContent,
  type SearchCallback,
} from '../../network/content-provider.ts';
import type { ResourceType } from '../../network/resource-type.ts';

/** Serves a text that is held in memory. */
export class StaticContentProvider implements ContentProvider {
  constructor(
    private readonly _contentType: ResourceType,
    private readonly _content: string,
  ) {}

  contentURL(): string {
    return '';
  }

  contentType(): ResourceType {
    return this._contentType;
  }

  requestContent(callback: ContentCallback): void {
    callback(this._content);
  }

  /** In a task of its own, so that a search through many texts does not hold up the page. */
  searchInContent(query: string, caseSensitive: boolean, isRegex: boolean, callback: SearchCallback): void {
    setTimeout(() => callback(performSearchInContent(this._content, query, caseSensitive, isRegex)));
  }
}
