/*
 * Lets the user change a colour with the pointer and reports each change as text. The colour lives
 * in one array of four fractions that the markers, the slider and the preview are all drawn from.
 * A drag or a slider input writes its own channels there, then `_onchange` redraws and sends
 * `ColorChanged`. `setColor` only stores the colour and the format for the reports; the drawing
 * waits for `wasShown`.
 */
import { Color, type ColorChannels, type ColorFormat } from '../../foundation/page/color.ts';
import { createChild } from '../../foundation/page/elements.ts';
import { constrain } from '../../foundation/text/numbers.ts';
import { installDragHandle } from '../../ui/input/dragging.ts';
import { View } from '../../ui/view/view.ts';
import { ColorSwatch } from './color-swatch.ts';
import './spectrum.css';

export interface SpectrumEvents {
  /** The picked colour as a text. */
  ColorChanged: string;
}

const { Format } = Color;

/** The colour picker: an area for saturation and value, a bar for the hue, a slider for alpha. */
export class Spectrum extends View<SpectrumEvents> {
  static readonly Events = { ColorChanged: 'ColorChanged' } as const;

  /**
   * Hue, saturation, value and alpha, from 0 to 1. Keeping the channels apart lets a drag down to
   * black leave hue and saturation as they were, which RGB numbers could not hold.
   */
  private _hsv: ColorChannels = [0, 0, 0, 1];
  private _originalFormat: ColorFormat | undefined;
  private readonly _draggerElement: HTMLElement;
  private readonly _dragHelperElement: HTMLElement;
  private readonly _slideHelper: HTMLElement;
  private readonly _alphaElement: HTMLInputElement;
  private readonly _swatch = new ColorSwatch();
  private readonly _displayElement: HTMLElement;

  constructor() {
    super();
    this.element.className = 'spectrum-container';
    // A div takes no focus without this, and `SpectrumPopupHelper` gives the focus to this element
    // to hear Enter and Escape.
    this.element.tabIndex = 0;
    const top = createChild(this.element, 'div', 'spectrum-top');
    createChild(top, 'div', 'spectrum-fill');
    this._draggerElement = createChild(top, 'div', 'spectrum-color');
    const layers = createChild(
      createChild(this._draggerElement, 'div', 'spectrum-sat'),
      'div',
      'spectrum-val',
    );
    this._dragHelperElement = createChild(layers, 'div', 'spectrum-dragger');
    const hueBar = createChild(top, 'div', 'spectrum-hue');
    this._slideHelper = createChild(hueBar, 'div', 'spectrum-slider');

    const alphaRow = createChild(this.element, 'label', 'spectrum-range-container');
    // Comes before the slider is added, because setting `textContent` removes whatever children
    // the label has.
    alphaRow.textContent = 'α';
    this._alphaElement = createChild(alphaRow, 'input');
    Object.assign(this._alphaElement, { type: 'range', min: '0', max: '100' });
    const result = createChild(this.element, 'div', 'spectrum-result');
    this._swatch.element.removeAttribute('title');
    result.append(this._swatch.element);
    this._displayElement = createChild(result, 'span', 'source-code spectrum-display-value');

    // The top edge is full value, so y is turned round: a press a quarter across and a quarter
    // down gives saturation 0.25 and value 0.75.
    draggable(this._draggerElement, (x, y) => {
      this._hsv[1] = x;
      this._hsv[2] = 1 - y;
      this._onchange();
    });
    draggable(hueBar, (_x, y) => {
      this._hsv[0] = 1 - y;
      this._onchange();
    });
    this._alphaElement.addEventListener('input', () => {
      this._hsv[3] = this._alphaElement.valueAsNumber / 100;
      this._onchange();
    });
  }

  /** Drawn at the next showing. Changes are reported in the format, as far as it can express them. */
  setColor(color: Color, format: ColorFormat | undefined): void {
    this._hsv = color.hsva();
    this._originalFormat = format;
  }

  color(): Color {
    return Color.fromHSVA(this._hsv);
  }

  /**
   * Must be set from outside after each change, as redrawing leaves this text alone.
   */
  set displayText(text: string) {
    this._displayElement.textContent = text;
  }

  override wasShown(): void {
    this._updateUI();
  }

  private _onchange(): void {
    this._updateUI();
    this.dispatchEventToListeners('ColorChanged', this._colorString());
  }

  /**
   * The wanted format may be unable to express what was picked, in which case a near relative
   * steps in. For `ShortHEX` and an opaque colour that is `HEX`; for `HSL` and a translucent one
   * it is `HSLA`.
   */
  private _colorString(): string {
    const color = this.color();
    const format = this._originalFormat;
    const alphaFormat = format === Format.HSL ? Format.HSLA : Format.RGBA;
    const opaqueFormat = format === Format.ShortHEX ? Format.HEX : Format.RGB;
    return color.toString(format) ?? color.toString(color.hasAlpha() ? alphaFormat : opaqueFormat)!;
  }

  /** The markers are centred on their places by the style sheet. */
  private _updateUI(): void {
    const [hue, saturation, value, alpha] = this._hsv;
    this._dragHelperElement.style.left = `${saturation * 100}%`;
    this._dragHelperElement.style.top = `${(1 - value) * 100}%`;
    this._slideHelper.style.top = `${(1 - hue) * 100}%`;
    // Setting the slider from code fires no `input` event, so this cannot loop. The slider rounds
    // to whole steps, but an alpha of 0.504 stays exact in `_hsv` until the slider is moved.
    this._alphaElement.valueAsNumber = alpha * 100;
    this._draggerElement.style.backgroundColor = Color.fromHSVA([hue, 1, 1, 1]).toString(Format.RGB)!;
    this._swatch.setColorString(this.color().toString(Format.RGBA)!);
  }
}

/** Reports the press and every move as fractions of the element's size, from its upper left corner. */
function draggable(element: HTMLElement, onMove: (x: number, y: number) => void): void {
  let box: DOMRect;
  const move = ({ clientX, clientY }: PointerEvent) => {
    onMove(constrain((clientX - box.x) / box.width, 0, 1), constrain((clientY - box.y) / box.height, 0, 1));
  };
  const start = (event: PointerEvent) => {
    // Measured at the press, before `move` needs it, and kept for the whole drag. With a left edge
    // at 100 and a width of 200, a pointer at 150 gives 0.25, and one at 350 gives 1.25, which is
    // cut to 1.
    box = element.getBoundingClientRect();
    move(event);
    return true;
  };
  installDragHandle(element, start, move, undefined, 'default');
}
