/** A snapshot's document, as the loader hands it to the engine. */
export interface ParsedHeapSnapshot {
  snapshot: HeapSnapshotHeader;
  /** One record after the other, each with the fields that `node_fields` names. */
  nodes: Uint32Array;
  /** Likewise: first the edges of the first node, then those of the second, and so on. */
  edges: Uint32Array;
  strings: string[];
  trace_function_infos?: Uint32Array;
  trace_tree?: TraceRecords;
}

/** Records with the fields that `trace_node_fields` names; the field "children" is such a list again. */
export type TraceRecords = (number | TraceRecords)[];

export interface HeapSnapshotHeader {
  uid: number;
  meta: HeapSnapshotMetainfo;
  node_count: number;
  edge_count: number;
  root_index: number;
  trace_function_count: number;
}

export interface HeapSnapshotMetainfo {
  node_fields: string[];
  /** At the position of the field "type" stands the list of the types' names; the rest is not read. */
  node_types: unknown[];
  edge_fields: string[];
  edge_types: unknown[];
  trace_function_info_fields: string[];
  trace_node_fields: string[];
}

/** Where each of the needed fields lies within a record. Throws for one that the list lacks. */
export function fieldOffsets<const Name extends string>(
  fields: readonly string[],
  needed: readonly Name[],
): Record<Name, number> {
  const offsets = {} as Record<Name, number>;
  for (const name of needed) {
    offsets[name] = fields.indexOf(name);
    if (offsets[name] < 0) throw new Error(`The field "${name}" is missing`);
  }
  return offsets;
}
