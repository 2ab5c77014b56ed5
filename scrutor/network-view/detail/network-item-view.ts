import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { UserActionNames, userMetrics } from '../../foundation/user-metrics.ts';
import { notifications, type VelsorEvent } from '../../foundation/velsor-object.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import type { SourceFrame } from '../../source-view/frame/source-frame.ts';
import { TabbedPane, type TabbedPaneEventData } from '../../ui/view/tabs/tabbed-pane.ts';
import { RequestContentView } from './request-content-view.ts';
import { RequestCookiesView } from './request-cookies-view.ts';
import { RequestHeadersView } from './request-headers-view.ts';
import { RequestPreviewView } from './request-preview-view.ts';
import { RequestResponseView } from './request-response-view.ts';
import { RequestTimingView } from './request-timing-view.ts';
import { ResourceWebSocketFrameView } from './resource-websocket-frame-view.ts';

/** All about one request, in tabs. Opens on the tab that the user chose last, whatever the request was. */
export class NetworkItemView extends TabbedPane {
  private readonly _responseView: RequestResponseView | undefined;

  /** `textComes` is told of each text that has come into the current tab. */
  constructor(
    readonly request: NetworkRequest,
    textComes?: () => void,
  ) {
    super();
    this.element.classList.add('network-item-view', 'fill');

    this.appendTab('headers', UIString('Headers'), new RequestHeadersView(request));
    if (request.type === resourceTypes.WebSocket) {
      this.appendTab('frames', UIString('Frames'), new ResourceWebSocketFrameView(request));
    } else {
      this._responseView = new RequestResponseView(request);
      const previewView = new RequestPreviewView(request, this._responseView);
      this.appendTab('preview', UIString('Preview'), previewView);
      this.appendTab('response', UIString('Response'), this._responseView);
      for (const view of [previewView, this._responseView]) {
        view.addEventListener('InnerViewShown', () => {
          if (this.textView) textComes?.();
        });
      }
    }
    this.appendTab('cookies', UIString('Cookies'), new RequestCookiesView(request));
    this.appendTab('timing', UIString('Timing'), new RequestTimingView(request));
    this.addEventListener('TabSelected', this._tabSelected, this);
  }

  /** The text in the current tab, for the find bar; none when the tab shows something else. */
  get textView(): SourceFrame | undefined {
    const view = this.visibleView instanceof RequestContentView ? this.visibleView.innerView : undefined;
    return view && view === this._responseView?.textView ? this._responseView.textView : undefined;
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
