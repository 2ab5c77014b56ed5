/*
 * Builds the "Application Cache" branch of the storage tree: a row per manifest and below it the
 * frames that use it. The model's events drive it: an added manifest creates rows, a removed one
 * takes them away, and changes of status or connectivity go to the views that exist. Two maps find
 * the rows by manifest URL and by frame id, and have to be kept in step with the tree.
 */
import { ParsedURL } from '../../foundation/text/parsed-url.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ApplicationCacheModel } from '../model/application-cache-model.ts';
import type { StorageSection } from '../storage-section.ts';
import { BaseStorageTreeElement, encodeItemName } from '../tree/base-storage-tree-element.ts';
import { StorageCategoryTreeElement } from '../tree/storage-category-tree-element.ts';
import type { ViewArea } from '../view-area.ts';
import { ApplicationCacheItemsView } from './application-cache-items-view.ts';

const iconClasses = ['application-cache-storage-tree-item'];

/** The manifests, each with the frames that use it. The model says what a new page changes: it needs no reset. */
export class ApplicationCacheSection implements StorageSection {
  private readonly _category: StorageCategoryTreeElement;
  private readonly _manifestElements = new Map<string, ApplicationCacheManifestTreeElement>();
  private readonly _frameElements = new Map<string, ApplicationCacheFrameTreeElement>();

  constructor(private readonly _viewArea: ViewArea) {
    const title = UIString('Application Cache');
    this._category = new StorageCategoryTreeElement(_viewArea, title, 'ApplicationCache', iconClasses);
  }

  get categories(): StorageCategoryTreeElement[] {
    return [this._category];
  }

  initialize(): void {
    const model = new ApplicationCacheModel();
    model.addEventListener('FrameManifestAdded', ({ data: frameId }) => this._addFrame(model, frameId));
    model.addEventListener('FrameManifestRemoved', ({ data: frameId }) => this._removeFrame(frameId));
    // A frame whose row was never selected has no view. Nothing is lost, since a new view asks the
    // model for the present state.
    model.addEventListener('FrameManifestStatusUpdated', ({ data: frameId }) =>
      this._frameElements.get(frameId)?.view?.updateStatus(model.frameManifestStatus(frameId)),
    );
    model.addEventListener('NetworkStateChanged', ({ data: isOnline }) => {
      for (const { view } of this._frameElements.values()) view?.updateNetworkState(isOnline);
    });
    // A frame may be reported before the resource tree knows it; its row then says "new frame"
    // until this event brings the name.
    Velsor.resourceTreeModel.addEventListener('FrameNavigated', ({ data: frame }) =>
      this._frameElements.get(frame.id)?.refreshTitles(),
    );
  }

  /**
   * Expects a frame without a row: a second entry for the same id would replace the first in the
   * map and leave its row in the tree.
   */
  private _addFrame(model: ApplicationCacheModel, frameId: string): void {
    const manifestURL = model.frameManifestURL(frameId);
    let manifest = this._manifestElements.get(manifestURL);
    if (!manifest) {
      manifest = new ApplicationCacheManifestTreeElement(this._viewArea, manifestURL);
      this._manifestElements.set(manifestURL, manifest);
      this._category.appendChild(manifest);
    }
    const element = new ApplicationCacheFrameTreeElement(this._viewArea, model, frameId, manifest);
    this._frameElements.set(frameId, element);
    manifest.appendChild(element);
    manifest.expand();
    this._category.rowHasCome(manifest);
  }

  private _removeFrame(frameId: string): void {
    const element = this._frameElements.get(frameId);
    if (!element) return;
    // The row knows its manifest, so the model is not asked for a URL that it may have dropped.
    const { manifest } = element;
    this._frameElements.delete(frameId);
    manifest.removeChild(element);
    // Other frames may still use the manifest. Otherwise it leaves the map too, or the next frame
    // would be added to a row outside the tree.
    if (manifest.children.length) return;
    this._manifestElements.delete(manifest.manifestURL);
    this._category.removeChild(manifest);
  }
}

class ApplicationCacheManifestTreeElement extends BaseStorageTreeElement {
  constructor(
    private readonly _viewArea: ViewArea,
    readonly manifestURL: string,
  ) {
    super(new ParsedURL(manifestURL).displayName, iconClasses);
    this.tooltip = manifestURL;
  }

  get itemURL(): string {
    return `appcache://${this.manifestURL}`;
  }

  protected showView(): void {
    this._viewArea.showCategoryView(this.manifestURL);
  }
}

class ApplicationCacheFrameTreeElement extends BaseStorageTreeElement {
  /** Made when the row is first selected. */
  view: ApplicationCacheItemsView | undefined;

  constructor(
    private readonly _viewArea: ViewArea,
    private readonly _model: ApplicationCacheModel,
    private readonly _frameId: string,
    readonly manifest: ApplicationCacheManifestTreeElement,
  ) {
    super('', ['frame-storage-tree-item']);
    // Has to follow super(), because it reads _frameId, which is assigned when super() has
    // returned.
    this.refreshTitles();
  }

  get itemURL(): string {
    // Built from the title, so it changes when a navigation gives the frame another name.
    return `${this.manifest.itemURL}/${encodeItemName(this.displayName)}`;
  }

  refreshTitles(): void {
    const frame = Velsor.resourceTreeModel.frameForId(this._frameId);
    if (frame) this.titleText = frame.name;
    this.subtitleText = frame ? new ParsedURL(frame.url).displayName : UIString('new frame');
  }

  protected showView(): void {
    // Kept for the next selection, so that a cache already fetched is not asked for again without
    // need.
    this.view ??= new ApplicationCacheItemsView(this._model, this._frameId);
    this._viewArea.showView(this.view, this.view.statusBarItems);
  }
}
