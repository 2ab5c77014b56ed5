/*
 * Registers the word keys and works out where each one leads. A single helper moves the end of the
 * selection one step while its start stays put; the arrow handlers collapse or keep that range,
 * and Backspace deletes it.
 */
import { TextRange } from '../../foundation/text/text-range.ts';
import { isMac } from '../../host/platform.ts';
import { isSpaceChar } from '../../source-view/editor/text-utils.ts';
import { KeyboardShortcut } from '../../ui/input/keyboard-shortcut.ts';
import type { TextEditorModel } from '../model/text-editor-model.ts';
import type { KeyCommand } from '../text-panel/editing/key-commands.ts';
import type { TextEditorMainPanel } from '../text-panel/main-panel.ts';
import { isStopChar } from '../text-utils.ts';

type Direction = 'left' | 'right';

/** Moves, selects and deletes by words. A word is a run of word characters, or one of punctuation. */
export class WordMovementController {
  constructor(
    private readonly _mainPanel: TextEditorMainPanel,
    private readonly _textModel: TextEditorModel,
  ) {}

  _registerShortcuts(shortcuts: Map<number, KeyCommand>): void {
    const { makeKey, Keys, Modifiers } = KeyboardShortcut;
    // Alt is the key for this on a Mac, Ctrl elsewhere.
    const modifier = isMac() ? Modifiers.Alt : Modifiers.Ctrl;
    shortcuts.set(makeKey(Keys.Backspace.code, modifier), () => this._handleCtrlBackspace());
    for (const [{ code }, direction] of [
      [Keys.Left, 'left'],
      [Keys.Right, 'right'],
    ] as const) {
      shortcuts.set(makeKey(code, modifier), () => this._handleCtrlArrow(direction));
      shortcuts.set(makeKey(code, modifier | Modifiers.Shift), () => this._handleCtrlShiftArrow(direction));
    }
  }

  private _handleCtrlArrow(direction: Direction): boolean {
    const selection = this._mainPanel.selection();
    if (!selection) return false;
    // Without Shift only the new end matters, so an existing selection is dropped at its moved
    // end.
    this._mainPanel.restoreSelection(this._rangeForCtrlArrowMove(selection, direction).collapseToEnd(), true);
    return true;
  }

  private _handleCtrlShiftArrow(direction: Direction): boolean {
    const selection = this._mainPanel.selection();
    if (!selection) return false;
    this._mainPanel.restoreSelection(this._rangeForCtrlArrowMove(selection, direction), true);
    return true;
  }

  private _handleCtrlBackspace(): boolean {
    const caret = this._mainPanel.selection();
    // With text selected the key is left to the ordinary Backspace, which is not about words.
    if (this._mainPanel.readOnly() || !caret?.isEmpty()) return false;
    const word = this._rangeForCtrlArrowMove(caret, 'left');
    // Even an edit of nothing would end the redo history and count as a change.
    if (word.isEmpty()) return true;
    // The range runs backwards from the caret, for "one two|" from column 7 to 4, so it is turned
    // round for the edit. Its own end, column 4, is where the caret goes next.
    this._textModel.editRange(word.normalize(), '', caret);
    this._mainPanel.restoreSelection(word.collapseToEnd(), true);
    return true;
  }

  /** The selection with its end one step further: over blanks and a word, or over one line break. */
  private _rangeForCtrlArrowMove(selection: TextRange, direction: Direction): TextRange {
    const { startLine, startColumn, endLine, endColumn } = selection;
    const model = this._textModel;
    const to = (line: number, column: number) => new TextRange(startLine, startColumn, line, column);
    // A line break is a step by itself: from column 0 the end goes to the close of the line above
    // and no further. At the very start of the text neither this nor the next case applies, and
    // the range stays empty.
    if (direction === 'left' && !endColumn && endLine) return to(endLine - 1, model.lineLength(endLine - 1));
    if (direction === 'right' && endColumn === model.lineLength(endLine) && endLine + 1 < model.linesCount)
      return to(endLine + 1, 0);
    return to(endLine, columnAfterWord(model.line(endLine), endColumn, direction));
  }
}

/**
 * In "a+=b" from column 1 to the right, "+" makes it a run of punctuation, "=" continues it and
 * "b" ends it at column 3.
 */
function columnAfterWord(line: string, from: number, direction: Direction): number {
  const step = direction === 'left' ? -1 : 1;
  let column = from;
  // The character about to be crossed: when moving left, the one before the column.
  const next = () => line.charAt(step < 0 ? column - 1 : column);
  while (isSpaceChar(next())) column += step;
  const isPunctuation = isStopChar(next());
  // At either end of the line `next()` is "", which ends the loop.
  while (next() && !isSpaceChar(next()) && isStopChar(next()) === isPunctuation) column += step;
  return column;
}
