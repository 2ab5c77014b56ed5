import { settings } from '../../foundation/settings/settings.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { fileName, ScrutorFrontendHost } from '../frontend-host.ts';
import { Download } from './download.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    fileManager: FileManager;
  }
}

/** Each carries the file's URL. */
export interface FileManagerEvents {
  SavedURL: string;
  AppendedToURL: string;
}

/**
 * Writes text to files of the user's machine, each known by a URL.
 *
 * A whole save is `save` and at once `close`. A streamed one begins with `save` of the empty text; once its
 * callback has said yes, each `append` is answered by one event, and `close` ends the file. Remembers which
 * URLs have been saved.
 */
export class FileManager extends VelsorObject<FileManagerEvents> {
  static EventTypes = { SavedURL: 'SavedURL', AppendedToURL: 'AppendedToURL' } as const;

  private readonly _saveCallbacks = new Map<string, ((accepted: boolean) => void) | undefined>();

  canSave(): boolean {
    return true;
  }

  /** Whether a later text of a file can follow to the same place: in a plain browser each one is another download. */
  canWriteOver(): boolean {
    return !ScrutorFrontendHost.isStub;
  }

  /** Of several saves of one URL that wait for an answer, only the last one's callback is called. */
  save(url: string, content: string, forceSaveAs: boolean, callback?: (accepted: boolean) => void): void {
    const { [url]: _, ...others } = settings.savedURLs.get();
    settings.savedURLs.set(others);
    ScrutorFrontendHost.save(url, content, forceSaveAs);
    // Not before: the host may refuse at once, since it still has that file open for an earlier save.
    this._saveCallbacks.set(url, callback);
  }

  /** A whole file, as a download: hosts write nothing but text. The extension is as for `close`. */
  saveBytes(url: string, bytes: Uint8Array<ArrayBuffer>, extension?: string): void {
    const download = new Download();
    download.appendBytes(bytes);
    download.save(fileName(url, extension));
  }

  append(url: string, content: string): void {
    ScrutorFrontendHost.append(url, content);
  }

  /** The extension is for an address that names no file, such as a site's root. */
  close(url: string, extension?: string): void {
    ScrutorFrontendHost.close(url, extension);
  }

  /** Forgets a file that has been begun. A host that cannot do so keeps what it has written by now. */
  discard(url: string): void {
    ScrutorFrontendHost.discard?.(url);
  }

  isURLSaved(url: string): boolean {
    return settings.savedURLs.get()[url] === true;
  }

  /** The host's answers. */
  savedURL(url: string): void {
    settings.savedURLs.set({ ...settings.savedURLs.get(), [url]: true });
    this.dispatchEventToListeners('SavedURL', url);
    this._answer(url, true);
  }

  canceledSaveURL(url: string): void {
    this._answer(url, false);
  }

  appendedToURL(url: string): void {
    this.dispatchEventToListeners('AppendedToURL', url);
  }

  private _answer(url: string, accepted: boolean): void {
    const callback = this._saveCallbacks.get(url);
    this._saveCallbacks.delete(url);
    callback?.(accepted);
  }
}
