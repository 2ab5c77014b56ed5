import type { IncomingMessage } from 'node:http';
import { PassThrough, type Transform } from 'node:stream';
import { finished } from 'node:stream/promises';
import { constants, createBrotliDecompress, createInflateRaw, createUnzip } from 'node:zlib';

/**
 * Reads along while a response passes, and gives its decoded body, or undefined for one beyond `limit` bytes. A
 * body that is not in the encoding that it claims, or in several, stays as it came. `progress` hears how many
 * bytes came, decoded and as on the wire; the sums are complete at the end. Fails when the connection breaks.
 */
export async function readAlong(
  response: IncomingMessage,
  headersSize: number,
  limit: number,
  progress: (decoded: number, encoded: number) => void,
): Promise<Buffer | undefined> {
  const received = new Bytes(limit);
  const decoded = new Bytes(limit);
  const reported = { size: 0, transferred: 0 };
  const report = (size: number) => {
    // The headers are part of what was transferred.
    const transferred = headersSize + received.size;
    if (size === reported.size && transferred === reported.transferred) return;
    progress(size - reported.size, transferred - reported.transferred);
    Object.assign(reported, { size, transferred });
  };

  let decoding = Promise.resolve(true);
  response.on('data', (chunk: Buffer) => received.add(chunk));
  response.once('data', (first: Buffer) => {
    const { decoder, isProven } = decoderFor(first[0], response.headers['content-encoding']);
    decoder.on('data', (chunk: Buffer) => {
      decoded.add(chunk);
      report(decoded.size);
    });
    decoding = finished(decoder).then(
      // Text can begin like an encoded stream that soon ends, and then goes on.
      () => isProven || decoder.bytesWritten === received.size,
      () => false,
    );
    decoder.write(first);
    response.pipe(decoder);
  });
  await finished(response).catch(() => {
    // Node says "aborted", which leaves open by whom.
    throw new Error('The server closed the connection too early');
  });
  const body = (await decoding) ? decoded : received;
  // Takes back what seemed to be decoded when it was not.
  report(body.size);
  return body.whole;
}

/** Keeps bytes in their order, unless there are more than `limit`. */
class Bytes {
  #chunks: Buffer[] = [];
  size = 0;

  constructor(private readonly limit: number) {}

  add(chunk: Buffer): void {
    this.size += chunk.length;
    if (this.size <= this.limit) this.#chunks.push(chunk);
    else this.#chunks = [];
  }

  get whole(): Buffer | undefined {
    return this.size <= this.limit ? Buffer.concat(this.#chunks) : undefined;
  }
}

interface Decoding {
  decoder: Transform & { bytesWritten?: number };
  /** The first byte shows that the encoding is the one claimed. Else only a whole stream counts as decoded. */
  isProven: boolean;
}

function decoderFor(first: number, encoding = ''): Decoding {
  // Servers cut streams short: that is no error.
  const unzip = () => createUnzip({ finishFlush: constants.Z_SYNC_FLUSH });
  switch (encoding.trim().toLowerCase()) {
    case 'gzip':
    case 'x-gzip':
      if (first === 0x1f) return { decoder: unzip(), isProven: true };
      break;
    case 'deflate':
      // Some servers leave out the header, whose first byte names method 8 (RFC 1950, 2.2).
      if ((first & 0x0f) === 8) return { decoder: unzip(), isProven: true };
      return { decoder: createInflateRaw(), isProven: false };
    case 'br':
      return { decoder: createBrotliDecompress(), isProven: false };
  }
  return { decoder: new PassThrough(), isProven: true };
}
