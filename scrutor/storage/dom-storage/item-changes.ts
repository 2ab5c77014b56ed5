import type { StorageItem } from '../model/dom-storage-model.ts';

/** What is said about a storage's items while their list is under way, which may have been made before. */
export class ItemChanges {
  private _isCleared = false;
  /** By key; without a value the item has gone. */
  private readonly _values = new Map<string, string | undefined>();

  cleared(): void {
    this._isCleared = true;
    this._values.clear();
  }

  set(key: string, value: string | undefined): void {
    this._values.set(key, value);
  }

  /** The items of the list as the changes have left them. */
  applyTo(list: StorageItem[]): StorageItem[] {
    const items = new Map(this._isCleared ? [] : list);
    for (const [key, value] of this._values) {
      if (value === undefined) items.delete(key);
      else items.set(key, value);
    }
    return [...items];
  }
}
