import {
  EditorSelection,
  EditorState,
  type Extension,
  type StateCommand,
  type StateEffect,
  type Text,
  type Transaction,
  type TransactionSpec,
} from '@codemirror/state';
import { EditorView, type ViewUpdate } from '@codemirror/view';
import { offsetOf } from './positions.ts';

export type Update = Pick<
  ViewUpdate,
  'startState' | 'state' | 'changes' | 'docChanged' | 'selectionSet' | 'transactions'
>;

/** What those need who change the editor, whether it is on screen or not. */
export interface EditorTarget {
  readonly state: EditorState;
  readonly doc: Text;
  dispatch(...specs: (TransactionSpec | Transaction)[]): void;
}

/** More than is free above the first line, in px: all of that comes into view with it. */
const topMargin = 10;

/**
 * A text with all that belongs to it, and elements for it only between `open` and `close`. The library's view
 * listens to the window as long as it lives, and would so keep every text that was ever looked at.
 */
export class EditorComponent implements EditorTarget {
  private _view: EditorView | undefined;
  private _state: EditorState;
  /** While closed: where the view is to begin, and its first line. */
  private _scrollTo: StateEffect<unknown> | undefined;
  private _firstLine = 0;

  /** The listener hears of every change, once it is complete. */
  constructor(
    private readonly _parent: Element,
    extensions: Extension,
    private readonly _listener: (update: Update) => void,
  ) {
    this._state = EditorState.create({
      extensions: [
        extensions,
        EditorView.editorAttributes.of({ class: 'source-code fill' }),
        // One listener only: a second one would hear of the edits that the first one makes before it hears of the
        // edit that caused them.
        EditorView.updateListener.of(_listener),
      ],
    });
  }

  get state(): EditorState {
    return this._view?.state ?? this._state;
  }

  get doc(): Text {
    return this.state.doc;
  }

  /** None while the editor is closed. */
  get view(): EditorView | undefined {
    return this._view;
  }

  open(): void {
    if (this._view) return;
    // biome-ignore lint/suspicious/noExplicitAny: the library does not export the type of scroll targets
    const scrollTo = this._scrollTo as StateEffect<any> | undefined;
    this._view = new EditorView({ state: this._state, parent: this._parent, scrollTo });
  }

  close(): void {
    if (!this._view) return;
    // A field under a line hears that it is left while its owner can still change the editor.
    this._view.dom.querySelector<HTMLElement>('.line-widget :focus')?.blur();
    this._firstLine = this.firstVisibleLine();
    this._scrollTo = this._view.scrollSnapshot();
    this._state = this._view.state;
    this._view.destroy();
    this._view = undefined;
  }

  dispatch(...specs: (TransactionSpec | Transaction)[]): void {
    for (const spec of specs) {
      if (this._view) {
        this._view.dispatch(spec as TransactionSpec);
        continue;
      }
      const transaction = 'startState' in spec ? spec : this._state.update(spec);
      const { startState, state, changes, docChanged, selection } = transaction;
      this._state = state;
      this._scrollTo = this._scrollTo?.map(changes);
      const selectionSet = Boolean(selection);
      this._listener({ startState, state, changes, docChanged, selectionSet, transactions: [transaction] });
    }
  }

  /** Runs it and leaves the text where it is in the view. */
  runInPlace(command: StateCommand): boolean {
    let place: StateEffect<unknown> | undefined = this._view?.scrollSnapshot();
    const dispatch = (transaction: Transaction) => {
      place = place?.map(transaction.changes);
      this.dispatch(transaction);
    };
    const isDone = command({ state: this.state, dispatch });
    if (isDone && place) this.dispatch({ effects: place });
    return isDone;
  }

  /** Puts the line at the top. */
  scrollToLine(line: number): void {
    this._firstLine = Math.min(line, this.state.doc.lines - 1);
    const position = offsetOf(this.state.doc, line, 0);
    const yMargin = line > 0 ? 0 : topMargin;
    this._scroll(EditorView.scrollIntoView(position, { y: 'start', x: 'end', yMargin }));
  }

  /** What is out of view comes to its middle. In a long line that may be one of its rows, or far to the right. */
  reveal(from: number, to = from): void {
    if (this._isInView(from) && this._isInView(to)) return;
    this._firstLine = this.state.doc.lineAt(from).number - 1;
    this._scroll(EditorView.scrollIntoView(EditorSelection.range(from, to), { y: 'center', xMargin: 50 }));
  }

  private _scroll(effect: StateEffect<unknown>): void {
    if (this._view) this._view.dispatch({ effects: effect });
    else this._scrollTo = effect;
  }

  firstVisibleLine(): number {
    // Scroll offsets are rounded: the sliver of a line that remains does not count.
    return this._lineAtHeight(1);
  }

  lastVisibleLine(): number {
    return this._lineAtHeight(this._view?.scrollDOM.clientHeight ?? 0);
  }

  /** Of a line that is cut off at an edge of the view, at least one row has to be whole. */
  isLineInView(line: number): boolean {
    if (!this._view) return line === this._firstLine;
    this._layOut(this._view);
    const { scrollDOM, documentPadding, defaultLineHeight } = this._view;
    const { top, bottom } = this._view.lineBlockAt(offsetOf(this.state.doc, line, 0));
    const start = scrollDOM.scrollTop - documentPadding.top;
    const shown = Math.min(bottom, start + scrollDOM.clientHeight) - Math.max(top, start);
    // Scroll offsets and heights are rounded.
    return shown > defaultLineHeight - 1;
  }

  /** The height counts from the upper edge of the view. */
  private _lineAtHeight(height: number): number {
    if (!this._view) return this._firstLine;
    this._layOut(this._view);
    const { scrollDOM, documentPadding, state } = this._view;
    const { from } = this._view.lineBlockAtHeight(scrollDOM.scrollTop + height - documentPadding.top);
    return state.doc.lineAt(from).number - 1;
  }

  private _isInView(position: number): boolean {
    const view = this._view;
    if (!view) return false;
    this._layOut(view);
    // Places that are not drawn are costly to ask for.
    if (!view.visibleRanges.some(({ from, to }) => from <= position && position <= to)) return false;
    const place = view.coordsAtPos(position);
    // Without its scroll bars.
    const { clientWidth, clientHeight, firstElementChild } = view.scrollDOM;
    const { top, left } = view.scrollDOM.getBoundingClientRect();
    return Boolean(
      place &&
        place.top >= top &&
        place.bottom <= top + clientHeight &&
        // The gutter stays where it is and covers what is scrolled below it.
        place.left >= left + (firstElementChild as HTMLElement).offsetWidth &&
        place.right <= left + clientWidth,
    );
  }

  /** Carries out scrolling that was asked for, which would otherwise wait for the next frame. */
  private _layOut(view: EditorView): void {
    view.lineBlockAtHeight(0);
  }
}
