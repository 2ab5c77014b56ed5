/*
 * Builds the page elements that sum up timeline data: a pie chart with its legend, and the popup
 * contents for a frame, for frame statistics and for a utilization bar. Times come in as seconds
 * and pass through a few small formatters at the end, which add an offset or a frame rate where
 * one is wanted. Each call makes new elements and keeps no state between calls.
 */
import './summaries.css';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { secondsToString, secondsToStringByStep } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { PieChart } from '../../ui/widgets/pie-chart.ts';
import { type CategoryName, categories, type TimeByCategory } from '../model/categories.ts';
import {
  durationInSeconds,
  endTimeInSeconds,
  startTimeInSeconds,
  type TimelineEvent,
} from '../model/timeline-event.ts';
import type { FrameStatistics, TimelineFrame } from '../model/timeline-frame.ts';
import { TimelineDetailsContentHelper, TimelinePopupContentHelper } from './details/content-helpers.ts';

/** A bar of the CPU or GPU strip: the tasks from its first to its last one. */
export interface UtilizationBarInfo {
  name: string;
  tasks: readonly TimelineEvent[];
  /**
   * Both indices are inclusive, so 3 and 5 cover three tasks.
   */
  firstTaskIndex: number;
  lastTaskIndex: number;
}

export interface PieChartBlock {
  /** Holds the other two. */
  element: HTMLElement;
  pieChart: PieChart;
  /** The legend. */
  footerElement: HTMLElement;
}

/** Of the categories that have any time, in their order; `firstCategoryName` leads, whatever its time. */
export function generatePieChart(
  times: Readonly<TimeByCategory>,
  firstCategoryName?: CategoryName,
): PieChartBlock {
  // Drops categories whose time is zero or missing, and the leading one too, so that it is not
  // listed twice.
  const others = Object.values(categories()).filter(({ name }) => times[name] && name !== firstCategoryName);
  const shown = firstCategoryName ? [categories()[firstCategoryName], ...others] : others;
  // The sum covers just the categories shown. It is needed before the chart is made, because the
  // chart takes its total on construction: times of 0.2 and 0.3 give 0.5.
  const total = shown.reduce((sum, { name }) => sum + (times[name] ?? 0), 0);

  const element = createElementWithClass('div', 'timeline-aggregated-info');
  const pieChart = new PieChart(total);
  element.append(pieChart.element);
  const footerElement = createChild(element, 'div', 'timeline-aggregated-info-legend');
  for (const { name, title, fillColorStop0 } of shown) {
    const time = times[name] ?? 0;
    // A leading category without time gets a legend row but no slice, and a total of zero leaves
    // the chart without slices.
    if (time && total) pieChart.addSlice(time, fillColorStop0);
    footerElement.append(createLegendRow(name, UIString('%s %s', preciseTime(time), title)));
  }
  return { element, pieChart, footerElement };
}

export function createLegendRow(categoryName: string, text: string): HTMLElement {
  const row = document.createElement('div');
  // The text is appended as a string and becomes a text node, so markup in it would show
  // literally.
  row.append(createSwatch(categoryName), text);
  return row;
}

export function generatePopupContentForFrame(frame: TimelineFrame): HTMLElement {
  const duration = frame.endTime - frame.startTime;
  const content = new TimelinePopupContentHelper(UIString('Frame'));
  content.appendTextRow(UIString('Duration'), durationAt(duration, frame.startTimeOffset));
  // Rounded down: a frame of 0.017 seconds gives 58. An empty duration shows a dash, as the
  // division would yield infinity.
  content.appendTextRow(UIString('FPS'), duration ? Math.floor(1 / duration) : '-');
  content.appendTextRow(UIString('CPU time'), preciseTime(frame.cpuTime));
  content.appendTextRow(UIString('Thread'), frame.isBackground ? UIString('background') : UIString('main'));
  content.appendElementRow(UIString('Aggregated Time'), generateAggregatedInfo(frame.timeByCategory));
  return content.contentTable;
}

export function generatePopupContentForFrameStatistics(statistics: FrameStatistics): HTMLElement {
  const content = new TimelineDetailsContentHelper(false);
  // The shortest time carries the highest rate, since each rate is worked out from the time in its
  // own row.
  content.appendTextRow(UIString('Minimum Time'), timeWithRate(statistics.minDuration));
  content.appendTextRow(UIString('Average Time'), timeWithRate(statistics.average));
  content.appendTextRow(UIString('Maximum Time'), timeWithRate(statistics.maxDuration));
  content.appendTextRow(UIString('Standard Deviation'), preciseTime(statistics.stddev));
  return content.element;
}

/** `zeroTime` is the start of the recording, in seconds. */
export function generatePopupContentForBar(info: UtilizationBarInfo, zeroTime: number): HTMLElement {
  // The end of slice is exclusive, hence the added one. At least one task must remain, because the
  // first and last are read without a check.
  const tasks = info.tasks.slice(info.firstTaskIndex, info.lastTaskIndex + 1);
  const startTime = startTimeInSeconds(tasks[0]);
  // Runs from the start of the first task to the end of the last, gaps included, while the CPU
  // time below adds up the tasks alone. Tasks at 1.0 to 1.2 and 1.5 to 1.6 give a duration of 0.6
  // but a CPU time of 0.3.
  const duration = endTimeInSeconds(tasks[tasks.length - 1]) - startTime;
  const cpuTime = tasks.reduce((sum, task) => sum + durationInSeconds(task), 0);
  const content = new TimelinePopupContentHelper(info.name);
  content.appendTextRow(UIString('Duration'), durationAt(duration, startTime - zeroTime));
  content.appendTextRow(UIString('CPU time'), preciseTime(cpuTime));
  content.appendTextRow(UIString('Message Count'), tasks.length);
  return content.contentTable;
}

/** On one line, in the order of the table's entries. */
function generateAggregatedInfo(times: Readonly<TimeByCategory>): HTMLElement {
  const element = createElementWithClass('span', 'timeline-aggregated-info');
  // Unlike the pie chart, this shows entries with zero time as well.
  for (const [name, time] of Object.entries(times)) element.append(createSwatch(name), preciseTime(time));
  return element;
}

function createSwatch(categoryName: string): HTMLElement {
  // The span has no text; the category name goes into its class, so it must match a class in the
  // stylesheet to be coloured.
  return createElementWithClass('span', `timeline-aggregated-category timeline-${categoryName}`);
}

function preciseTime(seconds: number): string {
  return secondsToString(seconds, true);
}

/** The offset tells what follows from what went before, to the millisecond. */
function durationAt(duration: number, offset: number): string {
  // The duration serves as the step for the offset, but never below a millisecond: 0.05 is passed
  // as it is, 0.0002 becomes 0.001.
  const start = secondsToStringByStep(offset, Math.max(duration, 0.001), true);
  return UIString('%s (at %s)', preciseTime(duration), start);
}

function timeWithRate(seconds: number): string {
  // A time of zero is shown without a rate, which would be infinite; 0.02 seconds gives 50 FPS.
  return seconds ? UIString('%s (%.0f FPS)', preciseTime(seconds), 1 / seconds) : preciseTime(seconds);
}
