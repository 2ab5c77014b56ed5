import { consume } from '../../foundation/page/events.ts';
import { enclosingNodeOrSelfWithClass } from '../../foundation/page/nodes.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import type { CursorBox, TokenPosition } from '../../source-view/editor/text-editor.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import type { DecorationRemover } from '../chunks/chunked-panel.ts';
import { type Decoration, lineNumberOfRow } from '../chunks/text-editor-chunk.ts';
import { BraceMatcher } from '../model/brace-matcher.ts';
import type { TextEditorModel } from '../model/text-editor-model.ts';
import { handleClipboard } from './editing/clipboard.ts';
import { type KeyCommand, KeyCommands } from './editing/key-commands.ts';
import { EditReadBack } from './editing/read-back.ts';
import { TextDrag } from './editing/text-drag.ts';
import type { TextEditorMainChunk } from './main-chunk.ts';
import { boxOfColumns, columnAt, cursorBox } from './measuring.ts';
import { isInDecorations, rowClass } from './page-text.ts';
import { PaintedPanel } from './painting/painted-panel.ts';
import type { LinkMaker } from './painting/row-painter.ts';
import { clampRange, type Position } from './positions.ts';
import { tokenAt } from './token-lookup.ts';
import './text-panel.css';

export interface MainPanelDelegate {
  /** Of every change of the page's selection while the panel is shown; null when that lies outside the text. */
  selectionChanged(range: TextRange | null): void;
  populateTextAreaContextMenu(contextMenu: ContextMenu, lineNumber: number | undefined): void;
  createLink: LinkMaker;
  /** Both hold back the repaints of the whole editor, this panel's among them. */
  beginUpdates(): void;
  endUpdates(): void;
}

/** The text area of the editor: painted rows that the user selects in and edits. It is read-only at first. */
export class TextEditorMainPanel extends PaintedPanel {
  readonly braceMatcher: BraceMatcher;
  /** By key number. */
  readonly shortcuts: Map<number, KeyCommand>;
  /** By typed character. */
  readonly charOverrides = new Map<string, KeyCommand>();
  private readonly _keyCommands: KeyCommands;
  private readonly _readBack: EditReadBack;
  private readonly _textDrag: TextDrag;
  private _readOnly = true;
  private _isShowing = false;
  private _removePositionHighlight?: DecorationRemover;

  constructor(
    private readonly _delegate: MainPanelDelegate,
    textModel: TextEditorModel,
    syncScrollListener: () => void,
    private readonly _syncDecorationsForLine: (lineNumber: number) => void,
  ) {
    super(
      textModel,
      (hrefValue, isExternal) => _delegate.createLink(hrefValue, isExternal),
      syncScrollListener,
    );
    const container = this._container;
    this.braceMatcher = new BraceMatcher(textModel);
    this._keyCommands = new KeyCommands(this, textModel);
    this.shortcuts = this._keyCommands.createShortcuts();
    this._readBack = new EditReadBack(this, container, textModel, this._selection, _syncDecorationsForLine);
    this._textDrag = new TextDrag(this, container, textModel);
    handleClipboard(this, container, textModel);

    this.element.tabIndex = 0;
    container.tabIndex = 0;
    container.role = 'textbox';
    container.ariaMultiLine = 'true';
    container.spellcheck = false;
    this.element.addEventListener('focus', () => this._handleElementFocus());
    container.addEventListener('focus', () => this._handleFocused());
    container.addEventListener('mousedown', ({ target }) => {
      // It brings the focus, and would find the old selection restored under it.
      if (!this.hasFocus() && !isInDecorations(target)) this._selection.forget();
    });
    // The notice of a new selection may come after the next key.
    this.element.addEventListener('keydown', () => this.selection(), true);
    this.buildChunks();
  }

  wasShown(): void {
    document.addEventListener('selectionchange', this._handleSelectionChange);
    this._isShowing = true;
    if (!this._domUpdateCoalescingLevel) this._readBack.watcher.attach();
  }

  override willHide(): void {
    this._readBack.finishComposition();
    document.removeEventListener('selectionchange', this._handleSelectionChange);
    this._readBack.watcher.detach();
    this._isShowing = false;
    super.willHide();
  }

