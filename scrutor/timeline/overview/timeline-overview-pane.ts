/*
 * Draws the strip that stands for a whole recording and tells of the window chosen on it. Marks
 * are gathered from the model's records as they arrive, while the redraws they ask for are put off
 * and shared. `_update` sets the calculator before it draws the control, the ruler and the marks,
 * since ruler and marks take their places from it. Window changes come from the grid and are
 * passed on unless `setWindow` caused them.
 */
import './timeline-overview.css';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import { OverviewGrid } from '../../grids/time/overview-grid.ts';
import { View } from '../../ui/view/view.ts';
import { isEventDivider } from '../model/record-styles.ts';
import { forAllRecords, type TimelineEvent } from '../model/timeline-event.ts';
import type { TimelineModel } from '../model/timeline-model.ts';
import { createEventDividers } from '../presentation/event-dividers.ts';
import type { TimelineOverviewBase } from './timeline-overview-base.ts';
import { TimelineOverviewCalculator } from './timeline-overview-calculator.ts';

export interface TimelineOverviewPaneEvents {
  /** By the user's hand, never by `setWindow`. */
  WindowChanged: undefined;
  /** Drawn anew: the times of the window may lie elsewhere now. */
  Updated: undefined;
}

/** Records that arrive within this many ms share one redraw. */
const refreshDelay = 300;

/** The strip across the top of the panel: a ruler, the drawing of one control, and the window over both. */
export class TimelineOverviewPane extends View<TimelineOverviewPaneEvents> {
  static readonly Events = { WindowChanged: 'WindowChanged', Updated: 'Updated' } as const;

  private readonly _overviewGrid = new OverviewGrid('timeline');
  private readonly _overviewCalculator = new TimelineOverviewCalculator();
  private _overviewControl: TimelineOverviewBase | undefined;
  /**
   * In order of arrival, gathered even while the pane is hidden, and emptied by `_reset`.
   */
  private _eventDividers: TimelineEvent[] = [];
  /**
   * Set only while a redraw is due; `_scheduleRefresh` starts none as long as it holds a value.
   */
  private _refreshTimeout: number | undefined;
  /**
   * True only while `setWindow` runs, to mute what the grid dispatches during that call.
   */
  private _ignoreWindowChangedEvent = false;

  constructor(private readonly _model: TimelineModel) {
    super();
    this.element.classList.add('timeline-overview-pane');
    this.element.append(this._overviewGrid.element);
    _model.addEventListener('RecordAdded', this._onRecordAdded, this);
    _model.addEventListener('RecordsCleared', this._reset, this);
    this._overviewGrid.addEventListener('WindowChanged', this._onWindowChanged, this);
  }

  setOverviewControl(overviewControl: TimelineOverviewBase): void {
    if (this._overviewControl === overviewControl) return;
    // The old control leaves the grid before the new one enters, so the strip holds one drawing at
    // a time.
    this._overviewControl?.detach();
    this._overviewControl = overviewControl;
    overviewControl.show(this._overviewGrid.element);
    this._update();
  }

  windowLeft(): number {
    return this._overviewGrid.windowLeft;
  }

  windowRight(): number {
    return this._overviewGrid.windowRight;
  }

  /** Also unlocks the window after a reset, once there are records. */
  setWindow(left: number, right: number): void {
    this._ignoreWindowChangedEvent = true;
    this._overviewGrid.setWindow(left, right);
    this._overviewGrid.setResizeEnabled(this._model.records.length > 0);
    this._ignoreWindowChangedEvent = false;
  }

  /** Follows every showing, too. */
  override onResize(): void {
    this._update();
  }

  private _update(): void {
    // A resize or a new control may come here ahead of the timeout, and this redraw then takes its
    // place. Without the clearing of the field, no later record could schedule another.
    clearTimeout(this._refreshTimeout);
    this._refreshTimeout = undefined;
    // A control without a time axis gets boundaries that are NaN, and so neither ruler nor marks.
    if (this._overviewControl?.hasTimeAxis)
      this._overviewCalculator.setWindow(this._model.minimumRecordTime(), this._model.maximumRecordTime());
    else this._overviewCalculator.reset();
    this._overviewCalculator.setDisplayWindow(0, this._overviewGrid.clientWidth);
    this._overviewControl?.update();
    this._overviewGrid.updateDividers(this._overviewCalculator);
    this._updateEventDividers();
    this.dispatchEventToListeners('Updated');
  }

  /** At most one for each thousandth of the width. */
  private _updateEventDividers(): void {
    const startOf = (record: TimelineEvent) =>
      this._overviewCalculator.computeBarGraphPercentages(record).start;
    // A percentage times ten is the thousandth: a mark at 25% falls into 250. There are 1001
    // places because both 0 and 1000, the very end of the recording, count.
    const dividers = createEventDividers(
      this._eventDividers,
      1001,
      record => startOf(record) * 10,
      ({ style }, record) => {
        style.left = `${startOf(record)}%`;
      },
    );
    this._overviewGrid.removeEventDividers();
    this._overviewGrid.addEventDividers(dividers);
  }

  private _onRecordAdded({ data: added }: VelsorEvent<TimelineEvent>): void {
    // A record may arrive with children, and marks among them count too.
    forAllRecords([added], record => {
      if (isEventDivider(record)) this._eventDividers.push(record);
    });
    this._scheduleRefresh();
  }

  private _scheduleRefresh(): void {
    // Later records do not push the timeout back, so a steady stream is still redrawn about every
    // 300 ms. A hidden pane needs none, as `onResize` redraws at the next showing.
    if (this.isShowing()) this._refreshTimeout ??= window.setTimeout(() => this._update(), refreshDelay);
  }

  private _reset(): void {
    this._overviewCalculator.reset();
    this._overviewGrid.reset();
    // Stays so until `setWindow` is called with records in the model.
    this._overviewGrid.setResizeEnabled(false);
    this._eventDividers = [];
    this._overviewControl?.reset();
    // Redraws at once, which also cancels a redraw still due for the old records.
    this._update();
  }

  private _onWindowChanged(): void {
    if (!this._ignoreWindowChangedEvent) this.dispatchEventToListeners('WindowChanged');
  }
}
