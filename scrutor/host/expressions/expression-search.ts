import { postTask } from '../post-task.ts';
import { runInSlices } from '../slices.ts';
import {
  type ExpressionWork,
  type Findings,
  reportsOf,
  type TaskName,
  type WorkReport,
} from './expression-work.ts';

export interface ExpressionResult<Finding> {
  /** For each text, in its order, what was found in it. */
  found: (Finding[] | undefined)[];
  /** Places of the texts that were not searched to their end: there may be more in them. */
  unsearched: number[];
}

interface Search {
  work: ExpressionWork;
  callback(result: ExpressionResult<never>): void;
  /** None until the first sign of life. */
  progress?: { found: unknown[][]; isSearched: boolean[] };
}

/** How long an expression may take for all texts of a search, in ms. */
const longestSearch = 2000;

/** How long the worker may take to come from the phone, in ms. */
const longestStart = 10_000;

/** What the window's own thread looks at in a long text, in characters: a tenth of a second for a bad expression. */
const longestTextHere = 10_000;

/**
 * Runs the expressions that users type. One that suits its text badly takes minutes, or for ever, and the window's
 * thread could neither end nor interrupt it: so it runs in a worker, which is given up when it takes too long.
 * Searches are answered in the order of their calls, and never before the call returns.
 */
export class ExpressionSearch {
  /** The first one is running. */
  private readonly _searches: Search[] = [];
  private _worker: Worker | undefined;
  private _stopHere: (() => void) | undefined;
  private _clock: number | undefined;

  /** Returns what cancels the search; the callback is then never called. */
  run<Name extends TaskName>(
    task: Name,
    regex: RegExp,
    texts: readonly string[],
    callback: (result: ExpressionResult<Findings[Name]>) => void,
    replacement?: string,
  ): () => void {
    const search: Search = { work: { task, regex, texts, replacement }, callback };
    this._searches.push(search);
    if (this._searches.length === 1) this._start();
    return () => {
      const place = this._searches.indexOf(search);
      if (place < 0) return;
      this._searches.splice(place, 1);
      if (place > 0) return;
      this._stop();
      this._start();
    };
  }

  private _start(): void {
    const search = this._searches.at(0);
    if (!search) return;
    this._setClock(longestStart);
    try {
      this._worker ??= this._createWorker();
      this._worker.postMessage(search.work);
    } catch {
      postTask(() => this._searchHere(search));
    }
  }

  private _createWorker(): Worker {
    const worker = new Worker(new URL('./expression-worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<WorkReport | null>) => {
      if (data) this._take(data);
      else this._finish();
    };
    worker.onerror = () => {
      this._stop();
      this._searchHere(this._searches.at(0));
    };
    return worker;
  }

  /** For browsers that block workers. Nothing ends an expression here that is busy with a text, so it sees less of it. */
  private _searchHere(search: Search | undefined): void {
    if (!search || search !== this._searches.at(0)) return;
    search.progress = undefined;
    const { texts } = search.work;
    const work = { ...search.work, texts: texts.map(text => text.slice(0, longestTextHere)) };
    const take = ({ findings, searched }: WorkReport) =>
      this._take({ findings, searched: searched.filter(text => texts[text].length <= longestTextHere) });
    const takeAll = function* () {
      for (const report of reportsOf(work)) yield take(report);
    };
    this._stopHere = runInSlices(takeAll(), () => this._finish());
  }

  private _take({ findings, searched }: WorkReport): void {
    const search = this._searches[0];
    if (!search.progress) this._setClock(longestSearch);
    search.progress ??= { found: [], isSearched: [] };
    const { found, isSearched } = search.progress;
    for (const [text, finding] of findings) {
      found[text] ??= [];
      found[text].push(finding);
    }
    for (const text of searched) isSearched[text] = true;
  }

  private _setClock(time: number): void {
    clearTimeout(this._clock);
    this._clock = window.setTimeout(() => {
      this._stop();
      this._finish();
    }, time);
  }

  private _finish(): void {
    clearTimeout(this._clock);
    const { work, callback, progress } = this._searches.shift()!;
    this._start();
    callback({
      found: (progress?.found ?? []) as never[][],
      unsearched: [...work.texts.keys()].filter(text => !progress?.isSearched[text]),
    });
  }

  private _stop(): void {
    clearTimeout(this._clock);
    this._worker?.terminate();
    this._worker = undefined;
    this._stopHere?.();
    this._stopHere = undefined;
  }
}
