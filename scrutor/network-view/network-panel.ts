import './network-panel.css';
import { createChild, createElementWithClass, enableStyleClass } from '../foundation/page/elements.ts';
import { consume } from '../foundation/page/events.ts';
import { keyCodeOf } from '../foundation/page/keys.ts';
import { isAncestor } from '../foundation/page/nodes.ts';
import { missingCodeText, Piece } from '../foundation/piece.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { SearchableView } from '../grids/find/searchable-view.ts';
import { menuTitle } from '../host/platform.ts';
import { Resource } from '../network/page/resource.ts';
import { resourceForURL } from '../network/page/url-display.ts';
import { NetworkRequest } from '../network/request/network-request.ts';
import { Panel } from '../shell/panel.ts';
import { FilterBar } from '../ui/bar/filters/filter-bar.ts';
import { GoToLineDialog } from '../ui/dialogs/go-to-line-dialog.ts';
import { restoreFocusFromElement } from '../ui/input/focus.ts';
import { KeyboardShortcut } from '../ui/input/keyboard-shortcut.ts';
import type { ResourceLink } from '../ui/link/links.ts';
import type { ContextMenu, ContextMenuProvider } from '../ui/menu/context-menu.ts';
import { EmptyView } from '../ui/view/empty-view.ts';
import type { View } from '../ui/view/view.ts';
import { UISourceCode } from '../workspace/ui-source-code.ts';
import type { NetworkItemView } from './detail/network-item-view.ts';
import type { SearchTarget } from './detail/search/search-target.ts';
import { defaultColumnsVisibility, mergeColumnsVisibility } from './list/columns.ts';
import { NetworkLogView } from './list/network-log-view.ts';

declare module '../shell/scrutor-view.ts' {
  interface Panels {
    network: NetworkPanel;
  }
}

/** The list is there before anybody can ask for the details of a row. */
export const detailsPiece = new Piece(() => import('./detail/network-item-view.ts'));

/** Width of the list beside the details of a request, until the user drags it. In pixels. */
const briefListWidth = 300;

/** In a narrow window it is the list that gives way. In pixels. */
const leastDetailsWidth = 300;

/** As long as the details have not come. */
const nothing: SearchTarget = {
  performSearch: () => {},
  jumpToNextSearchResult: () => {},
  jumpToPreviousSearchResult: () => {},
  searchCanceled: () => {},
  isAwaited: () => true,
};

/**
 * The traffic: a list that fills the panel, or, while the details of a request are shown, stands beside them
 * with its names only.
 */
export class NetworkPanel extends Panel implements ContextMenuProvider {
  /** The details that were shown last. They stay behind the list until others come. */
  visibleView?: NetworkItemView;
  /** Whose details were asked for last. */
  private _requestInDetails?: NetworkRequest;
  /** The details, or why there are none. */
  private _viewInDetails?: View;
  private _isViewingRequest = false;
  private readonly _searchableView = new SearchableView(this);
  private readonly _networkLogView: NetworkLogView;
  private readonly _viewsContainer: HTMLElement;
  private readonly _closeButton = createElementWithClass('div', 'close-button');
  private _searchTarget: SearchTarget;
  /** What the list was searched for last. */
  private _queryOfList = '';
  /** The user has typed before there was anything to search, and has yet to be led to the first match. */
  private _owesJump = false;

  constructor() {
    super('network');
    const statusBar = createChild(this.element, 'div', 'panel-status-bar');
    const filterBar = this._createFilterBar();
    this._searchableView.show(this.element);
    this.createSidebarView(this._searchableView.element, undefined, briefListWidth);
    this.splitView!.element.classList.remove('fill');
    this.splitView!.setMainElementConstraints(leastDetailsWidth);
    this.splitView!.hideMainElement();
    this._viewsContainer = this.splitView!.mainElement;
    this._viewsContainer.id = 'network-views';
    this._closeButton.id = 'network-close-button';
    this._closeButton.title = UIString('Close');
    // The press takes no focus, so that it goes back from the details to the list, or stays there.
    this._closeButton.addEventListener('mousedown', event => event.preventDefault());
    this._closeButton.addEventListener('click', () => this._toggleGridMode());
    this._viewsContainer.append(this._closeButton);

    const columns = settings.createSetting('networkLogColumnsVisibility', defaultColumnsVisibility);
    columns.set(mergeColumnsVisibility(columns.get()));
    this._networkLogView = new NetworkLogView(filterBar, columns);
    this._searchTarget = this._networkLogView;
    this._networkLogView.show(this.splitView!.sidebarElement);
    enableStyleClass(this._viewsContainer, 'small', !this._networkLogView.useLargeRows);
    statusBar.append(...this._networkLogView.statusBarItems);
    this._listenToList();
    GoToLineDialog.install(this, () => this._viewForGoToLine());
  }

