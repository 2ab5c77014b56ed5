/*
 * Keeps one row in the storage tree for each file system that the model reports. The first refresh
 * creates the model and its listeners, and later ones only ask that model for its list again. Rows
 * are added and removed by the model's events alone. Choosing a row opens a view of its file
 * system, which the row remembers so that it can be closed when the file system goes.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { menuTitle } from '../../host/platform.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import { type FileSystem, FileSystemModel } from '../model/file-system-model.ts';
import type { StorageSection } from '../storage-section.ts';
import { BaseStorageTreeElement } from '../tree/base-storage-tree-element.ts';
import { StorageCategoryTreeElement } from '../tree/storage-category-tree-element.ts';
import type { ViewArea } from '../view-area.ts';
import { FileSystemView } from './file-system-view.ts';

const iconClasses = ['file-system-storage-tree-item'];

/** The sandboxed file systems. They come and go with their origins, so a new page needs no reset. */
export class FileSystemListTreeElement extends StorageCategoryTreeElement implements StorageSection {
  readonly categories = [this];
  /**
   * `declare` only narrows the type. A real field could overwrite the array that the base class
   * has set up.
   */
  declare readonly children: FileSystemTreeElement[];
  private _model: FileSystemModel | undefined;

  constructor(viewArea: ViewArea) {
    super(viewArea, UIString('FileSystem'), 'FileSystem', iconClasses);
  }

  initialize(): void {
    this._refresh();
  }

  protected override populateContextMenu(menu: ContextMenu): void {
    menu.appendItem(menuTitle('Refresh FileSystem List', 'Refresh FileSystem list'), () => this._refresh());
  }

  /**
   * Listeners are attached once, before the first request, so no event of that request is missed
   * and no file system gets two rows from a repeated refresh.
   */
  private _refresh(): void {
    if (!this._model) {
      this._model = new FileSystemModel();
      this._model.addEventListener('FileSystemAdded', ({ data }) => {
        const element = new FileSystemTreeElement(this.viewArea, data);
        this.appendChild(element);
        this.rowHasCome(element);
      });
      this._model.addEventListener('FileSystemRemoved', ({ data }) => this._remove(data));
    }
    this._model.refreshFileSystemList();
  }

  /**
   * The row is found by the identity of the model's object, so the event must carry the same
   * object as the one that added it. The view is closed first, while the row that knows it is at
   * hand.
   */
  private _remove(fileSystem: FileSystem): void {
    const element = this.children.find(child => child.fileSystem === fileSystem);
    element?.clear();
    if (element) this.removeFormerRow(element);
  }
}

class FileSystemTreeElement extends BaseStorageTreeElement {
  private _view: FileSystemView | undefined;

  constructor(
    private readonly _viewArea: ViewArea,
    readonly fileSystem: FileSystem,
  ) {
    super(`${fileSystem.type} - ${fileSystem.origin}`, iconClasses);
  }

  get itemURL(): string {
    return `filesystem://${this.fileSystem.name}`;
  }

  /**
   * The view is undefined if the row was never chosen.
   */
  clear(): void {
    this._viewArea.closeView(this._view);
  }

  /** A new one each time, which reads the tree from its root. */
  protected showView(): void {
    this._view = new FileSystemView(this.fileSystem);
    this._viewArea.showView(this._view, this._view.statusBarItems);
  }
}
