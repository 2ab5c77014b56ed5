import { displayNameForURL } from '../page/url-display.ts';
import type { NetworkRequest } from './network-request.ts';

export const InitiatorType = {
  Other: 'other',
  Parser: 'parser',
  Redirect: 'redirect',
  Script: 'script',
} as const;

export interface InitiatorInfo {
  type: (typeof InitiatorType)[keyof typeof InitiatorType];
  url: string;
  /** The short name of `url`. */
  source: string;
  /** From 1, as the backend counts; minus infinity when unknown, so that it sorts first. */
  lineNumber: number;
  columnNumber: number;
}

/** One record for nearly all requests of a proxy. */
const other: InitiatorInfo = {
  type: InitiatorType.Other,
  url: '',
  source: '',
  lineNumber: Number.NEGATIVE_INFINITY,
  columnNumber: Number.NEGATIVE_INFINITY,
};

/** Why the request was made. A redirect takes precedence over what the backend says. */
export function initiatorInfo({ initiator, redirectSource }: NetworkRequest): InitiatorInfo {
  if (redirectSource) return describe(InitiatorType.Redirect, redirectSource.url);
  if (initiator?.type === 'parser') {
    return describe(InitiatorType.Parser, initiator.url, initiator.lineNumber);
  }
  const frame = initiator?.type === 'script' ? initiator.stackTrace?.[0] : undefined;
  if (frame?.url) return describe(InitiatorType.Script, frame.url, frame.lineNumber, frame.columnNumber);
  return other;
}

function describe(
  type: InitiatorInfo['type'],
  url = '',
  lineNumber = Number.NEGATIVE_INFINITY,
  columnNumber = Number.NEGATIVE_INFINITY,
): InitiatorInfo {
  return { type, url, source: displayNameForURL(url), lineNumber, columnNumber };
}
