import { linesOf } from '../../foundation/text/text.ts';
import { followLine, type Passage, placeFollower, sameLines } from '../../foundation/text/text-comparison.ts';
import type { FormatterLocation } from '../../workspace/formatter-source-mapping.ts';

/** A line that was moved is looked for among so many. In a text that is mostly new it would be found by chance. */
const mostCandidates = 1000;

interface Comparison {
  old: string[];
  now: string[];
  passages: Passage[];
  follow: ReturnType<typeof placeFollower>;
}

/** Follows lines from a text into another one. The two are compared only when a line is asked for. */
export class ChangedText {
  private _comparison: Comparison | undefined;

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
    const { old, passages, follow } = this._comparison;
    if (followLine(passages, line) !== undefined) return follow(line, column);
    const newLine = line < old.length ? movedLine(this._comparison, line) : undefined;
    return newLine === undefined ? undefined : [newLine, column];
  }
}

function compare(before: string, after: string): Comparison {
  const [old, now] = [linesOf(before), linesOf(after)];
  const passages = sameLines(old, now);
  return { old, now, passages, follow: placeFollower(old, now, passages) };
}

/** A comparison keeps the order of the lines. One that was moved is told by its text, where only one has that. */
function movedLine({ old, now, passages }: Comparison, line: number): number | undefined {
  const isSame = (text: string) => sameLines([old[line]], [text])[0].isCommon;
  const isOnlyOne = old.every((text, other) => other === line || text.trim() !== old[line].trim());
  const candidates: number[] = [];
  for (const { isCommon, newStart, newEnd } of passages) {
    if (isCommon) continue;
    if (candidates.length + newEnd - newStart > mostCandidates) return undefined;
    for (let newLine = newStart; newLine < newEnd; newLine++) candidates.push(newLine);
  }
  const found = candidates.filter(newLine => isSame(now[newLine]));
  return found.length === 1 && isOnlyOne ? found[0] : undefined;
}
