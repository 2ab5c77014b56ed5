/** By character code, in pixels. */
const widths: number[] = [];

let context: CanvasRenderingContext2D | undefined;

/**
 * The pixels that a text takes at most in the font of the page. Nothing is laid out for it, so it may be asked
 * while the page is being written.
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
  }
  return context.measureText(character).width;
}
