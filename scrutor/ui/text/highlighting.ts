import { createElementWithClass } from '../../foundation/page/elements.ts';
import { traverseNextTextNode } from '../../foundation/page/nodes.ts';
import { SourceRange } from '../../foundation/text/text-range.ts';

/** One change made by highlighting, so that it can be undone and made again. */
export type DomChangeRecord =
  | { type: 'added'; node: ChildNode; parent: Node; nextSibling: Node | null }
  | { type: 'changed'; node: Text; oldText: string; newText: string };

/** A text node with its place in the element's whole text. */
interface Piece {
  node: Text;
  offset: number;
  length: number;
}

export function highlightSearchResults(
  element: Element,
  ranges: SourceRange[],
  changes?: DomChangeRecord[],
): HTMLElement[] {
  return highlightRangesWithStyleClass(element, ranges, 'highlighted-search-result', changes);
}

export function highlightSearchResult(
  element: Element,
  offset: number,
  length: number,
  changes?: DomChangeRecord[],
): HTMLElement | undefined {
  return highlightSearchResults(element, [new SourceRange(offset, length)], changes)[0];
}

/**
 * Wraps stretches of the element's text, however it is split among inner elements, and returns one wrapper
 * for each. The ranges come in order and do not overlap; one that ends beyond the text ends the work.
 */
export function highlightRangesWithStyleClass(
  element: Element,
  ranges: SourceRange[],
  styleClass: string,
  changes: DomChangeRecord[] = [],
): HTMLElement[] {
  const text = element.textContent;
  const pieces = textPieces(element);
  const highlights: HTMLElement[] = [];
  let startIndex = 0;
  /**
   * The piece in which the last highlight ended. Its node still holds the text up to there, which is cut off once,
   * after the last highlight in that node: each cut copies all the rest.
   */
  let cutPiece: Piece | undefined;
  const shorten = (piece: Piece | undefined) => {
    if (piece) changeText(piece.node, text.substring(piece.offset, endOf(piece)), changes);
  };

  for (const { offset, length } of ranges) {
    const end = offset + length;
    while (startIndex < pieces.length && endOf(pieces[startIndex]) <= offset) startIndex++;
    let endIndex = startIndex;
    while (endIndex < pieces.length && endOf(pieces[endIndex]) < end) endIndex++;
    const first = pieces[startIndex];
    const last = pieces[endIndex];
    if (!first || !last) break;

    if (cutPiece !== first) shorten(cutPiece);
    const highlight = createElementWithClass('span', styleClass);
    highlight.textContent = text.substring(offset, end);
    const before = text.substring(first.offset, offset);
    if (first === last) {
      insert(highlight, last.node.parentNode!, last.node, changes);
      insert(new Text(before), last.node.parentNode!, highlight, changes);
    } else {
      insert(highlight, first.node.parentNode!, first.node.nextSibling, changes);
      changeText(first.node, before, changes);
      for (const { node } of pieces.slice(startIndex + 1, endIndex)) changeText(node, '', changes);
    }
    highlights.push(highlight);

    startIndex = endIndex;
    last.length = endOf(last) - end;
    last.offset = end;
    cutPiece = last;
  }
  shorten(cutPiece);
  return highlights;
}

function textPieces(element: Element): Piece[] {
  const pieces: Piece[] = [];
  let offset = 0;
  for (let node = traverseNextTextNode(element, element); node; node = traverseNextTextNode(node, element)) {
    pieces.push({ node, offset, length: node.length });
    offset += node.length;
  }
  return pieces;
}

function endOf({ offset, length }: Piece): number {
  return offset + length;
}

function changeText(node: Text, newText: string, changes: DomChangeRecord[]): void {
  changes.push({ type: 'changed', node, oldText: node.data, newText });
  node.data = newText;
}

function insert(node: ChildNode, parent: Node, nextSibling: Node | null, changes: DomChangeRecord[]): void {
  changes.push({ type: 'added', node, parent, nextSibling });
  parent.insertBefore(node, nextSibling);
}

/** Makes the changes again after `revertDomChanges`. */
export function applyDomChanges(changes: DomChangeRecord[]): void {
  for (const change of changes) {
    if (change.type === 'added') change.parent.insertBefore(change.node, change.nextSibling);
    else change.node.data = change.newText;
  }
}

export function revertDomChanges(changes: DomChangeRecord[]): void {
  for (const change of changes.toReversed()) {
    if (change.type === 'added') change.node.remove();
    else change.node.data = change.oldText;
  }
}
