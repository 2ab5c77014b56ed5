import type { Breakpoint } from '../../../debugger/breakpoints/breakpoint.ts';
import type { TextEditor } from '../../../source-view/editor/text-editor.ts';

/** A breakpoint may stand twice, and several on one line. */
export type MarkedPlaces = Iterable<readonly [Breakpoint, line: number]>;

/** What a line has in the editor. */
interface LineMark {
  /** Those whose line it is, wherever they show. */
  owners: readonly Breakpoint[];
  /** How the line's number looks. */
  isMarked: boolean;
  isPale: boolean;
  isConditional: boolean;
}

const attribute = 'breakpoints';

/** The breakpoints in an editor's gutter. They move with their lines, and go with these or with the whole text. */
export class BreakpointMarks {
  constructor(private readonly _editor: TextEditor) {}

  /**
   * Those whose lines these are. A line that undo brings back still has what it had: such a breakpoint may have been
   * removed since, which is left out, or be on another line by now, and is then on both.
   */
  lines(): [Breakpoint, line: number][] {
    return [...this._present()].flatMap(([line, { owners }]) =>
      owners.filter(owner => !owner.isRemoved()).map((owner): [Breakpoint, number] => [owner, line]),
    );
  }

  /**
   * Puts these on their lines, and no others. Marked is where they show; a muted mark looks like that of a disabled
   * breakpoint.
   */
  show(owners: MarkedPlaces, isMuted: boolean, shown = owners): void {
    const marks = new Map<number, LineMark>();
    for (const [line, breakpoints] of groupByLine(owners))
      marks.set(line, { owners: breakpoints, isMarked: false, isPale: false, isConditional: false });
    for (const [line, breakpoints] of groupByLine(shown)) {
      const isPale = isMuted || !breakpoints.some(breakpoint => breakpoint.enabled());
      const isConditional = breakpoints.every(breakpoint => breakpoint.condition());
      marks.set(line, { owners: marks.get(line)?.owners ?? [], isMarked: true, isPale, isConditional });
    }
    const present = this._present();
    for (const line of present.keys()) if (!marks.has(line)) this._remove(line);
    for (const [line, mark] of marks) this._set(line, mark, present.get(line));
  }

  private _present(): Map<number, LineMark> {
    const editor = this._editor;
    const lines = editor.linesWithAttribute(attribute);
    return new Map(lines.map(line => [line, editor.getAttribute(line, attribute) as LineMark]));
  }

  private _remove(line: number): void {
    this._editor.removeAttribute(line, attribute);
    this._editor.removeBreakpoint(line);
  }

  private _set(line: number, mark: LineMark, before: LineMark | undefined): void {
    if (before && isSameMark(before, mark)) return;
    const { isMarked, isPale, isConditional } = mark;
    const editor = this._editor;
    editor.setAttribute(line, attribute, mark);
    // Each change of the editor goes through all its marks: none is made in vain.
    const isLess = before?.isPale && !isPale;
    if (before?.isMarked && (!isMarked || isLess || before.isConditional !== isConditional))
      editor.removeBreakpoint(line);
    if (isMarked) editor.addBreakpoint(line, isPale, isConditional);
  }
}

function groupByLine(places: MarkedPlaces): Map<number, Breakpoint[]> {
  const byLine = new Map<number, Breakpoint[]>();
  for (const [breakpoint, line] of places) {
    const breakpoints = byLine.get(line);
    if (breakpoints) breakpoints.push(breakpoint);
    else byLine.set(line, [breakpoint]);
  }
  return byLine;
}

function isSameMark(a: LineMark, b: LineMark): boolean {
  return (
    a.isMarked === b.isMarked &&
    a.isPale === b.isPale &&
    a.isConditional === b.isConditional &&
    a.owners.length === b.owners.length &&
    a.owners.every(owner => b.owners.includes(owner))
  );
}
