import type { IncomingMessage } from 'node:http';
import { PassThrough, type Transform } from 'node:stream';
import { finished } from 'node:stream/promises';
import { constants, createBrotliDecompress, createUnzip } from 'node:zlib';

/**
 * Reads along while a response passes, and gives its decoded body, or undefined for one beyond `limit` bytes.
 * `progress` hears how many bytes came, decoded and as on the wire; the sums are complete at the end. Fails
 * when the connection breaks.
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

  const decoder = decoderFor(response.headers['content-encoding']);
  response.on('data', (chunk: Buffer) => {
    encoded += chunk.length;
  });
  decoder.on('data', (chunk: Buffer) => {
    decoded += chunk.length;
    size += chunk.length;
    if (size <= limit) chunks.push(chunk);
    else chunks.length = 0;
    report();
  });
  // What could be decoded before an error is the body.
  const decoding = finished(decoder).catch(() => {});
  response.pipe(decoder);
  await finished(response);
  await decoding;
  report();
  return size > limit ? undefined : Buffer.concat(chunks);
}

function decoderFor(encoding = ''): Transform {
  // Servers cut streams short, and answers to HEAD are empty: neither is an error.
  switch (encoding.trim().toLowerCase()) {
    case 'gzip':
    case 'x-gzip':
    case 'deflate':
      return createUnzip({ finishFlush: constants.Z_SYNC_FLUSH });
    case 'br':
      return createBrotliDecompress({ finishFlush: constants.BROTLI_OPERATION_FLUSH });
    default:
      return new PassThrough();
  }
}
