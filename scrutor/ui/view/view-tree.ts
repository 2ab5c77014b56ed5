import type { View } from './view.ts';

/** The view whose root element this is. */
export const viewOfElement = new WeakMap<Node, View>();

/** How many view roots lie strictly inside the element, as counted when views were shown and detached. */
const viewCounter = new WeakMap<Node, number>();

// Taken before the guard below replaces them: for the views' own use.
const { insertBefore, removeChild } = Node.prototype;

/** An element that is in the page already moves without leaving it, and keeps the focus and the pages of its frames. */
export function insertViewElement(parent: Element, element: Element, before: Node | null = null): void {
  const amount = 1 + (viewCounter.get(element) ?? 0);
  if (element.parentElement) changeCounters(element.parentElement, -amount);
  changeCounters(parent, amount);
  if (canMove(element, parent)) move(parent, element, before);
  else insertBefore.call(parent, element, before);
}

/** Older browsers cannot: there a frame loads anew, and a half-typed text is gone. */
export function canMove(element: Element, parent: Element): boolean {
  return element.isConnected && parent.isConnected && 'moveBefore' in parent;
}

function move(parent: Element, element: Element, before: Node | null): void {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection()!;
  const field = document.activeElement;
  parent.moveBefore(element, before);
  // The caret stays behind, unless the browser keeps it inside an input.
  if (element.contains(field) && field!.contains(anchorNode) && field!.contains(focusNode))
    getSelection()!.setBaseAndExtent(anchorNode!, anchorOffset, focusNode!, focusOffset);
}

export function removeViewElement(element: Element): void {
  const parent = element.parentElement!;
  changeCounters(parent, -1 - (viewCounter.get(element) ?? 0));
  removeChild.call(parent, element);
}

function changeCounters(from: Element, amount: number): void {
  for (let element: Element | null = from; element; element = element.parentElement)
    viewCounter.set(element, (viewCounter.get(element) ?? 0) + amount);
}

export function assertView(condition: unknown, message: string): asserts condition {
  if (condition) return;
  console.trace();
  throw new Error(message);
}

/**
 * An element of a view that is moved behind its back leaves the view with a wrong idea of being shown. While
 * developing, the ordinary child operations refuse to do that.
 */
function guardChildOperations(): void {
  const added = 'Attempt to add view via regular DOM operation.';
  const removed = 'Attempt to remove element containing view via regular DOM operation';

  const guardedAppend = Node.prototype.appendChild;
  Node.prototype.appendChild = function <T extends Node>(this: Node, child: T): T {
    assertView(!viewOfElement.has(child), added);
    return guardedAppend.call(this, child) as T;
  };
  Node.prototype.insertBefore = function <T extends Node>(this: Node, child: T, before: Node | null): T {
    assertView(!viewOfElement.has(child), added);
    return insertBefore.call(this, child, before) as T;
  };
  Node.prototype.removeChild = function <T extends Node>(this: Node, child: T): T {
    assertView(!viewCounter.get(child) && !viewOfElement.has(child), removed);
    return removeChild.call(this, child) as T;
  };
  const { replaceChildren } = Element.prototype;
  Element.prototype.replaceChildren = function (...nodes) {
    // A test that empties the page is done with its views.
    assertView(this === document.body || !viewCounter.get(this), removed);
    replaceChildren.apply(this, nodes);
  };
}

if (import.meta.env.DEV) guardChildOperations();
