import type { ScrutorFrontendHostAPI } from './frontend-host.ts';
import { isWebAddress } from './links.ts';

/** The host of a browser that embeds the front-end: it takes some operations as messages, and acknowledges them. */
export interface MessageBasedHost extends ScrutorFrontendHostAPI {
  lastCallId: number;
  _callbacks: (((error: string | null) => void) | undefined)[];
  embedderMessageAck(id: number, error: string | null): void;
}

const sentAsMessages = [
  'addFileSystem',
  'append',
  'bringToFront',
  'closeWindow',
  'indexPath',
  'moveWindowBy',
  'openInNewTab',
  'removeFileSystem',
  'requestFileSystems',
  'requestSetDockSide',
  'save',
  'searchInPath',
  'setContentsInsets',
  'stopIndexing',
] as const satisfies (keyof ScrutorFrontendHostAPI)[];

/** Replaces the operations that the embedder takes as messages. */
export function useMessages(host: ScrutorFrontendHostAPI): MessageBasedHost {
  const messageBased = Object.assign(host, {
    lastCallId: 0,
    _callbacks: [] as MessageBasedHost['_callbacks'],
    embedderMessageAck(id: number, error: string | null) {
      const callback = messageBased._callbacks[id];
      delete messageBased._callbacks[id];
      callback?.(error);
    },
  });
  for (const name of sentAsMessages) {
    messageBased[name] = (...args: unknown[]) => dispatchMethodByName(messageBased, name, args);
  }
  const { openInNewTab } = messageBased;
  // The embedder may open what a page cannot: the user's own files, or a program for the address's scheme.
  messageBased.openInNewTab = url => {
    if (isWebAddress(url)) openInNewTab(url);
  };
  return messageBased;
}

/** A function that stands last is called with the acknowledgement. */
function dispatchMethodByName(host: MessageBasedHost, method: string, args: unknown[]): void {
  const id = ++host.lastCallId;
  const callback = args.at(-1);
  if (typeof callback === 'function') host._callbacks[id] = callback as (error: string | null) => void;
  const params = typeof callback === 'function' ? args.slice(0, -1) : args;
  host.sendMessageToEmbedder!(JSON.stringify({ id, method, params }));
}
