// How the panel's content reads as text. Each child of the container is a block of one or more lines: a row, a
// collapsed chunk, or whatever the browser made while editing. Decorations and overlay boxes are no part of the text.
import { enclosingNodeOrSelfWithClass, type RangeBoundary } from '../../foundation/page/nodes.ts';

export const rowClass = 'gravik-line-content';
export const decorationsClass = 'gravik-line-decorations';
export const overlayClass = 'text-editor-overlay-highlight';

export function isInDecorations(target: EventTarget | null): boolean {
  return Boolean(enclosingNodeOrSelfWithClass(target, decorationsClass));
}

export function decorationsOf(row: Element): Element | undefined {
  return row.querySelector(`:scope > .${decorationsClass}`) ?? undefined;
}

/** A line end at the very end of a block starts no further line. */
export function blockText(block: Node): string {
  let text = '';
  for (const leaf of leaves(block)) text += leafText(leaf);
  return text.endsWith('\n') ? text.slice(0, -1) : text;
}

/** The lines of the blocks between two children of the container; without one, from its start or to its end. */
export function linesBetween(container: Node, before?: Node, after?: Node): string[] {
  const texts: string[] = [];
  let block = before ? before.nextSibling : container.firstChild;
  for (; block && block !== after; block = block.nextSibling) texts.push(blockText(block));
  return texts.length ? texts.join('\n').split('\n') : [];
}

/** What the block holds before a place inside it. */
export function textBefore(block: Node, { container, offset }: RangeBoundary): string {
  const place = new Range();
  place.setStart(container, offset);
  let length = 0;
  for (const leaf of leaves(block)) {
    if (leaf === container) length += offset;
    if (leaf === container || place.comparePoint(leaf, 0) > 0) break;
    length += leafText(leaf).length;
  }
  return blockText(block).slice(0, length);
}

/** Where an offset into the block's text lies: between two text nodes, at the end of the first. */
export function boundaryInBlock(block: Node, offset: number): RangeBoundary {
  let rest = offset;
  for (const leaf of leaves(block)) {
    if (!(leaf instanceof Text)) continue;
    if (rest <= leaf.length) return { container: leaf, offset: rest };
    rest -= leaf.length;
  }
  return { container: block, offset: 0 };
}

/** The text nodes and line breaks, in their order. */
function* leaves(node: Node): Generator<Node> {
  if (node instanceof Text || node instanceof HTMLBRElement) {
    yield node;
  } else if (node instanceof Element && !node.matches(`.${decorationsClass}, .${overlayClass}`)) {
    for (const child of node.childNodes) yield* leaves(child);
  }
}

function leafText(leaf: Node): string {
  return leaf instanceof Text ? leaf.data : '\n';
}
