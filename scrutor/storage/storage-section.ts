import type { StorageCategoryTreeElement } from './tree/storage-category-tree-element.ts';

/** One kind of thing that the page holds. It owns its rows of the tree and the views behind them. */
export interface StorageSection {
  /** Its rows at the top level. */
  readonly categories: StorageCategoryTreeElement[];
  /** Once: the panel shows, and the page's frames are known. A backend without a page never gets here. */
  initialize?(): void;
  /** The page has gone. Whatever the next one holds will be announced anew. */
  reset?(): void;
}
