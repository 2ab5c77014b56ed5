import { asParsedURL } from '../../foundation/text/parsed-url.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import type { StorageSection } from '../storage-section.ts';
import { BaseStorageTreeElement } from '../tree/base-storage-tree-element.ts';
import { StorageCategoryTreeElement } from '../tree/storage-category-tree-element.ts';
import type { ViewArea } from '../view-area.ts';
import { CookieItemsView } from './cookie-items-view.ts';

/** A row for each host that a frame's document has come from. */
export class CookiesSection implements StorageSection {
  private readonly _category: StorageCategoryTreeElement;
  /** Also those of former pages: a reload brings them back, with what was selected. */
  private readonly _elements = new Map<string, CookieTreeElement>();

  constructor(private readonly _viewArea: ViewArea) {
    this._category = new StorageCategoryTreeElement(_viewArea, UIString('Cookies'), 'Cookies', [
      'cookie-storage-tree-item',
    ]);
  }

  get categories(): StorageCategoryTreeElement[] {
    return [this._category];
  }

  reset(): void {
    for (const element of this._elements.values()) element.subtitleText = '';
    this._category.removeChildren();
  }

  addDocumentURL(url: string): void {
    const domain = asParsedURL(url)?.host;
    if (domain === undefined) return;
    const element = this._elements.get(domain) ?? new CookieTreeElement(this._viewArea, domain);
    this._elements.set(domain, element);
    // A late row is not chosen for the user: until the frame's files have come, it would show no cookies.
    if (!element.parent) this._category.appendChild(element);
  }
}

class CookieTreeElement extends BaseStorageTreeElement {
  private _view: CookieItemsView | undefined;

  constructor(
    private readonly _viewArea: ViewArea,
    private readonly _cookieDomain: string,
  ) {
    super(_cookieDomain || UIString('Local Files'), ['cookie-storage-tree-item']);
  }

  get itemURL(): string {
    return `cookies://${this._cookieDomain}`;
  }

  protected showView(): void {
    this._view ??= new CookieItemsView(this, this._cookieDomain);
    this._viewArea.showView(this._view, this._view.statusBarItems);
  }

  /** The press that opens the menu has selected the row. */
  protected override populateContextMenu(menu: ContextMenu): void {
    menu.appendItem(UIString('Clear'), () => this._view?.clear());
  }
}
