import type { IncomingMessage } from 'node:http';
import { PassThrough, type Transform } from 'node:stream';
import { finished } from 'node:stream/promises';
import { constants, createBrotliDecompress, createInflateRaw, createUnzip } from 'node:zlib';

/**
 * Reads along while a response passes, and gives its decoded body, or undefined for one beyond `limit` bytes or
 * not in the encoding that it claims. `progress` hears how many bytes came, decoded and as on the wire; the sums
 * are complete at the end. Fails when the connection breaks.
 */
export async function readAlong(
  response: IncomingMessage,
  headersSize: number,
  limit: number,
  progress: (decoded: number, encoded: number) => void,
): Promise<Buffer | undefined> {
  const chunks: Buffer[] = [];
  let size = 0;
  // Both count what has not been reported. The headers are part of what was transferred.
  let decoded = 0;
  let encoded = headersSize;
  const report = () => {
    if (decoded || encoded) progress(decoded, encoded);
    decoded = encoded = 0;
  };

  const take = (chunk: Buffer) => {
    decoded += chunk.length;
    size += chunk.length;
    if (size <= limit) chunks.push(chunk);
    else chunks.length = 0;
    report();
  };

  let decoding = Promise.resolve(true);
  response.on('data', (chunk: Buffer) => {
    encoded += chunk.length;
  });
  response.once('data', (first: Buffer) => {
    const decoder = decoderFor(first, response.headers['content-encoding']).on('data', take);
    // What could be decoded before an error is the body.
    decoding = finished(decoder).then(
      () => true,
      () => size > 0,
    );
    decoder.write(first);
    response.pipe(decoder);
  });
  await finished(response).catch(() => {
    // Node says "aborted", which leaves open by whom.
    throw new Error('The server closed the connection too early');
  });
  const isDecoded = await decoding;
  report();
  return isDecoded && size <= limit ? Buffer.concat(chunks) : undefined;
}

function decoderFor(first: Buffer, encoding = ''): Transform {
  // Servers cut streams short: that is no error.
  const lenient = { finishFlush: constants.Z_SYNC_FLUSH };
  switch (encoding.trim().toLowerCase()) {
    case 'gzip':
    case 'x-gzip':
      return createUnzip(lenient);
    case 'deflate':
      // Some servers leave out the header, whose first byte names method 8 (RFC 1950, 2.2).
      return (first[0] & 0x0f) === 8 ? createUnzip(lenient) : createInflateRaw(lenient);
    case 'br':
      return createBrotliDecompress({ finishFlush: constants.BROTLI_OPERATION_FLUSH });
    default:
      return new PassThrough();
  }
}
