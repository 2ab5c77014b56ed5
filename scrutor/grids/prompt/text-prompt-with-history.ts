import { isMac } from '../../host/platform.ts';
import { TextPrompt } from './text-prompt.ts';

/** A prompt whose earlier texts come back with the arrow keys. */
export class TextPromptWithHistory extends TextPrompt {
  /** The oldest first. During a walk through the history the last one is the line that was being edited. */
  private _data: string[] = [];
  /** Counts from the newest entry, which is 1; there the walk begins and ends. */
  private _historyOffset = 1;
  private _coalesceHistoryDupes = true;
  private _uncommittedIsTop = false;

  /** The list itself, no copy. */
  get historyData(): string[] {
    return this._data;
  }

  setHistoryData(data: readonly string[]): void {
    this._data = [...data];
    this._historyOffset = 1;
    this._uncommittedIsTop = false;
  }

  /** Whether a text is left out that is the newest entry already. */
  setCoalesceHistoryDupes(coalesce: boolean): void {
    this._coalesceHistoryDupes = coalesce;
  }

  pushHistoryItem(text: string): void {
    this._dropUncommitted();
    this._historyOffset = 1;
    if (!this._coalesceHistoryDupes || text !== this._data.at(-1)) this._data.push(text);
  }

  /** For a text from elsewhere: the user keeps the line that is being edited, and the place in the history. */
  addHistoryItem(text: string): void {
    const { committedHistory: history } = this;
    if (this._coalesceHistoryDupes && text === history.at(-1)) return;
    this._data.splice(history.length, 0, text);
    if (this._historyOffset > 1) this._historyOffset++;
  }

  /** Without the line that is being edited. */
  get committedHistory(): readonly string[] {
    return this._uncommittedIsTop ? this._data.slice(0, -1) : this._data;
  }

  private _dropUncommitted(): void {
    if (this._uncommittedIsTop) this._data.pop();
    this._uncommittedIsTop = false;
  }

  override defaultKeyHandler(event: KeyboardEvent, force?: boolean): boolean {
    if (event.key === 'Escape') {
      const isRefusal = this._isProposalSeen();
      this.clearAutoComplete(true);
      return isRefusal;
    }
    const step = this._stepOf(event);
    const entry = step && (step === 'back' ? this._previous() : this._next());
    if (entry === undefined) return super.defaultKeyHandler(event, force);
    this.text = entry;
    if (step === 'back') this._moveCaretToEndOfFirstLine(entry);
    return true;
  }

  /** Behind a word that is typed in full there is nothing, or a space. */
  private _isProposalSeen(): boolean {
    return Boolean(this.autoCompleteElement?.textContent.trim());
  }

  private _stepOf(event: KeyboardEvent): 'back' | 'forward' | undefined {
    if (event.key === 'ArrowUp') return this.isCaretOnFirstLine() ? 'back' : undefined;
    if (event.key === 'ArrowDown') return this.isCaretOnLastLine() ? 'forward' : undefined;
    if (!isMac() || !event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return undefined;
    return ({ p: 'back', n: 'forward' } as const)[event.key.toLowerCase()];
  }

  private _previous(): string | undefined {
    const entries = this._data.length - (this._uncommittedIsTop ? 1 : 0);
    const position = this._historyOffset - 1;
    if (position >= entries) return undefined;
    if (!position) {
      this._dropUncommitted();
      this.clearAutoComplete(true);
      this._data.push(this.text);
      this._uncommittedIsTop = true;
    }
    this._historyOffset++;
    return this._data.at(-this._historyOffset);
  }

  private _next(): string | undefined {
    if (this._historyOffset === 1) return undefined;
    this._historyOffset--;
    return this._data.at(-this._historyOffset);
  }

  /** So that the next step back goes on from there. */
  private _moveCaretToEndOfFirstLine(entry: string): void {
    const end = entry.indexOf('\n');
    const text = this._element.firstChild;
    if (end >= 0 && text) this._element.ownerDocument.getSelection()!.collapse(text, end);
  }
}
