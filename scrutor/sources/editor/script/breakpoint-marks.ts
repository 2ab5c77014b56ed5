import type { Breakpoint } from '../../../debugger/breakpoints/breakpoint.ts';
import type { TextEditor } from '../../../source-view/editor/text-editor.ts';

/** By line. */
export type MarkedLines = Map<number, Breakpoint>;

const attribute = 'breakpoint';

/** The breakpoints in an editor's gutter. A mark moves with its line, and goes with it or with the whole text. */
export class BreakpointMarks {
  constructor(private readonly _editor: TextEditor) {}

  lines(): MarkedLines {
    const editor = this._editor;
    return new Map(
      editor
        .linesWithAttribute(attribute)
        .map(line => [line, editor.getAttribute(line, attribute) as Breakpoint]),
    );
  }

  /** A muted mark looks like that of a disabled breakpoint. */
  add(line: number, breakpoint: Breakpoint, isMuted: boolean): void {
    const editor = this._editor;
    if (editor.getAttribute(line, attribute) !== breakpoint) editor.setAttribute(line, attribute, breakpoint);
    editor.removeBreakpoint(line);
    editor.addBreakpoint(line, isMuted || !breakpoint.enabled(), Boolean(breakpoint.condition()));
  }

  remove(line: number): void {
    this._editor.removeAttribute(line, attribute);
    this._editor.removeBreakpoint(line);
  }

  /** These and no others. */
  show(lines: MarkedLines, isMuted: boolean): void {
    for (const line of this._editor.linesWithAttribute(attribute)) if (!lines.has(line)) this.remove(line);
    for (const [line, breakpoint] of lines) this.add(line, breakpoint, isMuted);
  }
}
