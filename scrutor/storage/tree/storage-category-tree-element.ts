import { type Setting, settings } from '../../foundation/settings/settings.ts';
import type { TreeElement } from '../../ui/tree/tree-element.ts';
import type { ViewArea } from '../view-area.ts';
import { BaseStorageTreeElement, lastSelectedItemSetting } from './base-storage-tree-element.ts';

/**
 * A kind of storage, or the folder for a frame's files of one type. It records whether the user left it open,
 * but begins closed all the same: a row without children cannot be opened, and they come later.
 */
export class StorageCategoryTreeElement extends BaseStorageTreeElement {
  private readonly _expandedSetting: Setting<boolean>;

  constructor(
    protected readonly viewArea: ViewArea,
    categoryName: string,
    settingKey: string,
    iconClasses: string[] = [],
  ) {
    super(categoryName, iconClasses);
    this._expandedSetting = settings.createSetting(`resources${settingKey}Expanded`, settingKey === 'Frames');
  }

  get itemURL(): string {
    return `category://${this.titleText}`;
  }

  protected showView(): void {
    this.viewArea.showCategoryView(this.titleText);
  }

  /** Removes a row that the page has taken away. The tree would choose a neighbour, and have its items fetched. */
  removeFormerRow(row: TreeElement): void {
    const selected = this.treeOutline?.selectedTreeElement;
    if (selected === row || selected?.hasAncestor(row)) this.select(true);
    this.removeChild(row);
  }

  /**
   * When a frame loads anew, its storages go and come again. The user, who has chosen nothing else meanwhile, goes on
   * in the same one. A row that comes after the page's load has been looked for in vain by then.
   */
  rowHasCome(row: BaseStorageTreeElement): void {
    const isFree = this.selected || this.viewArea.isFreeFor(this.treeOutline!.selectedTreeElement);
    if (isFree) row.findItem(lastSelectedItemSetting().get())?.revealAndSelect(true);
  }

  override onexpand(): void {
    this._expandedSetting.set(true);
  }

  override oncollapse(): void {
    this._expandedSetting.set(false);
  }
}
