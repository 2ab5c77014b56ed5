import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { secondsToString } from '../../foundation/text/numbers.ts';
import { placeBar } from '../list/record-rows.ts';
import type { TimelineCalculator } from '../list/timeline-calculator.ts';
import { RecordType } from '../model/timeline-event.ts';
import type { TimelineFrame } from '../model/timeline-frame.ts';
import { createEventDivider } from '../presentation/event-dividers.ts';

/** A narrower strip has no room for its duration. In px. */
const widthOfText = 60;

/** What stands in place of the ruler when the window holds few frames: a strip for each, and a line where it begins. */
export class FrameBars {
  private readonly _container = createElementWithClass('div', 'fill timeline-frame-container');
  private readonly _frames = new WeakMap<Element, TimelineFrame>();

  constructor(frameDoubleClicked: (frame: TimelineFrame) => void) {
    this._container.addEventListener('dblclick', event => {
      const frame = this.frameOf(event.target as Element);
      if (frame) frameDoubleClicked(frame);
    });
  }

  /** None for anything but a strip. */
  frameOf(strip: Element): TimelineFrame | undefined {
    return this._frames.get(strip);
  }

  /** Returns the elements for the caller to place. */
  draw(frames: readonly TimelineFrame[], calculator: TimelineCalculator): HTMLElement[] {
    this._container.replaceChildren();
    const elements: HTMLElement[] = [this._container];
    for (const frame of frames) {
      const left = Math.max(0, calculator.computePosition(frame.startTime));
      const width = calculator.computePosition(frame.endTime) - left;
      const strip = createChild(this._container, 'div', 'timeline-frame-strip');
      this._frames.set(strip, frame);
      placeBar(strip, left, width);
      if (width > widthOfText) strip.textContent = secondsToString(frame.duration, true);
      if (left === 0) continue;
      const divider = createEventDivider(RecordType.BeginFrame);
      divider.style.left = `${left}px`;
      elements.push(divider);
    }
    return elements;
  }
}
