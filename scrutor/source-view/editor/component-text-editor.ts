/*
 * Puts a text editor with zero-based lines and columns over an `EditorComponent`, which keeps the
 * state at all times but has a view only while the editor is on screen. Calls turn their positions
 * into offsets and dispatch transactions; changes of text or selection come back through
 * `_updated`, which passes them to the completion and then to the delegate. A whole new text goes
 * through `setText` and `_show`, and the delegate hears nothing of it. What needs a layout goes
 * through `_shown`, which may open the view first. A language is set after the text it belongs to,
 * since a new text can drop the old one.
 */
import './component-text-editor.css';
import './marks/marks.css';
import { history, isolateHistory, redo, undo } from '@codemirror/commands';
import { bracketMatching, indentUnit, type Language } from '@codemirror/language';
import { EditorState, type Extension, type StateCommand, Text, Transaction } from '@codemirror/state';
import { type Command, EditorView, lineNumbers } from '@codemirror/view';
import { consume } from '../../foundation/page/events.ts';
import { type Setting, settings } from '../../foundation/settings/settings.ts';
import type { CompletionDictionary } from '../../foundation/text/completion-dictionary.ts';
import { linesOf } from '../../foundation/text/text.ts';
import { changesBetween, type Passage, sameLines } from '../../foundation/text/text-comparison.ts';
import type { TextRange } from '../../foundation/text/text-range.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { isMac } from '../../host/platform.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { View } from '../../ui/view/view.ts';
import { AutocompleteController } from './completion/autocomplete-controller.ts';
import { EditorComponent, type Update } from './component.ts';
import { keepWhatIsDraggedOut } from './dragging.ts';
import { guessIndentation } from './indentation.ts';
import { KeptPlace } from './kept-place.ts';
import { editorKeys } from './keys/editor-keys.ts';
import { languageOf } from './language/languages.ts';
import { hasGrowingTree, syntax, tokenAt } from './language/syntax.ts';
import { LineEnds } from './line-ends.ts';
import {
  addLineClasses,
  linesWithAttribute,
  lineValues,
  otherText,
  removeLineClasses,
  setAttribute,
  valuesOfLine,
} from './marks/line-values.ts';
import { addLineWidget, lineWidgets, removeLineWidget } from './marks/line-widgets.ts';
import { markRange, rangeMarks, unmarkRange } from './marks/range-marks.ts';
import { endSearchEffect, searchEffect, searchMarks } from './marks/search-marks.ts';
import { noOptions, options, optionsFromSettings } from './options.ts';
import { changedRanges, hasLine, offsetOf, offsetsOf, rangeOf } from './positions.ts';
import type {
  CursorBox,
  HighlightDescriptor,
  TextEditor,
  TextEditorDelegate,
  TextEditorEvents,
  TokenPosition,
} from './text-editor.ts';

/** Scrolling counts as finished after this time without any, in ms. */
const scrollRest = 100;

/** How long a revealed position is marked, in ms; it fades out meanwhile. */
const positionHighlightTime = 2000;

/** A current match that ends beyond this column is selected: the caret alone would be hard to find. */
const longColumn = 1000;

/**
 * The component leaves blank stretches in lines that are wider than some 270,000 characters. Texts with lines
 * from this length on are wrapped, which leaves room for a page that is zoomed to twice its size.
 */
const longestUnwrappedLine = 100_000;

/**
 * `addBreakpoint` takes these apart by position, so their order is fixed: plain, conditional,
 * disabled. `removeBreakpoint` passes the whole list, so a further variant has to be listed here
 * to be taken off again.
 */
const breakpointClasses = ['cm-breakpoint', 'cm-breakpoint-conditional', 'cm-breakpoint-disabled'];
const executionLine = 'cm-execution-line';
const positionHighlight = 'cm-highlight';

/** The code editor of every view. Only what is in view is drawn, and only while the editor is shown. */
export class ComponentTextEditor extends View<TextEditorEvents> implements TextEditor {
  private readonly _component: EditorComponent;
  private readonly _autocomplete: AutocompleteController;

