import { createElementWithClass } from '../../../foundation/page/elements.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import type { TextRange } from '../../../foundation/text/text-range.ts';
import { highlightSearchResult } from '../../../ui/text/highlighting.ts';
import { lineNumberOfRow } from '../../chunks/text-editor-chunk.ts';
import { highlightOf, type TokenRecord } from '../../model/line-highlight.ts';
import type { TextEditorModel } from '../../model/text-editor-model.ts';
import { decorationsOf } from '../page-text.ts';
import './token-colors.css';

export type LinkMaker = (hrefValue: string, isExternal: boolean) => Element;

/** What one child of a row shows. Plain text has no class. */
interface Piece {
  text: string;
  className: string;
}

const externalLinkClass = 'gravik-html-external-link';
const linkClasses = new Set([externalLinkClass, 'gravik-html-resource-link']);
const whitespacePieceSizes = [16, 8, 4, 2, 1];

/**
 * Fills rows with the spans of their tokens. Whatever a row held, afterwards it reads as its line and has no overlay
 * boxes; its decorations stay. A span that is right already is left alone, so an unchanged row needs no new layout.
 */
export class RowPainter {
  /** The current search result. It is marked on its first line whenever that is painted. */
  rangeToMark?: TextRange;
  private readonly _showWhitespace = settings.showWhitespacesInEditor.get();
  private readonly _cachedSpans: HTMLElement[] = [];
  /** The class of the piece that a span was made for. Those that the browser copies while editing have none. */
  private readonly _pieceClasses = new WeakMap<Node, string>();

  constructor(
    private readonly _textModel: TextEditorModel,
    private readonly _createLink: LinkMaker,
  ) {}

  paint(row: HTMLElement): void {
    const lineNumber = lineNumberOfRow(row)!;
    const line = this._textModel.line(lineNumber);
    const ranges = highlightOf(this._textModel, lineNumber)?.ranges ?? [];
    this._render(row, [...piecesOf(line, ranges, this._showWhitespace)]);

    const mark = this.rangeToMark;
    if (mark?.startLine !== lineNumber) return;
    const length = (mark.linesCount ? line.length : mark.endColumn) - mark.startColumn;
    if (length > 0) highlightSearchResult(row, mark.startColumn, length);
  }

  /** Empties a row that has left the page, and keeps its spans for other rows. */
  release(row: HTMLElement): void {
    while (row.firstChild) this._remove(row.firstChild);
  }

  freeCachedSpans(): void {
    this._cachedSpans.length = 0;
  }

  private _render(row: HTMLElement, pieces: Piece[]): void {
    const end = decorationsOf(row) ?? null;
    let child = row.firstChild;
    for (const piece of pieces) {
      if (child && this._shows(child, piece)) {
        child = child.nextSibling;
        continue;
      }
      if (child !== end) child = this._remove(child!);
      row.insertBefore(this._createSpan(piece), child);
    }
    // Without the break, an empty row would have no height.
    if (!pieces.length && child instanceof HTMLBRElement) child = child.nextSibling;
    else if (!pieces.length) row.prepend(document.createElement('br'));
    while (child !== end) child = this._remove(child!);
  }

  private _shows(child: ChildNode, { text, className }: Piece): boolean {
    if (this._pieceClasses.get(child) !== className || child.textContent !== text) return false;
    if (!linkClasses.has(className)) return child.childNodes.length === 1 && child.firstChild instanceof Text;
    return child instanceof Element && !child.querySelector('br, span');
  }

  /** Answers what followed the child. */
  private _remove(child: ChildNode): ChildNode | null {
    const next = child.nextSibling;
    child.remove();
    const className = this._pieceClasses.get(child);
    if (child instanceof HTMLElement && className !== undefined && !linkClasses.has(className)) {
      this._cachedSpans.push(child);
    }
    return next;
  }

  private _createSpan(piece: Piece): HTMLElement {
    const span = linkClasses.has(piece.className)
      ? this._createLinkGroup(piece)
      : this._createTextSpan(piece);
    this._pieceClasses.set(span, piece.className);
    return span;
  }

  private _createTextSpan({ text, className }: Piece): HTMLElement {
    const span = this._cachedSpans.pop() ?? document.createElement('span');
    if (className) span.className = className;
    else span.removeAttribute('class');
    span.textContent = text;
    return span;
  }

  private _createLinkGroup({ text, className }: Piece): HTMLElement {
    const opening = text.length > 1 && /^["']/.test(text) ? text[0] : '';
    const closing = text.endsWith(opening) ? opening : '';
    const value = text.slice(opening.length, text.length - closing.length);
    const link = this._createLink(value, className === externalLinkClass);
    // The maker may shorten the value, or show an address in its place.
    link.textContent = value;
    const group = createElementWithClass('span', 'gravik-html-attribute-value');
    group.append(...[opening, link, closing].filter(Boolean));
    return group;
  }
}

function* piecesOf(line: string, ranges: TokenRecord[], splitWhitespace: boolean): Generator<Piece> {
  let column = 0;
  for (const { startColumn, endColumn, token } of ranges) {
    if (startColumn >= line.length) break;
    if (column < startColumn) yield { text: line.slice(column, startColumn), className: '' };
    column = endColumn + 1;
    const text = line.slice(startColumn, column);
    if (splitWhitespace && token === 'whitespace') yield* whitespacePieces(text);
    else yield { text, className: `gravik-${token}` };
  }
  if (column < line.length) yield { text: line.slice(column), className: '' };
}

function* whitespacePieces(blanks: string): Generator<Piece> {
  let rest = blanks;
  for (const size of whitespacePieceSizes) {
    for (; rest.length >= size; rest = rest.slice(size)) {
      yield { text: rest.slice(0, size), className: `gravik-whitespace gravik-whitespace-${size}` };
    }
  }
}
