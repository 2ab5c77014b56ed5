import './storage-tree.css';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { type Setting, settings } from '../../foundation/settings/settings.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';

/** Holds the `itemURL` of the row that the user chose last. */
export function lastSelectedItemSetting(): Setting<string> {
  return settings.createSetting('resourcesLastSelectedItem', '');
}

/** For a name inside an `itemURL`. Half a surrogate pair could not be encoded. */
export function encodeItemName(name: string): string {
  return encodeURI(name.toWellFormed());
}

/** A row of the panel's tree: an icon, a title and, in parentheses, a subtitle. */
export abstract class BaseStorageTreeElement extends TreeElement {
  /** Names the row across loads of the page and of the front-end. */
  abstract readonly itemURL: string;

  /** Absent in a row without icon classes. */
  protected imageElement: HTMLElement | undefined;
  private _titleElement: HTMLElement | undefined;
  private _subtitleText = '';

  constructor(
    private _titleText: string,
    private readonly _iconClasses: string[],
    representedObject?: object,
  ) {
    super('', representedObject);
  }

  /** The row has been selected. */
  protected abstract showView(): void;

  /** For rows that have a menu. */
  protected populateContextMenu?(menu: ContextMenu): void;

  get titleText(): string {
    return this._titleText;
  }

  set titleText(text: string) {
    this._titleText = text;
    this._updateTitle();
  }

  get subtitleText(): string {
    return this._subtitleText;
  }

  set subtitleText(text: string) {
    this._subtitleText = text;
    this._updateTitle();
  }

  get displayName(): string {
    return this._subtitleText ? `${this._titleText} (${this._subtitleText})` : this._titleText;
  }

  /** The row with that `itemURL`: this one, or one below it that is there already. */
  findItem(itemURL: string): BaseStorageTreeElement | undefined {
    if (this.itemURL === itemURL) return this;
    for (const child of this.children as BaseStorageTreeElement[]) {
      const found = child.findItem(itemURL);
      if (found) return found;
    }
    return undefined;
  }

  override onattach(): void {
    const row = this.listItemElement!;
    row.classList.add(...this._iconClasses);
    this.imageElement = this._iconClasses.length ? createChild(row, 'div', 'icon') : undefined;
    this._titleElement = createChild(row, 'div', 'base-storage-tree-element-title');
    this._updateTitle();
    if (this.populateContextMenu) row.addEventListener('contextmenu', event => this._showMenu(event), true);
  }

  /** Never consumes the press, which may begin a drag. */
  override onselect(selectedByUser?: boolean): boolean {
    if (selectedByUser && this.itemURL) lastSelectedItemSetting().set(this.itemURL);
    this.showView();
    return false;
  }

  override onreveal(): void {
    this.listItemElement?.scrollIntoView({ block: 'nearest' });
  }

  private _updateTitle(): void {
    if (!this._titleElement) return;
    this._titleElement.textContent = this._titleText;
    if (!this._subtitleText) return;
    const subtitle = createElementWithClass('span', 'base-storage-tree-element-subtitle');
    subtitle.textContent = `(${this._subtitleText})`;
    this._titleElement.append(' ', subtitle);
  }

  private _showMenu(event: MouseEvent): void {
    const menu = new ContextMenu(event);
    this.populateContextMenu?.(menu);
    menu.show();
  }
}
