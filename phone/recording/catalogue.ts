/*
 * Makes the shop's bags from short word lists and a generator started with a fixed number, so that
 * markup and pictures can be built from one shared list. `products` is filled once, while the
 * module loads, and the bags draw from the same `Random` in turn. A draw added, dropped or moved
 * therefore shifts what the later draws are used for, in that bag and in those after it.
 */
import type { Color } from './images.ts';
import { Random } from './random.ts';

export interface Product {
  id: number;
  name: string;
  slug: string;
  color: Color;
  price: { amount: number; currency: string };
  stock: Record<string, number>;
  description: string;
}

/**
 * These lists must stand above `products`, which reads them while the module loads.
 */
const shapes = ['Tote', 'Satchel', 'Backpack', 'Pouch', 'Weekender', 'Sling', 'Briefcase', 'Bucket bag'];
const leathers: [name: string, color: Color][] = [
  ['Olive', [107, 122, 63]],
  ['Cognac', [165, 94, 46]],
  ['Night', [42, 48, 74]],
  ['Brick', [168, 66, 52]],
  ['Sand', [205, 180, 140]],
  ['Fjord', [62, 112, 128]],
];
const places = ['Ålesund', 'Zürich', 'São Paulo', '京都', 'Kraków', 'İzmir'];
const sentences = [
  'Vegetable-tanned leather that darkens with the years.',
  'A pocket for the keys, and one that hides from you.',
  'Lined with cotton; the seams are double.',
  'Holds a laptop of 14 inches and a day’s worth of apples.',
  'Made in batches of forty – when they are gone, they are gone.',
];

/** What the shop offers on its home page and in its app. */
export const products = makeProducts(new Random(2207), 38);

export function makeProducts(random: Random, count: number): Product[] {
  return Array.from({ length: count }, (_, index) => {
    // Leather and shape can repeat, and the slug with them; only the id is sure to differ. A
    // `Bucket bag` in `Olive` gets the slug `bucket-bag-olive`.
    const [leather, color] = random.of(leathers);
    const shape = random.of(shapes);
    return {
      id: 1041 + index,
      name: `${shape} “${leather}”`,
      slug: `${shape}-${leather}`.toLowerCase().replaceAll(' ', '-'),
      color,
      price: { amount: random.between(39, 420) + 0.9, currency: 'EUR' },
      stock: Object.fromEntries(places.map(place => [place, random.between(0, 40)])),
      description: `${random.of(sentences)} ${random.of(sentences)}`,
    };
  });
}
