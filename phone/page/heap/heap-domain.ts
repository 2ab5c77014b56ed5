/*
 * Answers the window's heap commands from one generated heap, which is shared by snapshots,
 * recordings and object lookups. Taking a snapshot first leaks some listeners, then stores the
 * heap as text under a new uid, from which it is later sent in chunks. A recording leaks at each
 * interval until it is stopped, and then ends in a snapshot too. Objects can be looked up by heap
 * id and traced back to it, but only the window, the document and leaked listeners are available.
 */
import { Random } from '../../recording/random.ts';
import { globalScope } from '../debugger/scopes.ts';
import { NodeObject } from '../document/node-object.ts';
import { type Commands, type Domain, refuse } from '../domain.ts';
import { PageObject } from '../runtime/values.ts';
import type { ShopPage } from '../shop-page.ts';
import type { Cancel } from '../timers.ts';
import { GeneratedHeap, leakingClass } from './generated-heap.ts';
import type { HeapNode } from './heap-builder.ts';

const heapShape = { seed: 1, size: 20_000 };
const leakedPerSnapshot = 12;
const charactersPerChunk = 100_000;
/** Milliseconds from one report of a recording of allocations to the next. */
const reportInterval = 200;

/** The page's heap, which leaks a little between any two looks at it. */
export class HeapDomain implements Domain {
  #generated: GeneratedHeap | undefined;
  readonly #snapshots = new Map<number, string>();
  /**
   * Keeps counting when snapshots are removed or cleared, so a uid is not used twice.
   */
  #lastUid = 0;
  /**
   * Cancels the timer of the next report. It is also the sign that a recording is under way, so it
   * must be unset whenever one ends.
   */
  #stopTracking: Cancel | undefined;
  /** Of the objects that were handed out by their id. */
  readonly #nodes = new WeakMap<object, HeapNode>();

  readonly commands: Commands = {
    'HeapProfiler.takeHeapSnapshot': ({ reportProgress }) => {
      this.#heap.leak(leakedPerSnapshot);
      this.#takeSnapshot(reportProgress);
    },
    'HeapProfiler.getHeapSnapshot': ({ uid }) => {
      const text = this.#snapshots.get(uid) ?? refuse('No snapshot has this uid');
      // A text of 250,000 characters goes out as chunks of 100,000, 100,000 and 50,000, which give
      // the text again when joined in order.
      for (let start = 0; start < text.length; start += charactersPerChunk) {
        const chunk = text.slice(start, start + charactersPerChunk);
        this.page.send('HeapProfiler.addHeapSnapshotChunk', { uid, chunk });
      }
    },
    'HeapProfiler.removeProfile': ({ uid }) => {
      this.#snapshots.delete(uid);
    },
    'HeapProfiler.clearProfiles': () => {
      // Unlike the stop command, this ends a recording without a snapshot, and does not mind if
      // there is none.
      this.#stopTracking?.();
      this.#stopTracking = undefined;
      this.#snapshots.clear();
    },
    'HeapProfiler.startTrackingHeapObjects': () => {
      if (!this.#stopTracking) this.#track();
    },
    'HeapProfiler.stopTrackingHeapObjects': ({ reportProgress }) => {
      if (!this.#stopTracking) refuse('No allocations are being tracked');
      this.#stopTracking();
      this.#stopTracking = undefined;
      this.#takeSnapshot(reportProgress);
    },
    'HeapProfiler.getObjectByHeapObjectId': ({ objectId, objectGroup }) => {
      const node = this.#heap.builder.nodeWithId(Number(objectId));
      return { result: this.page.objects.wrap(this.#objectOf(node), objectGroup) };
    },
    'HeapProfiler.getHeapObjectId': ({ objectId }) => {
      const node = this.#nodeOf(this.page.objects.find(objectId).object);
      return { heapSnapshotObjectId: String(this.#heap.builder.idOf(node)) };
    },
  };

  constructor(private readonly page: ShopPage) {}

  /** Made at the first look: most windows never take one. */
  get #heap(): GeneratedHeap {
    this.#generated ??= new GeneratedHeap(heapShape);
    return this.#generated;
  }

  #takeSnapshot(reportProgress: boolean | undefined): void {
    const { builder } = this.#heap;
    const uid = ++this.#lastUid;
    const total = builder.nodeCount;
    for (const share of reportProgress ? [0, 0.5, 1] : []) {
      this.page.send('HeapProfiler.reportHeapSnapshotProgress', { done: Math.round(share * total), total });
    }
    // Stored before the header is sent, so that the uid is valid once the window hears of it.
    // Being text, it is unaffected by later leaks.
    this.#snapshots.set(uid, builder.text(uid));
    const header = { title: `Snapshot ${uid}`, uid, maxJSObjectId: builder.lastId };
    this.page.send('HeapProfiler.addProfileHeader', { header });
  }

  /** Each interval leaves a few listeners, and garbage that is gone by the next report. */
  #track(): void {
    const heap = this.#heap;
    const random = new Random(heapShape.seed);
    // Sends the statistics before the last id, then waits for the next interval. Each call
    // replaces the cancel function with that of the newest timer.
    const report = (statsUpdate: number[], next: () => void) => {
      this.page.send('HeapProfiler.heapStatsUpdate', { statsUpdate });
      const timestamp = this.page.now() * 1000;
      this.page.send('HeapProfiler.lastSeenObjectId', { lastSeenObjectId: heap.builder.lastId, timestamp });
      this.#stopTracking = this.page.timers.after(reportInterval, next);
    };
    const allocate = (index: number, collected: number[]) => {
      const { count, size } = heap.leak(random.between(1, 20));
      const garbage = random.between(0, 30);
      // Figures come in threes of index, count and bytes. With 3 listeners and 10 pieces of
      // garbage, interval 1 reports 1, 16, 572; the next report opens with 1, 6, 252, which
      // corrects it to what survived.
      report([...collected, index, count + garbage, size + garbage * 32], () =>
        allocate(index + 1, [index, count, size]),
      );
    };
    report([0, heap.builder.nodeCount, heap.builder.size], () => allocate(1, []));
  }

  #objectOf(node: HeapNode | undefined): object {
    if (node === undefined) refuse('No object has this id');
    if (node === this.#heap.window) return globalScope(undefined).object;
    if (node === this.#heap.document) return new NodeObject(this.page.document.tree.root);
    // Other generated nodes exist only in the snapshot and have no counterpart in the page.
    if (this.#heap.builder.nameOf(node) !== leakingClass) refuse('The object is not available');
    const listener = new PageObject(leakingClass, { event: 'cartchanged', once: false });
    // Each lookup makes a new object, so the node has to be remembered for the way back. Several
    // objects may stand for the same node.
    this.#nodes.set(listener, node);
    return listener;
  }

  #nodeOf(object: object): HeapNode {
    // The document and the window are recognised by what they are, so handles that did not come
    // from a heap lookup work as well.
    if (object instanceof NodeObject && object.node === this.page.document.tree.root)
      return this.#heap.document;
    if (object instanceof PageObject && object.className === 'Window') return this.#heap.window;
    return this.#nodes.get(object) ?? refuse('The object is in no snapshot');
  }
}
