import type { Progress } from '../../foundation/progress.ts';
import { findBalancedCurlyBrackets } from '../../foundation/text/balanced-braces.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { ChunkedReader, OutputStreamDelegate } from '../../host/files/chunked-reader.ts';
import type { OutputStream } from '../../host/files/output-stream.ts';
import { isTimelineEvent, type TimelineEvent } from './timeline-event.ts';
import type { TimelineModel } from './timeline-model.ts';

/**
 * Takes the text of a recording in chunks, cuts it behind the last whole record and fills the model. What the model
 * held goes only when the first record of the file has proved sound.
 */
export class TimelineModelLoader implements OutputStream {
  /** Text that is not parsed yet. */
  private _buffer = '';
  private _firstChunk = true;
  private _hasTakenRecords = false;

  /** `_finish` ends the load when the loader has cancelled the reader, which then reports nothing more. */
  constructor(
    private readonly _model: TimelineModel,
    private readonly _reader: Pick<ChunkedReader, 'cancel'>,
    private readonly _finish: () => void,
  ) {}

  write(chunk: string): void {
    const begins = !this._firstChunk || /^\s*(\[|$)/.test(this._buffer + chunk);
    const records = begins && (this._takeByLines(chunk) ?? this._takeByBraces(chunk));
    if (!records) {
      this._giveUp();
      return;
    }
    if (records.length && !this._hasTakenRecords) {
      this._hasTakenRecords = true;
      this._model.reset(true);
    }
    for (const record of records) this._model._addRecord(record);
  }

  /** Of a file that is cut short the whole records stay. */
  close(): void {
    if (!this._parse(this._buffer)) reportMalformed();
  }

  /**
   * Counting the braces of a whole chunk takes half as long as parsing it. In a saved file each record has a line,
   * so the last line is enough; where that misleads, what lies before the cut does not parse.
   */
  private _takeByLines(chunk: string): TimelineEvent[] | undefined {
    const lastLine = chunk.lastIndexOf('},\n{') + 1;
    if (!lastLine) return undefined;
    const cut = endOfLastObject(chunk, lastLine);
    return this._take(this._buffer + chunk.slice(0, cut), chunk.slice(cut));
  }

  private _takeByBraces(chunk: string): TimelineEvent[] | undefined {
    const text = this._buffer + chunk;
    const cut = endOfLastObject(text, 0);
    if (cut) return this._take(text.slice(0, cut), text.slice(cut));
    this._buffer = text;
    return [];
  }

  /** Changes nothing when the text does not parse. */
  private _take(text: string, rest: string): TimelineEvent[] | undefined {
    const records = this._parse(`${text}]`);
    if (!records) return undefined;
    this._firstChunk = false;
    this._buffer = rest;
    return records;
  }

  /** Element 0 of the file is its version, whatever it holds; before a later chunk a 0 stands in for it. */
  private _parse(text: string): TimelineEvent[] | undefined {
    let list: unknown;
    try {
      list = JSON.parse(this._firstChunk ? text : `[0 ${text}`);
    } catch {
      return undefined;
    }
    if (!Array.isArray(list)) return undefined;
    const records = list.slice(1);
    return records.every(isTimelineEvent) ? records : undefined;
  }

  private _giveUp(): void {
    reportMalformed();
    if (this._hasTakenRecords) this._model.reset();
    this._reader.cancel();
    this._finish();
  }
}

/** Shows how far a load is, and discards what it has brought when it is cancelled or the file cannot be read. */
export class TimelineModelLoadFromFileDelegate implements OutputStreamDelegate {
  constructor(
    private readonly _progress: Progress,
    private readonly _finish: () => void,
    private readonly _discard: () => void,
  ) {}

  onTransferStarted(): void {
    this._progress.setTitle(UIString('Loading…'));
  }

  onChunkTransferred(reader: ChunkedReader): void {
    if (this._progress.isCanceled()) {
      reader.cancel();
      this._finish();
      this._discard();
    } else if (reader.fileSize()) {
      this._progress.setTotalWork(reader.fileSize());
      this._progress.setWorked(reader.loadedSize());
    }
  }

  onTransferFinished(): void {
    this._finish();
  }

  onError(reader: ChunkedReader, error: Error): void {
    this._finish();
    this._discard();
    if (error.name !== 'AbortError') Velsor.showErrorMessage(readErrorMessage(error, reader.fileName()));
  }
}

/** `from` when no whole object follows it. */
function endOfLastObject(text: string, from: number): number {
  let cut = from;
  for (let end = from; end !== -1; end = findBalancedCurlyBrackets(text, cut)) cut = end;
  return cut;
}

function reportMalformed(): void {
  Velsor.showErrorMessage(UIString('Malformed timeline data.'));
}

function readErrorMessage(error: Error, fileName: string): string {
  if (error.name === 'NotFoundError') return UIString('File "%s" not found.', fileName);
  if (error.name === 'NotReadableError') return UIString('File "%s" is not readable', fileName);
  return UIString('An error occurred while reading the file "%s"', fileName);
}
