import { isComposing } from '../../foundation/page/keys.ts';
import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import type { TextRange } from '../../foundation/text/text-range.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { notifications } from '../../foundation/velsor-object.ts';
import { longestFetch } from '../../network/body/body.ts';
import type { ContentProvider } from '../../network/content-provider.ts';
import type { ConsoleMessage } from '../../runtime/console/console-message.ts';
import { StatusBarText } from '../../ui/bar/status-bar-item.ts';
import { KeyboardShortcut, type ShortcutDescriptor } from '../../ui/input/keyboard-shortcut.ts';
import { type ShortcutHandler, Shortcuts } from '../../ui/input/shortcuts.ts';
import { linkifyURLAsNode } from '../../ui/link/links.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import { awaitedView, type EmptyView, refusalView } from '../../ui/view/empty-view.ts';
import { View } from '../../ui/view/view.ts';
import { ComponentTextEditor } from '../editor/component-text-editor.ts';
import type { TextEditor, TextEditorDelegate } from '../editor/text-editor.ts';
import {
  type CurrentMatchChangedCallback,
  FrameSearch,
  type SearchResultsChangedCallback,
} from './frame-search.ts';
import { LineMessages } from './line-messages.ts';
import { parseQuery } from './search-pattern.ts';

export interface SourceFrameEvents {
  /** The first visible line. */
  ScrollChanged: number;
  SelectionChanged: TextRange;
}

declare module '../../foundation/velsor-object.ts' {
  interface Notifications {
    /** In whichever frame it happened. */
    SelectionChanged: TextRange;
  }
}

export type TextEditorFactory = (url: string, delegate: TextEditorDelegate) => TextEditor;

interface Position {
  line: number;
  column: number | undefined;
}

/**
 * A provider's text in a code editor, asked for when it is first shown or searched. Whatever should be revealed,
 * selected or found waits until the text is there and on screen. Lines and columns count from 0.
 */
export class SourceFrame extends View<SourceFrameEvents> {
  static readonly Events = { ScrollChanged: 'ScrollChanged', SelectionChanged: 'SelectionChanged' } as const;

  readonly _url: string;
  protected readonly _textEditor: TextEditor;
  private readonly _search: FrameSearch;
  private readonly _lineMessages: LineMessages;
  private readonly _shortcuts = new Shortcuts();
  private readonly _statusText = new StatusBarText('', 'source-frame-cursor-position');
  private _positionText = '';

  private _highlighterType = '';
  private _loaded = false;
  /** When the text was asked for; none after a refusal. */
  private _askedAt: number | undefined;
  private _editorAttached = false;
  /** There while the text cannot be had; the editor would show an empty one. */
  private _refusalView: EmptyView | undefined;
  /** There while the text is awaited: the editor below is empty. */
  private _awaitedView: EmptyView | undefined;

  private _positionToHighlight: Position | undefined;
  private _lineToReveal: number | undefined;
  private _lineToScrollTo: number | undefined;
  private _selectionToSet: TextRange | undefined;
  private _delayedFindSearchMatches: (() => void) | undefined;
  /** There while a search is under way. */
  private _searchAgain: (() => void) | undefined;

  constructor(
    protected readonly _contentProvider: ContentProvider,
    createEditor: TextEditorFactory = (url, delegate) => new ComponentTextEditor(url, delegate),
  ) {
    super();
    this.element.classList.add('fill', 'script-view');
    this._url = _contentProvider.contentURL();
    this._textEditor = createEditor(this._url, new TextEditorDelegateForSourceFrame(this));
    this._search = new FrameSearch(this._textEditor);
    this._lineMessages = new LineMessages(this._textEditor);
    this.addShortcuts([SourceFrame.saveShortcut()], () => this.saveEdits());
    this.element.addEventListener('keydown', event => this._handleKeyDown(event));
  }

  static createSearchRegex(query: string, modifiers?: string): RegExp {
    return parseQuery(query, modifiers).regex;
  }

  static saveShortcut(): ShortcutDescriptor {
    return KeyboardShortcut.makeDescriptor('s', KeyboardShortcut.Modifiers.CtrlOrMeta);
  }

  addShortcuts(keys: ShortcutDescriptor[], handler: ShortcutHandler): void {
    this._shortcuts.add(keys, handler);
  }

