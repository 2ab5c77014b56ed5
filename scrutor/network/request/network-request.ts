import { AskedOnce, type Reply } from '../../foundation/asked-once.ts';
import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import { trimURL } from '../../foundation/text/text.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { NetworkAgent } from '../../protocol/agents.ts';
import { ScrutorBackend } from '../../protocol/client.ts';
import { incompleteReply, numberOf } from '../../protocol/foreign.ts';
import { type Body, type FetchedContent, longestFetch, readContent } from '../body/body.ts';
import { isSentAsUTF8 } from '../body/charset.ts';
import { contentAsDataURL } from '../body/data-url.ts';
import { glimpsedBodies } from '../body/glimpsed-bodies.ts';
import { populateImageSource } from '../body/image-source.ts';
import type { ContentCallback, SearchCallback } from '../content-provider.ts';
import type { Cookie } from '../cookies/cookie.ts';
import { CookieParser } from '../cookies/cookie-parser.ts';
import type { PageLoad } from '../network-log.ts';
import { type ResourceType, resourceTypes } from '../resource-type.ts';
import { areSame, headerValue, type NameValue, parseParameters } from './name-value.ts';
import { type InitiatorInfo, InitiatorType, initiatorInfo } from './request-initiator.ts';
import type { Initiator, ResourceTiming, WebSocketFrame, WebSocketFrameError } from './request-payloads.ts';

export interface NetworkRequestEvents {
  FinishedLoading: NetworkRequest;
  TimingChanged: NetworkRequest;
  RequestHeadersChanged: undefined;
  ResponseHeadersChanged: undefined;
}

/** A long-lived socket keeps its latest frames; the oldest go ten at a time. */
const maxFrames = 100;
const framesDroppedAtOnce = 10;

const none: readonly never[] = [];

/**
 * One exchange as the proxy reports it. Only the network dispatcher writes its fields. Times are seconds on
 * the backend's clock, -1 until they are known; sizes are bytes.
 *
 * A capture holds a hundred thousand of these, so what is quickly worked out from the fields is not kept.
 */
export class NetworkRequest extends VelsorObject<NetworkRequestEvents> implements Body {
  static readonly Events = {
    FinishedLoading: 'FinishedLoading',
    TimingChanged: 'TimingChanged',
    RequestHeadersChanged: 'RequestHeadersChanged',
    ResponseHeadersChanged: 'ResponseHeadersChanged',
  } as const;
  static readonly InitiatorType = InitiatorType;

  type: ResourceType = resourceTypes.Other;
  requestMethod?: string;
  /** The body that was sent. */
  requestFormData?: string;
  /** Absent until there is a response. */
  statusCode?: number;
  statusText?: string;
  mimeType?: string;
  /** The decoded body's. */
  resourceSize = 0;
  failed = false;
  canceled = false;
  localizedFailDescription?: string;
  connectionId?: number;
  initiator?: Initiator;
  /** The hops that led here, the oldest first. */
  redirects?: NetworkRequest[];
  /** Written by the network log alone. */
  _pageLoad?: PageLoad;
  /** Written by the traffic list alone: the number of the request's row, or of one that it had before. */
  _rowNumber = -1;

  /** When this window heard of it, in whole ms as of `performance.now()`. */
  private readonly _heardAt = Math.floor(performance.now());
  private _url: string;
  private _parsedURL?: ParsedURL;
  private _name?: string;
  private _path?: string;
  private _startTime = -1;
  private _responseReceivedTime = -1;
  private _endTime = -1;
  private _timing?: ResourceTiming;
  private _transferTotal?: number;
  private _cached = false;
  private _finished = false;
  private _requestHeaders: readonly NameValue[] = none;
  private _requestHeadersText?: string;
  private _requestCookies?: Cookie[];
  private _responseHeaders: readonly NameValue[] = none;
  private _responseHeadersText?: string;
  private _responseHeadersSize?: number;
  private _responseCookies?: Cookie[];
  private _redirectSource?: NetworkRequest;
  private _initiatorInfo?: InitiatorInfo;
  /** There once somebody has asked for it. */
  private _content?: AskedOnce<FetchedContent>;
  /** Who holds the body, if anybody still does. What somebody has opened stays. */
  private _holder?: 'opened' | 'glimpsed';
  private _fetchContentWhenFinished?: () => void;
  private _frames?: (WebSocketFrame | WebSocketFrameError)[];

