import type { Report, RequestRecord, ResponseRecord } from '../messages.ts';
import { exchangeType, type ResourceTypeName } from './content-type.ts';

export interface Initiator {
  type: 'parser' | 'script' | 'other';
  url?: string;
  lineNumber?: number;
  stackTrace?: StackFrame[];
}

/** Line and column count from 1. */
export interface StackFrame {
  functionName: string;
  url: string;
  lineNumber: number;
  columnNumber: number;
}

/** Who asked. A proxy knows nothing of this; a browser names the frame, and the loader of its document. */
export interface Origin {
  frameId?: string;
  loaderId?: string;
  documentURL?: string;
  initiator?: Initiator;
}

/** One exchange in the words of the protocol. Times are seconds since 1970, lengths are bytes. */
export class ExchangeEvents {
  #request: RequestRecord | undefined;

  constructor(
    readonly requestId: string,
    private readonly report: Report,
    private readonly origin: Origin = {},
  ) {}

  /** Said again with `redirectResponse`, it ends the hop before and begins the next. */
  requestWillBeSent(timestamp: number, request: RequestRecord, redirectResponse?: ResponseRecord): void {
    this.#request = request;
    this.report('Network.requestWillBeSent', {
      requestId: this.requestId,
      frameId: this.origin.frameId ?? '',
      loaderId: this.origin.loaderId ?? '',
      documentURL: this.origin.documentURL ?? '',
      request,
      timestamp,
      initiator: this.origin.initiator ?? { type: 'other' },
      redirectResponse,
    });
  }

  servedFromCache(): void {
    this.report('Network.requestServedFromCache', { requestId: this.requestId });
  }

  responseReceived(timestamp: number, response: ResponseRecord, type?: ResourceTypeName): void {
    this.report('Network.responseReceived', {
      requestId: this.requestId,
      frameId: this.origin.frameId ?? '',
      loaderId: this.origin.loaderId ?? '',
      timestamp,
      type: type ?? exchangeType(this.#request!, response),
      response,
    });
  }

  dataReceived(timestamp: number, dataLength: number, encodedDataLength: number): void {
    this.report('Network.dataReceived', {
      requestId: this.requestId,
      timestamp,
      dataLength,
      encodedDataLength,
    });
  }

  loadingFinished(timestamp: number): void {
    this.report('Network.loadingFinished', { requestId: this.requestId, timestamp });
  }

  loadingFailed(timestamp: number, errorText: string, canceled: boolean): void {
    this.report('Network.loadingFailed', { requestId: this.requestId, timestamp, errorText, canceled });
  }
}
