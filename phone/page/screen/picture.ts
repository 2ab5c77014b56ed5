/*
 * Paints strokes in their given order into a pixel buffer, later ones over earlier ones, and
 * encodes the result as JPEG or PNG. All painting happens in the constructor, so both encoders
 * only read the finished pixels.
 */
import jpeg from 'jpeg-js';
import { png } from '../../recording/images.ts';
import type { Rect, Stroke } from './boxes.ts';

/** A part of the page, painted on white. */
export class Picture {
  readonly #width: number;
  readonly #height: number;
  /** Red, green, blue and opacity. */
  readonly #pixels: Uint8ClampedArray;

  /** `scale` is the number of pixels for each of the page's. */
  constructor(strokes: Stroke[], area: Rect, scale: number) {
    // However small the scale, one pixel remains to be encoded.
    this.#width = Math.max(1, Math.round(area.width * scale));
    this.#height = Math.max(1, Math.round(area.height * scale));
    // White and fully opaque; strokes write only the three colours, so the opacity stays at 255.
    this.#pixels = new Uint8ClampedArray(4 * this.#width * this.#height).fill(255);
    for (const { x, y, width, height, color } of strokes) {
      const [left, top] = [(x - area.x) * scale, (y - area.y) * scale];
      this.#fill({ x: left, y: top, width: width * scale, height: height * scale, color });
    }
  }

  jpeg(quality: number): Buffer {
    return jpeg.encode({ width: this.#width, height: this.#height, data: this.#pixels }, quality).data;
  }

  png(): Buffer {
    const pixels = this.#pixels;
    return png(this.#width, this.#height, (x, y) => {
      // The place comes as shares of the sides; rounding recovers the whole column and row despite
      // small floating-point errors.
      const at = this.#indexOf(Math.round(x * this.#width), Math.round(y * this.#height));
      return [pixels[at], pixels[at + 1], pixels[at + 2]];
    });
  }

  #fill({ x, y, width, height, color }: Stroke): void {
    // Rounding the edges instead of the width lets neighbours meet: one ending at 1.5 and one
    // starting there both use 2.
    const right = Math.min(Math.round(x + width), this.#width);
    const bottom = Math.min(Math.round(y + height), this.#height);
    for (let row = Math.max(Math.round(y), 0); row < bottom; row++) {
      for (let column = Math.max(Math.round(x), 0); column < right; column++) {
        // Measured from the uncut corner, so a picture that is partly scrolled away continues at
        // the right place.
        const parts = typeof color === 'function' ? color((column - x) / width, (row - y) / height) : color;
        const at = this.#indexOf(column, row);
        for (let part = 0; part < 3; part++) this.#pixels[at + part] = parts[part];
      }
    }
  }

  #indexOf(column: number, row: number): number {
    return 4 * (row * this.#width + column);
  }
}
