import { DOMAgent as DOMCommands } from '../protocol/agents.ts';
import type { DOMAgent } from './dom-agent.ts';

/** An animation invalidates an inline style with every frame, and on many nodes at once. */
const batchMs = 20;

/** Fetches the attributes of nodes whose inline style has changed, once for each node of a burst. */
export class AttributeReloader {
  private readonly _nodeIds = new Set<number>();

  constructor(private readonly _model: DOMAgent) {}

  schedule(nodeId: number): void {
    if (!this._nodeIds.size) setTimeout(() => this._loadNodeAttributes(), batchMs);
    this._nodeIds.add(nodeId);
  }

  private _loadNodeAttributes(): void {
    const nodeIds = [...this._nodeIds].sort((a, b) => a - b);
    this._nodeIds.clear();
    for (const nodeId of nodeIds) {
      DOMCommands.getAttributes(nodeId, (error, attributes: unknown) => {
        // The node may well be gone by now.
        const node = this._model.nodeForId(nodeId);
        if (error || !node || !Array.isArray(attributes) || !node._setAttributesPayload(attributes)) return;
        this._model.dispatchEventToListeners('AttrModified', { node, name: 'style' });
      });
    }
  }
}
