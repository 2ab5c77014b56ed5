/*
 * Binds a text model, a text panel and a gutter into one view. Many calls are passed straight on
 * to one of them. A change of the text reaches the model first, whose event then updates both
 * panels, clears the bracket underlines and realigns the view; edits are also reported to the
 * delegate, whole replacements are not. Selection changes come back from the text panel and go to
 * the two highlighters and the delegate. Calls to `beginUpdates` and `endUpdates` belong in pairs,
 * as aligning the panels waits while repaints are held back.
 */
import { consume } from '../foundation/page/events.ts';
import { enclosingNodeOrSelfWithNodeName } from '../foundation/page/nodes.ts';
import { settings } from '../foundation/settings/settings.ts';
import type { CompletionDictionary } from '../foundation/text/completion-dictionary.ts';
import { followLine, sameLines } from '../foundation/text/text-comparison.ts';
import { type SourceRange, TextRange } from '../foundation/text/text-range.ts';
import { KeptPlace } from '../source-view/editor/kept-place.ts';
import type {
  CursorBox,
  TextEditor,
  TextEditorDelegate,
  TextEditorEvents,
  TokenPosition,
} from '../source-view/editor/text-editor.ts';
import { markBeingEdited } from '../ui/input/editing.ts';
import { KeyboardShortcut } from '../ui/input/keyboard-shortcut.ts';
import { ContextMenu } from '../ui/menu/context-menu.ts';
import { type DomChangeRecord, highlightRangesWithStyleClass } from '../ui/text/highlighting.ts';
import { View } from '../ui/view/view.ts';
import type { DecorationRemover } from './chunks/chunked-panel.ts';
import { BraceHighlightController } from './controllers/brace-highlight-controller.ts';
import { SmartBraceController } from './controllers/smart-brace-controller.ts';
import { TokenHighlighter } from './controllers/token-highlighter.ts';
import { WordMovementController } from './controllers/word-movement-controller.ts';
import { EditorScrolling } from './editor-scrolling.ts';
import { TextEditorGutterPanel } from './gutter/gutter-panel.ts';
import { anyLineBreak, type TextChange, TextEditorModel } from './model/text-editor-model.ts';
import type { KeyCommand } from './text-panel/editing/key-commands.ts';
import { TextEditorMainPanel } from './text-panel/main-panel.ts';
import { isInDecorations } from './text-panel/page-text.ts';
import type { HighlightDescriptor } from './text-panel/painting/overlay-highlights.ts';
import { clampRange } from './text-panel/positions.ts';

/**
 * A breakpoint has this class in any case and the next two in addition; all three go to the gutter
 * alone, whereas the execution line is marked in both panels.
 */
const breakpointClass = 'gravik-breakpoint';
const disabledClass = 'gravik-breakpoint-disabled';
const conditionalClass = 'gravik-breakpoint-conditional';
const executionLineClass = 'gravik-execution-line';

/** Between the gutter and the text, in pixels. */
const gutterGap = 2;

/**
 * A code editor that needs no library: a model of lines, shown by a gutter and a text panel that this class keeps in
 * step. It starts read-only, marks only the current match of a search, and completes nothing.
 */
export class DefaultTextEditor extends View<TextEditorEvents> implements TextEditor {
  private readonly _textModel = new TextEditorModel();
  private readonly _mainPanel: TextEditorMainPanel;
  private readonly _gutterPanel: TextEditorGutterPanel;
  private readonly _scrolling: EditorScrolling;
  private readonly _tokenHighlighter: TokenHighlighter;
  private readonly _braceHighlighter: BraceHighlightController;
  /** Tried before those of the text panel. */
  private readonly _shortcuts = new Map<number, KeyCommand>();

  /**
   * One function for each panel while a line is marked, else empty.
   */
  private _executionLineRemovers: DecorationRemover[] = [];
  /**
   * Once true it stays so: the line height is taken from the gutter a single time.
   */
  private _lineHeightSynced = false;
  /**
   * Used when one text replaces another, to carry the place over; `forgetText` starts a new one.
   */
  private _place = new KeptPlace(this);
  /**
   * Tells a first text, which has nothing to carry over, from one that replaces another.
   */
  private _hasText = false;

