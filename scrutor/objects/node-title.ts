import './node-title.css';
import { createChild } from '../foundation/page/elements.ts';

/** Colours the parts of a node's description, "div#main.a.b". One without a name stands plain. */
export function createSpansForNodeTitle(container: Element, nodeTitle: string): void {
  const [, tag, id, classes] = /([^#.]+)(#[^.]+)?(\..*)?/s.exec(nodeTitle) ?? [];
  if (!tag) {
    container.append(nodeTitle);
    return;
  }
  createChild(container, 'span', 'gravik-html-tag-name').textContent = tag;
  if (id) createChild(container, 'span', 'gravik-html-attribute-value').textContent = id;
  if (classes) createChild(container, 'span', 'gravik-html-attribute-name').textContent = classes;
}
