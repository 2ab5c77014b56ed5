import { createChild } from '../../../foundation/page/elements.ts';
import { type Setting, settings } from '../../../foundation/settings/settings.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { SettingsTab } from '../../../shell/settings/settings-tab.ts';
import { createTextButton } from '../../../ui/widgets/text-button.ts';
import { DeviceOrientation } from '../../model/device-orientation.ts';
import { GeolocationPosition } from '../../model/geolocation-position.ts';
import { OverridesTab } from '../overrides-tab.ts';
import { OrientationBox } from './orientation-box.ts';

/** Who changed the orientation: that control shows it already. */
type DeviceOrientationModificationSource = 'userInput' | 'userDrag' | 'resetButton';

const axes = [
  ['alpha', 'α: '],
  ['beta', 'β: '],
  ['gamma', 'γ: '],
] as const;

/** The form in which the fields read a number: never with an exponent. */
const plainNumbers = new Intl.NumberFormat('en-US', {
  useGrouping: false,
  maximumFractionDigits: 20,
  signDisplay: 'negative',
});

/** Touch screen, position and orientation. The latter two are stored only when all of their fields are numbers. */
export class SensorsTab extends OverridesTab {
  private _latitudeElement!: HTMLInputElement;
  private _longitudeElement!: HTMLInputElement;
  private _geolocationErrorElement!: HTMLInputElement;
  /** In the order of `axes`. */
  private _angleElements!: HTMLInputElement[];
  private _box!: OrientationBox;

  constructor() {
    const { emulateTouchEvents, overrideGeolocation, overrideDeviceOrientation } = settings;
    super('sensors', UIString('Sensors'), [
      emulateTouchEvents,
      overrideGeolocation,
      overrideDeviceOrientation,
    ]);
    // A device has a touch screen and an orientation of its own.
    const isOnDevice = Velsor.isInspectingDevice();
    const column = createChild(this.element, 'div', 'overrides-column');
    if (!isOnDevice)
      column.append(this._createSettingCheckbox(UIString('Emulate touch screen'), emulateTouchEvents).label);
    this._appendGeolocationOverrideControl(column);
    if (!isOnDevice)
      this._apendDeviceOrientationOverrideControl(createChild(this.element, 'div', 'overrides-column'));
  }

  /** Switching on leads to the first field when that is still to be filled in. */
  private _createSwitch(title: string, setting: Setting<boolean>, firstField: HTMLInputElement): HTMLElement {
    return this._createSettingCheckbox(title, setting, isOn => {
      if (isOn && !firstField.value) firstField.focus();
    }).label;
  }

  private _appendGeolocationOverrideControl(column: Element): void {
    const section = this._createGeolocationOverrideElement(storedPosition());
    const title = UIString('Emulate geolocation coordinates');
    column.append(this._createSwitch(title, settings.overrideGeolocation, this._latitudeElement), section);
  }

  private _createGeolocationOverrideElement(position: GeolocationPosition): HTMLElement {
    const fieldset = SettingsTab.createSettingFieldset(settings.overrideGeolocation);
    fieldset.id = 'geolocation-override-section';
    const column = createChild(fieldset, 'div', 'overrides-column');
    const row = createChild(column, 'div', 'overrides-row');
    const createField = (name: 'latitude' | 'longitude', title: string) => {
      const label = createChild(row, 'label');
      label.textContent = title;
      return this._createInput(
        label,
        `geolocation-override-${name}`,
        plainNumbers.format(position[name]),
        () => this._applyGeolocationUserInput(),
      );
    };
    this._latitudeElement = createField('latitude', UIString('Lat = '));
    row.append(' , ');
    this._longitudeElement = createField('longitude', UIString('Lon = '));

    const { label, box } = this._createNonPersistedCheckbox(UIString('Emulate position unavailable'), () =>
      this._geolocationErrorClicked(),
    );
    box.id = 'geolocation-error';
    box.checked = Boolean(position.error);
    this._geolocationErrorElement = box;
    column.append(label);
    return fieldset;
  }

  private _applyGeolocationUserInput(): void {
    const position = this._typedPosition();
    this._markInput(this._latitudeElement, Number.isFinite(position.latitude));
    this._markInput(this._longitudeElement, Number.isFinite(position.longitude));
    if (position.isValid()) settings.geolocationOverride.set(position.toSetting());
  }

  /** Works whatever the fields hold: if that is a position, it is the stored one. */
  private _geolocationErrorClicked(): void {
    const { latitude, longitude } = storedPosition();
    const position = new GeolocationPosition(latitude, longitude, this._typedPosition().error);
    settings.geolocationOverride.set(position.toSetting());
  }

  private _typedPosition(): GeolocationPosition {
    return GeolocationPosition.parseUserInput(
      this._latitudeElement.value.trim(),
      this._longitudeElement.value.trim(),
      this._geolocationErrorElement.checked,
    );
  }

  private _apendDeviceOrientationOverrideControl(column: Element): void {
    const orientation = DeviceOrientation.parseSetting(settings.deviceOrientationOverride.get());
    const section = this._createDeviceOrientationOverrideElement(orientation);
    const title = UIString('Accelerometer');
    column.append(
      this._createSwitch(title, settings.overrideDeviceOrientation, this._angleElements[0]),
      section,
    );
  }

  private _createDeviceOrientationOverrideElement(orientation: DeviceOrientation): HTMLElement {
    const fieldset = SettingsTab.createSettingFieldset(settings.overrideDeviceOrientation);
    fieldset.id = 'device-orientation-override-section';
    const inputs = createChild(fieldset, 'div', 'accelerometer-inputs-cell overrides-column');
    this._angleElements = axes.map(([name, label]) =>
      this._createAxisInput(inputs, `device-orientation-override-${name}`, label, orientation[name]),
    );
    const resetButton = createTextButton(UIString('Reset'), () =>
      this._setDeviceOrientation(new DeviceOrientation(0, 0, 0), 'resetButton'),
    );
    resetButton.classList.add('accelerometer-reset-button');
    inputs.append(resetButton);

    this._box = new OrientationBox(
      () => settings.overrideDeviceOrientation.get(),
      dragged => this._setDeviceOrientation(dragged, 'userDrag'),
    );
    this._box.setOrientation(orientation);
    fieldset.append(this._box.element);
    return fieldset;
  }

  private _createAxisInput(parent: Element, id: string, label: string, angle: number): HTMLInputElement {
    const container = createChild(parent, 'label', 'accelerometer-axis-input-container');
    container.textContent = label;
    return this._createInput(container, id, plainNumbers.format(angle), () =>
      this._applyDeviceOrientationUserInput(),
    );
  }

  private _applyDeviceOrientationUserInput(): void {
    const [alpha, beta, gamma] = this._angleElements.map(input => input.value.trim());
    this._setDeviceOrientation(DeviceOrientation.parseUserInput(alpha, beta, gamma), 'userInput');
  }

  private _setDeviceOrientation(
    orientation: DeviceOrientation,
    source: DeviceOrientationModificationSource,
  ): void {
    for (const [index, [name]] of axes.entries()) {
      const input = this._angleElements[index];
      if (source !== 'userInput') input.value = plainNumbers.format(orientation[name]);
      this._markInput(input, Number.isFinite(orientation[name]));
    }
    if (!orientation.isValid()) return;
    if (source !== 'userDrag') this._box.setOrientation(orientation);
    settings.deviceOrientationOverride.set(orientation.toSetting());
  }
}

function storedPosition(): GeolocationPosition {
  return GeolocationPosition.parseSetting(settings.geolocationOverride.get());
}
