import { bisect } from '../../foundation/lists.ts';
import {
  createChild,
  createElementWithClass,
  removeSubsequentNodes,
} from '../../foundation/page/elements.ts';
import { placeBar } from '../list/record-rows.ts';
import type { TimelineCalculator } from '../list/timeline-calculator.ts';
import { dataOf, endTimeInSeconds, startTimeInSeconds, type TimelineEvent } from '../model/timeline-event.ts';
import type { UtilizationBarInfo } from '../presentation/summaries.ts';

/** Tasks that follow each other too closely to be told apart. Edges are px. */
interface Run {
  left: number;
  right: number;
  firstTaskIndex: number;
  lastTaskIndex: number;
  /** All of them ran for another page. */
  isForeign: boolean;
}

/** A task stands this far to the right of its time, as the least bar of a record seems to. In px. */
const barOffset = 3;
/** Added at both ends, so that the shortest task shows. In px. */
const barMargin = 2.5;
/** Bars that would lie closer are one. In px. */
const leastGap = 3;

/** A thin line of bars that tells when a processor was busy. */
export class UtilizationStrip {
  readonly element = createElementWithClass('div', 'timeline-utilization-strip');
  /** In the order of their arrival, which is that of time. */
  tasks: TimelineEvent[] = [];
  private _runs = new Map<Element, Run>();

  /** The name is shown to the user. */
  constructor(private readonly _name: string) {}

  reset(): void {
    this.tasks = [];
    this._drawRuns([]);
  }

  /** `width` is that of the strip, in px. */
  draw(calculator: TimelineCalculator, width: number): void {
    this._drawRuns(calculator.hasScale() ? this._findRuns(calculator, width) : []);
  }

  /** None for anything but a bar of this strip. */
  tasksOf(bar: Element): UtilizationBarInfo | undefined {
    const run = this._runs.get(bar);
    if (!run) return undefined;
    const { firstTaskIndex, lastTaskIndex } = run;
    return { name: this._name, tasks: this.tasks, firstTaskIndex, lastTaskIndex };
  }

  private _findRuns(calculator: TimelineCalculator, width: number): Run[] {
    const { tasks } = this;
    const [start, end] = [calculator.timeAt(0), calculator.timeAt(width)];
    const runs: Run[] = [];
    for (let index = bisect(tasks, task => endTimeInSeconds(task) <= start); index < tasks.length; ++index) {
      const task = tasks[index];
      if (startTimeInSeconds(task) > end) break;
      const left = Math.max(0, calculator.computePosition(startTimeInSeconds(task)) + barOffset - barMargin);
      const right = Math.min(
        width,
        calculator.computePosition(endTimeInSeconds(task)) + barOffset + barMargin,
      );
      const isForeign = Boolean(dataOf(task).foreign);
      const run = runs.at(-1);
      if (run && Math.floor(left) - Math.ceil(run.right) < leastGap) {
        run.right = right;
        run.lastTaskIndex = index;
        run.isForeign &&= isForeign;
      } else {
        runs.push({ left, right, firstTaskIndex: index, lastTaskIndex: index, isForeign });
      }
    }
    return runs;
  }

  private _drawRuns(runs: Run[]): void {
    this._runs = new Map();
    let bar = this.element.firstElementChild as HTMLElement | null;
    for (const run of runs) {
      bar ??= createChild(this.element, 'div', 'timeline-graph-bar');
      bar.classList.toggle('gpu-task-foreign', run.isForeign);
      placeBar(bar, run.left, run.right - run.left);
      this._runs.set(bar, run);
      bar = bar.nextElementSibling as HTMLElement | null;
    }
    removeSubsequentNodes(bar);
  }
}
