import './time-axis.css';
import { createChild } from '../../foundation/page/elements.ts';
import { experimentsSettings } from '../../foundation/settings/experiments.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { TimelineGrid } from '../../grids/time/timeline-grid.ts';
import { Popover } from '../../ui/dialogs/popover.ts';
import { PopoverHelper } from '../../ui/dialogs/popover-helper.ts';
import type { TimelineCalculator } from '../list/timeline-calculator.ts';
import type { TimelineFrame } from '../model/timeline-frame.ts';
import { createEventDividers } from '../presentation/event-dividers.ts';
import type { TimelinePresentationModel } from '../presentation/presentation-model.ts';
import { generatePopupContentForFrame, type UtilizationBarInfo } from '../presentation/summaries.ts';
import { FrameBars } from './frame-bars.ts';
import { UtilizationStrip } from './utilization-strip.ts';

/** From this many frames on, strips for them would say less than the ruler does. */
const tooManyFrames = 30;

/**
 * What lies over the bars and does not scroll with them: the ruler or the frames, the lines of events, and the
 * strips of the processors, with the popovers that explain them.
 */
export class TimeAxis {
  /** For the caller to lay over the column of bars. */
  readonly element: HTMLElement;
  readonly cpuStrip = new UtilizationStrip(UIString('CPU'));
  readonly gpuStrip = experimentsSettings.gpuTimeline.isEnabled()
    ? new UtilizationStrip(UIString('GPU'))
    : undefined;
  private readonly _frameBars: FrameBars;
  private readonly _popoverHelper: PopoverHelper<HTMLElement>;

  constructor(
    panelElement: HTMLElement,
    private readonly _grid: TimelineGrid,
    private readonly _presentationModel: TimelinePresentationModel,
    private readonly _calculator: TimelineCalculator,
    frameDoubleClicked: (frame: TimelineFrame) => void,
  ) {
    this.element = _grid.gridHeaderElement;
    this.element.classList.add('timeline-axis');
    const strips = createChild(this.element, 'div', 'timeline-utilization-strips vbox');
    strips.append(this.cpuStrip.element);
    if (this.gpuStrip) {
      this.gpuStrip.element.classList.add('gpu');
      strips.append(this.gpuStrip.element);
    }
    this._frameBars = new FrameBars(frameDoubleClicked);
    this._popoverHelper = new PopoverHelper(
      panelElement,
      element => this._getPopoverAnchor(element),
      (anchor, popover) => this._showPopover(anchor, popover),
    );
    panelElement.addEventListener('mousemove', event => this._updateCurtains(event.target as HTMLElement));
    panelElement.addEventListener('mouseleave', () => _grid.hideCurtains());
  }

  /** `width` is that of the column, in px; `frames` are those in the window, where they are known. */
  draw(width: number, frames: readonly TimelineFrame[]): void {
    const [grid, calculator] = [this._grid, this._calculator];
    const hasScale = calculator.hasScale();
    const showsFrames = hasScale && frames.length > 0 && frames.length < tooManyFrames;
    if (hasScale && !showsFrames) grid.updateDividers(calculator);
    else grid.removeDividers();

    this.element.style.width = `${width}px`;
    grid.removeEventDividers();
    if (hasScale) grid.addEventDividers(this._createEventDividers(width));
    if (showsFrames) grid.addEventDividers(this._frameBars.draw(frames, calculator));
    this.cpuStrip.draw(calculator, width);
    this.gpuStrip?.draw(calculator, width);
  }

  reset(): void {
    this.hidePopover();
    this.cpuStrip.reset();
    this.gpuStrip?.reset();
  }

  endHover(): void {
    this.hidePopover();
    this._grid.hideCurtains();
  }

  hidePopover(): void {
    this._popoverHelper.hidePopover();
  }

  /** At most one for a column of pixels. */
  private _createEventDividers(width: number): HTMLElement[] {
    return createEventDividers(
      this._presentationModel.eventDividerRecords(),
      width,
      record => this._calculator.computePosition(record.startTime),
      (divider, record, x) => {
        divider.title = record.title;
        divider.style.left = `${x}px`;
      },
    );
  }

  private _tasksOf(bar: Element): UtilizationBarInfo | undefined {
    return this.cpuStrip.tasksOf(bar) ?? this.gpuStrip?.tasksOf(bar);
  }

  /** Shades all but the time of the processor's bar under the pointer. */
  private _updateCurtains(target: HTMLElement): void {
    if (this._tasksOf(target)) this._grid.showCurtains(Math.max(0, target.offsetLeft), target.offsetWidth);
    else this._grid.hideCurtains();
  }

  private _getPopoverAnchor(element: Element): HTMLElement | undefined {
    return this._tasksOf(element) || this._frameBars.frameOf(element) ? (element as HTMLElement) : undefined;
  }

  private _showPopover(anchor: HTMLElement, popover: Popover): void {
    const frame = this._frameBars.frameOf(anchor);
    if (frame) popover.show(generatePopupContentForFrame(frame), anchor);
    const tasks = this._tasksOf(anchor);
    if (!tasks) return;
    const content = this._presentationModel.generateMainThreadBarPopupContent(tasks);
    popover.show(content, anchor, undefined, undefined, Popover.Orientation.Bottom);
  }
}
