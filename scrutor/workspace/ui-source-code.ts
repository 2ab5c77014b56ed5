import type { Events as ExtensionEvents } from '../extensions/messages.ts';
import { CallbackBarrier } from '../foundation/callback-barrier.ts';
import { trimEnd } from '../foundation/text/text.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { UserActionNames, userMetrics } from '../foundation/user-metrics.ts';
import { Velsor } from '../foundation/velsor.ts';
import { notifications, VelsorObject } from '../foundation/velsor-object.ts';
import type { ContentCallback, ContentProvider, SearchCallback } from '../network/content-provider.ts';
import { fileExtensionFor } from '../network/mime-types.ts';
import { resourceForURL } from '../network/page/url-display.ts';
import { ResourceType } from '../network/resource-type.ts';
import type { ConsoleMessage } from '../runtime/console/console-message.ts';
import { FileText, type FormattingChange, identity } from './file-text.ts';
import type { FormatterSourceMapping } from './formatter-source-mapping.ts';
import type { LiveLocation, RawLocation, SourceMapping, UILocation } from './locations.ts';
import { isWholeText, mayHaveLostCharacters, notSavedMessage } from './lost-characters.ts';
import { extensionOf, joinPath } from './paths.ts';
import type { Project } from './project.ts';
import {
  type MetadataCallback,
  projectTypes,
  type RenameCallback,
  type WriteCallback,
} from './project-delegate.ts';
import { StaticContentProvider } from './providers/static-content-provider.ts';
import { Revision } from './revisions/revision.ts';
import type { ScriptFile } from './script-file.ts';
import { StoredText } from './stored-text.ts';

/** A message of the console at a line of the shown text. */
export interface PresentationMessage {
  readonly originalMessage: ConsoleMessage;
  readonly lineNumber: number;
}

export interface UISourceCodeEvents {
  FormattedChanged: FormattingChange;
  WorkingCopyChanged: undefined;
  WorkingCopyCommitted: undefined;
  /** The user saves it although nothing was edited since the last commit. */
  SavedAgain: undefined;
  /** Carries the `uri` from before the renaming. */
  TitleChanged: string;
  SavedStateUpdated: undefined;
  ConsoleMessageAdded: PresentationMessage;
  ConsoleMessageRemoved: PresentationMessage;
  ConsoleMessagesCleared: undefined;
  SourceMappingChanged: undefined;
  CodeReplaced: undefined;
}

const maxDisplayNameLength = 100;

/**
 * One file as the user sees and edits it: its content, the working copy that an editor makes of it, the
 * revisions committed so far, and the hooks by which the debugger binds it to scripts. Only its project makes one.
 *
 * A page has thousands of files and few are ever opened, so texts, lists and sets are made when first needed.
 */
export class UISourceCode extends VelsorObject<UISourceCodeEvents> implements ContentProvider {
  static readonly Events = {
    FormattedChanged: 'FormattedChanged',
    WorkingCopyChanged: 'WorkingCopyChanged',
    WorkingCopyCommitted: 'WorkingCopyCommitted',
    SavedAgain: 'SavedAgain',
    TitleChanged: 'TitleChanged',
    SavedStateUpdated: 'SavedStateUpdated',
    ConsoleMessageAdded: 'ConsoleMessageAdded',
    ConsoleMessageRemoved: 'ConsoleMessageRemoved',
    ConsoleMessagesCleared: 'ConsoleMessagesCleared',
    SourceMappingChanged: 'SourceMappingChanged',
    CodeReplaced: 'CodeReplaced',
  } as const;

