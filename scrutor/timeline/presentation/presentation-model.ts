import { bisect } from '../../foundation/lists.ts';
import { runInSlices } from '../../host/slices.ts';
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

/** Raw records taken in between two looks at the clock: less than a millisecond of work. */
const recordsPerStep = 20;

/** What the panel shows of a recording: the tree of its records, the rows that pass the filters, and its frames. */
export class TimelinePresentationModel {
  private readonly _links = new LocationLinks();
  private readonly _filters: RecordFilter[] = [];
  private _searchFilter: RecordFilter | undefined;
  private _rawRecords: TimelineEvent[] = [];
  private _tree = new RecordTree(this._links, false);
  /** While another tree is being made of the records that are held. */
  private _rearrangement: { glues: boolean; cancel: () => void } | undefined;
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
    const glues = this._willGlue;
    this._rearrangement?.cancel();
    this._rearrangement = undefined;
    this._useTree(new RecordTree(this._links, glues));
    this._rawRecords = [];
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
    this._rawRecords.push(rawRecord);
    return addTo(this._tree, rawRecord);
  }

  /**
   * Whether records go below their causes: a timer below its installation, and so on. Those that are held stay as they
   * are until all have their new places; `rearranged` is called then, and only then.
   */
  setGlueRecords(glues: boolean, rearranged?: () => void): void {
    if (glues === this._willGlue) return;
    this._rearrangement?.cancel();
    this._rearrangement = undefined;
    if (glues === this._tree.glues) return;
    const rearrangement = { glues, cancel: () => {} };
    this._rearrangement = rearrangement;
    rearrangement.cancel = runInSlices(this._growTree(glues), tree => {
      this._rearrangement = undefined;
      this._useTree(tree);
      rearranged?.();
    });
  }

  private get _willGlue(): boolean {
    return (this._rearrangement ?? this._tree).glues;
  }

  /** Also takes in what comes meanwhile. */
  private *_growTree(glues: boolean): Generator<void, RecordTree> {
    const tree = new RecordTree(this._links, glues);
    for (const [index, rawRecord] of this._rawRecords.entries()) {
      addTo(tree, rawRecord);
      if (index % recordsPerStep === 0) yield;
    }
    return tree;
  }

  private _useTree(tree: RecordTree): void {
    this._links.reset();
    this._tree = tree;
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

function addTo(tree: RecordTree, rawRecord: TimelineEvent): TimelineRecord[] {
  const isTask = rawRecord.type === RecordType.Program;
  const rawRecords = isTask ? foldSyncTimeRecords(rawRecord.children ?? []) : [rawRecord];
  return rawRecords.map(added => tree.add(added));
}
