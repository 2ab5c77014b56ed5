import type { DebuggerLocation } from '../../../debugger/debugger-location.ts';
import { TextRange } from '../../../foundation/text/text-range.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import type { HighlightDescriptor, TextEditor } from '../../../source-view/editor/text-editor.ts';

interface Mark {
  position: DebuggerLocation;
  /** On one line; the end column belongs to it. */
  range: TextRange;
  highlight?: HighlightDescriptor;
}

/**
 * Marks the calls that a step could go into. One is emphasized: that which runs first, or the one that the user
 * has come to in going round them. The round has one stop more than there are marks, where none is chosen.
 */
export class StepIntoMarkup {
  /** Set while the user goes round. */
  private _currentSelection: number | undefined;

  private constructor(
    private readonly _editor: TextEditor,
    /** In the order of the text. */
    private readonly _marks: Mark[],
    private readonly _firstToExecute: number,
  ) {}

  /** The positions come in the order in which they run. None when there is nothing to mark. */
  static create(editor: TextEditor, positions: DebuggerLocation[]): StepIntoMarkup | undefined {
    const marks = positions.flatMap(position => {
      const location = Velsor.debuggerModel.rawLocationToUILocation(position);
      if (!location) return [];
      const { lineNumber: line, columnNumber: column } = location;
      const token = editor.tokenAtTextPosition(line, column);
      const range = new TextRange(line, token?.startColumn ?? column, line, token?.endColumn ?? column);
      return { position, range };
    });
    if (!marks.length) return undefined;
    const sorted = marks.toSorted((a, b) => compare(a.position, b.position));
    return new StepIntoMarkup(editor, sorted, sorted.indexOf(marks[0]));
  }

  show(): void {
    const emphasized = this._currentSelection ?? this._firstToExecute;
    for (const [index, mark] of this._marks.entries()) {
      this._hide(mark);
      const style =
        index === emphasized ? 'source-frame-stepin-mark-highlighted' : 'source-frame-stepin-mark';
      mark.highlight = this._editor.highlightRange(mark.range, style);
    }
  }

  dispose(): void {
    for (const mark of this._marks) this._hide(mark);
  }

  startIteratingSelection(): void {
    this._select(this._marks.length);
  }

  stopIteratingSelection(): void {
    this._select(undefined);
  }

  iterateSelection(backward: boolean): void {
    if (this._currentSelection === undefined) return;
    const stops = this._marks.length + 1;
    this._select((this._currentSelection + (backward ? stops - 1 : 1)) % stops);
  }

  getSelectedItemIndex(): number | undefined {
    return this._currentSelection === this._marks.length ? undefined : this._currentSelection;
  }

  /** The point is that of a mouse event. */
  findItemByCoordinates(x: number, y: number): number | undefined {
    const place = this._editor.coordinatesToCursorPosition(x, y);
    if (!place) return undefined;
    const { startLine: line, startColumn: column } = place;
    const index = this._marks.findIndex(
      ({ range }) => range.startLine === line && range.startColumn <= column && column <= range.endColumn,
    );
    return index < 0 ? undefined : index;
  }

  getRawPosition(index: number): DebuggerLocation {
    return this._marks[index].position;
  }

  private _select(index: number | undefined): void {
    if (index === this._currentSelection) return;
    this._currentSelection = index;
    this.show();
  }

  private _hide(mark: Mark): void {
    if (mark.highlight) this._editor.removeHighlight(mark.highlight);
    mark.highlight = undefined;
  }
}

function compare(a: DebuggerLocation, b: DebuggerLocation): number {
  return a.lineNumber - b.lineNumber || a.columnNumber - b.columnNumber;
}