  override wasShown(): void {
    this._ensureContentLoaded();
    if (this._refusalView) return;
    this._showEditor();
    if (!this._loaded && this._askedAt !== undefined) this._showAwaited();
  }

  private _showEditor(): void {
    this._textEditor.show(this.element);
    this._editorAttached = true;
    this._applyPendingRequests();
  }

  override willHide(): void {
    super.willHide();
    this._clearPositionHighlight();
    this._lineToReveal = undefined;
  }

  /** For the status bar: where the caret is, or how much is selected, and whether keys can change the text. */
  statusBarText(): Element {
    return this._statusText.element;
  }

  /** For the status bar too: buttons of frames that have some. */
  statusBarItems(): Element[] {
    return [];
  }

  override defaultFocusedElement(): HTMLElement | undefined {
    return this._textEditor.defaultFocusedElement();
  }

  get loaded(): boolean {
    return this._loaded;
  }

  hasContent(): boolean {
    return true;
  }

  get textEditor(): TextEditor {
    return this._textEditor;
  }

  /** A text that was refused, or has not come for long, is asked for again at the next look or search. */
  private _ensureContentLoaded(): void {
    const isDue = this._askedAt !== undefined && performance.now() - this._askedAt < longestFetch(0);
    if (this._loaded || isDue) return;
    this._askedAt = performance.now();
    this._contentProvider.requestContent((content, refusal) => {
      if (this._loaded) return;
      if (refusal) this._showRefusal(refusal);
      else this.setContent(content);
    });
  }

  private _showAwaited(): void {
    this._awaitedView ??= awaitedView();
    this._awaitedView.show(this.element);
  }

  private _endWaiting(): void {
    this._awaitedView?.detach();
    this._awaitedView = undefined;
  }

  private _showRefusal(refusal: string): void {
    this._endWaiting();
    this._askedAt = undefined;
    this._editorAttached = false;
    this._textEditor.detach();
    this._refusalView?.detach();
    this._refusalView = refusalView(refusal);
    this._refusalView.show(this.element);
    this._runDelayedSearch();
  }

  private _leaveRefusal(): void {
    if (!this._refusalView) return;
    this._refusalView.detach();
    this._refusalView = undefined;
    if (this.isShowing()) this._showEditor();
  }

  override canHighlightPosition(): boolean {
    return true;
  }

  override highlightPosition(line: number, column?: number): void {
    this._lineToReveal = undefined;
    this._lineToScrollTo = undefined;
    this._selectionToSet = undefined;
    this._positionToHighlight = { line, column };
    this._applyPendingRequests();
  }

  revealLine(line: number): void {
    this._clearPositionHighlight();
    this._lineToScrollTo = undefined;
    this._selectionToSet = undefined;
    this._lineToReveal = line;
    this._applyPendingRequests();
  }

  /** Puts the line at the top. */
  scrollToLine(line: number): void {
    this._clearPositionHighlight();
    this._lineToReveal = undefined;
    this._lineToScrollTo = line;
    this._applyPendingRequests();
  }

  setSelection(textRange: TextRange): void {
    this._selectionToSet = textRange;
    this._applyPendingRequests();
  }

  private _clearPositionHighlight(): void {
    this._textEditor.clearPositionHighlight();
    this._positionToHighlight = undefined;
  }

  private _applyPendingRequests(): void {
    if (!this._loaded || !this._editorAttached || !this.isShowing()) return;
    const editor = this._textEditor;
    if (this._positionToHighlight) {
      const { line, column } = this._positionToHighlight;
      this._positionToHighlight = undefined;
      editor.highlightPosition(line, column);
    }
    if (this._lineToReveal !== undefined) editor.revealLine(this._lineToReveal);
    if (this._selectionToSet) editor.setSelection(this._selectionToSet);
    if (this._lineToScrollTo !== undefined) editor.scrollToLine(this._lineToScrollTo);
    this._lineToReveal = undefined;
    this._selectionToSet = undefined;
    this._lineToScrollTo = undefined;
  }

  /** Called for every edit, not for a text that is set. */
  onTextChanged(_oldRange: TextRange, _newRange: TextRange): void {
    this._search.textChanged();
    this.clearMessages();
  }

  /** The MIME type that chooses the colours. */
  setHighlighterType(highlighterType: string): void {
    this._highlighterType = highlighterType;
    this._updateHighlighterType('');
  }

