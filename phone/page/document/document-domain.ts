/*
 * Answers the window's DOM commands by turning node ids into parsed nodes through the mirror and
 * passing edits to the tree, which reports each change back to the mirror. Replies that name nodes
 * push them first, so the events that introduce unknown ancestors go ahead of the reply. The
 * mirror lasts across loads, while the tree, the searches and the backend ids belong to one load
 * and are dropped together when the next document is entered.
 */
import { type Commands, type Domain, type LoadStage, refuse } from '../domain.ts';
import type { Snapshot, Undoable } from '../history-domain.ts';
import type { ShopPage } from '../shop-page.ts';
import { selectAll } from '../styles/selectors.ts';
import type { Cancel } from '../timers.ts';
import { listenersFor } from './listeners.ts';
import { type ElementNode, isElement, kindOf, markupOf, type PageNode } from './markup.ts';
import { Mirror } from './mirror.ts';
import { NodeObject } from './node-object.ts';
import { searchNodes } from './node-search.ts';
import { Tree } from './tree.ts';

/** Milliseconds until the visitor, who is not there, has picked a node. */
const waitForPick = 1000;

/** The home page's document, to read and to edit. Nothing is laid out, so highlights are merely acknowledged. */
export class DocumentDomain implements Domain, Undoable {
  /**
   * One for all loads, so its ids count on and an id from an earlier load never comes to mean a
   * node of a later one.
   */
  readonly mirror: Mirror;
  /** A new one with each load. */
  tree: Tree;
  /**
   * Nodes rather than ids: a result is only sent to the window when its range is asked for.
   */
  readonly #searches = new Map<string, PageNode[]>();
  #searchCount = 0;
  /** By the ids that other domains give out. Unlike the mirror's, they need no document in the window. */
  readonly #backendNodes = new Map<number, PageNode>();
  /**
   * Not reset by a load, so a backend id from before it is refused instead of finding some other
   * node.
   */
  #lastBackendId = 0;
  #cancelPick: Cancel | undefined;

