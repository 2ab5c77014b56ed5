import './settings-tab.css';
import { createChild } from '../../foundation/page/elements.ts';
import type { Setting } from '../../foundation/settings/settings.ts';
import { watchField } from '../../ui/input/field-watch.ts';
import { View } from '../../ui/view/view.ts';
import type { Validator } from './validators.ts';

/**
 * One page of the settings screen: titled sections of controls, each of which writes its setting as soon as the
 * user changes it. The static builders serve other places that show a setting.
 */
export class SettingsTab extends View {
  protected readonly containerElement: HTMLElement;

  constructor(name: string, id?: string) {
    super();
    this.element.classList.add('settings-tab-container');
    if (id) this.element.id = id;
    createChild(createChild(this.element, 'header'), 'h3').textContent = name;
    const scroller = createChild(this.element, 'div', 'help-container-wrapper');
    this.containerElement = createChild(scroller, 'div', 'settings-tab help-content help-container');
  }

  /** The name is also the name of the form field. */
  static createCheckbox(
    name: string,
    getter: () => boolean,
    setter: (isChecked: boolean) => void,
    omitParagraphElement?: boolean,
    inputElement = document.createElement('input'),
    tooltip?: string,
  ): HTMLElement {
    inputElement.type = 'checkbox';
    inputElement.name = name;
    inputElement.checked = getter();
    inputElement.addEventListener('click', () => setter(inputElement.checked));
    const label = document.createElement('label');
    label.append(inputElement, name);
    if (tooltip) label.title = tooltip;
    if (omitParagraphElement) return label;
    const paragraph = document.createElement('p');
    paragraph.append(label);
    return paragraph;
  }

  /** The box follows the setting, which other controls may change as well. */
  static createSettingCheckbox(
    name: string,
    setting: Setting<boolean>,
    omitParagraphElement?: boolean,
    inputElement = document.createElement('input'),
    tooltip?: string,
  ): HTMLElement {
    setting.addChangeListener(({ data }) => {
      inputElement.checked = data;
    });
    return SettingsTab.createCheckbox(
      name,
      () => setting.get(),
      value => setting.set(value),
      omitParagraphElement,
      inputElement,
      tooltip,
    );
  }

  /** Controls inside it can be used while the setting is on. */
  static createSettingFieldset(setting: Setting<boolean>): HTMLFieldSetElement {
    const fieldset = document.createElement('fieldset');
    fieldset.disabled = !setting.get();
    setting.addChangeListener(({ data }) => {
      fieldset.disabled = !data;
    });
    return fieldset;
  }

  protected _appendSection(name?: string): HTMLElement {
    const section = createChild(this.containerElement, 'div', 'help-block');
    if (name) createChild(section, 'div', 'help-section-title').textContent = name;
    return section;
  }

  /** Shows the first option when the stored value is none of them. */
  protected _createSelectSetting<T>(
    name: string,
    options: [text: string, value: T][],
    setting: Setting<T>,
  ): HTMLElement {
    const select = document.createElement('select');
    for (const [text] of options) select.add(new Option(text));
    select.selectedIndex = Math.max(
      options.findIndex(([, value]) => value === setting.get()),
      0,
    );
    select.addEventListener('change', () => setting.set(options[select.selectedIndex][1]));
    return appendLabelled(document.createElement('p'), name, select);
  }

  /** Writes a changed text when the field loses the focus, also one that the validator objects to. */
  protected _createInputSetting<T extends string | number>(
    label: string,
    setting: Setting<T>,
    numeric?: boolean,
    maxLength?: number,
    width?: string,
    validatorCallback?: Validator,
  ): HTMLElement {
    const input = document.createElement('input');
    input.type = 'text';
    input.value = String(setting.get());
    if (numeric) input.className = 'numeric';
    if (maxLength) input.maxLength = maxLength;
    if (width) input.style.width = width;
    const store = () => {
      // Another window may have stored what this one does not know.
      if (input.value === String(setting.get())) return;
      setting.set((numeric ? Number(input.value) : input.value) as T);
    };
    const restore = () => {
      input.value = String(setting.get());
    };
    watchField(input, { left: store, takenAway: restore });
    const paragraph = appendLabelled(document.createElement('p'), label, input);
    if (validatorCallback) {
      const message = createChild(paragraph, 'div', 'field-error-message');
      input.addEventListener('input', () => {
        message.textContent = validatorCallback(input.value) ?? '';
      });
    }
    return paragraph;
  }

  protected _createCustomSetting(name: string, element: HTMLElement): HTMLElement {
    const paragraph = document.createElement('p');
    appendLabelled(createChild(paragraph, 'fieldset'), name, element);
    return paragraph;
  }
}

let labelCount = 0;

/** A click on the label reaches the control, and screen readers name it so. */
function appendLabelled(parent: HTMLElement, text: string, control: HTMLElement): HTMLElement {
  control.id ||= `setting-control-${++labelCount}`;
  const label = createChild(parent, 'label');
  label.htmlFor = control.id;
  label.textContent = text;
  parent.append(control);
  return parent;
}
