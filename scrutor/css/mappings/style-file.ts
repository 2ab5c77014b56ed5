import { longestWait } from '../../foundation/edit-queue.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { projectTypes, type WriteCallback } from '../../workspace/project-delegate.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';

/** Makes the text that of the file's sheet, and answers with the error, if any. */
export type SendText = (text: string, majorChange: boolean, callback: (error: string | null) => void) => void;

/** Answers with the text that the file's sheet has when the question arrives; null if that cannot be had. */
export type ReadText = (callback: (text: string | null) => void) => void;

const replacementQuestion =
  'The file %s is not what the page has loaded. Would you like to replace it by the style sheet that was edited?';

/** Sends what is typed into the file of a style sheet to the page. */
export class StyleFile {
  /** From the last key to the push, in milliseconds. */
  static readonly updateTimeout = 200;
  /** The backend adds such a comment to a sheet's text; it does not belong into a file on the disk. */
  static readonly sourceURLRegex = /\n[ \t]*\/\*#[ \t]sourceURL=[ \t]*\S*[ \t]*\*\/[ \t]*$/m;

  pushCount = 0;
  /** The newest that the page has taken; an older one may be answered after it. */
  private _lastTakenPush = 0;
  private _pushTimer: number | undefined;
  /** Until it is answered. */
  private _latestPush: { sentAt: number } | undefined;
  /** Whether the sheet has had the file's text, or the file the sheet's. */
  private _isTakenByPage = true;
  private _isTakingText = false;
  /** The text that the sheet had last, as far as it is known. That of a file on the disk may differ. */
  private _sheetText?: string;
  /** Waits until the file's own text is there to be compared. */
  private _textForDisk?: string;
  /** The user keeps the file's own text, until that is pushed. */
  private _isKeptApart = false;
  /** The sheet has been changed elsewhere, and the file does not show that yet. */
  private _isOutdated = false;
  /** By the number of their push: what the sheet has from here, or gets when the pushes under way are taken. */
  private readonly _ownTexts = new Map<number, string>();

  constructor(
    private readonly _uiSourceCode: UISourceCode,
    private readonly _send: SendText,
    private readonly _read: ReadText,
  ) {
    _uiSourceCode.addEventListener('WorkingCopyChanged', this._workingCopyChanged, this);
    _uiSourceCode.addEventListener('WorkingCopyCommitted', this._workingCopyCommitted, this);
    _uiSourceCode.addEventListener('SavedAgain', this._savedAgain, this);
    this.sheetReplaced();
  }

  /** Another sheet stands for the file, such as that of a frame's next page: it knows nothing of earlier edits. */
  sheetReplaced(): void {
    const file = this._uiSourceCode;
    this._isTakenByPage = !file.isDirty() && !file.hasUnsavedCommittedChanges();
    this._sheetText = undefined;
    this._isKeptApart = false;
  }

  /** The page has yet to answer, and still may. */
  get isPushing(): boolean {
    return this._latestPush !== undefined && performance.now() - this._latestPush.sentAt < longestWait;
  }

  get isOnDisk(): boolean {
    return this._uiSourceCode.project().type() === projectTypes.FileSystem;
  }

  /** What the sheet of a file on the disk holds before it is edited here. */
  noteSheetText(text: string): void {
    this._sheetText ??= text.replace(StyleFile.sourceURLRegex, '');
  }

  /**
   * Gives the file the sheet's text, unless the file has a newer one that the page has not taken. What has been typed
   * into a file of the page and not saved stays unsaved, so that a reload asks before it is lost.
   */
  addRevision(text: string): void {
    const file = this._uiSourceCode;
    if (this._isWaiting || (!this._isTakenByPage && file.isDirty())) return;
    if (this.isOnDisk) {
      this._addToDisk(text.replace(StyleFile.sourceURLRegex, ''));
      return;
    }
    this._sheetText = text;
    if (file.isDirty()) this._takeQuietly(() => file.setWorkingCopy(text));
    else this._addQuietly(text);
  }

  /** Until the file gets the sheet's present text, a push would take back what has changed it. */
  markOutdated(): void {
    this._isOutdated = true;
  }

  /** For a text that is the page's own doing: it replaces no edit that the page has not taken, saved or not. */
  followPage(text: string): void {
    if (this._isWaiting || !this._isTakenByPage) return;
    this._sheetText = text;
    this._takeQuietly(() => this._uiSourceCode.followPage(text));
  }

  /** Gives the text to the file and to the sheet, and calls back when the page has answered. */
  addAndPushRevision(text: string, callback: () => void): void {
    this._addQuietly(text);
    this._push(true, callback);
  }

