import './counters.css';
import { createChild, totalOffsetLeft } from '../../foundation/page/elements.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import { type Calculator, TimelineGrid } from '../../grids/time/timeline-grid.ts';
import { fitCanvas } from '../../ui/view/fit-canvas.ts';
import { SidebarView } from '../../ui/view/sidebar/sidebar-view.ts';
import { View } from '../../ui/view/view.ts';
import type { TimelineCalculator } from '../list/timeline-calculator.ts';
import { forAllRecords, type TimelineEvent } from '../model/timeline-event.ts';
import type { TimelineModel } from '../model/timeline-model.ts';
import type { CounterOwner, CounterUIBase } from './counter-ui-base.ts';
import { type Counter, Plot } from './plot.ts';

/** What a graph of counters knows of the panel. Times are in seconds. */
export interface CountersPanel {
  /** Its boundaries are the time window. */
  readonly calculator: Pick<TimelineCalculator, keyof Calculator | 'timeAt'>;
  revealRecordAt(time: number): void;
  setSidebarWidth(width: number): void;
}

/** In px, until the panel tells its own. */
const defaultSidebarWidth = 200;

/**
 * Graphs of sampled counters over the panel's time window, beside a column of check boxes. It follows the pointer
 * and the panel; what a sample is and how it is drawn is left to subclasses, which draw in px of the page.
 */
export abstract class MemoryStatistics<Sample extends Counter> extends View implements CounterOwner {
  /** In the order of time. */
  protected _counters: Sample[] = [];
  protected abstract readonly _counterUI: readonly CounterUIBase<Sample>[];

  private readonly _sidebarView = new SidebarView(SidebarView.SidebarPosition.Start);
  readonly sidebarElement = this._sidebarView.sidebarElement;
  protected readonly _currentValuesBar = createChild(
    this._sidebarView.mainElement,
    'div',
    'memory-counter-values',
  );
  private readonly _surface = createChild(this._sidebarView.mainElement, 'div', 'memory-graphs-surface');
  private readonly _graphLayer = createChild(this._surface, 'canvas', 'fill').getContext('2d')!;
  /** The marker moves without the graphs being touched. */
  private readonly _markerLayer = createChild(this._surface, 'canvas', 'fill').getContext('2d')!;
  private readonly _timelineGrid = new TimelineGrid();
  private _mainTimelineGrid: TimelineGrid | undefined;

  /** The width that this side column and the panel's have agreed on. What comes back with it is an echo. */
  private _sidebarWidth = defaultSidebarWidth;
  /** As drawn last; none when that found no samples. */
  private _plot: Plot<Sample> | undefined;
  private _markerXPosition: number | undefined;

  constructor(
    private readonly _panel: CountersPanel,
    model: TimelineModel,
  ) {
    super();
    this.element.classList.add('memory-graphs', 'fill');
    // The lines alone: the panel's ruler has the labels.
    this._surface.prepend(this._timelineGrid.dividersElement);
    this._surface.addEventListener('mouseover', event => this._onMouseMove(event));
    this._surface.addEventListener('mousemove', event => this._onMouseMove(event));
    this._surface.addEventListener('mouseout', () => this._onMouseOut());
    this._surface.addEventListener('click', event => this._onClick(event));
    this._sidebarView.addEventListener('Resized', this._sidebarResized, this);
    this._sidebarView.show(this.element);
    model.addEventListener('RecordAdded', this._onRecordAdded, this);
    model.addEventListener('RecordsCleared', this._onRecordsCleared, this);
  }

  /** The graphs are as wide as this grid, which may have a scroll bar beside it. */
  setMainTimelineGrid(timelineGrid: TimelineGrid): void {
    this._mainTimelineGrid = timelineGrid;
  }

  height(): number {
    return this._sidebarView.element.offsetHeight;
  }

  setSidebarWidth(width: number): void {
    this._sidebarWidth = width;
    this._sidebarView.setSidebarWidth(width);
  }

  override onResize(): void {
    // A width that was set while the graph had no extent has not been applied.
    this.setSidebarWidth(this._sidebarWidth);
    this.refresh();
  }

  /** A pointer that rests on the graph does not leave it then. */
  override willHide(): void {
    this._onMouseOut();
  }

  refresh(): void {
    if (this._mainTimelineGrid)
      this._surface.style.width = `${this._mainTimelineGrid.dividersElement.clientWidth + 1}px`;
    this._timelineGrid.updateDividers(this._panel.calculator);
    this.draw();
    this._refreshCurrentValues();
  }

  draw(): void {
    const { clientWidth, clientHeight } = this._surface;
    for (const layer of [this._graphLayer, this._markerLayer]) {
      fitCanvas(layer.canvas, this._surface);
      layer.scale(devicePixelRatio, devicePixelRatio);
    }
    this._plot = undefined;
    if (!this._counters.length) for (const counterUI of this._counterUI) counterUI.clear();
    if (!this._counters.length || !clientWidth) return;
    // The window ends short of both edges, as it does for the bars above.
    const [minTime, maxTime] = [0, clientWidth].map(x => this._panel.calculator.timeAt(x) * 1000);
    this._plot = new Plot(this._counters, minTime, maxTime, clientWidth, clientHeight);
    this._drawGraphs(this._graphLayer, this._plot);
  }

  /** Is given every record, each after its children. */
  protected abstract _addSample(record: TimelineEvent): void;

  protected abstract _drawGraphs(context: CanvasRenderingContext2D, plot: Plot<Sample>): void;

  /** For the sample of this index, with the pointer at `x`. */
  protected abstract _drawMarker(
    context: CanvasRenderingContext2D,
    plot: Plot<Sample>,
    index: number,
    x: number,
  ): void;

  private _onRecordAdded({ data: added }: VelsorEvent<TimelineEvent>): void {
    forAllRecords([added], undefined, record => this._addSample(record));
  }

  private _onRecordsCleared(): void {
    this._counters = [];
    this._plot = undefined;
  }

  private _sidebarResized({ data: width }: VelsorEvent<number>): void {
    if (width === this._sidebarWidth || !this.element.offsetWidth) return;
    this._sidebarWidth = width;
    this._panel.setSidebarWidth(width);
  }

  private _onClick(event: MouseEvent): void {
    const plot = this._plot;
    if (plot) this._panel.revealRecordAt(plot.samples[plot.indexAt(this._xOf(event))].time / 1000);
  }

  private _onMouseMove(event: MouseEvent): void {
    this._markerXPosition = this._xOf(event);
    this._refreshCurrentValues();
  }

  private _onMouseOut(): void {
    this._markerXPosition = undefined;
    for (const counterUI of this._counterUI) counterUI.clearCurrentValue();
    this._clearMarker();
  }

  private _xOf(event: MouseEvent): number {
    return event.clientX - totalOffsetLeft(this._surface);
  }

  private _refreshCurrentValues(): void {
    const plot = this._plot;
    const x = this._markerXPosition;
    if (!plot || x === undefined) return;
    const index = plot.indexAt(x);
    for (const counterUI of this._counterUI) counterUI.updateCurrentValue(plot.samples, index);
    this._clearMarker();
    this._drawMarker(this._markerLayer, plot, index, x);
  }

  private _clearMarker(): void {
    this._markerLayer.reset();
    this._markerLayer.scale(devicePixelRatio, devicePixelRatio);
  }
}
