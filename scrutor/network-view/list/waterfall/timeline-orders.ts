/*
 * Offers the waterfall's sort orders in a select element built from one fixed table. Options are
 * created in table order, and the chosen entry is found again by position, so both sequences must
 * stay aligned. An entry pairs a comparator with the kind of bars that suits it.
 */
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import { by, byArrival, byDuration, byLatency, type RequestComparator } from '../sorting.ts';

/** An order that the waterfall's header offers. */
export interface TimelineOrder {
  /**
   * Not unique: two orders share `startTime`, so an id cannot tell which was chosen.
   */
  id: string;
  title: string;
  comparator: RequestComparator;
  /** Whether the bars then show only how long requests took, side by side. */
  showsDurations?: boolean;
}

/** What is still to come comes after all that has happened. */
const orYetToCome = (time: number, { finished }: NetworkRequest) =>
  time === -1 && !finished ? Number.POSITIVE_INFINITY : time;

/**
 * An unfinished request without a response sorts by Infinity under Response Time; a finished one
 * keeps its -1.
 */
const timelineOrders: readonly TimelineOrder[] = [
  { id: 'startTime', title: UIString('Timeline'), comparator: byArrival },
  { id: 'startTime', title: UIString('Start Time'), comparator: by(request => request.startTime) },
  {
    id: 'responseTime',
    title: UIString('Response Time'),
    comparator: by(request => orYetToCome(request.responseReceivedTime, request)),
  },
  {
    id: 'endTime',
    title: UIString('End Time'),
    comparator: by(request => orYetToCome(request.endTime, request)),
  },
  {
    id: 'duration',
    title: UIString('Duration'),
    comparator: byDuration(true),
    showsDurations: true,
  },
  {
    id: 'latency',
    title: UIString('Latency'),
    comparator: byLatency(true),
    showsDurations: true,
  },
];

export function createTimelineSelector(onChange: () => void): HTMLSelectElement {
  const selector = createElementWithClass('select', 'network-timeline-selector');
  for (const { id, title } of timelineOrders) {
    const option = createChild(selector, 'option');
    option.value = id;
    option.textContent = title;
  }
  // Keeps clicks on the selector from also triggering click listeners on the elements around it.
  selector.addEventListener('click', event => event.stopPropagation());
  selector.addEventListener('change', onChange);
  return selector;
}

/**
 * With `selectedIndex` 1 this gives Start Time, though its option's value equals Timeline's. With
 * nothing selected the index is -1 and the result undefined.
 */
export function chosenTimelineOrder({ selectedIndex }: HTMLSelectElement): TimelineOrder {
  return timelineOrders[selectedIndex];
}
