const MAX_DEPTH = 100;

/** Keeps one copy of each distinct text across many records. */
export class StringPool {
  private _strings = new Map<string, string>();

  /** Forgets every text; records keep theirs. */
  reset(): void {
    this._strings = new Map();
  }

  /** The equal text that came first. */
  intern(text: string): string {
    const pooled = this._strings.get(text);
    if (pooled !== undefined) return pooled;
    this._strings.set(text, text);
    return text;
  }

  /** Replaces, in place, every text value of a tree of records and lists. Fails on trees that have no end. */
  internObjectStrings(object: object, depthLimit?: number): void {
    const depth = depthLimit === undefined ? MAX_DEPTH : depthLimit - 1;
    if (depth < 0) {
      throw new Error(
        'recursion depth limit reached in StringPool.deepIntern(), ' +
          'perhaps attempting to traverse cyclical references?',
      );
    }
    const record = object as Record<string, unknown>;
    for (const field of Object.keys(record)) {
      const value = record[field];
      if (typeof value === 'string') record[field] = this.intern(value);
      else if (typeof value === 'object' && value) this.internObjectStrings(value, depth);
    }
  }
}
