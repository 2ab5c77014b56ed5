import type { CPUProfile, CPUProfileNode } from '../../../scrutor/profiles/model/cpu-profile.ts';
import { Random } from '../../recording/random.ts';

/** A function as a profile names it, and what it does when it is called. */
export interface Routine extends Partial<Omit<CPUProfileNode, 'id' | 'callUID' | 'hitCount' | 'children'>> {
  functionName: string;
  /** The least and the most ms of its own work. */
  work: [least: number, most: number];
  /** Whom it calls after that, each with the chance that it does. */
  calls?: [callee: Routine, chance: number][];
}

export interface ProfileSize {
  /** In seconds. */
  startTime: number;
  /** In ms. */
  duration: number;
  samplingInterval: number;
  /** From so many nodes on, only the paths that are there are taken again. */
  maxNodes?: number;
}

const collector: Routine = { functionName: '(garbage collector)', work: [1, 4] };
/** How often the collector interrupts a function that has done its work. */
const collectionChance = 0.02;

/** Samples a page that runs these tasks in turn, over and over. */
export function generateCPUProfile(seed: number, tasks: Routine[], size: ProfileSize): CPUProfile {
  const { startTime, duration, samplingInterval, maxNodes = Number.POSITIVE_INFINITY } = size;
  const random = new Random(seed);
  const tree = new NodeTree();
  const samples: number[] = [];
  const sampleCount = Math.max(Math.round(duration / samplingInterval), 1);

  const run = (routine: Routine, caller: CPUProfileNode): void => {
    if (samples.length === sampleCount) return;
    const node = tree.find(routine, caller) ?? (tree.size < maxNodes ? tree.add(routine, caller) : undefined);
    if (!node) return;
    const [least, most] = routine.work;
    const hits = Math.ceil((least + random.next() * (most - least)) / samplingInterval);
    for (let hit = 0; hit < hits && samples.length < sampleCount; hit++) {
      samples.push(node.id);
      node.hitCount++;
    }
    if (routine.url && random.next() < collectionChance) run(collector, tree.head);
    for (const [callee, chance] of routine.calls ?? []) if (random.next() < chance) run(callee, node);
  };
  for (let turn = 0; samples.length < sampleCount; turn++) run(tasks[turn % tasks.length], tree.head);
  return { head: tree.head, startTime, endTime: startTime + duration / 1000, samples };
}

class NodeTree {
  size = 0;
  readonly #callUIDs = new Map<Routine, number>();
  readonly head = this.#create({ functionName: '(root)', work: [0, 0] });

  find(routine: Routine, caller: CPUProfileNode): CPUProfileNode | undefined {
    const callUID = this.#callUIDs.get(routine);
    return caller.children.find(child => child.callUID === callUID);
  }

  add(routine: Routine, caller: CPUProfileNode): CPUProfileNode {
    const node = this.#create(routine);
    caller.children.push(node);
    return node;
  }

  #create(routine: Routine): CPUProfileNode {
    const callUID = this.#callUIDs.get(routine) ?? this.#callUIDs.size + 1;
    this.#callUIDs.set(routine, callUID);
    const {
      functionName,
      scriptId = '0',
      url = '',
      lineNumber = 0,
      columnNumber = 0,
      deoptReason = '',
    } = routine;
    const id = ++this.size;
    return {
      functionName,
      scriptId,
      url,
      lineNumber,
      columnNumber,
      hitCount: 0,
      callUID,
      id,
      deoptReason,
      children: [],
    };
  }
}
