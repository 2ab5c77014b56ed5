import type { TextRange } from '../../foundation/text/text-range.ts';

/** One edit, as far as it is needed to take it back. */
export class TextEditorCommand {
  /** Whether an undo group ends with this command. */
  explicit = false;

  constructor(
    /** Where the text that was put in now lies. */
    readonly newRange: TextRange,
    /** Not joined: a carriage return at the end of a line would then read as part of the line break. */
    readonly originalLines: readonly string[],
    readonly originalSelection: TextRange,
  ) {}
}

/** Puts the command's original text back, by an edit that is recorded like any other. */
type Revert = (command: TextEditorCommand) => void;

/** Groups of commands, each undone and redone as a whole. */
export class EditHistory {
  /** Of the latest edit of any kind, undo and redo included. */
  lastCommand?: TextEditorCommand;

  private readonly _undoStack: TextEditorCommand[] = [];
  private readonly _redoStack: TextEditorCommand[] = [];
  /** The height of the undo stack at which the text is clean, while that text can be reached. */
  private _cleanState?: number;
  private _replaying?: 'undo' | 'redo';

  isClean(): boolean {
    return this._cleanState === this._undoStack.length;
  }

  /** Closes the open group: undo could not stop at a clean text in the middle of one. */
  markClean(): void {
    this.closeGroup();
    this._cleanState = this._undoStack.length;
  }

  closeGroup(): void {
    closeGroupOf(this._undoStack);
  }

  record(command: TextEditorCommand): void {
    this.lastCommand = command;
    if (!this._replaying) this._discardRedo();
    (this._replaying === 'undo' ? this._redoStack : this._undoStack).push(command);
  }

  /** The selection from before the group began. */
  undo(revert: Revert): TextRange | null {
    if (!this._undoStack.length) return null;
    closeGroupOf(this._redoStack);
    return this._replayGroup('undo', this._undoStack, revert);
  }

  /** The caret after the group's last edit. */
  redo(revert: Revert): TextRange | null {
    if (!this._redoStack.length) return null;
    this.closeGroup();
    return this._replayGroup('redo', this._redoStack, revert).collapseToEnd();
  }

  private _replayGroup(kind: 'undo' | 'redo', stack: TextEditorCommand[], revert: Revert): TextRange {
    this._replaying = kind;
    try {
      for (;;) {
        const command = stack.pop()!;
        revert(command);
        if (stack.at(-1)?.explicit ?? true) return command.originalSelection;
      }
    } finally {
      this._replaying = undefined;
    }
  }

  private _discardRedo(): void {
    this._redoStack.length = 0;
    if ((this._cleanState ?? 0) > this._undoStack.length) this._cleanState = undefined;
  }
}

function closeGroupOf(stack: TextEditorCommand[]): void {
  const top = stack.at(-1);
  if (top) top.explicit = true;
}
