import { longestWait } from '../../foundation/edit-queue.ts';
import { withLineFeeds } from '../../foundation/text/text.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { projectTypes, type WriteCallback } from '../../workspace/project-delegate.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { CSSStyleModel } from '../css-style-model.ts';
import type { CSSStyleSheetHeader } from '../records/css-style-sheet-header.ts';

const replacementQuestion =
  'The file %s is not what the page has loaded. Would you like to replace it by the style sheet that was edited?';

/** Who has changed a sheet: the user elsewhere in the front-end, for good or only to try it out, or the page itself. */
export type ChangeKind = 'edit' | 'trial' | 'page';

/** A text that has been sent to the sheet. The answer may come late, after that to a newer one, or never. */
interface Push {
  readonly text: string;
  readonly sentAt: number;
  isAnswered: boolean;
}

/**
 * Keeps a file and its style sheet in step: what is typed into the file goes to the page, and the file gets what has
 * changed the sheet elsewhere, unless that would cost the user an edit. Three texts say who has to follow: what the file
 * has, what the sheet had when the two last met, and what has been sent since.
 */
export class StyleFile {
  /** From the last key to the push, in milliseconds. */
  static readonly updateTimeout = 200;
  /** The backend adds such a comment to a sheet's text; it does not belong into a file on the disk. */
  static readonly sourceURLRegex = /\n[ \t]*\/\*#[ \t]sourceURL=[ \t]*\S*[ \t]*\*\/[ \t]*$/m;

  /** As of when the two last met. Unknown until the file is edited or has followed. */
  private _sheetText?: string;
  /** The sheet has been changed elsewhere since, and the file does not show that yet. */
  private _isOutdated = false;
  /** Oldest first, from the one that the sheet has taken last. */
  private readonly _pushes: Push[] = [];
  /** The sheet has refused the file's text, or the user keeps it from that of the sheet. Holds until the next push. */
  private _isKeptApart = false;
  /** Runs until the typing rests. */
  private _pushTimer: number | undefined;
  /** While the file takes the sheet's text: what it reports then is no edit. */
  private _isFollowing = false;
  private _isDisposed = false;

  constructor(
    private readonly _uiSourceCode: UISourceCode,
    private readonly _cssModel: CSSStyleModel,
    readonly sheet: CSSStyleSheetHeader,
  ) {
    _uiSourceCode.addEventListener('WorkingCopyChanged', this._workingCopyChanged, this);
    _uiSourceCode.addEventListener('WorkingCopyCommitted', this._workingCopyCommitted, this);
    _uiSourceCode.addEventListener('SavedAgain', this._savedAgain, this);
    if (this._isOnDisk)
      sheet.requestFirstText(text => {
        this._sheetText ??= text;
      });
    if (_uiSourceCode.isSaveUntaken()) this._pushCommitted();
  }

  dispose(): void {
    this._isDisposed = true;
    this._cancelPush();
    this._uiSourceCode.removeEventListener('WorkingCopyChanged', this._workingCopyChanged, this);
    this._uiSourceCode.removeEventListener('WorkingCopyCommitted', this._workingCopyCommitted, this);
    this._uiSourceCode.removeEventListener('SavedAgain', this._savedAgain, this);
  }

  private get _isOnDisk(): boolean {
    return this._uiSourceCode.project().type() === projectTypes.FileSystem;
  }

  private _hasSheetText(text: string | null): boolean {
    return text !== null && this._sheetText !== undefined && isSameText(text, this._sheetText);
  }

  /** The file has an edit that the sheet lacks. */
  private get _isAhead(): boolean {
    const file = this._uiSourceCode;
    const isEdited =
      this._isKeptApart || this._pushes.length > 0 || file.isDirty() || file.hasUnsavedCommittedChanges();
    return isEdited && !this._hasSheetText(file.presentText());
  }

  // From the sheet to the file

  /** Until the file gets the sheet's present text, a push would take back what has changed it. */
  markOutdated(): void {
    this._isOutdated = true;
  }

  /** Reads the changed sheet into the file; it may be another one with that address. */
  follow(kind: ChangeKind, sheetId = this.sheet.id): void {
    const latest = this._pushes.at(-1);
    this._cssModel.getStyleSheetText(sheetId, text => {
      // It may lack what has been pushed meanwhile.
      if (text === null || latest !== this._pushes.at(-1)) return;
      if (this._isOnDisk) this._uiSourceCode.requestContent(() => this._followText(text, kind));
      else this._followText(text, kind);
    });
  }

