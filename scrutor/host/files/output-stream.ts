import { Velsor } from '../../foundation/velsor.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';

/** Takes a text in pieces. */
export interface OutputStream {
  /** Where the text goes, when that has a name. */
  readonly fileName?: string;
  /**
   * The callback is called once the piece is written, or with an error text when it could not be: a writer
   * may pace itself by it.
   */
  write(data: string, callback?: (stream: OutputStream, error?: string) => void): void;
  close(): void;
}

/** Each piece is made once the one before it is written. Closes the stream at the end. */
export function writePieces(stream: OutputStream, pieces: Iterator<string>): void {
  const writeNext = () => {
    const piece = pieces.next();
    if (piece.done) stream.close();
    else stream.write(piece.value, writeNext);
  };
  writeNext();
}

/** Writes to a file of the user's machine. */
export class FileOutputStream implements OutputStream {
  fileName = '';
  private _closed = false;
  /** One entry for each piece that is not acknowledged yet; acknowledgements come in order. */
  private _writeCallbacks: (((stream: OutputStream) => void) | undefined)[] = [];

  /** The callback learns whether the user accepted; without that nothing may be written. */
  open(fileName: string, callback: (accepted: boolean) => void): void {
    this._closed = false;
    this._writeCallbacks = [];
    this.fileName = fileName;
    Velsor.fileManager.save(fileName, '', true, accepted => {
      if (accepted) {
        Velsor.fileManager.addEventListener('AppendedToURL', this._onAppendDone, this);
      }
      callback(accepted);
    });
  }

  write(data: string, callback?: (stream: OutputStream) => void): void {
    this._writeCallbacks.push(callback);
    Velsor.fileManager.append(this.fileName, data);
  }

  /** The file ends with the last piece written, also when that is still on its way. */
  close(): void {
    this._closed = true;
    if (!this._writeCallbacks.length) this._closeFile();
  }

  /** The user wants no file any more. Nothing may be written afterwards, and `close` has still to be called. */
  discard(): void {
    Velsor.fileManager.discard(this.fileName);
  }

  private _onAppendDone(event: VelsorEvent<string>): void {
    if (event.data !== this.fileName) return;
    // The entry stays until its callback is through: a `close` from there must not end the file twice.
    this._writeCallbacks[0]?.(this);
    this._writeCallbacks.shift();
    if (this._closed && !this._writeCallbacks.length) this._closeFile();
  }

  private _closeFile(): void {
    Velsor.fileManager.removeEventListener('AppendedToURL', this._onAppendDone, this);
    Velsor.fileManager.close(this.fileName);
  }
}
