import { bisect } from '../../foundation/lists.ts';
import { numberOf, optionalTextOf } from '../../protocol/foreign.ts';
import { aggregateTimeByCategory } from '../model/categories.ts';
import { coalescingKeyForRecord, isEventDivider, isHiddenRecord } from '../model/record-styles.ts';
import {
  dataOf,
  endTimeInSeconds,
  isBackgroundRecord,
  RecordType,
  startTimeInSeconds,
  type TimelineEvent,
} from '../model/timeline-event.ts';
import { foldSyncTimeRecords } from './console-times.ts';
import type { LocationLinks } from './details/location-links.ts';
import { GluedTimes } from './glued-times.ts';
import { RecordRelations } from './record-relations.ts';
import { TimelineRecord } from './timeline-record.ts';

/** A record that has its place and waits for its children. */
interface OpenRecord {
  record: TimelineRecord;
  /** Where it was put: a later record may move it into a group. */
  parent: TimelineRecord;
  isGlued: boolean;
  rawChildren: readonly TimelineEvent[];
  nextChild: number;
}

/** Like records that lie no further apart than this, in seconds, become one group. */
const coalescingThreshold = 0.005;

const noRecords: readonly TimelineEvent[] = [];

/** The displayed records of one recording, and the rules by which each finds its place among them. */
export class RecordTree {
  readonly root: TimelineRecord;
  /** Hidden ones included. */
  readonly eventDividerRecords: TimelineRecord[] = [];
  private readonly _relations = new RecordRelations();
  private readonly _gluedTimes = new GluedTimes();
  /** The last top-level record of the main thread, and of each type for all other threads. */
  private readonly _coalescingBuckets = new Map<string, TimelineRecord>();

  /** With `glues` a record goes below its cause: a timer below its installation, and so on. */
  constructor(
    private readonly _links: LocationLinks,
    readonly glues: boolean,
  ) {
    this.root = new TimelineRecord({ type: RecordType.Root, startTime: 0 }, _links);
  }

  /** Adds a record with its descendants, without recursion: folded console times nest as deep as a page likes. */
  add(rawRecord: TimelineEvent): TimelineRecord {
    const first = this._open(rawRecord, this.root);
    const stack = [first];
    while (stack.length) {
      const open = stack[stack.length - 1];
      if (open.nextChild < open.rawChildren.length) {
        stack.push(this._open(open.rawChildren[open.nextChild++], open.record));
      } else {
        stack.pop();
        if (open.record.parent) this._close(open);
      }
    }
    return first.record;
  }

  /** Until then the times of a record may lack those of what has been glued below it. */
  settleTimes(): void {
    this._gluedTimes.settle(this.root);
  }

  private _open(rawRecord: TimelineEvent, nestedIn: TimelineRecord): OpenRecord {
    const record = new TimelineRecord(rawRecord, this._links);
    if (isEventDivider(rawRecord)) this.eventDividerRecords.push(record);
    if (isHiddenRecord(rawRecord)) {
      this._relations.relate(record, nestedIn);
      return { record, parent: nestedIn, isGlued: false, rawChildren: noRecords, nextChild: 0 };
    }

    const cause = this.glues ? this._relations.causeOf(rawRecord) : undefined;
    const host = cause ?? nestedIn;
    const bucket = host === this.root ? bucketOf(rawRecord) : undefined;
    const previous = bucket === undefined ? host.children.at(-1) : this._coalescingBuckets.get(bucket);
    const parent = (previous && this._findCoalescedParent(rawRecord, previous)) ?? host;
    if (bucket !== undefined) this._coalescingBuckets.set(bucket, record);
    if (parent !== nestedIn) record._origin = nestedIn;
    record.parent = parent;
    record.collapsed = parent === this.root;
    if (record.isBackground) insertRetrospectiveRecord(parent, record);
    else parent.children.push(record);

    const rawChildren = foldSyncTimeRecords(takeScriptDetails(record));
    this._relations.relate(record, parent);
    return { record, parent, isGlued: cause !== undefined, rawChildren, nextChild: 0 };
  }

