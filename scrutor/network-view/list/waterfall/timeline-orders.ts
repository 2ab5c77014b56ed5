import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { by, byArrival, type RequestComparator } from '../sorting.ts';

/** An order that the waterfall's header offers. */
export interface TimelineOrder {
  id: string;
  title: string;
  comparator: RequestComparator;
  /** Whether the bars then show only how long requests took, side by side. */
  showsDurations?: boolean;
}

const timelineOrders: readonly TimelineOrder[] = [
  { id: 'startTime', title: UIString('Timeline'), comparator: byArrival },
  { id: 'startTime', title: UIString('Start Time'), comparator: by(request => request.startTime) },
  {
    id: 'responseTime',
    title: UIString('Response Time'),
    comparator: by(request => request.responseReceivedTime),
  },
  { id: 'endTime', title: UIString('End Time'), comparator: by(request => request.endTime) },
  {
    id: 'duration',
    title: UIString('Duration'),
    comparator: by(request => request.duration, true),
    showsDurations: true,
  },
  {
    id: 'latency',
    title: UIString('Latency'),
    comparator: by(request => request.latency, true),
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
  selector.addEventListener('click', event => event.stopPropagation());
  selector.addEventListener('change', onChange);
  return selector;
}

export function chosenTimelineOrder({ selectedIndex }: HTMLSelectElement): TimelineOrder {
  return timelineOrders[selectedIndex];
}
