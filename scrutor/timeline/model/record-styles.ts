/*
 * Gives each record type a title and a category, and tells from a record's type and data whether
 * it is hidden, a divider, about a resource or fit to merge with another. Styles are looked up
 * through `recordStyle`, which makes and keeps one for an unknown type, so its callers always get
 * a style. `categoryForRecord` builds on it, and `aggregateTimeForRecord` uses that in turn to
 * split the time of a whole tree among the categories. The styles point to the page's shared
 * category objects, so a change to a category shows through them.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { optionalTextOf } from '../../protocol/foreign.ts';
import { addTime, categories, type TimeByCategory, type TimelineCategory } from './categories.ts';
import { dataOf, durationInSeconds, RecordType, type TimelineEvent } from './timeline-event.ts';

export interface RecordStyle {
  readonly title: string;
  readonly category: TimelineCategory;
}

/** A raw record or a displayed one. */
type TypedRecord = Pick<TimelineEvent, 'type' | 'data'>;

/**
 * `idle` is left out, since no record type has it as its category.
 */
const { loading, scripting, rendering, painting, other } = categories();

/**
 * Runs while the module loads, so the titles are looked up once. `Root` goes without it, as its
 * title is no text to translate.
 */
const style = (title: string, category: TimelineCategory) => ({ title: UIString(title), category });

/** Grows by one entry for each unknown type that is asked for. */
const styles = new Map<string, RecordStyle>(
  Object.entries({
    Root: { title: '#root', category: loading },
    Program: style('Other', other),
    EventDispatch: style('Event', scripting),
    BeginFrame: style('Frame Start', rendering),
    ScheduleStyleRecalculation: style('Schedule Style Recalculation', rendering),
    RecalculateStyles: style('Recalculate Style', rendering),
    InvalidateLayout: style('Invalidate Layout', rendering),
    Layout: style('Layout', rendering),
    AutosizeText: style('Autosize Text', rendering),
    PaintSetup: style('Paint Setup', painting),
    Paint: style('Paint', painting),
    Rasterize: style('Paint', painting),
    ScrollLayer: style('Scroll', rendering),
    DecodeImage: style('Image Decode', painting),
    ResizeImage: style('Image Resize', painting),
    CompositeLayers: style('Composite Layers', painting),
    ParseHTML: style('Parse HTML', loading),
    TimerInstall: style('Install Timer', scripting),
    TimerRemove: style('Remove Timer', scripting),
    TimerFire: style('Timer Fired', scripting),
    XHRReadyStateChange: style('XHR Ready State Change', scripting),
    XHRLoad: style('XHR Load', scripting),
    EvaluateScript: style('Evaluate Script', scripting),
    ResourceSendRequest: style('Send Request', loading),
    ResourceReceiveResponse: style('Receive Response', loading),
    ResourceFinish: style('Finish Loading', loading),
    FunctionCall: style('Function Call', scripting),
    ResourceReceivedData: style('Receive Data', loading),
    GCEvent: style('GC Event', scripting),
    MarkDOMContent: style('DOMContentLoaded event', scripting),
    MarkLoad: style('Load event', scripting),
    MarkFirstPaint: style('First paint', painting),
    TimeStamp: style('Stamp', scripting),
    Time: style('Time', scripting),
    TimeEnd: style('Time End', scripting),
    ScheduleResourceRequest: style('Schedule Request', loading),
    RequestAnimationFrame: style('Request Animation Frame', scripting),
    CancelAnimationFrame: style('Cancel Animation Frame', scripting),
    FireAnimationFrame: style('Animation Frame Fired', scripting),
    WebSocketCreate: style('Create WebSocket', scripting),
    WebSocketSendHandshakeRequest: style('Send WebSocket Handshake', scripting),
    WebSocketReceiveHandshakeResponse: style('Receive WebSocket Handshake', scripting),
    WebSocketDestroy: style('Destroy WebSocket', scripting),
  } satisfies { [Type in RecordType]?: RecordStyle }),
);

