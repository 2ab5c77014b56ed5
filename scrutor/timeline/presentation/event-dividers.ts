import './event-dividers.css';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { RecordType } from '../model/timeline-event.ts';

const classesByType = new Map<string, string>([
  [RecordType.MarkDOMContent, 'resources-blue-divider'],
  [RecordType.MarkLoad, 'resources-red-divider'],
  [RecordType.MarkFirstPaint, 'resources-green-divider'],
  [RecordType.TimeStamp, 'resources-orange-divider'],
  [RecordType.BeginFrame, 'timeline-frame-divider'],
]);

/** A vertical mark as high as its container. The caller sets its `left`. */
export function createEventDivider(recordType: string, title?: string): HTMLElement {
  const divider = createElementWithClass('div', 'resources-event-divider');
  const className = classesByType.get(recordType);
  if (className) divider.classList.add(className);
  if (title) divider.title = title;
  return divider;
}
