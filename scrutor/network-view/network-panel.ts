import './network-panel.css';
import { createChild, enableStyleClass } from '../foundation/elements.ts';
import { settings } from '../foundation/settings.ts';
import { UIString } from '../foundation/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { SearchableView } from '../grids/find/searchable-view.ts';
import { useLowerCaseMenuTitles } from '../host/platform.ts';
import { NetworkRequest } from '../network/network-request.ts';
import { Resource } from '../network/page/resource.ts';
import { Panel } from '../shell/panel.ts';
import { FilterBar } from '../ui/bar/filter-bar.ts';
import type { ContextMenu, ContextMenuProvider } from '../ui/menu/context-menu.ts';
import { defaultColumnsVisibility, mergeColumnsVisibility } from './list/columns.ts';
import { NetworkLogView } from './list/network-log-view.ts';

/** The traffic: a list, and beside it the details of one request when the user asks for them. */
export class NetworkPanel extends Panel implements ContextMenuProvider {
  private readonly _statusBar = createChild(this.element, 'div', 'panel-status-bar');
  private readonly _filtersContainer = createChild(this.element, 'div', 'network-filters-header hidden');
  private readonly _searchableView = new SearchableView(this);
  private readonly _networkLogView: NetworkLogView;

  constructor() {
    super('network');
    const filterBar = new FilterBar();
    this._filtersContainer.append(filterBar.filtersElement());
    filterBar.addEventListener('FiltersToggled', ({ data: areShown }) => {
      enableStyleClass(this._filtersContainer, 'hidden', !areShown);
      enableStyleClass(this.element, 'filters-toggled', areShown);
      this.doResize();
    });

    this._searchableView.show(this.element);
    this.createSidebarView(this._searchableView.element);
    this.splitView!.element.classList.remove('fill');
    this.splitView!.hideMainElement();

    const columns = settings.createSetting('networkLogColumnsVisibility', defaultColumnsVisibility);
    columns.set(mergeColumnsVisibility(columns.get()));
    this._networkLogView = new NetworkLogView(filterBar, columns);
    this._networkLogView.show(this.splitView!.sidebarElement);
    this._statusBar.append(...this._networkLogView.statusBarItems);
    this._networkLogView.addEventListener('SearchCountUpdated', ({ data: count }) =>
      this._searchableView.updateSearchMatchesCount(count),
    );
    this._networkLogView.addEventListener('SearchIndexUpdated', ({ data: index }) =>
      this._searchableView.updateCurrentMatchIndex(index),
    );
  }

  override searchableView(): SearchableView {
    return this._searchableView;
  }

  override elementsToRestoreScrollPositionsFor(): HTMLElement[] {
    return [];
  }

  performSearch(query: string, shouldJump: boolean): void {
    this._networkLogView.performSearch(query, shouldJump);
  }

  jumpToNextSearchResult(): void {
    this._networkLogView.jumpToNextSearchResult();
  }

  jumpToPreviousSearchResult(): void {
    this._networkLogView.jumpToPreviousSearchResult();
  }

  searchCanceled(): void {
    this._networkLogView.searchCanceled();
  }

  revealAndHighlightRequest(request: NetworkRequest | undefined): void {
    if (request) this._networkLogView.revealAndHighlightRequest(request);
  }

  /** Offers to show the request in the list, from wherever it is seen. */
  appendApplicableItems(_event: Event, contextMenu: ContextMenu, target: unknown): void {
    const request = target instanceof Resource ? target.request : target;
    if (!(request instanceof NetworkRequest)) return;
    const title = useLowerCaseMenuTitles() ? 'Reveal in Network panel' : 'Reveal in Network Panel';
    contextMenu.appendItem(UIString(title), () => {
      Velsor.scrutorView.setCurrentPanel(this);
      this.revealAndHighlightRequest(request);
    });
  }
}
