/*
 * Cuts a line of script into typed tokens, one a call, with `lexCondition` as the only memory
 * between calls. `nextToken` first goes on with a comment, string or regular expression left open
 * by an earlier line, and otherwise chooses a rule by the character at the cursor. Names, numbers
 * and `)` set `DIV`, punctuation sets `NODIV`, and blanks and closed comments leave the state
 * alone, so a slash after them is still judged by the token before. The functions at the end of
 * the module only measure and keep no state.
 */
import { scanRegexLiteral } from './regex-literal.ts';
import {
  charAt,
  characterTest,
  isDigit,
  isInLine,
  scanBlockComment,
  scanOpeningString,
  scanString,
  simpleEscapeLength,
  skip,
} from './scanning.ts';
import { SourceTokenizer, type TokenizerCondition } from './source-tokenizer.ts';

/** In `DIV` a slash divides, in `NODIV` it opens a regular expression. The others go on from an earlier line. */
const lexConditions = { DIV: 0, NODIV: 1, COMMENT: 2, DSTRING: 3, SSTRING: 4, REGEX: 5 } as const;
const { DIV, NODIV, COMMENT, DSTRING, SSTRING, REGEX } = lexConditions;

/** Each of them is one character longer than another one, or than a single punctuation mark. */
const operators = new Set(
  '!= !== %= && &= *= ++ += -- -= << <<= <= == === >= >> >>= >>> >>>= ^= |= ||'.split(' '),
);

/**
 * `)` is missing because `_codeToken` handles it earlier, with a different state afterwards.
 * Square brackets are plain text.
 */
const bracketTypes = new Map([
  ['{', 'block-start'],
  ['}', 'block-end'],
  ['(', 'brace-start'],
]);

const isBlank = characterTest(/ /);
const isOctalDigit = characterTest(/[0-7]/);
const isHexDigit = characterTest(/[0-9A-Fa-f]/);
/**
 * Digits belong here too, so `_codeToken` must try numbers before names.
 */
