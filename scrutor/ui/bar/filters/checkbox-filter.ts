/*
 * Draws a labelled check box out of plain elements and reports whether its state restricts the
 * view. A click flips the state, either directly or by way of the optional setting, and both ways
 * end in the one method that stores the state, repaints the mark and notifies listeners.
 */
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import type { Setting } from '../../../foundation/settings/settings.ts';
import { VelsorObject } from '../../../foundation/velsor-object.ts';
import type { FilterUI, FilterUIEvents } from './filter-bar.ts';

/** Restricts the view while the box is checked, or, without `activeWhenChecked`, while it is not. */
export class CheckboxFilterUI extends VelsorObject<FilterUIEvents> implements FilterUI {
  readonly element: HTMLElement;
  private readonly _checkElement: HTMLElement;
  private _checked: boolean;

  /** Without a setting the filter begins inactive. */
  constructor(
    className: string,
    title: string,
    private readonly _activeWhenChecked = false,
    private readonly _setting?: Setting<boolean>,
  ) {
    super();
    this.element = createElementWithClass(
      'div',
      `filter-checkbox-filter filter-checkbox-filter-${className}`,
    );
    const label = createChild(this.element, 'label');
    const box = createChild(label, 'div', 'checkbox-filter-checkbox');
    this._checkElement = createChild(box, 'div', 'checkbox-filter-checkbox-check');
    createChild(label, 'span', 'type').textContent = title;
    this.element.addEventListener('click', () => this._toggle());

    // The opposite of the active state: a filter that is active when checked begins unchecked.
    this._checked = _setting ? _setting.get() : !_activeWhenChecked;
    _setting?.addChangeListener(event => this._setChecked(event.data));
    // Paints the initial mark; the event it sends finds no outside listener yet.
    this._setChecked(this._checked);
  }

  isActive(): boolean {
    // With `_activeWhenChecked` false, an unchecked box gives false === false, so the filter is
    // active.
    return this._checked === this._activeWhenChecked;
  }

  checked(): boolean {
    return this._checked;
  }

  private _toggle(): void {
    // The setting's listener calls `_setChecked`; calling it here too would announce one click
    // twice.
    if (this._setting) this._setting.set(!this._checked);
    else this._setChecked(!this._checked);
  }

  private _setChecked(checked: boolean): void {
    this._checked = checked;
    this._checkElement.classList.toggle('checkbox-filter-checkbox-checked', checked);
    this.dispatchEventToListeners('FilterChanged');
  }
}
