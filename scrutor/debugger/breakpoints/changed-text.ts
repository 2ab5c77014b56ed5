import { linesOf } from '../../foundation/text/text.ts';
import {
  followLine,
  type Passage,
  placeFollower,
  sameLines,
  turnedAround,
} from '../../foundation/text/text-comparison.ts';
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
    const { old, passages, follow } = this._compare();
    if (followLine(passages, line) !== undefined) return follow(line, column);
    const newLine = line < old.length ? movedLine(this._compare(), line) : undefined;
    return newLine === undefined ? undefined : [newLine, column];
  }

  /**
   * For a text that has come as a whole, where nobody has deleted a line by hand: as `newPosition`, and where as many
   * lines have come as have gone, each stands for one.
   */
  newOrReplacedPosition(position: FormatterLocation): FormatterLocation | undefined {
    const found = this.newPosition(position);
    return found || !isReplaced(this._compare(), position[0]) ? found : this._compare().follow(...position);
  }

  private _compare(): Comparison {
    this._comparison ??= compare(this._before, this._after);
    return this._comparison;
  }
}

function compare(before: string, after: string): Comparison {
  const [old, now] = [linesOf(before), linesOf(after)];
  const passages = sameLines(old, now);
  return { old, now, passages, follow: placeFollower(old, now, passages) };
}

/** A comparison keeps the order of the lines. One that was moved is told by its text, where only one has that. */
function movedLine({ old, now, passages }: Omit<Comparison, 'follow'>, line: number): number | undefined {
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

/** By one other line, which has not been moved there. */
function isReplaced({ old, now, passages }: Comparison, line: number): boolean {
  const passage = passages.find(({ oldEnd }) => line < oldEnd);
  if (!passage) return false;
  const { oldStart, oldEnd, newStart, newEnd } = passage;
  const wayBack = { old: now, now: old, passages: passages.map(turnedAround) };
  return (
    oldEnd - oldStart === newEnd - newStart && movedLine(wayBack, newStart + line - oldStart) === undefined
  );
}
