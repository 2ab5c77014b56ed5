import { inTime } from '../foundation/in-time.ts';
import { SilenceTimer } from '../foundation/silence-timer.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { WriteCallback } from './project-delegate.ts';
import type { UISourceCode } from './ui-source-code.ts';

/** Before a stored text takes the place of an unsaved one that began from another. */
export const reloadQuestion = 'This file was changed externally. Would you like to reload it?';

interface Write {
  /** What the project holds, as far as is known. Writes that follow each other without an answer share it. */
  stored: { content: string | null };
  /** The project has not answered for so long that the text counts as unsaved again. */
  isOverdue?: boolean;
}

/** In ms. A share may be slow, but a text that is shown as saved should be. */
const longestWrite = 30_000;

/** The text of a file as its project has it: gets what is committed here, and may be changed by other programs. */
export class StoredText {
  /** The last write that the project has not answered. */
  private _pendingWrite?: Write;
  private _waitingForWrite?: (() => void)[];
  /** The user was elsewhere since the text was read, and may have changed it there. */
  private _isOld = false;
  /** Present while it is read again. */
  private _waitingForText?: (() => void)[];
  /** One that the user chose not to load. */
  private _declinedContent?: string;

  constructor(private readonly _file: UISourceCode) {}

  // Writing

  /** Commits the text and announces it at once. The callback waits for the project. */
  write(content: string, callback: WriteCallback): void {
    const stored = this._pendingWrite?.stored ?? { content: this._file.plainContent() };
    const write: Write = { stored };
    this._pendingWrite = write;
    this._commit(content);
    const silence = new SilenceTimer(() => this._missAnswer(write, content));
    this._writeUnlessChanged(content, stored, silence, error => {
      silence.stop();
      if (!error) stored.content = content;
      if (this._pendingWrite === write) {
        this._pendingWrite = undefined;
        if (write.isOverdue) this._takeLateAnswer(content, stored.content);
        else if (error) this._takeBackCommit(content, stored.content);
      }
      callback(error || null);
      if (this._pendingWrite) return;
      const waiting = this._waitingForWrite ?? [];
      this._waitingForWrite = undefined;
      for (const next of waiting) next();
    });
  }

  isBeingWritten(): boolean {
    return this._pendingWrite !== undefined;
  }

  whenWritten(callback: () => void): void {
    if (!this._pendingWrite) callback();
    else this._waitingForWrite = [...(this._waitingForWrite ?? []), callback];
  }

  private _commit(...change: Parameters<UISourceCode['_commit']>): void {
    this._declinedContent = undefined;
    this._file._commit(...change);
  }

  /** Another program may have written a folder's file since it was last looked at, and another window a snippet. */
  private _writeUnlessChanged(
    content: string,
    known: Write['stored'],
    silence: SilenceTimer,
    callback: WriteCallback,
  ): void {
    const file = this._file;
    silence.restart(longestWrite);
    const setContent = () => {
      silence.restart(longestWrite);
      file.project().setFileContent(file, content, callback);
    };
    if (!file.project().canSetFileContent() || known.content === null) {
      setContent();
      return;
    }
    file.project().requestFileContent(file, stored => {
      const isChanged = stored !== null && stored !== known.content && stored !== content;
      const question = 'This file was changed externally. Would you like to overwrite it?';
      if (!isChanged || window.confirm(UIString(question))) {
        setContent();
        return;
      }
      callback(UIString('%s was not saved: it was changed externally.', file.name()));
      this._declinedContent = stored;
    });
  }

  private _missAnswer(write: Write, content: string): void {
    if (this._pendingWrite !== write) return;
    write.isOverdue = true;
    this._takeBackCommit(content, write.stored.content);
    const message = '%s has not been saved yet: its folder does not answer.';
    Velsor.showErrorMessage(UIString(message, this._file.name()));
  }

  private _takeLateAnswer(content: string, storedContent: string | null): void {
    if (storedContent === content && this._file.presentText() === content) this._commit(content);
    else this._file._replaceText(storedContent);
  }

  /** The text that could not be written is the working copy again, unless the user has typed on. */
  private _takeBackCommit(content: string, storedContent: string | null): void {
    const file = this._file;
    file.setFormatted(false);
    file._replaceText(storedContent);
    if (!file.isDirty()) file.setWorkingCopy(content);
  }

  // Reading again

  /** May ask the user. */
  checkUpdated(callback?: () => void): void {
    this.whenWritten(() =>
      this._read(stored => {
        if (stored !== undefined) this._take(stored);
        callback?.();
      }),
    );
  }

  markOld(): void {
    this._isOld = true;
  }

  isOld(): boolean {
    return this._isOld;
  }

  /** Calls back at once unless the text is old. A folder that does not answer keeps nobody from the text that is known. */
  whenNew(callback: () => void): void {
    if (this._waitingForText) this._waitingForText.push(callback);
    else if (!this._isOld || this._file.isDirty() || this._pendingWrite) callback();
    else {
      this._waitingForText = [callback];
      this._readOld();
    }
  }

  private _readOld(): void {
    this._isOld = false;
    const end = () => {
      const waiting = this._waitingForText ?? [];
      this._waitingForText = undefined;
      for (const next of waiting) next();
    };
    const answered = inTime(() => (this._isOld ? this._readOld() : end()), end);
    this._read(stored => {
      if (typeof stored === 'string' && !this._file.isDirty()) this._take(stored);
      answered();
    });
  }

  /** What was read before a commit says nothing about the text after it, nor does the place that a renamed file has left. */
  private _read(callback: (stored: string | null | undefined) => void): void {
    const file = this._file;
    const lastRevision = file.history.at(-1);
    const path = file.path();
    file.project().requestFileContent(file, stored => {
      const isCurrent = lastRevision === file.history.at(-1) && path === file.path();
      callback(isCurrent ? stored : undefined);
    });
  }

  private _take(stored: string | null): void {
    const file = this._file;
    if (stored === null) {
      const text = file.presentText() ?? '';
      file.setFormatted(false);
      this._commit('', { remainingCopy: text });
      file.setWorkingCopy(text);
      return;
    }
    if (stored === this._declinedContent) return;
    if (stored === file.plainContent()) this._declinedContent = undefined;
    else if (!file.isDirty() || window.confirm(UIString(reloadQuestion)))
      this._commit(stored, { isByOthers: true });
    else this._declinedContent = stored;
  }
}
