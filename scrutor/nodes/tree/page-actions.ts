/*
 * Runs a page function on a node: the node is resolved to an object in the page, the function's
 * text is called on that with the given arguments, and the object is released at once, as nobody
 * here keeps it.
 */
import type { DOMNode } from '../../dom/dom-node.ts';
import type { CallArgument } from '../../runtime/objects/object-handle.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { scrollIntoView, toggleHidden } from './page-functions.ts';

/** A pseudo element is hidden by a class of its element. */
export function toggleHiddenInPage(node: DOMNode): void {
  const pseudoType = node.pseudoType();
  const element = pseudoType ? node.parentNode : node;
  // A pseudo element without a parent has nothing to carry the class, and nothing is done.
  if (element) callOn(element, toggleHidden, [{ value: pseudoType }]);
}

export function scrollIntoViewInPage(node: DOMNode): void {
  callOn(node, scrollIntoView);
}

function callOn(node: DOMNode, text: string, args?: CallArgument[]): void {
  RemoteObject.resolveNode(node, '', object => {
    object?.callFunction({ text }, args);
    object?.release();
  });
}
