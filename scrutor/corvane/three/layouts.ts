interface Point {
  x: number;
  y: number;
  z: number;
}

/** Where a tile stands. Seen from the front at first, x grows to the right, y upwards and z towards the viewer. */
export interface Place extends Point {
  /** What the front of the tile looks at; without it the tile faces the viewer. */
  facing?: Point;
}

/** The place of one tile, counted from 0. The numbers are those of a scene seen from a height of 1800. */
type Layout = (index: number, count: number, sphereRadius: number) => Place;

export const layouts = {
  Table: index => ({
    x: (index % 20) * 160 - 1540,
    y: -Math.floor(index / 20) * 200 + 1100,
    z: 0,
  }),

  /** Winds from the far pole to the near one, with the same room for every tile. */
  Sphere: (index, count, radius) => {
    const phi = Math.acos(-1 + (2 * index) / count);
    const theta = Math.sqrt(count * Math.PI) * phi;
    const x = radius * Math.cos(theta) * Math.sin(phi);
    const y = radius * Math.sin(theta) * Math.sin(phi);
    const z = radius * Math.cos(phi);
    return { x, y, z, facing: { x: 2 * x, y: 2 * y, z: 2 * z } };
  },

  Helix: index => {
    const phi = 0.175 * index + Math.PI;
    const x = 1100 * Math.sin(phi);
    const y = -8 * index + 450;
    const z = 1100 * Math.cos(phi);
    return { x, y, z, facing: { x: 2 * x, y, z: 2 * z } };
  },

  /** Layers of five by five, each nearer than the one before. */
  Grid: index => ({
    x: (index % 5) * 400 - 800,
    y: -(Math.floor(index / 5) % 5) * 400 + 800,
    z: Math.floor(index / 25) * 1000 - 2000,
  }),
} satisfies Record<string, Layout>;

export type LayoutName = keyof typeof layouts;

export const layoutNames = Object.keys(layouts) as LayoutName[];

export function placeOf(layout: LayoutName, index: number, count: number, sphereRadius: number): Place {
  return (layouts[layout] as Layout)(index, count, sphereRadius);
}
