/*
 * Passes text, mode, read-only state and scrolling on to a component, and keeps the line
 * attributes itself, since the component knows only rows and class names. Breakpoints are
 * attributes too: they move with their lines and are drawn anew from there. An edit comes back
 * from the component as a list of changes, is paired up into old and new ranges, shifts the
 * attributes, and only then reaches the delegate. Operations without an implementation log a
 * message or do nothing.
 */
import './alternate-component-text-editor.css';
import type { CompletionDictionary } from '../../foundation/text/completion-dictionary.ts';
import { lineFollower } from '../../foundation/text/text-comparison.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import type {
  HighlightDescriptor,
  TextEditor,
  TextEditorDelegate,
  TextEditorEvents,
} from '../../source-view/editor/text-editor.ts';
import { View } from '../../ui/view/view.ts';
import { LineAttributes } from '../model/line-attributes.ts';
import { LibraryComponent } from './library-component.ts';
import type { ComponentChange, SecondComponent, SyntaxMode } from './second-component.ts';

/**
 * Stored as the value of `breakpointAttribute`; `_updateBreakpoints` turns the two flags into
 * class names.
 */
interface BreakpointMark {
  disabled: boolean;
  conditional: boolean;
}

/**
 * `oldRange` is in positions that hold once the edits before it in the list have been applied, so
 * a list must be worked through in order.
 */
interface Edit {
  oldRange: TextRange;
  newRange: TextRange;
}

/** Apart from "breakpoint", which is the callers' own. */
const breakpointAttribute = 'componentBreakpoint';

/**
 * One class goes on the line of text, the other on its cell in the gutter, and each is set and
 * removed by a call of its own.
 */
const executionLineClass = 'gravik-execution-line';
const executionCellClass = 'gravik-gutter-execution-line';

const modes = new Map<string, SyntaxMode>([
  ['text/html', 'markup'],
  ['text/css', 'style-sheet'],
  ['text/javascript', 'script'],
]);

/**
 * A lean editor over a second component: text, colours, line attributes, breakpoints and the execution line. The
 * rest of `TextEditor` changes nothing, and answers an empty value where one is promised.
 */
export class AlternateComponentTextEditor extends View<TextEditorEvents> implements TextEditor {
  private readonly _component: SecondComponent;
  private readonly _attributes = new LineAttributes();
  /**
   * Both values are needed to take the drawing away: the marker goes by its id, the gutter
   * decoration by its row and class.
   */
  private _executionLine?: { lineNumber: number; marker: number };

  /** The address is that of the text, where it has one. */
  constructor(
    readonly url: string | undefined,
    private readonly _delegate: TextEditorDelegate,
  ) {
    super();
    this.element.classList.add('alternate-editor', 'source-code');
    // The component puts its root into the element as the first child, and `defaultFocusedElement`
    // depends on that.
    this._component = new LibraryComponent(this.element, {
      changed: changes => this._onTextChange(changes),
      gutterClicked: (lineNumber, event) =>
        this.dispatchEventToListeners('GutterClick', { lineNumber, event }),
    });
  }

  override defaultFocusedElement(): HTMLElement {
    return this.element.firstElementChild as HTMLElement;
  }

  override focus(): void {
    this._component.focus();
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [];
  }

  /** A type without a mode of its own leaves the mode as it is. */
  setMimeType(mimeType: string): void {
    const mode = modes.get(mimeType);
    if (mode) this._component.setMode(mode);
  }

  setReadOnly(readOnly: boolean): void {
    this.element.classList.toggle('readonly', readOnly);
    this._component.setReadOnly(readOnly);
  }

  readOnly(): boolean {
    return this._component.readOnly();
  }

  revealLine(lineNumber: number): void {
    // Not centred but animated: the line glides to the top of the view.
    this._component.scrollToLine(lineNumber, false, true);
  }

  scrollToLine(lineNumber: number): void {
    this.revealLine(lineNumber);
  }

