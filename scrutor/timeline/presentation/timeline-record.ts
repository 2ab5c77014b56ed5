import { numberOf, optionalTextOf } from '../../protocol/foreign.ts';
import {
  addTime,
  aggregateTimeByCategory,
  type TimeByCategory,
  type TimelineCategory,
} from '../model/categories.ts';
import { categoryForRecord, recordStyle } from '../model/record-styles.ts';
import {
  dataOf,
  endTimeInSeconds,
  hasStackTrace,
  isBackgroundRecord,
  type RecordData,
  RecordType,
  stackTraceOf,
  startTimeInSeconds,
  type TimelineCallFrame,
  type TimelineEvent,
  usedHeapSizeOf,
} from '../model/timeline-event.ts';
import type { LocationLinks } from './details/location-links.ts';
import { RecordPopup } from './details/record-popup.ts';
import {
  createDetailsNode,
  type ShortDetails,
  shortDetailsOf,
  shortDetailsText,
} from './details/short-details.ts';
import type { Quad } from './quads.ts';

/** A raw record as the panel shows it: a node of the presentation model's tree. Times are in seconds. */
export class TimelineRecord {
  readonly type: string;
  readonly category: TimelineCategory;
  /** Only a group's start and end ever change. */
  startTime: number;
  endTime: number;
  /** The end of the record or of the last one that was glued below it, whichever is later. */
  lastChildEndTime: number;
  /** Self time and that of everything below. A group has none of its own. */
  cpuTime = 0;
  /** The self times of this record and of all below it. */
  aggregatedStats: TimeByCategory = {};

  /** None for the root and for a record of a hidden type. */
  parent: TimelineRecord | undefined;
  readonly children: TimelineRecord[] = [];
  /** Whether this is a group of like records, which are its children. */
  coalesced = false;
  collapsed = false;
  /** The user has opened or closed it by hand, so a text filter leaves it so. */
  clicked = false;
  /** Whether a child passes the filters. As of the last filtered list. */
  expandable = false;
  /** How many of the records that follow it in the last filtered list are its descendants. */
  visibleChildrenCount = 0;

  url: string | undefined;
  /** Counts from 1. */
  scriptLine = 1;
  scriptName: string | undefined;
  relatedBackendNodeId: number | undefined;
  /** The raw record whose stack has caused this one: a timer's installation, a layout's invalidation. */
  callSite: TimelineEvent | undefined;
  /** The nearest recalculation of styles among this record and its ancestors. */
  styleRecalculation: TimelineRecord | undefined;
  /** Of a timer, in ms. */
  timeout: number | undefined;
  singleShot = false;
  /** A console time that ends in another list of records than it began in: its two ends and what lies between. */
  timeRecord: TimelineRecord | undefined;
  timeEndRecord: TimelineRecord | undefined;
  intervalDuration: number | undefined;
  /** The area of the page that was laid out or painted. */
  highlightQuad: Quad | undefined;
  webSocketURL: string | undefined;
  webSocketProtocol: string | undefined;

  /** Where it was nested, when gluing or coalescing has put it elsewhere. */
  _origin: TimelineRecord | undefined;
  _selfTime: number;
  _warnings: string[] | undefined;
  _childHasWarnings = false;
  private _shortDetails: ShortDetails | undefined;
  private _detailsNode: HTMLElement | undefined;
  private _popup: RecordPopup | undefined;

  constructor(
    readonly rawRecord: TimelineEvent,
    private readonly _links: LocationLinks,
  ) {
    this.type = rawRecord.type;
    this.category = categoryForRecord(rawRecord);
    this.startTime = startTimeInSeconds(rawRecord);
    this.endTime = endTimeInSeconds(rawRecord);
    this.lastChildEndTime = this.endTime;
    this._selfTime = this.endTime - this.startTime;
    const { url, rootNode, elementId } = this.data;
    this.url = optionalTextOf(url) || undefined;
    this.relatedBackendNodeId = numberOf(rootNode || elementId, undefined);
  }

  /** The duration less that of the records that were nested in it. A group's is its whole span. */
  get selfTime(): number {
    return this.coalesced ? this.lastChildEndTime - this.startTime : this._selfTime;
  }

  get title(): string {
    const message = this.type === RecordType.TimeStamp ? optionalTextOf(this.data.message) : undefined;
    return message ?? recordStyle(this).title;
  }

  get data(): RecordData {
    return dataOf(this.rawRecord);
  }

  /** The page's frame that the work belongs to. */
  get frameId(): string | undefined {
    return optionalTextOf(this.rawRecord.frameId);
  }

  get isBackground(): boolean {
    return isBackgroundRecord(this.rawRecord);
  }

  get usedHeapSize(): number | undefined {
    return usedHeapSizeOf(this.rawRecord);
  }

  get usedHeapSizeDelta(): number {
    return numberOf(this.rawRecord.usedHeapSizeDelta, 0);
  }

  get stackTrace(): TimelineCallFrame[] | undefined {
    return stackTraceOf(this.rawRecord);
  }

  get callSiteStackTrace(): TimelineCallFrame[] | undefined {
    return this.callSite && stackTraceOf(this.callSite);
  }

  /** What the records that this one causes take as their `callSite`. */
  asCallSite(): TimelineEvent | undefined {
    return hasStackTrace(this.rawRecord) ? this.rawRecord : undefined;
  }

  isRoot(): boolean {
    return this.type === RecordType.Root && !this.parent;
  }

  /** The record in which it was nested. */
  origin(): TimelineRecord | undefined {
    return this._origin ?? this.parent;
  }

  containsTime(time: number): boolean {
    return this.startTime <= time && time <= this.endTime;
  }

  /** Once the children are there. */
  calculateAggregatedStats(): void {
    const stats: TimeByCategory = {};
    for (const child of this.children) aggregateTimeByCategory(stats, child.aggregatedStats);
    this.cpuTime = this._selfTime;
    if (this.children.length) for (const time of Object.values(stats)) this.cpuTime += time;
    addTime(stats, this.category.name, this._selfTime);
    this.aggregatedStats = stats;
  }

  addWarning(message: string): void {
    this._warnings ??= [];
    this._warnings.push(message);
    for (let ancestor = this.parent; ancestor && !ancestor._childHasWarnings; ancestor = ancestor.parent) {
      ancestor._childHasWarnings = true;
    }
  }

  hasWarnings(): boolean {
    return this._warnings !== undefined;
  }

  childHasWarnings(): boolean {
    return this._childHasWarnings;
  }

  /** What follows the title in a row. The same node each time, for as long as it says the same. */
  detailsNode(): HTMLElement | undefined {
    if (!this._detailsNode && this.detailsText()) this._detailsNode = createDetailsNode(this, this._links);
    return this._detailsNode;
  }

  /** The text of `detailsNode`, empty without one. Makes no node, so it may be asked of every record. */
  detailsText(): string {
    this._shortDetails ??= shortDetailsOf(this, this._links);
    return shortDetailsText(this._shortDetails);
  }

  /**
   * Calls back at once with what is known, and again when the record's node or picture has come. The node is looked
   * for only in the page that was recorded.
   */
  generatePopupContent(isOfPage: boolean, callback: (content: DocumentFragment) => void): void {
    this._popup ??= new RecordPopup(this, this._links);
    this._popup.generateContent(isOfPage, callback);
  }

  _refreshDetails(): void {
    this._shortDetails = undefined;
    this._detailsNode = undefined;
  }
}
