/*
 * Wraps a CodeMirror view and translates between its document offsets and zero-based rows and
 * columns. Mode, read-only state and marks sit in compartments, so each can be exchanged while
 * text and history stay. A new text instead builds a whole new state out of the fields kept here,
 * which is how mode and marks outlast it. Marks are held by row and turned into CodeMirror ranges
 * whenever the state is built, the marks are changed or the document changes. User edits go to the
 * listener as removals and insertions.
 */
import '../../source-view/editor/component-text-editor.css';
import { defaultKeymap, history, historyKeymap } from '@codemirror/commands';
import type { Language } from '@codemirror/language';
import {
  Compartment,
  EditorState,
  type Extension,
  RangeSet,
  type RangeValue,
  type Text,
} from '@codemirror/state';
import {
  Decoration,
  EditorView,
  gutterLineClass,
  keymap,
  lineNumbers,
  type ViewUpdate,
} from '@codemirror/view';
import { TextRange } from '../../foundation/text/text-range.ts';
import { languageOf } from '../../source-view/editor/language/languages.ts';
import { syntax } from '../../source-view/editor/language/syntax.ts';
import { ClassMarker } from '../../source-view/editor/marks/line-values.ts';
import { hasLine, offsetOf, rangeOf } from '../../source-view/editor/positions.ts';
import { wantsLessMotion } from '../../ui/view/style-animation.ts';
import type { ComponentChange, ComponentListener, SecondComponent, SyntaxMode } from './second-component.ts';

/**
 * The row counts from 0, while CodeMirror's lines count from 1; hence the `row + 1` further down.
 */
type RowMark = [row: number, className: string];

/** The languages of these types are at hand without a fetch. */
const mimeTypes: Record<SyntaxMode, string> = {
  markup: 'text/html',
  'style-sheet': 'text/css',
  script: 'text/javascript',
};

/**
 * Compartments are mere keys, and their content lives in each editor's state, so all instances can
 * share these.
 */
const modeOption = new Compartment();
const readOnlyOption = new Compartment();
const marksOption = new Compartment();

/**
 * The second component, served by the library of the source view, in the look that it has there. It has no fold
 * controls, no highlight of the caret's line and no worker.
 */
export class LibraryComponent implements SecondComponent {
  private readonly _view: EditorView;
  /**
   * One class string per row: setting a row again replaces what it had. Markers go by id instead,
   * so several can lie on one row.
   */
  private readonly _breakpoints = new Map<number, string>();
  private readonly _markers = new Map<number, RowMark>();
  private _gutterDecorations: RowMark[] = [];
  private _lastMarkerId = 0;
  private _mode?: SyntaxMode;
  /**
   * The document keeps its lines without their breaks, so the break for reading the text back has
   * to be remembered here.
   */
  private _lineSeparator = '\n';

  /** Its root becomes the first child of the host, which is empty. */
  constructor(
    host: Element,
    private readonly _listener: ComponentListener,
  ) {
    host.classList.add('text-editor');
    // Read-only is passed as a literal because `readOnly()` asks the view, which does not exist
    // yet.
    this._view = new EditorView({ parent: host, state: this._createState('', false) });
    const { dom, scrollDOM } = this._view;
    // Focusable from code, but no tab stop. `focus` events do not bubble, so each element below
    // needs its own listener, and focusing the content inside does not set them off again.
    dom.tabIndex = -1;
    // They only pass the focus on. The scroller gets it by a press in the gutter.
    for (const element of [dom, scrollDOM]) element.addEventListener('focus', () => this.focus());
  }

  setReadOnly(readOnly: boolean): void {
    this._view.dispatch({ effects: readOnlyOption.reconfigure(EditorState.readOnly.of(readOnly)) });
  }

  readOnly(): boolean {
    return this._view.state.readOnly;
  }

  focus(): void {
    this._view.focus();
  }

  scrollToLine(row: number, center: boolean, animate: boolean): void {
    const view = this._view;
    const position = offsetOf(view.state.doc, row, 0);
    // Zero as long as the editor is not laid out; the request then goes through the library even
    // if animation was asked for.
    const viewHeight = view.scrollDOM.clientHeight;
    // The library knows no animation, but it keeps the request of an editor that is not on screen yet.
    if (!animate || !viewHeight) {
      view.dispatch({
        effects: EditorView.scrollIntoView(position, { y: center ? 'center' : 'start', yMargin: 0 }),
      });
      return;
    }
    // `top` is measured from the start of the document's content, without the padding above it,
    // which is therefore added below.
    const { top, height } = view.lineBlockAt(position);
    const behavior = wantsLessMotion() ? 'instant' : 'smooth';
    // The free space to leave over the line: in a view 300 high, a line of 18 gets (300 - 18) / 2
    // = 141.
    const above = center ? (viewHeight - height) / 2 : 0;
    view.scrollDOM.scrollTo({ top: view.documentPadding.top + top - above, behavior });
  }

  setText(text: string): void {
    // One "\r\n" anywhere decides for the whole text: "a\r\nb\nc" is read back as "a\r\nb\r\nc".
    this._lineSeparator = text.includes('\r\n') ? '\r\n' : '\n';
    // Replacing the state drops the undo history, puts the caret at the start and does not run the
    // update listener, so the owner hears of no change. The read-only flag is taken from the old
    // state before that goes.
    this._view.setState(this._createState(text, this.readOnly()));
  }

  text(): string {
    const { doc } = this._view.state;
    return doc.sliceString(0, doc.length, this._lineSeparator);
  }

