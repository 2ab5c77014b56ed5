import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';

/**
 * Text is handed over to blobs of this length (in characters), which the browser may move out of the page's memory.
 * Making one blocks the page for some 5 ms; a longer one takes longer in proportion.
 */
const blobLength = 200_000;

/**
 * This many blobs are joined into one. Joining blobs, and giving the result an address, blocks the page for 0.1 ms
 * for each part: with all the single parts of a 300 MB file, people would notice.
 */
const mostBlobs = 50;

/** How long the address of a download stays: the browser has to begin with it, not to finish. */
const addressLifetime = 3000;

/** Gathers the pieces of a file and hands it to the browser as a download. */
export class Download {
  private _blobs: Blob[] = [];
  /** Text that is in no blob yet. */
  private _text = '';

  append(text: string): void {
    this._text += text;
  }

  /** Work for `runInSlices`. What it leaves is handed over by `save`, all at once. */
  *handOver(): Generator<void> {
    while (this._text.length > blobLength) {
      const cutsPair = this._text.codePointAt(blobLength - 1)! > 0xffff;
      this._flush(cutsPair ? blobLength + 1 : blobLength);
      yield;
    }
  }

  appendBytes(bytes: Uint8Array<ArrayBuffer>): void {
    this._flush();
    this._add(new Blob([bytes]));
  }

  async save(fileName: string): Promise<void> {
    this._flush();
    const content = new Blob(this._blobs, { type: 'application/octet-stream' });
    try {
      // A file for which the browser has no room cannot be read; its download would end without a word.
      await content.slice(0, 1).arrayBuffer();
    } catch {
      Velsor.showErrorMessage(
        UIString('%s was not saved: the browser has no room for a file of this size.', fileName),
      );
      return;
    }
    const link = document.createElement('a');
    link.href = URL.createObjectURL(content);
    link.download = fileName;
    // Outside the document, so that the page's own handling of clicks on links does not see it.
    link.click();
    setTimeout(() => URL.revokeObjectURL(link.href), addressLifetime);
  }

  private _flush(length = this._text.length): void {
    this._add(new Blob([this._text.slice(0, length)]));
    this._text = this._text.slice(length);
  }

  private _add(blob: Blob): void {
    this._blobs.push(blob);
    if (this._blobs.length === mostBlobs) this._blobs = [new Blob(this._blobs)];
  }
}