  /** What the panel changes itself is not read back. */
  override beginDomUpdates(): void {
    if (!this._domUpdateCoalescingLevel) this._readBack.watcher.detach();
    super.beginDomUpdates();
  }

  override endDomUpdates(): void {
    super.endDomUpdates();
    if (!this._domUpdateCoalescingLevel && this._isShowing) this._readBack.watcher.attach();
  }

  readOnly(): boolean {
    return this._readOnly;
  }

  setReadOnly(readOnly: boolean, requestFocus: boolean): void {
    if (this._readOnly === readOnly) return;
    this._readBack.finishComposition();
    this._readOnly = readOnly;
    this._container.classList.toggle('text-editor-editable', !readOnly);
    this._container.contentEditable = readOnly ? 'inherit' : 'plaintext-only';
    if (!readOnly && requestFocus) this._updateSelectionOnStartEditing();
  }

  defaultFocusedElement(): HTMLElement {
    return this._readOnly ? this.element : this._container;
  }

  focus(): void {
    this.defaultFocusedElement().focus({ preventScroll: true });
  }

  /** Not while a field under a line has it. */
  hasFocus(): boolean {
    const focused = document.activeElement;
    return this.element.contains(focused) && !isInDecorations(focused);
  }

  /** The page's selection, from the anchor to the caret; null if it reaches outside the text. */
  selection(): TextRange | null {
    if (this._readBack.isComposing) return this._selection.last() ?? null;
    return this._selection.refresh();
  }

  lastSelection(): TextRange | undefined {
    return this._selection.last();
  }

  /** Without the focus, the range waits until the text gets it. */
  setSelection(range: TextRange): void {
    if (this.hasFocus()) {
      this.restoreSelection(range);
      return;
    }
    // One that the focus has left behind in the text would be taken for the newer one.
    if (this._selection.read()) getSelection()!.empty();
    this._selection.remember(range);
  }

  restoreSelection(range: TextRange | null, scrollIntoView = false): void {
    if (!range) return;
    this._readBack.finishComposition();
    this._selection.restore(range);
    if (scrollIntoView) this._revealColumns(this._selection.last()!.collapseToEnd());
  }

  editAtOnce(edit: () => TextRange | null | undefined): void {
    this._delegate.beginUpdates();
    const selection = this._selection.discard(edit);
    this._delegate.endUpdates();
    this.restoreSelection(selection ?? null, true);
  }

  scrollByPage(direction: 'forward' | 'backward'): number {
    const lineHeight = parseFloat(getComputedStyle(this._container).lineHeight);
    const lines = Math.max(1, Math.floor(this.clientHeight() / lineHeight) - 1);
    this.element.scrollTop += (direction === 'forward' ? lines : -lines) * lineHeight;
    return lines;
  }

  /** For the keys that the editor as a whole has no use for. */
  handleKeyDown(key: number, event: KeyboardEvent): void {
    if (this.shortcuts.get(key)?.()) consume(event, true);
  }

  undo(): void {
    this._keyCommands.undo();
  }

  redo(): void {
    this._keyCommands.redo();
  }

  override textChanged(oldRange: TextRange, newRange: TextRange, isEdit: boolean): void {
    this._textDrag.forget();
    if (!this._readBack.forgetInput()) {
      super.textChanged(oldRange, newRange, isEdit);
      return;
    }
    // The rows hold a composition that the model has never seen.
    this._selection.keepAcross(oldRange, newRange, isEdit, () => this.buildChunks());
  }

  override makeLineAChunk(lineNumber: number): TextEditorMainChunk | undefined {
    this._readBack.finishComposition();
    return super.makeLineAChunk(lineNumber);
  }

  /** An element is found on whatever line it has moved to. */
  override removeDecoration(lineNumber: number, decoration: Decoration): void {
    const line = typeof decoration === 'string' ? lineNumber : this._lineNumberOf(decoration);
    if (line === undefined) return;
    super.removeDecoration(line, decoration);
    this._syncDecorationsForLine(line);
  }

