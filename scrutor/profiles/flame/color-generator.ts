export interface FlameChartColorPair {
  /** From 0, in the order of creation. */
  index: number;
  normal: string;
  highlighted: string;
}

/** Gives each id a colour, and the same one ever after. */
export class ColorGenerator {
  private readonly _pairsById = new Map<string, FlameChartColorPair>();
  private readonly _pairs: FlameChartColorPair[] = [];

  constructor() {
    // What is no function of the page is paler.
    for (const id of ['(idle)::0', '(program)::0', '(garbage collector)::0']) this._colorPairForID(id, 50);
  }

  /** The saturation, in per cent, counts only for an id that is new. */
  _colorPairForID(id: string, saturation = 100): FlameChartColorPair {
    let pair = this._pairsById.get(id);
    if (!pair) {
      pair = createPair(this._pairs.length, saturation);
      this._pairsById.set(id, pair);
      this._pairs.push(pair);
    }
    return pair;
  }

  _colorPairForIndex(index: number): FlameChartColorPair | undefined {
    return this._pairs[index];
  }
}

/** Shared by all charts, so that a function has one colour in every profile. */
export const colorGenerator = new ColorGenerator();

function createPair(index: number, saturation: number): FlameChartColorPair {
  const hue = (7 * index + 12 * (index % 2)) % 360;
  const color = (lightness: number) => `hsla(${hue}, ${saturation}%, ${lightness}%, 0.7)`;
  return { index, normal: color(66), highlighted: color(33) };
}
