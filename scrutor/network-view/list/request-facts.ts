import type { NetworkDataGridNode } from './rows/network-data-grid-node.ts';
import { type TextQuery, TextTable } from './text-table.ts';

/** Says yes or no to a row, which it knows by its `number`. */
export type RowTest = (number: number) => boolean;

/**
 * What filters, search, summary and the order by name look at, in lists with an entry for each row by its `number`.
 *
 * The requests themselves lie far apart in the memory, and a look at a hundred thousand of them takes a browser ten
 * times as long: too long for a letter. Names and paths that requests share are looked at once.
 */
export class RequestFacts {
  readonly typeNames: string[] = [];
  readonly isDataURL: boolean[] = [];
  readonly transferSizes: number[] = [];
  private readonly _names: number[] = [];
  private readonly _paths: number[] = [];
  private _nameTexts = new TextTable();
  private _pathTexts = new TextTable();

  get length(): number {
    return this._names.length;
  }

  clear(): void {
    for (const list of [this.typeNames, this.isDataURL, this.transferSizes, this._names, this._paths])
      list.length = 0;
    this._nameTexts = new TextTable();
    this._pathTexts = new TextTable();
  }

  /** Takes in rows that have changed, and new ones in the order of their numbers. */
  read(rows: readonly NetworkDataGridNode[]): void {
    for (const { number, request } of rows) {
      this.typeNames[number] = request.type.name();
      this.isDataURL[number] = request.url.startsWith('data:');
      this.transferSizes[number] = request.transferSize;
      this._names[number] = this._nameTexts.numberOf(request.name());
      this._paths[number] = this._pathTexts.numberOf(request.path());
    }
    this._nameTexts.sortNewTexts();
  }

  /** Orders the rows as their names do. Good until the next `read`, as the tests below are. */
  rankOfName(number: number): number {
    return this._nameTexts.rankOf(this._names[number]);
  }

  foundInName(query: TextQuery): RowTest {
    const matches = this._nameTexts.matches(query);
    const names = this._names;
    return number => matches[names[number]];
  }

  foundInNameOrPath(query: TextQuery): RowTest {
    const inName = this._nameTexts.matches(query);
    const inPath = this._pathTexts.matches(query);
    const { _names: names, _paths: paths } = this;
    return number => inName[names[number]] || inPath[paths[number]];
  }
}
