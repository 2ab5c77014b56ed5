import type { SubProgress } from '../../foundation/progress.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { type FetchedContent, longestFetch } from '../body/body.ts';
import type { NetworkRequest } from '../request/network-request.ts';
import { resourceTypes } from '../resource-type.ts';
import { notEnded } from './har-entry.ts';

/** Bodies that are asked for at the same time: enough to keep a phone's link busy, and it stays usable. */
const maxFetches = 6;

/** After so many silences in a row the phone has stopped answering, and is not asked for the rest. */
const maxSilences = 2;

/**
 * In characters. A longer text waits in a blob, which the browser keeps outside the window's memory, and may move to the
 * disk. Shorter ones are no burden, but a blob for each would be.
 */
const longText = 1000;

/**
 * In bytes, of what is fetched. Chromium and Node.js hold no text above 512 MB: a larger archive would be saved, and open
 * nowhere.
 */
const mostFetched = 400_000_000;

interface WaitingBody {
  text: string | Blob;
  isEncoded: boolean;
}

/** The bodies for one archive. The requests keep none of those that are fetched here, so they go with the archive. */
export class BodyCollector {
  /** The requests whose body the archive does without, though there was one. */
  readonly missing: NetworkRequest[] = [];
  /** The body, or why there is none; nothing for what nobody has asked for. */
  private readonly _bodies = new Map<NetworkRequest, WaitingBody | string>();
  private readonly _onTheirWay = new Set<NetworkRequest>();
  private _waiting: NetworkRequest[] = [];
  private _silences = 0;
  /** In bytes, of the bodies that have been fetched. */
  private _fetched = 0;
  private _timer: number | undefined;

  constructor(private readonly _requests: readonly NetworkRequest[]) {
    for (const request of _requests) {
      const { content: text, contentEncoded: isEncoded } = request;
      // Who clears the list meanwhile takes it from the request.
      if (text !== undefined) this._bodies.set(request, { text, isEncoded });
    }
  }

  /** Whether any has to be fetched. */
  isComplete(): boolean {
    return !this._requests.some(this._isWanted, this);
  }

  /** Calls back once, at once when the progress is canceled. A body that never comes holds up no other. */
  collect(progress: SubProgress, done: () => void): void {
    progress.setTitle(UIString('Collecting content…'));
    let total = 0;
    let isOver = false;
    const goOn = () => {
      if (isOver) return;
      // What has finished meanwhile is written as finished, so it needs its body.
      if (!this._waiting.length && !this._onTheirWay.size) {
        this._waiting = this._requests.filter(this._isWanted, this).reverse();
        total += this._waiting.length;
        progress.setTotalWork(total);
      }
      while (this._waiting.length && this._onTheirWay.size < maxFetches) {
        this._fetch(this._waiting.pop()!, goOn);
      }
      progress.setWorked(total - this._waiting.length - this._onTheirWay.size);
      if (this._onTheirWay.size) this._watch(goOn);
      else finish();
    };
    const finish = () => {
      if (isOver) return;
      isOver = true;
      clearTimeout(this._timer);
      progress.done();
      done();
    };
    // An answer that could notice it may never come.
    progress.addEventListener('Canceled', finish);
    goOn();
  }

  /** Hands the body over, or says why the archive lacks it; neither where there was none. */
  async take(request: NetworkRequest): Promise<FetchedContent | string | undefined> {
    const body = this._bodies.get(request);
    if (typeof body === 'object') {
      this._bodies.delete(request);
      const { text, isEncoded } = body;
      return { text: typeof text === 'string' ? text : await text.text(), isEncoded };
    }
    const { type, isBodiless, finished, resourceSize } = request;
    if (type === resourceTypes.WebSocket || isBodiless || !(finished || resourceSize)) return undefined;
    this.missing.push(request);
    return body ?? notEnded();
  }

  private _isWanted(request: NetworkRequest): boolean {
    return request.finished && request.type !== resourceTypes.WebSocket && !this._bodies.has(request);
  }

  private _fetch(request: NetworkRequest, answered: () => void): void {
    if (this._fetched > mostFetched) {
      this._bodies.set(request, UIString('Most browsers could not open a larger file.'));
      return;
    }
    this._onTheirWay.add(request);
    this._bodies.set(request, noAnswer());
    request.fetchContent((refusal, body) => {
      const kept = body && waiting(body);
      if (kept) this._fetched += typeof kept.text === 'string' ? kept.text.length : kept.text.size;
      // Also one that comes after all.
      this._bodies.set(request, kept ?? refusal!);
      this._onTheirWay.delete(request);
      this._silences = 0;
      answered();
    });
  }

  private _watch(goOn: () => void): void {
    clearTimeout(this._timer);
    let bytes = 0;
    for (const { bodySize } of this._onTheirWay) bytes += bodySize;
    const giveUp = () => {
      this._onTheirWay.clear();
      if (++this._silences === maxSilences) {
        for (const request of this._waiting.splice(0)) this._bodies.set(request, noAnswer());
      }
      goOn();
    };
    this._timer = window.setTimeout(giveUp, longestFetch(bytes));
  }
}

function waiting({ text, isEncoded }: FetchedContent): WaitingBody {
  // A blob would replace half a pair of surrogates.
  const fitsBlob = text.length > longText && text.isWellFormed();
  // Reading a blob as text drops one byte order mark; files of tables begin with one of their own.
  return { text: fitsBlob ? new Blob(['\ufeff', text]) : text, isEncoded };
}

function noAnswer(): string {
  return UIString('The phone has not answered.');
}
