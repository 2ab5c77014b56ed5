import { createElementWithClass } from '../../foundation/page/elements.ts';

/** A class name, or an element to show under the line. */
export type Decoration = string | Element;

/** What a chunk needs of its panel. */
export interface ChunkOwner {
  /** Rows that collapsed chunks have given back; the last one is used first. */
  readonly cachedRows: HTMLElement[];
  updateDom(change: () => void): void;
  totalHeight(firstElement: HTMLElement, lastElement?: HTMLElement): number;
}

const lineNumbers = new WeakMap<Node, number>();

/** The line of a row, or the first line of a chunk's element. Blocks that the browser made have none. */
export function lineNumberOfRow(row: Node | undefined): number | undefined {
  return row && lineNumbers.get(row);
}

/**
 * A run of lines. Collapsed, it is one element that holds them all as text; expanded, one row for each line stands
 * in that element's place. A chunk of one line has no rows: its element is its row in both states.
 */
export abstract class TextEditorChunk<Owner extends ChunkOwner = ChunkOwner> {
  readonly element: HTMLElement;
  readonly linesCount: number;
  private _expanded = false;
  private _expandedLineRows?: HTMLElement[];

  constructor(
    protected readonly _chunkedPanel: Owner,
    protected readonly _rowClass: string,
    private _startLine: number,
    endLine: number,
  ) {
    this.linesCount = endLine - _startLine;
    this.element = createElementWithClass('div', _rowClass);
    lineNumbers.set(this.element, _startLine);
  }

  abstract addDecoration(decoration: Decoration): void;
  abstract removeDecoration(decoration: Decoration): void;

  /** Fills in the rows, which are in the page by now. Those from the cache are as they were released. */
  protected abstract _showRows(rows: readonly HTMLElement[]): void;

  /** The rows have left the page and go to the cache. */
  protected _releaseRows(_rows: readonly HTMLElement[]): void {}

  get startLine(): number {
    return this._startLine;
  }

  set startLine(startLine: number) {
    this._startLine = startLine;
    lineNumbers.set(this.element, startLine);
    for (const [index, row] of this._expandedLineRows?.entries() ?? [])
      lineNumbers.set(row, startLine + index);
  }

  /** The line after the last. */
  get endLine(): number {
    return this._startLine + this.linesCount;
  }

  get offsetTop(): number {
    return this.firstElement().offsetTop;
  }

  get height(): number {
    return this._chunkedPanel.totalHeight(this.firstElement(), this.lastElement());
  }

  /** What stands for the chunk in the page. */
  elements(): readonly HTMLElement[] {
    return this._expandedLineRows ?? [this.element];
  }

  firstElement(): HTMLElement {
    return this.elements()[0];
  }

  lastElement(): HTMLElement {
    return this.elements().at(-1)!;
  }

  expandedLineRow(lineNumber: number): HTMLElement | undefined {
    return this._expanded ? this.elements()[lineNumber - this._startLine] : undefined;
  }

  /** The element that shows the line, among others if the chunk is collapsed. */
  lineRowContainingLine(lineNumber: number): HTMLElement | undefined {
    return this._expanded ? this.expandedLineRow(lineNumber) : this.element;
  }

  expanded(): boolean {
    return this._expanded;
  }

  /** The chunk's element must be in its panel. */
  expand(): void {
    if (this._expanded) return;
    this._expanded = true;
    this._chunkedPanel.updateDom(() => {
      if (this.linesCount > 1) {
        this._expandedLineRows = Array.from({ length: this.linesCount }, (_, index) =>
          this._createRow(this._startLine + index),
        );
        this.element.replaceWith(...this._expandedLineRows);
      }
      this._showRows(this.elements());
    });
  }

  collapse(): void {
    this._expanded = false;
    const rows = this._expandedLineRows;
    if (!rows) return;
    this._expandedLineRows = undefined;
    this._chunkedPanel.updateDom(() => {
      rows.find(row => row.parentNode)?.before(this.element);
      for (const row of rows) row.remove();
      this._releaseRows(rows);
      this._chunkedPanel.cachedRows.push(...rows);
    });
  }

  private _createRow(lineNumber: number): HTMLElement {
    const row = this._chunkedPanel.cachedRows.pop() ?? document.createElement('div');
    row.className = this._rowClass;
    lineNumbers.set(row, lineNumber);
    return row;
  }
}
