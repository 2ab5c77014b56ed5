import { createChild } from '../../../foundation/page/elements.ts';

/** By character code, in pixels. */
const widths: number[] = [];

let context: CanvasRenderingContext2D | undefined;

let enlargement = 1;

/**
 * The pixels that a text takes at most in the font of the page. Nothing is laid out for it after the first time, so it
 * may be asked while the page is being written.
 */
export function textWidth(text: string): number {
  let width = 0;
  for (let index = 0; index < text.length; ++index) {
    const code = text.charCodeAt(index);
    width += widths[code] ??= measure(String.fromCharCode(code));
  }
  return width;
}

function measure(character: string): number {
  if (!context) {
    context = document.createElement('canvas').getContext('2d')!;
    context.font = getComputedStyle(document.body).font;
    enlargement = measureEnlargement(context);
  }
  return context.measureText(character).width * enlargement;
}

/**
 * How much larger than asked for the browser draws the page's text: users may set a least size, or enlarge nothing but
 * text. A canvas knows of neither.
 */
function measureEnlargement(context: CanvasRenderingContext2D): number {
  const probe = createChild(document.body, 'span');
  probe.style.position = 'absolute';
  probe.textContent = 'n'.repeat(100);
  const { width } = probe.getBoundingClientRect();
  probe.remove();
  return Math.max(1, width / context.measureText(probe.textContent).width);
}
