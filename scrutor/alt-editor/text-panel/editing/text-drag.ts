import { consume } from '../../../foundation/page/events.ts';
import type { TextRange } from '../../../foundation/text/text-range.ts';
import { isMac } from '../../../host/platform.ts';
import type { TextEditorModel } from '../../model/text-editor-model.ts';
import { isInDecorations } from '../page-text.ts';
import { comparePositions, endOf, followEdit, type Position, rangeBetween, startOf } from '../positions.ts';
import { textToHandOver } from './clipboard.ts';
import type { CommandPanel } from './key-commands.ts';

export interface DropPanel extends CommandPanel {
  focus(): void;
  positionAtPoint(x: number, y: number): Position | undefined;
}

/**
 * Drops are made as edits of the model. The browser would move text in two steps, and the rows that are rebuilt after
 * the first would no longer hold the place that it has chosen for the second.
 */
export class TextDrag {
  /** By the data a drop is known as this drag's: "dragend" does not arrive if the dragged row has left the page. */
  private _dragged?: { range: TextRange; data: string };

  constructor(
    private readonly _panel: DropPanel,
    container: HTMLElement,
    private readonly _textModel: TextEditorModel,
  ) {
    container.addEventListener('dragstart', event => {
      const range = _panel.selection()?.normalize();
      // A text is the target when it is the selection that is dragged.
      if (range && event.target instanceof Text)
        event.dataTransfer?.setData('text/plain', textToHandOver(_textModel, range));
      this._dragged = range && { range, data: textOf(event) };
    });
    container.addEventListener('dragend', () => this.forget());
    container.addEventListener('drop', event => this._handleDrop(event));
  }

  forget(): void {
    this._dragged = undefined;
  }

  private _handleDrop(event: DragEvent): void {
    const text = textOf(event);
    if (!text || this._panel.readOnly() || isInDecorations(event.target)) return;
    consume(event, true);
    const place = this._panel.positionAtPoint(event.clientX, event.clientY);
    if (!place) return;
    const copies = isMac() ? event.altKey : event.ctrlKey;
    const source = !copies && this._dragged?.data === text ? this._dragged.range : undefined;
    this._panel.focus();
    this._panel.restoreSelection(
      source ? this._move(source, place) : this._textModel.editRange(rangeBetween(place, place), text),
    );
  }

  /** Answers where the text lies now. */
  private _move(source: TextRange, place: Position): TextRange {
    if (comparePositions(startOf(source), place) <= 0 && comparePositions(place, endOf(source)) <= 0)
      return source;
    const text = this._textModel.copyRange(source);
    const gap = this._textModel.editRange(source, '', source);
    return this._textModel.editRange(followEdit(rangeBetween(place, place), source, gap), text);
  }
}

function textOf(event: DragEvent): string {
  return event.dataTransfer?.getData('text/plain') ?? '';
}
