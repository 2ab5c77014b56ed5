import type { FileOutputStream } from '../host/files/output-stream.ts';
import { incompleteReply } from '../protocol/foreign.ts';
import type { HeapSnapshotLoaderProxy } from './channel/loader-proxy.ts';

/** Takes a snapshot's text from the backend, which sends all chunks and only then answers. */
export interface SnapshotTransferHandler {
  transferChunk(chunk: string): void;
  /** The backend's answer. */
  finishTransfer(error: string | null): void;
}

/** From the backend into a worker. */
export class BackendSnapshotLoader implements SnapshotTransferHandler {
  numberOfChunks = 0;
  private _savedChunks = 0;

  constructor(
    private readonly _loader: HeapSnapshotLoaderProxy,
    private readonly _failed: (error: string) => void,
  ) {}

  transferChunk(chunk: string): void {
    this.numberOfChunks++;
    this._loader.write(chunk, () => this._savedChunks++);
  }

  finishTransfer(error: string | null): void {
    if (error) {
      this._failed(error);
      return;
    }
    this._loader.close(() =>
      console.assert(this._savedChunks === this.numberOfChunks, 'Not all chunks were transfered.'),
    );
  }
}

export interface SaveObserver {
  progress(percentage: number): void;
  /** Without an error the user has the file; with one there is none. */
  ended(error?: string): void;
}

/** From the backend into a file, which the user gets whole or not at all. */
export class SaveSnapshotHandler implements SnapshotTransferHandler {
  private _state: 'receiving' | 'answered' | 'ended' = 'receiving';
  private _numberOfChunks = 0;
  private _savedChunks = 0;
  /** Each piece of a file is encoded by itself, so the first half of a character waits for the second. */
  private _halfCharacter = '';

  /** The stream is open. The number of chunks is a guess, and serves the percentage alone. */
  constructor(
    private readonly _stream: FileOutputStream,
    private readonly _expectedChunks: number,
    private readonly _observer: SaveObserver,
  ) {
    _observer.progress(0);
  }

  transferChunk(chunk: string): void {
    const text = this._halfCharacter + chunk;
    const whole = /[\ud800-\udbff]/.test(text.slice(-1)) ? text.slice(0, -1) : text;
    this._halfCharacter = text.slice(whole.length);
    this._write(whole);
  }

  finishTransfer(error: string | null): void {
    if (error || !this._numberOfChunks) {
      this.discard();
      this._observer.ended(error ?? incompleteReply);
      return;
    }
    if (this._halfCharacter) this._write(this._halfCharacter);
    this._state = 'answered';
    this._closeIfSaved();
  }

  /** The observer hears nothing of it. */
  discard(): void {
    this._state = 'ended';
    this._stream.discard();
    this._stream.close();
  }

  private _write(text: string): void {
    this._numberOfChunks++;
    this._stream.write(text, () => {
      if (this._state === 'ended') return;
      const share = ++this._savedChunks / this._expectedChunks;
      this._observer.progress(Math.min(Math.round(share * 100), 100));
      this._closeIfSaved();
    });
  }

  private _closeIfSaved(): void {
    if (this._state !== 'answered' || this._savedChunks < this._numberOfChunks) return;
    this._state = 'ended';
    this._stream.close();
    this._observer.ended();
  }
}
