import { bisect } from '../../foundation/lists.ts';
import { RecordType, startTimeInSeconds, type TimelineEvent } from '../model/timeline-event.ts';
import type { TimelineFrame } from '../model/timeline-frame.ts';
import { foldSyncTimeRecords } from './console-times.ts';
import { LocationLinks } from './details/location-links.ts';
import { listVisibleRecords } from './filtered-records.ts';
import { RecordTree } from './record-tree.ts';
import { generatePopupContentForBar, type UtilizationBarInfo } from './summaries.ts';
import type { TimelineRecord } from './timeline-record.ts';

export interface RecordFilter {
  accept(record: TimelineRecord): boolean;
}

/** What the panel shows of a recording: the tree of its records, the rows that pass the filters, and its frames. */
export class TimelinePresentationModel {
  private readonly _links = new LocationLinks();
  private readonly _filters: RecordFilter[] = [];
  private _searchFilter: RecordFilter | undefined;
  private _glueRecords = false;
  private _tree = new RecordTree(this._links);
  private _frames: TimelineFrame[] = [];
  private _minimumRecordTime = -1;
  private _filteredRecords: TimelineRecord[] | undefined;

  addFilter(filter: RecordFilter): void {
    this._filters.push(filter);
  }

  /** Unlike the other filters it opens the ancestors of what it accepts. */
  setSearchFilter(filter: RecordFilter | undefined): void {
    this._searchFilter = filter;
  }

  rootRecord(): TimelineRecord {
    this._tree.settleTimes();
    return this._tree.root;
  }

  /** Those of the main thread. */
  frames(): readonly TimelineFrame[] {
    return this._frames;
  }

  /** Filters and gluing stay as they are. */
  reset(): void {
    this._links.reset();
    this._tree = new RecordTree(this._links);
    this._frames = [];
    this._minimumRecordTime = -1;
  }

  addFrame(frame: TimelineFrame): void {
    if (!frame.isBackground) this._frames.push(frame);
  }

  /**
   * A task is not shown itself, only what was done in it. Returns the displayed record of each raw one, wherever it
   * has ended up: at the top, glued, in a group or, for a hidden type, in no tree at all. The ancestors of a glued
   * record have its times when the root or the rows are next asked for.
   */
  addRecord(rawRecord: TimelineEvent): TimelineRecord[] {
    const startTime = startTimeInSeconds(rawRecord);
    if (this._minimumRecordTime === -1 || startTime < this._minimumRecordTime)
      this._minimumRecordTime = startTime;
    const isTask = rawRecord.type === RecordType.Program;
    const rawRecords = isTask ? foldSyncTimeRecords(rawRecord.children ?? []) : [rawRecord];
    return rawRecords.map(added => this._tree.add(added, this._glueRecords));
  }

  /** Whether records added from now on go below their causes: a timer below its installation, and so on. */
  setGlueRecords(glue: boolean): void {
    this._glueRecords = glue;
  }

  invalidateFilteredRecords(): void {
    this._filteredRecords = undefined;
  }

  /** The rows of the list. They stay the same until they are invalidated, whatever else changes, even by a reset. */
  filteredRecords(): readonly TimelineRecord[] {
    this._filteredRecords ??= listVisibleRecords(
      this.rootRecord(),
      record => this.isVisible(record),
      this._searchFilter !== undefined,
    );
    return this._filteredRecords;
  }

  /** The frames that lie wholly between two times, in seconds. */
  filteredFrames(startTime: number, endTime: number): TimelineFrame[] {
    return this._frames.slice(
      bisect(this._frames, frame => frame.startTime < startTime),
      bisect(this._frames, frame => frame.endTime <= endTime),
    );
  }

  eventDividerRecords(): readonly TimelineRecord[] {
    return this._tree.eventDividerRecords;
  }

  isVisible(record: TimelineRecord): boolean {
    for (const filter of this._filters) if (!filter.accept(record)) return false;
    return this._searchFilter?.accept(record) ?? true;
  }

  generateMainThreadBarPopupContent(info: UtilizationBarInfo): HTMLElement {
    return generatePopupContentForBar(info, this._minimumRecordTime);
  }
}