  /** None while the find bar is open: there the same key leads to the next match. */
  private _viewForGoToLine(): NetworkItemView | undefined {
    return this._isViewingRequest && !this._searchableView.isSearchVisible() ? this.visibleView : undefined;
  }

  private _createFilterBar(): FilterBar {
    const filterBar = new FilterBar();
    const container = createChild(this.element, 'div', 'network-filters-header hidden');
    container.append(filterBar.filtersElement());
    filterBar.addEventListener('FiltersToggled', ({ data: areShown }) => {
      enableStyleClass(container, 'hidden', !areShown);
      enableStyleClass(this.element, 'filters-toggled', areShown);
      this.doResize();
    });
    return filterBar;
  }

  private _listenToList(): void {
    const list = this._networkLogView;
    list.addEventListener('ViewCleared', this._onViewCleared, this);
    list.addEventListener('RowSizeChanged', ({ data: { largeRows } }) =>
      enableStyleClass(this._viewsContainer, 'small', !largeRows),
    );
    list.addEventListener('RequestSelected', ({ data: request }) => this._showRequest(request));
    list.addEventListener('SearchCountUpdated', ({ data }) => {
      if (this._searchTarget !== list) return;
      if (list.isSearched) this._searchableView.updateSearchMatchesCount(data);
      // Another order or filter has ended the search. The bar is ready to begin it again.
      else this._searchableView.resetSearch();
    });
    list.addEventListener('SearchIndexUpdated', ({ data }) => {
      if (this._searchTarget === list) this._searchableView.updateCurrentMatchIndex(data);
    });
  }

  /** Keys move through the list as soon as the tab is selected. A focus in the details stays there. */
  override defaultFocusedElement(): HTMLElement {
    const hasFocus = isAncestor(this.element, document.activeElement);
    return hasFocus ? this.element : this._networkLogView.defaultFocusedElement();
  }

  // List and details

  private _toggleGridMode(): void {
    if (this._isViewingRequest) {
      this._isViewingRequest = false;
      this._searchWhatIsShown();
      restoreFocusFromElement(this._viewsContainer);
      this.element.classList.remove('viewing-resource');
      this.splitView!.hideMainElement();
    }
    this._networkLogView.switchToDetailedView();
    this._networkLogView.allowPopover = true;
    this._networkLogView._allowRequestSelection = false;
  }

  private _showRequest(request: NetworkRequest): void {
    const isOpen = this._isViewingRequest && this.visibleView?.request === request;
    // Whoever reads it stays in their place. What could not be loaded is asked for again.
    if (isOpen && !this._viewsContainer.querySelector('.empty-view:not(:empty)')) return;
    this._toggleViewingRequestMode();
    this._closeVisibleRequest();
    this._requestInDetails = request;
    const put = (view: View) => {
      this._viewInDetails?.detach();
      this._viewInDetails = view;
      view.show(this._viewsContainer);
    };
    detailsPiece.use(
      ({ NetworkItemView }) => {
        if (this._requestInDetails !== request) return;
        this.visibleView = new NetworkItemView(request, () => this._searchWhatIsShown());
        this.visibleView.addEventListener('TabSelected', this._searchWhatIsShown, this);
        put(this.visibleView);
        this._searchWhatIsShown();
      },
      () => {
        if (this._requestInDetails === request)
          put(new EmptyView(missingCodeText(UIString('The details could not be loaded.'))));
      },
    );
  }

  private _toggleViewingRequestMode(): void {
    if (this._isViewingRequest) return;
    this._isViewingRequest = true;
    this.element.classList.add('viewing-resource');
    this.splitView!.showMainElement();
    this._networkLogView.allowPopover = false;
    this._networkLogView._allowRequestSelection = true;
    this._networkLogView.switchToBriefView();
  }

  private _onViewCleared(): void {
    // First, since the focus finds its way back only from details that are still there.
    this._toggleGridMode();
    this._closeVisibleRequest();
  }

