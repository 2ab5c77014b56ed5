import { longestWait } from '../../foundation/edit-queue.ts';
import { withLineFeeds } from '../../foundation/text/text.ts';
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

/** A text that has been sent to the sheet. The answer may come late, after that to a newer one, or never. */
interface Push {
  readonly text: string;
  readonly sentAt: number;
  isAnswered: boolean;
  isRefused?: boolean;
  /** More changes of the sheet than these, before the answer, and the text has replaced one that was made elsewhere. */
  ownChanges: number;
  /** The page has told that the sheet has the text now, and not yet answered. */
  isTold: boolean;
}

/**
 * Keeps a file and its style sheet in step: what is typed into the file goes to the page, and the file gets what has
 * changed the sheet elsewhere, unless that would cost the user an edit.
 */
export class StyleFile {
  /** From the last key to the push, in milliseconds. */
  static readonly updateTimeout = 200;
  /** The backend adds such a comment to a sheet's text; it does not belong into a file on the disk. */
  static readonly sourceURLRegex = /\n[ \t]*\/\*#[ \t]sourceURL=[ \t]*\S*[ \t]*\*\/[ \t]*$/m;

  /** Tells who asks for the sheet's text whether the answer may lack what was pushed meanwhile. */
  pushCount = 0;
  /** Oldest first, without those that a newer one has replaced: what the sheet has from here, or is to get. */
  private readonly _pushes: Push[] = [];
  /** Of the sheet, as far as the page has told of them. */
  private _changeCount = 0;
  /** Runs until the typing rests. */
  private _pushTimer: number | undefined;

  /** The page has not taken the file's text: it is under way, was refused, or was edited before this sheet came. */
  private _isSheetBehind = false;
  /** The sheet has been changed elsewhere, and the file does not show that yet. */
  private _isFileBehind = false;
  /** What the sheet had last, as far as it is known. */
  private _sheetText?: string;
  /** While the file takes a text that the page has: what it reports then is no edit. */
  private _isTakingText = false;
  private _isDisposed = false;

  /** For a file on the disk, whose own text has yet to be loaded and compared. */
  private _textForDisk?: string;
  /** The user has chosen to keep the own text of a file on the disk. That holds until it is pushed. */
  private _isKeptApart = false;

  constructor(
    private readonly _uiSourceCode: UISourceCode,
    private readonly _send: SendText,
    private readonly _read: ReadText,
    /** Of all sheets, with the pushes. */
    private readonly _countUnansweredEdits: () => number,
  ) {
    _uiSourceCode.addEventListener('WorkingCopyChanged', this._workingCopyChanged, this);
    _uiSourceCode.addEventListener('WorkingCopyCommitted', this._workingCopyCommitted, this);
    _uiSourceCode.addEventListener('SavedAgain', this._savedAgain, this);
    this.sheetReplaced();
  }

  /** Another sheet stands for the file, such as that of a frame's next page: it knows nothing of earlier edits. */
  sheetReplaced(): void {
    const file = this._uiSourceCode;
    this._isSheetBehind = file.isDirty() || file.hasUnsavedCommittedChanges();
    this._sheetText = undefined;
    this._isKeptApart = false;
    if (file.isSaveUntaken()) this._pushCommitted();
  }

