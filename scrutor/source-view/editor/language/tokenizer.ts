import type { Parser } from '@lezer/common';
import { css, javascript, markup } from './grammars.ts';
import { styledSpans, tokenTypeOfClass } from './token-types.ts';

export interface Token {
  text: string;
  /** None for white space, punctuation and plain text. */
  type: string | undefined;
  /** Where it begins in the whole text. */
  offset: number;
  /** Counts from 0, as the columns do. */
  line: number;
  startColumn: number;
  endColumn: number;
  /** It is the rest, or a part of the rest, of a token that began on an earlier line. */
  continues: boolean;
}

/** Calls back for every token, in order. Runs of white space are tokens too; line feeds belong to none. */
export type Tokenize = (text: string, callback: (token: Token) => void) => void;

const parsers = new Map<string, Parser>([
  ['text/javascript', javascript],
  ['text/css', css],
  ['text/html', markup(javascript, css)],
]);

/** In a text that has no known type, every token is plain. Works without a page, in workers. */
export function createTokenizer(mimeType: string): Tokenize {
  const parser = parsers.get(mimeType);
  return (text, callback) => {
    let line = 0;
    let lineStart = 0;
    /** Sought once a line: a script of 3 MB may have one alone. */
    let lineEnd = endOfLine(text, 0);

    /** A comment or string may span lines: each of them gets its part. */
    const typed = (from: number, to: number, type: string | undefined) => {
      let start = from;
      for (;;) {
        const end = Math.min(lineEnd, to);
        if (end > start) {
          const [startColumn, endColumn] = [start - lineStart, end - lineStart];
          const continues = start > from;
          callback({
            text: text.slice(start, end),
            type,
            offset: start,
            line,
            startColumn,
            endColumn,
            continues,
          });
        }
        if (end === to) return;
        line++;
        lineStart = start = end + 1;
        lineEnd = endOfLine(text, lineStart);
      }
    };
    const plain = (from: number, to: number) => {
      for (const { 0: token, index } of text.slice(from, to).matchAll(plainTokens))
        typed(from + index, from + index + token.length, undefined);
    };

    let end = 0;
    if (parser) {
      for (const { from, to, classes } of styledSpans(parser.parse(text))) {
        plain(end, from);
        typed(from, to, tokenTypeOfClass(classes));
        end = to;
      }
    }
    plain(end, text.length);
  };
}

function endOfLine(text: string, start: number): number {
  const lineFeed = text.indexOf('\n', start);
  return lineFeed < 0 ? text.length : lineFeed;
}

/** White space, words, and each sign or rarer blank for itself. */
const plainTokens = /[ \t\n\r\f]+|[^\s!-/:-@[-`{-~]+|./gs;
