import { upperBound } from '../../foundation/lists.ts';
import { Color } from '../../foundation/page/color.ts';
import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import type { Resource } from '../../network/page/resource.ts';
import type { ResourceTreeFrame } from '../../network/page/resource-tree-frame.ts';
import { type ResourceType, resourceTypes } from '../../network/resource-type.ts';
import { DOMAgent } from '../../protocol/agents.ts';
import type { TreeElement } from '../../ui/tree/tree-element.ts';
import type { ViewArea } from '../view-area.ts';
import {
  BaseStorageTreeElement,
  encodeItemName,
  lastSelectedItemSetting,
} from './base-storage-tree-element.ts';
import { FrameResourceTreeElement } from './frame-resource-tree-element.ts';
import { StorageCategoryTreeElement } from './storage-category-tree-element.ts';

const collator = new Intl.Collator();

/** Below a frame stand its child frames, a folder for each type of file, and its document. */
export class FrameTreeElement extends BaseStorageTreeElement {
  private readonly _folders = new Map<ResourceType, StorageCategoryTreeElement>();
  private readonly _resourceForURL = new Map<string, Resource>();

  constructor(
    private readonly _viewArea: ViewArea,
    private readonly _frame: ResourceTreeFrame,
  ) {
    super('', ['frame-storage-tree-item']);
    this.frameNavigated();
  }

  get itemURL(): string {
    return `frame://${encodeItemName(this.displayName)}`;
  }

  /** The row is emptied, and keeps its place whatever its new name. */
  frameNavigated(): void {
    this.removeChildren();
    this._folders.clear();
    this._resourceForURL.clear();
    this.titleText = this._frame.name;
    this.subtitleText = new ParsedURL(this._frame.url).displayName;
  }

  /** Marks the row, and the frame in the page. */
  setHovered(isHovered: boolean): void {
    this.listItemElement?.classList.toggle('hovered', isHovered);
    const { Content, ContentOutline } = Color.PageHighlight;
    if (isHovered)
      DOMAgent.highlightFrame(this._frame.id, Content.toProtocolRGBA(), ContentOutline.toProtocolRGBA());
    else DOMAgent.hideHighlight();
  }

  protected showView(): void {
    this._viewArea.showCategoryView(this.displayName);
    this.setHovered(false);
  }

  appendResource(resource: Resource): void {
    if (resource.isHidden()) return;
    this._resourceForURL.set(resource.url, resource);
    const element = new FrameResourceTreeElement(this._viewArea, resource);
    if (resource.type === resourceTypes.Document) {
      this.appendChild(element);
    } else {
      const folder = this._folderFor(resource.type);
      folder.insertChild(element, upperBound(folder.children, element, compareNames));
    }
    // The panel may have looked for the chosen row in vain, or lost it when a child frame loaded anew.
    const isFree = !this.treeOutline?.selectedTreeElement;
    if (isFree && element.itemURL === lastSelectedItemSetting().get()) element.revealAndSelect(true);
  }

  /** Among this frame's own rows; of two with one address, the later. */
  resourceByURL(url: string): Resource | undefined {
    return this._resourceForURL.get(url);
  }

  /** By a walk: child frames change their names, so they may be out of order. */
  override appendChild(child: TreeElement): void {
    const index = this.children.findIndex(
      other => (weightOf(child) - weightOf(other) || compareNames(child, other)) < 0,
    );
    this.insertChild(child, index < 0 ? this.children.length : index);
  }

  private _folderFor(type: ResourceType): StorageCategoryTreeElement {
    let folder = this._folders.get(type);
    if (!folder) {
      folder = new StorageCategoryTreeElement(this._viewArea, type.categoryTitle(), type.name());
      this._folders.set(type, folder);
      this.appendChild(folder);
    }
    return folder;
  }
}

function weightOf(element: TreeElement): number {
  if (element instanceof FrameTreeElement) return 1;
  return element instanceof StorageCategoryTreeElement ? 2 : 3;
}

function compareNames(a: TreeElement, b: TreeElement): number {
  return collator.compare(
    (a as BaseStorageTreeElement).displayName,
    (b as BaseStorageTreeElement).displayName,
  );
}
