/*
 * Runs the chart's calls against a small model of a canvas. Writes change the state, drawing calls
 * append SVG shapes styled by the state of that moment, and the image is put together from the
 * shapes when it is asked for. The calls must come in their logged order.
 */
import { type ChartCall, chartSize, gold, goldStops } from './chart.ts';

/**
 * The functions that change the picture; the path calls and the line dash have no effect on it
 * until a stroke.
 */
const drawingFunctions = new Set(['clearRect', 'fillRect', 'fillText', 'stroke']);

export function draws({ name }: ChartCall): boolean {
  return drawingFunctions.has(name);
}

/** A fresh canvas after some calls. It knows those of the chart, and draws them as SVG. */
export class Replay {
  /**
   * What the context holds before the first call. The order of the keys is the order in which the
   * state is listed.
   */
  readonly state: Record<string, unknown> = {
    canvas: chartSize,
    fillStyle: '#000000',
    font: '10px sans-serif',
    globalAlpha: 1,
    imageSmoothingEnabled: true,
    lineDash: [],
    lineWidth: 1,
    strokeStyle: '#000000',
    textAlign: 'start',
  };
  #shapes: string[] = [];
  #path = '';

  constructor(calls: ChartCall[]) {
    for (const { name, values, isWrite } of calls) {
      if (isWrite) this.state[name] = values[0];
      else this.#call(name, values);
    }
  }

  get imageURL(): string {
    const { width, height } = chartSize;
    const stops = `<stop stop-color="${goldStops.top}"/><stop offset="1" stop-color="${goldStops.bottom}"/>`;
    const content = `<linearGradient id="gold" x2="0" y2="1">${stops}</linearGradient>${this.#shapes.join('')}`;
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${content}</svg>`;
    // Encoding is needed because a bare # in a colour would end the data and begin a fragment.
    return `data:image/svg+xml,${encodeURIComponent(svg)}`;
  }

  #call(name: string, [a, b, c, d]: unknown[]): void {
    const { fillStyle, strokeStyle, lineDash, font, textAlign } = this.state;
    // The gradient is recognised by identity, so it has to be the very object from the chart; a
    // colour goes in as it is.
    const fill = `fill="${fillStyle === gold ? 'url(#gold)' : fillStyle}"`;
    switch (name) {
      // The chart only ever clears all of it.
      case 'clearRect':
        // Only the shapes go; the state and the current path outlast a clear.
        this.#shapes = [];
        break;
      case 'fillRect':
        this.#shapes.push(`<rect x="${a}" y="${b}" width="${c}" height="${d}" ${fill}/>`);
        break;
      case 'fillText': {
        // SVG says "middle" where a canvas says "center"; "start" is the same in both.
        const style = `font: ${font}; text-anchor: ${textAlign === 'center' ? 'middle' : textAlign}`;
        // Here the text is the first argument, so the position is in the second and third.
        this.#shapes.push(`<text x="${b}" y="${c}" style="${style}" ${fill}>${a}</text>`);
        break;
      }
      case 'setLineDash':
        this.state.lineDash = a;
        break;
      case 'beginPath':
        this.#path = '';
        break;
      case 'moveTo':
      case 'lineTo':
        // With an average of 60 the two calls give "M10 110L310 110".
        this.#path += `${name === 'moveTo' ? 'M' : 'L'}${a} ${b}`;
        break;
      case 'stroke':
        this.#shapes.push(`<path d="${this.#path}" stroke="${strokeStyle}" stroke-dasharray="${lineDash}"/>`);
    }
  }
}
