import { numberOf, oneOf, recordOf, textOf } from '../../protocol/foreign.ts';
import { type CallFrame, callFramesOf } from '../../runtime/console/console-message.ts';

/** Phases of an exchange: `requestTime` in seconds, the others in ms after it, -1 for what did not happen. */
export interface ResourceTiming {
  requestTime: number;
  proxyStart: number;
  proxyEnd: number;
  dnsStart: number;
  dnsEnd: number;
  connectStart: number;
  connectEnd: number;
  sslStart: number;
  sslEnd: number;
  sendStart: number;
  sendEnd: number;
  receiveHeadersEnd: number;
}

/** What made the page send a request. */
export interface Initiator {
  type: 'parser' | 'script' | 'other';
  url?: string;
  lineNumber?: number;
  stackTrace?: CallFrame[];
}

export interface WebSocketFrame {
  opcode: number;
  mask: boolean;
  payloadData: string;
  /** Seconds, as all times of a request. */
  time: number;
  /** Only on frames that the page sent. */
  sent?: true;
}

export interface WebSocketFrameError {
  errorMessage: string;
  time: number;
}

/** Nearly all exchanges of a proxy begin like this. */
const other: Initiator = { type: 'other' };

export function readInitiator(payload: unknown): Initiator {
  const { type, url, lineNumber, stackTrace } = recordOf<Initiator>(payload);
  const known = oneOf(type, ['parser', 'script']);
  if (!known) return other;
  return {
    type: known,
    url: textOf(url),
    lineNumber: numberOf(lineNumber, undefined),
    stackTrace: callFramesOf(stackTrace),
  };
}

/** None where the request would be left without times; a phase that is not reported did not happen. */
export function readTiming(payload: unknown): ResourceTiming | undefined {
  const timing = recordOf<ResourceTiming>(payload);
  const requestTime = numberOf(timing.requestTime, undefined);
  const receiveHeadersEnd = numberOf(timing.receiveHeadersEnd, undefined);
  if (requestTime === undefined || receiveHeadersEnd === undefined) return undefined;
  const sendStart = numberOf(timing.sendStart, -1);
  const sendEnd = numberOf(timing.sendEnd, -1);
  // The answer may come before all is sent.
  const isSentInTime = sendEnd >= sendStart && sendEnd <= receiveHeadersEnd;
  return {
    requestTime,
    proxyStart: numberOf(timing.proxyStart, -1),
    proxyEnd: numberOf(timing.proxyEnd, -1),
    dnsStart: numberOf(timing.dnsStart, -1),
    dnsEnd: numberOf(timing.dnsEnd, -1),
    connectStart: numberOf(timing.connectStart, -1),
    connectEnd: numberOf(timing.connectEnd, -1),
    sslStart: numberOf(timing.sslStart, -1),
    sslEnd: numberOf(timing.sslEnd, -1),
    sendStart,
    sendEnd: isSentInTime ? sendEnd : receiveHeadersEnd,
    receiveHeadersEnd,
  };
}
