/** How many of something there are for each key. A key whose count is back at 0 is not kept. */
export class Counts<Key> {
  private readonly _counts = new Map<Key, number>();

  has(key: Key): boolean {
    return this._counts.has(key);
  }

  raise(key: Key): void {
    this._counts.set(key, (this._counts.get(key) ?? 0) + 1);
  }

  lower(key: Key): void {
    const count = this._counts.get(key) ?? 0;
    if (count > 1) this._counts.set(key, count - 1);
    else this._counts.delete(key);
  }
}
