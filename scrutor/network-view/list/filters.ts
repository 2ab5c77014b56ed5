import { settings } from '../../foundation/settings.ts';
import { UIString } from '../../foundation/ui-string.ts';
import type { NetworkRequest } from '../../network/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { NamedBitSetFilterUI } from '../../ui/bar/bit-set-filter.ts';
import { CheckboxFilterUI } from '../../ui/bar/checkbox-filter.ts';
import { type FilterBar, FilterUI } from '../../ui/bar/filter-bar.ts';
import { TextFilterUI } from '../../ui/bar/text-filter.ts';

/** Decides which requests the list shows. */
export class RequestFilters {
  private readonly _text = new TextFilterUI();
  private readonly _types = new NamedBitSetFilterUI();
  private readonly _dataURLs = new CheckboxFilterUI(
    'hide-data-url',
    UIString('Hide data URLs'),
    true,
    settings.createSetting('networkHideDataURL', false),
  );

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

  accept(request: NetworkRequest): boolean {
    if (this._dataURLs.checked() && request.url.startsWith('data:')) return false;
    if (!this._types.accept(request.type.name())) return false;
    const { textPattern } = this;
    return !textPattern || textPattern.test(request.name()) || textPattern.test(request.path());
  }
}
