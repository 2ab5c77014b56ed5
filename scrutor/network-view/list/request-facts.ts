import type { NetworkRequest } from '../../network/request/network-request.ts';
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
  readonly transferSizes: number[] = [];
  /** By row, the number of its address. */
  private readonly _addresses: number[] = [];
  private _urls = new TextTable();
  /** By address, like its name. */
  private _paths = new TextTable();
  private readonly _names: number[] = [];
  private _nameTexts = new TextTable();

  get length(): number {
    return this._addresses.length;
  }

  clear(): void {
    const { typeNames, transferSizes, _addresses, _names } = this;
    for (const list of [typeNames, transferSizes, _addresses, _names]) list.length = 0;
    this._urls = new TextTable();
    this._paths = new TextTable();
    this._nameTexts = new TextTable();
  }

  /** Takes in rows that have changed, and new ones in the order of their numbers. */
  read(rows: readonly NetworkDataGridNode[]): void {
    for (const { number, request } of rows) {
      this.typeNames[number] = request.type.name();
      this.transferSizes[number] = request.transferSize;
      this._addresses[number] = this._addressOf(request);
    }
    this._nameTexts.sortNewTexts();
  }

  /** Name and path are read once for each address. */
  private _addressOf(request: NetworkRequest): number {
    const address = this._urls.numberOf(request.url);
    if (address === this._names.length) {
      this._names.push(this._nameTexts.numberOf(request.name()));
      this._paths.add(request.path());
    }
    return address;
  }

  isDataURL(number: number): boolean {
    return this._urls.textOf(this._addresses[number]).startsWith('data:');
  }

  /** The number of the last row with exactly this address, or -1. */
  lastWithURL(url: string): number {
    const address = this._urls.find(url);
    return address === undefined ? -1 : this._addresses.lastIndexOf(address);
  }

  /** A number that orders the rows as their names do. Valid until the next `read`, like the tests below. */
  rankOfName(number: number): number {
    return this._nameTexts.rankOf(this._names[this._addresses[number]]);
  }

  /** In the name, in the path or in the whole address. */
  found(query: TextQuery): RowTest {
    const inURL = this._urls.matches(query);
    const { _addresses: addresses, _names: names } = this;
    // The path leaves a port out. All else that stands in name or path stands in the address too.
    if (!query.text.includes('/')) return number => inURL(addresses[number]);
    const inName = this._nameTexts.matches(query);
    const inPath = this._paths.matches(query);
    return number => {
      const address = addresses[number];
      return inURL(address) || inName(names[address]) || inPath(address);
    };
  }

  /** What shows only in the second line of a large row. */
  foundInPathAlone(query: TextQuery): RowTest {
    const inName = this._nameTexts.matches(query);
    const inPath = this._paths.matches(query);
    const { _addresses: addresses, _names: names } = this;
    return number => inPath(addresses[number]) && !inName(names[addresses[number]]);
  }
}
