import { bisect } from '../../foundation/lists.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { TimelineCalculator } from '../list/timeline-calculator.ts';
import { addTime, type TimeByCategory } from '../model/categories.ts';
import { categoryForRecord } from '../model/record-styles.ts';
import { endTimeInSeconds, startTimeInSeconds, type TimelineEvent } from '../model/timeline-event.ts';
import type { FrameStatistics } from '../model/timeline-frame.ts';
import { generatePieChart, generatePopupContentForFrameStatistics } from '../presentation/summaries.ts';

/** What the main thread did in the calculator's window, and how long the frames in it took, if they are known. */
export function windowSummary(
  calculator: TimelineCalculator,
  mainThreadTasks: readonly TimelineEvent[],
  frames: FrameStatistics | undefined,
): { title: string; content: Node } {
  const content = new DocumentFragment();
  const times = timeByCategory(mainThreadTasks, calculator.minimumBoundary(), calculator.maximumBoundary());
  content.append(generatePieChart(times).element);
  if (!frames) {
    const ends = [calculator.minimumBoundary(), calculator.maximumBoundary()].map(time =>
      calculator.formatOffset(time - calculator.zeroTime()),
    );
    return { title: UIString('%s – %s', ...ends), content };
  }
  content.append(generatePopupContentForFrameStatistics(frames));
  const ends = [frames.startOffset, frames.endOffset].map(offset => calculator.formatOffset(offset));
  return { title: UIString('%s – %s (%d frames)', ...ends, frames.frameCount), content };
}

/** Every second between start and end counts once: for the innermost record that ran in it, else as idle. */
export function timeByCategory(tasks: readonly TimelineEvent[], start: number, end: number): TimeByCategory {
  const times: TimeByCategory = {};
  let busy = 0;
  const first = bisect(tasks, task => endTimeInSeconds(task) <= start);
  for (let index = first; index < tasks.length && startTimeInSeconds(tasks[index]) <= end; ++index)
    busy += add(tasks[index]);
  times.idle = Math.max(0, end - start - busy);
  return times;

  /** Returns the record's time within the window. */
  function add(record: TimelineEvent): number {
    const duration = Math.min(end, endTimeInSeconds(record)) - Math.max(start, startTimeInSeconds(record));
    if (duration <= 0) return 0;
    let own = duration;
    for (const child of record.children ?? []) own -= add(child);
    addTime(times, categoryForRecord(record).name, own);
    return duration;
  }
}
