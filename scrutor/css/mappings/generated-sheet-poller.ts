import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { type LoadedResource, loadThroughPage, notModified } from '../../network/page/load-through-page.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { Workspace } from '../../workspace/workspace.ts';

/** Where the time at which a source was saved comes from: a folder of the workspace, or the server. */
export type SaveKind = 'folder' | 'network';

/** One save of a source. It counts until a newer one or a reset takes its place. */
interface Save {
  sourceURL: string;
  /** By the sheet's address. */
  timers: Map<string, number>;
}

/** The wait for one sheet to be generated anew. All times are in milliseconds. */
interface Wait {
  save: Save;
  sheetURL: string;
  /** When the source was changed, by the clock of whoever keeps the files. */
  sourceTime: number;
  deadline: number;
  previousPoll: number;
}

type PollOutcome = 'again' | 'stop' | { text: string };

const pollIntervalMs = 1000;
/** How long a preprocessor is given after a save. */
const pollPeriodMs = 30_000;

/** After a preprocessor's source has been saved, asks for the sheets made from it until they are newer than it. */
export class GeneratedSheetPoller {
  private readonly _saves = new Map<string, Save>();

  constructor(
    private readonly _workspace: Workspace,
    private readonly _onNewText: (sheetFile: UISourceCode, text: string) => void,
  ) {}

  follow(sourceURL: string, kind: SaveKind, sheetURLs: string[]): void {
    this._end(sourceURL);
    const save: Save = { sourceURL, timers: new Map() };
    this._saves.set(sourceURL, save);
    this._readSourceTime(sourceURL, kind, sourceTime => {
      if (sourceTime === undefined) return;
      const now = Date.now();
      for (const sheetURL of sheetURLs) {
        this._schedule({ save, sheetURL, sourceTime, deadline: now + pollPeriodMs, previousPoll: now });
      }
    });
  }

  reset(): void {
    for (const sourceURL of this._saves.keys()) this._end(sourceURL);
  }

  private _end(sourceURL: string): void {
    for (const timer of this._saves.get(sourceURL)?.timers.values() ?? []) clearTimeout(timer);
    this._saves.delete(sourceURL);
  }

  private _counts(save: Save): boolean {
    return this._saves.get(save.sourceURL) === save;
  }

  private _readSourceTime(url: string, kind: SaveKind, callback: (time: number | undefined) => void): void {
    if (kind === 'folder')
      this._workspace.uiSourceCodeForURL(url)?.requestMetadata(time => callback(time?.getTime()));
    else
      loadThroughPage(url, undefined, resource =>
        callback(resource ? lastModified(url, resource) : undefined),
      );
  }

  /** Polls keep their spacing; after a late answer the next one follows at once. */
  private _schedule(wait: Wait): void {
    const now = Date.now();
    if (!this._counts(wait.save) || now > wait.deadline) return;
    wait.previousPoll = Math.max(wait.previousPoll + pollIntervalMs, now);
    const timer = window.setTimeout(() => this._poll(wait), wait.previousPoll - now);
    wait.save.timers.set(wait.sheetURL, timer);
  }

  private _poll(wait: Wait): void {
    const file = this._workspace.uiSourceCodeForURL(wait.sheetURL);
    if (!file) {
      Velsor.log(UIString('%s resource missing. Please reload the page.', wait.sheetURL));
      return;
    }
    const poll = this._workspace.hasMappingForURL(wait.save.sourceURL) ? pollFolder : pollServer;
    poll(file, wait.sourceTime, outcome => {
      if (outcome === 'again') this._schedule(wait);
      else if (outcome !== 'stop' && this._counts(wait.save)) this._onNewText(file, outcome.text);
    });
  }
}

function pollServer(
  { url }: UISourceCode,
  sourceTime: number,
  callback: (outcome: PollOutcome) => void,
): void {
  // The header counts whole seconds, and the sheet may be written within the second of its source.
  const headers = { 'if-modified-since': new Date(sourceTime - 1000).toUTCString() };
  loadThroughPage(url, headers, resource => {
    if (!resource || resource.statusCode === notModified) {
      callback(resource ? 'again' : 'stop');
      return;
    }
    const time = lastModified(url, resource);
    if (time === undefined) callback('stop');
    else callback(time < sourceTime ? 'again' : { text: resource.content });
  });
}

function pollFolder(file: UISourceCode, sourceTime: number, callback: (outcome: PollOutcome) => void): void {
  file.requestMetadata(time => {
    if (!time || time.getTime() < sourceTime) callback('again');
    else file.requestOriginalContent(text => callback(text === null ? 'stop' : { text }));
  });
}

/** Without a time, the console says why nothing is reloaded. */
function lastModified(url: string, { headers }: LoadedResource): number | undefined {
  const time = Date.parse(headers.get('last-modified') ?? '');
  if (!Number.isNaN(time)) return time;
  Velsor.log(
    UIString(
      'The "Last-Modified" response header is missing or invalid for %s%s. The CSS auto-reload functionality will not work correctly.',
      url,
      headers.has('etag') ? UIString(', "ETag" response header found instead') : '',
    ),
  );
  return undefined;
}
