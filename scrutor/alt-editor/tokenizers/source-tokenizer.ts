import { charAt, type Stretch } from './scanning.ts';

/**
 * All that a construct over several lines needs in order to go on. It survives the trip through JSON, and equal
 * states give equal texts: members keep one order, and one that no longer applies is removed.
 */
export interface TokenizerCondition {
  /** Selects the rules for the next token. */
  lexCondition: number;
}

/**
 * Cuts one line into tokens, one a call. Whoever uses it sets `line` and `condition` first, in either order, so
 * one instance serves many in turn, and reading can go on at any boundary between two tokens.
 */
export abstract class SourceTokenizer<Condition extends TokenizerCondition = TokenizerCondition> {
  /** The caller's record, which `nextToken` changes in place. */
  condition: Condition = this.createInitialCondition();
  /** Of the token that was read last; null for plain text. */
  tokenType: string | null = null;

  protected _line = '';

  /** Without its line break. */
  set line(line: string) {
    this._line = line;
  }

  /** For the first line of a text. */
  abstract createInitialCondition(): Condition;

  /**
   * Reads the longest token that starts at the cursor and returns the position after it. That is always further on,
   * and lies past the line's length when the token took in the line's end.
   */
  abstract nextToken(cursor: number): number;

  getLexCondition(): number {
    return this.condition.lexCondition;
  }

  setLexCondition(lexCondition: number): void {
    this.condition.lexCondition = lexCondition;
  }

  protected _charAt(position: number): string {
    return charAt(this._line, position);
  }

  /** What every rule ends in. */
  protected _token(type: string | null, end: number, lexCondition = this.getLexCondition()): number {
    this.tokenType = type;
    this.setLexCondition(lexCondition);
    return end;
  }

  /** A piece of a construct that began on an earlier line. A character that cannot belong to it is plain text. */
  protected _continuedToken(
    type: string | null,
    cursor: number,
    piece: Stretch,
    lexConditionAfter: number,
  ): number {
    if (piece.isClosed) return this._token(type, piece.end, lexConditionAfter);
    return piece.end > cursor ? this._token(type, piece.end) : this._token(null, cursor + 1);
  }
}
