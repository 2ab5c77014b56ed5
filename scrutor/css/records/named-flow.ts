/*
 * Reads named flows from the backend's payloads and files them by name. The collection parses each
 * payload through `NamedFlow.parsePayload`, which puts a default wherever a field cannot be read,
 * so those who use a flow need no checks of their own.
 */
import { nodeIdsOf } from '../../dom/node-payloads.ts';
import { CSSAgent } from '../../protocol/agents.ts';
import { numberOf, oneOf, recordsOf, textOf, type Unread } from '../../protocol/foreign.ts';

export type RegionOverset = (typeof CSSAgent.RegionRegionOverset)[keyof typeof CSSAgent.RegionRegionOverset];

export interface Region {
  nodeId: number;
  regionOverset: RegionOverset;
}

/** Content that runs through a chain of regions. */
export class NamedFlow {
  readonly documentNodeId: number;
  readonly name: string;
  /** The regions cannot hold all of the content. */
  readonly overset: boolean;
  /** Node ids. */
  readonly content: readonly number[];
  readonly regions: readonly Region[];

  private constructor(payload: Unread<NamedFlow>) {
    this.documentNodeId = numberOf(payload.documentNodeId, 0);
    this.name = textOf(payload.name);
    this.overset = Boolean(payload.overset);
    this.content = nodeIdsOf(payload.content) ?? [];
    // A region whose state is not among the agent's values counts as 'empty', and one without a
    // usable node id gets 0.
    this.regions = (recordsOf<Region>(payload.regions) ?? []).map(({ nodeId, regionOverset }) => ({
      nodeId: numberOf(nodeId, 0),
      regionOverset: oneOf(regionOverset, Object.values(CSSAgent.RegionRegionOverset)) ?? 'empty',
    }));
  }

  /**
   * It must not use `this`: the collection hands it to `map` as a bare function.
   */
  static parsePayload(payload: Unread<NamedFlow>): NamedFlow {
    return new NamedFlow(payload);
  }
}

/** The flows of one document. The model keeps it current. */
export class NamedFlowCollection {
  /**
   * Only the reference is fixed; entries can still be set and deleted.
   */
  readonly namedFlowMap: Map<string, NamedFlow>;

  constructor(payloads: Unread<NamedFlow>[]) {
    // Of two flows with the same name the later one wins.
    this.namedFlowMap = new Map(payloads.map(NamedFlow.parsePayload).map(flow => [flow.name, flow]));
  }

  flowByName(name: string): NamedFlow | null {
    return this.namedFlowMap.get(name) ?? null;
  }
}
