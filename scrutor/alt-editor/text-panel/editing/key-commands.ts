import { settings } from '../../../foundation/settings/settings.ts';
import { TextRange } from '../../../foundation/text/text-range.ts';
import { isMac } from '../../../host/platform.ts';
import { KeyboardShortcut } from '../../../ui/input/keyboard-shortcut.ts';
import { TextEditorModel } from '../../model/text-editor-model.ts';

/** Says whether it has dealt with the key or the typed character; if not, that takes its ordinary course. */
export type KeyCommand = () => boolean;

/** What editing needs of the panel. */
export interface CommandPanel {
  readOnly(): boolean;
  selection(): TextRange | null;
  restoreSelection(range: TextRange | null, scrollIntoView?: boolean): void;
  /** However many lines change, the page is brought in line with them once. What the edit answers is then selected. */
  editAtOnce(edit: () => TextRange | null | undefined): void;
}

export interface KeyPanel extends CommandPanel {
  /** Answers by how many lines: one less than fit in the view. */
  scrollByPage(direction: Direction): number;
}

type Direction = 'forward' | 'backward';

/** The keys that are not left to the browser's own editing. */
export class KeyCommands {
  constructor(
    private readonly _panel: KeyPanel,
    private readonly _textModel: TextEditorModel,
  ) {}

  /** By key number. */
  createShortcuts(): Map<number, KeyCommand> {
    const { Keys, Modifiers, makeKey } = KeyboardShortcut;
    const [homeKey, homeModifier] = isMac() ? [Keys.Left, Modifiers.Meta] : [Keys.Home, Modifiers.None];
    const shortcuts = new Map<number, KeyCommand>([
      [makeKey(Keys.Enter.code), () => this._handleEnterKey()],
      [makeKey('z', Modifiers.CtrlOrMeta), () => this.undo()],
      [makeKey('z', Modifiers.CtrlOrMeta | Modifiers.Shift), () => this.redo()],
      [makeKey(Keys.Tab.code), () => this._handleTabKeyPress(false)],
      [makeKey(Keys.Tab.code, Modifiers.Shift), () => this._handleTabKeyPress(true)],
      [makeKey(homeKey.code, homeModifier), () => this._handleHomeKey(false)],
      [makeKey(homeKey.code, homeModifier | Modifiers.Shift), () => this._handleHomeKey(true)],
    ]);
    if (isMac()) return shortcuts;
    shortcuts.set(makeKey('y', Modifiers.Ctrl), () => this.redo());
    for (const [{ code }, direction] of [
      [Keys.PageUp, 'backward'],
      [Keys.PageDown, 'forward'],
    ] as const) {
      shortcuts.set(makeKey(code), () => this._handlePageKey('move', direction));
      shortcuts.set(makeKey(code, Modifiers.Shift), () => this._handlePageKey('extend', direction));
    }
    return shortcuts;
  }

  undo(): boolean {
    return this._edit(() => this._textModel.undo());
  }

  redo(): boolean {
    return this._edit(() => this._textModel.redo());
  }

  private _handleTabKeyPress(shiftKey: boolean): boolean {
    const range = this._panel.selection()?.normalize();
    if (!range) return false;
    const model = this._textModel;
    return this._edit(() => {
      if (!range.isEmpty()) return shiftKey ? model.unindentLines(range) : model.indentLines(range);
      const changed = shiftKey
        ? model.unindentLines(range)
        : model.editRange(range, settings.textEditorIndent.get());
      return changed.collapseToEnd();
    });
  }

  /** A line break without indentation is left to the browser. */
  private _handleEnterKey(): boolean {
    const range = this._panel.selection()?.normalize();
    if (!range || range.endColumn === 0) return false;
    const model = this._textModel;
    const line = model.line(range.startLine);
    const prefix = line.slice(0, range.startColumn);
    const currentIndent = indentationOf(prefix);
    const opensBlock = TextEditorModel.endsWithBracketRegex.test(prefix);
    const indent = currentIndent + (opensBlock ? settings.textEditorIndent.get() : '');
    if (!indent) return false;

    const isInEmptyBlock = range.isEmpty() && prefix.endsWith('{') && line[range.startColumn] === '}';
    return this._edit(() => {
      model.editRange(
        range,
        model.lineBreak + indent + (isInEmptyBlock ? model.lineBreak + currentIndent : ''),
      );
      return TextRange.createFromLocation(range.startLine + 1, indent.length);
    });
  }

  /** To the first character that is not blank. From there the browser goes on to the start of the line. */
  private _handleHomeKey(shiftKey: boolean): boolean {
    const selection = this._panel.selection();
    if (!selection) return false;
    const column = this._textModel.line(selection.endLine).search(/[^ \t]/);
    if (column < 0 || column === selection.endColumn) return false;
    const extended = new TextRange(selection.startLine, selection.startColumn, selection.endLine, column);
    this._panel.restoreSelection(shiftKey ? extended : extended.collapseToEnd(), true);
    return true;
  }

  /** The browser would go by the height of the window, past lines that have never been in view. */
  private _handlePageKey(alteration: 'move' | 'extend', direction: Direction): boolean {
    if (this._panel.readOnly() || !this._panel.selection()) return false;
    for (let lines = this._panel.scrollByPage(direction); lines > 0; lines--)
      getSelection()!.modify(alteration, direction, 'line');
    this._panel.restoreSelection(this._panel.selection(), true);
    return true;
  }

  private _edit(edit: () => TextRange | null | undefined): boolean {
    if (this._panel.readOnly()) return false;
    this._panel.editAtOnce(edit);
    return true;
  }
}

export function indentationOf(line: string): string {
  return line.slice(0, line.length - line.trimStart().length);
}
