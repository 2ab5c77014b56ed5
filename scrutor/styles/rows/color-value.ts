/*
 * Pairs a swatch with the text of its colour and keeps the two in step. The setting chooses the
 * first format; after that, clicks walk round the circle laid down by `nextFormat`, changing the
 * text but not the colour. The text on display is itself the state that `_cycleFormat` compares
 * against, while `data-written` keeps the text last given from outside.
 */
import { Color, type ColorFormat } from '../../foundation/page/color.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { ColorSwatch } from '../picker/color-swatch.ts';

const { Format } = Color;

/** One colour in a value: its swatch, and its text in a format that a click on the swatch changes. */
export class ColorValue {
  readonly element = createElementWithClass('span', 'color-value');
  readonly swatch = new ColorSwatch();
  format: ColorFormat;
  private readonly _textElement: HTMLElement;

  /** With `pick`, the click calls that instead unless Shift is held. */
  constructor(
    public color: Color,
    text: string,
    pick?: (value: ColorValue) => void,
  ) {
    this.format = initialFormat(color);
    this.swatch.setColorString(text);
    this.element.append(this.swatch.element);
    this.element.dataset.written = text;
    this._textElement = createChild(this.element, 'span');
    this._textElement.textContent = color.toString(this.format) ?? text;
    this.swatch.element.addEventListener('click', event => {
      // Otherwise the click would go on to the row, which would open the value for editing.
      consume(event, true);
      if (pick && !event.shiftKey) pick(this);
      else this._cycleFormat();
    });
  }

  get text(): string {
    return this._textElement.textContent;
  }

  /** Another colour. */
  set text(text: string) {
    // A text that is no colour leaves the old one in place, though text and swatch still take it
    // over.
    this.color = Color.parse(text) ?? this.color;
    this._textElement.textContent = text;
    this.element.dataset.written = text;
    this.swatch.setColorString(text);
  }

  /**
   * Skips formats that cannot express the colour or would show no change. From a written `rgba(0,
   * 0, 0, 0.5)` the first stop, RGBA, reads the same, so one click lands on HSLA. The loop ends
   * because RGB and HSL texts differ, so one of them is always new.
   */
  private _cycleFormat(): void {
    let text: string | undefined;
    do {
      this.format = nextFormat(this.color, this.format);
      text = this.color.toString(this.format);
    } while (!text || text === this.text);
    this._textElement.textContent = text;
  }
}

function initialFormat(color: Color): ColorFormat {
  switch (settings.colorFormat.get()) {
    case Format.Original:
      return Format.Original;
    case Format.RGB:
      return rgbFormat(color);
    case Format.HSL:
      return hslFormat(color);
    default:
      // Hex is not used for translucent colours: `hsla(0, 0%, 0%, 0.5)` starts as `rgba(0, 0, 0,
      // 0.5)`.
      return hexFormat(color) ?? Format.RGBA;
  }
}

function nextFormat(color: Color, format: ColorFormat): ColorFormat {
  switch (format) {
    case Format.Original:
      return rgbFormat(color);
    case Format.RGB:
    case Format.RGBA:
      return hslFormat(color);
    case Format.HSL:
    case Format.HSLA:
      return color.nickname() ? Format.Nickname : (hexFormat(color) ?? Format.Original);
    case Format.Nickname:
      return hexFormat(color) ?? Format.Original;
    case Format.ShortHEX:
      return Format.HEX;
    case Format.HEX:
      return Format.Original;
  }
}

function rgbFormat(color: Color): ColorFormat {
  return color.hasAlpha() ? Format.RGBA : Format.RGB;
}

function hslFormat(color: Color): ColorFormat {
  return color.hasAlpha() ? Format.HSLA : Format.HSL;
}

/**
 * Undefined tells the callers to choose a substitute. `#FF0000` can be short, `#000001` cannot.
 */
function hexFormat(color: Color): ColorFormat | undefined {
  if (color.hasAlpha()) return undefined;
  return color.canBeShortHex() ? Format.ShortHEX : Format.HEX;
}
