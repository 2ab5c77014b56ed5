import { createElementWithClass } from '../../../foundation/page/elements.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { type Listener, VelsorObject } from '../../../foundation/velsor-object.ts';
import { restoreFocusFromElement } from '../../input/focus.ts';
import { StatusBarButton } from '../status-bar-button.ts';
import './filters.css';

export interface FilterUIEvents {
  /** After every change of the filter's value. */
  FilterChanged: undefined;
}

export interface FilterUI {
  /** Whether the filter restricts anything. */
  isActive(): boolean;
  readonly element: HTMLElement;
  addEventListener(eventType: 'FilterChanged', listener: Listener<undefined>, thisObject?: unknown): void;
}

export const FilterUI = { Events: { FilterChanged: 'FilterChanged' } as const };

export interface FilterBarEvents {
  /** Whether the filters are shown now. */
  FiltersToggled: boolean;
}

/**
 * A row of filters and the button that shows and hides it. The owner places both, shows the row while
 * `filtersToggled` is true, and reads the filters' values itself.
 */
export class FilterBar extends VelsorObject<FilterBarEvents> {
  static readonly Events = { FiltersToggled: 'FiltersToggled' } as const;
  static readonly FilterBarState = { Inactive: 'inactive', Active: 'active', Shown: 'shown' } as const;

  private _filters: FilterUI[] = [];
  private _filtersShown = false;
  private readonly _element = createElementWithClass('div', 'filter-bar');
  private readonly _filterButton = new StatusBarButton(UIString('Filter'), 'filter-status-bar-item', 3);

  constructor() {
    super();
    this._filterButton.addEventListener('click', this._toggleFilters, this);
    this._updateFilterButton();
  }

  filterButton(): StatusBarButton {
    return this._filterButton;
  }

  filtersElement(): HTMLElement {
    return this._element;
  }

  filtersToggled(): boolean {
    return this._filtersShown;
  }

  addFilter(filter: FilterUI): void {
    this._filters.push(filter);
    this._element.append(filter.element);
    filter.addEventListener('FilterChanged', this._updateFilterButton, this);
    this._updateFilterButton();
  }

  clear(): void {
    this._element.replaceChildren();
    this._filters = [];
    this._updateFilterButton();
  }

  private _toggleFilters(): void {
    this._filtersShown = !this._filtersShown;
    this._updateFilterButton();
    this.dispatchEventToListeners('FiltersToggled', this._filtersShown);
    // Whoever opens the row wants to type; with the focus still on the button, a space would close the row again.
    if (this._filtersShown) this._element.querySelector('input')?.focus();
    else restoreFocusFromElement(this._element);
  }

  private _updateFilterButton(): void {
    const { Inactive, Active, Shown } = FilterBar.FilterBarState;
    const hidden = this._filters.some(filter => filter.isActive()) ? Active : Inactive;
    this._filterButton.state = this._filtersShown ? Shown : hidden;
  }
}
