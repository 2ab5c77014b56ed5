import { applyChange } from './apply-change.ts';

/**
 * In ms. A window that writes so soon after another may not have read what that one wrote. What it leaves out later
 * has been removed by its user.
 */
const sameMoment = 1000;

/** Writes that are remembered: a list of breakpoints takes 100 KB, and may change hundreds of times in a moment. */
const mostWrites = 20;

/**
 * A value in the browser's storage, as JSON text. All windows of the front-end write to the same storage, and none
 * learns what the others add: of a list or record, each stores only what it has changed itself.
 */
export class StoredEntry {
  /** The value as this window has read or written it last. What differs from it is the window's own change. */
  private _ownText = 'null';
  /** What the writes of the present moment found, and what they left there. */
  private _latest: { found: string; left: string; time: number }[] = [];

  /** @param _itemFields The fields that tell the items of a list apart, also of the lists in a record. */
  constructor(
    private readonly _name: string,
    private readonly _defaultValue: unknown,
    private readonly _storage: Storage,
    private readonly _itemFields: readonly string[],
  ) {}

  /** The default value when there is none. One that cannot be read is dropped. */
  read(): unknown {
    const text = this._storage.getItem(this._name);
    const value = this._parse(text);
    if (value === undefined && text !== null) this._storage.removeItem(this._name);
    this._ownText = (value === undefined ? JSON.stringify(this._defaultValue) : text) ?? 'null';
    return value ?? this._defaultValue;
  }

  /** Throws when the storage refuses it, or when there is no JSON for it. To be read before. */
  write(value: unknown): void {
    const text = JSON.stringify(value);
    if (text === undefined) throw new TypeError('no JSON for this value');
    if (typeof value === 'object') this._writeChange(text);
    else this._storage.setItem(this._name, text);
    this._ownText = text;
  }

  /** Another window has written. What it left out because it could not know it yet is stored again. */
  writtenElsewhere(): void {
    const latest = this._latestWrites();
    const text = latest.length ? this._storage.getItem(this._name) : null;
    if (text === null || this._parse(text) === undefined) return;
    let whole = text;
    for (const { found, left } of latest) whole = this._applyChange(found, whole, JSON.parse(left));
    if (whole !== text) this._put(text, whole);
  }

  private _writeChange(text: string): void {
    const storedText = this._storage.getItem(this._name);
    const others = storedText === this._ownText ? undefined : this._parse(storedText);
    const left = others === undefined ? text : this._applyChange(this._ownText, text, others);
    this._put(others === undefined ? this._ownText : storedText!, left);
  }

  private _put(found: string, left: string): void {
    this._storage.setItem(this._name, left);
    this._latest = [...this._latestWrites(), { found, left, time: performance.now() }];
  }

  private _latestWrites() {
    const earliest = performance.now() - sameMoment;
    return this._latest.filter(({ time }) => time > earliest).slice(-mostWrites);
  }

  private _applyChange(before: string, after: string, other: unknown): string {
    return JSON.stringify(applyChange(JSON.parse(before), JSON.parse(after), other, this._itemFields));
  }

  /** None for a text that is no JSON, or whose value has another shape than the default one. */
  private _parse(text: string | null): unknown {
    try {
      const value = JSON.parse(text ?? '');
      return hasShapeOf(this._defaultValue, value) ? value : undefined;
    } catch {
      return undefined;
    }
  }
}

/**
 * Whatever else was once served under this address shares the storage. A number where a text, a list or a
 * record is expected would stop every start.
 */
function hasShapeOf(defaultValue: unknown, value: unknown): boolean {
  if (typeof defaultValue === 'string') return typeof value === 'string';
  if (typeof defaultValue !== 'object' || !defaultValue) return true;
  return typeof value === 'object' && value !== null && Array.isArray(value) === Array.isArray(defaultValue);
}
