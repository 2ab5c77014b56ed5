import { createChild, createElementWithClass, createTextChild } from '../../foundation/page/elements.ts';
import { consume, consumeEvent } from '../../foundation/page/events.ts';
import './checkbox.css';

/** A labelled check box. */
export class Checkbox {
  readonly element = createElementWithClass('label');
  private readonly _inputElement = createChild(this.element, 'input');

  constructor(label: string, className = '', tooltip = '') {
    this.element.className = `labelled-checkbox ${className}`.trim();
    this.element.title = tooltip;
    this._inputElement.type = 'checkbox';
    createTextChild(this.element, label);
  }

  get checked(): boolean {
    return this._inputElement.checked;
  }

  set checked(checked: boolean) {
    this._inputElement.checked = checked;
  }

  /** Called once a click, with the new state in place. The click does not reach what lies around the box. */
  addEventListener(listener?: (event: MouseEvent) => void): void {
    this._inputElement.addEventListener('click', event => {
      listener?.(event);
      consume(event);
    });
    // The browser follows up a click on the label with one on the box.
    this.element.addEventListener('click', consumeEvent);
  }
}
