import type { JavaScriptFormattedContentBuilder } from './javascript-content-builder.ts';
import { layOut } from './javascript-layout.ts';
import { parseScript, type Spans } from './script-tokens.ts';
import { TokenNotes } from './token-notes.ts';

/** Writes a script with regular blanks, line breaks and indentation. It stays the same program. */
export class JavaScriptFormatter {
  constructor(
    private readonly _text: string,
    private readonly _builder: JavaScriptFormattedContentBuilder,
  ) {}

  /** Throws when the text does not parse. */
  format(): void {
    const { program, tokens, comments } = parseScript(this._text);
    const notes = new TokenNotes(this._text, tokens);
    layOut(program, notes);

    let comment = 0;
    for (let token = 0; token < tokens.starts.length; token++) {
      const first = comment;
      while (comments.starts[comment] < tokens.starts[token]) comment++;

      const next = comment > first ? comments.starts[first] : tokens.starts[token];
      this._changeLevel(notes.step(token));
      if (notes.hasBreak(token)) this._builder.addNewLine();
      else if (this._needsSpace(notes, tokens, token, next)) this._builder.addSpace();
      // Comments before a closing bracket belong to what is inside.
      const extraLevel = Number(notes.isClosing(token) && comment > first);
      this._changeLevel(extraLevel);
      for (let i = first; i < comment; i++) this._writeComment(comments.starts[i], comments.ends[i]);
      this._changeLevel(-extraLevel);
      // Comments on lines of their own have used up the break that ends the text.
      if (tokens.starts[token] === this._text.length && notes.hasBreak(token)) this._builder.addNewLine();
      this._builder.addToken(tokens.starts[token], tokens.ends[token]);
    }
  }

  private _changeLevel(step: number): void {
    for (let i = 0; i < step; i++) this._builder.increaseNestingLevel();
    for (let i = 0; i > step; i--) this._builder.decreaseNestingLevel();
  }

  /** `next` is where the token begins, or the first comment before it. */
  private _needsSpace(notes: TokenNotes, tokens: Spans, token: number, next: number): boolean {
    const start = tokens.starts[token];
    const previous = token > 0 ? this._text.slice(tokens.starts[token - 1], tokens.ends[token - 1]) : '';
    const gap = this._text.slice(token > 0 ? tokens.ends[token - 1] : 0, next);
    const isOnSameLine = !gap.includes('\n');
    // A comment on the same line brings its own.
    if (next < start && isOnSameLine) return false;
    return notes.hasBlank(token) || (gap !== '' && isOnSameLine && wouldJoin(previous, this._text[start]));
  }

  private _writeComment(start: number, end: number): void {
    // "#!" means something at the very start only.
    if (start === 0 && this._text.startsWith('#!')) this._builder.addToken(start, end);
    else this._builder.addComment(start, end);
  }
}

/** Whether a token would read as another one with this character of the next one right after it. */
function wouldJoin(token: string, next: string): boolean {
  if (next === '.') return /^\d/.test(token);
  if (next === '+' || next === '-') return token.endsWith(next);
  return wordCharacter.test(next) && wordCharacter.test(token.at(-1) ?? '');
}

const wordCharacter = /[\w$#\\\u0080-\uffff]/;