const isNamePart = characterTest(/[\w$\u0080-\uffff]/);
const isPunctuation = characterTest(/[!%&(*+,\-.:;<=>?[\]^{|}~]/);
/**
 * The characters that occur in `operators` after the first place. Testing them first saves cutting
 * out a piece of the line for each lookup.
 */
const isOperatorPart = characterTest(/[&+\-<=>|]/);

/** Scripts. Whether a slash divides is judged by the last token alone. */
export class SourceJavaScriptTokenizer extends SourceTokenizer {
  static readonly Keywords: ReadonlySet<string> = new Set(
    `null true false break case catch const default finally for instanceof new var continue function return void
     delete if this do while else in switch throw try typeof debugger class enum export extends import super get set
     with`.split(/\s+/),
  );

  static readonly GlobalObjectValueProperties: ReadonlyMap<string, string> = new Map([
    ['NaN', 'javascript-nan'],
    ['undefined', 'javascript-undef'],
    ['Infinity', 'javascript-inf'],
  ]);

  readonly _lexConditions = lexConditions;

  createInitialCondition(): TokenizerCondition {
    // Nothing precedes the first token that could be divided, so a slash there opens a regular
    // expression.
    return { lexCondition: NODIV };
  }

  nextToken(cursor: number): number {
    const line = this._line;
    switch (this.getLexCondition()) {
      case COMMENT:
        return this._continuedToken('javascript-comment', cursor, scanBlockComment(line, cursor), NODIV);
      case DSTRING:
      case SSTRING: {
        // The two string states differ only in the quote that closes them: a string opened by `'`
        // runs past a `"` on the next line.
        const piece = scanString(line, cursor, this.getLexCondition() === DSTRING ? '"' : "'", escapeLength);
        return this._continuedToken('javascript-string', cursor, piece, NODIV);
      }
      case REGEX:
        return this._continuedToken('javascript-regexp', cursor, scanRegexLiteral(line, cursor), NODIV);
      default:
        return this._codeToken(cursor);
    }
  }

  private _codeToken(cursor: number): number {
    const line = this._line;
    const first = this._charAt(cursor);
    if (first === ' ') return this._token('whitespace', skip(line, cursor, isBlank));
    if (first === '/') return this._slashToken(cursor);
    if (first === '"' || first === "'") return this._stringToken(cursor);
    if (first === ')') return this._token('brace-end', cursor + 1, DIV);
    // Must come before the punctuation test, which also accepts a dot: `.5` is a number, while a
    // dot without a digit after it is punctuation.
    if (isDigit(first === '.' ? this._charAt(cursor + 1) : first))
      return this._token('javascript-number', endOfNumber(line, cursor), DIV);
    if (isPunctuation(first))
      return this._token(bracketTypes.get(first) ?? null, endOfOperator(line, cursor), NODIV);
    const end = endOfName(line, cursor);
    // A character that starts nothing, such as a tab or a lone backslash, is passed over as plain
    // text, so the cursor still moves on.
    return end > cursor
      ? this._token(typeOfName(line.slice(cursor, end)), end, DIV)
      : this._token(null, cursor + 1);
  }

  private _slashToken(cursor: number): number {
    // Comments are recognised before the state is looked at, since they may stand after any token.
    const second = this._charAt(cursor + 1);
    if (second === '/') return this._token('javascript-comment', skip(this._line, cursor, isInLine));
    if (second === '*') {
      const { end, isClosed } = scanBlockComment(this._line, cursor + 2);
      return isClosed
        ? this._token('javascript-comment', end)
        : this._token('javascript-comment', end + 1, COMMENT);
    }
    // In `a/b/=2` the first slash is one token and `/=` another. An operand follows, hence
    // `NODIV`.
    if (this.getLexCondition() === DIV) return this._token(null, cursor + (second === '=' ? 2 : 1), NODIV);

    const { end, isClosed, lastBackslash } = scanRegexLiteral(this._line, cursor + 1);
    if (isClosed) return this._token('javascript-regexp', end);
    // A literal that stays open is accepted only up to its last backslash, and the rest is read in
    // the `REGEX` state: `/a\b c` gives `/a\` and then `b c`. Without a backslash the slash alone
    // is plain text.
    if (lastBackslash >= 0) return this._token('javascript-regexp', lastBackslash + 1, REGEX);
    return this._token(null, cursor + 1);
  }

  private _stringToken(cursor: number): number {
    const string = scanOpeningString(this._line, cursor, escapeLength);
    // Where no string can be read, only the quote is passed over, and what follows is read as
    // code: `"abc` gives a quote and a name.
    if (!string) return this._token(null, cursor + 1);
    if (string.isClosed) return this._token('javascript-string', string.end);
    return this._token('javascript-string', string.end, this._charAt(cursor) === '"' ? DSTRING : SSTRING);
  }
}

function typeOfName(name: string): string {
  // A map and a set find nothing inherited, so `__proto__` is an ordinary name. Case counts:
  // `Null` is no keyword.
  const { GlobalObjectValueProperties, Keywords } = SourceJavaScriptTokenizer;
  return (
    GlobalObjectValueProperties.get(name) ?? (Keywords.has(name) ? 'javascript-keyword' : 'javascript-ident')
  );
}

function endOfName(line: string, start: number): number {
  let end = skip(line, start, isNamePart);
  while (isUnicodeEscape(line, end)) end = skip(line, end + 6, isNamePart);
  return end;
}

function endOfOperator(line: string, start: number): number {
  let end = start + 1;
  // Grows by one character while the result is still an operator, which works because `operators`
  // has no gaps in length: `>`, `>>`, `>>>`, `>>>=`. `!===` is not in the set, so `!==` ends
  // there.
  while (isOperatorPart(charAt(line, end)) && operators.has(line.slice(start, end + 1))) end++;
  return end;
}

/** A number that is cut short ends before its incomplete part. */
function endOfNumber(line: string, start: number): number {
  const startsWithZero = line[start] === '0';
  const second = charAt(line, start + 1);
  // At least one hexadecimal digit is required; otherwise `0x` is the number `0` followed by a
  // name.
  if (startsWithZero && (second === 'x' || second === 'X') && isHexDigit(charAt(line, start + 2)))
    return skip(line, start + 2, isHexDigit);
  if (startsWithZero && isOctalDigit(second)) return skip(line, start, isOctalDigit);

  // After a zero that starts no octal number only the zero counts, so `09` becomes `0` and `9`.
  let end = startsWithZero ? start + 1 : skip(line, start, isDigit);
  if (charAt(line, end) === '.') end = skip(line, end + 1, isDigit);
  if (!'eE'.includes(charAt(line, end))) return end;
  // The first position after `e` and an optional sign. In `1e-5` that is 3, a digit, so the number
  // ends at 4; in `1e+` no digit follows and it ends at 1, before the `e`.
  const exponent = end + ('+-'.includes(charAt(line, end + 1)) ? 2 : 1);
  return isDigit(charAt(line, exponent)) ? skip(line, exponent, isDigit) : end;
}

function escapeLength(line: string, position: number): number {
  return isUnicodeEscape(line, position) ? 6 : simpleEscapeLength(line, position);
}

function isUnicodeEscape(line: string, position: number): boolean {
  if (charAt(line, position) !== '\\' || charAt(line, position + 1) !== 'u') return false;
  // Four digits or more will do, as callers step over exactly six characters.
  return skip(line, position + 2, isHexDigit) >= position + 6;
}
