/*
 * Follows the selection and keeps at most one highlight, that of the word selected now. A
 * selection counts only if it lies in one line, is a word and has no word character on either
 * side; the same edge test then picks the matches in the text.
 */
import { escapeForRegExp } from '../../foundation/text/text.ts';
import type { TextRange } from '../../foundation/text/text-range.ts';
import { isWord, isWordChar } from '../../source-view/editor/text-utils.ts';
import type { TextEditorModel } from '../model/text-editor-model.ts';
import type { TextEditorMainPanel } from '../text-panel/main-panel.ts';
import type { HighlightDescriptor } from '../text-panel/painting/overlay-highlights.ts';

/** Frames every occurrence of the selected word. */
export class TokenHighlighter {
  private _selected: { word: string; highlight: HighlightDescriptor } | undefined;

  constructor(
    private readonly _mainPanel: TextEditorMainPanel,
    private readonly _textModel: TextEditorModel,
  ) {}

  handleSelectionChange(selection: TextRange | null): void {
    const range = selection && !selection.linesCount ? selection.normalize() : undefined;
    const text = range ? this._textModel.copyRange(range) : '';
    // The same word selected at another place keeps its frames, with no need to search again.
    if (text === this._selected?.word) return;
    this._removeHighlight();
    if (range && this._isWord(range, text)) this._highlight(text);
  }

  private _isWord({ startLine, startColumn, endColumn }: TextRange, text: string): boolean {
    return hasFreeEdges(this._textModel.line(startLine), startColumn, endColumn) && isWord(text);
  }

  private _highlight(word: string): void {
    // A word may hold "$", which has a meaning of its own in a pattern.
    const pattern = escapeForRegExp(word);
    const highlight = this._mainPanel.highlightRegex(pattern, 'text-editor-token-highlight', hasFreeEdges);
    this._selected = { word, highlight };
  }

  private _removeHighlight(): void {
    if (this._selected) this._mainPanel.removeHighlight(this._selected.highlight);
    this._selected = undefined;
  }
}

/** Not the word boundary of regular expressions, which knows neither "$" nor letters beyond ASCII. */
function hasFreeEdges(line: string, start: number, end: number): boolean {
  // Outside the line `charAt` gives "", so a word at its start or end has a free edge there.
  return !isWordChar(line.charAt(start - 1)) && !isWordChar(line.charAt(end));
}
