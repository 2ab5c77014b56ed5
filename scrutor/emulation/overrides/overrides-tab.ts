import { createChild } from '../../foundation/page/elements.ts';
import { isEnterKey } from '../../foundation/page/events.ts';
import type { Setting } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { SettingsTab } from '../../shell/settings/settings-tab.ts';
import type { TabbedPane } from '../../ui/view/tabs/tabbed-pane.ts';
import { View } from '../../ui/view/view.ts';

/** A check box and the label that holds it. */
export interface LabelledBox {
  label: HTMLElement;
  box: HTMLInputElement;
}

/** One tab of the emulation. Its title carries a check mark while one of the watched settings is on. */
export class OverridesTab extends View {
  private _tabbedPane: TabbedPane | undefined;

  constructor(
    private readonly _id: string,
    private readonly _name: string,
    private readonly _settings: Setting<boolean>[],
  ) {
    super();
    this.element.classList.add('overrides-tab', `overrides-${_id}`);
    for (const setting of _settings) setting.addChangeListener(this._updateActiveState, this);
  }

  appendAsTab(tabbedPane: TabbedPane): void {
    this._tabbedPane = tabbedPane;
    tabbedPane.appendTab(this._id, this._name, this);
    this._updateActiveState();
  }

  private _updateActiveState(): void {
    const isActive = this._settings.some(setting => setting.get());
    this._tabbedPane?.element.classList.toggle(`overrides-activate-${this._id}`, isActive);
    this._tabbedPane?.changeTabTitle(this._id, isActive ? `${this._name} ✓` : this._name);
  }

  /** A field for a number. The listener hears of every edit, and of Enter. */
  protected _createInput(
    parentElement: Element,
    id: string,
    defaultText: string,
    listener: () => void,
  ): HTMLInputElement {
    const input = createChild(parentElement, 'input', 'numeric');
    input.id = id;
    input.type = 'text';
    input.maxLength = 12;
    input.autocomplete = 'off';
    input.value = defaultText;
    input.addEventListener('input', listener);
    input.addEventListener('keydown', event => {
      if (isEnterKey(event)) listener();
    });
    return input;
  }

  protected _markInput(input: HTMLInputElement, isValid: boolean): void {
    input.classList.toggle('error-input', !isValid);
    input.ariaInvalid = String(!isValid);
  }

  protected _createNonPersistedCheckbox(title: string, callback: (isChecked: boolean) => void): LabelledBox {
    const box = document.createElement('input');
    return { box, label: SettingsTab.createCheckbox(title, () => false, callback, true, box) };
  }

  /** The box follows the setting. The callback hears only of clicks, after the setting has been written. */
  protected _createSettingCheckbox(
    title: string,
    setting: Setting<boolean>,
    callback?: (isChecked: boolean) => void,
  ): LabelledBox {
    const box = document.createElement('input');
    const label = SettingsTab.createSettingCheckbox(title, setting, true, box);
    box.addEventListener('click', () => callback?.(box.checked));
    return { box, label };
  }

  /** For what a page on a device cannot be given. */
  protected _disableOnDevice(...controls: { disabled: boolean }[]): void {
    if (Velsor.isInspectingDevice()) for (const control of controls) control.disabled = true;
  }
}