  private _closeVisibleRequest(): void {
    if (this._searchTarget !== this._networkLogView) this._searchTarget = nothing;
    this._owesJump = false;
    this._viewInDetails?.detach();
    this._viewInDetails = undefined;
    this._requestInDetails = undefined;
    this.visibleView = undefined;
  }

  /** The Esc key leaves the details, before it means anything else. From the find bar it leads back to them. */
  override handleShortcut(event: KeyboardEvent): void {
    const isEsc = keyCodeOf(event) === KeyboardShortcut.Keys.Esc.code;
    const isInFindBar = event.target instanceof Element && event.target.closest('.toolbar-search');
    if (!this._isViewingRequest || !isEsc || isInFindBar) {
      super.handleShortcut(event);
      return;
    }
    this._toggleGridMode();
    consume(event, true);
  }

  // Ways to a request

  requestById(id: string): NetworkRequest | undefined {
    return this._networkLogView.requestById(id);
  }

  /** Also for a request that the list has cleared or filtered out. */
  override showAnchorLocation(anchor: ResourceLink): boolean {
    const request = this._requestOf(anchor);
    if (!request) return false;
    Velsor.scrutorView.setCurrentPanel(this);
    this._openDetails(request);
    return true;
  }

  /** For somebody who comes from elsewhere, and goes on with the keys of the list. */
  private _openDetails(request: NetworkRequest): void {
    this._networkLogView.openDetails(request);
    this._networkLogView.defaultFocusedElement().focus();
  }

  private _requestOf(anchor: ResourceLink): NetworkRequest | undefined {
    const { requestId } = anchor;
    const url = anchor.getAttribute('href') ?? '';
    const isMeant = (request: NetworkRequest) =>
      requestId ? request.requestId === requestId : request.url === url;
    return this._networkLogView.requests.findLast(isMeant) ?? Velsor.networkLog.requests.findLast(isMeant);
  }

  revealAndHighlightRequest(request: NetworkRequest): void {
    this._toggleGridMode();
    if (!this._networkLogView.revealAndHighlightRequest(request)) this._openDetails(request);
  }

  /** Offers to show the request in the list, from wherever it is seen. */
  appendApplicableItems(_event: Event, contextMenu: ContextMenu, target: unknown): void {
    const source = target instanceof UISourceCode ? resourceForURL(target.url) : target;
    const request = source instanceof Resource ? source.request : source;
    if (!(request instanceof NetworkRequest)) return;
    if (request === target && this.visibleView?.isShowing() && this.visibleView.request === request) return;
    contextMenu.appendItem(menuTitle('Reveal in Network Panel', 'Reveal in Network panel'), () => {
      Velsor.scrutorView.setCurrentPanel(this);
      this.revealAndHighlightRequest(request);
    });
  }

  // Search

  override searchableView(): SearchableView {
    return this._searchableView;
  }

  performSearch(query: string, shouldJump: boolean): void {
    const list = this._networkLogView;
    const previous = this._searchTarget;
    const target = this._shownTarget();
    this._searchTarget = target;
    if (target !== previous && previous !== list) previous.searchCanceled();
    // Who comes back from an exchange goes on at the match that led there.
    if (target === list) this._queryOfList = query;
    else if (query !== this._queryOfList) list.searchCanceled();
    const jumps = shouldJump || this._owesJump;
    this._owesJump = jumps && Boolean(target.isAwaited?.());
    target.performSearch(query, jumps);
  }

  /** The user looks for what they have before them: the current tab of an exchange, or else the list. */
  private _shownTarget(): SearchTarget {
    if (!this._isViewingRequest) return this._networkLogView;
    return this.visibleView?.searchTarget(this._searchableView) ?? nothing;
  }

  private _searchWhatIsShown(): void {
    if (this._owesJump || this._shownTarget() !== this._searchTarget) this._searchableView.searchAgain();
    else this._searchTarget.searchedTextChanged?.();
  }

  jumpToNextSearchResult(): void {
    this._searchTarget.jumpToNextSearchResult();
  }

  jumpToPreviousSearchResult(): void {
    this._searchTarget.jumpToPreviousSearchResult();
  }

  searchCanceled(): void {
    this._owesJump = false;
    this._searchTarget.searchCanceled();
    this._networkLogView.searchCanceled();
  }
}
