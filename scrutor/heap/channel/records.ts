/**
 * What a snapshot's worker tells the page. A node is named by its node index, the position of its first field in
 * the snapshot's list of nodes; sizes are bytes.
 */

/** The distance of a node that no root reaches. */
export const noDistance = -5;

/** The key under which the classes of the whole snapshot are asked for. */
export const allObjectsKey = 'allObjects';

export interface SerializedHeapSnapshotNode {
  /** The backend's: an object keeps it from one snapshot to the next. */
  id: number;
  name: string;
  distance: number;
  nodeIndex: number;
  retainedSize: number;
  selfSize: number;
  /** "object", "closure", "string", … */
  type: string;
  /** The backend may be asked for this object. */
  canBeQueried?: true;
  detachedDOMTreeNode?: true;
}

export interface SerializedHeapSnapshotEdge {
  /** A number for the edges that have no name, an array's elements among them. */
  name: string | number;
  /** Where the edge leads; in a list of retainers, where it comes from. */
  node: SerializedHeapSnapshotNode;
  nodeIndex: number;
  /** "property", "element", "context", … */
  type: string;
  distance: number;
}

/** A window of a provider's list. */
export interface ItemsRange<Item> {
  items: Item[];
  totalLength: number;
  startPosition: number;
  /** The position after the last item. */
  endPosition: number;
}

/** "_name" is the position of the name among the snapshot's strings, not its text. */
export type NodeFieldName = 'id' | 'selfSize' | 'retainedSize' | 'distance' | '_name';

/** Only lists of edges and of retainers know "!edgeName". */
export type SortFieldName = NodeFieldName | '!edgeName';

export interface ItemsComparator {
  fieldName1: SortFieldName;
  ascending1: boolean;
  fieldName2: SortFieldName;
  ascending2: boolean;
}

export type SortFields = readonly [SortFieldName, boolean, SortFieldName, boolean];

export function createComparator([
  fieldName1,
  ascending1,
  fieldName2,
  ascending2,
]: SortFields): ItemsComparator {
  return { fieldName1, ascending1, fieldName2, ascending2 };
}

/** The objects with minNodeId < id ≤ maxNodeId. */
export interface NodeIdRange {
  minNodeId: number;
  maxNodeId: number;
}

export interface ClassAggregate {
  count: number;
  /** The least of its objects'. */
  distance: number;
  /** The sum of their own sizes. */
  self: number;
  /** What they retain together; one that another of the class dominates is not counted twice. */
  maxRet: number;
  /** The node type of the first object. */
  type: string;
  /** Only classes of the types "object" and "native" have one. */
  name: string | undefined;
}

/**
 * The objects of all classes, class after class and in the order of their ids. They pass through the page, which a
 * record with lists for each of 20,000 classes would hold up.
 */
export interface AggregatesForDiff {
  classNames: string[];
  /** How many objects each of those classes has. */
  counts: Uint32Array;
  indexes: Uint32Array;
  ids: Uint32Array;
  selfSizes: Uint32Array;
}

export interface ClassDiff {
  addedCount: number;
  removedCount: number;
  addedSize: number;
  removedSize: number;
  countDelta: number;
  sizeDelta: number;
  /** Node indexes of the base snapshot. Those of the new objects stay in the worker that has them. */
  deletedIndexes: Uint32Array;
}

export interface SnapshotStaticData {
  nodeCount: number;
  rootNodeIndex: number;
  /** What the root retains. */
  totalSize: number;
  uid: number;
}

/** A function that allocated, or one of its callers with the share that came through it. */
export interface SerializedAllocationNode {
  id: number;
  name: string;
  scriptName: string;
  /** From 1. */
  line: number;
  column: number;
  count: number;
  size: number;
  hasChildren: boolean;
}

export interface AllocationNodeCallers {
  /** Each was called by the next alone. */
  nodesWithSingleCaller: SerializedAllocationNode[];
  /** The callers of the last of those. */
  branchingCallers: SerializedAllocationNode[];
}
