import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { registerNetworkDispatcher } from '../protocol/agents.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { idOf, listOf, numberOf, recordOf, textOf, type Unread } from '../protocol/foreign.ts';
import type { Dispatcher } from '../protocol/signatures.ts';
import { ConsoleMessage } from '../runtime/console/console-message.ts';
import { withoutBreaks } from './body/body.ts';
import { mimeTypeSuits } from './mime-types.ts';
import type { NetworkManager } from './network-manager.ts';
import { headersFromPayload } from './request/name-value.ts';
import { NetworkRequest } from './request/network-request.ts';
import { type ResourceTiming, readInitiator, readTiming } from './request/request-payloads.ts';
import { requestedType } from './request/requested-type.ts';
import { resourceTypeForProtocolName, resourceTypes } from './resource-type.ts';

/** By name; the values of a header that occurs several times are joined by line feeds. */
type HeadersPayload = Record<string, string>;

interface RequestPayload {
  url: string;
  method: string;
  headers: HeadersPayload;
  postData?: string;
}

interface ResponsePayload {
  url: string;
  status: number;
  statusText: string;
  headers: HeadersPayload;
  headersText?: string;
  mimeType: string;
  /** What was actually sent. */
  requestHeaders?: HeadersPayload;
  requestHeadersText?: string;
  connectionId?: number;
  fromDiskCache?: boolean;
  timing?: ResourceTiming;
}

interface WebSocketFramePayload {
  opcode: number;
  mask: boolean;
  payloadData: string;
}

/** The opcode of frames whose payload comes as base64. */
const binaryFrame = 2;

/**
 * Turns the backend's network events into requests, and keeps those that are in flight. Events for any other
 * request are ignored; what an event lacks stays empty.
 */
export class NetworkDispatcher implements Dispatcher<'Network'> {
  private readonly _inflightRequestsById = new Map<string, NetworkRequest>();
  private readonly _inflightRequestsByURL = new Map<string, NetworkRequest>();

  constructor(private readonly _manager: NetworkManager) {
    registerNetworkDispatcher(this);
    // What is in flight never finishes then, and whoever waits for a body hears why.
    ScrutorBackend.whenClosed(() => {
      for (const request of this._inflightRequestsById.values()) request.fetchAwaitedContent();
    });
  }

  inflightRequestForURL(url: string): NetworkRequest | undefined {
    return this._inflightRequestsByURL.get(url);
  }

  private _inflightRequest(id: unknown): NetworkRequest | undefined {
    const requestId = requestIdOf(id);
    return requestId === undefined ? undefined : this._inflightRequestsById.get(requestId);
  }

  requestWillBeSent(
    id: unknown,
    frameId: unknown,
    loaderId: unknown,
    documentURL: unknown,
    payload: unknown,
    timestamp: unknown,
    initiator: unknown,
    redirectResponse: unknown,
  ): void {
    const requestId = requestIdOf(id);
    if (requestId === undefined) return;
    const { url, method, headers, postData } = recordOf<RequestPayload>(payload);
    let request = this._inflightRequestsById.get(requestId);
    if (request) {
      if (!redirectResponse) return;
      this.responseReceived(requestId, frameId, loaderId, timestamp, 'Other', redirectResponse);
      request = this._appendRedirect(request, timestamp, textOf(url));
    } else {
      request = new NetworkRequest(
        requestId,
        textOf(url),
        textOf(documentURL),
        textOf(frameId),
        textOf(loaderId),
      );
      request.initiator = readInitiator(initiator);
    }
    request.requestMethod = textOf(method);
    request.setRequestHeaders(headersFromPayload(headers));
    // Until the response tells, which may never come.
    request.type = resourceTypes[requestedType(request.requestMethod, request.requestHeaders) ?? 'Other'];
    if (postData) request.requestFormData = textOf(postData);
    request.startTime = numberOf(timestamp, -1);
    this._start(request);
  }

  /** The hop so far gets an id of its own, so that its body can still be asked for, and is finished. */
  private _appendRedirect(hop: NetworkRequest, timestamp: unknown, url: string): NetworkRequest {
    const { requestId } = hop;
    const earlierHops = hop.redirects ?? [];
    hop.requestId = `redirected:${requestId}.${earlierHops.length}`;
    hop.redirects = undefined;
    hop.redirectSource = earlierHops.at(-1);
    this._finish(hop, timestamp);

    const next = new NetworkRequest(requestId, url, hop.documentURL, hop.frameId, hop.loaderId);
    next.initiator = hop.initiator;
    next.redirects = [...earlierHops, hop];
    return next;
  }