  line(row: number): string {
    const { doc } = this._view.state;
    // The library throws for a line that does not exist; the check turns that into an empty
    // string.
    return hasLine(doc, row) ? doc.line(row + 1).text : '';
  }

  linesCount(): number {
    // At least 1, as an empty document still has one line.
    return this._view.state.doc.lines;
  }

  setMode(mode: SyntaxMode): void {
    // Set before the dispatch because `_syntax` reads it, and kept for the states that `setText`
    // builds later.
    this._mode = mode;
    this._view.dispatch({ effects: modeOption.reconfigure(this._syntax(this._view.state.doc.length)) });
  }

  clearBreakpoints(): void {
    this._breakpoints.clear();
    this._redrawMarks();
  }

  setBreakpoint(row: number, className: string): void {
    this._breakpoints.set(row, className);
    this._redrawMarks();
  }

  addGutterDecoration(row: number, className: string): void {
    this._gutterDecorations.push([row, className]);
    this._redrawMarks();
  }

  removeGutterDecoration(row: number, className: string): void {
    // Takes out a mark only if row and class both match, so a breakpoint or another decoration on
    // the same row stays.
    this._gutterDecorations = this._gutterDecorations.filter(
      mark => mark[0] !== row || mark[1] !== className,
    );
    this._redrawMarks();
  }

  addMarker(row: number, className: string): number {
    // Incremented first, so ids start at 1, are not used again, and the field still holds this
    // marker's id for the return.
    this._markers.set(++this._lastMarkerId, [row, className]);
    this._redrawMarks();
    return this._lastMarkerId;
  }

  removeMarker(id: number): void {
    this._markers.delete(id);
    this._redrawMarks();
  }

  private _createState(text: string, readOnly: boolean): EditorState {
    const mousedown = ({ state }: EditorView, { from }: { from: number }, event: Event) => {
      // Below the last line the gutter goes on, without cells.
      if ((event.target as Element).closest('.cm-gutterElement'))
        this._listener.gutterClicked(state.doc.lineAt(from).number - 1, event as MouseEvent);
      // Leaves the press to its usual treatment, which can move the focus to the scroller and from
      // there to the text.
      return false;
    };
    return EditorState.create({
      doc: text,
      extensions: [
        lineNumbers({ domEventHandlers: { mousedown } }),
        history(),
        keymap.of([...defaultKeymap, ...historyKeymap]),
        modeOption.of(this._syntax(text.length)),
        readOnlyOption.of(EditorState.readOnly.of(readOnly)),
        marksOption.of(this._marks()),
        EditorView.updateListener.of(update => {
          // Selection changes and the reconfigurations made here also arrive as updates, but leave
          // the document alone and are not reported.
          if (update.docChanged) this._listener.changed(changesOf(update));
        }),
      ],
    });
  }

  private _syntax(textLength: number): Extension {
    // Without a mode the empty list stands for no extension, which shows the text uncoloured.
    return this._mode ? syntax(languageOf(mimeTypes[this._mode]) as Language, textLength) : [];
  }

  private _redrawMarks(): void {
    this._view.dispatch({ effects: marksOption.reconfigure(this._marks()) });
  }

  private _marks(): Extension {
    // The entries of the map have the shape of a `RowMark`, so both kinds go into one list. The
    // lists are copies: a change to the fields shows only after `_redrawMarks`.
    const ofCells = [...this._breakpoints, ...this._gutterDecorations];
    const ofLines = [...this._markers.values()];
    // Computed again for each new document, but from the same rows: a mark stays on its row until
    // the owner moves it.
    return [
      gutterLineClass.compute(['doc'], ({ doc }) => placed(doc, ofCells, name => new ClassMarker(name))),
      EditorView.decorations.compute(['doc'], ({ doc }) =>
        placed(doc, ofLines, name => Decoration.line({ class: name })),
      ),
    ];
  }
}

function placed<Value extends RangeValue>(
  doc: Text,
  marks: RowMark[],
  create: (className: string) => Value,
): RangeSet<Value> {
  // Rows past the end would make `doc.line` throw. They are only left out of the drawing, not
  // forgotten.
  const inText = marks.filter(([row]) => hasLine(doc, row));
  // `true` has the ranges sorted, which a range set requires; the marks come in the order in which
  // they were set. Each sits at the start of its line, as line decorations must.
  return RangeSet.of(
    inText.map(([row, className]) => create(className).range(doc.line(row + 1).from)),
    true,
  );
}

function changesOf({ changes, startState, state }: ViewUpdate): ComponentChange[] {
  const result: ComponentChange[] = [];
  // Runs from top to bottom, and a removal is listed before the insertion at the same place; the
  // pairing of changes into edits relies on that.
  changes.iterChangedRanges((oldFrom, oldTo, from, to) => {
    const inserted = rangeOf(state.doc, from, to);
    if (oldFrom < oldTo) {
      // Begins where the insertion does: the changes further up may have moved it.
      const { startLine, startColumn } = inserted;
      const { linesCount, endColumn } = rangeOf(startState.doc, oldFrom, oldTo);
      // Within one line the old end column may no longer fit. Take "ab\ncd" losing its break and
      // the "d": the second removal now starts at (0, 3), so it ends at 3 + 5 - 4 = 4, not at its
      // old column 2. Over several lines, the end column counts from a line start inside the
      // removed text and holds as it is.
      const lastColumn = linesCount ? endColumn : startColumn + oldTo - oldFrom;
      result.push({
        kind: 'removed',
        range: new TextRange(startLine, startColumn, startLine + linesCount, lastColumn),
      });
    }
    if (from < to) result.push({ kind: 'inserted', range: inserted });
  });
  return result;
}
