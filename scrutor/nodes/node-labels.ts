import './node-labels.css';
import type { DOMNode } from '../dom/dom-node.ts';
import { createChild, createElementWithClass } from '../foundation/page/elements.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { classNamesOf } from './node-paths.ts';

/** Appends "div#main.a.b", which also becomes the tooltip. What a narrow place can do without is "extra". */
export function decorateNodeLabel(node: DOMNode, parentElement: HTMLElement): void {
  let title = '';
  const append = (text: string, isExtra: boolean) => {
    createChild(parentElement, 'span', isExtra ? 'extra' : undefined).textContent = text;
    title += text;
  };
  const id = node.getAttribute('id');
  append(node.nodeNameInCorrectCase(), Boolean(id));
  if (id) append(`#${id}`, false);
  if (node.getAttribute('class')) {
    const classes = classNamesOf(node).map(name => `.${name}`);
    append(classes.join(''), true);
  }
  parentElement.title = title;
}

/** Reveals the node in the Elements panel, and highlights it in the page while the pointer is over it. */
export function linkifyNodeReference(node: DOMNode): HTMLElement {
  const link = createElementWithClass('span', 'node-link');
  decorateNodeLabel(node, link);
  link.addEventListener('click', () => Velsor.domAgent.inspectElement(node.id));
  link.addEventListener('mouseover', () => Velsor.domAgent.highlightDOMNode(node.id));
  link.addEventListener('mouseout', () => Velsor.domAgent.hideDOMNodeHighlight());
  return link;
}

export function linkifyNodeById(nodeId: number): HTMLElement | Text {
  const node = Velsor.domAgent.nodeForId(nodeId);
  return node ? linkifyNodeReference(node) : document.createTextNode(UIString('<node>'));
}