  requestServedFromCache(requestId: unknown): void {
    const request = this._inflightRequest(requestId);
    if (request) request.cached = true;
  }

  responseReceived(
    requestId: unknown,
    frameId: unknown,
    loaderId: unknown,
    timestamp: unknown,
    type: unknown,
    payload: unknown,
  ): void {
    const response = recordOf<ResponsePayload>(payload);
    if (isEmpty(response)) return;
    const request = this._inflightRequest(requestId);
    if (!request) {
      this._manager.dispatchEventToListeners('RequestUpdateDropped', {
        url: textOf(response.url),
        frameId: textOf(frameId),
        loaderId: textOf(loaderId),
        resourceType: textOf(type),
        mimeType: textOf(response.mimeType),
      });
      return;
    }
    request.responseReceivedTime = numberOf(timestamp, -1);
    if (request.type !== resourceTypes.WebSocket) request.type = resourceTypeForProtocolName(type);
    this._takeResponse(request, response);
    this._update(request);
  }

  private _takeResponse(request: NetworkRequest, response: Unread<ResponsePayload>): void {
    if (response.url) request.url = textOf(response.url);
    request.mimeType = textOf(response.mimeType);
    request.statusCode = numberOf(response.status, undefined);
    request.statusText = textOf(response.statusText);
    request.responseHeaders = headersFromPayload(response.headers);
    if (response.headersText) request.responseHeadersText = textOf(response.headersText);
    const requestHeaders = headersFromPayload(response.requestHeaders);
    if (requestHeaders.length) {
      request.setRequestHeaders(requestHeaders);
      request.setRequestHeadersText(textOf(response.requestHeadersText));
    }
    request.connectionId = numberOf(response.connectionId, undefined);
    if (response.fromDiskCache === true) request.cached = true;
    else request.timing = readTiming(response.timing);
    this._checkMimeType(request);
  }

  private _checkMimeType({ statusCode = 0, type, mimeType, url, requestId }: NetworkRequest): void {
    // An error page is HTML, whatever was asked for, and 204 and 304 have no content.
    if (statusCode >= 400 || statusCode === 304 || statusCode === 204 || mimeTypeSuits(mimeType, type))
      return;
    const notice = 'Resource interpreted as %s but transferred with MIME type %s: "%s".';
    addConsoleMessage(UIString(notice, type.title(), mimeType, url), requestId);
  }

  dataReceived(
    requestId: unknown,
    timestamp: unknown,
    dataLength: unknown,
    encodedDataLength: unknown,
  ): void {
    const request = this._inflightRequest(requestId);
    if (!request) return;
    request.resourceSize += numberOf(dataLength, 0);
    const encoded = numberOf(encodedDataLength, -1);
    if (encoded !== -1) request.increaseTransferSize(encoded);
    setEndTime(request, timestamp);
    this._update(request);
  }

  loadingFinished(requestId: unknown, timestamp: unknown): void {
    const request = this._inflightRequest(requestId);
    if (request) this._finish(request, timestamp);
  }

  loadingFailed(requestId: unknown, timestamp: unknown, errorText: unknown, canceled: unknown): void {
    const request = this._inflightRequest(requestId);
    if (!request) return;
    request.failed = true;
    request.canceled = Boolean(canceled);
    request.localizedFailDescription = textOf(errorText);
    this._finish(request, timestamp);
  }

  /** A WebSocket is one request until it is closed, also where its handshake was told as a request before. */
  webSocketCreated(id: unknown, url: unknown): void {
    const requestId = requestIdOf(id);
    if (requestId === undefined) return;
    const underWay = this._inflightRequestsById.get(requestId);
    const request = underWay ?? new NetworkRequest(requestId, textOf(url), '', '', '');
    request.type = resourceTypes.WebSocket;
    if (underWay) this._update(request);
    else this._start(request);
  }

  webSocketWillSendHandshakeRequest(requestId: unknown, timestamp: unknown, payload: unknown): void {
    const request = this._inflightRequest(requestId);
    if (!request) return;
    request.requestMethod = 'GET';
    request.setRequestHeaders(headersFromPayload(recordOf<RequestPayload>(payload).headers));
    request.startTime = numberOf(timestamp, -1);
    this._update(request);
  }

  webSocketHandshakeResponseReceived(requestId: unknown, timestamp: unknown, payload: unknown): void {
    const request = this._inflightRequest(requestId);
    if (!request) return;
    const { status, statusText, headers } = recordOf<ResponsePayload>(payload);
    request.statusCode = numberOf(status, undefined);
    request.statusText = textOf(statusText);
    request.responseHeaders = headersFromPayload(headers);
    request.responseReceivedTime = numberOf(timestamp, request.responseReceivedTime);
    // Those that were announced have been sent.
    request.setRequestHeadersText('');
    this._update(request);
  }

