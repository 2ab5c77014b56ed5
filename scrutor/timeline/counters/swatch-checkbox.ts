/*
 * Builds a check box from plain elements and tells listeners when a click toggles it. Its ARIA
 * attribute is the sole store of the state.
 */
import './counters.css';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';

/**
 * Carries no value; listeners read `checked`.
 */
export interface SwatchCheckboxEvents {
  Changed: undefined;
}

/** A title behind a swatch, which is filled while it is checked. */
export class SwatchCheckbox extends VelsorObject<SwatchCheckboxEvents> {
  static readonly Events = { Changed: 'Changed' } as const;

  readonly element = createElementWithClass('div', 'swatch-checkbox');

  /**
   * Starts out checked, without an event for it.
   */
  constructor(title: string, color: string) {
    super();
    this.element.role = 'checkbox';
    this.element.ariaChecked = 'true';
    createChild(this.element, 'div', 'swatch-checkbox-swatch').style.color = color;
    createChild(this.element, 'span', 'swatch-checkbox-title').textContent = title;
    this.element.addEventListener('click', () => {
      // Set before the event, so that listeners already see the new state.
      this.element.ariaChecked = String(!this.checked);
      this.dispatchEventToListeners('Changed');
    });
  }

  get checked(): boolean {
    return this.element.ariaChecked === 'true';
  }
}
