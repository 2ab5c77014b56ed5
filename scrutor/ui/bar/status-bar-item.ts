/*
 * Gives the controls of a bar a common enabled state and wraps a text, a drop-down list and a
 * checkbox as such controls. A subclass builds its element and hands it to the base constructor.
 * `setEnabled` records a change and then calls `_applyEnabledState`, which subclasses override
 * when the state belongs on an inner form control.
 */
import { createChild, createElementWithClass, createTextChild } from '../../foundation/page/elements.ts';
import { type EventTable, VelsorObject } from '../../foundation/velsor-object.ts';
import './status-bar.css';

/** One control of a status bar or tool bar; its owner places `element`. */
export class StatusBarItem<Events extends EventTable = object> extends VelsorObject<Events> {
  protected _enabled = true;

  constructor(readonly element: HTMLElement) {
    super();
  }

  setEnabled(value: boolean): void {
    // Repeated values stop here. `StatusBarButton` notes in its override whether it had the focus,
    // and a second disabling would overwrite that note. The flag is set first because the
    // overrides read it.
    if (this._enabled === value) return;
    this._enabled = value;
    this._applyEnabledState();
  }

  protected _applyEnabledState(): void {
    this.element.toggleAttribute('disabled', !this._enabled);
  }
}

export class StatusBarText extends StatusBarItem {
  constructor(text: string, className?: string) {
    super(createElementWithClass('span', 'status-bar-item status-bar-text'));
    // `classList.add` takes one class name and throws on an empty one or one with spaces.
    if (className) this.element.classList.add(className);
    this.element.textContent = text;
  }

  setText(text: string): void {
    this.element.textContent = text;
  }
}

export class StatusBarComboBox extends StatusBarItem {
  readonly selectElement: HTMLSelectElement;

  constructor(changeHandler?: (event: Event) => void, className?: string) {
    super(createElementWithClass('span', 'status-bar-select-container'));
    this.selectElement = createChild(this.element, 'select', 'status-bar-item');
    if (className) this.selectElement.classList.add(className);
    // The browser fires `change` for the user's choice, not when a script sets the selection, so
    // `select` and `setSelectedIndex` don't call the handler.
    if (changeHandler) this.selectElement.addEventListener('change', changeHandler);
    createChild(this.element, 'div', 'status-bar-select-arrow');
  }

  get size(): number {
    return this.selectElement.options.length;
  }

  addOption(option: HTMLOptionElement): void {
    this.selectElement.append(option);
  }

  createOption(label: string, title?: string, value?: string): HTMLOptionElement {
    const option = createChild(this.selectElement, 'option');
    option.textContent = label;
    if (title) option.title = title;
    // Without a value of its own an option reports its text as its value.
    if (value !== undefined) option.value = value;
    return option;
  }

  removeOption(option: HTMLOptionElement): void {
    option.remove();
  }

  removeOptions(): void {
    this.selectElement.replaceChildren();
  }

  selectedOption(): HTMLOptionElement | undefined {
    // With nothing selected the index is -1, and looking that up gives undefined.
    return this.selectElement.options[this.selectElement.selectedIndex];
  }

  /** Nothing is selected when the option is not in the list. */
  select(option: HTMLOptionElement): void {
    this.selectElement.selectedIndex = [...this.selectElement.options].indexOf(option);
  }

  setSelectedIndex(index: number): void {
    this.selectElement.selectedIndex = index;
  }

  /** -1 when nothing is selected. */
  selectedIndex(): number {
    return this.selectElement.selectedIndex;
  }

  protected override _applyEnabledState(): void {
    // Disabling has no effect on the surrounding span, so it goes to the select itself.
    this.selectElement.disabled = !this._enabled;
  }
}

export class StatusBarCheckbox extends StatusBarItem {
  /** For listeners to its change events. */
  readonly inputElement: HTMLInputElement;

  constructor(title: string) {
    super(createElementWithClass('label', 'status-bar-item checkbox'));
    this.inputElement = createChild(this.element, 'input');
    this.inputElement.type = 'checkbox';
    // Added after the input, so the title follows the box. Setting `textContent` on the label
    // would remove the input.
    createTextChild(this.element, title);
  }

  get checked(): boolean {
    return this.inputElement.checked;
  }

  protected override _applyEnabledState(): void {
    // The label gets the attribute as well, though only the input's own state stops the user from
    // changing it.
    super._applyEnabledState();
    this.inputElement.disabled = !this._enabled;
  }
}
