import { CompositeProgress, type Progress, type SubProgress } from '../../foundation/progress.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { OutputStream } from '../../host/files/output-stream.ts';
import type { NetworkRequest } from '../request/network-request.ts';
import { resourceTypes } from '../resource-type.ts';
import { harText } from './har-text.ts';

/** In characters. Each chunk waits until the one before it is written. */
const chunkLength = 100_000;

/** Bodies that are asked for at the same time: enough to keep a phone's link busy, and it stays usable. */
const maxFetches = 6;

/** Saves requests as an HTTP archive (HAR 1.2) with their bodies. One writer serves one export. */
export class HARWriter {
  /**
   * Returns at once. A body that cannot be had is left out. Once the progress is canceled the stream is closed
   * and gets no more text.
   */
  write(stream: OutputStream, requests: readonly NetworkRequest[], progress: Progress): void {
    const composite = new CompositeProgress(progress);
    const writing = composite.createSubProgress();
    const write = () => writeText(stream, requests, writing);
    if (requests.some(lacksContent)) collectContent(requests, composite.createSubProgress(), write);
    else write();
  }
}

function lacksContent({ content, finished, type }: NetworkRequest): boolean {
  return content === undefined && finished && type !== resourceTypes.WebSocket;
}

function collectContent(requests: readonly NetworkRequest[], progress: SubProgress, done: () => void): void {
  progress.setTitle(UIString('Collecting content…'));
  let missing: NetworkRequest[] = [];
  let next = 0;
  let answered = 0;
  let isOver = false;
  // Again after the last answer: what has finished meanwhile is written as finished, so it needs its body.
  const fetchMissing = () => {
    missing = missing.concat(requests.filter(lacksContent));
    if (answered === missing.length) {
      finish();
      return;
    }
    progress.setTotalWork(missing.length);
    for (let i = 0; i < maxFetches; i++) fetchNext();
  };
  const fetchNext = () => {
    if (next < missing.length) missing[next++].requestContent(take);
  };
  const take = () => {
    if (isOver) return;
    progress.worked();
    if (++answered < missing.length) fetchNext();
    else fetchMissing();
  };
  const finish = () => {
    isOver = true;
    progress.done();
    done();
  };
  // At once: an answer that could notice it may never come.
  progress.addEventListener('Canceled', () => {
    if (!isOver) finish();
  });
  fetchMissing();
}

function writeText(stream: OutputStream, requests: readonly NetworkRequest[], progress: SubProgress): void {
  progress.setTitle(UIString('Writing file…'));
  // Before the end nobody knows the length, so the progress counts pieces: one for each request and two more.
  progress.setTotalWork(requests.length + 2);
  const pieces = harText(requests);
  let text = '';

  const writeNextChunk = (_stream: OutputStream, error?: string) => {
    if (error || progress.isCanceled()) {
      finish(error);
      return;
    }
    try {
      while (text.length < chunkLength) {
        const piece = pieces.next();
        if (piece.done) break;
        text += piece.value;
        progress.worked();
      }
      if (!text) {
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
    if (!error) return;
    Velsor.log(UIString('Failed to write %s: %s', stream.fileName ?? 'HAR', error), 'error', true);
  };

  writeNextChunk(stream);
}

/** Each chunk is encoded by itself: a pair of surrogates must stay together. */
function chunkEnd(text: string): number {
  if (text.length <= chunkLength) return text.length;
  const last = text.charCodeAt(chunkLength - 1);
  return last >= 0xd800 && last < 0xdc00 ? chunkLength - 1 : chunkLength;
}
