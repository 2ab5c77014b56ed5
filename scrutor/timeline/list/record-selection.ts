/*
 * Turns key presses, times and direct requests into one selected record. Changes of the selection
 * go through `select`, which stores the record on the list, has the list reveal it and then tells
 * the delegate. The list is the one holder of the selected record, so the key handler reads it
 * from there at each press. Collapsing and expanding are left to the delegate, while the keys step
 * through the filtered records in the order in which the presentation model lists them.
 */
import { consume } from '../../foundation/page/events.ts';
import { isBeingEdited } from '../../ui/input/editing.ts';
import { forAllRecords } from '../model/timeline-event.ts';
import type { TimelinePresentationModel } from '../presentation/presentation-model.ts';
import type { TimelineRecord } from '../presentation/timeline-record.ts';
import type { RecordList } from './record-list.ts';
import type { RowActions } from './record-rows.ts';

export interface RecordSelectionDelegate extends Pick<RowActions, 'setCollapsed'> {
  /** Also when "none" is selected once more. */
  selected(record: TimelineRecord | undefined): void;
}

/** Moves the selection of the list: to a record, to a time, and with the keys. */
export class RecordSelection {
  constructor(
    private readonly _presentationModel: TimelinePresentationModel,
    private readonly _list: RecordList,
    private readonly _delegate: RecordSelectionDelegate,
  ) {}

  select(record: TimelineRecord | undefined): void {
    // A repeated record neither scrolls the list nor reaches the delegate; `undefined` passes this
    // check, so clearing is reported again.
    if (record && record === this._list.selectedRecord) return;
    // Stored before the delegate is told, so that a delegate that selects the same record in turn
    // ends at the check above.
    this._list.selectedRecord = record;
    if (record) this._list.reveal(record);
    this._delegate.selected(record);
  }

  /**
   * The innermost record that ran at this time, in seconds; else the one that had ended last. Records that no row
   * can stand for do not count.
   */
  selectRecordAt(time: number): void {
    let found: TimelineRecord | undefined;
    // The callback stands in third place and so runs on leaving a record: children come before
    // their parent, and the first running one is the innermost. Returning true ends the walk
    // there.
    forAllRecords(this._presentationModel.rootRecord().children, undefined, record => {
      if (!this._presentationModel.isVisible(record)) return false;
      const isRunning = record.containsTime(time);
      // The first visible record is taken whatever its times, so a time before all of them still
      // finds one. With records at 0–1 s and 2–3 s, the time 5 moves on to the second, while 1.5
      // stays with the first.
      if (isRunning || !found || (record.endTime < time && record.endTime > found.endTime)) found = record;
      return isRunning;
    });
    if (found) this.select(found);
  }

  handleKeyDown(event: KeyboardEvent): void {
    const record = this._list.selectedRecord;
    if (!record || event.shiftKey || event.metaKey || event.ctrlKey) return;
    if (event.target instanceof HTMLSelectElement || isBeingEdited(event.target as Node)) return;
    // A key that did nothing, such as an arrow at either end of the list, is not consumed.
    if (this._moveFrom(record, event.key)) consume(event, true);
  }

  /** Returns whether the key meant something. */
  private _moveFrom(record: TimelineRecord, key: string): boolean {
    const records = this._presentationModel.filteredRecords();
    // A selected record that the filter has left out counts as the first one, so the arrow down
    // then leads to the second.
    const index = Math.max(0, records.indexOf(record));
    const { rowsPerPage } = this._list;
    switch (key) {
      case 'ArrowUp':
        return this._selectNeighbour(records[index - 1]);
      case 'ArrowDown':
        return this._selectNeighbour(records[index + 1]);
      case 'ArrowLeft':
        // The first press closes an open record, the next one goes to its parent. Right below the
        // root there is no row to go to, so the delegate is called instead.
        if ((record.collapsed || !record.expandable) && !record.parent?.isRoot())
          this.select(nearestAncestor(record, records) ?? record);
        else this._delegate.setCollapsed(record, true);
        return true;
      case 'ArrowRight':
        // In an open record the next listed one is its first listed child, if it has any.
        if (!record.expandable || !record.collapsed) return this._selectNeighbour(records[index + 1]);
        this._delegate.setCollapsed(record, false);
        return true;
      case 'PageUp':
        this._list.scrollByPage(-1);
        // The list scrolls first, so that revealing the record starts from the new page. From
        // index 3 with ten rows to a page, the target is held at 0.
        this.select(records[Math.max(0, index - rowsPerPage)]);
        return true;
      case 'PageDown':
        this._list.scrollByPage(1);
        // With 25 records, index 20 and ten rows to a page, this gives 24 and not 30.
        this.select(records[Math.min(records.length - 1, index + rowsPerPage)]);
        return true;
      case 'Home':
        this.select(records[0]);
        return true;
      case 'End':
        this.select(records.at(-1));
        return true;
      default:
        return false;
    }
  }

  private _selectNeighbour(neighbour: TimelineRecord | undefined): boolean {
    if (neighbour) this.select(neighbour);
    return Boolean(neighbour);
  }
}

/** Among the listed records: a filter may have left out the parent. */
function nearestAncestor(
  { parent }: TimelineRecord,
  listed: readonly TimelineRecord[],
): TimelineRecord | undefined {
  // Ends with undefined above the topmost record; the caller then stays where it is.
  return !parent || listed.includes(parent) ? parent : nearestAncestor(parent, listed);
}
