import { TextRange } from '../../foundation/text/text-range.ts';
import { SourcesPanelDescriptor } from '../../shell/descriptors/sources-panel-descriptor.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { UISourceCodeFrame } from './ui-source-code-frame.ts';

/** The frame of a style sheet: keys step the number at the caret and keep its unit. */
export class CSSSourceFrame extends UISourceCodeFrame {
  constructor(uiSourceCode: UISourceCode) {
    super(uiSourceCode);
    const keys = SourcesPanelDescriptor.ShortcutKeys;
    const steps = [
      [keys.IncreaseCSSUnitByOne, 1],
      [keys.DecreaseCSSUnitByOne, -1],
      [keys.IncreaseCSSUnitByTen, 10],
      [keys.DecreaseCSSUnitByTen, -10],
    ] as const;
    for (const [shortcuts, change] of steps)
      this.addShortcuts(shortcuts, () => this._handleUnitModification(change));
  }

  private _handleUnitModification(change: number): boolean {
    const editor = this.textEditor;
    const { startLine: line, startColumn: column } = editor.selection().normalize();
    const token = editor.tokenAtTextPosition(line, column) ?? editor.tokenAtTextPosition(line, column - 1);
    if (editor.readOnly() || token?.type !== 'css-number') return false;
    const range = new TextRange(line, token.startColumn, line, token.endColumn + 1);
    const text = modifyUnit(editor.copyRange(range), change);
    if (text === undefined) return false;
    editor.setSelection(editor.editRange(range, text));
    return true;
  }
}

/** With as many decimals as before. None for a text that does not begin with a whole number. */
function modifyUnit(text: string, change: number): string | undefined {
  const [, number, decimals = '', unit] = /^([+-]?\d+(?:\.(\d{1,100}))?)(.*)$/.exec(text) ?? [];
  return number && (Number(number) + change).toFixed(decimals.length) + unit;
}
