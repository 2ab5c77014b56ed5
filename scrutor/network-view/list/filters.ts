import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { NamedBitSetFilterUI } from '../../ui/bar/bit-set-filter.ts';
import { CheckboxFilterUI } from '../../ui/bar/checkbox-filter.ts';
import { type FilterBar, FilterUI } from '../../ui/bar/filter-bar.ts';
import { TextFilterUI } from '../../ui/bar/text-filter.ts';
import type { NetworkDataGridNode } from './rows/network-data-grid-node.ts';
import { TextTable } from './text-table.ts';

/**
 * Decides which rows the list shows.
 *
 * What the filters look at is kept here, side by side. The rows themselves lie far apart in the memory, and a
 * look at a hundred thousand of them takes a browser ten times as long: too long for a letter.
 */
export class RequestFilters {
  private readonly _text = new TextFilterUI();
  private readonly _types = new NamedBitSetFilterUI();
  private readonly _dataURLs = new CheckboxFilterUI(
    'hide-data-url',
    UIString('Hide data URLs'),
    true,
    settings.createSetting('networkHideDataURL', false),
  );

  /** The lists below have an entry for each of these. */
  private _rows: NetworkDataGridNode[] = [];
  private _isHidden: boolean[] = [];
  private _names: number[] = [];
  private _paths: number[] = [];
  private _typeNames: string[] = [];
  private _isDataURL: boolean[] = [];
  private readonly _nameTexts = new TextTable();
  private readonly _pathTexts = new TextTable();

  constructor(filterBar: FilterBar, onChange: () => void) {
    for (const type of Object.values(resourceTypes)) this._types.addBit(type.name(), type.categoryTitle());
    for (const filter of [this._text, this._types, this._dataURLs]) {
      filterBar.addFilter(filter);
      filter.addEventListener(FilterUI.Events.FilterChanged, onChange);
    }
  }

  /** What the text filter looks for in names and paths; none while it is empty. */
  get textPattern(): RegExp | undefined {
    return this._text.regex();
  }

  /** Takes in rows that are new or have changed, and returns those that are to appear or to disappear. */
  update(rows: NetworkDataGridNode[]): NetworkDataGridNode[] {
    for (const row of rows) this._read(row);
    const hides = this._createTest();
    return rows.filter(({ filterIndex }) => this._change(filterIndex, hides(filterIndex)));
  }

  /** Tests all rows, to be called when the filters have changed. */
  updateAll(): NetworkDataGridNode[] {
    const hides = this._createTest();
    return this._rows.filter((_, index) => this._change(index, hides(index)));
  }

  /** There are no rows any more. */
  clear(): void {
    this._rows = [];
    this._isHidden = [];
    this._names = [];
    this._paths = [];
    this._typeNames = [];
    this._isDataURL = [];
    this._nameTexts.clear();
    this._pathTexts.clear();
  }

  private _read(row: NetworkDataGridNode): void {
    const { request } = row;
    if (row.filterIndex === -1) {
      row.filterIndex = this._rows.push(row) - 1;
      this._isHidden.push(false);
    }
    const index = row.filterIndex;
    this._names[index] = this._nameTexts.numberOf(request.name());
    this._paths[index] = this._pathTexts.numberOf(request.path());
    this._typeNames[index] = request.type.name();
    this._isDataURL[index] = request.url.startsWith('data:');
  }

  /** Whether that is something new. */
  private _change(index: number, isHidden: boolean): boolean {
    if (isHidden === this._isHidden[index]) return false;
    this._isHidden[index] = isHidden;
    return true;
  }

  /** Whether the filters, as they are set now, hide a row. */
  private _createTest(): (index: number) => boolean {
    const { textPattern, _names: names, _paths: paths, _typeNames: typeNames, _isDataURL: isDataURL } = this;
    const hidesDataURLs = this._dataURLs.checked();
    const types = this._types.isActive() ? this._types : undefined;
    const inName = textPattern && this._nameTexts.matches(textPattern);
    const inPath = textPattern && this._pathTexts.matches(textPattern);
    return index =>
      (inName !== undefined && !inName[names[index]!] && !inPath![paths[index]!]) ||
      (types !== undefined && !types.accept(typeNames[index]!)) ||
      (hidesDataURLs && isDataURL[index]!);
  }

  /** Whether rows are shown whose match is in their path alone. */
  showsPathMatches(): boolean {
    const inName = this.textPattern && this._nameTexts.matches(this.textPattern);
    return inName !== undefined && this._names.some((name, index) => !this._isHidden[index] && !inName[name]);
  }
}
