/*
 * Turns the snapshot's trace tree, which runs from callers down to callees, into the opposite
 * view: from a function that allocated up to its callers. The functions are read first, then each
 * record of the tree is handed to its function, which keeps those that allocated. The page first
 * asks for the functions with their totals, then opens one by the id it received; only then are
 * that function's paths merged into a tree of callers. Ids come from one list that all answers
 * share and that only grows.
 */
import type { AllocationNodeCallers, SerializedAllocationNode } from '../channel/records.ts';
import { fieldOffsets, type ParsedHeapSnapshot, type TraceRecords } from './reading/parsed-snapshot.ts';

/** One call path, with what its last function allocated on it. */
interface AllocationTraceNode {
  functionInfo: FunctionAllocationInfo;
  allocationCount: number;
  allocationSize: number;
  /**
   * Undefined for the records at the top of the tree. These links are what lets a path be followed
   * upwards later.
   */
  parent: AllocationTraceNode | undefined;
}

/** Which functions allocated the snapshot's objects, and through which callers. */
export class AllocationProfile {
  /**
   * By function id. Traces refer to functions by these ids, so the map must be complete before the
   * trace tree is read.
   */
  private readonly _functionInfos: Map<number, FunctionAllocationInfo>;
  /** By the ids that the page has been given, less one. A function's callers are gathered when it is opened. */
  private readonly _issued: (FunctionAllocationInfo | AllocationBackTraceNode)[] = [];
  /**
   * Kept because building the list issues ids; a second build would issue another set for the same
   * functions.
   */
  private _traceTops: SerializedAllocationNode[] | undefined;

  constructor(parsed: ParsedHeapSnapshot) {
    this._functionInfos = readFunctions(parsed);
    readTraceTree(parsed, this._functionInfos);
  }

  serializeTraceTops(): SerializedAllocationNode[] {
    // The sort by function id fixes the order in which ids are issued, and also the order of
    // functions of equal size, since the last sort is stable. Pushing returns the new length, so
    // the first id is 1 and stands for slot 0.
    this._traceTops ??= [...this._functionInfos]
      .sort(([a], [b]) => a - b)
      .filter(([, info]) => info.totalCount > 0)
      .map(([, info]) => info.serialize(this._issued.push(info), info.totalCount, info.totalSize, true))
      .sort((a, b) => b.size - a.size);
    return this._traceTops;
  }

  /** Goes up to the next place where callers branch, so that the page need not ask for each frame. */
  serializeCallers(nodeId: number): AllocationNodeCallers {
    const issued = this._issued[nodeId - 1];
    // Id 0, and numbers not issued yet, find nothing here.
    if (!issued) throw new Error(`No allocation node has the id ${nodeId}`);
    // A function opens at the top of its merged tree, while a caller continues from its own place
    // in a tree built earlier.
    let callers = (issued instanceof FunctionAllocationInfo ? issued.tracesWithThisTop() : issued).callers();
    const nodesWithSingleCaller: SerializedAllocationNode[] = [];
    // Ends at a fork or where the callers run out; in the latter case branchingCallers is empty.
    while (callers.length === 1) {
      nodesWithSingleCaller.push(this._serializeCaller(callers[0]));
      callers = callers[0].callers();
    }
    return { nodesWithSingleCaller, branchingCallers: callers.map(caller => this._serializeCaller(caller)) };
  }

  private _serializeCaller(node: AllocationBackTraceNode): SerializedAllocationNode {
    // Opening the same node again adds its callers to the list again under new ids, while the old
    // ids go on working.
    const id = this._issued.push(node);
    return node.functionInfo.serialize(id, node.allocationCount, node.allocationSize, node.hasCallers());
  }
}

/**
 * A function with the sum of what it allocated itself. What its callees allocated is counted with
 * them, not here.
 */
class FunctionAllocationInfo {
  totalCount = 0;
  totalSize = 0;
  private readonly _traceTops: AllocationTraceNode[] = [];
  private _backTraceTree: AllocationBackTraceNode | undefined;

  constructor(
    readonly functionName: string,
    readonly scriptName: string,
    readonly line: number,
    readonly column: number,
  ) {}

  addTraceTopNode(node: AllocationTraceNode): void {
    // A path without allocations adds nothing to the totals, but its node still serves as a parent
    // for the paths below it.
    if (!node.allocationCount) return;
    this._traceTops.push(node);
    this.totalCount += node.allocationCount;
    this.totalSize += node.allocationSize;
  }

