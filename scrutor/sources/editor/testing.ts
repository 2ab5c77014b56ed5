import { TextRange } from '../../foundation/text/text-range.ts';
import type { SourceFrame } from '../../source-view/frame/source-frame.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { showInBox } from '../navigator/testing.ts';

/** Alone in the page, with the colours of its file. */
export function showFrame<Frame extends SourceFrame>(frame: Frame, file: UISourceCode): Frame {
  frame.setHighlighterType(file.highlighterType());
  showInBox(frame, 800, 400);
  return frame;
}

export function insert(frame: SourceFrame, text: string, line = 0, column = 0): void {
  frame.textEditor.editRange(TextRange.createFromLocation(line, column), text);
}

/** Of the line that counts from 0. */
export function gutterCell(line: number): HTMLElement {
  const cells = document.querySelectorAll<HTMLElement>('.cm-lineNumbers .cm-gutterElement');
  return [...cells].find(
    cell => cell.textContent === String(line + 1) && cell.style.visibility !== 'hidden',
  )!;
}

/** The lines with a breakpoint's mark, from 0: "3?" has a condition, "(3)" is pale. */
export function shownMarks(): string[] {
  return [...document.querySelectorAll('.cm-gutterElement.cm-breakpoint')].map(cell => {
    const text = `${Number(cell.textContent) - 1}${cell.matches('.cm-breakpoint-conditional') ? '?' : ''}`;
    return cell.matches('.cm-breakpoint-disabled') ? `(${text})` : text;
  });
}
