/*
 * Builds a row of chips and keeps the set of selected names, so that an owner can ask whether a
 * type name passes. A click works out a new set. Without a setting the set is applied at once;
 * with one it is written there, and the setting's change event leads to the same step that
 * repaints the chips and notifies listeners. Chips have to be added before the setting is bound,
 * because adding one does not read the stored selection again.
 */
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import type { Setting } from '../../../foundation/settings/settings.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { VelsorObject } from '../../../foundation/velsor-object.ts';
import { KeyboardShortcut } from '../../input/keyboard-shortcut.ts';
import type { FilterUI, FilterUIEvents } from './filter-bar.ts';

/** A row of chips of which one or more are selected. "All" is only ever selected alone. */
export class NamedBitSetFilterUI extends VelsorObject<FilterUIEvents> implements FilterUI {
  static readonly ALL_TYPES = 'all';

  readonly element = createElementWithClass('div', 'filter-bitset-filter status-bar-item');
  private _allowedTypes = new Set<string>();
  private readonly _typeFilterElements = new Map<string, HTMLElement>();
  private _setting: Setting<Record<string, boolean>> | undefined;

  constructor() {
    super();
    this.element.title = UIString('Use %s Click to select multiple types.', multiSelectKey());
    this.addBit(NamedBitSetFilterUI.ALL_TYPES, UIString('All'));
    createChild(this.element, 'div', 'filter-bitset-filter-divider');
    // No setting can be bound yet, so this selects All directly.
    this._toggleType(NamedBitSetFilterUI.ALL_TYPES, false);
  }

  addBit(name: string, label: string): void {
    const chip = createChild(this.element, 'li', name);
    chip.textContent = label;
    chip.addEventListener('click', event => this._toggleType(name, isMultiSelect(event)));
    this._typeFilterElements.set(name, chip);
  }

  /** From now on the setting holds the selection. To be called at most once. */
  bindSetting(setting: Setting<Record<string, boolean>>): void {
    console.assert(!this._setting, 'the filter is bound to a setting already');
    if (this._setting) return;
    this._setting = setting;
    setting.addChangeListener(this._settingChanged, this);
    this._settingChanged();
  }

  isActive(): boolean {
    return !this._allowedTypes.has(NamedBitSetFilterUI.ALL_TYPES);
  }

  /**
   * While All is selected, names without a chip pass as well.
   */
  accept(typeName: string): boolean {
    return !this.isActive() || this._allowedTypes.has(typeName);
  }

  /**
   * Works on a copy, so the current selection stays intact until `_select` replaces it. From All,
   * a click on X with the modifier copies {all}, drops `all` and adds X; a second one removes X
   * and leaves an empty set, which `_select` turns back into All.
   */
  private _toggleType(name: string, keepOthers: boolean): void {
    const isSelected = this._allowedTypes.has(name);
    const types = new Set(
      keepOthers && name !== NamedBitSetFilterUI.ALL_TYPES ? this._allowedTypes : undefined,
    );
    types.delete(NamedBitSetFilterUI.ALL_TYPES);
    if (keepOthers && isSelected) types.delete(name);
    else types.add(name);

    // The setting's change event brings the selection back.
    if (this._setting) this._setting.set(Object.fromEntries([...types].map(type => [type, true])));
    else this._select(types);
  }

  private _settingChanged(): void {
    const stored = this._setting!.get();
    // Goes by the chips, so stored names without one are ignored: with chips x and y, { all:
    // false, z: true } gives an empty set and therefore All.
    this._select(new Set([...this._typeFilterElements.keys()].filter(type => stored[type])));
  }

  private _select(types: Set<string>): void {
    const all = !types.size || types.has(NamedBitSetFilterUI.ALL_TYPES);
    // All displaces whatever comes with it: a stored { all: true, x: true } ends as All alone.
    this._allowedTypes = all ? new Set([NamedBitSetFilterUI.ALL_TYPES]) : types;
    for (const [type, chip] of this._typeFilterElements) {
      chip.classList.toggle('selected', this._allowedTypes.has(type));
    }
    this.dispatchEventToListeners('FilterChanged');
  }
}

/** Whether a click on a chip leaves the others as they are. */
export function isMultiSelect(event: MouseEvent): boolean {
  return KeyboardShortcut.eventHasCtrlOrMeta(event) && !event.altKey && !event.shiftKey;
}

/** The key of such a click, as tooltips name it. */
export function multiSelectKey(): string {
  return KeyboardShortcut.shortcutToString('', KeyboardShortcut.Modifiers.CtrlOrMeta);
}