  /**
   * Merges the paths that end in this function, read backwards, wherever they share their callers.
   * The result is kept, so all paths must have been added before the first call.
   */
  tracesWithThisTop(): AllocationBackTraceNode {
    if (this._backTraceTree) return this._backTraceTree;
    this._backTraceTree = new AllocationBackTraceNode(this);
    for (const top of this._traceTops) {
      let node = this._backTraceTree;
      // Each step up receives the whole amount of the path. With 2 objects through A and B and 5
      // through C and B, B gets 7, and above it A gets 2 and C gets 5.
      node.add(top);
      for (let caller = top.parent; caller; caller = caller.parent) {
        node = node.addCaller(caller);
        node.add(top);
      }
    }
    return this._backTraceTree;
  }

  /**
   * Count and size are passed in, because a caller is shown with what the opened function
   * allocated through it, not with its own totals.
   */
  serialize(id: number, count: number, size: number, hasChildren: boolean): SerializedAllocationNode {
    const { functionName: name, scriptName, line, column } = this;
    return { id, name, scriptName, line, column, count, size, hasChildren };
  }
}

/** A chain of callers of one function, with what the function allocated through it. */
class AllocationBackTraceNode {
  allocationCount = 0;
  allocationSize = 0;
  /**
   * Keyed by the function object, of which there is one per function id. A recursive function gets
   * a separate node at each level.
   */
  private readonly _callers = new Map<FunctionAllocationInfo, AllocationBackTraceNode>();

  constructor(readonly functionInfo: FunctionAllocationInfo) {}

  add({ allocationCount, allocationSize }: AllocationTraceNode): void {
    this.allocationCount += allocationCount;
    this.allocationSize += allocationSize;
  }

  addCaller({ functionInfo }: AllocationTraceNode): AllocationBackTraceNode {
    const caller = this._callers.get(functionInfo) ?? new AllocationBackTraceNode(functionInfo);
    this._callers.set(functionInfo, caller);
    return caller;
  }

  callers(): AllocationBackTraceNode[] {
    return [...this._callers.values()];
  }

  hasCallers(): boolean {
    return this._callers.size > 0;
  }
}

function readFunctions(parsed: ParsedHeapSnapshot): Map<number, FunctionAllocationInfo> {
  const { strings, trace_function_infos: values = [] } = parsed;
  const fields = parsed.snapshot.meta.trace_function_info_fields;
  const offsets = fieldOffsets(fields, ['function_id', 'name', 'script_name', 'line', 'column']);
  // Function 0 is present from the start, so a trace may refer to it without a record of its own.
  const functions = new Map([[0, new FunctionAllocationInfo('(root)', '<unknown>', -1, -1)]]);
  // The records lie end to end in one flat list, each as long as the list of field names.
  for (let start = 0; start < values.length; start += fields.length) {
    const field = (name: keyof typeof offsets) => values[start + offsets[name]];
    const [name = '', scriptName = ''] = [strings[field('name')], strings[field('script_name')]];
    functions.set(
      field('function_id'),
      new FunctionAllocationInfo(name, scriptName, field('line'), field('column')),
    );
  }
  return functions;
}

/** Hands every call path to its last function. */
function readTraceTree(parsed: ParsedHeapSnapshot, functions: Map<number, FunctionAllocationInfo>): void {
  const fields = parsed.snapshot.meta.trace_node_fields;
  const offsets = fieldOffsets(fields, ['function_id', 'count', 'size', 'children']);
  const readRecords = (records: TraceRecords, parent?: AllocationTraceNode) => {
    for (let start = 0; start < records.length; start += fields.length) {
      // An entry may be a number or a nested list. The children are therefore read separately
      // below, without conversion.
      const field = (name: keyof typeof offsets) => Number(records[start + offsets[name]]);
      const functionInfo = functions.get(field('function_id'));
      if (!functionInfo) throw new Error(`Invalid function id ${field('function_id')}`);
      const node = { functionInfo, allocationCount: field('count'), allocationSize: field('size'), parent };
      functionInfo.addTraceTopNode(node);
      const children = records[start + offsets.children];
      // The children come after their parent's node exists, as each of them links to it.
      if (Array.isArray(children)) readRecords(children, node);
    }
  };
  // Without a trace tree the totals stay 0, and no function is listed.
  readRecords(parsed.trace_tree ?? []);
}
