import type { Report } from '../../messages.ts';
import { home } from '../../recording/home-page/addresses.ts';
import { refuse } from '../domain.ts';
import {
  ancestryOf,
  childrenOf,
  dataOf,
  isElement,
  isText,
  kindOf,
  type PageNode,
  subtreeOf,
} from './markup.ts';

/**
 * What the window knows of the document: the nodes that it has been sent, under their ids. It is told of changes
 * to these nodes only. No id is given twice.
 */
export class Mirror {
  readonly #ids = new Map<PageNode, number>();
  readonly #nodes = new Map<number, PageNode>();
  readonly #withChildren = new Set<PageNode>();
  #lastId = 0;

  constructor(private readonly send: Report) {}

  /** Begins anew, with the document down to its head and body. */
  open(root: PageNode): object {
    this.#clear();
    return this.#payload(root, 2);
  }

  /** All ids end. A window that has the document is told to ask for it again. */
  close(): void {
    if (this.#ids.size) this.send('DOM.documentUpdated', {});
    this.#clear();
  }

  node(nodeId: number): PageNode {
    return this.#nodes.get(nodeId) ?? refuse('No node with this id');
  }

  /** 0 for a node that the window does not know. */
  idOf(node: PageNode): number {
    return this.#ids.get(node) ?? 0;
  }

  /** Sends what the window lacks on the way to the node, and gives its id: 0 for one that is not in its document. */
  push(node: PageNode): number {
    if (!this.#ids.has(ancestryOf(node).at(-1)!)) return 0;
    if (node.parent && !this.#ids.has(node)) {
      this.push(node.parent);
      this.sendChildren(node.parent, 1);
    }
    return this.idOf(node);
  }

  sendChildren(parent: PageNode, depth: number): void {
    if (depth < 1) return;
    if (this.#withChildren.has(parent)) {
      for (const child of this.children(parent).filter(isElement)) this.sendChildren(child, depth - 1);
    } else {
      this.send('DOM.setChildNodes', {
        parentId: this.#ids.get(parent),
        nodes: this.#childPayloads(parent, depth),
      });
    }
  }

  /** Without the white space between tags. A text that was emptied under the window's eyes stays. */
  children(parent: PageNode): PageNode[] {
    return childrenOf(parent).filter(
      child => !isText(child) || /[^ \t\n\f\r]/.test(child.data) || this.#ids.has(child),
    );
  }

  inserted(node: PageNode): void {
    const parent = node.parent!;
    const siblings = this.children(parent);
    if (!siblings.includes(node)) return;
    if (!this.#withChildren.has(parent)) {
      this.#tellCount(parent);
      return;
    }
    this.send('DOM.childNodeInserted', {
      parentNodeId: this.#ids.get(parent),
      previousNodeId: this.idOf(siblings[siblings.indexOf(node) - 1]),
      node: this.#payload(node, 0),
    });
  }

  removed(node: PageNode, parent: PageNode): void {
    if (!this.#withChildren.has(parent)) this.#tellCount(parent);
    this.tell('DOM.childNodeRemoved', node, { parentNodeId: this.#ids.get(parent) });
    for (const gone of subtreeOf(node)) {
      this.#nodes.delete(this.#ids.get(gone)!);
      this.#ids.delete(gone);
      this.#withChildren.delete(gone);
    }
  }

  /** Sends an event about a node if the window knows it. */
  tell(event: Parameters<Report>[0], node: PageNode, params: object): void {
    const nodeId = this.#ids.get(node);
    if (nodeId) this.send(event, { nodeId, ...params });
  }

  #tellCount(parent: PageNode): void {
    this.tell('DOM.childNodeCountUpdated', parent, { childNodeCount: this.children(parent).length });
  }

  #clear(): void {
    this.#ids.clear();
    this.#nodes.clear();
    this.#withChildren.clear();
  }

  #payload(node: PageNode, depth: number): object {
    const nodeId = ++this.#lastId;
    this.#ids.set(node, nodeId);
    this.#nodes.set(nodeId, node);
    const children = this.children(node);
    // A lone text is shown in its element's row, so it comes along.
    const hasLoneText = children.length === 1 && isText(children[0]);
    return {
      nodeId,
      ...kindOf(node),
      localName: isElement(node) ? node.name : '',
      nodeValue: dataOf(node) ?? '',
      attributes: isElement(node) ? Object.entries(node.attribs).flat() : undefined,
      childNodeCount: children.length,
      children: depth > 0 || hasLoneText ? this.#childPayloads(node, depth) : undefined,
      ...(!node.parent && { documentURL: home, baseURL: home }),
    };
  }

  #childPayloads(parent: PageNode, depth: number): object[] {
    this.#withChildren.add(parent);
    return this.children(parent).map(child => this.#payload(child, depth - 1));
  }
}
