import { bytesToString } from '../../../foundation/text/numbers.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { displayNameForURL } from '../../../network/page/url-display.ts';
import { numberOf, textOf } from '../../../protocol/foreign.ts';
import { needsPreviewElement } from '../../model/record-styles.ts';
import { type RecordData, RecordType } from '../../model/timeline-event.ts';
import { quadHeight, quadOf, quadWidth } from '../quads.ts';
import type { TimelineRecord } from '../timeline-record.ts';
import type { LocationLinks, ScriptPosition } from './location-links.ts';

/**
 * The few words behind a record's title, empty for none; or the link to read them from, which all records of that
 * place share. A search asks every record and only some dozens are ever drawn, so this is no object of the record's
 * own: making as many took longer than the search itself.
 */
export type ShortDetails = string | HTMLElement;

export function shortDetailsOf(record: TimelineRecord, links: LocationLinks): ShortDetails {
  if (record.coalesced) return UIString('× %d', record.children.length);
  const value = detailsOf(record);
  if (!value) return '';
  return typeof value === 'string' ? `(${value})` : links.shared(value);
}

export function shortDetailsText(details: ShortDetails): string {
  return typeof details === 'string' ? details : `(${details.textContent})`;
}

/** Reads as the record's `detailsText`, with a link of its own. */
export function createDetailsNode(record: TimelineRecord, links: LocationLinks): HTMLElement {
  const node = document.createElement('span');
  const value = record.coalesced ? undefined : detailsOf(record);
  if (typeof value !== 'object') {
    node.textContent = record.detailsText();
    return node;
  }
  // The parentheses stand outside the link, which writes its text anew whenever its place moves.
  node.append('(', links.create(value, false), ')');
  return node;
}

/** The function that the record stands for. */
export function scriptPositionOf({ scriptName, scriptLine }: TimelineRecord): ScriptPosition | undefined {
  return scriptName ? { url: scriptName, lineNumber: scriptLine, columnNumber: 0 } : undefined;
}

/** Of an "EvaluateScript" record. */
export function evaluatedPositionOf({ url, data }: TimelineRecord): ScriptPosition | undefined {
  return url ? { url, lineNumber: numberOf(data.lineNumber, 1), columnNumber: 0 } : undefined;
}

function detailsOf(record: TimelineRecord): string | ScriptPosition | undefined {
  const { data } = record;
  if (needsPreviewElement(record.type)) return displayNameForURL(record.url ?? '');
  switch (record.type) {
    case RecordType.GCEvent:
      return UIString('%s collected', bytesToString(numberOf(data.usedHeapSizeDelta, 0)));
    case RecordType.TimerFire:
      return scriptPositionOf(record) ?? textOf(data.timerId);
    case RecordType.FunctionCall:
      return scriptPositionOf(record);
    case RecordType.FireAnimationFrame:
      return scriptPositionOf(record) ?? textOf(data.id);
    case RecordType.EventDispatch:
      return textUnlessEmpty(data.type);
    case RecordType.Paint:
      return paintedSize(data);
    case RecordType.TimerInstall:
    case RecordType.TimerRemove:
      return topCallFrameOf(record) ?? textUnlessEmpty(data.timerId);
    case RecordType.RequestAnimationFrame:
    case RecordType.CancelAnimationFrame:
      return topCallFrameOf(record) ?? textUnlessEmpty(data.id);
    case RecordType.ParseHTML:
    case RecordType.RecalculateStyles:
      return topCallFrameOf(record);
    case RecordType.EvaluateScript:
      return evaluatedPositionOf(record);
    case RecordType.XHRReadyStateChange:
    case RecordType.XHRLoad:
    case RecordType.DecodeImage:
    case RecordType.ResizeImage:
      return displayNameForURL(record.url ?? '');
    case RecordType.Time:
    case RecordType.TimeEnd:
      return textUnlessEmpty(data.message);
    default:
      return scriptPositionOf(record) ?? topCallFrameOf(record);
  }
}

function topCallFrameOf(record: TimelineRecord): ScriptPosition | undefined {
  return (record.stackTrace ?? record.callSiteStackTrace)?.[0];
}

function textUnlessEmpty(value: unknown): string | undefined {
  return value ? textOf(value) : undefined;
}

function paintedSize(data: RecordData): string | undefined {
  const clip = quadOf(data.clip);
  const width = clip ? quadWidth(clip) : numberOf(data.width, 0);
  const height = clip ? quadHeight(clip) : numberOf(data.height, 0);
  // No `UIString`: there is nothing to translate, and a search asks this of every paint.
  return width && height ? `${width}\u2009×\u2009${height}` : undefined;
}
