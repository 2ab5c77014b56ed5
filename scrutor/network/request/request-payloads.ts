import type { CallFrame } from '../../runtime/console-message.ts';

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