  private _mimeType = '';
  private _place = new KeptPlace(this);
  private _lineEnds = new LineEnds('');
  /**
   * The text that `isClean` compares with. Documents of the library are immutable, so holding on
   * to one is enough and later edits do not alter it.
   */
  private _cleanText: EditorState['doc'];
  /**
   * Decides whether the next text is compared with the present one and can be undone, or simply
   * replaces it without a trace in the history.
   */
  private _hasText = false;
  /**
   * While set, `_updated` tells the delegate neither of the text nor of the selection, so that a
   * text set from outside does not look like an edit.
   */
  private _isSettingText = false;
  private _updateDepth = 0;
  /**
   * The range last given to `setSelection`. Movements of the caret by the user or by a search do
   * not touch it.
   */
  private _lastSelection: TextRange | undefined;
  private _scrollTimer = 0;
  private _highlightTimer = 0;

  /** The address is that of the text, where it has one. */
  constructor(
    readonly url: string | undefined,
    private readonly _delegate: TextEditorDelegate,
  ) {
    super();
    const { element } = this;
    element.classList.add('text-editor', 'fill');
    element.style.setProperty('--position-highlight-time', `${positionHighlightTime}ms`);
    element.style.setProperty('--text-selection', ScrutorFrontendHost.getSelectionBackgroundColor());
    element.style.setProperty('--text-selection-ink', ScrutorFrontendHost.getSelectionForegroundColor());
    // The text inside is reached by the Tab key.
    element.tabIndex = -1;
    // `_extensions` runs before `_component` is assigned, so the handlers in it may read that
    // field only when they are called. No change of text or selection may be dispatched until
    // `_autocomplete` exists as well, because `_updated` uses it.
    this._component = new EditorComponent(element, this._extensions(), update => this._updated(update));
    this._autocomplete = new AutocompleteController(this._component, element);
    this._cleanText = this._component.doc;
    this.clearHistory();
    this._applySettings();
    // This element and the scroller, which gets it from a press on the line numbers, only pass the focus on.
    element.addEventListener('focusin', ({ target }) => {
      // Focusing the text fires `focusin` once more, this time with the text as its target. That
      // matches neither condition, so the handler does not call itself without end.
      if (target === element || (target as Element).matches('.cm-scroller')) this.focus();
    });
    // The list of completions comes before the editor's own keys.
    element.addEventListener(
      'keydown',
      event => {
        // Listening in the capture phase puts this before the handlers of the elements inside. A
        // key that the controller does not take travels on to the editor.
        if (this._autocomplete.keyDown(event)) consume(event, true);
      },
      true,
    );
    element.addEventListener('mousedown', event => keepLinesInPlace(event), true);
    element.addEventListener('contextmenu', event => this._showContextMenu(event));
  }

  private _extensions(): Extension {
    const gutterEvents = {
      mousedown: (_view: EditorView, { from }: { from: number }, event: Event) => {
        // The library counts lines from 1, the listeners from 0: a press beside the first line
        // reports 0.
        const lineNumber = this._component.doc.lineAt(from).number - 1;
        this.dispatchEventToListeners('GutterClick', {
          lineNumber,
          event: event as MouseEvent,
        });
        // False leaves the browser's default action for the press in place.
        return false;
      },
    };
    const commands = {
      undoAndReveal: this._revealing(undo),
      redoAndReveal: this._revealing(redo),
      autocomplete: () => {
        this._autocomplete.autocomplete();
        return true;
      },
    };
    return [
      lineNumbers({ domEventHandlers: gutterEvents }),
      bracketMatching(),
      noOptions,
      editorKeys(isMac(), commands),
      keepWhatIsDraggedOut,
      EditorView.clipboardOutputFilter.of((text, { doc, selection }) => {
        // The component recognises a line that was copied without a selection by its line feed.
        if (selection.main.empty) return text;
        // `from` is the lower end of the selection even if it was made backwards, so this is the
        // zero-based line on which the copied text begins.
        return this._lineEnds.joinPart(doc, text, doc.lineAt(selection.main.from).number - 1);
      }),
      lineValues,
      rangeMarks,
      lineWidgets,
      searchMarks,
      // Leaves room below the last line, so that it can be scrolled up to the top.
      EditorView.contentAttributes.compute(['doc'], ({ doc }) =>
        doc.lines > 1 ? { class: 'cm-several-lines' } : { class: '' },
      ),
      EditorView.domEventObservers({
        focus: (_event, view) => {
          // Whoever only gave the element the focus has left the browser's caret at its start.
          view.focus();
          this._delegate.editorFocused();
        },
        blur: () => this._autocomplete.finishAutocomplete(),
        scroll: () => this._scrolled(),
      }),
    ];
  }

