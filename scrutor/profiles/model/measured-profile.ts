import { UIString } from '../../foundation/text/ui-string.ts';
import { numberOf, positionOf, recordsOf, textOf, type Unread } from '../../protocol/foreign.ts';
import type { CPUProfile, CPUProfileNode } from './cpu-profile.ts';

const noName = UIString('(anonymous function)');

/** One function at one place of the call tree, with every member there and its times in ms. */
export interface MeasuredNode extends CPUProfileNode {
  /** The place in the profile's `nodes`. */
  readonly UID: number;
  /** None for the root. */
  readonly parent: MeasuredNode | undefined;
  /** 0 for the outermost frames, -1 for the root. */
  readonly depth: number;
  readonly children: MeasuredNode[];
  /** Empty when there is nothing to report. */
  readonly deoptReason: string;
  selfTime: number;
  totalTime: number;
}

/** What the views read of a CPU profile. Nothing here recurses: stacks may be thousands of frames deep. */
export class MeasuredProfile {
  readonly head: MeasuredNode;
  /** Level by level, from the root on. */
  readonly nodes: MeasuredNode[];
  readonly samples: readonly number[];
  readonly totalHitCount: number;
  /** 0, as all times, in a profile without hits. */
  readonly samplingIntervalMs: number;
  readonly gcNode: MeasuredNode | undefined;

  constructor({ head, startTime, endTime, samples }: CPUProfile) {
    this.nodes = readNodes(head);
    this.head = this.nodes[0];
    this.samples = Array.isArray(samples) ? samples : [];
    this.gcNode = this.head.children.find(node => node.functionName === '(garbage collector)');

    // Hits are summed, not times: equal counts then give equal times.
    const hits = this.nodes.map(node => node.hitCount);
    for (let index = this.nodes.length - 1; index > 0; index--)
      hits[this.nodes[index].parent!.UID] += hits[index];
    this.totalHitCount = hits[0];
    const duration = Math.max(1000 * (endTime - startTime), 0);
    this.samplingIntervalMs = this.totalHitCount && duration / this.totalHitCount;
    for (const node of this.nodes) {
      node.selfTime = node.hitCount * this.samplingIntervalMs;
      node.totalTime = hits[node.UID] * this.samplingIntervalMs;
    }
  }
}

function readNodes(head: Unread<CPUProfileNode>): MeasuredNode[] {
  const records = [head];
  const nodes = [readNode(head, undefined, 0)];
  for (const parent of nodes) {
    for (const record of recordsOf<CPUProfileNode>(records[parent.UID].children) ?? []) {
      const node = readNode(record, parent, nodes.length);
      parent.children.push(node);
      records.push(record);
      nodes.push(node);
    }
  }
  return nodes;
}

function readNode(
  record: Unread<CPUProfileNode>,
  parent: MeasuredNode | undefined,
  UID: number,
): MeasuredNode {
  const deoptReason = textOf(record.deoptReason);
  return {
    UID,
    parent,
    depth: parent ? parent.depth + 1 : -1,
    children: [],
    id: numberOf(record.id, 0),
    callUID: numberOf(record.callUID, 0),
    functionName: textOf(record.functionName) || noName,
    scriptId: textOf(record.scriptId) || '0',
    url: textOf(record.url),
    lineNumber: positionOf(record.lineNumber),
    columnNumber: positionOf(record.columnNumber),
    hitCount: Math.max(numberOf(record.hitCount, 0), 0),
    deoptReason: deoptReason === 'no reason' ? '' : deoptReason,
    // Not 0: engines rebuild each object whose whole number becomes a fraction, which takes longer than all the rest.
    selfTime: Number.NaN,
    totalTime: Number.NaN,
  };
}