  /** Belongs to an extension, not to the page. */
  isContentScript = false;
  private _text?: FileText;
  private _stored?: StoredText;
  /** Present while the file is dirty: the text, or how to get it from the editor. */
  private _workingCopy?: string | (() => string);
  private _history?: Revision[];
  /** What the first revision has replaced, where the project only knows what is stored now. */
  private _uneditedText?: string;
  private _hasCommittedChanges = false;
  private _isSavedWithFileManager = false;
  /** Handed to the file manager, which has not answered yet, and not followed by another text. */
  private _textBeingSaved?: string;
  /** What the user has saved last, until the page has taken it. */
  private _textForPage?: string;
  /** Present while a commit is announced whose caller waits for the page. */
  private _expectAnswer?: () => WriteCallback;
  private _sourceMapping: SourceMapping | null = null;
  private _scriptFile: ScriptFile | null = null;
  private _isCodeReplaced = false;
  private _liveLocations?: Set<LiveLocation>;
  private _consoleMessages?: Set<PresentationMessage>;

  constructor(
    private readonly _project: Project,
    private readonly _parentPath: string,
    private _name: string,
    private _originURL: string,
    private _url: string,
    private _contentType: ResourceType,
    private readonly _isEditable: boolean,
  ) {
    super();
    this._restoreRevisionHistory();
  }

  // Names

  /** What the inspected page knows the file by; empty when it does not. */
  get url(): string {
    return this._url;
  }

  name(): string {
    return this._name;
  }

  parentPath(): string {
    return this._parentPath;
  }

  path(): string {
    return joinPath(this._parentPath, this._name);
  }

  /** Names the file among those of all projects, also from one start to the next. */
  uri(): string {
    const path = this.path();
    return path ? joinPath(this._project.id(), path) : this._project.id();
  }

  displayName(skipTrim?: boolean): string {
    const name = this._name || UIString('(index)');
    return skipTrim ? name : trimEnd(name, maxDisplayNameLength);
  }

  fullDisplayName(): string {
    // `join` gives a text in one piece; a template's would be copied when it is first searched.
    return [this._project.displayName(), joinPath(this._parentPath, this.displayName(true))].join('/');
  }

  originURL(): string {
    return this._originURL;
  }

  contentURL(): string {
    return this._originURL;
  }

  contentType(): ResourceType {
    return this._contentType;
  }

  /** The MIME type by which the text is coloured. */
  highlighterType(): string {
    const [extension] = extensionOf(this._name).split('?');
    return ResourceType.mimeTypesForExtensions.get(extension) ?? this._contentType.canonicalMimeType();
  }

  project(): Project {
    return this._project;
  }

  isEditable(): boolean {
    return this._isEditable;
  }

  canRename(): boolean {
    return this._project.canRename();
  }

  rename(newName: string, callback: (success: boolean) => void): void {
    const take: RenameCallback = (success, name, url, originURL, contentType) => {
      if (success) {
        const oldURI = this.uri();
        this._name = name ?? this._name;
        this._url = url || this._url;
        this._originURL = originURL || this._originURL;
        this._contentType = contentType ?? this._contentType;
        this.dispatchEventToListeners('TitleChanged', oldURI);
      }
      callback(success);
    };
    this.whenWritten(() => this._project.rename(this, newName, take));
  }

  // Content

  /** Answers the committed text, pretty-printed while the file is formatted. Asks the project once. */
  requestContent(callback: ContentCallback): void {
    this.whenTextIsNew(() => this._fileText().request(callback));
  }

  /** The committed text as it stands on the screen in the end: where that is to be pretty-printed, waits for it. */
  requestShownContent(callback: ContentCallback): void {
    this.whenTextIsNew(() => this._fileText().requestShown(callback));
  }

  /** As `requestContent` answers, without loading: null until then. */
  content(): string | null {
    return this._text?.shown ?? null;
  }

  /** The committed text as it is, also while the file is formatted. */
  plainContent(): string | null {
    return this._text?.plain ?? null;
  }

  contentLoaded(): boolean {
    return this._text?.isLoaded ?? false;
  }

  /** What a project that stores has now; of any other, the first text that it gave. */
  requestOriginalContent(callback: ContentCallback): void {
    this._fileText().requestOriginal(callback);
  }

  /** What the revisions began from. */
  requestUneditedContent(callback: ContentCallback): void {
    if (this._uneditedText === undefined) this.requestOriginalContent(callback);
    else callback(this._uneditedText);
  }

  requestMetadata(callback: MetadataCallback): void {
    this._project.requestMetadata(this, callback);
  }

