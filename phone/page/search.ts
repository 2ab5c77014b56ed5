import { performSearchInContent } from '../../scrutor/network/content-provider.ts';

interface Search {
  query: string;
  caseSensitive?: boolean;
  isRegex?: boolean;
}

/** The reply to a search in one text: the lines that match. */
export function searchIn(text: string, { query, caseSensitive = false, isRegex = false }: Search): object {
  return { result: performSearchInContent(text, query, caseSensitive, isRegex) };
}
