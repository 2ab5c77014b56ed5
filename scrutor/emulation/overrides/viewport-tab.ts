import { CSSStyleModel } from '../../css/css-style-model.ts';
import { createChild } from '../../foundation/page/elements.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { SettingsTab } from '../../shell/settings/settings-tab.ts';
import { linkifyURLAsNode } from '../../ui/link/links.ts';
import { DeviceMetrics } from '../model/device-metrics.ts';
import { OverridesTab } from './overrides-tab.ts';

/** A burst of edits is applied once, so many ms after the last: each new screen lays the page out again. */
const applyDelay = 50;

const documentationURL = 'https://www.w3.org/TR/css-viewport-1/';

/** The emulated screen and CSS media type. A screen is stored only when all of its fields are right. */
export class ViewportTab extends OverridesTab {
  private _widthOverrideElement!: HTMLInputElement;
  private _heightOverrideElement!: HTMLInputElement;
  private _deviceScaleFactorOverrideElement!: HTMLInputElement;
  private _widthRangeInput!: HTMLInputElement;
  private _textAutosizingOverrideCheckbox!: HTMLInputElement;
  private _applyDeviceMetricsTimer: number | undefined;

  constructor() {
    super('viewport', UIString('Screen'), [settings.overrideDeviceMetrics, settings.overrideCSSMedia]);
    const { label, box } = this._createSettingCheckbox(
      UIString('Emulate screen'),
      settings.overrideDeviceMetrics,
      isOn => this._onMetricsCheckboxClicked(isOn),
    );
    const metricsGroup = this._createDeviceMetricsElement();
    this._disableOnDevice(box, metricsGroup);
    this.element.append(label, metricsGroup, this._createMediaEmulationElement());
    const linkText = UIString('More information about screen emulation');
    createChild(this.element, 'p', 'help-footnote').append(
      linkifyURLAsNode(documentationURL, linkText, undefined, true),
    );
    settings.deviceMetrics.addChangeListener(() => this._updateDeviceMetricsElement());
    this._updateDeviceMetricsElement(true);
  }

  private _onMetricsCheckboxClicked(enabled: boolean): void {
    if (!enabled) return;
    // With nothing stored the fields show this display's size, and that is what the user asks for.
    this._doApplyDeviceMetricsUserInput();
    if (!this._widthOverrideElement.value) this._widthOverrideElement.focus();
  }

  private _createDeviceMetricsElement(): HTMLFieldSetElement {
    const fieldset = SettingsTab.createSettingFieldset(settings.overrideDeviceMetrics);
    fieldset.id = 'metrics-override-section';
    const table = createChild(fieldset, 'table', 'nowrap');
    this._fillResolutionRow(table.insertRow());
    this._fillSliderRow(table.insertRow());
    this._fillRatioRow(table.insertRow());

    const autosizing = this._createNonPersistedCheckbox(UIString('Enable text autosizing '), () =>
      this._applyDeviceMetricsUserInput(),
    );
    autosizing.label.title = UIString(
      'Text autosizing is the feature that boosts font sizes on mobile devices.',
    );
    this._textAutosizingOverrideCheckbox = autosizing.box;
    createChild(fieldset, 'div', 'overrides-column').append(
      autosizing.label,
      this._createSettingCheckbox(UIString('Emulate viewport'), settings.emulateViewport).label,
      this._createSettingCheckbox(UIString('Shrink to fit'), settings.deviceFitWindow).label,
    );
    return fieldset;
  }

  private _fillResolutionRow(row: HTMLTableRowElement): void {
    row.insertCell().textContent = UIString('Resolution:');
    const cell = row.insertCell();
    this._widthOverrideElement = this._createMetricsInput(cell, 'width', UIString('Width'));
    const swapButton = createChild(cell, 'button', 'overrides-swap');
    swapButton.textContent = ' ⇄ ';
    swapButton.title = UIString('Swap dimensions');
    swapButton.tabIndex = -1;
    swapButton.addEventListener('click', () => this._swapDimensions());
    this._heightOverrideElement = this._createMetricsInput(cell, 'height', UIString('Height'));
  }

  private _fillSliderRow(row: HTMLTableRowElement): void {
    const cell = row.insertCell();
    cell.colSpan = 2;
    const slider = createChild(cell, 'input');
    slider.type = 'range';
    slider.min = '100';
    slider.max = '2000';
    slider.ariaLabel = UIString('Width');
    slider.addEventListener('input', () => this._rangeValueChanged());
    this._widthRangeInput = slider;
  }

