/*
 * Keeps two tree categories in step with the storages that the model reports. Model events lead to
 * a row being added or removed, and a map from storage to row lets later calls find that row
 * again. A row makes its items view only when it is first shown, and hands it to the shared view
 * area. The section and its rows share a map of chosen keys, through which a selection outlives
 * the row it was made in.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { DOMStorage } from '../model/dom-storage-model.ts';
import type { StorageSection } from '../storage-section.ts';
import { BaseStorageTreeElement } from '../tree/base-storage-tree-element.ts';
import { StorageCategoryTreeElement } from '../tree/storage-category-tree-element.ts';
import type { ViewArea } from '../view-area.ts';
import { DOMStorageItemsView } from './dom-storage-items-view.ts';

/** Local and session storage, with a row for each origin in both. */
export class DOMStorageSection implements StorageSection {
  readonly categories: [local: StorageCategoryTreeElement, session: StorageCategoryTreeElement];
  /**
   * Keyed by the storage object itself, so another object for the same origin counts as a
   * different storage.
   */
  private readonly _elements = new Map<DOMStorage, DOMStorageTreeElement>();
  /** Of storages that have gone, by their `itemURL`: a reload of the page brings them back. */
  private readonly _chosenKeys = new Map<string, string | undefined>();

  constructor(private readonly _viewArea: ViewArea) {
    this.categories = [
      new StorageCategoryTreeElement(_viewArea, UIString('Local Storage'), 'LocalStorage', iconClasses(true)),
      new StorageCategoryTreeElement(
        _viewArea,
        UIString('Session Storage'),
        'SessionStorage',
        iconClasses(false),
      ),
    ];
  }

  initialize(): void {
    const model = Velsor.domStorageModel;
    for (const storage of model.storages()) this._add(storage);
    model.addEventListener('DOMStorageAdded', ({ data }) => this._add(data));
    model.addEventListener('DOMStorageRemoved', ({ data }) => this._remove(data));
  }

  reset(): void {
    // The chosen keys stay. A removal told later for one of these storages finds no row and does
    // nothing.
    this._elements.clear();
    for (const category of this.categories) category.removeChildren();
  }

  /** For a storage that is not listed, only its view is shown. */
  select(storage: DOMStorage): void {
    const element = this._elements.get(storage);
    if (element) element.revealAndSelect();
    else this._createElement(storage).showView();
  }

  private _add(storage: DOMStorage): void {
    const element = this._createElement(storage);
    this._elements.set(storage, element);
    const category = this._categoryOf(storage);
    category.appendChild(element);
    category.rowHasCome(element);
  }

  private _createElement(storage: DOMStorage): DOMStorageTreeElement {
    return new DOMStorageTreeElement(this._viewArea, storage, this._chosenKeys);
  }

  private _remove(storage: DOMStorage): void {
    const element = this._elements.get(storage);
    if (!element) return;
    // Has to come before the row is dropped, since the chosen key is read from the view that the
    // row holds.
    element.rememberChosenKey();
    this._categoryOf(storage).removeFormerRow(element);
    this._elements.delete(storage);
  }

  private _categoryOf({ isLocalStorage }: DOMStorage): StorageCategoryTreeElement {
    // Relies on the order in which the constructor fills the tuple: local first, then session.
    const [local, session] = this.categories;
    return isLocalStorage ? local : session;
  }
}

class DOMStorageTreeElement extends BaseStorageTreeElement {
  private _view: DOMStorageItemsView | undefined;

  constructor(
    private readonly _viewArea: ViewArea,
    private readonly _storage: DOMStorage,
    private readonly _chosenKeys: Map<string, string | undefined>,
  ) {
    super(_storage.securityOrigin || UIString('Local Files'), iconClasses(_storage.isLocalStorage));
  }

  get itemURL(): string {
    // The ending keeps the local and session storage of one origin apart in the map of chosen
    // keys.
    return `storage://${this._storage.securityOrigin}/${this._storage.isLocalStorage ? 'local' : 'session'}`;
  }

  showView(): void {
    // The remembered key is read only here, when the view is made; later calls show the same view
    // with its current selection.
    this._view ??= new DOMStorageItemsView(this._storage, this._chosenKeys.get(this.itemURL));
    this._viewArea.showView(this._view, this._view.statusBarItems);
  }

  rememberChosenKey(): void {
    // A row that was never shown has no view, and leaves a key remembered earlier as it is.
    if (this._view) this._chosenKeys.set(this.itemURL, this._view.chosenKey);
  }
}

function iconClasses(isLocalStorage: boolean): string[] {
  return ['domstorage-storage-tree-item', isLocalStorage ? 'local-storage' : 'session-storage'];
}
