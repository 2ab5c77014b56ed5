/*
 * Finds the lines of one text for a search with several queries. The text counts only if each
 * query is found somewhere in it; then a line needs just one of them. Plain queries are answered
 * directly, while expressions report through callbacks and are combined when the last has
 * answered.
 */
import { mergeOrdered } from '../../foundation/lists.ts';
import { createSearchRegex } from '../../foundation/text/search-expression.ts';
import { linesOf } from '../../foundation/text/text.ts';
import { SourceRange } from '../../foundation/text/text-range.ts';
import type { ExpressionResult, ExpressionSearch } from '../../host/expressions/expression-search.ts';
import type { Hit } from '../../host/expressions/expression-work.ts';
import { performSearchInContent, SearchMatch } from '../../network/content-provider.ts';
import type { SearchConfig } from './search-config.ts';

/** A line that matches an expression. */
export class ExpressionMatch extends SearchMatch {
  constructor(
    lineNumber: number,
    lineContent: string,
    /** For each query, what it has found. */
    readonly marks: SourceRange[][],
  ) {
    super(lineNumber, lineContent);
  }
}

/** In a text that holds all queries, the lines with any of them, each once and by itself. */
export function findLines(text: string, config: SearchConfig): SearchMatch[] {
  const lists = config
    .queries()
    .map(query => performSearchInContent(text, query, !config.ignoreCase, false) ?? []);
  // One query without a line rules out the whole text, even if the others were found.
  if (!lists.every(({ length }) => length)) return [];
  return lists.reduce((all, lines) => mergeOrdered(all, lines, (a, b) => a.lineNumber - b.lineNumber), []);
}

/** The same for expressions. Returns what cancels it; `isComplete` is false when an expression took too long. */
export function findLinesByExpression(
  search: ExpressionSearch,
  text: string,
  config: SearchConfig,
  callback: (matches: ExpressionMatch[], isComplete: boolean) => void,
): () => void {
  // The lines are split once and shared by all expressions, so their results can be joined by line
  // number.
  const lines = linesOf(text);
  const queries = config.queries();
  const results: ExpressionResult<Hit>[] = [];
  const take = (result: ExpressionResult<Hit>) => {
    results.push(result);
    if (results.length < queries.length) return;
    const isComplete = results.every(({ unsearched }) => !unsearched.length);
    // What was found is handed on even when an expression was given up somewhere; `isComplete`
    // tells that there may be more.
    callback(results.every(({ found }) => found.length) ? matchesOf(lines, results) : [], isComplete);
  };
  const cancels = queries.map(query =>
    search.run('marks', createSearchRegex(query, !config.ignoreCase, true), lines, take),
  );
  return () => {
    for (const cancel of cancels) cancel();
  };
}

function matchesOf(lines: string[], results: ExpressionResult<Hit>[]): ExpressionMatch[] {
  return lines.flatMap((line, lineNumber) => {
    if (!results.some(({ found }) => found[lineNumber])) return [];
    // An expression without a match in this line gets an empty list, so there is an entry for each
    // of them.
    const marks = results.map(({ found }) =>
      (found[lineNumber] ?? []).map(([offset, length]) => new SourceRange(offset, length)),
    );
    return new ExpressionMatch(lineNumber, line, marks);
  });
}
