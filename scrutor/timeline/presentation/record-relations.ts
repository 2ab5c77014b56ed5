/*
 * Links records that arrive later to the earlier ones that caused them, matching them by url,
 * request, timer, frame, message or socket identifier. Two entry points share one set of lookup
 * tables: a raw record can first be asked for its cause, then the finished record is related,
 * which fills the tables and copies call sites, timeouts and addresses onto it. Records must
 * therefore come in the order in which they happened, since a lookup finds only what was related
 * before. Console times and layout call sites are removed once used, while entries in the other
 * tables stay until a record with the same key replaces them.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { numberOf, optionalTextOf } from '../../protocol/foreign.ts';
import { dataOf, RecordType, type TimelineEvent } from '../model/timeline-event.ts';
import { quadFromRectData, quadOf } from './quads.ts';
import type { TimelineRecord } from './timeline-record.ts';

/** Keyed by the text of an identifier, so that 7 and "7" are one; records without one share an entry. */
class ById<Value> {
  private readonly _values = new Map<string | undefined, Value>();

  get(id: unknown): Value | undefined {
    return this._values.get(optionalTextOf(id));
  }

  set(id: unknown, value: Value | undefined): void {
    // Storing undefined removes the entry, so callers clear a key through the same method, and a
    // cleared key then reads just like one that was never set.
    if (value) this._values.set(optionalTextOf(id), value);
    else this._values.delete(optionalTextOf(id));
  }
}

/** Remembers the records of one recording that later ones follow from, and ties the two together. */
export class RecordRelations {
  /**
   * Filled by the request's sending under its requestId; the response, data and finish records
   * look it up by that id.
   */
  private readonly _sendRequestRecords = new ById<TimelineRecord>();
  /**
   * Keyed by url, unlike the table above, because the sending is matched to its scheduling by
   * address.
   */
  private readonly _scheduledResourceRequests = new ById<TimelineRecord>();
  private readonly _timerRecords = new ById<TimelineRecord>();
  private readonly _requestAnimationFrameRecords = new ById<TimelineRecord>();
  /** Console times that have not ended, by their message. */
  private readonly _timeRecords = new ById<TimelineRecord>();
  private readonly _webSocketCreateRecords = new ById<TimelineRecord>();
  /** These two by the page's frame. */
  private readonly _lastScheduleStyleRecalculation = new ById<TimelineRecord>();
  /**
   * Holds a frame's call site between the invalidation of its layout and the layout itself, which
   * takes the entry out.
   */
  private readonly _layoutCallSites = new ById<TimelineEvent>();

  /** The record that an asynchronous one is glued to. */
  causeOf(rawRecord: TimelineEvent): TimelineRecord | undefined {
    // Only reads the tables. An unmatched record yields undefined, and the caller then leaves it
    // where it was nested.
    const data = dataOf(rawRecord);
    switch (rawRecord.type) {
      case RecordType.ResourceSendRequest:
        return this._scheduledResourceRequests.get(data.url);
      case RecordType.ResourceReceiveResponse:
      case RecordType.ResourceReceivedData:
      case RecordType.ResourceFinish:
        return this._sendRequestRecords.get(data.requestId);
      case RecordType.TimerFire:
        // The installation is not removed on firing, so each later firing of a repeating timer
        // finds it too.
        return this._timerRecords.get(data.timerId);
      case RecordType.FireAnimationFrame:
        return this._requestAnimationFrameRecords.get(data.id);
      default:
        return undefined;
    }
  }

