import { bisect } from '../../foundation/lists.ts';
import { createChild, createElementWithClass, removeChildren } from '../../foundation/page/elements.ts';
import type { TextEditorModel } from '../model/text-editor-model.ts';
import type { ChunkOwner, Decoration, TextEditorChunk } from './text-editor-chunk.ts';
import './chunked-panel.css';

/** Takes a decoration off its line, wherever edits have moved that line since. */
export type DecorationRemover = () => void;

/** Indexes into the list of chunks; the end is left out. */
export interface ChunkSpan {
  start: number;
  end: number;
}

/** Rows are made once scrolling has rested this long, in milliseconds. Until then the collapsed text shows. */
const repaintDelay = 50;

/**
 * A column with one entry for each line of a text. The lines are grouped in chunks, and only the chunks in and around
 * the view have an element for each line. Offsets are pixels from the top of the first line.
 */
export abstract class TextEditorChunkedPanel<Chunk extends TextEditorChunk> implements ChunkOwner {
  /** The element that scrolls. */
  readonly element: HTMLElement;
  readonly cachedRows: HTMLElement[] = [];
  /** Its children are the elements of the chunks, in their order. */
  protected readonly _container: HTMLElement;
  /** In order and without gaps, from the first line to the last. */
  protected _textChunks: Chunk[] = [];
  protected _defaultChunkSize = 50;
  protected _domUpdateCoalescingLevel = 0;
  private _paintCoalescingLevel = 0;
  private _repaintAllTimer?: ReturnType<typeof setTimeout>;
  private _viewportOverride?: { scrollTop: number; clientHeight: number };

  /** A subclass calls `buildChunks` when it is ready. */
  constructor(
    protected readonly _textModel: TextEditorModel,
    className: string,
    syncScrollListener?: () => void,
  ) {
    this.element = createElementWithClass('div', className);
    this._container = createChild(this.element, 'div', 'inner-container');
    this.element.addEventListener('scroll', () => {
      clearTimeout(this._repaintAllTimer);
      this._repaintAllTimer = setTimeout(() => this.repaintAll(), repaintDelay);
      syncScrollListener?.();
    });
  }

  protected abstract createNewChunk(startLine: number, endLine: number): Chunk;

  /** Puts the line at the top. */
  scrollToLine(lineNumber: number): void {
    const chunk = this._chunkOfItsOwn(lineNumber);
    if (!chunk) return;
    this.element.scrollTop = chunk.offsetTop;
    this.repaintAll();
  }

  /** A line that is not wholly in view comes to its middle. */
  revealLine(lineNumber: number): void {
    const chunk = this._chunkOfItsOwn(lineNumber);
    if (chunk) this._revealRow(chunk.element);
  }

  addDecoration(lineNumber: number, decoration: Decoration): DecorationRemover {
    const chunk = this._chunkOfItsOwn(lineNumber);
    chunk?.addDecoration(decoration);
    return () => chunk?.removeDecoration(decoration);
  }

  /** The line stays a chunk of its own. */
  removeDecoration(lineNumber: number, decoration: Decoration): void {
    if (lineNumber < this._textModel.linesCount) this.chunkForLine(lineNumber)?.removeDecoration(decoration);
  }

  buildChunks(): void {
    this.updateDom(() => {
      removeChildren(this._container);
      this._textChunks = [];
      this._appendChunks();
      this.repaintAll();
    });
  }

  makeLineAChunk(lineNumber: number): Chunk | undefined {
    const chunkNumber = this.chunkNumberForLine(lineNumber);
    const chunk = this._textChunks[chunkNumber];
    if (!chunk) {
      console.error(`No chunk for line number: ${lineNumber}`);
      return undefined;
    }
    return chunk.linesCount === 1 ? chunk : this.splitChunkOnALine(lineNumber, chunkNumber, true);
  }

  /** Returns the chunk that starts at the line. With `createSuffixChunk` it holds that line alone. */
  splitChunkOnALine(lineNumber: number, chunkNumber: number, createSuffixChunk = false): Chunk {
    const oldChunk = this._textChunks[chunkNumber];
    const { startLine, endLine } = oldChunk;
    const lineChunk = this.createNewChunk(lineNumber, createSuffixChunk ? lineNumber + 1 : endLine);
    const chunks = [lineChunk];
    if (lineNumber > startLine) chunks.unshift(this.createNewChunk(startLine, lineNumber));
    if (endLine > lineChunk.endLine) chunks.push(this.createNewChunk(lineChunk.endLine, endLine));

    this.updateDom(() => {
      const wasExpanded = oldChunk.expanded();
      oldChunk.collapse();
      oldChunk.element.replaceWith(...chunks.map(chunk => chunk.element));
      this._textChunks.splice(chunkNumber, 1, ...chunks);
      if (wasExpanded) for (const chunk of chunks) chunk.expand();
    });
    return lineChunk;
  }

