import { lowerBound } from '../../foundation/lists.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import type { TextEditor } from '../editor/text-editor.ts';
import { parseQuery } from './search-pattern.ts';

export type CurrentMatchChangedCallback = (index: number) => void;
export type SearchResultsChangedCallback = () => void;

/** Finds and replaces in the text of an editor. */
export class FrameSearch {
  private _regex: RegExp | undefined;
  /** Each within one line, in the order of the text. */
  private _results: TextRange[] = [];
  private _currentIndex = -1;
  private _isReplacing = false;
  private _currentMatchChanged: CurrentMatchChangedCallback | undefined;
  private _resultsChanged: SearchResultsChangedCallback | undefined;

  constructor(private readonly _editor: TextEditor) {}

  get results(): readonly TextRange[] {
    return this._results;
  }

  /** -1 when no match is current. */
  get currentIndex(): number {
    return this._currentIndex;
  }

  reset(
    currentMatchChanged?: CurrentMatchChangedCallback,
    resultsChanged?: SearchResultsChangedCallback,
  ): void {
    this._regex = undefined;
    this._results = [];
    this._currentIndex = -1;
    this._currentMatchChanged = currentMatchChanged;
    this._resultsChanged = resultsChanged;
  }

  run(query: string, shouldJump: boolean): void {
    this._currentIndex = -1;
    const { regex, isPattern } = parseQuery(query);
    this._regex = regex;
    this._results = isPattern ? collectMatches(this._editor, regex) : collectText(this._editor, query);
    if (!this._results.length) this._editor.cancelSearchResultsHighlight();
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
    this._editor.highlightSearchResults(this._regex!, this._results[this._currentIndex]);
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

  /** Line by line, as the search went; the whole is one edit. */
  replaceAll(query: string, replacement: string): void {
    if (!query) return;
    if (this._regex) this._markAll();
    const { regex, isPattern } = parseQuery(query, 'g');
    const editor = this._editor;
    const lines: string[] = [];
    let [first, last] = [-1, -1];
    for (let line = 0; line < editor.linesCount; line++) {
      const text = editor.line(line);
      lines.push(isPattern ? text.replace(regex, replacement) : text.replace(regex, () => replacement));
      if (lines[line] === text) continue;
      if (first < 0) first = line;
      last = line;
    }
    if (first < 0) return;
    const range = new TextRange(first, 0, last, editor.line(last).length);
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
    this._editor.highlightSearchResults(this._regex!, undefined);
  }

  /** Of the first match at the caret or after it, else of the first one. */
  private _indexAtCaret(): number {
    const caret = this._editor.selection().normalize();
    const index = lowerBound(this._results, caret, (caret, match) => caret.compareTo(match));
    return index < this._results.length ? index : 0;
  }
}

/**
 * After a match the search goes on one character further, in the rest of the line as if it were a line: matches
 * may overlap, and "^" finds the beginning of every rest.
 */
function collectMatches(editor: TextEditor, regex: RegExp): TextRange[] {
  const matches: TextRange[] = [];
  for (let line = 0; line < editor.linesCount; line++) {
    const text = editor.line(line);
    let offset = 0;
    while (offset < text.length) {
      const match = regex.exec(text.slice(offset));
      if (!match) break;
      const start = offset + match.index;
      if (match[0]) matches.push(new TextRange(line, start, line, start + match[0].length));
      offset = start + 1;
    }
  }
  return matches;
}

/** What `collectMatches` would find, in half the time: here the length of every match is known. */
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
