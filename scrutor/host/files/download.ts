/**
 * Text is handed over to a blob from this length on (in characters), where the browser may move it out of
 * the page's memory. The last step then joins a few blobs instead of a hundred megabytes of text.
 */
const blobLength = 4_000_000;

/** How long the address of a download stays: the browser has to begin with it, not to finish. */
const addressLifetime = 3000;

/** Gathers the pieces of a file and hands it to the browser as a download. */
export class Download {
  private readonly _blobs: Blob[] = [];
  private _texts: string[] = [];
  private _length = 0;

  append(text: string): void {
    this._texts.push(text);
    this._length += text.length;
    if (this._length >= blobLength) this._flush();
  }

  appendBytes(bytes: Uint8Array<ArrayBuffer>): void {
    this._flush();
    this._blobs.push(new Blob([bytes]));
  }

  save(fileName: string): void {
    this._flush();
    const content = new Blob(this._blobs, { type: 'application/octet-stream' });
    const link = document.createElement('a');
    link.href = URL.createObjectURL(content);
    link.download = fileName;
    // Outside the document, so that the page's own handling of clicks on links does not see it.
    link.click();
    setTimeout(() => URL.revokeObjectURL(link.href), addressLifetime);
  }

  private _flush(): void {
    this._blobs.push(new Blob(this._texts));
    this._texts = [];
    this._length = 0;
  }
}