  /** Only brings the range's first line to the middle of the view. */
  setSelection(textRange: TextRange): void {
    // Centred and without animation. The caret and the DOM selection stay where they are.
    this._component.scrollToLine(textRange.startLine, true, false);
  }

  addBreakpoint(lineNumber: number, disabled: boolean, conditional: boolean): void {
    // A row outside the text stores nothing. `satisfies` checks the shape here because attribute
    // values are `unknown`, and `_updateBreakpoints` casts them back without a check.
    this.setAttribute(lineNumber, breakpointAttribute, { disabled, conditional } satisfies BreakpointMark);
    this._updateBreakpoints();
  }

  removeBreakpoint(lineNumber: number): void {
    this.removeAttribute(lineNumber, breakpointAttribute);
    this._updateBreakpoints();
  }

  setExecutionLine(lineNumber: number): void {
    this._executionLine = { lineNumber, marker: this._component.addMarker(lineNumber, executionLineClass) };
    this._component.addGutterDecoration(lineNumber, executionCellClass);
  }

  clearExecutionLine(): void {
    if (!this._executionLine) return;
    this._component.removeMarker(this._executionLine.marker);
    this._component.removeGutterDecoration(this._executionLine.lineNumber, executionCellClass);
  }

  setText(text: string): void {
    // Must come first: `this.text()` still reads the old text from the component, and the
    // comparison needs both. The breakpoints are handed over before the text as well. A row that
    // the old text lacks is kept by the component and drawn once the new text has it, so no redraw
    // is needed afterwards.
    this._attributes.follow(lineFollower(this.text(), text));
    this._updateBreakpoints();
    this._component.setText(text);
  }

  forgetText(): void {
    // The text stays in the component. A later `setText` finds no attributes to carry over and so
    // draws no breakpoints.
    this._attributes.clear();
  }

  text(): string {
    return this._component.text();
  }

  line(lineNumber: number): string {
    return this._component.line(lineNumber);
  }

  get linesCount(): number {
    return this._component.linesCount();
  }

  setAttribute(line: number, name: string, value: unknown): void {
    if (line >= 0 && line < this.linesCount) this._attributes.set(line, name, value);
  }

  getAttribute(line: number, name: string): unknown {
    // Callers get null, not undefined, for a line without the attribute.
    return this._attributes.get(line, name) ?? null;
  }

  removeAttribute(line: number, name: string): void {
    this._attributes.remove(line, name);
  }

  linesWithAttribute(name: string): number[] {
    return this._attributes.linesWith(name);
  }

  /** The delegate hears of the first edit when the attributes have followed the last. */
  private _onTextChange(changes: readonly ComponentChange[]): void {
    // By now the component holds the text with all of these changes made, so the delegate can read
    // text and attributes that agree.
    const edits = editsOf(changes);
    let hasMoved = false;
    for (const { oldRange, newRange } of edits)
      if (this._attributes.followChange(oldRange, newRange)) hasMoved = true;
    // `followChange` has to run for each edit, even after one has reported a move; the redraw is
    // needed just once for the whole batch.
    if (hasMoved) this._updateBreakpoints();
    for (const { oldRange, newRange } of edits) this._delegate.onTextChanged(oldRange, newRange);
  }

  private _updateBreakpoints(): void {
    // The component keeps breakpoints by row and does not shift them, so they are cleared and set
    // again from the attributes.
    this._component.clearBreakpoints();
    for (const line of this.linesWithAttribute(breakpointAttribute)) {
      const { disabled, conditional } = this.getAttribute(line, breakpointAttribute) as BreakpointMark;
      // The conditional class replaces the plain one, while the disabled class is added to either:
      // both flags together give "gravik-breakpoint-conditional gravik-breakpoint-disabled".
      const className = conditional ? 'gravik-breakpoint-conditional' : 'gravik-breakpoint';
      this._component.setBreakpoint(line, disabled ? `${className} gravik-breakpoint-disabled` : className);
    }
  }

