import type { EventTable } from '../../foundation/velsor-object.ts';
import { View } from '../../ui/view/view.ts';
import { colorGenerator } from './color-generator.ts';
import type { FlameChartDataProvider, FlameChartTimelineData } from './flame-chart-data.ts';

/** Requests for a redraw that come within this time, in ms, share one. */
const updateDelay = 10;

/** What the two panes of a chart share: where the bars come from, and when they are drawn. */
export abstract class ChartPane<Entry = unknown, Events extends EventTable = object> extends View<Events> {
  private _updateTimer: number | undefined;

  constructor(protected readonly _dataProvider: FlameChartDataProvider<Entry>) {
    super();
  }

  override onResize(): void {
    this._scheduleUpdate();
  }

  /** A pane that is hidden has no size; it draws when it is shown. */
  update(): void {
    clearTimeout(this._updateTimer);
    this._updateTimer = undefined;
    const data = this._timelineData();
    if (data && this.isShowing()) this._draw(data);
  }

  protected _scheduleUpdate(): void {
    this._updateTimer ??= window.setTimeout(() => this.update(), updateDelay);
  }

  protected _timelineData(): FlameChartTimelineData | null {
    return this._dataProvider.timelineData(colorGenerator);
  }

  protected abstract _draw(data: FlameChartTimelineData): void;
}