  /** Whether a copy of the text would have every character of the stored file. Calls back at once where it is plain. */
  isWhole(callback: (isWhole: boolean) => void): void {
    if (!mayHaveLostCharacters(this.plainContent() ?? '')) {
      callback(true);
      return;
    }
    // A commit has its text before the stored file has it.
    this.whenWritten(() => {
      const text = this.plainContent() ?? '';
      this.requestMetadata((_time, size) => callback(size === null || isWholeText(text, size)));
    });
  }

  searchInContent(query: string, caseSensitive: boolean, isRegex: boolean, callback: SearchCallback): void {
    this.whenTextIsNew(() => {
      const content = this.content();
      if (!content) {
        this._project.searchInFileContent(this, query, caseSensitive, isRegex, callback);
        return;
      }
      const provider = new StaticContentProvider(this._contentType, content);
      provider.searchInContent(query, caseSensitive, isRegex, callback);
    });
  }

  /**
   * Takes up a change that somebody else has made to the stored text, once ours have been written. For a file that the
   * user looks at, since it may ask. The callback is not called when the project stores nothing.
   */
  checkContentUpdated(callback?: () => void): void {
    if (this._project.canSetFileContent()) this._storedText().checkUpdated(callback);
  }

  /** Other programs may have written the file: its text is read again before anybody gets it. */
  markTextOld(): void {
    if (this.contentLoaded() && this._project.type() === projectTypes.FileSystem)
      this._storedText().markOld();
  }

  isTextOld(): boolean {
    return this._stored?.isOld() ?? false;
  }

  /**
   * Calls back at once unless the text is old. That asks nothing: a file with unsaved text, and one that has gone, stay as
   * they are until the user looks at them.
   */
  whenTextIsNew(callback: () => void): void {
    if (this._stored) this._stored.whenNew(callback);
    else callback();
  }

  private _fileText(): FileText {
    this._text ??= new FileText(this);
    return this._text;
  }

  private _storedText(): StoredText {
    this._stored ??= new StoredText(this);
    return this._stored;
  }

  // The working copy

  /** Whether there is a working copy, whatever its text. */
  isDirty(): boolean {
    return this._workingCopy !== undefined;
  }

  /** The content while the file is not dirty. */
  workingCopy(): string | null {
    this.removeWorkingCopyGetter();
    return typeof this._workingCopy === 'string' ? this._workingCopy : this.content();
  }

  /** The text as the user has left it, saved or not, and never the pretty one; null while it is not loaded. */
  presentText(): string | null {
    return this.isDirty() ? this.workingCopy() : this.plainContent();
  }

  setWorkingCopy(text: string): void {
    this._changeWorkingCopy(text);
  }

  /** Spares an editor putting its text together at every key: the getter is called once, when somebody asks. */
  setWorkingCopyGetter(getter: () => string): void {
    this._changeWorkingCopy(getter);
  }

  /** Keeps the getter's present text in its place. */
  removeWorkingCopyGetter(): void {
    if (typeof this._workingCopy === 'function') this._workingCopy = this._workingCopy();
  }

  resetWorkingCopy(): void {
    this._changeWorkingCopy(undefined);
  }

  private _changeWorkingCopy(workingCopy: string | (() => string) | undefined): void {
    this._workingCopy = workingCopy;
    this.dispatchEventToListeners('WorkingCopyChanged');
  }

  // Commits

  /** Oldest first. */
  get history(): readonly Revision[] {
    return this._history ?? [];
  }

  /**
   * The commit is made and announced at once. The callback waits for the project, and receives null or the error
   * text of a failed write; the file is then dirty again.
   */
  commitWorkingCopy(callback: WriteCallback): void {
    if (!this.isDirty()) {
      callback(null);
      return;
    }
    const text = this.workingCopy() ?? '';
    this._textForPage = text;
    this._storedText().write(text, callback);
    this._recordAction(UserActionNames.FileSaved);
  }

