/*
 * Checks which pair of brackets encloses a caret. `pairIn` takes a text with "|" at the caret and
 * highlights it without the mark, because the matcher sees only brackets that the highlighter has
 * filed.
 */
import { expect, test } from 'vitest';
import { BraceMatcher } from './brace-matcher.ts';
import { modelOf } from './testing.ts';
import { TextEditorHighlighter } from './text-editor-highlighter.ts';

/** The pair around the "|" in the text, as "line:column" twice. */
function pairIn(text: string, { limit = 0, highlightedLines = 99 } = {}): string | null {
  const model = modelOf(text.replace('|', ''));
  const highlighter = new TextEditorHighlighter(model, () => {});
  highlighter.mimeType = 'text/javascript';
  highlighter.highlight(highlightedLines);
  // The caret's line is the number of breaks before the mark, and its column is the length of the
  // last piece.
  const before = text.split('|')[0].split('\n');
  const pair = new BraceMatcher(model).enclosingBraces(before.length - 1, before.at(-1)!.length, limit);
  return (
    pair && [pair.leftBrace, pair.rightBrace].map(brace => `${brace.lineNumber}:${brace.column}`).join(' ')
  );
}

test.each([
  ['a|(b)c', '0:1 0:3'],
  ['a(|b)c', '0:1 0:3'],
  ['a(b|)c', '0:1 0:3'],
  ['{()\n\n(a)|b{}\n")" /* } */()}', '0:0 3:13'],
  ['|a(b)', null],
  ['|{(})', null],
  ['(|a}', null],
  ['[|a]', null],
])('%j', (text, pair) => {
  expect(pairIn(text)).toBe(pair);
});

test('gives up at a line that is not highlighted, and at its limit', () => {
  expect(pairIn('|{\n\n}', { highlightedLines: 2 })).toBeNull();
  expect(pairIn('a|(b)c', { limit: 1 })).toBeNull();
  expect(pairIn('a|(b)c', { limit: 2 })).toBe('0:1 0:3');
  // Rightwards the bracket at the caret is skipped for free, but the inner pair counts: 2 - 1 - 1
  // = 0 ends the search.
  expect(pairIn('a|((b))c', { limit: 2 })).toBeNull();
});
