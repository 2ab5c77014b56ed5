import { postTask } from '../post-task.ts';
import type { OutputStream } from './output-stream.ts';

export interface ChunkedReader {
  /** In bytes; 0 while it is not known. */
  fileSize(): number;
  loadedSize(): number;
  fileName(): string;
  /** Nothing is written or reported afterwards. */
  cancel(): void;
}

/** Learns how a transfer goes. */
export interface OutputStreamDelegate {
  onTransferStarted(): void;
  /** A piece has been written to the output. */
  onChunkTransferred(reader: ChunkedReader): void;
  /** All is written, the output closed. */
  onTransferFinished(): void;
  /** The error's name tells the reason: "NotFoundError", "NotReadableError", … */
  onError(reader: ChunkedReader, error: Error): void;
}

/** Reads a file that the user chose, in pieces of `chunkSize` bytes. */
export class ChunkedFileReader implements ChunkedReader {
  private _loadedSize = 0;
  private _cancelled = false;

  constructor(
    private readonly _file: File,
    private readonly _chunkSize: number,
    private readonly _delegate: OutputStreamDelegate,
  ) {}

  start(output: OutputStream): void {
    this._delegate.onTransferStarted();
    void this._transfer(output);
  }

  cancel(): void {
    this._cancelled = true;
  }

  loadedSize(): number {
    return this._loadedSize;
  }

  fileSize(): number {
    return this._file.size;
  }

  fileName(): string {
    return this._file.name;
  }

  private async _transfer(output: OutputStream): Promise<void> {
    // A character whose bytes lie in two pieces comes with the second.
    const decoder = new TextDecoder();
    do {
      const piece = this._file.slice(this._loadedSize, this._loadedSize + this._chunkSize);
      const bytes = await piece.arrayBuffer().catch(asError);
      if (this._cancelled) return;
      if (bytes instanceof Error) return this._delegate.onError(this, bytes);
      this._loadedSize += bytes.byteLength;
      const text = decoder.decode(bytes, { stream: this._loadedSize < this._file.size });
      // Decoding some megabytes is a long task by itself, so the output gets a task of its own.
      await new Promise<void>(postTask);
      if (this._cancelled) return;
      output.write(text);
      if (this._cancelled) return;
      this._delegate.onChunkTransferred(this);
    } while (this._loadedSize < this._file.size);
    output.close();
    this._delegate.onTransferFinished();
  }
}

/** Reads what a URL answers, as it comes. An answer with an error status is an error. */
export class ChunkedXHRReader implements ChunkedReader {
  private _fileSize = 0;
  private _loadedSize = 0;
  private readonly _request = new AbortController();

  constructor(
    private readonly _url: string,
    private readonly _delegate: OutputStreamDelegate,
  ) {}

  start(output: OutputStream): void {
    void this._transfer(output);
    this._delegate.onTransferStarted();
  }

  cancel(): void {
    this._request.abort();
  }

  /** In characters. */
  loadedSize(): number {
    return this._loadedSize;
  }

  fileSize(): number {
    return this._fileSize;
  }

  fileName(): string {
    return this._url;
  }

  private async _transfer(output: OutputStream): Promise<void> {
    const { signal } = this._request;
    const response = await fetch(this._url, { signal }).catch(asError);
    if (signal.aborted) return;
    if (response instanceof Error) return this._delegate.onError(this, response);
    if (!response.ok) {
      return this._delegate.onError(this, new DOMException(`HTTP status ${response.status}`, 'NetworkError'));
    }
    // The length of a compressed answer says nothing about its text.
    if (!response.headers.has('Content-Encoding')) {
      this._fileSize = Number(response.headers.get('Content-Length'));
    }

    const texts = (response.body ?? new Blob().stream()).pipeThrough(new TextDecoderStream()).getReader();
    for (;;) {
      const piece = await texts.read().catch(asError);
      if (signal.aborted) return;
      if (piece instanceof Error) return this._delegate.onError(this, piece);
      if (piece.done) break;
      this._loadedSize += piece.value.length;
      output.write(piece.value);
      if (signal.aborted) return;
      this._delegate.onChunkTransferred(this);
    }
    output.close();
    this._delegate.onTransferFinished();
  }
}

/** Only reading may fail for the delegate; what the output or the delegate throws stays an error of theirs. */
function asError(error: Error): Error {
  return error;
}
