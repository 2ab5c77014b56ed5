import { Socket } from 'node:net';

/**
 * A connection that is still read when nothing more can be written to it. A server may answer in the middle of an
 * upload and close: its answer is there to be read, although the next write fails.
 */
export class PatientSocket extends Socket {
  override _write(chunk: unknown, encoding: BufferEncoding, done: () => void): void {
    super._write(chunk, encoding, () => done());
  }

  override _writev(chunks: { chunk: unknown; encoding: BufferEncoding }[], done: () => void): void {
    super._writev!(chunks, () => done());
  }
}
