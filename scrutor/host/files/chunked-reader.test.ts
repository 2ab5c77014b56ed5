/*
 * Runs the file reader and the URL reader against recorders and compares the whole sequence of
 * writes and reports. A recorder serves as both output and delegate, so one list shows how the two
 * interleave, and its promise resolves on finish or error. A cancelled reader should come to
 * neither, which is why that test waits for other readers instead.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ChunkedFileReader, type ChunkedReader, ChunkedXHRReader } from './chunked-reader.ts';
import type { OutputStream } from './output-stream.ts';

afterEach(() => vi.restoreAllMocks());

/** Writes down everything that a reader does; `settled` once nothing more is to come. */
function makeRecorder(onWrite?: () => void) {
  const calls: string[] = [];
  let settle: () => void;
  const settled = new Promise<void>(resolve => {
    settle = resolve;
  });
  const output: OutputStream = {
    write: text => {
      // Noted before `onWrite` runs, so the write that leads to a cancellation is in the list.
      calls.push(`write ${text}`);
      onWrite?.();
    },
    close: () => calls.push('close'),
  };
  const delegate = {
    onTransferStarted: () => calls.push('started'),
    onChunkTransferred: (reader: ChunkedReader) => calls.push(`${reader.loadedSize()}/${reader.fileSize()}`),
    onTransferFinished: () => {
      calls.push('finished');
      settle();
    },
    onError: (_reader: ChunkedReader, error: Error) => {
      calls.push(error.name);
      settle();
    },
  };
  return { calls, output, delegate, settled };
}

test('a file comes in pieces, characters whole', async () => {
  const { calls, output, delegate, settled } = makeRecorder();
  // The euro sign takes three bytes, so the first 8 bytes end inside it: 7 digits are written, 8
  // bytes are counted, and the sign comes whole with the next piece.
  new ChunkedFileReader(new File(['0123456€89'], 'a'), 8, delegate).start(output);
  await settled;
  expect(calls).toEqual(['started', 'write 0123456', '8/12', 'write €89', '12/12', 'close', 'finished']);
});

test('an empty file is one empty piece', async () => {
  const { calls, output, delegate, settled } = makeRecorder();
  new ChunkedFileReader(new File([], 'a'), 8, delegate).start(output);
  await settled;
  expect(calls).toEqual(['started', 'write ', '0/0', 'close', 'finished']);
});

test('nothing follows once a reader is cancelled', async () => {
  const file = new File(['0123456789'], 'a');
  const url = URL.createObjectURL(file);
  let bothCancelled: () => void;
  let cancelled = 0;
  const recorders = [0, 1].map(index =>
    makeRecorder(() => {
      readers[index].cancel();
      if (++cancelled === 2) bothCancelled();
    }),
  );
  const readers = [
    new ChunkedFileReader(file, 4, recorders[0].delegate),
    new ChunkedXHRReader(url, recorders[1].delegate),
  ];
  readers.forEach((reader, index) => {
    reader.start(recorders[index].output);
  });
  // Relies on the writes coming later than the starts, since `bothCancelled` is set only here.
  await new Promise<void>(resolve => (bothCancelled = resolve));
  // Whoever begins only now comes to its end after them.
  const later = [makeRecorder(), makeRecorder()];
  new ChunkedFileReader(file, 4, later[0].delegate).start(later[0].output);
  new ChunkedXHRReader(url, later[1].delegate).start(later[1].output);
  await Promise.all(later.map(({ settled }) => settled));
  expect(recorders.map(({ calls }) => calls)).toEqual([
    ['started', 'write 0123'],
    ['started', 'write 0123456789'],
  ]);
  URL.revokeObjectURL(url);
});

test('a URL is read as it comes; an error page is an error', async () => {
  const bytes = new TextEncoder().encode('1€2');
  const body = new ReadableStream({
    start(controller) {
      // The cuts fall after the first and second byte of the euro sign, so the middle piece
      // completes no character and should cause neither a write nor a report.
      for (const piece of [bytes.slice(0, 2), bytes.slice(2, 3), bytes.slice(3)]) controller.enqueue(piece);
      controller.close();
    },
  });
  const fetch = vi.spyOn(window, 'fetch');
  fetch.mockResolvedValueOnce(new Response(body, { headers: { 'Content-Length': '5' } }));
  const good = makeRecorder();
  new ChunkedXHRReader('/recording', good.delegate).start(good.output);
  await good.settled;
  // The loaded count follows the characters written, 1 and then 3, while the total of 5 is the
  // byte length from the header.
  expect(good.calls).toEqual(['started', 'write 1', '1/5', 'write €2', '3/5', 'close', 'finished']);

  // `fetch` resolves for a 404 as well, so the error has to come from the status, and the page's
  // text must not be written.
  fetch.mockResolvedValueOnce(new Response('Not found', { status: 404 }));
  const missing = makeRecorder();
  new ChunkedXHRReader('/missing', missing.delegate).start(missing.output);
  await missing.settled;
  expect(missing.calls).toEqual(['started', 'NetworkError']);
});
