import type { CompletionDictionary } from '../../foundation/text/completion-dictionary.ts';
import type { TextRange } from '../../foundation/text/text-range.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import type { View } from '../../ui/view/view.ts';

export interface GutterClickEventData {
  lineNumber: number;
  /** Of any mouse button: listeners look at the button and the modifier keys. */
  event: MouseEvent;
}

export interface TextEditorEvents {
  GutterClick: GutterClickEventData;
}

export const TextEditor = { Events: { GutterClick: 'GutterClick' } } as const;

/** What `highlightRange` gives out and `removeHighlight` takes back. */
export type HighlightDescriptor = object;

/** A token with its columns; the last one belongs to it. */
export interface TokenPosition {
  startColumn: number;
  endColumn: number;
  type: string;
}

/** In the coordinates of mouse events. */
export interface CursorBox {
  x: number;
  y: number;
  height: number;
}

/**
 * The one way in which views drive a code editor. Lines and columns count from 0, and there is always at least
 * one line. Ranges end before their end column, unless it is said otherwise. Lines outside the text are ignored,
 * or answered with nothing.
 */
export interface TextEditor extends View<TextEditorEvents> {
  undo(): void;
  redo(): void;
  /** What has been done so far is not to be undone any more. */
  clearHistory(): void;
  /** Whether the text is the one of the latest `markClean`. */
  isClean(): boolean;
  markClean(): void;
  /** A tab character or some blanks. */
  indent(): string;

  /** The place of the caret before the character at the column. */
  cursorPositionToCoordinates(lineNumber: number, column: number): CursorBox | undefined;
  /** The position nearest to a point over the text. */
  coordinatesToCursorPosition(x: number, y: number): TextRange | undefined;
  /** The token that the character at the column belongs to. */
  tokenAtTextPosition(lineNumber: number, column?: number): TokenPosition | undefined;

  /** To be called after every `setText`. */
  setMimeType(mimeType: string): void;
  setReadOnly(readOnly: boolean): void;
  readOnly(): boolean;

  /** The end column belongs to the range. The first and the last character get the class with "-start", "-end". */
  highlightRange(range: TextRange, cssClass: string): HighlightDescriptor;
  removeHighlight(highlight: HighlightDescriptor): void;
  /** A line that is out of view comes to its middle. */
  revealLine(lineNumber: number): void;
  /** A marker that is there already is to be removed first. */
  addBreakpoint(lineNumber: number, disabled: boolean, conditional: boolean): void;
  removeBreakpoint(lineNumber: number): void;
  /** To be cleared before it is set anew. */
  setExecutionLine(lineNumber: number): void;
  clearExecutionLine(): void;
  /** Shows the caller's element under the line until the text changes. */
  addDecoration(lineNumber: number, element: Element): void;
  removeDecoration(lineNumber: number, element: Element): void;
  /** Marks what was found, in the order of the text; the range is the current match, which is revealed. */
  highlightSearchResults(found: readonly TextRange[], range: TextRange | undefined): void;
  cancelSearchResultsHighlight(): void;
  /** Reveals the line and marks it for a moment. */
  highlightPosition(lineNumber: number, columnNumber?: number): void;
  clearPositionHighlight(): void;

  inheritScrollPositions(textEditor: TextEditor): void;
  /** Until the paired `endUpdates` the editor is not laid out. */
  beginUpdates(): void;
  endUpdates(): void;
  /** Puts the line at the top. */
  scrollToLine(lineNumber: number): void;
  firstVisibleLine(): number;
  lastVisibleLine(): number;

  /** Replaces the range and returns what the new text covers. */
  editRange(range: TextRange, text: string): TextRange;
  /** From the anchor to the caret, so it may run backwards. */
  selection(): TextRange;
  /** What `setSelection` was given last. */
  lastSelection(): TextRange | undefined;
  setSelection(textRange: TextRange): void;
  /** Lines are joined by a line feed. */
  copyRange(range: TextRange): string;
  /**
   * Tells the delegate of no change. The first text cannot be undone. A later one changes what differs: attributes,
   * selection and first visible line stay at the lines that both texts have.
   */
  setText(text: string): void;
  /** The next text has nothing to do with this one: it comes like the first. */
  forgetText(): void;
  /** With the line ends of the last `setText`. */
  text(): string;
  range(): TextRange;
  line(lineNumber: number): string;
  readonly linesCount: number;

  /** Attributes stay with their line while others come and go, and end with it. */
  setAttribute(line: number, name: string, value: unknown): void;
  getAttribute(line: number, name: string): unknown;
  removeAttribute(line: number, name: string): void;
  /** In ascending order. Takes as long as there are such lines, however long the text is. */
  linesWithAttribute(name: string): number[];
  /**
   * The dictionary is filled with the words of the text. Without one, nothing is completed; a very long text gives
   * its dictionary up.
   */
  setCompletionDictionary(dictionary: CompletionDictionary | undefined): void;
}

/** Whom an editor reports to. The text has changed already when it is told, and the change has not returned. */
export interface TextEditorDelegate {
  /** The replaced range as it was, and what stands there now. */
  onTextChanged(oldRange: TextRange, newRange: TextRange): void;
  selectionChanged(textRange: TextRange): void;
  /** Once scrolling has come to rest, with the first visible line. */
  scrollChanged(lineNumber: number): void;
  editorFocused(): void;
  populateLineGutterContextMenu(contextMenu: ContextMenu, lineNumber: number): void;
  populateTextAreaContextMenu(contextMenu: ContextMenu, lineNumber: number): void;
  /** For a link that is found in the text. */
  createLink(hrefValue: string, isExternal: boolean): Element;
}
