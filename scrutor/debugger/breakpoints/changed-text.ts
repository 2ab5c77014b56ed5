import { linesOf } from '../../foundation/text/text.ts';
import { followLine, type Passage, placeFollower, sameLines } from '../../foundation/text/text-comparison.ts';
import type { FormatterLocation } from '../../workspace/formatter-source-mapping.ts';

/** Follows lines from a text into another one. The two are compared only when a line is asked for. */
export class ChangedText {
  private _comparison:
    | { old: string[]; now: string[]; passages: Passage[]; follow: ReturnType<typeof placeFollower> }
    | undefined;

  constructor(
    private readonly _before: string,
    private readonly _after: string,
  ) {}

  isBetween(before: string, after: string): boolean {
    return before === this._before && after === this._after;
  }

  /** None for a line that has gone. */
  newPosition([line, column]: FormatterLocation): FormatterLocation | undefined {
    if (this._before === this._after) return [line, column];
    this._comparison ??= compare(this._before, this._after);
    const { old, now, passages, follow } = this._comparison;
    if (followLine(passages, line) !== undefined) return follow(line, column);
    const newLine = line < old.length ? onlyLine(now, old[line]) : undefined;
    return newLine !== undefined && onlyLine(old, old[line]) === line ? [newLine, column] : undefined;
  }
}

function compare(before: string, after: string) {
  const [old, now] = [linesOf(before), linesOf(after)];
  const passages = sameLines(old, now);
  return { old, now, passages, follow: placeFollower(old, now, passages) };
}

/** A comparison keeps the order of the lines. One that was moved can be told by its text, if no other has that. */
function onlyLine(lines: readonly string[], line: string): number | undefined {
  const text = line.trim();
  const isSame = (other: string) => other.trim() === text;
  const found = lines.findIndex(isSame);
  return found >= 0 && found === lines.findLastIndex(isSame) ? found : undefined;
}
