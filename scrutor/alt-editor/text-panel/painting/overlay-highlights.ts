import { remove } from '../../../foundation/lists.ts';
import { createElementWithClass } from '../../../foundation/page/elements.ts';
import type { TextRange } from '../../../foundation/text/text-range.ts';
import { lineNumberOfRow } from '../../chunks/text-editor-chunk.ts';
import type { TextEditorModel } from '../../model/text-editor-model.ts';
import { boxOfColumns } from '../measuring.ts';
import { decorationsOf, overlayClass } from '../page-text.ts';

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

/** Boxes under the text of painted rows. They leave the nodes of the text, and so the selection, alone. */
export class OverlayHighlights {
  /** The boxes of a row are drawn in this order. */
  private readonly _highlightDescriptors: HighlightDescriptor[] = [];

  constructor(
    private readonly _container: HTMLElement,
    private readonly _textModel: TextEditorModel,
  ) {}

  add(descriptor: HighlightDescriptor): void {
    this._highlightDescriptors.push(descriptor);
  }

  remove(descriptor: object): void {
    remove(this._highlightDescriptors, descriptor);
  }

  /** Replaces the boxes of the rows. All are measured before the first is drawn. */
  draw(rows: readonly HTMLElement[]): void {
    for (const row of rows) this.erase(row);
    const boxes = rows.map(row =>
      this._highlightDescriptors.flatMap(descriptor => this._measure(row, descriptor)),
    );
    for (const [index, row] of rows.entries()) {
      for (const box of boxes[index]) row.insertBefore(box, decorationsOf(row) ?? null);
    }
  }

  erase(within: Element): void {
    for (const box of within.querySelectorAll(`.${overlayClass}`)) box.remove();
  }

  private _measure(row: HTMLElement, descriptor: HighlightDescriptor): HTMLElement[] {
    const lineNumber = lineNumberOfRow(row)!;
    return descriptor.rangesForLine(lineNumber, this._textModel.line(lineNumber)).map(range => {
      const { left, width } = boxOfColumns(row, range.startColumn, range.endColumn + 1);
      const box = createElementWithClass('span', `${descriptor.cssClass} ${overlayClass}`);
      box.style.left = `${Math.round(left - this._container.getBoundingClientRect().left)}px`;
      box.style.width = `${Math.round(width)}px`;
      box.style.height = '1lh';
      return box;
    });
  }
}