/**
 * The three marks have styles all the same, since they can still appear as dividers. The set takes
 * plain strings, so that a type not known here can be asked for without a cast.
 */
const hiddenTypes = new Set<string>([
  RecordType.MarkDOMContent,
  RecordType.MarkLoad,
  RecordType.MarkFirstPaint,
  RecordType.ScheduleStyleRecalculation,
  RecordType.InvalidateLayout,
  RecordType.GPUTask,
  RecordType.ActivateLayerTree,
]);

/**
 * Admits undefined as a question, so that a missing type simply gives false.
 */
const resourceTypes = new Set<string | undefined>([
  RecordType.ScheduleResourceRequest,
  RecordType.ResourceSendRequest,
  RecordType.ResourceReceiveResponse,
  RecordType.ResourceReceivedData,
  RecordType.ResourceFinish,
]);

export function recordStyle({ type }: TypedRecord): RecordStyle {
  // In a map, unlike in a plain object, a type called `constructor` finds nothing inherited.
  let found = styles.get(type);
  if (!found) {
    // The type is handed over as an argument and not joined into the text, so a `%s` within it
    // stays as it is.
    found = { title: UIString('Unknown: %s', type), category: other };
    // Kept so that the next record of this type gets the very same object.
    styles.set(type, found);
  }
  return found;
}

export function categoryForRecord(record: TypedRecord): TimelineCategory {
  return recordStyle(record).category;
}

/** Such a record gets no row, and neither do its children; it may still be a divider or the cause of another. */
export function isHiddenRecord({ type }: TypedRecord): boolean {
  // Looks at this record's type alone; leaving out the children is up to whoever walks the tree.
  return hiddenTypes.has(type);
}

/** Whether the record is drawn as a vertical mark on the time axis. */
export function isEventDivider(record: TypedRecord): boolean {
  switch (record.type) {
    case RecordType.TimeStamp:
    case RecordType.MarkFirstPaint:
      return true;
    case RecordType.MarkDOMContent:
    case RecordType.MarkLoad:
      // The marks count for the main frame only. The data comes from outside, so nothing but the
      // boolean true will do: the string 'true' or a missing field makes no divider.
      return dataOf(record).isMainFrame === true;
    default:
      return false;
  }
}

/** Whether the record is about a resource, whose picture its details then show. */
export function needsPreviewElement(recordType: string | undefined): boolean {
  return resourceTypes.has(recordType);
}

/** Records of one type merge into a group only when these are equal. */
export function coalescingKeyForRecord(record: TypedRecord): string | null {
  // Two dispatches of `mousemove` share a key, while one of `mousemove` and one of `keydown`
  // differ. Types without a text of their own give null, as does a missing text. Two nulls are
  // equal, so this key does not keep two `Layout` records apart.
  switch (record.type) {
    case RecordType.EventDispatch:
      return optionalTextOf(dataOf(record).type) ?? null;
    case RecordType.Time:
    case RecordType.TimeStamp:
      return optionalTextOf(dataOf(record).message) ?? null;
    default:
      return null;
  }
}

/** Adds to each category what the record and its descendants have spent outside their children. */
export function aggregateTimeForRecord(total: TimeByCategory, rawRecord: TimelineEvent): void {
  // Sums the full durations of the direct children, whose own descendants lie within them and must
  // not be subtracted twice.
  let childrenTime = 0;
  for (const child of rawRecord.children ?? []) {
    // Each child books its own share first. For a `FunctionCall` of 10 ms around a `Layout` of 4
    // ms, rendering gets 4 ms here and scripting the remaining 6 below, so the shares add up to
    // the duration of the outermost record.
    aggregateTimeForRecord(total, child);
    childrenTime += durationInSeconds(child);
  }
  // A record without children books its whole duration.
  addTime(total, categoryForRecord(rawRecord).name, durationInSeconds(rawRecord) - childrenTime);
}
