import type { ResourceTiming } from '../scrutor/network/request/request-payloads.ts';
import type { DomainName, Registry } from '../scrutor/protocol/registry.ts';

export type EventName = {
  [Domain in DomainName]: `${Domain}.${keyof Registry[Domain]['events'] & string}`;
}[DomainName];

/** Sends one event to whoever is to hear it. */
export type Report = (method: EventName, params: object) => void;

/** By name, in the order of the wire; the values of a repeated header are joined by line feeds. */
export type Headers = Record<string, string>;

export interface RequestRecord {
  url: string;
  method: string;
  headers: Headers;
  postData?: string;
}

export interface ResponseRecord {
  url: string;
  status: number;
  statusText: string;
  headers: Headers;
  headersText: string;
  mimeType: string;
  requestHeaders: Headers;
  requestHeadersText: string;
  connectionId: number;
  fromDiskCache: boolean;
  timing?: ResourceTiming;
}

export interface BodyRecord {
  body: string;
  base64Encoded: boolean;
}

export interface ConnectionEntry {
  type: string;
  /** As the kernel numbers them: 1 established, 6 waiting, 10 listening … */
  statecode: number;
  laddress: string;
  lport: number;
  raddress: string;
  rport: number;
  rhost: string;
  uid: number;
  namespace: string;
  namespaces?: string[];
}

export interface LogEntry {
  level: LogLevel;
  time: string;
  pid: number;
  tid: number;
  tag: string;
  text: string;
}

export type LogLevel = 'D' | 'I' | 'W' | 'E';