  constructor(
    /** Changes once, when a redirect turns the request into an earlier hop. */
    public requestId: string,
    url: string,
    readonly documentURL: string,
    readonly frameId: string,
    readonly loaderId: string,
  ) {
    super();
    this._url = url;
  }

  get url(): string {
    return this._url;
  }

  set url(url: string) {
    if (this._url === url) return;
    this._url = url;
    this._parsedURL = undefined;
    this._name = undefined;
    this._path = undefined;
  }

  get parsedURL(): ParsedURL {
    this._parsedURL ??= new ParsedURL(this._url);
    return this._parsedURL;
  }

  get displayName(): string {
    return this.parsedURL.displayName;
  }

  /** Also of a tunnel, whose address is "shop.test:443". */
  get domain(): string {
    return this.parsedURL.host || (/^(\[[^\]]+\]|[^:/]+):\d+$/.exec(this._url)?.[1] ?? '');
  }

  get scheme(): string {
    return this.parsedURL.scheme;
  }

  get folder(): string {
    const path = this.parsedURL.path.split('?', 1)[0];
    return path.slice(0, Math.max(path.lastIndexOf('/'), 0));
  }

  isHttpFamily(): boolean {
    return /^https?:/i.test(this._url);
  }

  /** What a list shows first: the last part of the path, with the query. */
  name(): string {
    if (this._name === undefined) this._readNameAndPath();
    return this._name!;
  }

  /** What comes before the name: the host and the folders, without the inspected page's own host. */
  path(): string {
    if (this._path === undefined) this._readNameAndPath();
    return this._path!;
  }

  private _readNameAndPath(): void {
    const { parsedURL } = this;
    this._path = '';
    if (parsedURL.isDataURL()) {
      this._name = parsedURL.dataURLDisplayName();
      return;
    }
    if (parsedURL.isAboutBlank()) {
      this._name = this._url;
      return;
    }
    const { host, folderPathComponents, lastPathComponent, queryParams } = parsedURL;
    const path = trimURL(host + folderPathComponents, Velsor.inspectedPageDomain);
    if (lastPathComponent || queryParams) {
      this._name = lastPathComponent + (queryParams && `?${queryParams}`);
      this._path = path;
    } else if (folderPathComponents) {
      this._name = `${folderPathComponents.slice(folderPathComponents.lastIndexOf('/') + 1)}/`;
      this._path = path.slice(0, Math.max(path.lastIndexOf('/'), 0));
    } else {
      // What cannot be parsed has no host either.
      this._name = host || this._url;
    }
  }

  get startTime(): number {
    return this._startTime || -1;
  }

  set startTime(time: number) {
    this._startTime = time;
  }

  get responseReceivedTime(): number {
    return this._responseReceivedTime || -1;
  }

  set responseReceivedTime(time: number) {
    this._responseReceivedTime = time;
  }

  /** -1 until the exchange has ended, whatever has come of it. */
  get endTime(): number {
    return (this._finished && this._endTime) || -1;
  }

  /** The response never comes out later than the end: with exact timing the end is moved, otherwise the response. */
  set endTime(time: number) {
    if (this._timing?.requestTime) {
      this._endTime = Math.max(time, this.responseReceivedTime);
      return;
    }
    this._endTime = time;
    if (this._responseReceivedTime > time) this._responseReceivedTime = time;
  }

  /**
   * How long the exchange took or, until it has ended, how long it has lasted. That is counted from when this window
   * heard of it, since the backend's clock may be another.
   */
  get duration(): number {
    if (!this._finished)
      return Math.max((Math.floor(ScrutorBackend.heardUntil) - this._heardAt) / 1000, this.latency);
    return this.endTime === -1 || this.startTime === -1 ? -1 : this.endTime - this.startTime;
  }

  /** Until the response, or a WebSocket's handshake. */
  get latency(): number {
    return this.responseReceivedTime === -1 || this.startTime === -1
      ? -1
      : this.responseReceivedTime - this.startTime;
  }

  get timing(): ResourceTiming | undefined {
    return this._timing;
  }

  /** More exact than the events' times, which it replaces. What came from the cache has none. */
  set timing(timing: ResourceTiming | undefined) {
    if (!timing || this._cached) return;
    this._startTime = timing.requestTime;
    this._responseReceivedTime = timing.requestTime + timing.receiveHeadersEnd / 1000;
    this._timing = timing;
    this.dispatchEventToListeners('TimingChanged', this);
  }

  /** The bytes that were transferred, as far as they were reported; otherwise an estimate. */
  get transferSize(): number {
    if (this._transferTotal !== undefined) return this._transferTotal;
    if (this.statusCode === 304) return this.responseHeadersSize;
    if (this._cached) return 0;
    // What was announced has come only with the end, and not where there was no body or the exchange broke off.
    const isWhole = this._finished && !this.failed && !this.isBodiless;
    const announced = isWhole ? numberOf(this.responseHeaderValue('Content-Length'), -1) : -1;
    return this.responseHeadersSize + (announced < 0 ? this.resourceSize : announced);
  }

  increaseTransferSize(bytes: number): void {
    this._transferTotal = (this._transferTotal ?? 0) + bytes;
  }

  /** Served from the cache, with nothing transferred. */
  get cached(): boolean {
    return this._cached && !this._transferTotal;
  }

  set cached(cached: boolean) {
    this._cached = cached;
    if (cached) this._timing = undefined;
  }

  get hasErrorStatusCode(): boolean {
    return this.statusCode !== undefined && this.statusCode >= 400;
  }

  get finished(): boolean {
    return this._finished;
  }

  set finished(finished: boolean) {
    if (this._finished === finished) return;
    this._finished = finished;
    if (!finished) return;
    this.dispatchEventToListeners('FinishedLoading', this);
    this.fetchAwaitedContent();
  }

  /** To be called when nothing more comes, with the end of the exchange or of the connection. */
  fetchAwaitedContent(): void {
    this._fetchContentWhenFinished?.();
    this._fetchContentWhenFinished = undefined;
  }

  get requestHeaders(): readonly NameValue[] {
    return this._requestHeaders;
  }

  /** A response repeats those that were announced: the same ones change nothing. */
  setRequestHeaders(headers: readonly NameValue[]): void {
    if (areSame(headers, this._requestHeaders)) return;
    this._requestHeaders = headers;
    this._requestCookies = undefined;
    this.dispatchEventToListeners('RequestHeadersChanged');
  }

  /** The text as it was sent, when the backend tells; '' when it told only the headers that were sent. */
  get requestHeadersText(): string | undefined {
    return this._requestHeadersText;
  }

  setRequestHeadersText(text: string): void {
    this._requestHeadersText = text;
    this.dispatchEventToListeners('RequestHeadersChanged');
  }

  requestHeaderValue(name: string): string | undefined {
    return headerValue(this._requestHeaders, name);
  }

  requestContentType(): string | undefined {
    return this.requestHeaderValue('Content-Type');
  }

  isPingRequest(): boolean {
    return this.requestContentType() === 'text/ping';
  }

  /** Nothing without a Cookie header. */
  get requestCookies(): Cookie[] | undefined {
    this._requestCookies ??= CookieParser.parseCookie(this.requestHeaderValue('Cookie'));
    return this._requestCookies;
  }

  get requestHttpVersion(): string | undefined {
    const firstLine = this._requestHeadersText?.split('\r\n', 1)[0] ?? '';
    return /HTTP\/\d+\.\d+$/.exec(firstLine)?.[0];
  }

  get queryString(): string | undefined {
    const start = this._url.indexOf('?') + 1;
    return start ? this._url.slice(start).split('#', 1)[0] : undefined;
  }

  get queryParameters(): NameValue[] | undefined {
    return this.queryString ? parseParameters(this.queryString) : undefined;
  }

  /** Only of a form that was sent URL-encoded. */
  get formParameters(): NameValue[] | undefined {
    if (!this.requestFormData) return undefined;
    const isForm = /^application\/x-www-form-urlencoded\s*(;.*)?$/i.test(this.requestContentType() ?? '');
    return isForm ? parseParameters(this.requestFormData) : undefined;
  }

  /**
   * The bytes of a body that was sent but not reported, or only as a text that has other bytes here; -1 where the
   * headers do not say how many; else 0.
   */
  get missingBodySize(): number {
    const { requestFormData: text, requestMethod: method } = this;
    const contentType = this.requestContentType();
    // HTTP/2 need not say how long it is. Browsers send a PATCH of this kind without a body, too.
    const mayHaveBody = text || (contentType && (method === 'POST' || method === 'PUT'));
    const size = this.requestHeaderValue('Transfer-Encoding')
      ? -1
      : numberOf(this.requestHeaderValue('Content-Length'), mayHaveBody ? -1 : 0);
    return text && isSentAsUTF8(text, contentType, size) ? 0 : size;
  }

  get responseHeaders(): readonly NameValue[] {
    return this._responseHeaders;
  }

  set responseHeaders(headers: readonly NameValue[]) {
    this._responseHeaders = headers;
    this._responseCookies = undefined;
    this._responseHeadersSize = undefined;
    this.dispatchEventToListeners('ResponseHeadersChanged');
  }

  /** As it was received, or else made up from the status and the headers; '' before the response. */
  get responseHeadersText(): string {
    if (this._responseHeadersText !== undefined) return this._responseHeadersText;
    if (this.statusCode === undefined && !this._responseHeaders.length) return '';
    const lines = this._responseHeaders.map(({ name, value }) => `${name}: ${value}\r\n`);
    return `HTTP/1.1 ${this.statusCode ?? ''} ${this.statusText ?? ''}\r\n${lines.join('')}`;
  }

  set responseHeadersText(text: string) {
    this._responseHeadersText = text;
    this._responseHeadersSize = undefined;
    this.dispatchEventToListeners('ResponseHeadersChanged');
  }

  /** In characters. Lists add it up for every row, so the number is kept while there is a response. */
  get responseHeadersSize(): number {
    if (this._responseHeadersSize !== undefined) return this._responseHeadersSize;
    const { length } = this.responseHeadersText;
    if (length) this._responseHeadersSize = length;
    return length;
  }

  get sortedResponseHeaders(): NameValue[] {
    return sortedByName(this._responseHeaders);
  }

  responseHeaderValue(name: string): string | undefined {
    return headerValue(this._responseHeaders, name);
  }

  get responseCookies(): Cookie[] | undefined {
    this._responseCookies ??= CookieParser.parseSetCookie(this.responseHeaderValue('Set-Cookie'));
    return this._responseCookies;
  }

  get responseHttpVersion(): string | undefined {
    return /^HTTP\/\d+\.\d+/.exec(this.responseHeadersText)?.[0];
  }

  /** Whether the response cannot have had a body: then a backend has none to hand out either. */
  get isBodiless(): boolean {
    if (this.resourceSize) return false;
    const { statusCode = 0 } = this;
    return (
      statusCode < 200 ||
      statusCode === 204 ||
      statusCode === 304 ||
      this.requestMethod === 'HEAD' ||
      this.responseHeaderValue('Content-Length') === '0'
    );
  }

  /** Who broke the exchange off; nothing for any other. */
  get failedState(): string | undefined {
    if (!this.failed) return undefined;
    return this.canceled ? UIString('(canceled)') : UIString('(failed)');
  }

  /** The same, and why. */
  get failure(): string | undefined {
    return this.failedState && `${this.failedState} ${this.localizedFailDescription ?? ''}`.trimEnd();
  }

  /** About how many bytes the body has on its way here. */
  get bodySize(): number {
    return Math.max(this.resourceSize, this.transferSize);
  }

  /** The body: nothing until it has been fetched. */
  get content(): string | undefined {
    return this._content?.answer?.text;
  }

  /** Whether the body is base64 text. */
  get contentEncoded(): boolean {
    return this._content?.answer?.isEncoded ?? false;
  }

  contentURL(): string {
    return this._url;
  }

  contentType(): ResourceType {
    return this.type;
  }

  /**
   * Fetches the body when the request has finished, once unless it is refused, and keeps it. An empty body that is
   * known already comes as null.
   */
  requestContent(callback: ContentCallback): void {
    if (this.type === resourceTypes.WebSocket) {
      callback(null);
      return;
    }
    this._holder = 'opened';
    glimpsedBodies.delete(this);
    const { content } = this;
    if (content !== undefined) {
      callback(content || null);
      return;
    }
    this._askForContent(callback);
  }

  /** For who needs no more than a small picture of it: the body is let go when many others have come after it. */
  glimpseContent(callback: ContentCallback): void {
    this._holder ??= 'glimpsed';
    this._askForContent(callback);
  }

  private _askForContent(callback: ContentCallback): void {
    this._content ??= new AskedOnce(
      answer => {
        const fetch = () =>
          this.fetchContent((refusal, body) => {
            answer(refusal, body);
            // Those who have waited for it have it. The list may have been cleared meanwhile.
            if (!this._holder) this._content = undefined;
            else if (body && this._holder === 'glimpsed') glimpsedBodies.add(this);
          });
        if (this._finished || ScrutorBackend.isConnectionClosed) fetch();
        else this._fetchContentWhenFinished = fetch;
      },
      () => longestFetch(this.bodySize),
    );
    this._content.ask((refusal, body) => callback(body?.text ?? null, refusal));
  }

  /** For who passes over many requests: the request keeps nothing of the body. It must have finished. */
  fetchContent(reply: Reply<FetchedContent>): void {
    NetworkAgent.getResponseBody(this.requestId, (error, text, isEncoded) => {
      if (typeof text === 'string') reply(error, readContent(text, isEncoded));
      else reply(error ?? incompleteReply);
    });
  }

  /** Bodies are not searched. */
  searchInContent(
    _query: string,
    _caseSensitive: boolean,
    _isRegex: boolean,
    callback: SearchCallback,
  ): void {
    callback([]);
  }

  asDataURL(): string | undefined {
    return contentAsDataURL(this.content, this.mimeType, this.contentEncoded);
  }

  declaredContentType(): string | undefined {
    return this.responseHeaderValue('Content-Type') ?? this.mimeType;
  }

  /** Lets the body go, to be fetched again when somebody asks for it. */
  dropContent(): void {
    this._holder = undefined;
    glimpsedBodies.delete(this);
    if (this.content !== undefined) this._content = undefined;
  }

  /** Without a body the image fires "error". */
  populateImageSource(image: HTMLImageElement, answered?: (refusal?: string | null) => void): void {
    populateImageSource(this, image, answered);
  }

  /** The request whose response redirected to this one. */
  get redirectSource(): NetworkRequest | undefined {
    return this.redirects?.at(-1) ?? this._redirectSource;
  }

  set redirectSource(request: NetworkRequest | undefined) {
    this._redirectSource = request;
    this._initiatorInfo = undefined;
  }

  get initiatorInfo(): InitiatorInfo {
    this._initiatorInfo ??= initiatorInfo(this);
    return this._initiatorInfo;
  }

  /** Frames and errors of a WebSocket, the oldest first. */
  get frames(): readonly (WebSocketFrame | WebSocketFrameError)[] {
    return this._frames ?? none;
  }

  frame(index: number): WebSocketFrame | WebSocketFrameError | undefined {
    return this._frames?.[index];
  }

  addFrame(frame: Omit<WebSocketFrame, 'time' | 'sent'>, time: number, sent: boolean): void {
    this._pushFrame(sent ? { ...frame, time, sent } : { ...frame, time });
  }

  addFrameError(errorMessage: string, time: number): void {
    this._pushFrame({ errorMessage, time });
  }

  private _pushFrame(frame: WebSocketFrame | WebSocketFrameError): void {
    this._frames ??= [];
    if (this._frames.length >= maxFrames) this._frames.splice(0, framesDroppedAtOnce);
    this._frames.push(frame);
  }
}

export function sortedByName(headers: readonly NameValue[]): NameValue[] {
  return headers
    .map(header => ({ header, key: header.name.toLowerCase() }))
    .sort((a, b) => (a.key < b.key ? -1 : Number(a.key > b.key)))
    .map(({ header }) => header);
}