  private _fillRatioRow(row: HTMLTableRowElement): void {
    const label = UIString('Device pixel ratio:');
    row.title = UIString("Ratio between a device's physical pixels and device-independent pixels.");
    row.insertCell().textContent = label;
    this._deviceScaleFactorOverrideElement = this._createMetricsInput(
      row.insertCell(),
      'device-scale',
      label,
    );
  }

  private _createMetricsInput(cell: Element, name: string, label: string): HTMLInputElement {
    const input = this._createInput(cell, `metrics-override-${name}`, '', () =>
      this._applyDeviceMetricsUserInput(),
    );
    input.ariaLabel = label;
    return input;
  }

  private _swapDimensions(): void {
    const [width, height] = [this._widthOverrideElement, this._heightOverrideElement];
    [width.value, height.value] = [height.value, width.value];
    this._applyDeviceMetricsUserInput();
  }

  private _rangeValueChanged(): void {
    this._widthOverrideElement.value = this._widthRangeInput.value;
    this._applyDeviceMetricsUserInput();
  }

  private _moveSlider(): void {
    this._widthRangeInput.valueAsNumber = Number.parseInt(this._widthOverrideElement.value, 10) || 0;
  }

  private _applyDeviceMetricsUserInput(): void {
    this._moveSlider();
    clearTimeout(this._applyDeviceMetricsTimer);
    this._applyDeviceMetricsTimer = window.setTimeout(
      () => this._doApplyDeviceMetricsUserInput(),
      applyDelay,
    );
  }

  private _doApplyDeviceMetricsUserInput(): void {
    this._setDeviceMetricsOverride(
      DeviceMetrics.parseUserInput(
        this._widthOverrideElement.value.trim(),
        this._heightOverrideElement.value.trim(),
        this._deviceScaleFactorOverrideElement.value.trim(),
        this._textAutosizingOverrideCheckbox.checked,
      ),
    );
  }

  private _setDeviceMetricsOverride(metrics: DeviceMetrics | null): void {
    this._markInput(this._widthOverrideElement, metrics?.isWidthValid() ?? false);
    this._markInput(this._heightOverrideElement, metrics?.isHeightValid() ?? false);
    this._markInput(this._deviceScaleFactorOverrideElement, metrics?.isDeviceScaleFactorValid() ?? false);
    if (!metrics?.isValid()) return;
    const text = metrics.toSetting();
    if (text !== settings.deviceMetrics.get()) settings.deviceMetrics.set(text);
  }

  /** A field that says the stored number in its own way ("007", or nothing for 0) is left to whoever types there. */
  private _updateDeviceMetricsElement(isFirst = false): void {
    const metrics = DeviceMetrics.parseSetting(settings.deviceMetrics.get());
    const show = (input: HTMLInputElement, stored: number, text: string | number) => {
      if (isFirst || Number(input.value) !== stored) input.value = String(text);
    };
    show(this._widthOverrideElement, metrics.width, metrics.widthToInput() || screen.width);
    show(this._heightOverrideElement, metrics.height, metrics.heightToInput() || screen.height);
    show(
      this._deviceScaleFactorOverrideElement,
      metrics.deviceScaleFactor,
      metrics.deviceScaleFactorToInput() || 1,
    );
    this._moveSlider();
    this._textAutosizingOverrideCheckbox.checked = metrics.textAutosizing;
  }

  private _createMediaEmulationElement(): HTMLElement {
    const { overrideCSSMedia, emulatedCSSMedia } = settings;
    const fieldset = SettingsTab.createSettingFieldset(overrideCSSMedia);
    this._disableOnDevice(fieldset);
    const list = createChild(fieldset, 'select');
    list.ariaLabel = UIString('Media type');
    for (const type of CSSStyleModel.MediaTypes) {
      if (type !== 'all') list.add(new Option(type, type, false, type === emulatedCSSMedia.get()));
    }
    const emulateMediaChanged = () => {
      if (list.value !== emulatedCSSMedia.get()) emulatedCSSMedia.set(list.value);
    };
    list.addEventListener('change', emulateMediaChanged);
    // The list shows its first type in place of a stored one that it lacks.
    const { label } = this._createSettingCheckbox(
      UIString('CSS media'),
      overrideCSSMedia,
      emulateMediaChanged,
    );
    label.append(fieldset);
    return label;
  }
}
