import { createChild } from '../../foundation/page/elements.ts';
import { constrain } from '../../foundation/text/numbers.ts';
import { trimMiddle } from '../../foundation/text/text.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { wheelDeltas, wheelNotch } from '../../grids/time/overview-window.ts';
import { type Calculator, TimelineGrid } from '../../grids/time/timeline-grid.ts';
import { installDragHandle } from '../../ui/input/dragging.ts';
import { isSteady } from '../../ui/input/steady-clicks.ts';
import { fitCanvas } from '../../ui/view/fit-canvas.ts';
import { drawBars, drawLabels } from './bars.ts';
import { ChartPane } from './chart-pane.ts';
import { barHeight, ChartScale, paddingLeft } from './chart-scale.ts';
import { entryAt, type FlameChartDataProvider, type FlameChartTimelineData } from './flame-chart-data.ts';
import type { OverviewPaneInterface } from './overview-pane.ts';

export interface FlameChartEvents<Entry> {
  /** A bar was clicked. */
  EntrySelected: Entry;
}

/** In px; more than the characters of a ruler's label take on average, its gap to the line included. */
const labelCharacterWidth = 7;

/** In characters. A `data:` address, or a name made by a compiler, would cover the chart. */
const longestInfo = 100;

/** Where the pointer went down, and where the chart stood. */
interface Drag {
  press: PointerEvent;
  windowLeft: number;
  windowRight: number;
  hiddenHeight: number;
}

/** The bars inside the window, with a ruler behind them and a box about the one under the pointer. */
export class MainPane<Entry> extends ChartPane<Entry, FlameChartEvents<Entry>> {
  private readonly _timelineGrid = new TimelineGrid();
  private readonly _canvas = document.createElement('canvas');
  private readonly _entryInfo: HTMLElement;

  private _windowLeft = 0;
  private _windowRight = 1;
  /** How much of the chart lies below the canvas, in px: deep stacks are higher than it. */
  private _hiddenHeight = 0;
  /** Of what is on the canvas: the pointer points at that. */
  private _drawn: { data: FlameChartTimelineData; scale: ChartScale } | undefined;
  private _highlightedEntryIndex = -1;
  private _drag: Drag | undefined;
  /** The click that ends such a drag selects nothing. */
  private _wasDragged = false;

  constructor(
    dataProvider: FlameChartDataProvider<Entry>,
    private readonly _overviewPane: OverviewPaneInterface,
  ) {
    super(dataProvider);
    this.element.classList.add('chart-container');
    this._timelineGrid.element.classList.add('fill');
    this.element.append(this._timelineGrid.element, this._canvas);
    this._entryInfo = createChild(this.element, 'div', 'entry-info');

    this._canvas.addEventListener('mousemove', event => this._onMouseMove(event));
    this._canvas.addEventListener('click', () => this._onClick());
    this._canvas.addEventListener('wheel', event => this._onWheel(event), { passive: false });
    installDragHandle(
      this._canvas,
      event => this._startDrag(event),
      event => this._continueDrag(event),
      () => {
        this._drag = undefined;
      },
      'col-resize',
    );
  }

  /** In fractions of the total time. */
  changeWindow(windowLeft: number, windowRight: number): void {
    this._windowLeft = windowLeft;
    this._windowRight = windowRight;
    this._scheduleUpdate();
  }

  /** The point is relative to the canvas; -1 where there is no bar. */
  _coordinatesToEntryIndex(x: number, y: number): number {
    if (!this._drawn) return -1;
    const { data, scale } = this._drawn;
    return entryAt(data, scale.timeAt(x), scale.levelAt(y));
  }

  protected _draw(data: FlameChartTimelineData): void {
    const { clientWidth, clientHeight } = this.element;
    if (clientWidth <= paddingLeft) return;
    const { fontFamily } = getComputedStyle(this.element);
    this._hiddenHeight = Math.min(this._hiddenHeight, mostHidden(data, clientHeight));
    const scale = new ChartScale(
      data.totalTime,
      this._windowLeft,
      this._windowRight,
      clientWidth,
      clientHeight,
      clientHeight + this._hiddenHeight,
    );
    this._drawn = { data, scale };

    fitCanvas(this._canvas, this.element);
    const context = this._canvas.getContext('2d')!;
    context.scale(devicePixelRatio, devicePixelRatio);
    const labelled = drawBars(context, data, scale, this._highlightedEntryIndex);
    drawLabels(context, data, scale, labelled, fontFamily);
    this._timelineGrid.updateDividers(rulerCalculator(scale, this._timelineGrid));
    this._showEntryInfo();
  }