  // What this editor does not offer, and says so in the console.

  highlightRange(_range: TextRange, _cssClass: string): HighlightDescriptor {
    reportMissing('highlightRange');
    // An object all the same, so that a caller has something to keep and hand to
    // `removeHighlight`.
    return {};
  }

  removeHighlight(_highlight: HighlightDescriptor): void {
    reportMissing('removeHighlight');
  }

  addDecoration(_lineNumber: number, _element: Element): void {
    reportMissing('addDecoration');
  }

  removeDecoration(_lineNumber: number, _element: Element): void {
    reportMissing('removeDecoration');
  }

  inheritScrollPositions(_textEditor: TextEditor): void {
    reportMissing('inheritScrollPositions');
  }

  editRange(_range: TextRange, _text: string): TextRange {
    reportMissing('editRange');
    return startOfText();
  }

  selection(): TextRange {
    reportMissing('selection');
    return startOfText();
  }

  lastSelection(): undefined {
    reportMissing('lastSelection');
  }

  copyRange(_range: TextRange): string {
    reportMissing('copyRange');
    return '';
  }

  range(): TextRange {
    reportMissing('range');
    return startOfText();
  }

  highlightRegex(_regex: string, _cssClass: string): void {
    reportMissing('highlightRegex');
  }

  markAndRevealRange(_range: TextRange): void {
    reportMissing('markAndRevealRange');
  }

  highlightLine(_lineNumber: number): void {
    reportMissing('highlightLine');
  }

  clearLineHighlight(): void {
    reportMissing('clearLineHighlight');
  }

  // What it passes over in silence.

  undo(): void {}
  redo(): void {}
  /**
   * A new text needs no call of this, because the component starts its history afresh in
   * `setText`. Its own key bindings for undo work independently of these methods.
   */
  clearHistory(): void {}
  markClean(): void {}
  beginUpdates(): void {}
  endUpdates(): void {}
  highlightSearchResults(_found: readonly TextRange[], _range: TextRange | undefined): void {}
  cancelSearchResultsHighlight(): void {}
  clearPositionHighlight(): void {}
  setCompletionDictionary(_dictionary: CompletionDictionary | undefined): void {}
  cursorPositionToCoordinates(_lineNumber: number, _column: number): undefined {}
  coordinatesToCursorPosition(_x: number, _y: number): undefined {}
  tokenAtTextPosition(_lineNumber: number, _column?: number): undefined {}

  /**
   * `markClean` records nothing, so the text counts as changed at all times.
   */
  isClean(): boolean {
    return false;
  }

  indent(): string {
    return '';
  }

  firstVisibleLine(): number {
    return 0;
  }

  lastVisibleLine(): number {
    return 0;
  }
}

/** An insertion at the place of the removal before it is one edit with it. */
function editsOf(changes: readonly ComponentChange[]): Edit[] {
  // Typing "x" over (1, 6) to (2, 6) comes in as a removal of that range and an insertion of (1,
  // 6) to (1, 7). The removal is pushed with an empty new range at (1, 6); the insertion begins
  // there too, so it only fills in that new range, and one edit results.
  const edits: Edit[] = [];
  for (const { kind, range } of changes) {
    // Empty range that serves as the new side of a pure removal or the old side of a pure
    // insertion.
    const start = TextRange.createFromLocation(range.startLine, range.startColumn);
    const last = edits.at(-1);
    if (kind === 'removed') edits.push({ oldRange: range, newRange: start });
    else if (last?.newRange.compareTo(range) === 0) last.newRange = range;
    else edits.push({ oldRange: start, newRange: range });
  }
  return edits;
}

function reportMissing(operation: string): void {
  // The tests compare this wording literally.
  console.log(`AlternateEditor.${operation} not implemented`);
}

/**
 * Creates a range for each call, because ranges can be changed by whoever receives them.
 */
function startOfText(): TextRange {
  return TextRange.createFromLocation(0, 0);
}