  /** The page has yet to answer, and still may. */
  get isPushing(): boolean {
    const latest = this._pushes.at(-1);
    return latest !== undefined && !latest.isAnswered && performance.now() - latest.sentAt < longestWait;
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
   * into a file of the page and not saved stays unsaved, so that a reload asks before it is lost. A text that is only tried
   * out, or was taken back, is no edit: there is nothing to save, and it does not reach a disk.
   */
  addRevision(text: string, isTrial = false): void {
    const file = this._uiSourceCode;
    const isRefused = this._pushes.at(-1)?.isRefused;
    if (this._isWaiting || (this._isSheetBehind && (file.isDirty() || isRefused))) return;
    if (this.isOnDisk && isTrial) {
      if (this._isSheetText(text)) this._isFileBehind = false;
      return;
    }
    if (this.isOnDisk) {
      this._addToDisk(text.replace(StyleFile.sourceURLRegex, ''));
      return;
    }
    this._sheetText = text;
    if (file.isDirty() || isTrial) this._takeQuietly(() => file.followPage(text));
    else this._addQuietly(text);
  }

  /** To be called whenever the page tells that the sheet was changed from the front-end. */
  noteSheetChange(): void {
    this._changeCount++;
    const first = this._pushes.find(push => !push.isAnswered);
    // What was sent before it is told of before it.
    if (first?.ownChanges === Number.POSITIVE_INFINITY) first.isTold = true;
  }

  /** Until the file gets the sheet's present text, a push would take back what has changed it. */
  markOutdated(): void {
    this._isFileBehind = true;
  }

  /** For a text that is the page's own doing: it replaces no edit that the page has not taken, saved or not. */
  followPage(text: string): void {
    if (this._isWaiting || this._isSheetBehind) return;
    this._sheetText = text;
    this._takeQuietly(() => this._uiSourceCode.followPage(text));
  }

  /** Gives the text to the file and to the sheet, and calls back when the page has answered. */
  addAndPushRevision(text: string, callback: () => void): void {
    this._addQuietly(text);
    this._push(true, callback);
  }

  dispose(): void {
    this._isDisposed = true;
    this._cancelPush();
    this._uiSourceCode.removeEventListener('WorkingCopyChanged', this._workingCopyChanged, this);
    this._uiSourceCode.removeEventListener('WorkingCopyCommitted', this._workingCopyCommitted, this);
    this._uiSourceCode.removeEventListener('SavedAgain', this._savedAgain, this);
  }

  /** A text of the file is about to be pushed, or may still be taken. */
  private get _isWaiting(): boolean {
    return this._pushTimer !== undefined || this.isPushing;
  }

  private _isSheetText(text: string): boolean {
    return this._sheetText !== undefined && isSameText(text, this._sheetText);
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
      const ownText = this._uiSourceCode.presentText();
      // Where the page has not told what it had loaded, the user decides.
      const isSame = ownText === null || this._isSheetText(ownText);
      this._sheetText = newText;
      this._isKeptApart = !isSame && !window.confirm(UIString(replacementQuestion, file.displayName()));
      if (!this._isKeptApart) this._addQuietly(withLineEndsOf(ownText ?? '', newText));
    });
  }

  private _addQuietly(text: string): void {
    this._takeQuietly(() => this._uiSourceCode.addRevision(text));
  }

  /** The page has the text already. */
  private _takeQuietly(take: () => void): void {
    this._isSheetBehind = this._isFileBehind = false;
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
    if (!this._isTakingText) this._pushCommitted();
  }

  private _savedAgain(): void {
    if (this._isSheetBehind && !this.isPushing) this._pushCommitted();
  }

  private _pushCommitted(): void {
    this._push(true, this._uiSourceCode.answerToCommit());
  }

  private _push(majorChange: boolean, callback?: WriteCallback): void {
    this._cancelPush();
    const text = this._uiSourceCode.presentText();
    // A text that could not be loaded must not empty the sheet.
    if (text === null) return;
    if (this._isFileBehind) {
      // The file has what the sheet had before that change: there is nothing to push, but to follow.
      if (this._isSheetText(text) && !this.isPushing) {
        this._readAgain();
        callback?.(null);
        return;
      }
      this._warnOfReplacement();
    }
    const ownChanges = this._countOwnChanges();
    const push = { text, sentAt: performance.now(), isAnswered: false, ownChanges, isTold: false };
    this._pushes.push(push);
    this.pushCount++;
    this._isSheetBehind = true;
    this._send(text, majorChange, error => {
      this._answered(push, error);
      callback?.(error);
    });
  }

  /** To be called before a push. It takes the place of an edit made elsewhere that the page has yet to answer. */
  private _countOwnChanges(): number {
    const unanswered = this._pushes.filter(push => !push.isAnswered);
    if (this._countUnansweredEdits() <= unanswered.length) return Number.POSITIVE_INFINITY;
    return this._changeCount + unanswered.filter(push => !push.isTold).length + 1;
  }

  private _answered(push: Push, error: string | null): void {
    push.isAnswered = true;
    push.isRefused = Boolean(error);
    if (push === this._pushes.at(-1)) this._isSheetBehind = Boolean(error);
    if (error) {
      // What has changed the sheet elsewhere is still there.
      if (this._changeCount >= push.ownChanges) this._isFileBehind = true;
      // The text of a sheet that has gone waits in the file for the next one.
      if (!this._isDisposed) Velsor.showErrorMessage(error);
      return;
    }
    if (this._changeCount > push.ownChanges) {
      this._logReplacement();
      for (const later of this._pushes) later.ownChanges = Number.POSITIVE_INFINITY;
    }
    const index = this._pushes.indexOf(push);
    // The page has taken a newer one before.
    if (index === -1) return;
    this._pushes.splice(0, index);
    this._sheetText = push.text;
    this._isKeptApart = false;
  }

  private _readAgain(): void {
    const { pushCount } = this;
    this._read(text => {
      if (text !== null && pushCount === this.pushCount) this.addRevision(text);
    });
  }

  /** To be called before the push. The page may have told of an earlier one twice, or late. */
  private _warnOfReplacement(): void {
    this._isFileBehind = false;
    const ownTexts = this._pushes.map(({ text }) => text);
    const warnUnlessOwn = (text: string | null) => {
      if (text === null || !ownTexts.some(own => isSameText(own, text))) this._logReplacement();
    };
    if (ownTexts.length) this._read(warnUnlessOwn);
    else this._logReplacement();
  }

  private _logReplacement(): void {
    const warning =
      '%s was changed elsewhere while it was edited here. The edited text has replaced that change.';
    Velsor.log(UIString(warning, this._uiSourceCode.displayName()), 'warning');
  }

  private _cancelPush(): void {
    clearTimeout(this._pushTimer);
    this._pushTimer = undefined;
  }
}

/** Where the file has one kind of line end, that stays: the server may send another. */
function withLineEndsOf(ownText: string, text: string): string {
  const lineEnds = /\r\n?|\n/g;
  const [lineEnd, ...others] = new Set(ownText.match(lineEnds));
  return lineEnd && !others.length ? text.replace(lineEnds, lineEnd) : text;
}

/** The page may give a text without its byte order mark, and with other line ends. */
function isSameText(one: string, other: string): boolean {
  const plain = (text: string) =>
    withLineFeeds(text)
      .replace(/^\ufeff/, '')
      .replace(StyleFile.sourceURLRegex, '');
  return one === other || plain(one) === plain(other);
}
