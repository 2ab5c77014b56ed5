import { isAncestor, isInsertionCaretInside, traverseNextTextNode } from '../../foundation/page/nodes.ts';

/** Whether nothing but `ignored`, text that the user has not typed, stands between the caret and the end. */
export function isCaretAtEndOf(element: HTMLElement, ignored?: Element): boolean {
  if (!isInsertionCaretInside(element)) return false;
  const { startContainer, startOffset } = element.ownerDocument.getSelection()!.getRangeAt(0);
  let rest = '';
  let text: Text | undefined;
  if (startContainer instanceof Text) {
    rest = startContainer.data.slice(startOffset);
    text = traverseNextTextNode(startContainer, element);
  } else {
    const next = startContainer.childNodes[startOffset];
    text = next instanceof Text ? next : traverseNextTextNode(next ?? lastNodeIn(startContainer), element);
  }
  for (; text && rest.length < 2; text = traverseNextTextNode(text, element)) {
    if (!(ignored && isAncestor(ignored, text))) rest += text.data;
  }
  // The browser keeps one more line break, so that an empty last line can hold the caret.
  return rest === '' || rest === '\n';
}

function lastNodeIn(node: Node): Node {
  let last = node;
  while (last.lastChild) last = last.lastChild;
  return last;
}

/** Lines end with newline characters, however the text is wrapped. */
export function isFocusOnFirstLine(element: HTMLElement): boolean {
  return !hasNewlineBesideFocus(element, 'previousSibling');
}

export function isFocusOnLastLine(element: HTMLElement): boolean {
  return !hasNewlineBesideFocus(element, 'nextSibling');
}

function hasNewlineBesideFocus(element: HTMLElement, direction: 'previousSibling' | 'nextSibling'): boolean {
  const selection = element.ownerDocument.getSelection();
  const focus = selection?.focusNode;
  if (!focus) return false;
  const offset = selection.focusOffset;
  const isBefore = direction === 'previousSibling';
  let text: Node | null | undefined;
  if (focus === element) {
    text = element.childNodes[isBefore ? offset - 1 : offset];
  } else if (focus instanceof Text && focus.parentNode === element) {
    const rest = isBefore ? focus.data.slice(0, offset) : focus.data.slice(offset);
    if (rest.includes('\n')) return true;
    text = focus[direction];
  }
  for (; text instanceof Text; text = text[direction]) {
    if (text.data.includes('\n')) return true;
  }
  return false;
}
