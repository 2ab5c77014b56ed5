/*
 * Shows one frame's application cache as a sortable table, with the status and the connectivity in
 * the strip. Fetching is lazy: updateStatus marks the cache as dirty, and _updateIfNeeded asks the
 * model when the view is also showing, so a hidden view costs no request. The answer reaches
 * _showCache, which swaps the grid and the empty view and stores the resources. _populateDataGrid
 * then builds the rows, and runs again when the user sorts.
 */
import './application-cache-items-view.css';
import { NewestOnly } from '../../foundation/newest-only.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { bytesToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { DataGrid, readingRowHeight } from '../../grids/table/data-grid.ts';
import { DataGridNode } from '../../grids/table/data-grid-node.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import {
  type ApplicationCache,
  type ApplicationCacheModel,
  type CachedResource,
  CacheStatus,
} from '../model/application-cache-model.ts';
import { createStorageButton, StorageTableView } from '../storage-view.ts';

type Ball = 'green-ball' | 'orange-ball' | 'red-ball';

/** By the number of the status. Its names are not translated. */
const statusLooks: [Ball, keyof typeof CacheStatus][] = [
  ['red-ball', 'UNCACHED'],
  ['green-ball', 'IDLE'],
  ['orange-ball', 'CHECKING'],
  ['orange-ball', 'DOWNLOADING'],
  ['green-ball', 'UPDATEREADY'],
  ['red-ball', 'OBSOLETE'],
];

/** By the position of the column. */
const comparators: ((a: CachedResource, b: CachedResource) => number)[] = [
  (a, b) => a.url.localeCompare(b.url),
  (a, b) => a.type.localeCompare(b.type),
  (a, b) => a.size - b.size,
];

/** The files in a frame's application cache; in the strip its status, and whether the page is online. */
export class ApplicationCacheItemsView extends StorageTableView {
  private readonly _deleteButton = createStorageButton(
    'delete',
    undefined,
    UIString('Cached resources cannot be deleted'),
  );
  private readonly _connectivity = createElementWithClass('div', 'application-cache-state');
  private readonly _statusElement = createElementWithClass('div', 'application-cache-state');
  /**
   * Stands after the three fields that it reads, since field initialisers run from top to bottom.
   */
  readonly statusBarItems = [this._deleteButton.element, this._connectivity, this._statusElement];

  private readonly _emptyView = new EmptyView(UIString('This frame has no application cache.'));
  private readonly _grid = new DataGrid([
    { title: UIString('Resource'), sortable: true, sort: 'ascending' },
    { title: UIString('Type'), sortable: true },
    { title: UIString('Size'), sortable: true, align: 'right' },
  ]);

  private _status: number | undefined;
  /** None until a cache has been found. */
  private _resources: CachedResource[] | undefined;
  /**
   * Requests can overlap: _viewDirty stays true until an answer has come, so a second status
   * update may ask again.
   */
  private readonly _replies = new NewestOnly();
  /** Whether the cache is to be fetched as soon as the view shows: until an answer has come. */
  private _viewDirty = true;

  constructor(
    private readonly _model: ApplicationCacheModel,
    private readonly _frameId: string,
  ) {
    super();
    this._deleteButton.setEnabled(false);
    this._deleteButton.visible = false;
    this._grid.rowHeight = readingRowHeight;
    this._grid.addEventListener('SortingChanged', () => this._populateDataGrid());
    // Nothing is fetched yet, as the view is not showing; wasShown does that.
    this.updateStatus(_model.frameManifestStatus(_frameId));
    this.updateNetworkState(_model.onLine);
  }

  override wasShown(): void {
    this._updateIfNeeded();
  }

  override willHide(): void {
    this._deleteButton.visible = false;
  }

  updateStatus(status: number): void {
    // Read before the next line overwrites the status.
    const wasUpdateReady = this._status === CacheStatus.UPDATEREADY;
    this._status = status;
    // A number outside the table, such as 99, looks like UNCACHED.
    showState(this._statusElement, ...(statusLooks[status] ?? statusLooks[CacheStatus.UNCACHED]));
    // A step from UPDATEREADY to IDLE means that the cache has been exchanged. From CHECKING to
    // IDLE it is the same one, so resources already here are kept.
    if (status === CacheStatus.IDLE && (wasUpdateReady || !this._resources)) this._viewDirty = true;
    this._updateIfNeeded();
  }

  updateNetworkState(isOnline: boolean): void {
    if (isOnline) showState(this._connectivity, 'green-ball', UIString('Online'));
    else showState(this._connectivity, 'red-ball', UIString('Offline'));
  }

  private _updateIfNeeded(): void {
    if (!this._viewDirty || !this.isShowing()) return;
    this._model.requestApplicationCache(
      this._frameId,
      this._replies.callback((error, cache) => {
        // The view stays dirty after an error, so the next showing or status update tries again.
        if (error) this.showRefusal(error);
        else this._showCache(cache);
      }),
    );
  }

  private _showCache(cache: ApplicationCache | null): void {
    this._viewDirty = false;
    this.showContent(() => {
      if (!this._resources) this.detachChildViews();
      (cache ? this._emptyView : this._grid).detach();
      (cache ? this._grid : this._emptyView).show(this.element);
    });
    // Undefined when there is no cache, so a later IDLE status makes the view dirty again.
    this._resources = cache?.resources;
    this._deleteButton.visible = cache !== null;
    if (!cache) return;
    this._populateDataGrid();
    this._grid.autoSizeColumns(20, 80);
  }

  private _populateDataGrid(): void {
    // The selected node is taken before the rows are removed, as its resource is looked for at the
    // end.
    const { rootNode, selectedNode, sortColumnIdentifier } = this._grid;
    const compare = comparators[Number(sortColumnIdentifier)];
    const sign = this._grid.isSortOrderAscending() ? 1 : -1;
    // Sorts the stored array in place, so equal rows keep their order from the sort before.
    const rows = (this._resources ?? [])
      .sort((a, b) => sign * compare(a, b))
      .map(
        resource =>
          new DataGridNode({ 0: resource.url, 1: resource.type, 2: bytesToString(resource.size), resource }),
      );
    rootNode.removeChildren();
    for (const row of rows) rootNode.appendChild(row);
    // Resources are compared by identity: after a new sort the same row is selected again, while
    // the objects of a new answer match none and the first row is taken. An empty cache selects
    // nothing.
    (rows.find(row => row.data.resource === selectedNode?.data.resource) ?? rows[0])?.select();
  }
}

function showState(element: HTMLElement, ball: Ball, text: string): void {
  element.replaceChildren();
  createChild(element, 'div', ball);
  element.append(text);
}
