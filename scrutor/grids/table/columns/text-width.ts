import { createChild } from '../../../foundation/page/elements.ts';

/** The widths of a font's characters by their codes, in pixels. */
class FontWidths {
  private readonly _widths: number[] = [];
  private readonly _context = document.createElement('canvas').getContext('2d')!;
  private readonly _enlargement: number;

  constructor(font: string) {
    this._context.font = font;
    this._enlargement = measureEnlargement(this._context);
  }

  of(text: string): number {
    const widths = this._widths;
    let width = 0;
    for (let index = 0; index < text.length; ++index) {
      const code = text.charCodeAt(index);
      width += widths[code] ??= this._measure(String.fromCharCode(code));
    }
    return width;
  }

  private _measure(character: string): number {
    return this._context.measureText(character).width * this._enlargement;
  }
}

const fonts = new Map<string, FontWidths>();
let pageFont: FontWidths | undefined;

/**
 * The pixels that a text takes at most in the font of the page. Nothing is laid out for it after the first time, so it
 * may be asked while the page is being written.
 */
export function textWidth(text: string): number {
  pageFont ??= widthsOf(getComputedStyle(document.body).font);
  return pageFont.of(text);
}

/** The same in another font, which is given as the style of an element says it. */
export function textWidthIn(font: string, text: string): number {
  return widthsOf(font).of(text);
}

function widthsOf(font: string): FontWidths {
  const widths = fonts.get(font) ?? new FontWidths(font);
  fonts.set(font, widths);
  return widths;
}

/**
 * How much larger than asked for the browser draws the page's text: users may set a least size, or enlarge nothing but
 * text. A canvas knows of neither.
 */
function measureEnlargement(context: CanvasRenderingContext2D): number {
  const probe = createChild(document.body, 'span');
  probe.style.position = 'absolute';
  probe.style.font = context.font;
  probe.textContent = 'n'.repeat(100);
  const { width } = probe.getBoundingClientRect();
  probe.remove();
  return Math.max(1, width / context.measureText(probe.textContent).width);
}
