import { bisect } from '../../foundation/lists.ts';
import { type BraceType, highlightOf, type TokenRecord } from './line-highlight.ts';
import type { TextEditorModel } from './text-editor-model.ts';

export interface FoundBrace {
  lineNumber: number;
  column: number;
  token: BraceType;
}

export interface BracePair {
  leftBrace: FoundBrace;
  rightBrace: FoundBrace;
}

/** To the left or to the right. */
type Direction = -1 | 1;

const partners: Record<BraceType, BraceType> = {
  'brace-start': 'brace-end',
  'brace-end': 'brace-start',
  'block-start': 'block-end',
  'block-end': 'block-start',
};

/**
 * Pairs the brackets that the highlighter has filed: one in a string or a comment does not exist for it, and a search
 * ends in null at a line that is not highlighted and at crossed pairs. With a limit of N, a search looks at no more
 * than N - 1 brackets.
 */
export class BraceMatcher {
  constructor(private readonly _textModel: TextEditorModel) {}

  /** The nearest unmatched opening bracket at or left of the column. */
  findLeftCandidate(lineNumber: number, column: number, maxBraceIteration?: number): FoundBrace | null {
    return this._findCandidate(lineNumber, column, -1, maxBraceIteration);
  }

  /** The nearest unmatched closing bracket at or right of the column. */
  findRightCandidate(lineNumber: number, column: number, maxBraceIteration?: number): FoundBrace | null {
    return this._findCandidate(lineNumber, column, 1, maxBraceIteration);
  }

  /** The pair of the bracket at the column; without one there, the nearest pair around the column. */
  enclosingBraces(lineNumber: number, column: number, maxBraceIteration?: number): BracePair | null {
    const leftBrace = this.findLeftCandidate(lineNumber, column, maxBraceIteration);
    const rightBrace = leftBrace && this.findRightCandidate(lineNumber, column, maxBraceIteration);
    return rightBrace && partners[leftBrace.token] === rightBrace.token ? { leftBrace, rightBrace } : null;
  }

  private _findCandidate(
    line: number,
    column: number,
    direction: Direction,
    limit?: number,
  ): FoundBrace | null {
    const nested: BraceType[] = [];
    let stepsLeft = limit || Infinity;
    for (const brace of this._bracesFrom(line, column, direction)) {
      const isSought = brace.token.endsWith(direction < 0 ? '-start' : '-end');
      // The bracket at the column is the one whose partner is sought.
      if (!isSought && brace.lineNumber === line && brace.column === column) continue;
      if (--stepsLeft <= 0) return null;
      if (!isSought) nested.push(brace.token);
      else if (!nested.length) return brace;
      else if (nested.pop() !== partners[brace.token]) return null;
    }
    return null;
  }

  /** Begins with the bracket at the column, if there is one. */
  private *_bracesFrom(startLine: number, column: number, direction: Direction): Generator<FoundBrace> {
    for (let lineNumber = startLine; ; lineNumber += direction) {
      const braces = highlightOf(this._textModel, lineNumber)?.braces;
      if (!braces) return;
      const from = lineNumber === startLine ? column : -direction * Infinity;
      for (let index = firstIndex(braces, from, direction); braces[index]; index += direction)
        yield { lineNumber, column: braces[index].startColumn, token: braces[index].token };
    }
  }
}

function firstIndex(braces: readonly TokenRecord[], column: number, direction: Direction): number {
  if (direction > 0) return bisect(braces, brace => brace.startColumn < column);
  return bisect(braces, brace => brace.startColumn <= column) - 1;
}
