import './resources-panel.css';
import { createChild } from '../foundation/page/elements.ts';
import { experimentsSettings } from '../foundation/settings/experiments.ts';
import { Velsor } from '../foundation/velsor.ts';
import { Resource } from '../network/page/resource.ts';
import { resourceForURL } from '../network/page/url-display.ts';
import { Panel } from '../shell/panel.ts';
import type { ResourceView } from '../source-view/content/resource-view.ts';
import { GoToLineDialog } from '../ui/dialogs/go-to-line-dialog.ts';
import { TreeOutline } from '../ui/tree/tree-outline.ts';
import { SidebarPosition } from '../ui/view/sidebar/sidebar-view.ts';
import { ApplicationCacheSection } from './application-cache/application-cache-section.ts';
import { CookiesSection } from './cookies/cookies-section.ts';
import { DOMStorageSection } from './dom-storage/dom-storage-section.ts';
import { FileSystemListTreeElement } from './file-system/file-system-list-tree-element.ts';
import { IndexedDBTreeElement } from './indexed-db/indexed-db-tree-element.ts';
import type { Database } from './model/database-model.ts';
import type { DOMStorage } from './model/dom-storage-model.ts';
import { DatabasesSection } from './sql/databases-section.ts';
import type { StorageSection } from './storage-section.ts';
import { type BaseStorageTreeElement, lastSelectedItemSetting } from './tree/base-storage-tree-element.ts';
import { FramesSection } from './tree/frames-section.ts';
import { ViewArea } from './view-area.ts';

declare module '../shell/scrutor-view.ts' {
  interface Panels {
    resources: ResourcesPanel;
  }
}

/** In px: room for an origin, or a file's name three levels deep. */
const defaultSidebarWidth = 240;

/** What the inspected page holds: a tree of its frames and storages, and the view of the selected row. */
export class ResourcesPanel extends Panel {
  private readonly _tree: TreeOutline;
  private readonly _viewArea: ViewArea;
  private readonly _frames: FramesSection;
  private readonly _databases: DatabasesSection;
  private readonly _domStorages: DOMStorageSection;
  /** In the order of the tree. */
  private readonly _sections: StorageSection[];
  private _cachedResourcesWereLoaded = Velsor.resourceTreeModel.cachedResourcesLoaded;
  private _initialized = false;

  constructor() {
    super('resources');
    this.createSidebarView(this.element, SidebarPosition.Start, defaultSidebarWidth);
    this.sidebarTreeElement = createChild(this.sidebarElement!, 'ol', 'storage-tree');
    this._tree = new TreeOutline(this.sidebarTreeElement);

    const area = new ViewArea(this.splitView!.mainElement);
    const cookies = new CookiesSection(area);
    this._viewArea = area;
    this._frames = new FramesSection(area, url => cookies.addDocumentURL(url));
    this._databases = new DatabasesSection(area);
    this._domStorages = new DOMStorageSection(area);
    this._sections = [
      this._frames,
      this._databases,
      new IndexedDBTreeElement(area),
      this._domStorages,
      cookies,
      new ApplicationCacheSection(area),
      ...(experimentsSettings.fileSystemInspection.isEnabled() ? [new FileSystemListTreeElement(area)] : []),
    ];
    for (const category of this._sections.flatMap(section => section.categories))
      this._tree.appendChild(category);
    this._databases.listDatabases();

    GoToLineDialog.install(this, () => area.visibleView);
    this._followPage();
  }

  override wasShown(): void {
    this._initialize();
  }

  override willHide(): void {
    this._frames.pointAt(null);
  }

  /** The panel has no find bar. */
  canSearch(): boolean {
    return false;
  }

  /** Selects its row, if it has one. Line and column count from 0. */
  showResource(resource: Resource, line?: number, column?: number): void {
    this._frames.showResource(resource, line, column);
  }

  /** Selects the row of the file that a view shows, wherever that view stands. */
  showView(view: Pick<ResourceView, 'resource'> | undefined): void {
    if (view?.resource instanceof Resource) this.showResource(view.resource);
  }

  selectDatabase(database: Database | undefined): void {
    if (database) this._databases.select(database);
  }

  selectDOMStorage(storage: DOMStorage | undefined): void {
    if (storage) this._domStorages.select(storage);
  }

  /** Ahead of the sections' own listeners: a navigation clears the tree before they fill it again. */
  private _followPage(): void {
    const { resourceTreeModel } = Velsor;
    resourceTreeModel.addEventListener('WillLoadCachedResources', () => this._reset());
    resourceTreeModel.addEventListener('FrameNavigated', ({ data: frame }) => {
      if (frame.isMainFrame()) this._reset();
    });
    resourceTreeModel.addEventListener('CachedResourcesLoaded', () => {
      this._cachedResourcesWereLoaded = true;
      this._initialize();
    });
    resourceTreeModel.addEventListener('Load', () => this._initDefaultSelection());
  }

  private _initialize(): void {
    if (this._initialized || !this.isShowing() || !this._cachedResourcesWereLoaded) return;
    for (const section of this._sections) section.initialize?.();
    this._initialized = true;
    this._initDefaultSelection();
  }

  private _reset(): void {
    for (const section of this._sections) section.reset?.();
    this._viewArea.reset();
    this._tree.selectedTreeElement?.deselect();
  }

  /** The row that the user chose last; without it the page's document, if the frames are open. */
  private _initDefaultSelection(): void {
    if (!this._initialized) return;
    const remembered = this._findItem(lastSelectedItemSetting().get());
    const page = resourceForURL(Velsor.inspectedPageURL ?? '');
    if (remembered) remembered.revealAndSelect(true);
    else if (page && this._frames.isOpen) this.showResource(page);
    this._viewArea.pageLoaded(!remembered);
  }

  private _findItem(itemURL: string): BaseStorageTreeElement | undefined {
    if (!itemURL) return undefined;
    for (const category of this._sections.flatMap(section => section.categories)) {
      const row = category.findItem(itemURL);
      if (row) return row;
    }
    return undefined;
  }
}
