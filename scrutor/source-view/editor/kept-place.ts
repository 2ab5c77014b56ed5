import { followLine, type Passage, placeFollower, sameLines } from '../../foundation/text/text-comparison.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import type { TextEditor } from './text-editor.ts';

/** Where the user was in a text of which others have left nothing there. */
interface LostPlace {
  lines: readonly string[];
  selection: TextRange;
  firstLine: number;
  /** Where that is in the present text: whoever is elsewhere has gone there. */
  ledTo: string;
}

/**
 * Selection and first visible line stay at their code when others replace an editor's text. When the code goes and
 * comes back, so do they.
 */
export class KeptPlace {
  private _lost: LostPlace | undefined;

  constructor(private readonly _editor: TextEditor) {}

  /** The passages compare the present lines with the new ones. */
  keep(
    oldLines: readonly string[],
    newLines: readonly string[],
    passages: readonly Passage[],
    setText: () => void,
  ): void {
    const editor = this._editor;
    const lost = this._lost?.ledTo === this._present() ? this._lost : undefined;
    const { lines, selection, firstLine } = lost ?? {
      lines: oldLines,
      selection: editor.selection(),
      firstLine: editor.firstVisibleLine(),
    };
    const comparison = lost ? sameLines(lines, newLines) : passages;
    const follow = placeFollower(lines, newLines, comparison);
    const { startLine, startColumn, endLine, endColumn } = selection;
    const [newFirstLine] = follow(firstLine, 0);
    setText();
    if (editor.firstVisibleLine() !== newFirstLine) editor.scrollToLine(newFirstLine);
    editor.setSelection(new TextRange(...follow(startLine, startColumn), ...follow(endLine, endColumn)));
    const isThere = followLine(comparison, endLine) !== undefined && newLines.some(line => line.trim());
    this._lost = isThere ? undefined : { lines, selection, firstLine, ledTo: this._present() };
  }

  private _present(): string {
    const editor = this._editor;
    return `${editor.linesCount} ${editor.firstVisibleLine()} ${editor.selection()}`;
  }
}