  /** For what needs a layout. The owner may know before `wasShown` that the editor is on screen. */
  private get _shown(): EditorComponent {
    // Reading this can create the view. If the editor is not showing, the component stays closed:
    // its `view` is undefined, and a wish to scroll is kept until it opens.
    if (this.isShowing()) this._component.open();
    return this._component;
  }

  override wasShown(): void {
    for (const setting of followedSettings) setting.addChangeListener(this._applySettings, this);
    // Settings are not followed while the editor is hidden, so changes made meanwhile are caught
    // up with here. This comes before `_shown`, so that a view that is opened there starts with
    // the right options.
    this._applySettings();
    this._shown.view?.requestMeasure();
  }

  override willHide(): void {
    for (const setting of followedSettings) setting.removeChangeListener(this._applySettings, this);
    // A report of scrolling that is still waiting is dropped. The completion has to finish before
    // `close`, while there is still a view to work with.
    clearTimeout(this._scrollTimer);
    this._autocomplete.finishAutocomplete();
    this._component.close();
  }

  override onResize(): void {
    this._component.view?.requestMeasure();
  }

  /** The component keeps its own. */
  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [];
  }

  override focus(): void {
    this._shown.view?.focus();
  }

  private _applySettings(): void {
    this._updateIndentation();
    this.element.classList.toggle('show-whitespaces', settings.showWhitespacesInEditor.get());
    this._component.dispatch({ effects: optionsFromSettings() });
  }

  private _updateIndentation(): void {
    const unit = settings.textEditorAutoDetectIndent.get()
      ? guessIndentation(this._component.doc)
      : settings.textEditorIndent.get();
    // The comparison saves a transaction when the unit stays the same, which matters because this
    // also runs after each `editRange` while indentation is detected.
    if (unit !== this.indent()) this._configure('indentation', indentUnit.of(unit));
  }

  private _configure(option: keyof typeof options, extension: Extension): void {
    this._component.dispatch({ effects: options[option].reconfigure(extension) });
  }

  /**
   * Leaves the view where it is, unlike the undo key, which goes through `_revealing` and scrolls
   * to the place of the change.
   */
  undo(): void {
    this._component.runInPlace(undo);
  }

  redo(): void {
    this._component.runInPlace(redo);
  }

  clearHistory(): void {
    // Both steps are needed. The library keeps the value of a state field that is present before
    // and after a reconfiguration, so the past edits go only if the history is taken out entirely
    // in between.
    this._configure('history', []);
    this._configure('history', history());
  }

  /**
   * Compares contents, not versions: a letter that is typed and deleted again leaves the text
   * clean.
   */
  isClean(): boolean {
    return this._component.doc.eq(this._cleanText);
  }

  markClean(): void {
    this._cleanText = this._component.doc;
  }

  indent(): string {
    return this._component.state.facet(indentUnit);
  }

  cursorPositionToCoordinates(lineNumber: number, column: number): CursorBox | undefined {
    const { doc } = this._component;
    // The column after the last character is valid, as the caret can stand there: a line of five
    // characters accepts 0 to 5. The result is also undefined if the editor is closed or the place
    // is not drawn.
    if (!hasLine(doc, lineNumber) || column < 0 || column > this.line(lineNumber).length) return undefined;
    const box = this._shown.view?.coordsAtPos(offsetOf(doc, lineNumber, column));
    return box ? { x: box.left, y: box.top, height: box.bottom - box.top } : undefined;
  }

  coordinatesToCursorPosition(x: number, y: number): TextRange | undefined {
    const { view, doc } = this._shown;
    // Asking for the topmost element rules out points where something else covers the editor. Past
    // that check, `false` makes `posAtCoords` give the nearest position, so a point beside or
    // below the text still yields one.
    const target = document.elementFromPoint(x, y);
    if (!target || !view?.dom.contains(target) || isInGutter(target)) return undefined;
    const position = view.posAtCoords({ x, y }, false);
    return rangeOf(doc, position, position);
  }

  tokenAtTextPosition(lineNumber: number, column = 0): TokenPosition | undefined {
    const { state, doc } = this._component;
    if (!hasLine(doc, lineNumber) || column < 0) return undefined;
    const { from, length } = doc.line(lineNumber + 1);
    const token = column < length ? tokenAt(state, from + column) : undefined;
    // The end column is that of the last character, not the one after it. In a line that starts at
    // offset 40, a token from 44 to 49 gives columns 4 to 8. A column at or beyond the end of the
    // line has no token.
    return token && { startColumn: token.from - from, endColumn: token.to - from - 1, type: token.type };
  }

  setMimeType(mimeType: string): void {
    this._mimeType = mimeType;
    const language = languageOf(mimeType);
    if (!(language instanceof Promise)) {
      this._setLanguage(language);
      return;
    }
    // Until the language has loaded the text goes without colours, rather than with those of the
    // former type.
    this._setLanguage(undefined);
    language.then(
      late => {
        // Another type may have been set while this one was loading; the late language must not
        // replace it.
        if (this._mimeType === mimeType) this._setLanguage(late);
      },
      error => console.error(`No colours for ${mimeType}:`, error),
    );
  }

  private _setLanguage(language: Language | undefined): void {
    // A tree that is already growing for this language stays. `_show` may remove the syntax along
    // with the old text, and it is then set again only by way of `setMimeType`.
    if (language && hasGrowingTree(this._component.state, language)) return;
    this._configure('syntax', language ? syntax(language, this._component.doc.length) : []);
  }

  setReadOnly(readOnly: boolean): void {
    this.element.classList.toggle('readonly', readOnly);
    // This holds back typing and the editing commands. Dispatched changes are not checked against
    // it, so `editRange` and `setText` still work on a read-only text.
    this._configure('readOnly', EditorState.readOnly.of(readOnly));
  }

  readOnly(): boolean {
    return this._component.state.readOnly;
  }

  highlightRange(range: TextRange, cssClass: string): HighlightDescriptor {
    const { doc } = this._component;
    const { from, to } = offsetsOf(doc, range);
    // The end column of the range is included, so one is added: offsets 2 to 4 mark the three
    // characters from 2 up to 5. At the very end of the text there is nothing to add, hence the
    // limit.
    return markRange(this._component, from, Math.min(to + 1, doc.length), cssClass);
  }

  removeHighlight(highlight: HighlightDescriptor): void {
    unmarkRange(this._component, highlight);
  }

  revealLine(lineNumber: number): void {
    // `reveal` looks at a single position. Without this check a wrapped line whose start is out of
    // view would scroll although one of its rows can be read.
    if (this._shown.isLineInView(lineNumber)) return;
    this._shown.reveal(offsetOf(this._component.doc, lineNumber, 0));
  }

  addBreakpoint(lineNumber: number, disabled: boolean, conditional: boolean): void {
    const [plain, withCondition, switchedOff] = breakpointClasses;
    // The variants add up: a breakpoint that is both conditional and disabled gets three classes.
    const variants = [...(conditional ? [withCondition] : []), ...(disabled ? [switchedOff] : [])];
    addLineClasses(this._component, lineNumber, [plain, ...variants]);
  }

  removeBreakpoint(lineNumber: number): void {
    removeLineClasses(this._component, breakpointClasses, lineNumber);
  }

  setExecutionLine(lineNumber: number): void {
    addLineClasses(this._component, lineNumber, [executionLine]);
  }

  clearExecutionLine(): void {
    removeLineClasses(this._component, [executionLine]);
  }

  addDecoration(lineNumber: number, element: Element): void {
    addLineWidget(this._component, lineNumber, element);
  }

  /**
   * The element alone identifies the widget. The line number is ignored, and edits may have moved
   * the line since.
   */
  removeDecoration(_lineNumber: number, element: Element): void {
    removeLineWidget(this._component, element);
  }

  highlightSearchResults(found: readonly TextRange[], range: TextRange | undefined): void {
    if (!range) {
      // Without a current match the selection shrinks to a caret at its end, and the view does not
      // scroll.
      const anchor = this._component.state.selection.main.to;
      this._component.dispatch({ selection: { anchor }, effects: searchEffect(found, undefined) });
      return;
    }
    const match = offsetsOf(this._component.doc, range);
    // A match that ends at column 80 gets just a caret at its start; one that ends at column 1200
    // is selected from start to end.
    const head = range.endColumn > longColumn ? match.to : match.from;
    this._component.dispatch({
      selection: { anchor: match.from, head },
      effects: searchEffect(found, match),
    });
    this._shown.reveal(match.from, match.to);
  }

  cancelSearchResultsHighlight(): void {
    this._component.dispatch({ effects: endSearchEffect });
  }

  override highlightPosition(lineNumber: number, columnNumber = 0): void {
    if (lineNumber < 0) return;
    const line = Math.min(lineNumber, this.linesCount - 1);
    const { from, length } = this._component.doc.line(line + 1);
    // A column outside the line falls back to its start: with ten characters, column 10 is kept
    // and 11 becomes 0. Lines past the end were already moved to the last one.
    const position = columnNumber >= 0 && columnNumber <= length ? from + columnNumber : from;
    // Also stops the timer of an earlier highlight, which would otherwise end the new one too
    // soon.
    this.clearPositionHighlight();
    addLineClasses(this._component, line, [positionHighlight]);
    this._highlightTimer = window.setTimeout(() => this.clearPositionHighlight(), positionHighlightTime);
    this._component.dispatch({ selection: { anchor: position } });
    this._shown.reveal(position);
  }

  clearPositionHighlight(): void {
    clearTimeout(this._highlightTimer);
    removeLineClasses(this._component, [positionHighlight]);
  }

  /** Nothing to do: the offsets belong to the component. */
  inheritScrollPositions(_textEditor: TextEditor): void {}

  beginUpdates(): void {
    this._updateDepth++;
  }

  endUpdates(): void {
    // Edits are not held back in between; the outermost pair merely ends with a measurement. Calls
    // must come in pairs: with two nested ones the depth goes 1, 2, 1, 0, and the last step asks
    // for it.
    if (--this._updateDepth === 0) this._component.view?.requestMeasure();
  }

  scrollToLine(lineNumber: number): void {
    this._shown.scrollToLine(lineNumber);
  }

  firstVisibleLine(): number {
    return this._shown.firstVisibleLine();
  }

  lastVisibleLine(): number {
    // While the component is closed, this and `firstVisibleLine` both give the one line it
    // remembers.
    return this._shown.lastVisibleLine();
  }

  editRange(range: TextRange, text: string): TextRange {
    const { state, doc } = this._component;
    const { from, to } = offsetsOf(doc, range);
    // The library splits the text at its line breaks and counts each as one character. A carriage
    // return and line feed between two letters make four characters in `text` but a length of
    // three here, so the returned range has to use this length.
    const insert = state.toText(text);
    this._component.dispatch({ changes: { from, to, insert } });
    if (settings.textEditorAutoDetectIndent.get()) this._updateIndentation();
    return rangeOf(this._component.doc, from, from + insert.length);
  }

  selection(): TextRange {
    const { anchor, head } = this._component.state.selection.main;
    // Anchor first, so a selection made backwards has its start after its end. Callers that need
    // them in order call `normalize`, as `_revealing` does.
    return rangeOf(this._component.doc, anchor, head);
  }

  lastSelection(): TextRange | undefined {
    return this._lastSelection;
  }

  setSelection(textRange: TextRange): void {
    // Set before the dispatch, so that a delegate that hears of the new selection already finds it
    // in `lastSelection`. The view is not scrolled.
    this._lastSelection = textRange;
    const { doc } = this._component;
    const anchor = offsetOf(doc, textRange.startLine, textRange.startColumn);
    const head = offsetOf(doc, textRange.endLine, textRange.endColumn);
    this._component.dispatch({ selection: { anchor, head } });
  }

  copyRange(range: TextRange): string {
    const { doc } = this._component;
    const { from, to } = offsetsOf(doc, range);
    // Lines are joined by plain line feeds here, whereas `text` goes through `_lineEnds`.
    return doc.sliceString(from, to);
  }

  setText(text: string): void {
    const lines = linesOf(text);
    this._lineEnds = new LineEnds(text);
    if (this._hasText) {
      const oldLines = this._component.doc.toJSON();
      const passages = sameLines(oldLines, lines);
      const changes = changesBetween(oldLines, lines, passages);
      this._place.keep(oldLines, lines, passages, () => this._show(lines, changes, passages));
    } else {
      this._show(lines, [{ from: 0, to: this._component.doc.length, insert: Text.of(lines) }]);
    }
    // Comes last because `_show` still has to see whether there was a text before.
    this._hasText = true;
  }

  /** The passages compare the present text with the new one, where they have anything to do with each other. */
  private _show(
    lines: string[],
    changes: { from: number; to: number; insert: string | Text }[],
    passages: readonly Passage[] = [],
  ): void {
    this._isSettingText = true;
    try {
      this.clearExecutionLine();
      this.clearPositionHighlight();
      // Undoing leads to where the caret was. Who did not see the text change has to be shown where.
      const selection = changes.length ? { anchor: changes[0].from } : undefined;
      // The history remembers the selection from before a change, so the caret moves in a
      // transaction of its own. The offset fits both the old and the new text, since nothing ahead
      // of the first change differs.
      if (!this._component.view) this._component.dispatch({ selection });
      // One line is enough to wrap the whole text: at 100,000 characters it does, at 99,999 it
      // does not.
      const isLong = lines.some(({ length }) => length >= longestUnwrappedLine);
      // One transaction for everything, so that the new text is never drawn with the old language
      // or wrapping. A later text becomes an undo step of its own, not merged with typing around
      // it; the first one stays out of the history, so undoing cannot lead back to the empty
      // editor.
      this._component.dispatch({
        changes,
        selection,
        effects: [
          otherText.of(passages),
          // The language of the old text would begin to parse the new one.
          ...(hasGrowingTree(this._component.state) ? [] : [options.syntax.reconfigure([])]),
          options.wrapping.reconfigure(isLong ? EditorView.lineWrapping : []),
        ],
        annotations: this._hasText ? isolateHistory.of('full') : Transaction.addToHistory.of(false),
      });
      this._updateIndentation();
    } finally {
      this._isSettingText = false;
    }
  }

  /**
   * The text stays on display. The next `setText` then treats its text as a first one: it replaces
   * everything without comparing and cannot be undone.
   */
  forgetText(): void {
    this.clearHistory();
    this._place = new KeptPlace(this);
    this._hasText = false;
  }

  text(): string {
    return this._lineEnds.join(this._component.doc);
  }

  range(): TextRange {
    const { doc } = this._component;
    return rangeOf(doc, 0, doc.length);
  }

  line(lineNumber: number): string {
    return this._component.doc.line(lineNumber + 1).text;
  }

  get linesCount(): number {
    return this._component.doc.lines;
  }

  setAttribute(line: number, name: string, value: unknown): void {
    setAttribute(this._component, line, name, value);
  }

  getAttribute(line: number, name: string): unknown {
    return valuesOfLine(this._component, line).attributes.get(name);
  }

  removeAttribute(line: number, name: string): void {
    setAttribute(this._component, line, name, undefined);
  }

  linesWithAttribute(name: string): number[] {
    return linesWithAttribute(this._component, name);
  }

  setCompletionDictionary(dictionary: CompletionDictionary | undefined): void {
    this._autocomplete.setDictionary(dictionary);
  }

  private _updated(update: Update): void {
    const { state, docChanged, selectionSet } = update;
    // Done even while a text is being set, because the words change with any text, whoever changed
    // it.
    if (docChanged) this._autocomplete.followWords(update);
    if (this._isSettingText) return;
    if (docChanged) this._delegate.onTextChanged(...changedRanges(update));
    // The delegate may have edited the text meanwhile: the rest was then done for that edit.
    const now = this._component.state;
    // An edit made by the delegate has already run through this method in full, with a later
    // state. Going on would report the selection a second time. Transactions that carry nothing
    // but effects end here too.
    if ((!docChanged && !selectionSet) || state.doc !== now.doc || !state.selection.eq(now.selection)) return;
    this._autocomplete.updated(update);
    this._delegate.selectionChanged(this.selection());
  }

  private _revealing(command: StateCommand): Command {
    return () => {
      // False tells the caller that there was nothing to undo or redo.
      if (!this._component.runInPlace(command)) return false;
      // By asking, the view is also brought back to its lines, which a later wish to scroll would prevent.
      const [first, last] = [this.firstVisibleLine(), this.lastVisibleLine()];
      const { startLine, startColumn } = this.selection().normalize();
      // A place outside the visible lines is brought to the middle. Within them the view moves
      // just as far as the caret needs, for instance sideways in a long line.
      if (startLine < first || startLine > last)
        this._shown.reveal(offsetOf(this._component.doc, startLine, startColumn));
      else this._shown.dispatch({ scrollIntoView: true });
      return true;
    };
  }

  private _scrolled(): void {
    this._autocomplete.scrolled();
    clearTimeout(this._scrollTimer);
    // Read now, not when the timer fires. Each event starts the wait anew: with events at 0, 60
    // and 120 ms the delegate hears once, at about 220 ms, of the line seen at the last one.
    const line = this.firstVisibleLine();
    this._scrollTimer = window.setTimeout(() => this._delegate.scrollChanged(line), scrollRest);
  }

  private _showContextMenu(event: MouseEvent): void {
    const { view, doc } = this._component;
    const menu = new ContextMenu(event);
    if (view && isInGutter(event.target as Element)) {
      // Heights count from the top of the document, which lies above the window once the text is
      // scrolled: with `documentTop` at -400, a press at 250 is at height 650.
      const { from } = view.lineBlockAtHeight(event.clientY - view.documentTop);
      this._delegate.populateLineGutterContextMenu(menu, doc.lineAt(from).number - 1);
    } else {
      const position = this.coordinatesToCursorPosition(event.clientX, event.clientY);
      this._delegate.populateTextAreaContextMenu(menu, position?.startLine ?? 0);
    }
    menu.show();
  }
}

/**
 * Declared below the class, which works because the list is read only when an editor is shown or
 * hidden. The cast brings settings with different types of value into one list.
 */
const followedSettings = [
  settings.textEditorIndent,
  settings.textEditorBracketMatching,
  settings.showWhitespacesInEditor,
] as Setting<unknown>[];

/**
 * A field under a line closes when it loses the focus, and the lines below it move up. Under a press of the right
 * button they wait for its menu, which is to be that of the line.
 */
function keepLinesInPlace(event: MouseEvent): void {
  const field = document.activeElement?.closest('.line-widget');
  // Cancelling the press keeps the focus in the field, so it stays open. A press inside the field
  // itself goes through as usual.
  if (event.button === 2 && field && !field.contains(event.target as Node)) event.preventDefault();
}

function isInGutter(element: Element): boolean {
  return Boolean(element.closest('.cm-gutters'));
}
