import { Velsor } from '../../foundation/velsor.ts';
import { NetworkAgent } from '../../protocol/agents.ts';
import { incompleteReply, isRecord, numberOf, textOf } from '../../protocol/foreign.ts';

export interface LoadedResource {
  statusCode: number;
  /** By their names in small letters. */
  headers: Map<string, string>;
  /** Empty with the status 304. */
  content: string;
}

export const notModified = 304;

/** Has the backend fetch a text as the inspected page would. A failure answers null and its reason, which the log has, too. */
export function loadThroughPage(
  url: string,
  requestHeaders: Record<string, string> | undefined,
  callback: (resource: LoadedResource | null, failure?: string) => void,
): void {
  const take = (error: string | null, status?: unknown, headers?: unknown, content?: unknown) => {
    const statusCode = numberOf(status, 0);
    const isComplete = typeof content === 'string' || statusCode === notModified;
    const failure =
      error ?? (statusCode >= 400 ? `HTTP status code: ${statusCode}` : !isComplete && incompleteReply);
    if (failure) {
      console.error(`Could not load content for ${url} : ${failure}`);
      callback(null, failure);
      return;
    }
    callback({ statusCode, headers: headersOf(headers), content: textOf(content) });
  };
  const frameId = Velsor.resourceTreeModel.mainFrame?.id ?? '';
  NetworkAgent.loadResourceForFrontend(frameId, url, requestHeaders, take);
}

/** Of several with one name the first. */
function headersOf(payload: unknown): Map<string, string> {
  const entries = isRecord(payload) ? Object.entries(payload).reverse() : [];
  return new Map(entries.map(([name, value]) => [name.toLowerCase(), textOf(value)]));
}
