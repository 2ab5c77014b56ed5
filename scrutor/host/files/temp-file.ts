import { Velsor } from '../../foundation/velsor.ts';

/**
 * A private copy of a document, such as a recorded profile, until the user saves it. The browser keeps it
 * outside the page's memory when it is large, and drops it with the page.
 */
export class TempFile {
  private _content?: Blob;

  write(data: string): void {
    this._content = new Blob([data], { type: 'text/plain' });
  }

  /** None when nothing was written, or when the browser lost it (a full disk, say). */
  read(callback: (text?: string) => void): void {
    if (!this._content) {
      callback();
      return;
    }
    this._content.text().then(callback, (error: Error) => {
      Velsor.log(`Failed to read from temp file: ${error.message}`, 'error');
      callback();
    });
  }
}
