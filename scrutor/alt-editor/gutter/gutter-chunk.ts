import { createChild } from '../../foundation/page/elements.ts';
import { type ChunkOwner, type Decoration, TextEditorChunk } from '../chunks/text-editor-chunk.ts';

export interface GutterChunkOwner extends ChunkOwner {
  /** Gives a line that is a chunk of its own the height that its text has. */
  readonly syncDecorationsForLine: (lineNumber: number) => void;
  /** Shown a row whenever rows have been made. */
  readonly syncLineHeight: (lineRow: HTMLElement) => void;
}

export const lineNumberClass = 'gravik-line-number';

/** The numbers of a run of lines. Of decorations it shows the classes. */
export class TextEditorGutterChunk extends TextEditorChunk<GutterChunkOwner> {
  constructor(panel: GutterChunkOwner, startLine: number, endLine: number) {
    super(panel, lineNumberClass, startLine, endLine);
    const numbers = Array.from({ length: this.linesCount }, (_, index) => startLine + index + 1).join('\n');
    if (this.linesCount > 1) {
      this.element.textContent = numbers;
      // What is far from the view has its size all the same, and is laid out when it comes near.
      this.element.style.contentVisibility = 'auto';
      this.element.style.containIntrinsicSize = `${String(this.endLine).length}ch ${this.linesCount}lh`;
      return;
    }
    // The markers are drawn on these two: the element itself is as high as the line with all that hangs under it.
    const outer = createChild(this.element, 'div', 'gravik-line-number-outer');
    createChild(outer, 'span', 'gravik-line-number-inner').textContent = numbers;
  }

  addDecoration(decoration: Decoration): void {
    if (typeof decoration === 'string') this.element.classList.add(decoration);
  }

  removeDecoration(decoration: Decoration): void {
    if (typeof decoration === 'string') this.element.classList.remove(decoration);
  }

  override expand(): void {
    this.syncHeight();
    super.expand();
  }

  override collapse(): void {
    this.syncHeight();
    super.collapse();
  }

  syncHeight(): void {
    if (this.linesCount === 1) this._chunkedPanel.syncDecorationsForLine(this.startLine);
  }

  protected _showRows(rows: readonly HTMLElement[]): void {
    if (this.linesCount === 1) return;
    for (const [index, row] of rows.entries()) row.textContent = String(this.startLine + index + 1);
    this._chunkedPanel.syncLineHeight(rows[0]);
  }
}
