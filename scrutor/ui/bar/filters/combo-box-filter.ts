/*
 * Offers a fixed list of presets in a combo box and hands out the value of the selected one.
 * Entries are matched by position alone, so the options array has to keep the order in which it
 * was passed in.
 */
import { createElementWithClass } from '../../../foundation/page/elements.ts';
import { VelsorObject } from '../../../foundation/velsor-object.ts';
import { StatusBarComboBox } from '../status-bar-item.ts';
import type { FilterUI, FilterUIEvents } from './filter-bar.ts';

export interface ComboBoxFilterOption<Value = unknown> {
  value: Value;
  label: string;
  title: string;
}

/** A list of presets, of which the first means no filtering. */
export class ComboBoxFilterUI<Value = unknown> extends VelsorObject<FilterUIEvents> implements FilterUI {
  readonly element = createElementWithClass('div', 'filter-combobox-filter');
  private readonly _comboBox: StatusBarComboBox;

  constructor(private readonly _options: ComboBoxFilterOption<Value>[]) {
    super();
    this._comboBox = new StatusBarComboBox(() => {
      // The tooltip is renewed first, so listeners already find it matching the new selection.
      this._updateTooltip();
      this.dispatchEventToListeners('FilterChanged');
    });
    for (const { label, title } of _options) this._comboBox.createOption(label, title);
    this._updateTooltip();
    this.element.append(this._comboBox.element);
  }

  isActive(): boolean {
    return this._comboBox.selectedIndex() !== 0;
  }

  value(): Value {
    // Needs a selected option; unlike the tooltip, it has no fallback for an index without one.
    return this._options[this._comboBox.selectedIndex()].value;
  }

  private _updateTooltip(): void {
    this._comboBox.element.title = this._options[this._comboBox.selectedIndex()]?.title ?? '';
  }
}
