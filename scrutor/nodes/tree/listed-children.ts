import { DOMNode } from '../../dom/dom-node.ts';
import { Preferences } from '../../foundation/settings/preferences.ts';
import { settings } from '../../foundation/settings/settings.ts';

const { Before, After } = DOMNode.PseudoElementNames;

/** What the tree shows below the node, in its order. Children that have not been loaded are missing. */
export function visibleChildren(node: DOMNode): DOMNode[] {
  const pseudoElements = node.pseudoElements();
  const leading = [...shownShadowRoots(node), node.templateContent(), pseudoElements.get(Before)];
  return leading
    .filter(child => child !== undefined)
    .concat(node.children() ?? [], pseudoElements.get(After) ?? []);
}

/** Known before the children are loaded. */
export function hasChildRows(node: DOMNode): boolean {
  return hasMoreThanChildren(node) || (node.childNodeCount() > 0 && !inlineTextOf(node));
}

/** The only child of an element, when it is a text short enough to stand in the element's own row. */
export function inlineTextOf(node: DOMNode): DOMNode | undefined {
  const text = node.firstChild;
  if (node.nodeType() !== Node.ELEMENT_NODE || hasMoreThanChildren(node)) return undefined;
  if (text?.nodeType() !== Node.TEXT_NODE || text.nextSibling) return undefined;
  return text.nodeValue().length < Preferences.maxInlineTextChildLength ? text : undefined;
}

function hasMoreThanChildren(node: DOMNode): boolean {
  return Boolean(node.templateContent() || node.hasPseudoElements() || shownShadowRoots(node).length);
}

function shownShadowRoots(node: DOMNode): DOMNode[] {
  return node.hasShadowRoots() && settings.showShadowDOM.get() ? node.shadowRoots() : [];
}