  private _updateHighlighterType(content: string): void {
    this._textEditor.setMimeType(simplifyMimeType(this._highlighterType, content));
  }

  /**
   * A later text keeps the first visible line and the selection, and so does one that brings them back. Without one
   * the frame stays empty, and asks again when it is next shown or searched.
   */
  setContent(content: string | null): void {
    this._endWaiting();
    if (content === null && !this._loaded) {
      this._askedAt = undefined;
      this._runDelayedSearch();
      return;
    }
    this._leaveRefusal();
    const text = content ?? '';
    const editor = this._textEditor;
    const isFirst = !this._loaded;
    this._loaded = true;
    editor.setText(text);
    if (isFirst) editor.markClean();
    else this._repeatSearch();
    this._updateHighlighterType(text);

    editor.beginUpdates();
    this._lineMessages.restore();
    this._applyPendingRequests();
    this._runDelayedSearch();
    this._updateStatusText();
    this.onTextEditorContentLoaded();
    editor.endUpdates();
  }

  /** The matches stand where they were in the text before. */
  private _repeatSearch(): void {
    if (!this._searchAgain) return;
    const selection = this._textEditor.selection();
    this._searchAgain();
    this._textEditor.setSelection(selection);
  }

  private _runDelayedSearch(): void {
    this._delayedFindSearchMatches?.();
    this._delayedFindSearchMatches = undefined;
  }

  onTextEditorContentLoaded(): void {}

  /**
   * Looks for text, or for a regular expression between slashes, whose matches come later. Calls back with their number,
   * and again whenever another text is set. A later search takes the place of one that still waits for the text.
   */
  performSearch(
    query: string,
    shouldJump: boolean,
    callback: (frame: this, matches: number) => void,
    currentMatchChangedCallback?: CurrentMatchChangedCallback,
    searchResultsChangedCallback?: SearchResultsChangedCallback,
  ): void {
    this._search.reset(currentMatchChangedCallback, searchResultsChangedCallback);
    const search = (shouldJump: boolean) =>
      this._search.run(query, shouldJump, () => callback(this, this._search.results.length));
    this._searchAgain = () => search(false);
    this._delayedFindSearchMatches = this._loaded ? undefined : () => search(shouldJump);
    if (this._loaded) search(shouldJump);
    this._ensureContentLoaded();
  }

  /** The match that was current stays selected. */
  searchCanceled(): void {
    this._delayedFindSearchMatches = undefined;
    this._searchAgain = undefined;
    if (this._loaded) this._search.cancel();
    else this._search.reset();
  }

  /** False when the expression takes too long for the text: there may be more matches. */
  isSearchComplete(): boolean {
    return this._search.isComplete;
  }

  hasSearchResults(): boolean {
    return this._search.results.length > 0;
  }

  jumpToFirstSearchResult(): void {
    this.jumpToSearchResult(0);
  }

  jumpToLastSearchResult(): void {
    this.jumpToSearchResult(-1);
  }

  jumpToNextSearchResult(): void {
    this._search.jumpToNext();
  }

  jumpToPreviousSearchResult(): void {
    this._search.jumpToPrevious();
  }

  showingFirstSearchResult(): boolean {
    return this.hasSearchResults() && this.currentSearchResultIndex === 0;
  }

  showingLastSearchResult(): boolean {
    return this.hasSearchResults() && this.currentSearchResultIndex === this._search.results.length - 1;
  }

  /** -1 when no match is current. */
  get currentSearchResultIndex(): number {
    return this._search.currentIndex;
  }

  /** -1 is the last match, the number of matches the first. */
  jumpToSearchResult(index: number): void {
    this._search.jumpTo(index);
  }

  replaceSearchMatchWith(text: string): void {
    this._search.replaceCurrent(text);
  }

  replaceAllWith(query: string, replacement: string): void {
    this._search.replaceAll(query, replacement, () => this._repeatSearch());
  }

  /** Shows the message under its line until the text is edited. */
  addMessage(message: ConsoleMessage): void {
    this._lineMessages.keep(message);
    if (this._loaded) this.addMessageToSource(message.line - 1, message);
  }

  clearMessages(): void {
    this._lineMessages.clear();
  }