  private _close({ record, parent, isGlued }: OpenRecord): void {
    this._gluedTimes.settle(record);
    record.calculateAggregatedStats();
    if (parent.coalesced) joinGroup(parent, record);
    else if (isGlued) this._gluedTimes.add(record);
    const origin = record.origin();
    if (origin && origin !== this.root && !origin.coalesced)
      origin._selfTime -= record.endTime - record.startTime;
  }

  /** The group that a new record shares with the one before it, made if need be. */
  private _findCoalescedParent(
    rawRecord: TimelineEvent,
    previous: TimelineRecord,
  ): TimelineRecord | undefined {
    const last = previous.coalesced ? previous.children[previous.children.length - 1] : previous;
    if (
      last.type !== rawRecord.type ||
      last.endTime + coalescingThreshold < startTimeInSeconds(rawRecord) ||
      endTimeInSeconds(rawRecord) + coalescingThreshold < last.startTime ||
      coalescingKeyForRecord(last) !== coalescingKeyForRecord(rawRecord)
    ) {
      return undefined;
    }
    const parent = last.parent ?? this.root;
    return parent.coalesced ? parent : this._replaceWithCoalescedRecord(last, parent);
  }

  private _replaceWithCoalescedRecord(first: TimelineRecord, parent: TimelineRecord): TimelineRecord {
    this._gluedTimes.settle(first);
    const { type, startTime, endTime } = first.rawRecord;
    const data = type === RecordType.TimeStamp ? { message: first.data.message } : {};
    const thread = first.isBackground ? 'aggregated' : undefined;
    const group = new TimelineRecord({ type, startTime, endTime, data, thread }, this._links);
    this._relations.relate(group, undefined);
    group.coalesced = true;
    group.collapsed = true;
    group._childHasWarnings = first.hasWarnings() || first.childHasWarnings();
    aggregateTimeByCategory(group.aggregatedStats, first.aggregatedStats);
    group.parent = parent;
    parent.children[parent.children.lastIndexOf(first)] = group;
    first.parent = group;
    group.children.push(first);
    return group;
  }
}

function bucketOf(rawRecord: TimelineEvent): string {
  return isBackgroundRecord(rawRecord) ? rawRecord.type : 'mainThread';
}

/** Other threads report late, so their records go where their start puts them. */
function insertRetrospectiveRecord({ children }: TimelineRecord, record: TimelineRecord): void {
  const index = bisect(children, child => child.startTime <= record.startTime);
  children.splice(index, 0, record);
}

/**
 * Names the record's script and returns the raw records to show below it. A timer or an animation frame stands for
 * the function that it calls, which gets no record of its own.
 */
function takeScriptDetails(record: TimelineRecord): readonly TimelineEvent[] {
  const { children = noRecords } = record.rawRecord;
  const isCallback = record.type === RecordType.TimerFire || record.type === RecordType.FireAnimationFrame;
  const call = isCallback && children[0]?.type === RecordType.FunctionCall ? children[0] : undefined;
  const { scriptName, scriptLine } = dataOf(call ?? record.rawRecord);
  record.scriptName = optionalTextOf(scriptName) || undefined;
  record.scriptLine = numberOf(scriptLine, 1);
  return call ? [...(call.children ?? noRecords), ...children.slice(1)] : children;
}

/** The group's ancestors do not grow with it. */
function joinGroup(group: TimelineRecord, member: TimelineRecord): void {
  aggregateTimeByCategory(group.aggregatedStats, member.aggregatedStats);
  group.startTime = Math.min(group.startTime, member.startTime);
  if (member.endTime > group.endTime) group.endTime = group.lastChildEndTime = member.endTime;
  // Its details tell how many members it has.
  group._refreshDetails();
}
