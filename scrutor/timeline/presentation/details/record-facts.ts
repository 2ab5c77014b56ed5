/*
 * Builds the rows that explain one record in the details pane. The constructor does it all at
 * once: rows about the resource for types with a preview, or else those that a switch picks by
 * type, and then node, function, heap size, stacks and warnings. Most rows pass through `_append`,
 * which leaves out undefined values, so the methods hand over what they find without asking first.
 * A node or preview that comes later needs a new object.
 */
import type { DOMNode } from '../../../dom/dom-node.ts';
import { createChild } from '../../../foundation/page/elements.ts';
import { bytesToString, secondsToString } from '../../../foundation/text/numbers.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { linkifyNodeReference } from '../../../nodes/node-labels.ts';
import { numberOf, optionalTextOf, textOf } from '../../../protocol/foreign.ts';
import { linkifyResourceAsNode } from '../../../ui/link/links.ts';
import { needsPreviewElement } from '../../model/record-styles.ts';
import { RecordType, type TimelineCallFrame } from '../../model/timeline-event.ts';
import { quadHeight, quadOf, quadWidth } from '../quads.ts';
import type { TimelineRecord } from '../timeline-record.ts';
import { TimelineDetailsContentHelper } from './content-helpers.ts';
import type { LocationLinks, ScriptPosition } from './location-links.ts';
import { evaluatedPositionOf, scriptPositionOf } from './short-details.ts';

/** What a type calls the rows that every record may have. */
interface CommonTitles {
  /**
   * A title that is not given falls back to the general one in `_appendCommonRows`.
   */
  node?: string;
  callSite?: string;
  callStack?: string;
}

/**
 * Titles stand here untranslated; `_append` and `_appendStack` pass them through `UIString` when a
 * row is made.
 */
const commonTitles = new Map<string, CommonTitles>([
  [RecordType.TimerFire, { callSite: 'Timer installed' }],
  [RecordType.FireAnimationFrame, { callSite: 'Animation frame requested' }],
  [RecordType.Paint, { node: 'Layer root' }],
  [RecordType.PaintSetup, { node: 'Layer root' }],
  [RecordType.Rasterize, { node: 'Layer root' }],
  [RecordType.ScrollLayer, { node: 'Layer root' }],
  [RecordType.AutosizeText, { node: 'Root node' }],
  [RecordType.DecodeImage, { node: 'Image element' }],
  [RecordType.ResizeImage, { node: 'Image element' }],
  [RecordType.RecalculateStyles, { callStack: 'Styles recalculation forced' }],
  [RecordType.Layout, { node: 'Layout root', callSite: 'Layout invalidated', callStack: 'Layout forced' }],
]);

/** The rows beside a record's pie chart: first those of its type, then those that any record may have. */
export class RecordFacts {
  /**
   * Values are set in monospace. This field must stay above `element`, which reads it while the
   * fields are being initialized.
   */
  private readonly _content = new TimelineDetailsContentHelper(true);
  readonly element = this._content.element;

  constructor(
    private readonly _record: TimelineRecord,
    private readonly _links: LocationLinks,
    relatedNode: DOMNode | undefined,
    imagePreview: HTMLElement | undefined,
  ) {
    // Types with a preview never reach the switch, so a case for one of them there would have no
    // effect.
    if (needsPreviewElement(_record.type)) this._appendResourceRows(imagePreview);
    else this._appendRowsOfType();
    this._appendCommonRows(relatedNode);
  }

  private _appendRowsOfType(): void {
    const record = this._record;
    const { data } = record;
    switch (record.type) {
      case RecordType.GCEvent:
        this._append('Collected', bytesToString(numberOf(data.usedHeapSizeDelta, 0)));
        break;
      case RecordType.TimerInstall:
      case RecordType.TimerRemove:
      case RecordType.TimerFire:
        this._append('Timer ID', textOf(data.timerId));
        // Without a known timeout the row about repeating is left out as well.
        if (record.timeout === undefined) break;
        // The timeout is in milliseconds and the formatter takes seconds: 1500 is passed as 1.5.
        this._append('Timeout', secondsToString(record.timeout / 1000));
        this._append('Repeats', !record.singleShot);
        break;
      case RecordType.FireAnimationFrame:
        this._append('Callback ID', textOf(data.id));
        break;
      case RecordType.FunctionCall:
        this._appendLink('Location', scriptPositionOf(record));
        break;
      case RecordType.EvaluateScript:
        this._appendLink('Script', evaluatedPositionOf(record));
        break;
      case RecordType.Paint:
        this._appendPaintedArea();
        break;
      case RecordType.PaintSetup:
      // These have only the common rows. They are named to keep them from the default case, which
      // would add their details text.
      case RecordType.Rasterize:
      case RecordType.ScrollLayer:
      case RecordType.AutosizeText:
        break;
      case RecordType.DecodeImage:
      case RecordType.ResizeImage:
        if (record.url) this._append('Image URL', linkifyResourceAsNode(record.url));
        break;
      case RecordType.RecalculateStyles:
        this._appendCount('Elements affected', data.elementCount);
        break;
      case RecordType.Layout:
        this._appendCount('Nodes that need layout', data.dirtyObjects);
        this._appendCount('Layout tree size', data.totalObjects);
        // Tests the type and not the truth of the value, since a missing field would otherwise
        // read as "Whole document".
        if (typeof data.partialLayout !== 'boolean') break;
        this._append('Layout scope', data.partialLayout ? UIString('Partial') : UIString('Whole document'));
        break;
      case RecordType.Time:
      case RecordType.TimeEnd:
        this._append('Message', textOf(data.message));
        // Undefined means that no interval is known, and the message stands alone. The duration is
        // in seconds already, unlike a timer's timeout.
        if (record.intervalDuration === undefined) break;
        this._append('Interval Duration', secondsToString(record.intervalDuration, true));
        break;
      case RecordType.WebSocketCreate:
      case RecordType.WebSocketSendHandshakeRequest:
      case RecordType.WebSocketReceiveHandshakeResponse:
      case RecordType.WebSocketDestroy:
        this._append('URL', record.webSocketURL);
        this._append('WebSocket Protocol', record.webSocketProtocol);
        this._append('Message', optionalTextOf(data.message));
        break;
      default:
        // Cuts off the parentheses around the text, so "(click)" becomes "click". An empty text
        // turns into undefined and gets no row. The text of a coalesced record has no parentheses,
        // but `RecordPopup` makes no facts for those.
        this._append('Details', record.detailsText().slice(1, -1) || undefined);
    }
  }

