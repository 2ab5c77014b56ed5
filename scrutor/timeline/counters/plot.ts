import { bisect } from '../../foundation/lists.ts';
import { constrain } from '../../foundation/text/numbers.ts';

/** A sample of counters. */
export interface Counter {
  /** In ms. */
  readonly time: number;
}

/** The samples that fall on one pixel of the width; both indexes are included. */
export interface Column {
  x: number;
  first: number;
  last: number;
}

/** Free above and below the graphs, in px. */
const margin = 10;

/**
 * Where the samples of a time window lie on a surface, in px of the page. The nearest sample on either side of the
 * window is part of it, and pinned to that edge.
 */
export class Plot<Sample extends Counter> {
  readonly minimumIndex: number;
  readonly maximumIndex: number;
  readonly columns: Column[] = [];

  /** There is at least one sample, and they are in the order of time. The window is in ms. */
  constructor(
    readonly samples: readonly Sample[],
    private readonly _minTime: number,
    private readonly _maxTime: number,
    readonly width: number,
    readonly height: number,
  ) {
    this.minimumIndex = Math.max(this._lastIndexUpTo(_minTime), 0);
    const firstAfter = bisect(samples, ({ time }) => time < _maxTime);
    this.maximumIndex = constrain(firstAfter, this.minimumIndex, samples.length - 1);

    let column: Column | undefined;
    for (let index = this.minimumIndex; index <= this.maximumIndex; index++) {
      const x = Math.round(this.xOf(index));
      if (column?.x !== x) {
        column = { x, first: index, last: index };
        this.columns.push(column);
      }
      column.last = index;
    }
  }

  xOf(index: number): number {
    const { time } = this.samples[index];
    if (time <= this._minTime) return 0;
    return Math.min(((time - this._minTime) * this.width) / (this._maxTime - this._minTime), this.width);
  }

  /** On a whole pixel, in a graph that reaches from the lowest value up to the highest. */
  yOf(value: number, lowest: number, highest: number): number {
    const scale = highest === lowest ? 1 : (this.height - 2 * margin) / (highest - lowest);
    return Math.round(this.height - margin - (value - lowest) * scale);
  }

  /** Of the sample that holds there: the last one that lies not further right. */
  indexAt(x: number): number {
    if (x >= this.width) return this.maximumIndex;
    const time = this._minTime + (x / this.width) * (this._maxTime - this._minTime);
    return constrain(this._lastIndexUpTo(time), this.minimumIndex, this.maximumIndex);
  }

  private _lastIndexUpTo(limit: number): number {
    return bisect(this.samples, ({ time }) => time <= limit) - 1;
  }
}