  /** For each new record. `parent` is the one it came under, even where it is hidden and has none. */
  relate(record: TimelineRecord, parent: TimelineRecord | undefined): void {
    const { data } = record;
    // Both values pass down from parent to child, so a record deep inside a recalculation of
    // styles still knows it. This has to come before the switch, whose cases may overwrite them.
    record.callSite = parent?.callSite;
    record.styleRecalculation = parent?.styleRecalculation;
    switch (record.type) {
      case RecordType.ScheduleResourceRequest:
        this._scheduledResourceRequests.set(data.url, record);
        break;
      case RecordType.ResourceSendRequest:
        this._sendRequestRecords.set(data.requestId, record);
        break;
      case RecordType.ResourceReceiveResponse:
      case RecordType.ResourceReceivedData:
      case RecordType.ResourceFinish:
        this._relateToRequest(record);
        break;
      case RecordType.TimerInstall:
        // Kept on the installation so that its firings can copy both values from there.
        record.timeout = numberOf(data.timeout, undefined);
        record.singleShot = Boolean(data.singleShot);
        this._timerRecords.set(data.timerId, record);
        break;
      case RecordType.TimerFire:
        this._relateToTimer(record);
        break;
      case RecordType.RequestAnimationFrame:
        this._requestAnimationFrameRecords.set(data.id, record);
        break;
      case RecordType.FireAnimationFrame:
        takeCallSite(record, this._requestAnimationFrameRecords.get(data.id));
        break;
      case RecordType.Time:
        // While a time with this message is open, a second start is ignored, so the end measures
        // from the first one. Synchronous times are not entered at all.
        if (!data.isSynchronous && !this._timeRecords.get(data.message))
          this._timeRecords.set(data.message, record);
        break;
      case RecordType.TimeEnd:
        this._endTime(record);
        break;
      case RecordType.ScheduleStyleRecalculation:
        this._lastScheduleStyleRecalculation.set(record.frameId, record);
        break;
      case RecordType.RecalculateStyles:
        // Replaces the inherited value with the record itself, so that layout invalidations below
        // it can find whoever caused the styles to change.
        record.styleRecalculation = record;
        takeCallSite(record, this._lastScheduleStyleRecalculation.get(record.frameId));
        break;
      case RecordType.InvalidateLayout:
        this._invalidateLayout(record);
        break;
      case RecordType.Layout:
        this._layOut(record);
        break;
      case RecordType.AutosizeText:
        // The warning goes to the enclosing layout, which did the extra pass, and not to the
        // autosizing record.
        if (data.needsRelayout && parent?.type === RecordType.Layout) {
          parent.addWarning(
            UIString('Layout required two passes due to text autosizing, consider setting viewport.'),
          );
        }
        break;
      case RecordType.Paint:
        // The clip's quad comes first; the rectangle in the data serves only when there is none.
        record.highlightQuad = quadOf(data.clip) ?? quadFromRectData(data);
        break;
      case RecordType.WebSocketCreate:
        record.webSocketURL = optionalTextOf(data.url);
        record.webSocketProtocol = optionalTextOf(data.webSocketProtocol);
        this._webSocketCreateRecords.set(data.identifier, record);
        break;
      case RecordType.WebSocketSendHandshakeRequest:
      case RecordType.WebSocketReceiveHandshakeResponse:
      case RecordType.WebSocketDestroy: {
        // Later socket records are matched by identifier alone and take the address and protocol
        // from the creation. If that was not recorded, both fields end up undefined.
        const creation = this._webSocketCreateRecords.get(data.identifier);
        record.webSocketURL = creation?.webSocketURL;
        record.webSocketProtocol = creation?.webSocketProtocol;
        break;
      }
    }
  }

  private _relateToRequest(record: TimelineRecord): void {
    const request = this._sendRequestRecords.get(record.data.requestId);
    if (!request) return;
    record.url = request.url;
    if (record.type !== RecordType.ResourceReceiveResponse) return;
    // The page has the resource now, which gives the address a shorter name.
    request._refreshDetails();
    // Applies where the request sits directly below its scheduling record, whose details are then
    // refreshed too.
    if (request.parent?.type === RecordType.ScheduleResourceRequest) request.parent._refreshDetails();
  }

  private _relateToTimer(record: TimelineRecord): void {
    const installation = this._timerRecords.get(record.data.timerId);
    if (!installation) return;
    takeCallSite(record, installation);
    record.timeout = installation.timeout;
    record.singleShot = installation.singleShot;
  }

  private _endTime(end: TimelineRecord): void {
    const start = this._timeRecords.get(end.data.message);
    if (!start) return;
    // Frees the message, so a later start with the same text opens a new interval instead of being
    // ignored.
    this._timeRecords.set(end.data.message, undefined);
    end.timeRecord = start;
    start.timeEndRecord = end;
    // Both ends carry the same length: a start at 2.0 and an end at 2.5 give 0.5 on each.
    start.intervalDuration = end.intervalDuration = end.startTime - start.startTime;
  }

  /** Where a recalculation of styles is the first to invalidate, the layout's cause is whoever has changed them. */
  private _invalidateLayout(record: TimelineRecord): void {
    const { frameId } = record;
    // Only the first invalidation since the last layout may blame the recalculation. A later one
    // replaces the entry with its own call site, or removes the entry if it has none.
    const recalculation = this._layoutCallSites.get(frameId) ? undefined : record.styleRecalculation;
    this._layoutCallSites.set(frameId, recalculation?.callSite ?? record.asCallSite());
  }

  private _layOut(record: TimelineRecord): void {
    const { data, frameId } = record;
    // The stored call site wins over the inherited one. Clearing it afterwards keeps the frame's
    // next layout from being blamed on an invalidation already dealt with.
    record.callSite = this._layoutCallSites.get(frameId) ?? record.callSite;
    this._layoutCallSites.set(frameId, undefined);
    // A layout has a stack of its own only when a script has asked for its result.
    if (record.asCallSite()) {
      record.addWarning(UIString('Forced synchronous layout is a possible performance bottleneck.'));
    }
    record.highlightQuad = quadOf(data.root) ?? quadFromRectData(data);
    record.relatedBackendNodeId = numberOf(data.rootNode, undefined);
  }
}

function takeCallSite(record: TimelineRecord, cause: TimelineRecord | undefined): void {
  // With a cause, its call site replaces the inherited one even if it is undefined; without a
  // cause the inherited one stays.
  if (cause) record.callSite = cause.asCallSite();
}