  private _appendResourceRows(imagePreview: HTMLElement | undefined): void {
    const { url = '', data } = this._record;
    const length = numberOf(data.encodedDataLength, 0);
    this._append('Resource', linkifyResourceAsNode(url));
    // Undefined until the picture has come; `RecordPopup` then makes new facts with it. An element
    // has one place in a document, so each new object takes the preview out of the one before.
    this._append('Preview', imagePreview);
    // An empty text counts as missing here, which `_append` alone would not do.
    this._append('Request Method', optionalTextOf(data.requestMethod) || undefined);
    this._append('Status Code', numberOf(data.statusCode, undefined));
    this._append('MIME Type', optionalTextOf(data.mimeType) || undefined);
    // A length of 0 is also what an absent number yields, so it gets no row.
    if (length) this._append('Encoded Data Length', UIString('%d Bytes', length));
  }

  private _appendPaintedArea(): void {
    const { data } = this._record;
    // The clip takes precedence, and the four separate numbers are read only without one. Its
    // first two numbers are the corner shown as the location.
    const clip = quadOf(data.clip);
    if (clip) {
      this._append('Location', UIString('(%d, %d)', clip[0], clip[1]));
      this._append('Dimensions', UIString('%d × %d', quadWidth(clip), quadHeight(clip)));
      return;
    }
    const [x, y, width, height] = [data.x, data.y, data.width, data.height].map(value =>
      numberOf(value, undefined),
    );
    // Compared with undefined because 0 is a valid coordinate. Location and dimensions are decided
    // apart, so either can stand without the other.
    if (x !== undefined && y !== undefined) this._append('Location', UIString('(%d, %d)', x, y));
    if (width !== undefined && height !== undefined) {
      this._append('Dimensions', UIString('%d\u2009×\u2009%d', width, height));
    }
  }

  private _appendCommonRows(relatedNode: DOMNode | undefined): void {
    const record = this._record;
    const titles = commonTitles.get(record.type);
    if (relatedNode) this._append(titles?.node ?? 'Related node', linkifyNodeReference(relatedNode));
    // A function call shows this same position as its "Location", and would have the link twice.
    if (record.type !== RecordType.FunctionCall) this._appendLink('Function Call', scriptPositionOf(record));
    this._append('Used Heap Size', heapSizeText(record));
    this._appendStack(titles?.callSite ?? 'Call Site stack', record.callSiteStackTrace);
    this._appendStack(titles?.callStack ?? 'Call Stack', record.stackTrace);
    // Warnings have to stay last, since a record without them leaves the method here.
    if (!record._warnings) return;
    const list = document.createElement('ul');
    for (const warning of record._warnings) createChild(list, 'li').textContent = warning;
    this._append('Warning', list);
  }

  /** No row without a value. */
  private _append(title: string, value: Node | string | number | boolean | undefined): void {
    if (value instanceof Node) this._content.appendElementRow(UIString(title), value);
    else if (value !== undefined) this._content.appendTextRow(UIString(title), value);
  }

  private _appendCount(title: string, count: unknown): void {
    // Here 0 is left out too, whether it was counted or stands for a missing number.
    this._append(title, numberOf(count, 0) || undefined);
  }

  private _appendLink(title: string, position: ScriptPosition | undefined): void {
    // An undefined position passes through and makes no row. The link comes from `create`, not
    // `shared`, because it is put into the page.
    this._append(title, position && this._links.create(position));
  }

  private _appendStack(title: string, stackTrace: TimelineCallFrame[] | undefined): void {
    // An empty stack still gets its title. Each frame has a link of its own, as `appendStackTrace`
    // moves it into the row.
    if (stackTrace)
      this._content.appendStackTrace(UIString(title), stackTrace, frame => this._links.create(frame));
  }
}

/** A heap that has not changed is worth a row only where a script has run. */
function heapSizeText({ usedHeapSize, usedHeapSizeDelta, category }: TimelineRecord): string | undefined {
  // A size of 0 is treated like an unknown one.
  if (!usedHeapSize) return undefined;
  const size = bytesToString(usedHeapSize);
  if (!usedHeapSizeDelta) return category.name === 'scripting' ? size : undefined;
  // The sign is written apart from the amount, which is formatted without one: a change of -2048
  // gives "-" and then the text for 2048 bytes.
  return UIString(
    '%s (%s%s)',
    size,
    usedHeapSizeDelta > 0 ? '+' : '-',
    bytesToString(Math.abs(usedHeapSizeDelta)),
  );
}
