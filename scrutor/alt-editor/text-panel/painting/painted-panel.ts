import { removeSubsequentNodes } from '../../../foundation/page/elements.ts';
import type { TextRange } from '../../../foundation/text/text-range.ts';
import { TextEditorChunkedPanel } from '../../chunks/chunked-panel.ts';
import { TextEditorHighlighter } from '../../model/text-editor-highlighter.ts';
import type { TextEditorModel } from '../../model/text-editor-model.ts';
import { assertDOMMatchesTextModel } from '../consistency-check.ts';
import { type MainChunkOwner, TextEditorMainChunk } from '../main-chunk.ts';
import { SelectionMapper } from '../selection-mapper.ts';
import {
  type HighlightDescriptor,
  type MatchFilter,
  OverlayHighlights,
  RangeHighlightDescriptor,
  RegexHighlightDescriptor,
} from './overlay-highlights.ts';
import { type LinkMaker, RowPainter } from './row-painter.ts';

/**
 * The half of the text panel that leads from the model to the page: it keeps chunks, colours and overlays in line
 * with the text, and the page's selection where it was meanwhile.
 */
export abstract class PaintedPanel
  extends TextEditorChunkedPanel<TextEditorMainChunk>
  implements MainChunkOwner
{
  protected readonly _selection: SelectionMapper;
  private readonly _highlighter: TextEditorHighlighter;
  private readonly _painter: RowPainter;
  private readonly _overlays: OverlayHighlights;
  private _markedRow?: HTMLElement;
  /** How far the view was scrolled when all overlays were last drawn. */
  private _overlaysLeft = 0;

  constructor(textModel: TextEditorModel, createLink: LinkMaker, syncScrollListener: () => void) {
    super(textModel, 'text-editor-contents', syncScrollListener);
    this._selection = new SelectionMapper(this._container, textModel, line => this.chunkForLine(line));
    this._highlighter = new TextEditorHighlighter(
      textModel,
      (from, to) => this._paintLines(from, to),
      // One chunk of rows a pass: to paint all that are in view takes longer than a frame.
      line => this._textChunks.find(chunk => chunk.expanded() && chunk.endLine > line)?.endLine,
    );
    this._painter = new RowPainter(textModel, createLink);
    this._overlays = new OverlayHighlights(this.element, this._container, textModel);
  }

  /** Whoever answers no calls `repaintRows` when that is over. */
  protected abstract _mayTouchRows(): boolean;

  get mimeType(): string {
    return this._highlighter.mimeType;
  }

  setMimeType(mimeType: string): void {
    this._highlighter.mimeType = mimeType;
    // Colours change no height: the view shows the same rows, and need not be measured again.
    const end = this._expandedEnd;
    if (!this._highlighter.highlight(end, true)) this._paintLines(0, end);
  }

  /** The model has changed already. The changed lines lose their decorations, and the search mark goes. */
  textChanged(oldRange: TextRange, newRange: TextRange, isEdit: boolean): void {
    this._selection.keepAcross(oldRange, newRange, isEdit, () =>
      this.updateDom(() => {
        this._updateChunksForRanges(oldRange, newRange, isEdit);
        this._painter.rangeToMark = undefined;
        this._updateHighlightsForRange(newRange);
        this._markRange(undefined);
        if (oldRange.linesCount !== newRange.linesCount) this._drawOverlays();
      }),
    );
    assertDOMMatchesTextModel(this._container, this._textModel);
  }

  /** Boxes every match that is accepted. A pattern that is no regular expression throws. */
  highlightRegex(source: string, cssClass: string, accepts?: MatchFilter): HighlightDescriptor {
    return this._addHighlight(new RegexHighlightDescriptor(source, cssClass, accepts));
  }

  /** The character at the end column is boxed too. */
  highlightRange(range: TextRange, cssClass: string): HighlightDescriptor {
    return this._addHighlight(new RangeHighlightDescriptor(range.clone(), cssClass));
  }

  removeHighlight(descriptor: object): void {
    this._overlays.remove(descriptor);
    if (this._mayTouchRows()) this.updateDom(() => this._overlays.erase(this._container, descriptor));
  }

  /** Takes the boxes out until the next frame. A browser that joins two rows would keep a line for them. */
  liftOverlays(): void {
    this.updateDom(() => this._overlays.erase(this._container));
    requestAnimationFrame(() => this._drawOverlays());
  }

  override repaintAll(): void {
    super.repaintAll();
    if (this.holdsRepaintsBack) return;
    const { scrollLeft, clientWidth } = this.element;
    if (Math.abs(scrollLeft - this._overlaysLeft) > clientWidth / 2) this._drawOverlays();
  }

  override resize(): void {
    super.resize();
    this._drawOverlays();
  }

  override willHide(): void {
    super.willHide();
    this._painter.freeCachedSpans();
  }

  override buildChunks(): void {
    this._highlighter.reset();
    this._painter.rangeToMark = undefined;
    super.buildChunks();
  }

  override splitChunkOnALine(lineNumber: number, chunkNumber: number, createSuffixChunk?: boolean) {
    return this._selection.keep(() => super.splitChunkOnALine(lineNumber, chunkNumber, createSuffixChunk));
  }

  /** The highlighter runs first, so that new rows are painted once, with their tokens. */
  override expandChunks(fromIndex: number, toIndex: number): void {
    if (!this._mayTouchRows()) return;
    this._selection.keep(() => {
      this._highlighter.highlight(this._textChunks[toIndex - 1].endLine);
      super.expandChunks(fromIndex, toIndex);
    });
  }

  /** Both lines are among theirs. */
  chunksForLines(firstLine: number, lastLine: number): TextEditorMainChunk[] {
    return this._textChunks.slice(this.chunkNumberForLine(firstLine), this.chunkNumberForLine(lastLine) + 1);
  }

  paintRows(rows: readonly HTMLElement[]): void {
    if (!rows.length || !this._mayTouchRows()) return;
    this._selection.keep(() =>
      this.updateDom(() => {
        for (const row of rows) this._painter.paint(row);
        this._overlays.redraw(rows);
      }),
    );
  }

  releaseRows(rows: readonly HTMLElement[]): void {
    for (const row of rows) this._painter.release(row);
  }

  repaintRows(): void {
    this._paintLines(0, this._textModel.linesCount);
    this.repaintAll();
  }

  /** The element that shows a line, among others if its chunk is collapsed; none outside the text. */
  blockForLine(lineNumber: number): HTMLElement | undefined {
    if (lineNumber < 0 || lineNumber >= this._textModel.linesCount) return undefined;
    return this.chunkForLine(lineNumber).lineRowContainingLine(lineNumber);
  }

  /** Makes the page show these lines of the model again, in place of whatever the browser made of them. */
  restoreRows(firstLine: number, lastLine: number): void {
    const blocks = new Set<Node>();
    for (let line = firstLine; line <= lastLine; line++) blocks.add(this.blockForLine(line)!);
    const before = this.blockForLine(firstLine - 1);
    const after = this.blockForLine(lastLine + 1) ?? null;

    this.updateDom(() => {
      let child = before ? before.nextSibling : this._container.firstChild;
      for (const block of blocks) {
        if (block === child) child = child.nextSibling;
        else this._container.insertBefore(block, child);
      }
      removeSubsequentNodes(child, after);
      for (const chunk of this.chunksForLines(firstLine, lastLine)) chunk.updateCollapsedLineRow();
      for (const row of this._rowsOfLines(firstLine, lastLine + 1)) this._painter.paint(row);
    });
  }

  protected createNewChunk(startLine: number, endLine: number): TextEditorMainChunk {
    return new TextEditorMainChunk(this, this._textModel, startLine, endLine);
  }

  /** The range's first line must be a chunk of its own. */
  protected _markRange(range: TextRange | undefined): void {
    const former = this._markedRow;
    this._painter.rangeToMark = range;
    this._markedRow = range && this.chunkForLine(range.startLine).element;
    if (former?.parentNode) this.paintRows([former]);
    if (this._markedRow) this.paintRows([this._markedRow]);
  }

  /** The chunks still describe the text before the change. */
  private _updateChunksForRanges(oldRange: TextRange, newRange: TextRange, isEdit: boolean): void {
    // Whole lines that come or go right above a decorated line are no change of that line.
    const isWholeLines = isEdit && !oldRange.startColumn && !oldRange.endColumn && !newRange.endColumn;
    const sparesLastLine = isWholeLines && this.chunkForLine(oldRange.endLine).isDecorated();
    const first = this.chunkNumberForLine(oldRange.startLine);
    const damaged = this.chunksForLines(oldRange.startLine, oldRange.endLine - (sparesLastLine ? 1 : 0));
    const shift = newRange.linesCount - oldRange.linesCount;
    for (const chunk of damaged) chunk.removeAllDecorations();
    if (!shift && damaged.length === 1) {
      damaged[0].updateCollapsedLineRow();
      return;
    }

    const firstChunk = this._textChunks[first];
    const endLine = damaged.at(-1)?.endLine ?? firstChunk.startLine;
    const chunks = this._createEvenChunks(firstChunk.startLine, endLine + shift);
    for (const chunk of damaged) chunk.collapse();
    for (const chunk of chunks) firstChunk.element.before(chunk.element);
    for (const chunk of damaged) chunk.element.remove();
    const following = this._textChunks.slice(first + damaged.length);
    for (const chunk of following) chunk.startLine += shift;
    this._textChunks = this._textChunks.slice(0, first).concat(chunks, following);
  }

  /** Of one size, so that a new line does not leave a chunk of one line behind. */
  private _createEvenChunks(startLine: number, endLine: number): TextEditorMainChunk[] {
    const count = endLine - startLine;
    const size = Math.ceil(count / Math.ceil(count / this._defaultChunkSize));
    const chunks: TextEditorMainChunk[] = [];
    for (let line = startLine; line < endLine; line += size) {
      chunks.push(this.createNewChunk(line, Math.min(line + size, endLine)));
    }
    return chunks;
  }

  /** How far down the view reaches. To measure that after a change would lay the rows out twice. */
  private get _expandedEnd(): number {
    return this._textChunks.findLast(chunk => chunk.expanded())?.endLine ?? 0;
  }

  private _updateHighlightsForRange(range: TextRange): void {
    const endLine = Math.max(this._expandedEnd, range.endLine + 1);
    if (!this._highlighter.updateHighlight(range, endLine)) this._paintLines(range.startLine, endLine);
    this.repaintAll();
  }

  private _paintLines(fromLine: number, toLine: number): void {
    this.paintRows(this._rowsOfLines(fromLine, toLine));
  }

  /** Only expanded chunks have rows. The end line is left out. */
  private _rowsOfLines(fromLine: number, toLine: number): HTMLElement[] {
    return this.chunksForLines(fromLine, toLine - 1)
      .filter(chunk => chunk.expanded())
      .flatMap(chunk =>
        chunk.elements().slice(Math.max(0, fromLine - chunk.startLine), toLine - chunk.startLine),
      );
  }

  private _allRows(): HTMLElement[] {
    return this._rowsOfLines(0, this._textModel.linesCount);
  }

  private _addHighlight(descriptor: HighlightDescriptor): HighlightDescriptor {
    this._overlays.add(descriptor);
    if (this._mayTouchRows()) this.updateDom(() => this._overlays.draw(this._allRows(), [descriptor]));
    return descriptor;
  }

  private _drawOverlays(): void {
    if (!this._mayTouchRows()) return;
    this._overlaysLeft = this.element.scrollLeft;
    this.updateDom(() => this._overlays.redraw(this._allRows()));
  }
}
