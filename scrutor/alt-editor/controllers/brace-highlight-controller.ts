import { TextRange } from '../../foundation/text/text-range.ts';
import type { BraceMatcher } from '../model/brace-matcher.ts';
import type { TextEditorModel } from '../model/text-editor-model.ts';
import type { TextEditorMainPanel } from '../text-panel/main-panel.ts';
import type { HighlightDescriptor } from '../text-panel/painting/overlay-highlights.ts';
import { isBraceChar, isOpeningBraceChar } from '../text-utils.ts';

/** Underlines the bracket at the caret and its partner. */
export class BraceHighlightController {
  private _highlightDescriptors: HighlightDescriptor[] = [];
  /** The caret for which the pair was found. */
  private _highlightedRange: TextRange | undefined;

  constructor(
    private readonly _mainPanel: TextEditorMainPanel,
    private readonly _textModel: TextEditorModel,
    private readonly _braceMatcher: BraceMatcher,
  ) {}

  /** An opening bracket right of the caret comes first, then any left of it, then a closing one right of it. */
  activeBraceColumnForCursorPosition(line: string, column: number): number {
    if (isOpeningBraceChar(line.charAt(column))) return column;
    if (isBraceChar(line.charAt(column - 1))) return column - 1;
    return isBraceChar(line.charAt(column)) ? column : -1;
  }

  handleSelectionChange(selection: TextRange | null): void {
    if (selection?.isEmpty() && this._highlightedRange?.compareTo(selection) === 0) return;
    this._removeHighlight();
    if (!selection?.isEmpty()) return;
    const { startLine, startColumn } = selection;
    const column = this.activeBraceColumnForCursorPosition(this._textModel.line(startLine), startColumn);
    const pair = column < 0 ? null : this._braceMatcher.enclosingBraces(startLine, column);
    if (!pair) return;
    this._highlightedRange = selection.clone();
    this._highlightDescriptors = [pair.leftBrace, pair.rightBrace].map(({ lineNumber, column }) =>
      this._mainPanel.highlightRange(
        TextRange.createFromLocation(lineNumber, column),
        'text-editor-brace-match',
      ),
    );
  }

  /** Due at every change of the text too: the underlines do not move with their brackets. */
  _removeHighlight(): void {
    this._highlightedRange = undefined;
    for (const highlight of this._highlightDescriptors.splice(0)) this._mainPanel.removeHighlight(highlight);
  }
}
