import type { TextEditor } from '../../../source-view/editor/text-editor.ts';

export interface BreakpointMark {
  condition: string;
  enabled: boolean;
}

/** By line. */
export type MarkedLines = Map<number, BreakpointMark>;

const attribute = 'breakpoint';

/** The breakpoints in an editor's gutter. A mark moves with its line, and goes with it or with the whole text. */
export class BreakpointMarks {
  constructor(private readonly _editor: TextEditor) {}

  lines(): MarkedLines {
    const editor = this._editor;
    return new Map(
      editor
        .linesWithAttribute(attribute)
        .map(line => [line, editor.getAttribute(line, attribute) as BreakpointMark]),
    );
  }

  /** A muted mark looks like a disabled one, and still knows what it is. */
  add(line: number, mark: BreakpointMark, isMuted: boolean): void {
    const editor = this._editor;
    if (editor.getAttribute(line, attribute) !== mark) editor.setAttribute(line, attribute, mark);
    editor.removeBreakpoint(line);
    editor.addBreakpoint(line, isMuted || !mark.enabled, Boolean(mark.condition));
  }

  remove(line: number): void {
    this._editor.removeAttribute(line, attribute);
    this._editor.removeBreakpoint(line);
  }

  /** These and no others. */
  show(lines: MarkedLines, isMuted: boolean): void {
    for (const line of this._editor.linesWithAttribute(attribute)) if (!lines.has(line)) this.remove(line);
    for (const [line, mark] of lines) this.add(line, mark, isMuted);
  }
}