  /** Marks the current search result, in place of the one before. */
  markAndRevealRange(range: TextRange | null | undefined): void {
    const marked = range ? clampRange(range.normalize(), this._textModel) : undefined;
    if (marked) this.makeLineAChunk(marked.startLine);
    this._markRange(marked);
    if (marked) this._revealColumns(marked);
  }

  highlightPosition(lineNumber: number, column: number): void {
    this.clearPositionHighlight();
    this.revealLine(lineNumber);
    if (!this._readOnly) this.restoreSelection(TextRange.createFromLocation(lineNumber, column));
    this._removePositionHighlight = this.addDecoration(lineNumber, 'gravik-highlighted-line');
  }

  clearPositionHighlight(): void {
    this._removePositionHighlight?.();
    this._removePositionHighlight = undefined;
  }

  populateContextMenu(target: EventTarget | null, contextMenu: ContextMenu): void {
    this._delegate.populateTextAreaContextMenu(contextMenu, this._lineNumberOf(target));
  }

  tokenAtTextPosition(lineNumber: number, column: number): TokenPosition | undefined {
    return tokenAt(this._textModel, this.mimeType, lineNumber, column);
  }

  /** Only for lines in and around the view. */
  cursorPositionToCoordinates(lineNumber: number, column: number): CursorBox | undefined {
    const row = this.chunkForLine(lineNumber)?.expandedLineRow(lineNumber);
    if (!row || column < 0 || column > this._textModel.lineLength(lineNumber)) return undefined;
    return cursorBox(row, column);
  }

  /** The character at the point, or the end of the line for a point just beside it. */
  coordinatesToCursorPosition(x: number, y: number): TextRange | undefined {
    const element = document.elementFromPoint(x, y);
    const lineNumber = isInDecorations(element) ? undefined : this._lineNumberOf(element);
    if (lineNumber === undefined) return undefined;
    const row = this.chunkForLine(lineNumber).expandedLineRow(lineNumber);
    if (!row || y >= row.getBoundingClientRect().top + parseFloat(getComputedStyle(row).lineHeight))
      return undefined;
    const column = columnAt(row, this._textModel.lineLength(lineNumber), x);
    return column === undefined ? undefined : TextRange.createFromLocation(lineNumber, column);
  }

  /** Where a click at the point would put the caret. */
  positionAtPoint(x: number, y: number): Position | undefined {
    const caret = document.caretPositionFromPoint(x, y);
    return caret
      ? this._selection.positionOf({ container: caret.offsetNode, offset: caret.offset })
      : undefined;
  }

  protected _mayTouchRows(): boolean {
    return !this._readBack.isComposing;
  }

  private readonly _handleSelectionChange = (): void => {
    if (!this._readBack.isComposing) this._delegate.selectionChanged(this.selection());
  };

  private _handleElementFocus(): void {
    if (!this._readOnly) this.focus();
  }

  private _handleFocused(): void {
    this.restoreSelection(this._selection.last() ?? null);
  }

  private _updateSelectionOnStartEditing(): void {
    this.focus();
    if (!this.selection()) this.restoreSelection(TextRange.createFromLocation(0, 0));
  }

  /** Of the range's first line. What is not wholly in view comes to the middle. */
  private _revealColumns(range: TextRange): void {
    const { startLine, startColumn } = range;
    const chunk = this.chunkForLine(startLine);
    this._selection.keep(() => chunk.expand());
    this._revealRow(chunk.expandedLineRow(startLine)!);
    // A panel without height scrolls nowhere, and may have collapsed the chunk again.
    const row = chunk.expandedLineRow(startLine);
    if (!row) return;
    const box = boxOfColumns(row, startColumn, range.linesCount ? startColumn : range.endColumn);
    const left = box.left - this.element.getBoundingClientRect().left;
    const room = this.element.clientWidth - box.width;
    if (left < 0 || left > room) this.element.scrollLeft += left - Math.max(0, room) / 2;
  }

  private _lineNumberOf(target: EventTarget | null): number | undefined {
    const row = enclosingNodeOrSelfWithClass(target, rowClass);
    return row?.parentNode === this._container ? lineNumberOfRow(row) : undefined;
  }
}
