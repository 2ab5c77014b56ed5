import { mainFrame } from '../../recording/home-page/frames.ts';
import { Random } from '../../recording/random.ts';
import type { Usage, Work } from './work.ts';

/** What `Timeline.start` asks for. */
export interface TimelineOptions {
  maxCallStackDepth?: number;
  includeDomCounters?: boolean;
  includeGPUEvents?: boolean;
}

/** What the page holds when all garbage is gone. */
const leastUsage: Usage = { heap: 6_400_000, documents: 2, nodes: 2620, jsEventListeners: 14 };
const leastGPUMemory = 24_000_000;
/** Milliseconds from one record to the next. */
const pause = 0.04;

/** Does the page's work one piece after the other, and writes it down. Times are milliseconds since 1970. */
export class MainThread {
  readonly #random = new Random(17);
  #usage = { ...leastUsage };
  #time = 0;
  #drawings = 0;

  constructor(
    private readonly options: TimelineOptions,
    private readonly report: (record: object) => void,
  ) {}

  get busyUntil(): number {
    return this.#time;
  }

  /** One task, at this time or as soon after it as the thread is free. */
  run(time: number, works: Work[]): void {
    this.#time = Math.max(this.#time, time);
    this.report(this.#do({ type: 'Program', takes: 0.2, children: works }));
    if (this.options.includeGPUEvents && works.some(({ type }) => type === 'CompositeLayers')) this.#draw();
  }

  #do({ type, data, takes, stack, leaves, children }: Work): object {
    const { maxCallStackDepth, includeDomCounters } = this.options;
    const startTime = this.#time;
    const heapBefore = this.#usage.heap;
    const half = (takes ?? 0) * (0.4 + 0.2 * this.#random.next());
    this.#time += half;
    const childRecords = children?.map(child => this.#do(child));
    this.#time += half;
    const endTime = this.#time;
    this.#time += pause;

    if (leaves) this.#keep(leaves);
    if (type === 'GCEvent') this.#usage = { ...leastUsage };
    const { heap, ...counters } = this.#usage;
    return {
      type,
      startTime,
      endTime: takes && endTime,
      frameId: mainFrame.id,
      data: type === 'GCEvent' ? { usedHeapSizeDelta: heapBefore - heap } : (data ?? {}),
      children: childRecords,
      stackTrace: maxCallStackDepth ? stack?.slice(0, maxCallStackDepth) : undefined,
      usedHeapSize: heap,
      usedHeapSizeDelta: heap - heapBefore || undefined,
      counters: includeDomCounters ? counters : undefined,
    };
  }

  #keep({ heap = 0, documents = 0, nodes = 0, jsEventListeners = 0 }: Partial<Usage>): void {
    this.#usage.heap += Math.round(heap);
    this.#usage.documents += documents;
    this.#usage.nodes += nodes;
    this.#usage.jsEventListeners += jsEventListeners;
  }

  /** The GPU takes over what was composited, beside the thread. It works for other pages, too. */
  #draw(): void {
    const startTime = this.#time;
    const tiles = Math.floor(this.#drawings++ / 20) % 6;
    this.report({
      type: 'GPUTask',
      startTime,
      endTime: startTime + 1 + 3 * this.#random.next(),
      thread: 'gpu',
      data: { foreign: this.#random.next() < 0.1, usedGPUMemoryBytes: leastGPUMemory + tiles * 262_144 },
    });
  }
}