  /**
   * As `commitWorkingCopy`, but the callback also waits for the page, where the text is sent there, and receives why
   * that has refused it. Such a text is committed all the same.
   */
  commitToPage(callback: WriteCallback): void {
    const barrier = new CallbackBarrier();
    let failure: string | null = null;
    this._expectAnswer = () =>
      barrier.createCallback(error => {
        failure ??= error;
      });
    this.commitWorkingCopy(this._expectAnswer());
    this._expectAnswer = undefined;
    barrier.callWhenDone(() => callback(failure));
  }

  /** For who sends the committed text to the page: gives what is to be called with the page's answer. */
  answerToCommit(): WriteCallback {
    const [text, answer] = [this._textForPage, this._expectAnswer?.()];
    return error => {
      if (!error && text === this._textForPage) this._textForPage = undefined;
      answer?.(error);
    };
  }

  /**
   * Whether the user has saved a text that no page has taken: it was refused, or has met the page on its way out. Such a
   * text is stored nowhere else. It outlives the page, and who ties the file to the next one sends it there.
   */
  isSaveUntaken(): boolean {
    if (this._project.canSetFileContent() || this._textForPage === undefined) return false;
    return this._textForPage === this.plainContent();
  }

  /** For the user's save of a file without new edits: a page that has refused its text is asked once more. */
  saveAgain(): void {
    this.dispatchEventToListeners('SavedAgain');
  }

  addRevision(content: string): void {
    this._storedText().write(content, showWriteError);
  }

  /** For a text that the page has changed by itself. That is no edit, so there is nothing to save or to revert. */
  followPage(content: string): void {
    if (this.isDirty()) this.setWorkingCopy(content);
    else this._replaceText(content, () => this.dispatchEventToListeners('WorkingCopyCommitted'));
  }

  revertToOriginal(): void {
    this.requestUneditedContent(content => {
      if (content === null) return;
      this.addRevision(content);
      this._forgetCommittedChanges();
    });
    this._recordAction(UserActionNames.ApplyOriginalContent);
  }

  /** The callback is not called when the original cannot be had, or not be written. */
  revertAndClearHistory(callback: (uiSourceCode: UISourceCode) => void): void {
    this.requestUneditedContent(content => {
      if (content === null) return;
      this._storedText().write(content, error => {
        showWriteError(error);
        if (error) return;
        this._clearRevisionHistory();
        this._forgetCommittedChanges();
        callback(this);
      });
    });
    this._recordAction(UserActionNames.RevertRevision);
  }

  /** Whether there are commits that would be lost with the page. */
  hasUnsavedCommittedChanges(): boolean {
    if (this._isSavedWithFileManager || this._project.canSetFileContent() || !this._isEditable) return false;
    // An extension that listens for commits is taken to save them.
    const topic: typeof ExtensionEvents.ResourceContentCommitted = 'resourceContentCommitted';
    return this._hasCommittedChanges && !Velsor.extensionServer?.hasSubscribers(topic);
  }

  /**
   * Hands the text to the file manager, and commits a working copy. A folder's file that stands for none of the page is
   * where it belongs by its commit; one that the user wants elsewhere stays in its folder as it is.
   */
  saveToFileSystem(forceSaveAs: boolean): void {
    const isStored = this._project.canSetFileContent();
    if (isStored && !forceSaveAs && !this._url) {
      this.commitWorkingCopy(showWriteError);
      return;
    }
    if (this.isDirty()) {
      this._saveWithFileManager(this.workingCopy() ?? '', forceSaveAs);
      if (!isStored || !forceSaveAs) this.commitWorkingCopy(showWriteError);
      return;
    }
    this.requestContent(content => {
      if (content !== null) this._saveWithFileManager(content, forceSaveAs);
      else
        Velsor.showErrorMessage(
          UIString('Could not save %s: its content is not available.', this._originURL),
        );
    });
  }

  /** Whether there is text that would go with the window: also one that is being written, until that has been answered. */
  isUnsaved(): boolean {
    return this.isDirty() || (this._stored?.isBeingWritten() ?? false);
  }

