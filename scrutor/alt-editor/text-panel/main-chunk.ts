import { createChild, removeSubsequentNodes } from '../../foundation/page/elements.ts';
import { type ChunkOwner, type Decoration, TextEditorChunk } from '../chunks/text-editor-chunk.ts';
import type { TextEditorModel } from '../model/text-editor-model.ts';
import { decorationsClass, rowClass } from './page-text.ts';

export interface MainChunkOwner extends ChunkOwner {
  paintRows(rows: readonly HTMLElement[]): void;
  releaseRows(rows: readonly HTMLElement[]): void;
}

/** The text of a run of lines. Only a chunk of one line is ever decorated. */
export class TextEditorMainChunk extends TextEditorChunk<MainChunkOwner> {
  private _decorationsElement?: HTMLElement;

  constructor(
    panel: MainChunkOwner,
    private readonly _textModel: TextEditorModel,
    startLine: number,
    endLine: number,
  ) {
    super(panel, rowClass, startLine, endLine);
    this.updateCollapsedLineRow();
  }

  addDecoration(decoration: Decoration): void {
    this._chunkedPanel.updateDom(() => {
      if (typeof decoration === 'string') {
        this.element.classList.add(decoration);
        return;
      }
      this._decorationsElement ??= createChild(this.element, 'div', decorationsClass);
      this._decorationsElement.contentEditable = 'false';
      this._decorationsElement.append(decoration);
    });
  }

  removeDecoration(decoration: Decoration): void {
    this._chunkedPanel.updateDom(() => {
      if (typeof decoration === 'string') this.element.classList.remove(decoration);
      else if (decoration.parentNode === this._decorationsElement) decoration.remove();
    });
  }

  removeAllDecorations(): void {
    if (!this._decorationsElement && !this.isDecorated()) return;
    this._chunkedPanel.updateDom(() => {
      this.element.className = rowClass;
      this._decorationsElement?.remove();
      this._decorationsElement = undefined;
    });
  }

  isDecorated(): boolean {
    return this.element.className !== rowClass || this.showsElements();
  }

  /** Whether anything hangs under the line. */
  showsElements(): boolean {
    return this._decorationsElement?.hasChildNodes() ?? false;
  }

  /** Writes the model's lines into the chunk's element, unless that is a painted row. */
  updateCollapsedLineRow(): void {
    const decorations = this._decorationsElement;
    // The browser may have carried them off with the text that it moved.
    if (decorations && this.element.lastChild !== decorations) this.element.append(decorations);
    if (this.linesCount === 1 && this.expanded()) return;

    const lines = Array.from({ length: this.linesCount }, (_, index) =>
      this._textModel.line(this.startLine + index),
    );
    const text = lines.join('\n');
    removeSubsequentNodes(this.element.firstChild, decorations);
    // Without the break, an empty last line would have no height.
    if (!lines.at(-1)) this.element.prepend(document.createElement('br'));
    if (text) this.element.prepend(text);
  }

  protected _showRows(rows: readonly HTMLElement[]): void {
    this._chunkedPanel.paintRows(rows);
  }

  protected override _releaseRows(rows: readonly HTMLElement[]): void {
    this._chunkedPanel.releaseRows(rows);
  }
}
