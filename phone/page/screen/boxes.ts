import { products } from '../../recording/catalogue.ts';
import { bagAt, type Color } from '../../recording/images.ts';

/** In the page's CSS pixels. */
export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** One paint command: it fills its rectangle. A function takes the place in it, each side from 0 to 1. */
export interface Stroke extends Rect {
  color: Color | ((x: number, y: number) => Color);
}

/** Where an element of the shop's document lies, and what it paints there. Its rectangle is that of the border. */
export interface Box extends Rect {
  selector: string;
  parent?: Box;
  /** Widths that are the same on all four sides. */
  margin?: number;
  border?: number;
  padding?: number;
  strokes: Stroke[];
}

const paper: Color = [244, 245, 236];
const white: Color = [255, 255, 255];
const olive: Color = [107, 122, 63];
const sand: Color = [205, 180, 140];
const ink: Color = [42, 48, 74];
const grey: Color = [190, 192, 184];
const brick: Color = [168, 66, 52];

export const page = box('html', undefined, { x: 0, y: 0, width: 360, height: 1060 }, [
  [0, 0, 360, 1060, paper],
]);

export const header = box('header', page, { x: 0, y: 0, width: 360, height: 56, padding: 8 }, [
  [0, 0, 360, 56, white],
  [0, 55, 360, 1, grey],
  [12, 8, 40, 40, (x, y) => bagAt(x, y, olive)],
  [62, 21, 130, 14, olive],
  [236, 25, 44, 6, grey],
  [292, 25, 56, 6, grey],
]);

export const list = box('#products', page, { x: 0, y: 64, width: 360, height: 888, padding: 4 }, []);

/** The first few, in two columns. */
export const cards = products.slice(0, 8).map(({ color, name }, index) => {
  const place = { x: 12 + 176 * (index % 2), y: 76 + 220 * Math.floor(index / 2), width: 160, height: 204 };
  return box(`.card:nth-child(${index + 1})`, list, { ...place, margin: 8, border: 1, padding: 8 }, [
    [0, 0, 160, 204, sand],
    [1, 1, 158, 202, white],
    [9, 9, 142, 120, (x, y) => bagAt(x, y, color)],
    [9, 139, 6 * name.length, 8, ink],
    [9, 155, 44, 7, index % 5 ? grey : brick],
    [9, 171, 142, 24, olive],
    [50, 180, 60, 6, white],
  ]);
});

export const story = box('#story', page, { x: 0, y: 960, width: 360, height: 84, padding: 16 }, [
  [16, 20, 320, 7, grey],
  [16, 38, 290, 7, grey],
  [16, 56, 170, 7, grey],
]);

/** All that the page has of a layout, from the back to the front. Edits of document and styles do not move it. */
export const boxes = [page, header, list, ...cards, story];

/** The strokes are given from the box's own corner. */
function box(
  selector: string,
  parent: Box | undefined,
  place: Omit<Box, 'selector' | 'strokes'>,
  strokes: [x: number, y: number, width: number, height: number, color: Stroke['color']][],
): Box {
  return {
    selector,
    parent,
    ...place,
    strokes: strokes.map(([x, y, width, height, color]) => ({
      x: place.x + x,
      y: place.y + y,
      width,
      height,
      color,
    })),
  };
}