  /** For what reads the stored text, or takes the file from its place, where a write under way would create it again. */
  whenWritten(callback: () => void): void {
    if (this._stored) this._stored.whenWritten(callback);
    else callback();
  }

  /** For the stored text. With a working copy that stays, the file has lost that, and nobody has edited it. */
  _commit(
    content: string,
    { remainingCopy, isByOthers }: { remainingCopy?: string; isByOthers?: boolean } = {},
  ): void {
    this._workingCopy = remainingCopy;
    this._hasCommittedChanges = true;
    if (this.history.at(-1)?._text !== content) {
      if (!this.history.length && this._project.canSetFileContent())
        this._uneditedText = this.plainContent() ?? undefined;
      const revision = new Revision(this, content, new Date());
      this._history ??= [];
      this._history.push(revision);
      this._project.workspace.storedRevisions.persist(revision);
    }
    // A script's read-only file has the same address, and follows the edits of the other.
    const isSavedElsewhere =
      this._url && this._isEditable && remainingCopy === undefined && this._isSavedWithCommits(content);
    if (!isSavedElsewhere && this._textBeingSaved !== content) {
      this._isSavedWithFileManager = false;
      this._textBeingSaved = undefined;
    }
    const announce = (before: string | null) => {
      this._scriptFile?.textCommitted(before);
      this.dispatchEventToListeners('WorkingCopyCommitted');
    };
    this._replaceText(content, announce, isByOthers);
    if (isSavedElsewhere) this._saveWithFileManager(content, false);
  }

  /** Without `announce` it is no commit: a write has failed, or was answered late. */
  _replaceText(content: string | null, announce?: (before: string | null) => void, isByOthers = false): void {
    const before = this.plainContent();
    const mayReturn = !announce || this.isDirty() || isByOthers;
    this._fileText().replace(content, () => {
      const change = { uiSourceCode: this, before, mayReturn };
      this._project.workspace.dispatchEventToListeners('SavedTextChanged', change);
      announce?.(before);
    });
  }

  /** The file manager does not count a URL as saved while it saves it, and the text may have changed meanwhile. */
  private _isSavedWithCommits(content: string): boolean {
    if (!Velsor.fileManager.canWriteOver()) return false;
    const isOutdated = this._textBeingSaved !== undefined && this._textBeingSaved !== content;
    return isOutdated || Velsor.fileManager.isURLSaved(this._url);
  }

  private _saveWithFileManager(content: string, forceSaveAs: boolean): void {
    this.isWhole(isWhole => {
      if (isWhole) this._handToFileManager(content, forceSaveAs);
      else Velsor.showErrorMessage(UIString(notSavedMessage, this._name));
    });
  }

  private _handToFileManager(content: string, forceSaveAs: boolean): void {
    // Hosts remember by it where a file has gone, so no two files may share one.
    const url = this._url || this._originURL;
    Velsor.fileManager.save(url, content, forceSaveAs, accepted => {
      // After a refusal later commits are not saved either.
      this._isSavedWithFileManager = accepted && this._textBeingSaved === content;
      this._textBeingSaved = undefined;
      this.dispatchEventToListeners('SavedStateUpdated');
    });
    this._textBeingSaved = content;
    Velsor.fileManager.close(url, fileExtensionFor(resourceForURL(this._url)?.mimeType));
  }

  private _restoreRevisionHistory(): void {
    const history = this._project.workspace.storedRevisions.restore(this);
    if (!history.length) return;
    this._history = history;
    this._hasCommittedChanges = true;
    this._fileText().replace(history.at(-1)!._text);
  }

  private _clearRevisionHistory(): void {
    this._project.workspace.storedRevisions.clear(this);
    this._history = undefined;
    this._uneditedText = undefined;
  }

  /** The text is the original one again, so that nothing is left to save. */
  private _forgetCommittedChanges(): void {
    this._hasCommittedChanges = false;
    this.dispatchEventToListeners('SavedStateUpdated');
  }

  private _recordAction(action: 'fileSaved' | 'applyOriginalContent' | 'revertRevision'): void {
    notifications.dispatchEventToListeners(userMetrics.UserAction, { action, url: this._url });
  }