  webSocketFrameReceived(requestId: unknown, timestamp: unknown, frame: unknown): void {
    this._addFrame(requestId, timestamp, frame, false);
  }

  webSocketFrameSent(requestId: unknown, timestamp: unknown, frame: unknown): void {
    this._addFrame(requestId, timestamp, frame, true);
  }

  private _addFrame(requestId: unknown, timestamp: unknown, frame: unknown, sent: boolean): void {
    const request = this._inflightRequest(requestId);
    if (!request) return;
    const payload = recordOf<WebSocketFramePayload>(frame);
    const opcode = numberOf(payload.opcode, 0);
    const text = textOf(payload.payloadData);
    const payloadData = opcode === binaryFrame ? withoutBreaks(text) : text;
    request.addFrame({ opcode, mask: Boolean(payload.mask), payloadData }, numberOf(timestamp, -1), sent);
    setEndTime(request, timestamp);
    this._update(request);
  }

  webSocketFrameError(requestId: unknown, timestamp: unknown, errorMessage: unknown): void {
    const request = this._inflightRequest(requestId);
    if (!request) return;
    request.addFrameError(textOf(errorMessage), numberOf(timestamp, -1));
    setEndTime(request, timestamp);
    this._update(request);
  }

  /** An error ends a WebSocket, and one without a handshake or a frame has never been open. */
  webSocketClosed(requestId: unknown, timestamp: unknown): void {
    const request = this._inflightRequest(requestId);
    if (!request) return;
    const error = request.frames.findLast(frame => 'errorMessage' in frame);
    request.failed = Boolean(error) || !(request.statusCode || request.frames.length);
    request.localizedFailDescription = error?.errorMessage;
    this._finish(request, timestamp);
  }

  /** Lines that the phone has for the console. */
  corvaneConsoleMessages(messages: unknown): void {
    for (const message of listOf(messages)) addConsoleMessage(textOf(message));
    reportUnlessList('messages', messages);
  }

  corvaneConnectionsSnapshot(snapshot: unknown): void {
    reportUnlessList('snapshot.connections', recordOf<{ connections: unknown }>(snapshot).connections);
    this._manager.dispatchEventToListeners('ConnectionsSnapshot', snapshot);
  }

  corvaneLogsFetch(logs: unknown): void {
    reportUnlessList('logs', logs);
    this._manager.dispatchEventToListeners('LogsFetch', logs);
  }

  private _start(request: NetworkRequest): void {
    this._inflightRequestsById.set(request.requestId, request);
    this._inflightRequestsByURL.set(request.url, request);
    this._manager.dispatchEventToListeners('RequestStarted', request);
  }

  private _update(request: NetworkRequest): void {
    this._manager.dispatchEventToListeners('RequestUpdated', request);
  }

  private _finish(request: NetworkRequest, timestamp: unknown): void {
    setEndTime(request, timestamp);
    request.finished = true;
    this._manager.dispatchEventToListeners('RequestFinished', request);
    this._inflightRequestsById.delete(request.requestId);
    this._inflightRequestsByURL.delete(request.url);
  }
}

/** Without one, nobody can say which request an event is about. */
function requestIdOf(value: unknown): string | undefined {
  const id = idOf(value);
  if (id === undefined) {
    const given = JSON.stringify(value);
    console.error(`Protocol Error: 'requestId' must be a text or an integer below 2^53, not ${given}`);
  }
  return id;
}

/** What the phone pushes is dropped without it. */
function reportUnlessList(parameter: string, value: unknown): void {
  if (!Array.isArray(value)) console.error(`Protocol Error: '${parameter}' must be a list`);
}

/** To be called for all that comes: without a time of its own, the end is when the last of it came. */
function setEndTime(request: NetworkRequest, timestamp: unknown): void {
  const time = numberOf(timestamp, undefined);
  if (time !== undefined) request.endTime = time;
}

/** Backends answer with such a record when there was no response. */
function isEmpty({ status, mimeType, headers }: Unread<ResponsePayload>): boolean {
  return !status && !mimeType && !Object.keys(headers ?? {}).length;
}

function addConsoleMessage(text: string, requestId?: string): void {
  const { MessageSource, MessageLevel, MessageType } = ConsoleMessage;
  const { Network } = MessageSource;
  Velsor.console.addMessage(
    ConsoleMessage.create(
      Network,
      MessageLevel.Log,
      text,
      MessageType.Log,
      '',
      0,
      0,
      1,
      [],
      undefined,
      requestId,
    ),
  );
}