  /** Holds repaints back until the paired `endUpdates`. */
  beginUpdates(): void {
    this._paintCoalescingLevel++;
  }

  endUpdates(): void {
    if (--this._paintCoalescingLevel === 0) this.repaintAll();
  }

  get holdsRepaintsBack(): boolean {
    return this._paintCoalescingLevel > 0;
  }

  beginDomUpdates(): void {
    this._domUpdateCoalescingLevel++;
  }

  endDomUpdates(): void {
    this._domUpdateCoalescingLevel--;
  }

  /** Every change that the editor makes inside the container goes through here. */
  updateDom(change: () => void): void {
    this.beginDomUpdates();
    try {
      change();
    } finally {
      this.endDomUpdates();
    }
  }

  /** The last chunk for a line beyond the text, -1 for a negative line. */
  chunkNumberForLine(lineNumber: number): number {
    return bisect(this._textChunks, chunk => chunk.startLine <= lineNumber) - 1;
  }

  chunkForLine(lineNumber: number): Chunk {
    return this._textChunks[this.chunkNumberForLine(lineNumber)];
  }

  /** The chunks in a view that is widened by half its height on either side; at least one. */
  findVisibleChunks(visibleFrom: number, visibleTo: number): ChunkSpan {
    const margin = (visibleTo - visibleFrom) / 2;
    const start = this._findFirstVisibleChunkNumber(visibleFrom - margin);
    const end = bisect(this._textChunks, chunk => chunk.offsetTop < visibleTo + margin);
    return { start, end: Math.max(end, start + 1) };
  }

  /** Inside a collapsed chunk, its first line. */
  lineNumberAtOffset(offset: number): number {
    const chunk = this._textChunks[this._findFirstVisibleChunkNumber(offset)];
    return chunk.startLine + Math.max(0, bisect(chunk.elements(), row => row.offsetTop <= offset) - 1);
  }

  repaintAll(): void {
    if (this.holdsRepaintsBack) return;
    const visibleFrom = this.scrollTop();
    const visibleTo = visibleFrom + this.clientHeight();
    if (!visibleTo) return;
    const { start, end } = this.findVisibleChunks(visibleFrom, visibleTo);
    this.expandChunks(start, end);
  }

  /** The others collapse first, so that their rows can be used again. */
  expandChunks(fromIndex: number, toIndex: number): void {
    const wanted = this._textChunks.slice(fromIndex, toIndex);
    for (const chunk of this._textChunks.toSpliced(fromIndex, wanted.length)) chunk.collapse();
    for (const chunk of wanted) chunk.expand();
  }

  /** By the offset of what follows, where something does: rounded heights would not add up. */
  totalHeight(firstElement: HTMLElement, lastElement = firstElement): number {
    const next = lastElement.nextElementSibling;
    const bottom =
      next instanceof HTMLElement ? next.offsetTop : lastElement.offsetTop + lastElement.offsetHeight;
    return bottom - firstElement.offsetTop;
  }

  scrollTop(): number {
    return this._viewportOverride?.scrollTop ?? this.element.scrollTop;
  }

  clientHeight(): number {
    return this._viewportOverride?.clientHeight ?? this.element.clientHeight;
  }

  overrideViewportForTest(scrollTop: number, clientHeight: number, chunkSize: number): void {
    this._viewportOverride = { scrollTop, clientHeight };
    this._defaultChunkSize = chunkSize;
  }

  resize(): void {
    this.repaintAll();
  }

  willHide(): void {
    this.cachedRows.length = 0;
  }

  /** For the lines after the last chunk. */
  protected _appendChunks(): void {
    const { linesCount } = this._textModel;
    const size = this._defaultChunkSize;
    for (let line = this._textChunks.at(-1)?.endLine ?? 0; line < linesCount; line += size) {
      const chunk = this.createNewChunk(line, Math.min(line + size, linesCount));
      this._textChunks.push(chunk);
      this._container.append(chunk.element);
    }
  }

  protected _revealRow({ offsetTop, offsetHeight }: HTMLElement): void {
    const { scrollTop, clientHeight } = this.element;
    if (offsetTop >= scrollTop && offsetTop + offsetHeight <= scrollTop + clientHeight) return;
    this.element.scrollTop = offsetTop - Math.max(0, clientHeight - offsetHeight) / 2;
    this.repaintAll();
  }

  private _chunkOfItsOwn(lineNumber: number): Chunk | undefined {
    return lineNumber < this._textModel.linesCount ? this.makeLineAChunk(lineNumber) : undefined;
  }

  private _findFirstVisibleChunkNumber(offset: number): number {
    return Math.max(0, bisect(this._textChunks, chunk => chunk.offsetTop <= offset) - 1);
  }
}