  /**
   * What has been typed into a file of the page and not saved stays unsaved, so that a reload asks before it is lost. A text
   * that is only tried out, or was taken back, is no edit: there is nothing to save, and it does not reach a disk.
   */
  private _followText(text: string, kind: ChangeKind): void {
    const file = this._uiSourceCode;
    if (this._hasSheetText(text)) this._isOutdated = false;
    if (this._isDisposed || this._pushTimer !== undefined || this.isPushing) return;
    if (this._isAhead && (this._isKeptApart || file.isDirty() || kind === 'page')) return;
    if (!this._isOnDisk) this._take(text, kind === 'edit' && !file.isDirty());
    else if (kind === 'edit') this._takeToDisk(text.replace(StyleFile.sourceURLRegex, ''));
  }

  /** The server may send the file in another form, and the user may have worked on it since the page has loaded. */
  private _takeToDisk(text: string): void {
    const file = this._uiSourceCode;
    const ownText = file.presentText();
    // Where the page has not told what it had loaded, the user decides.
    const isLoadedText = ownText === null || this._hasSheetText(ownText);
    this._isKeptApart = !isLoadedText && !window.confirm(UIString(replacementQuestion, file.displayName()));
    if (this._isKeptApart) this._sheetText = text;
    else this._take(withLineEndsOf(ownText ?? '', text), true);
  }

  private _take(text: string, isRevision: boolean): void {
    this._sheetText = text;
    this._isOutdated = false;
    this._isFollowing = true;
    try {
      if (isRevision) this._uiSourceCode.addRevision(text);
      else this._uiSourceCode.followPage(text);
    } finally {
      this._isFollowing = false;
    }
  }

  // From the file to the sheet

  /** The page has yet to answer, and still may. */
  get isPushing(): boolean {
    const latest = this._pushes.at(-1);
    return latest !== undefined && !latest.isAnswered && performance.now() - latest.sentAt < longestWait;
  }

  private _workingCopyChanged(): void {
    if (this._isFollowing) return;
    const file = this._uiSourceCode;
    // Before the first edit, a file of the page shows what the sheet has.
    if (!this._isOnDisk && !file.hasUnsavedCommittedChanges())
      this._sheetText ??= file.plainContent() ?? undefined;
    this._cancelPush();
    this._pushTimer = window.setTimeout(() => this._push(false), StyleFile.updateTimeout);
  }

  private _workingCopyCommitted(): void {
    if (!this._isFollowing) this._pushCommitted();
  }

  private _savedAgain(): void {
    if (this._isAhead && !this.isPushing) this._pushCommitted();
  }

  private _pushCommitted(): void {
    this._push(true, this._uiSourceCode.answerToCommit());
  }

  private _push(majorChange: boolean, callback: WriteCallback = () => {}): void {
    this._cancelPush();
    const text = this._uiSourceCode.presentText();
    // A text that could not be loaded must not empty the sheet.
    if (text === null) return;
    if (this._isOutdated && this._hasSheetText(text) && !this.isPushing) {
      // Only the sheet has been changed.
      this.follow('edit');
      callback(null);
      return;
    }
    if (this._isOutdated) this._warnOfReplacement();
    const push = { text, sentAt: performance.now(), isAnswered: false };
    this._pushes.push(push);
    this._isKeptApart = false;
    this._send(text, majorChange, error => {
      this._answered(push, error);
      callback(error);
    });
  }

  private _send(text: string, majorChange: boolean, callback: WriteCallback): void {
    const { url } = this._uiSourceCode;
    if (this._cssModel.styleSheetIdsForURL(url).includes(this.sheet.id))
      this._cssModel.setStyleSheetText(this.sheet.id, text, majorChange, callback);
    else callback(`No stylesheet found: ${url}`);
  }

  private _answered(push: Push, error: string | null): void {
    push.isAnswered = true;
    const index = this._pushes.indexOf(push);
    // The page has taken a newer one before, or the text of a sheet that has gone waits in the file for the next one.
    if (index === -1 || this._isDisposed) return;
    if (error) {
      this._isKeptApart = true;
      Velsor.showErrorMessage(error);
    } else {
      this._pushes.splice(0, index);
      this._sheetText = push.text;
    }
  }

  /** To be called before the push. The page may have told of an earlier one twice, or late. */
  private _warnOfReplacement(): void {
    this._isOutdated = false;
    const ownTexts = this._pushes.map(({ text }) => text);
    const warnUnlessOwn = (text: string | null) => {
      if (text !== null && ownTexts.some(own => isSameText(own, text))) return;
      const warning =
        '%s was changed elsewhere while it was edited here. The edited text has replaced that change.';
      Velsor.log(UIString(warning, this._uiSourceCode.displayName()), 'warning');
    };
    if (ownTexts.length) this._cssModel.getStyleSheetText(this.sheet.id, warnUnlessOwn);
    else warnUnlessOwn(null);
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

function isSameText(one: string, other: string): boolean {
  return one === other || comparableText(one) === comparableText(other);
}

/** The page may give a text without its byte order mark, and with other line ends. */
export function comparableText(text: string): string {
  return withLineFeeds(text)
    .replace(/^\ufeff/, '')
    .replace(StyleFile.sourceURLRegex, '');
}
