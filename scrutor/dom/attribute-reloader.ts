import { DOMAgent as DOMCommands } from '../protocol/agents.ts';
import type { DOMAgent } from './dom-agent.ts';
import type { DOMNode } from './dom-node.ts';

/** An animation invalidates an inline style with every frame, and on many nodes at once. */
const batchMs = 20;

/** What is known of a node's attributes, in numbers of questions. */
interface Knowledge {
  /** The newest question that has been answered. */
  answered: number;
  /** By name, the last question before the backend reported the attribute by itself. */
  reported: Map<string, number>;
}

/**
 * Fetches the attributes of nodes whose inline style has changed, once for each node of a burst. An answer that comes
 * late takes back nothing newer.
 */
export class AttributeReloader {
  private readonly _nodeIds = new Set<number>();
  private _questionCount = 0;
  /** Only of nodes that have been asked about. */
  private readonly _knowledge = new WeakMap<DOMNode, Knowledge>();

  constructor(private readonly _model: DOMAgent) {}

  schedule(nodeId: number): void {
    if (!this._nodeIds.size) setTimeout(() => this._loadNodeAttributes(), batchMs);
    this._nodeIds.add(nodeId);
  }

  noteReported(node: DOMNode, name: string): void {
    this._knowledge.get(node)?.reported.set(name, this._questionCount);
  }

  private _loadNodeAttributes(): void {
    const nodeIds = [...this._nodeIds].sort((a, b) => a - b);
    this._nodeIds.clear();
    for (const nodeId of nodeIds) this._ask(nodeId);
  }

  private _ask(nodeId: number): void {
    const question = ++this._questionCount;
    const asked = this._model.nodeForId(nodeId);
    if (asked) this._knowledgeOf(asked);
    DOMCommands.getAttributes(nodeId, (error, attributes: unknown) => {
      // The node may well be gone by now.
      const node = this._model.nodeForId(nodeId);
      if (error || !node || !Array.isArray(attributes)) return;
      const knowledge = this._knowledgeOf(node);
      if (question < knowledge.answered) return;
      knowledge.answered = question;
      const isNewer = (name: string) => (knowledge.reported.get(name) ?? 0) >= question;
      if (node._setAttributesPayload(attributes, isNewer))
        this._model.dispatchEventToListeners('AttrModified', { node, name: 'style' });
    });
  }

  private _knowledgeOf(node: DOMNode): Knowledge {
    const knowledge = this._knowledge.get(node) ?? { answered: 0, reported: new Map() };
    this._knowledge.set(node, knowledge);
    return knowledge;
  }
}
