import { lowerBound } from '../../foundation/lists.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { type ExpressionResult, ExpressionSearch } from '../../host/expressions/expression-search.ts';
import type { Hit } from '../../host/expressions/expression-work.ts';
import type { TextEditor } from '../editor/text-editor.ts';
import { parseQuery } from './search-pattern.ts';

export type CurrentMatchChangedCallback = (index: number) => void;
export type SearchResultsChangedCallback = () => void;

/** Of all frames: one is searched at a time. */
const expressions = new ExpressionSearch();

/** Finds and replaces in the text of an editor. */
export class FrameSearch {
  /** Each within one line, in the order of the text. */
  private _results: TextRange[] = [];
  private _currentIndex = -1;
  private _isReplacing = false;
  private _currentMatchChanged: CurrentMatchChangedCallback | undefined;
  private _resultsChanged: SearchResultsChangedCallback | undefined;
  private _isComplete = true;
  private _cancelSearch: (() => void) | undefined;

  constructor(private readonly _editor: TextEditor) {}

  get results(): readonly TextRange[] {
    return this._results;
  }

  /** False when the expression takes too long for the text: there may be more matches. */
  get isComplete(): boolean {
    return this._isComplete;
  }

  /** -1 when no match is current. */
  get currentIndex(): number {
    return this._currentIndex;
  }

  reset(
    currentMatchChanged?: CurrentMatchChangedCallback,
    resultsChanged?: SearchResultsChangedCallback,
  ): void {
    this._cancelSearch?.();
    this._cancelSearch = undefined;
    // The editor has the list, too, and there may be hundreds of thousands.
    this._results.length = 0;
    this._isComplete = true;
    this._currentIndex = -1;
    this._currentMatchChanged = currentMatchChanged;
    this._resultsChanged = resultsChanged;
  }

  /** Calls back with the results: those of a text come at once, those of an expression later. */
  run(query: string, shouldJump: boolean, callback: () => void): void {
    this._cancelSearch?.();
    this._currentIndex = -1;
    const { regex, isPattern } = parseQuery(query);
    if (!isPattern) {
      this._show(collectText(this._editor, query), shouldJump);
      callback();
      return;
    }
    this._results = [];
    this._cancelSearch = expressions.run(
      'overlapping',
      regex,
      linesOf(this._editor),
      ({ found, unsearched }) => {
        const selection = this._editor.selection();
        this._isComplete = !unsearched.length;
        this._show(found.flatMap(rangesOfLine), shouldJump);
        // What the user has selected in the meantime stays.
        if (!shouldJump) this._editor.setSelection(selection);
        callback();
      },
    );
  }

  private _show(results: TextRange[], shouldJump: boolean): void {
    this._results = results;
    if (!results.length) this._editor.cancelSearchResultsHighlight();
    else if (shouldJump) this.jumpToNext();
    else this._markAll();
  }

  cancel(): void {
    const current = this._results[this._currentIndex];
    this.reset();
    this._editor.cancelSearchResultsHighlight();
    if (current) this._editor.setSelection(current);
  }

  /** Wraps around at both ends. */
  jumpTo(index: number): void {
    const { length } = this._results;
    if (!length) return;
    this._currentIndex = (index + length) % length;
    this._currentMatchChanged?.(this._currentIndex);
    this._editor.highlightSearchResults(this._results, this._results[this._currentIndex]);
  }

  jumpToNext(): void {
    const index = this._indexAtCaret();
    this.jumpTo(this._currentIndex < 0 ? index : index + 1);
  }

  jumpToPrevious(): void {
    this.jumpTo(this._indexAtCaret() - 1);
  }

  /** The user has moved on: the next jump starts from the caret. */
  dropCurrent(): void {
    if (!this._results.length) return;
    this._currentIndex = -1;
    this._currentMatchChanged?.(-1);
    this._markAll();
  }

  replaceCurrent(text: string): void {
    const range = this._results[this._currentIndex];
    if (!range) return;
    this._markAll();
    const newRange = this._edit(range, text);
    this._editor.setSelection(newRange.collapseToEnd());
  }

  /** Line by line, as the search went; the whole is one edit. Calls back when an expression has been replaced later. */
  replaceAll(query: string, replacement: string, replacedLater: () => void): void {
    if (!query) return;
    if (this._results.length) this._markAll();
    const { regex, isPattern } = parseQuery(query, 'g');
    const lines = linesOf(this._editor);
    if (!isPattern) {
      this._replaceLines(lines.map(line => line.replace(regex, () => replacement)));
      return;
    }
    const text = this._editor.text();
    const replace = ({ found, unsearched }: ExpressionResult<string>) => {
      if (this._editor.readOnly()) return;
      if (unsearched.length) {
        Velsor.showErrorMessage(
          UIString('Nothing was replaced: the expression %s takes too long for this text.', query),
        );
        return;
      }
      if (this._editor.text() === text) {
        this._replaceLines(lines.map((line, index) => found[index]?.[0] ?? line));
        replacedLater();
      } else this.replaceAll(query, replacement, replacedLater);
    };
    expressions.run('replaced', regex, lines, replace, replacement);
  }

  private _replaceLines(lines: string[]): void {
    const isChanged = (line: string, index: number) => line !== this._editor.line(index);
    const first = lines.findIndex(isChanged);
    if (first < 0) return;
    const last = lines.findLastIndex(isChanged);
    const range = new TextRange(first, 0, last, this._editor.line(last).length);
    this._edit(range, lines.slice(first, last + 1).join('\n'));
  }

  /** To be told of every edit of the text. */
  textChanged(): void {
    if (!this._isReplacing) this._resultsChanged?.();
  }

  private _edit(range: TextRange, text: string): TextRange {
    this._isReplacing = true;
    try {
      return this._editor.editRange(range, text);
    } finally {
      this._isReplacing = false;
    }
  }

  private _markAll(): void {
    this._editor.highlightSearchResults(this._results, undefined);
  }

  /** Of the first match at the caret or after it, else of the first one. */
  private _indexAtCaret(): number {
    const caret = this._editor.selection().normalize();
    const index = lowerBound(this._results, caret, (caret, match) => caret.compareTo(match));
    return index < this._results.length ? index : 0;
  }
}

function linesOf(editor: TextEditor): string[] {
  return Array.from({ length: editor.linesCount }, (_, line) => editor.line(line));
}

function rangesOfLine(hits: Hit[] | undefined, line: number): TextRange[] {
  return hits?.map(([start, length]) => new TextRange(line, start, line, start + length)) ?? [];
}

/** Matches may overlap, as those of an expression. */
function collectText(editor: TextEditor, query: string): TextRange[] {
  const { regex } = parseQuery(query, 'g');
  const matches: TextRange[] = [];
  if (!query) return matches;
  for (let line = 0; line < editor.linesCount; line++) {
    const text = editor.line(line);
    regex.lastIndex = 0;
    while (regex.test(text)) {
      const end = regex.lastIndex;
      const start = end - query.length;
      matches.push(new TextRange(line, start, line, end));
      regex.lastIndex = start + 1;
    }
  }
  return matches;
}