  dispose(): void {
    this._cancelPush();
    this._uiSourceCode.removeEventListener('WorkingCopyChanged', this._workingCopyChanged, this);
    this._uiSourceCode.removeEventListener('WorkingCopyCommitted', this._workingCopyCommitted, this);
    this._uiSourceCode.removeEventListener('SavedAgain', this._savedAgain, this);
  }

  private get _isWaiting(): boolean {
    return this._pushTimer !== undefined || this.isPushing;
  }

  /** The server may send the file in another form, and the user may have worked on it since the page has loaded. */
  private _addToDisk(text: string): void {
    if (this._isKeptApart) return;
    const isLoading = this._textForDisk !== undefined;
    this._textForDisk = text;
    if (isLoading) return;
    const file = this._uiSourceCode;
    file.requestContent(() => {
      const newText = this._textForDisk!;
      this._textForDisk = undefined;
      const ownText = file.isDirty() ? file.workingCopy() : file.plainContent();
      // Where the page has not told what it had loaded, the user decides.
      const isSame =
        ownText === null || (this._sheetText !== undefined && isSameText(ownText, this._sheetText));
      this._sheetText = newText;
      this._isKeptApart = !isSame && !window.confirm(UIString(replacementQuestion, file.displayName()));
      if (!this._isKeptApart) this._addQuietly(newText);
    });
  }

  private _addQuietly(text: string): void {
    this._takeQuietly(() => this._uiSourceCode.addRevision(text));
  }

  /** The page has the text already. */
  private _takeQuietly(take: () => void): void {
    this._isOutdated = false;
    this._isTakenByPage = true;
    this._isTakingText = true;
    try {
      take();
    } finally {
      this._isTakingText = false;
    }
  }

  private _workingCopyChanged(): void {
    if (this._isTakingText) return;
    this._cancelPush();
    this._pushTimer = window.setTimeout(() => this._push(false), StyleFile.updateTimeout);
  }

  private _workingCopyCommitted(): void {
    if (!this._isTakingText) this._push(true, this._uiSourceCode.answerToCommit());
  }

  private _savedAgain(): void {
    if (!this._isTakenByPage && !this.isPushing) this._push(true);
  }

  private _push(majorChange: boolean, callback?: WriteCallback): void {
    this._cancelPush();
    const file = this._uiSourceCode;
    const text = file.isDirty() ? file.workingCopy() : file.plainContent();
    // A text that could not be loaded must not empty the sheet.
    if (text === null) return;
    if (this._isOutdated && !this.isPushing && text === this._sheetText) {
      this._readAgain();
      callback?.(null);
      return;
    }
    if (this._isOutdated) this._warnOfReplacement();
    this._latestPush = { sentAt: performance.now() };
    const push = ++this.pushCount;
    this._ownTexts.set(push, text);
    this._isTakenByPage = false;
    this._send(text, majorChange, error => {
      if (push === this.pushCount) {
        this._latestPush = undefined;
        this._isTakenByPage = !error;
      }
      if (!error && push > this._lastTakenPush) {
        this._lastTakenPush = push;
        this._sheetText = text;
        this._isKeptApart = false;
        for (const former of this._ownTexts.keys()) if (former < push) this._ownTexts.delete(former);
      }
      if (error) Velsor.showErrorMessage(error);
      callback?.(error);
    });
  }

  /** The file was saved as the sheet had it, which has been changed since: there is nothing to push, but to follow. */
  private _readAgain(): void {
    const { pushCount } = this;
    this._read(text => {
      if (text !== null && pushCount === this.pushCount) this.addRevision(text);
    });
  }

  /** To be called before the push. The page may have told of an earlier one twice, or late. */
  private _warnOfReplacement(): void {
    this._isOutdated = false;
    const ownTexts = [...this._ownTexts.values()];
    const warnUnlessOwn = (text: string | null) => {
      if (text !== null && ownTexts.some(own => isSameText(own, text))) return;
      const warning =
        '%s was changed elsewhere while it was edited here. The edited text has replaced that change.';
      Velsor.log(UIString(warning, this._uiSourceCode.displayName()), 'warning');
    };
    if (ownTexts.length) this._read(warnUnlessOwn);
    else warnUnlessOwn(null);
  }

  private _cancelPush(): void {
    clearTimeout(this._pushTimer);
    this._pushTimer = undefined;
  }
}

/** The page may give a text without its byte order mark, and with other line ends. */
function isSameText(one: string, other: string): boolean {
  const plain = (text: string) =>
    text
      .replace(/^\ufeff/, '')
      .replace(/\r\n?/g, '\n')
      .replace(StyleFile.sourceURLRegex, '');
  return one === other || plain(one) === plain(other);
}
