import type { NetworkDataGridNode } from './rows/network-data-grid-node.ts';
import { type TextQuery, TextTable } from './text-table.ts';

/** Tests a row, which is given by its `number`. */
export type RowTest = (number: number) => boolean;

/**
 * What filters, search, summary and the order by name read of the rows, in lists that are indexed by a row's
 * `number`.
 *
 * The requests themselves are scattered in memory, and reading a hundred thousand of them takes a browser ten times
 * as long: too long for each letter that is typed. Texts that requests share are tested once.
 */
export class RequestFacts {
  readonly typeNames: string[] = [];
  readonly isDataURL: boolean[] = [];
  readonly transferSizes: number[] = [];
  private readonly _names: number[] = [];
  private readonly _paths: number[] = [];
  private readonly _urls: number[] = [];
  private _nameTexts = new TextTable();
  private _pathTexts = new TextTable();
  private _urlTexts = new TextTable();

  get length(): number {
    return this._names.length;
  }

  clear(): void {
    const { typeNames, isDataURL, transferSizes, _names, _paths, _urls } = this;
    for (const list of [typeNames, isDataURL, transferSizes, _names, _paths, _urls]) list.length = 0;
    this._nameTexts = new TextTable();
    this._pathTexts = new TextTable();
    this._urlTexts = new TextTable();
  }

  /** Takes in rows that have changed, and new ones in the order of their numbers. */
  read(rows: readonly NetworkDataGridNode[]): void {
    for (const { number, request } of rows) {
      this.typeNames[number] = request.type.name();
      this.isDataURL[number] = request.url.startsWith('data:');
      this.transferSizes[number] = request.transferSize;
      this._names[number] = this._nameTexts.numberOf(request.name());
      this._paths[number] = this._pathTexts.numberOf(request.path());
      this._urls[number] = this._urlTexts.numberOf(request.url);
    }
    this._nameTexts.sortNewTexts();
  }

  /** A number that orders the rows as their names do. Valid until the next `read`, like the tests below. */
  rankOfName(number: number): number {
    return this._nameTexts.rankOf(this._names[number]);
  }

  /** In the name, in the path or in the whole address. */
  found(query: TextQuery): RowTest {
    const inURL = this._urlTexts.matches(query);
    const { _names: names, _paths: paths, _urls: urls } = this;
    // The path leaves a port out. All else that stands in name or path stands in the address too.
    if (!query.text.includes('/')) return number => inURL[urls[number]];
    const inName = this._nameTexts.matches(query);
    const inPath = this._pathTexts.matches(query);
    return number => inURL[urls[number]] || inName[names[number]] || inPath[paths[number]];
  }

  /** What shows only in the second line of a large row. */
  foundInPathAlone(query: TextQuery): RowTest {
    const inName = this._nameTexts.matches(query);
    const inPath = this._pathTexts.matches(query);
    const { _names: names, _paths: paths } = this;
    return number => inPath[paths[number]] && !inName[names[number]];
  }
}