  private _showEntryInfo(): void {
    this._entryInfo.replaceChildren();
    const rows = !this._drag && this._dataProvider.prepareHighlightedEntryInfo(this._highlightedEntryIndex);
    if (!rows) return;
    const table = createChild(this._entryInfo, 'table', 'info-table');
    for (const { title, text } of rows) {
      const row = table.insertRow();
      createChild(row, 'td', 'title').textContent = title;
      createChild(row, 'td').textContent = trimMiddle(text, longestInfo);
    }
  }

  private _onMouseMove({ offsetX, offsetY }: MouseEvent): void {
    if (this._drag) return;
    const entry = this._coordinatesToEntryIndex(offsetX, offsetY);
    if (entry === this._highlightedEntryIndex) return;
    this._canvas.style.cursor =
      entry >= 0 && this._dataProvider.canJumpToEntry(entry) ? 'pointer' : 'default';
    this._highlightedEntryIndex = entry;
    this._scheduleUpdate();
  }

  private _onClick(): void {
    if (this._wasDragged || this._highlightedEntryIndex < 0) return;
    this.dispatchEventToListeners('EntrySelected', this._dataProvider.entryData(this._highlightedEntryIndex));
  }

  private _startDrag(press: PointerEvent): boolean {
    if (!this._drawn) return false;
    const { _windowLeft: windowLeft, _windowRight: windowRight, _hiddenHeight: hiddenHeight } = this;
    this._drag = { press, windowLeft, windowRight, hiddenHeight };
    this._wasDragged = false;
    return true;
  }

  private _continueDrag(event: PointerEvent): void {
    const { press, windowLeft, windowRight, ...start } = this._drag!;
    if (!this._wasDragged && isSteady(press, event)) return;
    const { data, scale } = this._drawn!;
    const hiddenHeight = constrain(
      start.hiddenHeight + Math.round(event.pageY - press.pageY),
      0,
      mostHidden(data, scale.height),
    );
    if (hiddenHeight !== this._hiddenHeight) {
      this._wasDragged = true;
      this._hiddenHeight = hiddenHeight;
      this._scheduleUpdate();
    }
    const shift = constrain((press.pageX - event.pageX) / scale.totalPixels, -windowLeft, 1 - windowRight);
    if (windowLeft + shift === this._windowLeft) return;
    this._wasDragged = true;
    this._overviewPane.setWindow(windowLeft + shift, windowRight + shift);
  }

  private _onWheel(event: WheelEvent): void {
    if (!this._drawn) return;
    // Else a pinch would zoom the page, and a sideways swipe leave it.
    event.preventDefault();
    const [x, y] = wheelDeltas(event);
    if (Math.abs(y) > Math.abs(x)) {
      const { origin, totalPixels } = this._drawn.scale;
      this._overviewPane.zoom(1.1 ** (-y / wheelNotch), (event.offsetX - origin) / totalPixels);
      return;
    }
    const { _windowLeft: left, _windowRight: right } = this;
    const shift = constrain((-(right - left) / 4) * (x / wheelNotch), -left, 1 - right);
    this._overviewPane.setWindow(left + shift, right + shift);
  }
}

function mostHidden({ maxStackDepth }: FlameChartTimelineData, height: number): number {
  return Math.max(maxStackDepth * barHeight - height, 0);
}

function rulerCalculator({ timeLeft, timeRight, width }: ChartScale, grid: TimelineGrid): Calculator {
  const span = timeRight - timeLeft;
  const computePosition = (time: number) => ((time - timeLeft) * (width - paddingLeft)) / span + paddingLeft;
  return {
    paddingLeft,
    computePosition,
    // The grid has chosen its step by the time that it asks for labels.
    formatTime: time => {
      const decimals = Math.max(0, -Math.floor(Math.log10(grid.gridSliceTime! * 1.01)));
      const label = UIString(`%.${decimals}f\u2009ms`, time + timeLeft);
      // It ends at its line. One that an edge of the pane would cut reads as another time.
      const end = computePosition(time + timeLeft);
      return end < label.length * labelCharacterWidth || Math.round(end) > width ? '' : label;
    },
    minimumBoundary: () => timeLeft,
    zeroTime: () => 0,
    maximumBoundary: () => timeRight,
    boundarySpan: () => span,
  };
}
