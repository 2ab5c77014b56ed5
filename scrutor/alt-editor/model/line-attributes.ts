import type { TextRange } from '../../foundation/text/text-range.ts';

/**
 * Where a line is after `oldRange` was replaced by what now covers `newRange`; nothing when it is gone. A line goes
 * with its first character: a change that begins in column 0 takes the line along, a later one leaves it in place.
 */
export function lineAfterChange(line: number, oldRange: TextRange, newRange: TextRange): number | undefined {
  const firstTouched = oldRange.startLine + (oldRange.startColumn ? 1 : 0);
  if (line < firstTouched) return line;
  if (line < firstTouched + oldRange.linesCount) return undefined;
  return line - oldRange.linesCount + newRange.linesCount;
}

/** Named values that stay with their lines. The work follows the number of values, not the length of the text. */
export class LineAttributes<Value = unknown> {
  private readonly _byName = new Map<string, Map<number, Value>>();

  get(line: number, name: string): Value | undefined {
    return this._byName.get(name)?.get(line);
  }

  set(line: number, name: string, value: Value): void {
    const values = this._byName.get(name);
    if (values) values.set(line, value);
    else this._byName.set(name, new Map([[line, value]]));
  }

  remove(line: number, name: string): void {
    this._byName.get(name)?.delete(line);
  }

  removeEverywhere(name: string): void {
    this._byName.delete(name);
  }

  clear(): void {
    this._byName.clear();
  }

  /** In ascending order. */
  linesWith(name: string): number[] {
    return [...(this._byName.get(name)?.keys() ?? [])].sort((a, b) => a - b);
  }

  /** Moves every value as `lineAfterChange` says. False for a change within one line, which moves nothing. */
  followChange(oldRange: TextRange, newRange: TextRange): boolean {
    if (!oldRange.linesCount && !newRange.linesCount) return false;
    this.follow(line => lineAfterChange(line, oldRange, newRange));
    return true;
  }

  /** Moves every value to where its line is now. Values of lines that have gone go too. */
  follow(newLineOf: (line: number) => number | undefined): void {
    for (const [name, values] of this._byName) {
      const moved = new Map<number, Value>();
      for (const [line, value] of values) {
        const newLine = newLineOf(line);
        if (newLine !== undefined) moved.set(newLine, value);
      }
      this._byName.set(name, moved);
    }
  }
}
