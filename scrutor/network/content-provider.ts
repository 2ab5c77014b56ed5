import { createPlainTextSearchRegex } from '../foundation/text/search-expression.ts';
import { linesOf } from '../foundation/text/text.ts';
import { positionOf, recordsOf, textOf } from '../protocol/foreign.ts';
import type { ResourceType } from './resource-type.ts';

/** A line that matches: its index from 0, and its text without the line break. */
export class SearchMatch {
  constructor(
    readonly lineNumber: number,
    readonly lineContent: string,
  ) {}
}

/** Without content, `refusal` says why it could not be had this time, unless there is none at all. */
export type ContentCallback = (content: string | null, refusal?: string | null) => void;
/** Null where the text could not be searched: whether it has matches is not known then. */
export type SearchCallback = (matches: SearchMatch[] | null) => void;

/** Whatever has a text that can be shown and searched. Callbacks run once, possibly before the call returns. */
export interface ContentProvider {
  /** '' where the content has no address of its own. */
  contentURL(): string;
  contentType(): ResourceType;
  /** Answers null when the content cannot be had. What was refused may be asked for again. */
  requestContent(callback: ContentCallback): void;
  searchInContent(query: string, caseSensitive: boolean, isRegex: boolean, callback: SearchCallback): void;
}

/** What the backend has answered to a search; null when it has refused. */
export function searchMatchesOf(payload: unknown): SearchMatch[] | null {
  const matches = recordsOf<SearchMatch>(payload);
  if (!matches) return null;
  return matches.map(match => new SearchMatch(positionOf(match.lineNumber), textOf(match.lineContent)));
}

/**
 * The lines that hold the text. Null for an expression, which could take for ever: whoever looks for one takes the text and
 * an `ExpressionSearch`.
 */
export function performSearchInContent(
  content: string,
  query: string,
  caseSensitive: boolean,
  isRegex: boolean,
): SearchMatch[] | null {
  if (isRegex) return null;
  const regex = createPlainTextSearchRegex(query, caseSensitive ? '' : 'i');
  return linesOf(content).flatMap((line, lineNumber) =>
    regex.test(line) ? new SearchMatch(lineNumber, line) : [],
  );
}