  // Formatting and positions

  /** True from the asking on; `FormattedChanged` follows when the text is there. */
  formatted(): boolean {
    return this._text?.isFormatted ?? false;
  }

  /** Unlike `formatted`, true also while the text has not been loaded. */
  isToBeFormatted(): boolean {
    return this._text?.isToBeFormatted() ?? false;
  }

  /** Unlike `formatted`, false until the pretty-printed text is there. */
  showsFormattedText(): boolean {
    return this.formatterMapping() !== identity;
  }

  /** Between the plain text and the one that is shown now. */
  formatterMapping(): FormatterSourceMapping {
    return this._text?.mapping ?? identity;
  }

  /** Waits for the content to be loaded, and is refused while the file is dirty. */
  setFormatted(formatted: boolean): void {
    if (formatted || this._text) this._fileText().setFormatted(formatted);
  }

  scriptFile(): ScriptFile | null {
    return this._scriptFile;
  }

  setScriptFile(scriptFile: ScriptFile | null): void {
    this._scriptFile = scriptFile;
  }

  hasSourceMapping(): boolean {
    return this._sourceMapping !== null;
  }

  setSourceMapping(sourceMapping: SourceMapping | null): void {
    if (sourceMapping === this._sourceMapping) return;
    this._sourceMapping = sourceMapping;
    this.dispatchEventToListeners('SourceMappingChanged');
  }

  /** Whether the page, while it ran, has put the code of another text in place of this one. */
  isCodeReplaced(): boolean {
    return this._isCodeReplaced;
  }

  setCodeReplaced(isReplaced: boolean): void {
    if (isReplaced === this._isCodeReplaced) return;
    this._isCodeReplaced = isReplaced;
    this.dispatchEventToListeners('CodeReplaced');
  }

  /** Takes a position in the shown text. */
  uiLocationToRawLocation(lineNumber: number, columnNumber: number): RawLocation | null {
    return this.plainPositionToRawLocation(
      ...this.formatterMapping().formattedToOriginal(lineNumber, columnNumber),
    );
  }

  plainPositionToRawLocation(lineNumber: number, columnNumber: number): RawLocation | null {
    return this._sourceMapping?.uiLocationToRawLocation(this, lineNumber, columnNumber) ?? null;
  }

  /** Moves the location, in place, from the plain text into the shown one. */
  overrideLocation(location: UILocation): UILocation {
    [location.lineNumber, location.columnNumber] = this.formatterMapping().originalToFormatted(
      location.lineNumber,
      location.columnNumber,
    );
    return location;
  }

  addLiveLocation(liveLocation: LiveLocation): void {
    this._liveLocations ??= new Set();
    this._liveLocations.add(liveLocation);
  }

  removeLiveLocation(liveLocation: LiveLocation): void {
    this._liveLocations?.delete(liveLocation);
  }

  /** Locations may come and go meanwhile; one that has gone is not updated, which would bring it back. */
  updateLiveLocations(): void {
    for (const liveLocation of [...(this._liveLocations ?? [])]) {
      if (this._liveLocations?.has(liveLocation)) liveLocation.update();
    }
  }

  // Messages of the console

  consoleMessages(): PresentationMessage[] {
    return [...(this._consoleMessages ?? [])];
  }

  consoleMessageAdded(message: PresentationMessage): void {
    this._consoleMessages ??= new Set();
    this._consoleMessages.add(message);
    this.dispatchEventToListeners('ConsoleMessageAdded', message);
  }

  consoleMessageRemoved(message: PresentationMessage): void {
    this._consoleMessages?.delete(message);
    this.dispatchEventToListeners('ConsoleMessageRemoved', message);
  }

  consoleMessagesCleared(): void {
    this._consoleMessages = undefined;
    this.dispatchEventToListeners('ConsoleMessagesCleared');
  }
}

/** For commits whose caller does not hear the outcome. */
function showWriteError(error: string | null): void {
  if (error) Velsor.showErrorMessage(error);
}
