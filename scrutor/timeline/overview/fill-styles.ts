/*
 * Builds the canvas gradients that timeline categories are painted with. One call makes a fill for
 * each category, keyed by name; the other two make a single fill from a category or from three
 * plain colours.
 */
import { type CategoryName, categories, type TimelineCategory } from '../model/categories.ts';

export type CategoryFills = ReadonlyMap<CategoryName, CanvasGradient>;

/** Each runs from the origin to the given point. */
export function createCategoryFills(
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
): CategoryFills {
  return new Map(
    Object.values(categories()).map(category => [
      category.name,
      createFillStyleForCategory(context, width, height, category),
    ]),
  );
}

export function createFillStyleForCategory(
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
  { fillColorStop0, fillColorStop1, borderColor }: TimelineCategory,
): CanvasGradient {
  // The border colour ends the gradient, so it lies at the given point.
  return createFillStyle(context, width, height, fillColorStop0, fillColorStop1, borderColor);
}

export function createFillStyle(
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
  first: string,
  middle: string,
  last: string,
): CanvasGradient {
  const gradient = context.createLinearGradient(0, 0, width, height);
  gradient.addColorStop(0, first);
  // Two stops of one colour keep the middle half flat: over a height of 20, from 5 to 15.
  gradient.addColorStop(0.25, middle);
  gradient.addColorStop(0.75, middle);
  gradient.addColorStop(1, last);
  return gradient;
}
