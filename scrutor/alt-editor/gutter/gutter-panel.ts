import { enclosingNodeOrSelfWithClass } from '../../foundation/page/nodes.ts';
import type { TextRange } from '../../foundation/text/text-range.ts';
import { type DecorationRemover, TextEditorChunkedPanel } from '../chunks/chunked-panel.ts';
import { type Decoration, lineNumberOfRow } from '../chunks/text-editor-chunk.ts';
import { lineAfterChange } from '../model/line-attributes.ts';
import type { TextEditorModel } from '../model/text-editor-model.ts';
import { type GutterChunkOwner, lineNumberClass, TextEditorGutterChunk } from './gutter-chunk.ts';
import './gutter.css';

interface LineDecoration {
  lineNumber: number;
  readonly decoration: Decoration;
}

/** The column of line numbers, with the markers of breakpoints and of the execution line. Its owner scrolls it. */
export class TextEditorGutterPanel
  extends TextEditorChunkedPanel<TextEditorGutterChunk>
  implements GutterChunkOwner
{
  /** Chunks stand for fixed numbers, so it is the decorations that move when lines come and go. */
  private readonly _decorations = new Set<LineDecoration>();

  constructor(
    textModel: TextEditorModel,
    readonly syncDecorationsForLine: (lineNumber: number) => void,
    readonly syncLineHeight: (lineRow: HTMLElement) => void,
  ) {
    super(textModel, 'text-editor-lines');
    this.buildChunks();
  }

  /** The line whose number an event happened on. */
  lineNumberOf(target: EventTarget | null): number | undefined {
    return lineNumberOfRow(enclosingNodeOrSelfWithClass(target, lineNumberClass));
  }

  /** The classes of all lines. */
  marks(): [lineNumber: number, className: string][] {
    return [...this._decorations].flatMap(({ lineNumber, decoration }) =>
      typeof decoration === 'string' ? [[lineNumber, decoration]] : [],
    );
  }

  /** A change that is no edit is a new text, which has no decorations. */
  textChanged(oldRange: TextRange, newRange: TextRange, isEdit: boolean): void {
    if (!isEdit) {
      this._decorations.clear();
      this.buildChunks();
    } else if (oldRange.linesCount || newRange.linesCount) {
      this._followLines(oldRange, newRange);
      this.repaintAll();
    } else {
      this.chunkForLine(newRange.startLine).syncHeight();
    }
  }

  /** Adds room below the last number, so that the gutter scrolls as far as a text with a scroll bar under it. */
  syncClientHeight(clientHeight: number): void {
    const difference = this.element.offsetHeight - clientHeight;
    this._container.style.paddingBottom = difference > 0 ? `${difference}px` : '';
  }

  override addDecoration(lineNumber: number, decoration: Decoration): DecorationRemover {
    super.addDecoration(lineNumber, decoration);
    const added = { lineNumber, decoration };
    if (lineNumber >= 0 && lineNumber < this._textModel.linesCount) this._decorations.add(added);
    return () => {
      if (this._decorations.has(added)) this.removeDecoration(added.lineNumber, decoration);
    };
  }

  /** An element is found on whatever line it has moved to. */
  override removeDecoration(lineNumber: number, decoration: Decoration): void {
    super.removeDecoration(lineNumber, decoration);
    for (const entry of this._decorations) {
      const isOnLine = entry.lineNumber === lineNumber || typeof decoration !== 'string';
      if (isOnLine && entry.decoration === decoration) this._decorations.delete(entry);
    }
  }

  protected createNewChunk(startLine: number, endLine: number): TextEditorGutterChunk {
    return new TextEditorGutterChunk(this, startLine, endLine);
  }

  /** Like the attributes of the model, decorations stay with the first character of their line. */
  private _followLines(oldRange: TextRange, newRange: TextRange): void {
    for (const entry of this._decorations) {
      const lineNumber = lineAfterChange(entry.lineNumber, oldRange, newRange);
      if (lineNumber === entry.lineNumber) continue;
      this.chunkForLine(entry.lineNumber).removeDecoration(entry.decoration);
      if (lineNumber === undefined) this._decorations.delete(entry);
      else entry.lineNumber = lineNumber;
    }
    if (oldRange.linesCount !== newRange.linesCount) this._rebuildLastChunks();
    for (const { lineNumber, decoration } of this._decorations) super.addDecoration(lineNumber, decoration);
  }

  /** A short last chunk goes too: else every new line would leave a chunk of its own behind. */
  private _rebuildLastChunks(): void {
    const { linesCount } = this._textModel;
    const dropped = this._textChunks.splice(this.chunkNumberForLine(linesCount - 1) + 1);
    const last = this._textChunks.at(-1)!;
    if (last.endLine > linesCount || last.linesCount < this._defaultChunkSize)
      dropped.push(this._textChunks.pop()!);
    for (const element of dropped.flatMap(chunk => chunk.elements())) element.remove();
    this._appendChunks();
  }
}
