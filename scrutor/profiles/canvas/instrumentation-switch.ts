/*
 * Keeps a local record of whether canvases are being watched, and shows it as a text and a button
 * that asks for the opposite. The record, the text and the owner change only after the backend has
 * answered without an error.
 */
import './instrumentation-switch.css';
import { createChild, createElementWithClass, createTextChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { CanvasAgent } from '../../protocol/agents.ts';

/** Says whether the backend watches the page's canvases, with a button to change that. */
export class InstrumentationSwitch {
  readonly element = createElementWithClass('div', 'profile-canvas-decoration');
  private readonly _text: Text;
  private readonly _button: HTMLButtonElement;
  private _isOn = false;

  /** `onChange` runs once the backend has agreed. */
  constructor(private readonly _onChange: () => void) {
    createChild(this.element, 'div', 'warning-icon-small');
    this._text = createTextChild(this.element, '');
    this._button = createChild(this.element, 'button');
    this._button.type = 'button';
    this._button.addEventListener('click', () => this._turn(!this._isOn));
    this._update();
  }

  get isOn(): boolean {
    return this._isOn;
  }

  private _turn(on: boolean): void {
    // Two quick clicks both ask for the same state, as it changes only with the answer. The second
    // answer finds it already reached and returns, so _onChange runs once. After an error, text
    // and button stay as they were.
    CanvasAgent[on ? 'enable' : 'disable'](error => {
      // A double click asks twice.
      if (error || this._isOn === on) return;
      this._isOn = on;
      this._update();
      this._onChange();
    });
  }

  private _update(): void {
    const isOn = this._isOn;
    this._text.data = isOn
      ? UIString('Canvas Profiler is enabled.')
      : UIString('Canvas Profiler is disabled.');
    this._button.textContent = isOn ? UIString('Disable') : UIString('Enable');
  }
}
