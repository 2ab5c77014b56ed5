import { createSearchRegex } from '../../scrutor/foundation/text/search-expression.ts';
import { linesOf } from '../../scrutor/foundation/text/text.ts';

interface Search {
  query: string;
  caseSensitive?: boolean;
  isRegex?: boolean;
}

/** The reply to a search in one text: the lines that match. */
export function searchIn(text: string, { query, caseSensitive = false, isRegex = false }: Search): object {
  const regex = createSearchRegex(query, caseSensitive, isRegex);
  const result = linesOf(text).flatMap((lineContent, lineNumber) =>
    lineContent.search(regex) < 0 ? [] : { lineNumber, lineContent },
  );
  return { result };
}
