import { CompositeProgress, type Progress, type SubProgress } from '../../foundation/progress.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { OutputStream } from '../../host/files/output-stream.ts';
import type { NetworkRequest } from '../request/network-request.ts';
import { BodyCollector } from './body-collector.ts';
import { harText } from './har-text.ts';

/** In characters. Each chunk waits until the one before it is written. */
const chunkLength = 100_000;

/** Requests without their body that are named to the user; a long day may leave thousands. */
const maxNamed = 20;

/** Saves requests as an HTTP archive (HAR 1.2) with their bodies. One writer serves one export. */
export class HARWriter {
  /**
   * Returns at once. What bodies are missing is said when the file is written. Once the progress is canceled the
   * stream is closed and gets no more text.
   */
  write(stream: OutputStream, requests: readonly NetworkRequest[], progress: Progress): void {
    const composite = new CompositeProgress(progress);
    const writing = composite.createSubProgress();
    const bodies = new BodyCollector(requests);
    const write = () => writeText(stream, requests, bodies, writing);
    if (bodies.isComplete()) write();
    else bodies.collect(composite.createSubProgress(), write);
  }
}

function writeText(
  stream: OutputStream,
  requests: readonly NetworkRequest[],
  bodies: BodyCollector,
  progress: SubProgress,
): void {
  progress.setTitle(UIString('Writing file…'));
  // Before the end nobody knows the length, so the progress counts pieces: one for each request and two more.
  progress.setTotalWork(requests.length + 2);
  let body: Awaited<ReturnType<BodyCollector['take']>>;
  const pieces = harText(requests, () => body);
  /** Behind the piece that stands before the entries. */
  let next = -1;
  let text = '';

  const writeNextChunk = async (_stream: OutputStream, error?: string) => {
    if (error || progress.isCanceled()) {
      finish(error);
      return;
    }
    try {
      while (text.length < chunkLength) {
        const request = requests[next++];
        if (request) body = await bodies.take(request);
        const piece = pieces.next();
        if (piece.done) break;
        text += piece.value;
        progress.worked();
      }
      // Canceling has ended the file, perhaps while a body was read.
      if (!text || progress.isCanceled()) {
        finish();
        return;
      }
      const end = chunkEnd(text);
      const chunk = text.slice(0, end);
      text = text.slice(end);
      stream.write(chunk, writeNextChunk);
    } catch (failure) {
      finish(String(failure));
    }
  };

  const finish = (error?: string) => {
    stream.close();
    progress.done();
    const name = stream.fileName ?? 'HAR';
    if (error) Velsor.log(UIString('Failed to write %s: %s', name, error), 'error', true);
    else if (!progress.isCanceled() && bodies.missing.length) sayWhatIsMissing(name, bodies.missing);
  };

  writeNextChunk(stream);
}

function sayWhatIsMissing(fileName: string, requests: readonly NetworkRequest[]): void {
  const addresses = requests.slice(0, maxNamed).map(({ url }) => url);
  const rest = requests.length - addresses.length;
  if (rest) addresses.push(UIString('… and %d more', rest));
  const text = UIString(
    '%s lacks these response bodies: %d. The comment in each entry says why.',
    fileName,
    requests.length,
  );
  // The sentence stands last, where the console scrolls to.
  Velsor.log([...addresses, text].join('\n'), 'warning', true);
}

/** Each chunk is encoded by itself: a pair of surrogates must stay together. */
function chunkEnd(text: string): number {
  if (text.length <= chunkLength) return text.length;
  const last = text.charCodeAt(chunkLength - 1);
  return last >= 0xd800 && last < 0xdc00 ? chunkLength - 1 : chunkLength;
}
