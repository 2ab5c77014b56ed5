import { UIString } from '../../foundation/text/ui-string.ts';

/** In frames a second, from the top down. */
const rates = [30, 60];

/**
 * Draws a line with a label at the height of a frame of each rate, as far as the labels have room. `scale` is in
 * the screen's pixels a second, and bars stand on `height`.
 */
export function drawFPSMarks(context: CanvasRenderingContext2D, scale: number, height: number): void {
  const { width } = context.canvas;
  const labelPadding = 4 * devicePixelRatio;
  const baselineHeight = 3 * devicePixelRatio;
  const lineHeight = 12 * devicePixelRatio;
  const yOf = (rate: number) => height - Math.floor(scale / rate) - 0.5;
  const labelOffset = yOf(rates[0]) > lineHeight ? -lineHeight : 0;

  context.font = `${10 * devicePixelRatio}px ${getComputedStyle(context.canvas).fontFamily}`;
  context.textAlign = 'right';
  context.textBaseline = 'alphabetic';
  context.beginPath();
  let topMargin = 0;
  for (const rate of rates) {
    const y = yOf(rate);
    const labelTop = y + labelOffset;
    if (labelTop < topMargin || labelTop + lineHeight > height) break;
    context.moveTo(0, y);
    context.lineTo(width, y);

    const label = UIString('%d\u2009fps', rate);
    const labelWidth = context.measureText(label).width + 2 * labelPadding;
    context.fillStyle = 'rgba(255, 255, 255, 0.5)';
    context.fillRect(width - labelWidth, labelTop, labelWidth, lineHeight);
    context.fillStyle = 'black';
    context.fillText(label, width - labelPadding, labelTop + lineHeight - baselineHeight);
    topMargin = labelTop + lineHeight;
  }
  context.strokeStyle = 'rgba(60, 60, 60, 0.4)';
  context.stroke();
}