  /** Unlike `addMessage` it counts lines from 0, and the message goes when the text is set anew. */
  addMessageToSource(lineNumber: number, message: ConsoleMessage): void {
    this._lineMessages.add(lineNumber, message);
  }

  removeMessageFromSource(lineNumber: number, message: ConsoleMessage): void {
    this._lineMessages.remove(lineNumber, message);
  }

  populateLineGutterContextMenu(_contextMenu: ContextMenu, _lineNumber: number): void {}

  populateTextAreaContextMenu(_contextMenu: ContextMenu, _lineNumber: number): void {}

  inheritScrollPositions(sourceFrame: SourceFrame): void {
    this._textEditor.inheritScrollPositions(sourceFrame.textEditor);
  }

  canEditSource(): boolean {
    return false;
  }

  commitEditing(_text: string): void {}

  selectionChanged(textRange: TextRange): void {
    this._positionText = this._describe(textRange);
    this._updateStatusText();
    this.dispatchEventToListeners('SelectionChanged', textRange);
    notifications.dispatchEventToListeners('SelectionChanged', textRange);
  }

  scrollChanged(lineNumber: number): void {
    this.dispatchEventToListeners('ScrollChanged', lineNumber);
  }

  _editorFocused(): void {
    this._search.dropCurrent();
  }

  protected setReadOnly(readOnly: boolean): void {
    this._textEditor.setReadOnly(readOnly);
    this._updateStatusText();
  }

  private _updateStatusText(): void {
    const isReadOnly = this._loaded && this._textEditor.readOnly();
    const parts = [this._positionText, isReadOnly ? UIString('Read-only') : ''];
    this._statusText.setText(parts.filter(Boolean).join('  \u2758  '));
  }

  private _describe(textRange: TextRange): string {
    if (textRange.isEmpty())
      return UIString('Line %d, Column %d', textRange.endLine + 1, textRange.endColumn + 1);
    const range = textRange.normalize();
    const { length } = this._textEditor.copyRange(range);
    if (!range.linesCount) return UIString('%d characters selected', length);
    return UIString('%d lines, %d characters selected', range.linesCount + 1, length);
  }

  private _handleKeyDown(event: KeyboardEvent): void {
    if (!isComposing(event)) this._shortcuts.handle(event);
  }

  /** False for a text that cannot be edited. */
  saveEdits(): boolean {
    if (this._textEditor.readOnly()) return false;
    this.commitEditing(this._textEditor.text());
    return true;
  }
}

/** What the editor reports goes to the frame's methods of the same names, which frames of other kinds extend. */
class TextEditorDelegateForSourceFrame implements TextEditorDelegate {
  constructor(private readonly _sourceFrame: SourceFrame) {}

  onTextChanged(oldRange: TextRange, newRange: TextRange): void {
    this._sourceFrame.onTextChanged(oldRange, newRange);
  }

  selectionChanged(textRange: TextRange): void {
    this._sourceFrame.selectionChanged(textRange);
  }

  scrollChanged(lineNumber: number): void {
    this._sourceFrame.scrollChanged(lineNumber);
  }

  editorFocused(): void {
    this._sourceFrame._editorFocused();
  }

  populateLineGutterContextMenu(contextMenu: ContextMenu, lineNumber: number): void {
    this._sourceFrame.populateLineGutterContextMenu(contextMenu, lineNumber);
  }

  populateTextAreaContextMenu(contextMenu: ContextMenu, lineNumber: number): void {
    this._sourceFrame.populateTextAreaContextMenu(contextMenu, lineNumber);
  }

  createLink(hrefValue: string, isExternal: boolean): Element {
    const target = ParsedURL.completeURL(this._sourceFrame._url, hrefValue) ?? hrefValue;
    return linkifyURLAsNode(target, hrefValue, undefined, isExternal);
  }
}

/** Scripts have many names. PHP without markup around it is a language of its own. */
function simplifyMimeType(mimeType: string, content: string): string {
  if (/javascript|jscript|ecmascript/.test(mimeType)) return 'text/javascript';
  if (mimeType === 'text/x-php' && content.split('\n').some(hasServerTag)) return 'application/x-httpd-php';
  return mimeType;
}

/** Not by an expression, which would start over at every "<?" of a long line. */
function hasServerTag(line: string): boolean {
  const start = line.indexOf('<?');
  return start >= 0 && line.includes('?>', start + 2);
}
