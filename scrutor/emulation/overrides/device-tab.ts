import { createChild } from '../../foundation/page/elements.ts';
import { isEnterKey } from '../../foundation/page/events.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { createTextButton } from '../../ui/widgets/text-button.ts';
import { DeviceMetrics } from '../model/device-metrics.ts';
import { OverridesTab } from './overrides-tab.ts';
import { type DevicePreset, phones, tablets } from './presets/devices.ts';

/** Emulates a phone or tablet with one press. The list remembers what was chosen, not what is emulated. */
export class DeviceTab extends OverridesTab {
  /** In the order of the list: by the text of the whole row. */
  private readonly _presets = [...phones, ...tablets].sort();
  private readonly _emulatedDeviceSetting = settings.createSetting('emulatedDevice', phones[0][0]);
  private readonly _deviceSelectElement = this._createDeviceList();
  private readonly _viewportValueElement: HTMLElement;
  private readonly _userAgentValueElement: HTMLElement;

  constructor() {
    super('device', UIString('Device'), []);
    const emulateButton = createTextButton(UIString('Emulate'), () => this._emulateButtonClicked());
    const resetButton = createTextButton(UIString('Reset'), () => Velsor.overridesSupport.reset());
    createChild(this.element, 'div', 'overrides-row').append(emulateButton, resetButton);
    this._disableOnDevice(this._deviceSelectElement, emulateButton);
    this._viewportValueElement = this._createValueLine(UIString('Viewport:'));
    this._userAgentValueElement = this._createValueLine(UIString('User agent:'));
    this._updateValueLabels();
  }

  private _createDeviceList(): HTMLSelectElement {
    const list = createChild(this.element, 'select');
    list.ariaLabel = UIString('Device');
    for (const [name] of this._presets) list.add(new Option(name, name));
    list.value = this._emulatedDeviceSetting.get();
    if (list.selectedIndex < 0) list.selectedIndex = list.length - 1;
    list.addEventListener('change', () => this._deviceSelected());
    list.addEventListener('dblclick', () => this._emulateButtonClicked());
    list.addEventListener('keydown', event => this._keyPressed(event));
    return list;
  }

  private _createValueLine(label: string): HTMLElement {
    const line = createChild(this.element, 'div', 'overrides-device-value-label');
    line.textContent = label;
    return createChild(line, 'span', 'overrides-device-value');
  }

  private get _preset(): DevicePreset {
    return this._presets[this._deviceSelectElement.selectedIndex];
  }

  private _deviceSelected(): void {
    this._emulatedDeviceSetting.set(this._deviceSelectElement.value);
    this._updateValueLabels();
  }

  private _keyPressed(event: KeyboardEvent): void {
    if (!isEnterKey(event)) return;
    // Some browsers would open the list as well.
    event.preventDefault();
    this._emulateButtonClicked();
  }

  private _emulateButtonClicked(): void {
    const [, userAgent, metrics] = this._preset;
    Velsor.overridesSupport.emulateDevice(metrics, userAgent);
  }

  private _updateValueLabels(): void {
    const [, userAgent, metrics] = this._preset;
    const { width, height, deviceScaleFactor } = DeviceMetrics.parseSetting(metrics);
    this._viewportValueElement.textContent = UIString(
      '%s × %s, devicePixelRatio = %s',
      width,
      height,
      deviceScaleFactor,
    );
    this._userAgentValueElement.textContent = userAgent;
  }
}