  /**
   * The callbacks use fields that are filled only further down, such as `_scrolling`. They look
   * them up when called, so the panels must not call them while they are being built.
   */
  constructor(
    _url: string | undefined,
    private readonly _delegate: TextEditorDelegate,
  ) {
    super();
    const model = this._textModel;
    const syncDecorations = (lineNumber: number) => this._syncDecorationsForLine(lineNumber);
    const main = new TextEditorMainPanel(
      {
        selectionChanged: range => this._selectionChanged(range),
        populateTextAreaContextMenu: (menu, line) => _delegate.populateTextAreaContextMenu(menu, line ?? 0),
        createLink: (value, isExternal) => _delegate.createLink(value, isExternal),
        beginUpdates: () => this.beginUpdates(),
        endUpdates: () => this.endUpdates(),
      },
      model,
      () => this._scrolling.syncGutter(),
      syncDecorations,
    );
    this._mainPanel = main;
    this._gutterPanel = new TextEditorGutterPanel(model, syncDecorations, row => this._syncLineHeight(row));
    this._scrolling = new EditorScrolling(main, this._gutterPanel, line => _delegate.scrollChanged(line));
    this._tokenHighlighter = new TokenHighlighter(main, model);
    this._braceHighlighter = new BraceHighlightController(main, model, main.braceMatcher);
    this._registerShortcuts();

    const { element } = this;
    element.classList.add('default-text-editor', 'fill', 'source-code');
    element.append(this._gutterPanel.element, main.element);
    model.addEventListener('TextChanged', ({ data }) => this._textChanged(data));
    // Focus events do not bubble, so they are caught on their way down to the elements inside the
    // panel.
    main.element.addEventListener('focus', event => this._handleFocus(event), true);
    element.addEventListener('keydown', event => this._handleKeyDown(event));
    element.addEventListener('mousedown', event => this._onMouseDown(event));
    element.addEventListener('contextmenu', event => this._contextMenu(event));
  }

  /**
   * Two sets of maps are filled. Select-all and the word keys go to this class's own map; the
   * bracket handlers go to the maps of the text panel, which are asked only when no shortcut here
   * has dealt with the key.
   */
  private _registerShortcuts(): void {
    const [main, model] = [this._mainPanel, this._textModel];
    this._shortcuts.set(KeyboardShortcut.SelectAll, () => {
      main.setSelection(model.range());
      return true;
    });
    new WordMovementController(main, model)._registerShortcuts(this._shortcuts);
    const smartBraces = new SmartBraceController(main, model, main.braceMatcher);
    smartBraces.registerShortcuts(main.shortcuts);
    smartBraces.registerCharOverrides(main.charOverrides);
  }

  /**
   * The order matters: the gutter has a width only once it is in the page, and the text must stand
   * at its final left edge before the scrolling takes up its place.
   */
  override wasShown(): void {
    markBeingEdited(this.element, !this.readOnly());
    this._mainPanel.wasShown();
    this._updatePanelOffsets();
    this._scrolling.wasShown();
  }

  /**
   * The scrolling comes first, before the panels deal with being hidden.
   */
  override willHide(): void {
    this._scrolling.willHide();
    this._mainPanel.willHide();
    this._gutterPanel.willHide();
    markBeingEdited(this.element, false);
  }

  override onResize(): void {
    this._mainPanel.resize();
    this._gutterPanel.resize();
    this._updatePanelOffsets();
  }

