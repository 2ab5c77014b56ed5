/*
 * Nests two spans and paints the inner one; clicks are left to whoever holds `element`, while
 * presses and double clicks are consumed here.
 */
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consumeEvent } from '../../foundation/page/events.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import './color-swatch.css';

/** The small square that shows a colour. */
export class ColorSwatch {
  readonly element = createElementWithClass('span', 'swatch');
  private readonly _swatchInnerElement = createChild(this.element, 'span', 'swatch-inner');

  constructor() {
    this.element.title = UIString('Click to open a colorpicker. Shift-click to change color format');
    this.element.addEventListener('mousedown', consumeEvent);
    this.element.addEventListener('dblclick', consumeEvent);
  }

  setColorString(colorString: string): void {
    // The browser ignores a string that it cannot parse as a colour, so the former colour stays.
    this._swatchInnerElement.style.backgroundColor = colorString;
  }
}
