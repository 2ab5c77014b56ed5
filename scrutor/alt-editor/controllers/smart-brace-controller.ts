/*
 * Adds bracket handling to typing: the handlers registered here look at the selection and the
 * characters beside it, then either edit the model and place the caret, or return false so that
 * the key does its usual work. Stepping over a closing bracket depends on whether it has a
 * partner, which the brace matcher or a count along the line decides.
 */
import { TextRange } from '../../foundation/text/text-range.ts';
import { isWordChar } from '../../source-view/editor/text-utils.ts';
import { KeyboardShortcut } from '../../ui/input/keyboard-shortcut.ts';
import type { BraceMatcher } from '../model/brace-matcher.ts';
import { highlightOf } from '../model/line-highlight.ts';
import type { TextEditorModel } from '../model/text-editor-model.ts';
import type { KeyCommand } from '../text-panel/editing/key-commands.ts';
import type { TextEditorMainPanel } from '../text-panel/main-panel.ts';
import { isBraceChar, isStopChar } from '../text-utils.ts';

/**
 * Square brackets are not among them, so Backspace in "[|]" removes only the "[".
 */
const pairs = ['()', '{}'];

/** Types brackets in pairs, steps over a closing one that is there already, and removes an empty pair as one. */
export class SmartBraceController {
  constructor(
    private readonly _mainPanel: TextEditorMainPanel,
    private readonly _textModel: TextEditorModel,
    private readonly _braceMatcher: BraceMatcher,
  ) {}

  registerShortcuts(shortcuts: Map<number, KeyCommand>): void {
    const { makeKey, Keys } = KeyboardShortcut;
    shortcuts.set(makeKey(Keys.Backspace.code), () => this._handleBackspace());
  }

  registerCharOverrides(charOverrides: Map<string, KeyCommand>): void {
    for (const pair of pairs) {
      charOverrides.set(pair[0], () => this._handleBracePairInsertion(pair));
      charOverrides.set(pair[1], () => this._handleClosingBraceOverride(pair));
    }
  }

  private _handleBackspace(): boolean {
    const caret = this._mainPanel.selection();
    // At column 0 there is nothing to the left, and the slice below would start at -1, which
    // counts from the end of the line.
    if (this._mainPanel.readOnly() || !caret?.isEmpty() || !caret.startColumn) return false;
    const { startLine: line, startColumn: column } = caret;
    // For "f(|)" the column is 2 and the slice from 1 to 3 gives "()".
    if (!pairs.includes(this._textModel.line(line).slice(column - 1, column + 1))) return false;
    this._textModel.editRange(new TextRange(line, column - 1, line, column + 1), '');
    this._placeCaret(line, column - 1);
    return true;
  }

  private _handleBracePairInsertion(pair: string): boolean {
    // A selection made backwards is turned round, so that line and column are where the pair will
    // start.
    const selection = this._mainPanel.selection()?.normalize();
    if (this._mainPanel.readOnly() || !selection) return false;
    const { startLine: line, startColumn: column } = selection;
    const next = selection.isEmpty() ? this._textModel.line(line).charAt(column) : '';
    // Before "a" or ";" a lone bracket is typed; before a blank, another bracket or the line's
    // end, a pair.
    if (isWordChar(next) || (isStopChar(next) && !isBraceChar(next))) return false;
    this._textModel.editRange(selection, pair);
    this._placeCaret(line, column + 1);
    return true;
  }

  private _handleClosingBraceOverride(pair: string): boolean {
    const caret = this._mainPanel.selection();
    if (!caret?.isEmpty()) return false;
    const { startLine: line, startColumn: column } = caret;
    if (this._textModel.line(line).charAt(column) !== pair[1] || !this._hasPartner(pair, line, column))
      return false;
    // Only the caret moves, the text stays as it is.
    this._placeCaret(line, column + 1);
    return true;
  }

  /** Pairs are typed where the highlighter files no brackets too: in comments, plain text and very long texts. */
  private _hasPartner(pair: string, line: number, column: number): boolean {
    // Asks whether the highlighter has recorded a bracket at exactly this column.
    const isFiled = highlightOf(this._textModel, line)?.braces.some(brace => brace.startColumn === column);
    if (!isFiled) return leavesBracketOpen(this._textModel.line(line).slice(0, column), pair);
    return this._braceMatcher.enclosingBraces(line, column) !== null;
  }

  private _placeCaret(line: number, column: number): void {
    this._mainPanel.restoreSelection(TextRange.createFromLocation(line, column), true);
  }
}

function leavesBracketOpen(text: string, [opening, closing]: string): boolean {
  let depth = 0;
  for (const character of text) {
    // A closing bracket with nothing open is passed over: "a)(b" ends at depth 1, not 0.
    if (character === opening) depth++;
    else if (character === closing && depth) depth--;
  }
  return depth > 0;
}
