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

/** Time stamps that lie closer crowd an axis, in its slots. */
const crowdedDistance = 16;

/**
 * Makes the marks of an axis that has room for one in each slot. Of several in one slot the first is shown; where
 * time stamps crowd, one of them stands faint for those that follow too closely. `place` sets the mark's `left`.
 */
export function createEventDividers<Marked extends { type: string }>(
  records: Iterable<Marked>,
  slotCount: number,
  slotOf: (record: Marked) => number,
  place: (divider: HTMLElement, record: Marked, slot: number) => void,
): HTMLElement[] {
  const bySlot: Marked[] = [];
  for (const record of records) {
    const slot = Math.round(slotOf(record));
    // Without a scale it is not a number.
    if (slot >= 0 && slot < slotCount) bySlot[slot] ??= record;
  }
  const dividers: HTMLElement[] = [];
  let stamp: { slot: number; divider: HTMLElement } | undefined;
  bySlot.forEach((record, slot) => {
    const isStamp = record.type === RecordType.TimeStamp;
    if (isStamp && stamp && slot - stamp.slot < crowdedDistance) {
      stamp.divider.classList.add('crowded');
      return;
    }
    const divider = createEventDivider(record.type);
    place(divider, record, slot);
    dividers.push(divider);
    if (isStamp) stamp = { slot, divider };
  });
  return dividers;
}

/** A vertical mark as high as its container. The caller sets its `left`. */
export function createEventDivider(recordType: string): HTMLElement {
  const divider = createElementWithClass('div', 'resources-event-divider');
  const className = classesByType.get(recordType);
  if (className) divider.classList.add(className);
  return divider;
}
