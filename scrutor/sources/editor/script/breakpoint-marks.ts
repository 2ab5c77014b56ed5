import type { Breakpoint } from '../../../debugger/breakpoints/breakpoint.ts';
import type { MarkedLines } from '../../../debugger/breakpoints/breakpoint-manager.ts';
import type { TextEditor } from '../../../source-view/editor/text-editor.ts';

/** Holds those whose line it is, wherever they show. */
const owners = 'breakpoints';

/** Holds how the line's number looks. */
const look = 'breakpoint-look';

/** The breakpoints in an editor's gutter. They move with their lines, and go with these or with the whole text. */
export class BreakpointMarks {
  constructor(private readonly _editor: TextEditor) {}

  /**
   * A line that undo brings back still has what it had: such a breakpoint may have been removed since, which is left out,
   * or be on another line by now, and is then on both.
   */
  lines(): [Breakpoint, number][] {
    const editor = this._editor;
    return editor
      .linesWithAttribute(owners)
      .flatMap(line =>
        (editor.getAttribute(line, owners) as Breakpoint[]).map((one): [Breakpoint, number] => [one, line]),
      )
      .filter(([breakpoint]) => !breakpoint.isRemoved());
  }

  /** Puts these on their lines, and no others. */
  place(lines: MarkedLines): void {
    const byLine = groupByLine(lines);
    const editor = this._editor;
    for (const line of editor.linesWithAttribute(owners))
      if (!byLine.has(line)) editor.removeAttribute(line, owners);
    for (const [line, breakpoints] of byLine) {
      const present = (editor.getAttribute(line, owners) ?? []) as Breakpoint[];
      const isSame = present.length === breakpoints.length && present.every(one => breakpoints.includes(one));
      if (!isSame) editor.setAttribute(line, owners, breakpoints);
    }
  }

  /** Marks these lines and no others. A muted mark looks like that of a disabled breakpoint. */
  show(lines: Iterable<readonly [Breakpoint, number]>, isMuted: boolean): void {
    const byLine = groupByLine(lines);
    const editor = this._editor;
    for (const line of editor.linesWithAttribute(look)) {
      if (byLine.has(line)) continue;
      editor.removeAttribute(line, look);
      editor.removeBreakpoint(line);
    }
    for (const [line, breakpoints] of byLine) {
      const isPale = isMuted || !breakpoints.some(breakpoint => breakpoint.enabled());
      const isConditional = breakpoints.every(breakpoint => breakpoint.condition());
      const newLook = `${isPale} ${isConditional}`;
      if (editor.getAttribute(line, look) === newLook) continue;
      editor.setAttribute(line, look, newLook);
      editor.removeBreakpoint(line);
      editor.addBreakpoint(line, isPale, isConditional);
    }
  }
}

function groupByLine(lines: Iterable<readonly [Breakpoint, number]>): Map<number, Breakpoint[]> {
  const byLine = new Map<number, Breakpoint[]>();
  for (const [breakpoint, line] of lines) byLine.set(line, [...(byLine.get(line) ?? []), breakpoint]);
  return byLine;
}
