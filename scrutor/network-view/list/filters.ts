import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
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

  /** The test that a request has to pass, as the filters are set now. */
  createTest(): (request: NetworkRequest) => boolean {
    const hidesDataURLs = this._dataURLs.checked();
    const types = this._types.isActive() ? this._types : undefined;
    const { textPattern: pattern } = this;
    return request => {
      if (hidesDataURLs && request.url.startsWith('data:')) return false;
      if (types && !types.accept(request.type.name())) return false;
      return !pattern || pattern.test(request.name()) || pattern.test(request.path());
    };
  }
}
