/*
 * Turns timeline records into samples of page counters and GPU memory, and has one counter UI per
 * line draw them. The base class passes in records and asks for lines and marker; `_addSample`
 * inserts what a record carries into the shared `_counters`, whose order by time the plot's
 * searches rely on. A GPU sample is then joined with its neighbours, so that lines of both kinds
 * have values at it.
 */
import { bisect } from '../../foundation/lists.ts';
import { experimentsSettings } from '../../foundation/settings/experiments.ts';
import { numberOf } from '../../protocol/foreign.ts';
import { countersOf, dataOf, endTimeOf, type TimelineEvent } from '../model/timeline-event.ts';
import { type CounterDescription, DOMCounterUI } from './dom-counter-ui.ts';
import { MemoryStatistics } from './memory-statistics.ts';
import type { Counter, Plot } from './plot.ts';

/**
 * `undefined` means that the sample tells nothing about a counter, whereas 0 is a value like
 * others.
 */
interface DOMCounter extends Counter {
  documentCount: number | undefined;
  nodeCount: number | undefined;
  listenerCount: number | undefined;
  usedGPUMemoryKBytes: number | undefined;
}

/**
 * The order is also that of drawing: where lines coincide, the later one covers the earlier.
 */
const pageCounters: CounterDescription<DOMCounter>[] = [
  {
    title: 'Documents',
    currentValueFormat: 'Documents: %d',
    color: '#d00',
    valueGetter: sample => sample.documentCount,
  },
  { title: 'Nodes', currentValueFormat: 'Nodes: %d', color: '#0a0', valueGetter: sample => sample.nodeCount },
  {
    title: 'Listeners',
    currentValueFormat: 'Listeners: %d',
    color: '#00d',
    valueGetter: sample => sample.listenerCount,
  },
];

const gpuCounter: CounterDescription<DOMCounter> = {
  title: 'GPU Memory',
  currentValueFormat: 'GPU Memory [KB]: %d',
  color: '#c0c',
  valueGetter: sample => sample.usedGPUMemoryKBytes,
};

/** Lines for the page's documents, nodes and listeners, and as an experiment for the memory of the GPU. */
export class DOMCountersGraph extends MemoryStatistics<DOMCounter> {
  /**
   * Set after the base constructor has run, so the values bar exists here, but that constructor
   * must not use this field. The experiment is read once per graph.
   */
  protected override readonly _counterUI = [
    ...pageCounters,
    ...(experimentsSettings.gpuTimeline.isEnabled() ? [gpuCounter] : []),
  ].map(counter => new DOMCounterUI(this, this._currentValuesBar, counter));

  /** The handle by which the graph is made higher or lower. */
  resizeElement(): HTMLElement {
    return this._currentValuesBar;
  }

  protected override _addSample(record: TimelineEvent): void {
    const counters = countersOf(record);
    // 0 bytes is a valid sample, hence the comparisons with `undefined` below.
    const gpuBytes = numberOf(dataOf(record).usedGPUMemoryBytes, undefined);
    if (!counters && gpuBytes === undefined) return;
    const index = this._insert({
      time: endTimeOf(record),
      documentCount: counters?.documents,
      nodeCount: counters?.nodes,
      listenerCount: counters?.jsEventListeners,
      usedGPUMemoryKBytes: gpuBytes === undefined ? undefined : Math.round(gpuBytes / 1024),
    });
    // Needs the sample in its place already, since it looks at the neighbours by index.
    if (gpuBytes !== undefined) this._joinGPUSample(index);
  }

  protected override _drawGraphs(context: CanvasRenderingContext2D, plot: Plot<DOMCounter>): void {
    for (const counterUI of this._counterUI) counterUI.drawGraph(context, plot);
  }

  protected override _drawMarker(
    context: CanvasRenderingContext2D,
    plot: Plot<DOMCounter>,
    index: number,
    x: number,
  ): void {
    for (const counterUI of this._counterUI) counterUI.drawMarker(context, plot, index, x);
  }

  /** Behind those of the same time. Gives its index. */
  private _insert(sample: DOMCounter): number {
    const samples = this._counters;
    // The usual case of a record that ends last needs no search or shifting.
    if (!samples.length || samples[samples.length - 1].time <= sample.time) return samples.push(sample) - 1;
    // Behind equal times, so the later added sample holds. With 950 and 1200 present, 1100 gets
    // index 1.
    const index = bisect(samples, ({ time }) => time <= sample.time);
    samples.splice(index, 0, sample);
    return index;
  }

  /** The GPU and the page are sampled at different times; each takes the other's values from its neighbours. */
  private _joinGPUSample(index: number): void {
    const samples = this._counters;
    const sample = samples[index];
    let earlier = index - 1;
    // Page samples since the previous GPU sample have no GPU value yet.
    while (earlier >= 0 && samples[earlier].usedGPUMemoryKBytes === undefined) earlier--;
    // They take the previous GPU value, or this one if there is none before. With page samples at
    // 1000 and 1200 and GPU samples of 10 at 1100 and 20 at 1300, both page samples get 10.
    const { usedGPUMemoryKBytes } = earlier < 0 ? sample : samples[earlier];
    for (let i = earlier + 1; i < index; i++) samples[i].usedGPUMemoryKBytes = usedGPUMemoryKBytes;

    // The one before, or for a sample at the very front the one behind it. A lone sample has
    // neither and starts its page counters at 0.
    const neighbour: DOMCounter | undefined = samples[index ? index - 1 : 1];
    sample.documentCount = neighbour ? neighbour.documentCount : 0;
    sample.nodeCount = neighbour ? neighbour.nodeCount : 0;
    sample.listenerCount = neighbour ? neighbour.listenerCount : 0;
  }
}
