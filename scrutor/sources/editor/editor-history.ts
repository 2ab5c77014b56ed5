import type { Setting } from '../../foundation/settings/settings.ts';
import { TextRange, type TextRangeRecord } from '../../foundation/text/text-range.ts';
import { isRecord, recordsOf } from '../../protocol/foreign.ts';

/** A file that was viewed, and where the user was in it. */
export interface HistoryItem {
  /** The file's `uri`. */
  url: string;
  /** May run backwards. */
  selectionRange?: TextRangeRecord;
  /** The first visible line. */
  scrollLineNumber?: number;
}

/** The number of files that are stored: the latest ones. */
export const maximalPreviouslyViewedFilesCount = 30;

/** Files with a name of this length, data addresses as a rule, are remembered but not stored. */
const serializableUrlLengthLimit = 4096;

/** Every key moves the caret: what changes within this time, in ms, is written once. */
const writeDelay = 100;

/** The files that were viewed, the latest first, kept in a setting. */
export class EditorHistory {
  /** By `url`, in their order. */
  private _items = new Map<string, HistoryItem>();
  private _writeTimer: number | undefined;

  constructor(private readonly _setting: Setting<HistoryItem[]>) {
    for (const { url, selectionRange, scrollLineNumber } of recordsOf<HistoryItem>(_setting.get()) ?? []) {
      if (typeof url !== 'string' || this._items.has(url)) continue;
      this._items.set(url, {
        url,
        selectionRange: isRange(selectionRange) ? selectionRange : undefined,
        scrollLineNumber: isIndex(scrollLineNumber) ? scrollLineNumber : undefined,
      });
    }
    window.addEventListener('pagehide', () => {
      if (this._writeTimer !== undefined) this._write();
    });
  }

  has(url: string): boolean {
    return this._items.has(url);
  }

  isLatest(url: string): boolean {
    return this._items.keys().next().value === url;
  }

  urls(): string[] {
    return [...this._items.keys()];
  }

  selectionRange(url: string): TextRange | undefined {
    const range = this._items.get(url)?.selectionRange;
    return range && TextRange.fromObject(range);
  }

  scrollLineNumber(url: string): number | undefined {
    return this._items.get(url)?.scrollLineNumber;
  }

  /** Ignored for a file that is not in the history, like the next one. */
  updateSelectionRange(url: string, range: TextRange): void {
    this._change(url, { selectionRange: range.serializeToObject() });
  }

  updateScrollLineNumber(url: string, scrollLineNumber: number): void {
    this._change(url, { scrollLineNumber });
  }

  /** Puts these files in front; the others follow as they stood. */
  update(urls: string[]): void {
    const front = urls.map(url => [url, this._items.get(url) ?? { url }] as const);
    this._items = new Map([...front, ...this._items]);
    this._save();
  }

  remove(url: string): void {
    this._items.delete(url);
    this._save();
  }

  private _change(url: string, change: Partial<HistoryItem>): void {
    const item = this._items.get(url);
    if (!item) return;
    Object.assign(item, change);
    this._save();
  }

  private _save(): void {
    this._writeTimer ??= window.setTimeout(() => this._write(), writeDelay);
  }

  private _write(): void {
    clearTimeout(this._writeTimer);
    this._writeTimer = undefined;
    const stored = [...this._items.values()]
      .filter(({ url }) => url.length < serializableUrlLengthLimit)
      .slice(0, maximalPreviouslyViewedFilesCount);
    this._setting.set(
      stored.map(({ url, selectionRange, scrollLineNumber }) => ({ url, selectionRange, scrollLineNumber })),
    );
  }
}

function isRange(value: unknown): value is TextRangeRecord {
  return (
    isRecord(value) && [value.startLine, value.startColumn, value.endLine, value.endColumn].every(isIndex)
  );
}

function isIndex(value: unknown): value is number {
  return typeof value === 'number' && Number.isInteger(value) && value >= 0;
}
