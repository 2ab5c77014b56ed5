import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { UserActionNames, userMetrics } from '../../foundation/user-metrics.ts';
import { notifications, type VelsorEvent } from '../../foundation/velsor-object.ts';
import type { SearchableView } from '../../grids/find/searchable-view.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import type { SourceFrame } from '../../source-view/frame/source-frame.ts';
import { TabbedPane, type TabbedPaneEventData } from '../../ui/view/tabs/tabbed-pane.ts';
import type { View } from '../../ui/view/view.ts';
import { RequestContentView } from './request-content-view.ts';
import { RequestCookiesView } from './request-cookies-view.ts';
import { RequestHeadersView } from './request-headers-view.ts';
import { RequestPreviewView } from './request-preview-view.ts';
import { RequestResponseView } from './request-response-view.ts';
import { RequestTimingView } from './request-timing-view.ts';
import type { RequestView } from './request-view.ts';
import { ResourceWebSocketFrameView } from './resource-websocket-frame-view.ts';
import { RowSearch } from './search/row-search.ts';
import type { SearchTarget } from './search/search-target.ts';
import { TextSearch } from './search/text-search.ts';

/** All about one request, in tabs. Opens on the tab that the user chose last, whatever the request was. */
export class NetworkItemView extends TabbedPane {
  private readonly _responseView: RequestResponseView | undefined;

  /** What the find bar works on, and for which view it was made. */
  private _search: { searched: View | undefined; target: SearchTarget } | undefined;

  /** `textChanged` is told when the current tab shows something else than before. */
  constructor(
    readonly request: NetworkRequest,
    textChanged?: () => void,
  ) {
    super();
    this.element.classList.add('network-item-view', 'fill');

    const append = (id: string, title: string, view: RequestView) => {
      this.appendTab(id, title, view);
      view.addEventListener('TextChanged', () => {
        // While a tab is being selected there is none.
        if (view === this.visibleView) textChanged?.();
      });
    };
    append('headers', UIString('Headers'), new RequestHeadersView(request));
    if (request.type === resourceTypes.WebSocket) {
      append('frames', UIString('Frames'), new ResourceWebSocketFrameView(request));
    } else {
      this._responseView = new RequestResponseView(request);
      append('preview', UIString('Preview'), new RequestPreviewView(request, this._responseView));
      append('response', UIString('Response'), this._responseView);
    }
    append('cookies', UIString('Cookies'), new RequestCookiesView(request));
    append('timing', UIString('Timing'), new RequestTimingView(request));
    this.addEventListener('TabSelected', this._tabSelected, this);
  }

  /** The text in the current tab, for the find bar; none when the tab shows something else. */
  get textView(): SourceFrame | undefined {
    const view = this.visibleView instanceof RequestContentView ? this.visibleView.innerView : undefined;
    return view && view === this._responseView?.textView ? this._responseView.textView : undefined;
  }

  /** For the current tab. The same one as long as that shows the same. */
  searchTarget(findBar: SearchableView): SearchTarget {
    const view = this.visibleView as RequestView;
    const text = this.textView;
    const searched = text ?? view;
    if (this._search?.searched !== searched) {
      const target = text ? new TextSearch(text, findBar) : new RowSearch(() => view.searchedRows(), findBar);
      this._search = { searched, target };
    }
    return this._search.target;
  }

  override wasShown(): void {
    super.wasShown();
    this._selectTab();
  }

  private _selectTab(tabId = settings.resourceViewTab.get()): void {
    this.selectTab(this.hasTab(tabId) ? tabId : 'headers');
  }

  private _tabSelected({ data: { tabId, isUserGesture } }: VelsorEvent<TabbedPaneEventData>): void {
    if (!isUserGesture) return;
    settings.resourceViewTab.set(tabId);
    notifications.dispatchEventToListeners(userMetrics.UserAction, {
      action: UserActionNames.NetworkRequestTabSelected,
      tab: tabId,
      url: this.request.url,
    });
  }
}
