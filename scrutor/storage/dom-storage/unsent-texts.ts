import { Velsor } from '../../foundation/velsor.ts';
import type { StorageId } from '../model/dom-storage-model.ts';

/**
 * What was typed into the cells of a storage and is not known to have reached it, since that has refused it or owes the
 * answer, or since the field has gone. The next edit that begins from the same goes on with it.
 */
export class UnsentTexts {
  private readonly _storage: string;
  /** They outlast the storage and its view, which go with their page. */
  private readonly _texts = Velsor.domStorageModel.unsentTexts;

  constructor({ securityOrigin, isLocalStorage }: StorageId) {
    this._storage = JSON.stringify([securityOrigin, isLocalStorage]);
  }

  take(columnId: string, key: string, stored: string): string | undefined {
    const cell = this._cell(columnId, key, stored);
    const text = this._texts.get(cell);
    this._texts.delete(cell);
    return text;
  }

  /** Until the returned function is called: the text has arrived. */
  keep(columnId: string, key: string, stored: string, text: string): () => void {
    const cell = this._cell(columnId, key, stored);
    this._texts.set(cell, text);
    return () => {
      if (this._texts.get(cell) === text) this._texts.delete(cell);
    };
  }

  private _cell(columnId: string, key: string, stored: string): string {
    return `${this._storage}${JSON.stringify([columnId, key, stored])}`;
  }
}