  /**
   * These handlers exist before the constructor has set the mirror and the tree. They read both
   * only when called, which also leads them to the tree of the current load.
   */
  readonly commands: Commands = {
    'DOM.getDocument': () => ({ root: this.mirror.open(this.tree.root) }),
    'DOM.requestChildNodes': ({ nodeId, depth = 1 }) =>
      this.mirror.sendChildren(this.mirror.node(nodeId), depth < 0 ? Infinity : depth),
    'DOM.pushNodeByPathToFrontend': ({ path }) => this.#pushed(this.#nodeAt(path)),
    'DOM.pushNodeByBackendIdToFrontend': ({ backendNodeId }) =>
      this.#pushed(this.#backendNodes.get(backendNodeId) ?? refuse('No node with this backend id')),
    'DOM.querySelector': ({ nodeId, selector }) => {
      const [first] = selectAll(selector, this.mirror.node(nodeId));
      // No match is answered with 0, not with a refusal.
      return { nodeId: first ? this.mirror.push(first) : 0 };
    },
    'DOM.querySelectorAll': ({ nodeId, selector }) =>
      this.#allPushed(selectAll(selector, this.mirror.node(nodeId))),
    'DOM.getAttributes': ({ nodeId }) => ({
      attributes: Object.entries(this.element(nodeId).attribs).flat(),
    }),
    'DOM.getOuterHTML': ({ nodeId }) => ({ outerHTML: markupOf(this.mirror.node(nodeId)) }),
    'DOM.getEventListenersForNode': ({ nodeId, objectGroup }) => ({
      listeners: listenersFor(this.page, this.mirror.node(nodeId), objectGroup),
    }),

    'DOM.setAttributeValue': ({ nodeId, name, value }) =>
      this.tree.setAttribute(this.element(nodeId), name, value),
    'DOM.setAttributesAsText': ({ nodeId, text, name }) =>
      this.tree.setAttributesAsText(this.element(nodeId), text, name),
    'DOM.removeAttribute': ({ nodeId, name }) => this.tree.removeAttribute(this.element(nodeId), name),
    'DOM.setNodeValue': ({ nodeId, value }) => this.tree.setData(this.mirror.node(nodeId), value),
    'DOM.setNodeName': ({ nodeId, name }) => this.#pushed(this.tree.rename(this.element(nodeId), name)),
    'DOM.setOuterHTML': ({ nodeId, outerHTML }) => this.tree.replace(this.mirror.node(nodeId), outerHTML),
    'DOM.removeNode': ({ nodeId }) => this.tree.remove(this.mirror.node(nodeId)),
    'DOM.moveTo': ({ nodeId, targetNodeId, insertBeforeNodeId }) => {
      const node = this.mirror.node(nodeId);
      // Without an anchor, or with 0, the node goes to the end of the target.
      const before = insertBeforeNodeId ? this.mirror.node(insertBeforeNodeId) : undefined;
      this.tree.move(node, this.element(targetNodeId), before);
      // The move ended the ids of the node and of all below it, so the caller needs the new one.
      return this.#pushed(node);
    },

    'DOM.performSearch': ({ query }) => {
      const searchId = String(++this.#searchCount);
      const found = searchNodes(this.tree.root, query);
      this.#searches.set(searchId, found);
      return { searchId, resultCount: found.length };
    },
    'DOM.getSearchResults': ({ searchId, fromIndex, toIndex }) => {
      const found = this.#searches.get(searchId) ?? refuse('No search with this id');
      // The end is exclusive and may lie beyond the results: of 5 found, 3 to 10 gives the last
      // two. A node removed since the search keeps its place as 0.
      return this.#allPushed(found.slice(fromIndex, toIndex));
    },
    'DOM.discardSearchResults': ({ searchId }) => void this.#searches.delete(searchId),

    'DOM.resolveNode': ({ nodeId, objectGroup }) => ({
      object: this.page.objects.wrap(new NodeObject(this.mirror.node(nodeId)), objectGroup),
    }),
    'DOM.requestNode': ({ objectId }) => {
      const { object } = this.page.objects.find(objectId);
      return this.#pushed(object instanceof NodeObject ? object.node : refuse('This is no node'));
    },
    'DOM.setInspectModeEnabled': ({ enabled }) => {
      // Switching on twice restarts the wait, so that only one pick follows.
      this.#cancelPick?.();
      if (enabled) this.#cancelPick = this.page.timers.after(waitForPick, () => this.#pick());
    },
  };

  constructor(private readonly page: ShopPage) {
    this.mirror = new Mirror(page.send);
    // Needs the mirror, so it comes second.
    this.tree = this.#load();
  }

  element(nodeId: number): ElementNode {
    const node = this.mirror.node(nodeId);
    return isElement(node) ? node : refuse('This node is no element');
  }

  /** For the first element that matches. It holds until the next load. */
  backendIdOf(selector: string): number | undefined {
    const element = this.tree.find(selector);
    if (!element) return undefined;
    this.#backendNodes.set(++this.#lastBackendId, element);
    return this.#lastBackendId;
  }

  snapshot(): Snapshot {
    return this.tree.snapshot();
  }

  reloading(stage: LoadStage): void {
    // Until then the old document goes on answering.
    if (stage !== 'entered') return;
    this.tree = this.#load();
    this.#searches.clear();
    this.#backendNodes.clear();
    // Comes last, so that a window told to ask again finds the new tree.
    this.mirror.close();
  }

  #load(): Tree {
    return new Tree(this.mirror, () => this.page.styles.documentChanged());
  }

  /** A path is positions and names in turn, from the document down: "1,HTML,1,BODY". */
  #nodeAt(path: string): PageNode {
    let node: PageNode = this.tree.root;
    // The example gives two steps: child 1 of the document, if it is HTML, then child 1 of that,
    // if it is BODY. Positions leave out blank texts that the window does not know, as the mirror
    // does. A path without a comma gives the document itself.
    for (const [, index, name] of path.matchAll(/([^,]*),([^,]*),?/g)) {
      const child: PageNode | undefined = this.mirror.children(node)[Number(index)];
      node = child && kindOf(child).nodeName === name ? child : refuse('No node has this path');
    }
    return node;
  }

  #pushed(node: PageNode): object {
    // The mirror's 0 becomes a refusal here, whereas lists of nodes keep it.
    return { nodeId: this.mirror.push(node) || refuse('The node is not in the document') };
  }

  #allPushed(nodes: PageNode[]): object {
    return { nodeIds: nodes.map(node => this.mirror.push(node)) };
  }

  #pick(): void {
    // Falls back on the root element once no card is left.
    const nodeId = this.mirror.push(this.tree.find('.card') ?? this.tree.find(':root')!);
    if (nodeId) this.page.send('DOM.inspectNodeRequested', { nodeId });
  }
}
