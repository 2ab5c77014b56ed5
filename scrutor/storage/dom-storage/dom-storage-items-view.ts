import { longestWait } from '../../foundation/edit-queue.ts';
import { inTime } from '../../foundation/in-time.ts';
import { NewestOnly } from '../../foundation/newest-only.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { DOMStorage } from '../model/dom-storage-model.ts';
import { createStorageButton, StorageTableView } from '../storage-view.ts';
import { ItemChanges } from './item-changes.ts';
import { type ItemEdits, ItemsGrid } from './items-grid.ts';
import { UnsentTexts } from './unsent-texts.ts';

/** The items of one storage: read anew each time it is shown, and kept in step with the page. */
export class DOMStorageItemsView extends StorageTableView implements ItemEdits {
  readonly refreshButton = createStorageButton('refresh', () => this._update());
  readonly deleteButton = createStorageButton('delete', () => this._grid?.deleteSelected());
  readonly statusBarItems = [this.refreshButton.element, this.deleteButton.element];

  /** None before the first answer. */
  private _grid: ItemsGrid | undefined;
  private readonly _loading = new NewestOnly();
  /** Since the items were asked for; none when no answer is awaited. */
  private _changes: ItemChanges | undefined;
  /** By key, as the backend has told them. The grid shows edits ahead of that. */
  private _stored = new Map<string, string>();
  /**
   * What the user has written last, by key; without a value the item was removed. Until that is answered, the backend
   * may still tell of what was before.
   */
  private readonly _unanswered = new Map<string, { value?: string; isOvertaken: boolean }>();
  /** By new key, until the user removes or renames that item as well: then nothing of it is to be put back. */
  private readonly _renames = new Map<string, object>();

  /** `_firstChosenKey` names the item to be selected at the beginning, if one was chosen before. */
  constructor(
    readonly domStorage: DOMStorage,
    private readonly _firstChosenKey?: string,
  ) {
    super();
    this.deleteButton.visible = false;
    domStorage.addEventListener('DOMStorageItemsCleared', () => {
      this._changes?.cleared();
      this._stored.clear();
      for (const edit of this._unanswered.values()) edit.isOvertaken = true;
      this._showItems();
    });
    domStorage.addEventListener('DOMStorageItemRemoved', ({ data }) => {
      this._changes?.set(data.key, undefined);
      this._stored.delete(data.key);
      this._followItem(data.key, grid => grid.itemRemoved(data.key));
    });
    domStorage.addEventListener('DOMStorageItemAdded', ({ data }) => {
      this._changes?.set(data.key, data.value);
      this._stored.set(data.key, data.value);
      this._followItem(data.key, grid => grid.itemAdded(data.key, data.value));
    });
    domStorage.addEventListener('DOMStorageItemUpdated', ({ data }) => {
      this._changes?.set(data.key, data.value);
      this._stored.set(data.key, data.value);
      this._followItem(data.key, grid => grid.itemUpdated(data.key, data.value));
    });
  }

  get chosenKey(): string | undefined {
    return this._grid ? this._grid.chosenKey : this._firstChosenKey;
  }

  override wasShown(): void {
    this._update();
  }

  setItem(key: string, value: string, arrived: () => void): void {
    const written = this._writing(key, value);
    this.domStorage.setItem(key, value, error => {
      if (!error) arrived();
      written(error);
    });
  }

  removeItem(key: string, refused: () => void): void {
    this._renames.delete(key);
    const written = this._writing(key);
    this.domStorage.removeItem(key, error => {
      if (error) refused();
      written(error);
    });
  }

  /** The old key goes first: a storage that is nearly full has no room for the value twice. */
  renameItem(oldKey: string, newKey: string, value: string, arrived: () => void): void {
    let isStillThere = false;
    const rename = {};
    this._renames.delete(oldKey);
    this._renames.set(newKey, rename);
    const mayPutBack = () => !isStillThere && rename === this._renames.get(newKey);
    const [removed, written] = [this._writing(oldKey), this._writing(newKey, value)];
    this.domStorage.removeItem(oldKey, error => {
      isStillThere = error !== null;
      removed(error);
    });
    // A phone that was asleep will still write it, and then tells so.
    const lost = () =>
      this.domStorage.getItems((error, items) => {
        const isGone = error || !items.some(([key]) => key === oldKey || key === newKey);
        if (isGone && mayPutBack()) this._putBack(oldKey, value);
      });
    const answered = inTime((error: string | null) => {
      if (error) this._grid?.renameRefused(oldKey, newKey);
      if (error && mayPutBack()) this._putBack(oldKey, value);
    }, lost);
    this.domStorage.setItem(newKey, value, error => {
      if (!error) arrived();
      answered(error);
      written(error);
    });
  }

  private _putBack(key: string, value: string): void {
    const written = this._writing(key, value);
    // Nobody else has it any more.
    const failed = () =>
      Velsor.showErrorMessage(UIString('"%s" could not be put back. Its value was: %s', key, value));
    const answered = (error: string | null) => {
      if (error) failed();
      written(error);
    };
    this.domStorage.setItem(key, value, inTime(answered, failed));
  }

  /**
   * The grid shows an edit at once, so it is wrong after a refusal, and may be when no answer comes in time. Why it was
   * refused is told, however late.
   */
  private _writing(key: string, value?: string): (error: string | null) => void {
    const edit = { value, isOvertaken: false };
    this._unanswered.set(key, edit);
    /** False when the user has written that item again. */
    const settle = () => edit === this._unanswered.get(key) && this._unanswered.delete(key);
    const readAnew = () => {
      if (this.isShowing()) this._update();
    };
    const silence = setTimeout(() => {
      settle();
      readAnew();
    }, longestWait);
    return error => {
      clearTimeout(silence);
      if (settle() && edit.isOvertaken) this._showItems();
      if (!error) return;
      Velsor.showErrorMessage(error);
      readAnew();
    };
  }

  private _update(): void {
    const changes = new ItemChanges();
    this._changes = changes;
    this.domStorage.getItems(
      this._loading.callback((error, items) => {
        this._changes = undefined;
        if (error) this.showRefusal(error);
        else {
          this._stored = new Map(changes.applyTo(items));
          this._grid ??= this._createGrid();
        }
        // Also after a refusal: an edit may have been refused before, as when the link is lost.
        this._showItems();
      }),
    );
  }

  private _createGrid(): ItemsGrid {
    const grid = new ItemsGrid(this, new UnsentTexts(this.domStorage), this._firstChosenKey);
    this.showContent(() => {
      this.detachChildViews();
      grid.show(this.element);
    });
    return grid;
  }

  /** The edits that are not answered yet are ahead of what the backend has told. */
  private _showItems(): void {
    const items = new Map(this._stored);
    for (const [key, { value }] of this._unanswered) {
      if (value === undefined) items.delete(key);
      else items.set(key, value);
    }
    this._follow(grid => grid.setItems([...items]));
  }

  private _followItem(key: string, change: (grid: ItemsGrid) => void): void {
    const edit = this._unanswered.get(key);
    if (edit) edit.isOvertaken = true;
    else this._follow(change);
  }

  private _follow(change: (grid: ItemsGrid) => void): void {
    if (!this._grid) return;
    change(this._grid);
    this.deleteButton.visible = this._grid.hasItems;
  }
}
