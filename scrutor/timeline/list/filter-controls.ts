import { createElementWithClass } from '../../foundation/page/elements.ts';
import { createPlainTextSearchRegex } from '../../foundation/text/search-expression.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { CheckboxFilterUI } from '../../ui/bar/filters/checkbox-filter.ts';
import { ComboBoxFilterUI } from '../../ui/bar/filters/combo-box-filter.ts';
import { FilterBar } from '../../ui/bar/filters/filter-bar.ts';
import { TextFilterUI } from '../../ui/bar/filters/text-filter.ts';
import { categories } from '../model/categories.ts';
import { forAllRecords } from '../model/timeline-event.ts';
import type { RecordFilter, TimelinePresentationModel } from '../presentation/presentation-model.ts';
import { TimelineCategoryFilter, TimelineIsLongFilter, TimelineSearchFilter } from './record-filters.ts';

interface FilterControlsEvents {
  /** Before the `Changed` that it causes. */
  TextChanged: undefined;
  /** Other records pass now. */
  Changed: undefined;
  /** The row has been shown or hidden. */
  Toggled: undefined;
}

const durationFilterPresetsMs = [0, 1, 15];

/** The row in which records are narrowed by text, duration and category, and the filters behind it. */
export class FilterControls extends VelsorObject<FilterControlsEvents> {
  readonly element = createElementWithClass('div', 'timeline-filters-header hidden');
  private readonly _filterBar = new FilterBar();
  /** Shows and hides the row. */
  readonly button = this._filterBar.filterButton();
  private _text = '';

  /** The window is asked first: in a long recording it refuses the most. */
  constructor(
    private readonly _presentationModel: TimelinePresentationModel,
    windowFilter: RecordFilter,
  ) {
    super();
    this.element.append(this._filterBar.filtersElement());
    this._filterBar.addEventListener('FiltersToggled', ({ data: areShown }) => {
      this.element.classList.toggle('hidden', !areShown);
      this.dispatchEventToListeners('Toggled');
    });
    _presentationModel.addFilter(windowFilter);
    _presentationModel.addFilter(new TimelineCategoryFilter());
    this._addTextFilter();
    this._addDurationFilter();
    this._addCategoryCheckboxes();
  }

  get hasText(): boolean {
    return this._text !== '';
  }

  private _addTextFilter(): void {
    const control = new TextFilterUI();
    this._filterBar.addFilter(control);
    control.addEventListener('FilterChanged', () => this._textFilterChanged(control.value()));
  }

  private _textFilterChanged(text: string): void {
    // The field reports its text once more when it loses the focus.
    if (text === this._text) return;
    this._text = text;
    // What the user has closed by hand opens again for the matches of another text.
    forAllRecords(this._presentationModel.rootRecord().children, record => {
      record.clicked = false;
    });
    this._presentationModel.setSearchFilter(
      text ? new TimelineSearchFilter(createPlainTextSearchRegex(text, 'i')) : undefined,
    );
    this.dispatchEventToListeners('TextChanged');
    this.dispatchEventToListeners('Changed');
  }

  private _addDurationFilter(): void {
    const filter = new TimelineIsLongFilter();
    this._presentationModel.addFilter(filter);
    const control = new ComboBoxFilterUI(
      durationFilterPresetsMs.map(value => ({
        value,
        label: value ? UIString('≥ %dms', value) : UIString('All'),
        title: value ? UIString('Hide records shorter than %dms', value) : UIString('Show all records'),
      })),
    );
    this._filterBar.addFilter(control);
    control.addEventListener('FilterChanged', () => {
      filter.setMinimumRecordDuration(control.value() / 1000);
      this.dispatchEventToListeners('Changed');
    });
  }

  private _addCategoryCheckboxes(): void {
    for (const category of Object.values(categories())) {
      if (category.overviewStripGroupIndex < 0) continue;
      const control = new CheckboxFilterUI(category.name, category.title);
      this._filterBar.addFilter(control);
      control.addEventListener('FilterChanged', () => {
        category.hidden = !control.checked();
        this.dispatchEventToListeners('Changed');
      });
    }
  }
}
