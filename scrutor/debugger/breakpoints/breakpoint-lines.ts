/*
 * Indexes breakpoints by file and then by line, with several allowed on one line, so that lookups
 * need no search through all breakpoints.
 */
import { remove } from '../../foundation/lists.ts';
import { UILocation } from '../../workspace/locations.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Breakpoint } from './breakpoint.ts';

/** One of the places where a breakpoint shows. */
export interface BreakpointLocation {
  breakpoint: Breakpoint;
  uiLocation: UILocation;
}

/** Which breakpoints show on which lines. It holds no empty line and no file without one. */
export class BreakpointLines {
  private readonly _files = new Map<UISourceCode, Map<number, Breakpoint[]>>();

  add({ breakpoint, uiLocation: { uiSourceCode, lineNumber } }: BreakpointLocation): void {
    const lines = this._files.get(uiSourceCode) ?? new Map<number, Breakpoint[]>();
    this._files.set(uiSourceCode, lines);
    // Appends, so the one added earliest stays the one that `first` returns. The list is built
    // anew, not extended in place.
    lines.set(lineNumber, [...(lines.get(lineNumber) ?? []), breakpoint]);
  }

  /** Whether the line had any breakpoint. */
  remove({ breakpoint, uiLocation: { uiSourceCode, lineNumber } }: BreakpointLocation): boolean {
    const lines = this._files.get(uiSourceCode);
    const breakpoints = lines?.get(lineNumber);
    if (!lines || !breakpoints) return false;
    remove(breakpoints, breakpoint);
    // Emptied lines go before the size is checked, so that removing the last breakpoint of a file
    // drops the file as well.
    if (!breakpoints.length) lines.delete(lineNumber);
    if (!lines.size) this._files.delete(uiSourceCode);
    return true;
  }

  first(uiSourceCode: UISourceCode, lineNumber: number): Breakpoint | null {
    return this._files.get(uiSourceCode)?.get(lineNumber)?.[0] ?? null;
  }

  /** From the top down. */
  inFile(uiSourceCode: UISourceCode): BreakpointLocation[] {
    // A Map iterates in the order of insertion. Lines added as 10 and then 2 come out as 2, 10,
    // since the comparison is by number.
    const lines = [...(this._files.get(uiSourceCode) ?? [])].sort(([a], [b]) => a - b);
    return lines.flatMap(([lineNumber, breakpoints]) =>
      breakpoints.map(breakpoint => ({
        breakpoint,
        uiLocation: new UILocation(uiSourceCode, lineNumber, 0),
      })),
    );
  }

  /**
   * Files come in the order in which they entered the map; only the lines within each are sorted.
   */
  all(): BreakpointLocation[] {
    return [...this._files.keys()].flatMap(uiSourceCode => this.inFile(uiSourceCode));
  }
}
