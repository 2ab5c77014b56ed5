import { numberOf, textOf } from '../protocol/foreign.ts';
import type { Dispatcher } from '../protocol/signatures.ts';
import type { AttributeReloader } from './attribute-reloader.ts';
import type { DOMAgent } from './dom-agent.ts';
import { isNodePayload, nodeIdsOf, nodePayloadsOf } from './node-payloads.ts';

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

  inspectNodeRequested(nodeId: unknown): void {
    if (typeof nodeId === 'number') this._model.dispatchEventToListeners('InspectNodeRequested', nodeId);
  }

  attributeModified(nodeId: number, name: unknown, value: unknown): void {
    const node = this._model.nodeForId(nodeId);
    if (!node || typeof name !== 'string') return;
    node._setAttribute(name, textOf(value));
    this._model.dispatchEventToListeners('AttrModified', { node, name });
  }

  attributeRemoved(nodeId: number, name: unknown): void {
    const node = this._model.nodeForId(nodeId);
    if (!node || typeof name !== 'string') return;
    node._removeAttribute(name);
    this._model.dispatchEventToListeners('AttrRemoved', { node, name });
  }

  inlineStyleInvalidated(nodeIds: unknown): void {
    for (const nodeId of nodeIdsOf(nodeIds) ?? []) this._attributeReloader.schedule(nodeId);
  }

  characterDataModified(nodeId: number, characterData: unknown): void {
    const node = this._model.nodeForId(nodeId);
    if (!node) return;
    node._nodeValue = textOf(characterData);
    this._model.dispatchEventToListeners('CharacterDataModified', node);
  }

  setChildNodes(parentId: number, nodes: unknown): void {
    const payloads = nodePayloadsOf(nodes);
    if (!payloads) return;
    if (!parentId && payloads.length) this._model._setDetachedRoot(payloads[0]);
    else this._model.nodeForId(parentId)?._setChildrenPayload(payloads);
  }

  childNodeCountUpdated(nodeId: number, childNodeCount: unknown): void {
    const node = this._model.nodeForId(nodeId);
    if (!node) return;
    node._childNodeCount = numberOf(childNodeCount, 0);
    this._model.dispatchEventToListeners('ChildNodeCountUpdated', node);
  }

  childNodeInserted(parentNodeId: number, previousNodeId: number, payload: unknown): void {
    const parent = this._model.nodeForId(parentNodeId);
    if (!parent || !isNodePayload(payload)) return;
    if (parent._canInsertChild()) {
      const node = parent._insertChild(this._model.nodeForId(previousNodeId), payload);
      this._model.dispatchEventToListeners('NodeInserted', node);
    } else if (!parent.firstChild) {
      // The node comes with its siblings, when somebody asks for them.
      this.childNodeCountUpdated(parentNodeId, parent.childNodeCount() + 1);
    }
  }

  childNodeRemoved(parentNodeId: number, nodeId: number): void {
    const parent = this._model.nodeForId(parentNodeId);
    const node = this._model.nodeForId(nodeId);
    if (!parent || node?.parentNode !== parent) return;
    parent._removeChild(node);
    this._model.dispatchEventToListeners('NodeRemoved', { node, parent });
  }

  shadowRootPushed(hostId: number, root: unknown): void {
    const host = this._model.nodeForId(hostId);
    if (!host || !isNodePayload(root)) return;
    this._model.dispatchEventToListeners('NodeInserted', host._addShadowRoot(root));
  }

  shadowRootPopped(hostId: number, rootId: number): void {
    this.childNodeRemoved(hostId, rootId);
  }

  pseudoElementAdded(parentId: number, pseudoElement: unknown): void {
    const parent = this._model.nodeForId(parentId);
    if (!parent || !isNodePayload(pseudoElement)) return;
    this._model.dispatchEventToListeners('NodeInserted', parent._addPseudoElement(pseudoElement));
  }

  pseudoElementRemoved(parentId: number, pseudoElementId: number): void {
    this.childNodeRemoved(parentId, pseudoElementId);
  }
}
