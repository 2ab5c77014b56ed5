import { toISO8601Compact } from '../../foundation/text/dates.ts';
import { type OutputStream, writePieces } from '../../host/files/output-stream.ts';
import type { TimelineEvent } from './timeline-event.ts';

/** How much of a file is read or written in one task. */
export const TransferChunkLengthBytes = 5_000_000;

const separator = ',\n';

export function recordingFileName(date: Date): string {
  return `TimelineRawData-${toISO8601Compact(date)}.json`;
}

/** Writes a recording as one JSON list: the browser's version, then a record on each line. */
export class TimelineSaver {
  constructor(private readonly _stream: OutputStream) {}

  /** One chunk for each acknowledgement of the stream, which is closed at the end. The list must not change. */
  save(records: readonly TimelineEvent[], version: string): void {
    writePieces(this._stream, chunksOf(records, version));
  }
}

/** Whole records only; one that is longer than a chunk is a chunk of its own. */
function* chunksOf(records: readonly TimelineEvent[], version: string): Generator<string> {
  let pieces = [`[${JSON.stringify(version)}`];
  let length = pieces[0].length;
  for (const record of records) {
    const text = JSON.stringify(record);
    if (length + separator.length + text.length > TransferChunkLengthBytes) {
      yield pieces.join(separator);
      pieces = [''];
      length = 0;
    }
    pieces.push(text);
    length += separator.length + text.length;
  }
  yield `${pieces.join(separator)}]`;
}
