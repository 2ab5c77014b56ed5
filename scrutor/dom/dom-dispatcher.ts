/*
 * Turns the raw events of the backend's DOM domain into changes of the node tree. The arguments
 * arrive as unknown values, so handlers check them and look ids up in the map that the agent
 * keeps. The nodes are changed through their underscore methods before the agent dispatches, so
 * listeners find the tree already changed. Repeated insertions and repeated lists are recognised
 * by the ids in place. Attribute changes are also noted with the attribute reloader, which takes
 * over when only the invalidation of an inline style is told.
 */
import { numberOf, textOf } from '../protocol/foreign.ts';
import type { Dispatcher } from '../protocol/signatures.ts';
import type { AttributeReloader } from './attribute-reloader.ts';
import type { DOMAgent } from './dom-agent.ts';
import type { DOMNode } from './dom-node.ts';
import { isNodePayload, type NodePayload, nodeIdsOf, nodePayloadsOf } from './node-payloads.ts';

/**
 * Applies what the backend tells of the document to the model's nodes, and has the model announce it. An event
 * about a node that the model does not hold is dropped.
 */
export class DOMDispatcher implements Dispatcher<'DOM'> {
  constructor(
    private readonly _model: DOMAgent,
    private readonly _attributeReloader: AttributeReloader,
  ) {}

  documentUpdated(): void {
    this._model._setDocument(undefined);
  }

  private _nodeForId(nodeId: unknown): DOMNode | undefined {
    return this._model.nodeForId(numberOf(nodeId, undefined));
  }

  /** An event may come twice, or later than the list of siblings that has brought the node already. */
  private _isNews(payload: unknown, parent: DOMNode): payload is NodePayload {
    // The parent is compared, not mere presence in the map: a node known under another parent, or
    // as a detached root, is still news and gets built anew.
    return isNodePayload(payload) && this._nodeForId(payload.nodeId)?.parentNode !== parent;
  }

  inspectNodeRequested(nodeId: unknown): void {
    if (typeof nodeId === 'number') this._model.dispatchEventToListeners('InspectNodeRequested', nodeId);
  }

  attributeModified(nodeId: unknown, name: unknown, value: unknown): void {
    const node = this._nodeForId(nodeId);
    if (!node || typeof name !== 'string') return;
    node._setAttribute(name, textOf(value));
    this._attributeReloader.noteReported(node, name);
    this._model.dispatchEventToListeners('AttrModified', { node, name });
  }

  attributeRemoved(nodeId: unknown, name: unknown): void {
    const node = this._nodeForId(nodeId);
    if (!node || typeof name !== 'string') return;
    node._removeAttribute(name);
    this._attributeReloader.noteReported(node, name);
    this._model.dispatchEventToListeners('AttrRemoved', { node, name });
  }

  inlineStyleInvalidated(nodeIds: unknown): void {
    for (const nodeId of nodeIdsOf(nodeIds) ?? []) this._attributeReloader.schedule(nodeId);
  }

  characterDataModified(nodeId: unknown, characterData: unknown): void {
    const node = this._nodeForId(nodeId);
    if (!node) return;
    node._nodeValue = textOf(characterData);
    this._model.dispatchEventToListeners('CharacterDataModified', node);
  }

  setChildNodes(parentId: unknown, nodes: unknown): void {
    const payloads = nodePayloadsOf(nodes);
    if (!payloads) return;
    // Without a parent id the list brings a detached root, of which the first payload is taken. An
    // empty list without a parent changes nothing.
    if (!parentId && payloads.length) this._model._setDetachedRoot(payloads[0]);
    else this._takeChildren(this._nodeForId(parentId), payloads);
  }

  /** A list may come twice. Nodes that are there already stay, with all that has been told of them since. */
  private _takeChildren(parent: DOMNode | undefined, payloads: NodePayload[]): void {
    const present = parent?.children() ?? [];
    // An empty list must not count as a repetition, since `_setChildrenPayload` has to turn
    // unloaded children into an empty list and answer those who wait. With 5 and 6 present, a list
    // of 5 and 6 is a repetition, while 6 and 5 rebuilds both nodes.
    const isRepeated =
      present.length > 0 &&
      present.length === payloads.length &&
      payloads.every(({ nodeId }, at) => nodeId === present[at].id);
    if (!isRepeated) {
      parent?._setChildrenPayload(payloads);
      return;
    }
    // The second list may reach deeper than the first, so children that were still unloaded are
    // filled in here.
    payloads.forEach(({ children }, at) => {
      const deeper = nodePayloadsOf(children);
      if (deeper) this._takeChildren(present[at], deeper);
    });
  }

  childNodeCountUpdated(nodeId: unknown, childNodeCount: unknown): void {
    const node = this._nodeForId(nodeId);
    if (!node) return;
    node._childNodeCount = numberOf(childNodeCount, 0);
    this._model.dispatchEventToListeners('ChildNodeCountUpdated', node);
  }

  childNodeInserted(parentNodeId: unknown, previousNodeId: unknown, payload: unknown): void {
    const parent = this._nodeForId(parentNodeId);
    if (!parent || !this._isNews(payload, parent)) return;
    // With two children counted but unloaded, the event only raises the count to 3. A frame owner
    // cannot take a child either, but its document is its first child, so for it the event is
    // dropped.
    if (parent._canInsertChild()) {
      const node = parent._insertChild(this._nodeForId(previousNodeId), payload);
      this._model.dispatchEventToListeners('NodeInserted', node);
    } else if (!parent.firstChild) {
      // The node comes with its siblings, when somebody asks for them.
      this.childNodeCountUpdated(parentNodeId, parent.childNodeCount() + 1);
    }
  }

  childNodeRemoved(parentNodeId: unknown, nodeId: unknown): void {
    const parent = this._nodeForId(parentNodeId);
    const node = this._nodeForId(nodeId);
    // Shadow roots and pseudo elements pass this check too, as their host is their parent.
    if (!parent || node?.parentNode !== parent) return;
    parent._removeChild(node);
    // The removed node has lost its parent link by now, so the event carries the parent.
    this._model.dispatchEventToListeners('NodeRemoved', { node, parent });
  }

  shadowRootPushed(hostId: unknown, root: unknown): void {
    const host = this._nodeForId(hostId);
    if (!host || !this._isNews(root, host)) return;
    this._model.dispatchEventToListeners('NodeInserted', host._addShadowRoot(root));
  }

  shadowRootPopped(hostId: unknown, rootId: unknown): void {
    this.childNodeRemoved(hostId, rootId);
  }

  pseudoElementAdded(parentId: unknown, pseudoElement: unknown): void {
    const parent = this._nodeForId(parentId);
    if (!parent || !this._isNews(pseudoElement, parent)) return;
    this._model.dispatchEventToListeners('NodeInserted', parent._addPseudoElement(pseudoElement));
  }

  pseudoElementRemoved(parentId: unknown, pseudoElementId: unknown): void {
    this.childNodeRemoved(parentId, pseudoElementId);
  }
}
