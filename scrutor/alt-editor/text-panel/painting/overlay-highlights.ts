import { remove } from '../../../foundation/lists.ts';
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import type { TextRange } from '../../../foundation/text/text-range.ts';
import { lineNumberOfRow } from '../../chunks/text-editor-chunk.ts';
import type { TextEditorModel } from '../../model/text-editor-model.ts';
import { decorationsOf, overlayClass, rowClass } from '../page-text.ts';

const probeClass = 'text-editor-overlay-probe';

/** The end column belongs to it. */
export interface ColumnRange {
  startColumn: number;
  endColumn: number;
}

/** Which stretches of the text get a box. */
export interface HighlightDescriptor {
  readonly cssClass: string;
  /** In order, without overlaps. */
  rangesForLine(lineNumber: number, line: string): ColumnRange[];
}

/** `end` is the column after the match. */
export type MatchFilter = (line: string, start: number, end: number) => boolean;

/** An empty match gets no box. */
export class RegexHighlightDescriptor implements HighlightDescriptor {
  private readonly _regex: RegExp;

  constructor(
    source: string,
    readonly cssClass: string,
    private readonly _accepts: MatchFilter = () => true,
  ) {
    this._regex = new RegExp(source, 'g');
  }

  rangesForLine(_lineNumber: number, line: string): ColumnRange[] {
    return [...line.matchAll(this._regex)]
      .filter(({ 0: text, index }) => text && this._accepts(line, index, index + text.length))
      .map(match => ({ startColumn: match.index, endColumn: match.index + match[0].length - 1 }));
  }
}

/** The character at the end column is covered too. The range does not follow edits. */
export class RangeHighlightDescriptor implements HighlightDescriptor {
  constructor(
    private readonly _range: TextRange,
    readonly cssClass: string,
  ) {}

  rangesForLine(lineNumber: number, line: string): ColumnRange[] {
    const range = this._range;
    if (lineNumber < range.startLine || lineNumber > range.endLine) return [];
    const startColumn = lineNumber === range.startLine ? range.startColumn : 0;
    const endColumn = Math.min(lineNumber === range.endLine ? range.endColumn : line.length, line.length - 1);
    return startColumn <= endColumn ? [{ startColumn, endColumn }] : [];
  }
}

/** A copy of a row's line in which each range of a descriptor is an element. */
interface Probe {
  row: HTMLElement;
  descriptor: HighlightDescriptor;
  element: HTMLElement;
}

/** Boxes under the text of painted rows. They leave the nodes of the text, and so the selection, alone. */
export class OverlayHighlights {
  /** The boxes of a row are drawn in this order. */
  private readonly _highlightDescriptors: HighlightDescriptor[] = [];
  private readonly _descriptorOfBox = new WeakMap<Element, object>();

  constructor(
    private readonly _view: HTMLElement,
    private readonly _container: HTMLElement,
    private readonly _textModel: TextEditorModel,
  ) {}

  /** Its boxes are due with the next drawing. */
  add(descriptor: HighlightDescriptor): void {
    this._highlightDescriptors.push(descriptor);
  }

  /** Its boxes are for `erase` to take out. */
  remove(descriptor: object): void {
    remove(this._highlightDescriptors, descriptor);
  }

  /** Replaces the boxes of the rows. */
  redraw(rows: readonly HTMLElement[]): void {
    for (const row of rows) this.erase(row);
    this.draw(rows, this._highlightDescriptors);
  }

  /**
   * Only boxes in the view and one view's width beside it: a minified line has thousands. All are measured before the
   * first is drawn, and in copies of the lines, since to measure a stretch of a text takes as long as the text is.
   */
  draw(rows: readonly HTMLElement[], descriptors: readonly HighlightDescriptor[]): void {
    const probes = rows.flatMap(row =>
      descriptors.flatMap(descriptor => this._createProbe(row, descriptor) ?? []),
    );
    if (!probes.length) return;
    this._container.append(...probes.map(({ element }) => element));
    const boxes = probes.map(probe => this._createBoxes(probe));
    for (const [index, { row, element }] of probes.entries()) {
      element.remove();
      for (const box of boxes[index]) row.insertBefore(box, decorationsOf(row) ?? null);
    }
  }

  /** All boxes, or those of one descriptor. */
  erase(within: Element, descriptor?: object): void {
    for (const box of within.querySelectorAll(`.${overlayClass}`))
      if (!descriptor || this._descriptorOfBox.get(box) === descriptor) box.remove();
  }

  private _createProbe(row: HTMLElement, descriptor: HighlightDescriptor): Probe | undefined {
    const lineNumber = lineNumberOfRow(row)!;
    const line = this._textModel.line(lineNumber);
    const ranges = descriptor.rangesForLine(lineNumber, line);
    if (!ranges.length) return undefined;
    const element = createElementWithClass('div', `${rowClass} ${probeClass}`);
    let column = 0;
    for (const { startColumn, endColumn } of ranges) {
      element.append(line.slice(column, startColumn));
      column = endColumn + 1;
      createChild(element, 'span').textContent = line.slice(startColumn, column);
    }
    element.append(line.slice(column));
    return { row, descriptor, element };
  }

  private _createBoxes({ element, descriptor }: Probe): HTMLElement[] {
    const origin = this._container.getBoundingClientRect().left;
    const view = this._view.getBoundingClientRect();
    return Array.from(element.children, stretch => stretch.getBoundingClientRect())
      .filter(({ left, right }) => right >= view.left - view.width && left <= view.right + view.width)
      .map(({ left, width }) => {
        const box = createElementWithClass('span', `${descriptor.cssClass} ${overlayClass}`);
        this._descriptorOfBox.set(box, descriptor);
        box.style.left = `${Math.round(left - origin)}px`;
        box.style.width = `${Math.round(width)}px`;
        box.style.height = '1lh';
        return box;
      });
  }
}
