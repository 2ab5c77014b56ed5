/** Rows taken in between two looks at the clock: a few milliseconds of work. */
const rowsPerStep = 250;

/**
 * The first rows of a list are slow, since fonts and icons are loaded for them: a whole view of them would be a
 * long task. So the first slices have no more rows than this, if more than a step's are waiting.
 */
const firstSlices = [3, 8];

/** Rows that are new, or have changed since the last refresh, in the order in which that happened. */
export class Backlog<Row> {
  private readonly _rows = new Set<Row>();
  private _coldSlices = firstSlices;

  constructor(private readonly _takeIn: (rows: Row[]) => void) {}

  get isEmpty(): boolean {
    return !this._rows.size;
  }

  add(row: Row): void {
    this._rows.add(row);
  }

  clear(): void {
    this._rows.clear();
  }

  /** Has rows taken in until none is left or the deadline has passed, and returns them. */
  workUntil(deadline: number): Row[] {
    const [count, ...next] = this._coldSlices;
    if (!this.isEmpty) this._coldSlices = next;
    if (count && Number.isFinite(deadline) && this._rows.size > rowsPerStep) return this._step(count);
    const rows = this._step(rowsPerStep);
    while (!this.isEmpty && performance.now() < deadline) rows.push(...this._step(rowsPerStep));
    return rows;
  }

  private _step(count: number): Row[] {
    const rows: Row[] = [];
    for (const row of this._rows) {
      if (rows.length === count) break;
      rows.push(row);
      this._rows.delete(row);
    }
    this._takeIn(rows);
    return rows;
  }
}
