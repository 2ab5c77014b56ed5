/** What walks may start from: an event's target as well as a node. */
type Start = EventTarget | null | undefined;

/** Names match in any letter case. The document itself is never tested. */
export function enclosingNodeOrSelfWithNodeNameInArray<Found extends Node = HTMLElement>(
  start: Start,
  names: readonly string[],
): Found | undefined {
  const wanted = names.map(name => name.toLowerCase());
  return enclosing(start, node => wanted.includes(node.nodeName.toLowerCase())) as Found | undefined;
}

export function enclosingNodeOrSelfWithNodeName<Found extends Node = HTMLElement>(
  start: Start,
  nodeName: string,
): Found | undefined {
  return enclosingNodeOrSelfWithNodeNameInArray<Found>(start, [nodeName]);
}

/** The walk ends before `stayWithin`, which is not tested. */
export function enclosingNodeOrSelfWithClass<Found extends Element = HTMLElement>(
  start: Start,
  className: string,
  stayWithin?: Node | null,
): Found | undefined {
  const hasClass = (node: Node) =>
    node.nodeType === Node.ELEMENT_NODE && (node as Element).classList.contains(className);
  return enclosing(start, hasClass, stayWithin) as Found | undefined;
}

function enclosing(start: Start, accepts: (node: Node) => boolean, stayWithin?: Node | null) {
  let node = start as Node | null | undefined;
  while (node && node !== stayWithin && node.nodeType !== Node.DOCUMENT_NODE) {
    if (accepts(node)) return node;
    node = node.parentNode;
  }
  return undefined;
}

/** Whether `node` is a proper ancestor of `other`. */
export function isAncestor(node: Node, other: Node | null | undefined): boolean {
  return Boolean(other) && node !== other && node.contains(other!);
}

/** Whether `node` is a proper descendant of `other`. */
export function isDescendant(node: Node, other: Node | null | undefined): boolean {
  return Boolean(other) && isAncestor(other!, node);
}

export function isSelfOrAncestor(node: Node, other: Node | null | undefined): boolean {
  return Boolean(other) && node.contains(other!);
}

export function isSelfOrDescendant(node: Node, other: Node | null | undefined): boolean {
  return Boolean(other) && other!.contains(node);
}

/** The next node in document order; a walk that begins at `stayWithin` descends into it and ends there. */
export function traverseNextNode(node: Node, stayWithin?: Node | null): Node | undefined {
  if (node.firstChild) return node.firstChild;
  for (let current: Node | null = node; current && current !== stayWithin; current = current.parentNode) {
    if (current.nextSibling) return current.nextSibling;
  }
  return undefined;
}

/** The previous node in document order; `stayWithin` itself is the last one that a walk reaches. */
export function traversePreviousNode(node: Node, stayWithin?: Node | null): Node | undefined {
  if (node === stayWithin) return undefined;
  let previous: Node | null = node.previousSibling;
  if (!previous) return node.parentNode ?? undefined;
  while (previous.lastChild) previous = previous.lastChild;
  return previous;
}

export function traverseNextTextNode(node: Node, stayWithin?: Node | null): Text | undefined {
  let next = traverseNextNode(node, stayWithin);
  while (next && next.nodeType !== Node.TEXT_NODE) next = traverseNextNode(next, stayWithin);
  return next as Text | undefined;
}

export interface RangeBoundary {
  container: Node;
  offset: number;
}

/**
 * Where the character offset into the element's text lies: between two text nodes at the end of the first,
 * beyond the text at the element's start.
 */
export function rangeBoundaryForOffset(node: Node, offset: number): RangeBoundary {
  let text = traverseNextTextNode(node, node);
  let rest = offset;
  while (text && rest > text.length) {
    rest -= text.length;
    text = traverseNextTextNode(text, node);
  }
  return text ? { container: text, offset: rest } : { container: node, offset: 0 };
}

/**
 * The word around a position, or its part before ("backward") or after it ("forward"). Each of
 * `stopCharacters` ends a word; a word may run across the text nodes inside `stayWithin`. Empty when the
 * position is next to a stop character on the searched side.
 */
export function rangeOfWord(
  container: Node,
  offset: number,
  stopCharacters: string,
  stayWithin: Node,
  direction?: 'backward' | 'forward',
): Range {
  const range = container.ownerDocument!.createRange();
  range.setStart(stayWithin, 0);
  range.setEnd(container, offset);
  const text = stayWithin.textContent ?? '';
  const position = range.toString().length;
  range.collapse(false);

  const isInWord = (index: number) =>
    index >= 0 && index < text.length && !stopCharacters.includes(text[index]);
  let start = position;
  if (direction !== 'forward') while (isInWord(start - 1)) start--;
  let end = position;
  if (direction !== 'backward') while (isInWord(end)) end++;

  if (end > position) {
    const boundary = rangeBoundaryForOffset(stayWithin, end);
    range.setEnd(boundary.container, boundary.offset);
  }
  if (start < position) {
    // Beside the word's first character, not at the end of the text node before it: what replaces the word
    // must land where the word was.
    const first = rangeBoundaryForOffset(stayWithin, start + 1);
    range.setStart(first.container, first.offset - 1);
  }
  return range;
}

/** Whether the caret, not a selection, stands inside the element. */
export function isInsertionCaretInside(element: Element): boolean {
  const selection = element.ownerDocument.defaultView?.getSelection();
  if (!selection?.rangeCount || !selection.isCollapsed) return false;
  return element.contains(selection.getRangeAt(0).startContainer);
}

/** The character offset of the selection's anchor in the element's text; none when it lies elsewhere. */
export function selectionLeftOffset(element: Element): number | undefined {
  const selection = element.ownerDocument.defaultView?.getSelection();
  if (!selection?.anchorNode || !element.contains(selection.anchorNode)) return undefined;
  let offset = selection.anchorOffset;
  for (let node: Node = selection.anchorNode; node !== element; node = node.parentNode!) {
    for (let previous = node.previousSibling; previous; previous = previous.previousSibling) {
      offset += previous.textContent!.length;
    }
  }
  return offset;
}