  /**
   * The gutter is left out, as it is scrolled along with the text.
   */
  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this._mainPanel.element];
  }

  override defaultFocusedElement(): HTMLElement {
    return this._mainPanel.defaultFocusedElement();
  }

  override focus(): void {
    this._mainPanel.focus();
  }

  undo(): void {
    this._mainPanel.undo();
  }

  redo(): void {
    this._mainPanel.redo();
  }

  isClean(): boolean {
    return this._textModel.isClean();
  }

  clearHistory(): void {
    this._textModel.clearHistory();
  }

  markClean(): void {
    this._textModel.markClean();
  }

  indent(): string {
    return settings.textEditorIndent.get();
  }

  cursorPositionToCoordinates(lineNumber: number, column: number): CursorBox | undefined {
    return this._mainPanel.cursorPositionToCoordinates(lineNumber, column);
  }

  coordinatesToCursorPosition(x: number, y: number): TextRange | undefined {
    return this._mainPanel.coordinatesToCursorPosition(x, y);
  }

  tokenAtTextPosition(lineNumber: number, column = 0): TokenPosition | undefined {
    return this._mainPanel.tokenAtTextPosition(lineNumber, column);
  }

  setMimeType(mimeType: string): void {
    this._mainPanel.setMimeType(mimeType);
  }

  /** An editor that becomes editable while it is shown takes the focus. */
  setReadOnly(readOnly: boolean): void {
    this._mainPanel.setReadOnly(readOnly, this.isShowing());
    // A hidden editor does not count as being edited, even if it is editable; `wasShown` catches
    // up on that.
    markBeingEdited(this.element, !readOnly && this.isShowing());
  }

  readOnly(): boolean {
    return this._mainPanel.readOnly();
  }

  highlightRange(range: TextRange, cssClass: string): HighlightDescriptor {
    return this._mainPanel.highlightRange(range, cssClass);
  }

  /** Marks every match of the pattern until `removeHighlight`. */
  highlightRegex(regex: string, cssClass: string): HighlightDescriptor {
    return this._mainPanel.highlightRegex(regex, cssClass);
  }

  removeHighlight(highlight: HighlightDescriptor): void {
    this._mainPanel.removeHighlight(highlight);
  }

  /** For an element of the text: the spans that this adds are not taken for an edit. */
  highlightRangesWithStyleClass(
    element: Element,
    resultRanges: SourceRange[],
    styleClass: string,
    changes?: DomChangeRecord[],
  ): void {
    this._mainPanel.updateDom(() =>
      highlightRangesWithStyleClass(element, resultRanges, styleClass, changes),
    );
  }

  /**
   * A line outside the text is ignored, as it is in the other methods that check `_hasLine`.
   */
  revealLine(lineNumber: number): void {
    if (this._hasLine(lineNumber)) this._scrolling.revealLine(lineNumber);
  }

  addBreakpoint(lineNumber: number, disabled: boolean, conditional: boolean): void {
    if (!this._hasLine(lineNumber)) return;
    // Taking off the old classes and adding up to three new ones is held together as one update.
    this.beginUpdates();
    // Without this a variant from an earlier call would stay: disabled first and conditional later
    // would show as both.
    this.removeBreakpoint(lineNumber);
    this._gutterPanel.addDecoration(lineNumber, breakpointClass);
    if (disabled) this._gutterPanel.addDecoration(lineNumber, disabledClass);
    if (conditional) this._gutterPanel.addDecoration(lineNumber, conditionalClass);
    this.endUpdates();
  }

  removeBreakpoint(lineNumber: number): void {
    // `addBreakpoint` comes through here for lines without a breakpoint too, so a class may well
    // be absent.
    for (const className of [breakpointClass, disabledClass, conditionalClass])
      this._gutterPanel.removeDecoration(lineNumber, className);
  }

  setExecutionLine(lineNumber: number): void {
    if (!this._hasLine(lineNumber)) return;
    // The removers of an earlier line are replaced here, not run, so `clearExecutionLine` has to
    // come before another line is set.
    this._executionLineRemovers = [this._mainPanel, this._gutterPanel].map(panel =>
      panel.addDecoration(lineNumber, executionLineClass),
    );
  }

  clearExecutionLine(): void {
    // `splice` empties the list while handing it over, so a second call does nothing.
    for (const remove of this._executionLineRemovers.splice(0)) remove();
  }

  addDecoration(lineNumber: number, element: Element): void {
    if (!this._hasLine(lineNumber)) return;
    this._mainPanel.addDecoration(lineNumber, element);
    this._gutterPanel.addDecoration(lineNumber, element);
    // The element can make the line taller, so its number has to be given the new height.
    this._syncDecorationsForLine(lineNumber);
  }

  /** The element is found wherever edits have moved it. */
  removeDecoration(lineNumber: number, element: Element): void {
    this._mainPanel.removeDecoration(lineNumber, element);
    this._gutterPanel.removeDecoration(lineNumber, element);
  }

  /**
   * The list of matches is not used; only the current one is selected, marked and brought into
   * view. Without a range the old mark goes and the selection stays.
   */
  highlightSearchResults(_found: readonly TextRange[], range: TextRange | undefined): void {
    if (range) this.setSelection(range);
    this._mainPanel.markAndRevealRange(range);
    if (range) this.revealLine(range.startLine);
  }

  cancelSearchResultsHighlight(): void {
    this._mainPanel.markAndRevealRange(undefined);
  }

  /**
   * A negative line is ignored and one past the end becomes the last. A column that the line does
   * not have becomes 0: column 99 in a line of 8 characters gives 0, column 8 is still accepted.
   */
  override highlightPosition(lineNumber: number, columnNumber = 0): void {
    if (lineNumber < 0) return;
    const line = Math.min(lineNumber, this.linesCount - 1);
    const column = columnNumber >= 0 && columnNumber <= this._textModel.lineLength(line) ? columnNumber : 0;
    this._mainPanel.highlightPosition(line, column);
    this.revealLine(line);
  }

  clearPositionHighlight(): void {
    this._mainPanel.clearPositionHighlight();
  }

  inheritScrollPositions(textEditor: TextEditor): void {
    // Another kind of editor has no such scrolling state, so nothing is taken from it.
    if (textEditor instanceof DefaultTextEditor) this._scrolling.inherit(textEditor._scrolling);
  }

  beginUpdates(): void {
    this._mainPanel.beginUpdates();
    this._gutterPanel.beginUpdates();
  }

  endUpdates(): void {
    this._mainPanel.endUpdates();
    this._gutterPanel.endUpdates();
    // Changes during the update may have altered the gutter's width, and aligning was put off
    // until now.
    this._updatePanelOffsets();
  }

  scrollToLine(lineNumber: number): void {
    if (this._hasLine(lineNumber)) this._scrolling.scrollToLine(lineNumber);
  }

  firstVisibleLine(): number {
    return this._scrolling.viewport().firstLine;
  }

  lastVisibleLine(): number {
    return this._scrolling.viewport().lastLine;
  }

  overrideViewportForTest(scrollTop: number, clientHeight: number, chunkSize: number): void {
    this._mainPanel.overrideViewportForTest(scrollTop, clientHeight, chunkSize);
  }

  editRange(range: TextRange, text: string): TextRange {
    // The last selection goes along with the edit, since a caller's range need not have anything
    // to do with the caret.
    return this._textModel.editRange(this._withinText(range), text, this._mainPanel.lastSelection());
  }

  /** The page's while the focus is in the text, else the last one. */
  selection(): TextRange {
    const current = this._mainPanel.hasFocus() ? this._mainPanel.selection() : null;
    // Before anything has been selected the caret counts as standing at the start of the text.
    return current ?? this.lastSelection() ?? TextRange.createFromLocation(0, 0);
  }

  /** Follows the user too, not only `setSelection`. */
  lastSelection(): TextRange | undefined {
    return this._mainPanel.lastSelection();
  }

  setSelection(textRange: TextRange): void {
    this._mainPanel.setSelection(textRange);
    // Reports what `selection()` gives now, not the argument itself.
    this._delegate.selectionChanged(this.selection());
  }

  copyRange(range: TextRange): string {
    // The model joins lines with its own line break, while callers get "\n" whichever that is.
    return this._textModel.copyRange(this._withinText(range)).replaceAll(this._textModel.lineBreak, '\n');
  }

  /**
   * A first text is simply set. A later one is compared with the old line by line, so that
   * breakpoints and the place on the page can move along with lines that are still there.
   */
  setText(text: string): void {
    const [model, hadText] = [this._textModel, this._hasText];
    this._hasText = true;
    if (!hadText) {
      model.setText(text);
      return;
    }
    // Both are split at any kind of line break, so texts that differ only in those count as the
    // same lines.
    const [oldLines, newLines] = [model.text(), text].map(text => text.split(anyLineBreak));
    const passages = sameLines(oldLines, newLines);
    const newLineOf = (line: number) => followLine(passages, line);
    // Cleared before the marks are collected, so the execution line is not carried over as one of
    // them.
    this.clearExecutionLine();
    // Read while the old text is still in place, as the line numbers refer to that one.
    const marks = this._gutterPanel.marks();
    this._place.keep(oldLines, newLines, passages, () => {
      model.setText(text, newLineOf);
      for (const [oldLine, className] of marks) {
        const line = newLineOf(oldLine);
        if (line !== undefined) this._gutterPanel.addDecoration(line, className);
      }
    });
  }

  /**
   * The text on display stays, but the next `setText` treats its text as a first one and carries
   * neither marks nor place over.
   */
  forgetText(): void {
    this._place = new KeptPlace(this);
    this._hasText = false;
  }

  text(): string {
    return this._textModel.text();
  }

  range(): TextRange {
    return this._textModel.range();
  }

  line(lineNumber: number): string {
    return this._textModel.line(lineNumber);
  }

  get linesCount(): number {
    return this._textModel.linesCount;
  }

  setAttribute(line: number, name: string, value: unknown): void {
    this._textModel.setAttribute(line, name, value);
  }

  getAttribute(line: number, name: string): unknown {
    return this._textModel.getAttribute(line, name);
  }

  removeAttribute(line: number, name: string): void {
    this._textModel.removeAttribute(line, name);
  }

  linesWithAttribute(name: string): number[] {
    return this._textModel.linesWithAttribute(name);
  }

  setCompletionDictionary(_dictionary: CompletionDictionary | undefined): void {}

  private _hasLine(lineNumber: number): boolean {
    return lineNumber >= 0 && lineNumber < this.linesCount;
  }

  private _withinText(range: TextRange): TextRange {
    // Lets callers pass ranges that reach past the text or run backwards.
    return clampRange(range, this._textModel).normalize();
  }

  private _textChanged({ oldRange, newRange, editRange }: TextChange): void {
    // Present for an edit of a range, absent when the whole text was replaced.
    if (editRange) {
      this._mainPanel.textChanged(oldRange, newRange, true);
      this._gutterPanel.textChanged(oldRange, newRange, true);
    } else {
      // The gutter first: if it grew afterwards, the whole new text would be laid out twice.
      this._gutterPanel.textChanged(oldRange, newRange, false);
      // Sets the left edge of the text from the new gutter before the text panel takes the new
      // lines in.
      this._alignPanels();
      this._mainPanel.textChanged(oldRange, newRange, false);
      this._gutterPanel.repaintAll();
    }
    this._braceHighlighter._removeHighlight();
    this._updatePanelOffsets();
    if (!editRange) return;
    // The scrolling and the delegate hear of edits only. After `setText` the kept place looks
    // after the position instead.
    this._scrolling.followEdit(oldRange, newRange);
    this._delegate.onTextChanged(oldRange, newRange);
  }

  /** Null when the page's selection has left the text. */
  private _selectionChanged(range: TextRange | null): void {
    // Both highlighters are given the null as well, as it tells them to take their marks away; the
    // delegate hears only of real selections.
    this._tokenHighlighter.handleSelectionChange(range);
    this._braceHighlighter.handleSelectionChange(range);
    if (range) this._delegate.selectionChanged(range);
  }

  /** Needs the layout, so it waits for the end of the updates. */
  private _updatePanelOffsets(): void {
    if (!this._mainPanel.holdsRepaintsBack) this._alignPanels();
  }

  /** The gutter is as wide as its longest number. */
  private _alignPanels(): void {
    // A hidden gutter measures 0, in which case the offset is cleared. A width of 40 puts the text
    // at 42 pixels.
    const width = this._gutterPanel.element.offsetWidth;
    this._mainPanel.element.style.left = width ? `${width + gutterGap}px` : '';
    this._scrolling.syncGutter();
  }

  /** A number takes the height of its line with all that hangs under it, so that the next ones stay level. */
  private _syncDecorationsForLine(lineNumber: number): void {
    if (!this._hasLine(lineNumber)) return;
    const text = this._mainPanel.chunkForLine(lineNumber);
    // Only a line that is a chunk by itself can be measured alone; the height of a longer chunk
    // says nothing about one line.
    const isDecorated = text.linesCount === 1 && text.isDecorated();
    const gutter = this._gutterPanel;
    // A decorated line needs its number in a chunk of its own, so one is split off. Otherwise the
    // existing chunk is only looked up, and its height goes back to automatic if it holds just
    // this line.
    const number = isDecorated ? gutter.makeLineAChunk(lineNumber) : gutter.chunkForLine(lineNumber);
    if (number?.linesCount === 1)
      number.element.style.height = isDecorated && text.height ? `${text.height}px` : '';
  }

  private _syncLineHeight(gutterRow: HTMLElement): void {
    // A row without a height is not laid out yet, so the next one gets the chance. Once set, the
    // height in whole pixels applies to gutter and text alike.
    if (this._lineHeightSynced || !gutterRow.offsetHeight) return;
    this.element.style.lineHeight = `${gutterRow.offsetHeight}px`;
    this._lineHeightSynced = true;
  }

  /** The panel passes the focus on inside itself; only its arrival is told. */
  private _handleFocus({ target, relatedTarget }: FocusEvent): void {
    // Elements hung under a line lie inside the panel but do not count as text: moving from one of
    // them into the text is told, moving about within the text is not.
    const isInText = (node: EventTarget | null) =>
      node instanceof Node && this._mainPanel.element.contains(node) && !isInDecorations(node);
    if (isInText(target) && !isInText(relatedTarget)) this._delegate.editorFocused();
  }

  private _handleKeyDown(event: KeyboardEvent): void {
    // Keys pressed inside such an element, in an input field for instance, are its own business.
    if (isInDecorations(event.target)) return;
    const key = KeyboardShortcut.makeKeyFromEvent(event);
    // A shortcut that returns false, like deleting by words while text is selected, passes the key
    // on to the text panel just as if there were none.
    if (this._shortcuts.get(key)?.()) consume(event, true);
    else this._mainPanel.handleKeyDown(key, event);
  }

  private _onMouseDown(event: MouseEvent): void {
    const lineNumber = this._gutterPanel.lineNumberOf(event.target);
    // Not on a line number, so the click is left to the text.
    if (lineNumber === undefined) return;
    this.dispatchEventToListeners('GutterClick', { lineNumber, event });
    // The text keeps the focus and its selection.
    event.preventDefault();
  }

  private _contextMenu(event: MouseEvent): void {
    // Returning without a menu of its own leaves a link the one of the browser.
    if (enclosingNodeOrSelfWithNodeName(event.target, 'a')) return;
    const menu = new ContextMenu(event);
    const lineNumber = this._gutterPanel.lineNumberOf(event.target);
    // Away from the line numbers the text panel fills the menu, on them the delegate does.
    if (lineNumber === undefined) this._mainPanel.populateContextMenu(event.target, menu);
    else this._delegate.populateLineGutterContextMenu(menu, lineNumber);
    menu.show();
  }
}
