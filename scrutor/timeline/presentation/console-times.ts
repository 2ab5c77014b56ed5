import { optionalTextOf } from '../../protocol/foreign.ts';
import { dataOf, RecordType, type TimelineEvent } from '../model/timeline-event.ts';

/**
 * Makes one record of each "Time" and its "TimeEnd" among these siblings, with what lies between them as its
 * children. An end closes the times that began after its own, and one without a beginning closes all: those stay
 * plain records. Neither the list nor a record is changed.
 */
export function foldSyncTimeRecords(records: readonly TimelineEvent[]): readonly TimelineEvent[] {
  if (!records.some(record => record.type === RecordType.Time)) return records;
  const folded: TimelineEvent[] = [];
  const openIndexes: number[] = [];
  for (const record of records) {
    if (record.type === RecordType.Time) openIndexes.push(folded.length);
    let index: number | undefined;
    if (record.type === RecordType.TimeEnd) {
      do index = openIndexes.pop();
      while (index !== undefined && messageOf(folded[index]) !== messageOf(record));
    }
    if (index === undefined) folded.push(record);
    else folded[index] = synchronousTimeRecord(folded[index], record, folded.splice(index + 1));
  }
  return folded;
}

function synchronousTimeRecord(
  start: TimelineEvent,
  end: TimelineEvent,
  children: TimelineEvent[],
): TimelineEvent {
  return {
    type: RecordType.Time,
    startTime: start.startTime,
    endTime: end.startTime,
    stackTrace: start.stackTrace,
    children,
    data: { message: dataOf(start).message, isSynchronous: true },
  };
}

function messageOf(record: TimelineEvent): string | undefined {
  return optionalTextOf(dataOf(record).message);
}
