import './database-query-view.css';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consume, isEnterKey } from '../../foundation/page/events.ts';
import type { CompletionsReadyCallback } from '../../grids/prompt/text-prompt.ts';
import { TextPromptWithHistory } from '../../grids/prompt/text-prompt-with-history.ts';
import { type DataGrid, readingRowHeight } from '../../grids/table/data-grid.ts';
import type { Database } from '../model/database-model.ts';
import { StorageView } from '../storage-view.ts';
import { createResultGrid, minColumnPercent } from './result-grid.ts';

/** Proposed after the names of the tables, in this order. */
const keywords = [
  'SELECT ',
  'FROM ',
  'WHERE ',
  'LIMIT ',
  'DELETE FROM ',
  'CREATE ',
  'DROP ',
  'TABLE ',
  'INDEX ',
  'UPDATE ',
  'INSERT INTO ',
  'VALUES (',
];

/** A result that stands in the text has all its rows in the page. A longer one scrolls by itself, in fewer. */
const maxInlineRows = 200;
const rowsOfLongResult = 20;

/** Time for a click to set the caret, in ms. */
const selectionCheckDelay = 100;

/** The console of a database: statements with their results, above a prompt. */
export class DatabaseQueryView extends StorageView<{ SchemaUpdated: Database }> {
  static readonly Events = { SchemaUpdated: 'SchemaUpdated' } as const;

  readonly prompt = new QueryPrompt((_proxy, word, _force, ready) => this._completions(word, ready), ' ,()');
  private readonly _promptRow = createChild(this.element, 'div', 'database-query-prompt-row');
  private readonly _field = createChild(this._promptRow, 'div', 'database-query-prompt');
  private _selectionTimeout: number | undefined;

  /** The next page opens the database anew. */
  constructor(public database: Database) {
    super();
    this.element.classList.add('database-query-view', 'source-code');
    const field = this._field;
    field.contentEditable = 'plaintext-only';
    // As for the console's prompt.
    field.autocapitalize = 'off';
    field.setAttribute('autocorrect', 'off');
    createChild(field, 'br');
    this.prompt.renderAsBlock();
    this.prompt.attach(field).addEventListener('keydown', event => this._promptKeyDown(event));
    this.element.addEventListener('click', () => this._clicked());
    this.element.addEventListener('selectstart', () => this._selectStart());
  }

  override defaultFocusedElement(): HTMLElement {
    return this._field;
  }

  private _completions(word: Range, ready: CompletionsReadyCallback): void {
    const prefix = String(word).toLowerCase();
    if (!prefix) return;
    this.database.getTableNames(names => {
      const candidates = [...names.map(name => `${name} `), ...keywords];
      ready(candidates.filter(candidate => candidate.toLowerCase().startsWith(prefix)));
    });
  }

  private _selectStart(): void {
    clearTimeout(this._selectionTimeout);
    this.prompt.clearAutoComplete();
    this._selectionTimeout = window.setTimeout(() => {
      this._returnCaret();
      this.prompt.autoCompleteSoon();
    }, selectionCheckDelay);
  }

  private _clicked(): void {
    this._returnCaret();
    // In Firefox a click beside the prompt puts the caret into it, but leaves the focus where it was.
    if (getSelection()?.isCollapsed) this._field.focus({ preventScroll: true });
  }

  /** Unless the user is selecting text. */
  private _returnCaret(): void {
    if (!this.prompt.isCaretInsidePrompt() && getSelection()?.isCollapsed)
      this.prompt.moveCaretToEndOfPrompt();
  }

  private _promptKeyDown(event: KeyboardEvent): void {
    // As in the console, Shift makes it a line break: half a statement may delete more than the whole.
    if (!isEnterKey(event) || event.shiftKey) return;
    consume(event, true);
    this.prompt.clearAutoComplete(true);
    const query = this.prompt.text;
    if (!query) return;
    this.prompt.pushHistoryItem(query);
    this.prompt.text = '';
    this.database.executeSql(
      query,
      (columnNames, values) => this._queryFinished(query.trim(), createResultGrid(columnNames, values)),
      message => this._queryFailed(query, message),
    );
  }

  private _queryFinished(query: string, grid: DataGrid | undefined): void {
    if (grid) {
      const result = this._appendEntry(query);
      if (grid.rootNode.children.length <= maxInlineRows) {
        grid.renderInline();
      } else {
        result.classList.add('long');
        result.style.height = `${rowsOfLongResult * readingRowHeight}px`;
      }
      grid.show(result);
      grid.autoSizeColumns(minColumnPercent);
      this._revealPrompt();
    }
    if (/^(create |drop table )/i.test(query)) this.dispatchEventToListeners('SchemaUpdated', this.database);
  }

  private _queryFailed(query: string, message: string): void {
    const result = this._appendEntry(query);
    result.classList.add('error');
    result.textContent = message;
    this._revealPrompt();
  }

  /** Returns the block for the result. */
  private _appendEntry(query: string): HTMLElement {
    const entry = createElementWithClass('div', 'database-user-query');
    createChild(entry, 'span', 'database-query-text').textContent = query;
    this._promptRow.before(entry);
    return createChild(entry, 'div', 'database-query-result');
  }

  private _revealPrompt(): void {
    this._promptRow.scrollIntoView({ block: 'end' });
  }
}

class QueryPrompt extends TextPromptWithHistory {
  /** Takes the proposal in whichever case its beginning was typed. */
  override tabKeyPressed(): boolean {
    this.acceptAutoComplete();
    return true;
  }
}
