import { inTime } from '../foundation/in-time.ts';
import { Piece } from '../foundation/piece.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { RemoteObject } from '../runtime/objects/remote-object.ts';

const treePiece = new Piece(() => import('./tree/elements-tree-outline.ts'));

/**
 * Shows a node of the page as markup that opens, once the node and the tree's code are there. If either cannot be
 * had, or the node does not come in time, `instead` is called.
 */
export function appendNodeTree(element: HTMLElement, object: RemoteObject, instead: () => void): void {
  // The code is on its way while the backend is asked.
  treePiece.use(() => {});
  const show = (nodeId: number | undefined) => {
    const node = Velsor.domAgent.nodeForId(nodeId);
    if (!node) {
      instead();
      return;
    }
    treePiece.use(({ ElementsTreeOutline }) => {
      const outline = new ElementsTreeOutline(false, false);
      outline.setVisible(true);
      outline.rootDOMNode = node;
      outline.element.classList.add('outline-disclosure');
      outline.element.classList.toggle('single-node', !outline.children[0].hasChildren);
      element.append(outline.element);
    }, instead);
  };
  object.pushNodeToFrontend(inTime(show, instead));
}
