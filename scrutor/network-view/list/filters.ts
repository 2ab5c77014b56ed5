import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { NamedBitSetFilterUI } from '../../ui/bar/filters/bit-set-filter.ts';
import { CheckboxFilterUI } from '../../ui/bar/filters/checkbox-filter.ts';
import type { FilterBar } from '../../ui/bar/filters/filter-bar.ts';
import { TextFilterUI } from '../../ui/bar/filters/text-filter.ts';
import type { RequestFacts, RowTest } from './request-facts.ts';
import type { NetworkDataGridNode } from './rows/network-data-grid-node.ts';
import type { TextQuery } from './text-table.ts';

/** Decides which rows the list shows. */
export class RequestFilters {
  private readonly _text = new TextFilterUI();
  private readonly _types = new NamedBitSetFilterUI();
  private readonly _dataURLs = new CheckboxFilterUI(
    'hide-data-url',
    UIString('Hide data URLs'),
    true,
    settings.createSetting('networkHideDataURL', false),
  );
  /** By the rows' numbers. */
  private _isHidden: boolean[] = [];

  constructor(
    private readonly _facts: RequestFacts,
    filterBar: FilterBar,
    onChange: () => void,
  ) {
    for (const type of Object.values(resourceTypes)) this._types.addBit(type.name(), type.categoryTitle());
    for (const filter of [this._text, this._types, this._dataURLs]) {
      filterBar.addFilter(filter);
      filter.addEventListener('FilterChanged', onChange);
    }
  }

  /** What the text filter looks for in names, paths and addresses; none while it is empty. */
  get textPattern(): RegExp | undefined {
    return this._text.regex();
  }

  private get _query(): TextQuery | undefined {
    return this.textPattern && { text: this._text.value(), pattern: this.textPattern };
  }

  /** As of the last update. */
  hides(number: number): boolean {
    return this._isHidden[number] === true;
  }

  /** Tests rows that are new or have changed. */
  update(rows: readonly NetworkDataGridNode[]): void {
    const shows = this._createTest();
    for (const { number } of rows) this._isHidden[number] = !shows(number);
  }

  /**
   * Tests all rows when the filters have changed, and hands over each that is to appear or to disappear. It makes no list
   * of them: a first letter changes half of all rows, and the memory for that many is felt.
   */
  updateAll(rows: readonly NetworkDataGridNode[], onChange: (row: NetworkDataGridNode) => void): void {
    const shows = this._createTest();
    const isHidden = this._isHidden;
    for (let number = 0; number < isHidden.length; ++number) {
      if (shows(number) !== isHidden[number]) continue;
      isHidden[number] = !isHidden[number];
      onChange(rows[number]);
    }
  }

  /** There are no rows any more. */
  clear(): void {
    this._isHidden = [];
  }

  /**
   * Whether the filters, as they are set now, show a row. Only those that are set take part: a first letter is tested
   * on all rows before the browser has made fast code of anything, and each call in between is felt.
   */
  private _createTest(): RowTest {
    const { typeNames } = this._facts;
    const tests: RowTest[] = [];
    if (this._query) tests.push(this._facts.found(this._query));
    if (this._types.isActive()) tests.push(number => this._types.accept(typeNames[number]));
    if (this._dataURLs.checked()) tests.push(number => !this._facts.isDataURL(number));
    return tests.length === 1 ? tests[0] : number => tests.every(test => test(number));
  }

  /** Whether rows are shown whose match is in their path alone. */
  showsPathMatches(): boolean {
    const inPathAlone = this._query && this._facts.foundInPathAlone(this._query);
    return (
      inPathAlone !== undefined && this._isHidden.some((isHidden, number) => !isHidden && inPathAlone(number))
    );
  }
}
