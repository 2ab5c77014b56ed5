import { UIString } from '../../foundation/text/ui-string.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import {
  copyLinkAddressLabel,
  isWin,
  openLinkExternallyLabel,
  useLowerCaseMenuTitles,
} from '../../host/platform.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { NetworkAgent } from '../../protocol/agents.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import type { NetworkLogView } from '../list/network-log-view.ts';
import { curlCommand } from './curl-command.ts';
import { copyAllAsHAR, isSaving, saveAllAsHAR } from './har-export.ts';

/** What can be done with the request, if one was hit, and with all of the list. */
export function appendCopyAndExportItems(
  contextMenu: ContextMenu,
  view: NetworkLogView,
  request: NetworkRequest | undefined,
): void {
  const copy = ScrutorFrontendHost.copyText.bind(ScrutorFrontendHost);
  if (request) {
    const { requestHeadersText, responseHeadersText } = request;
    contextMenu.appendItem(openLinkExternallyLabel(), () => ScrutorFrontendHost.openInNewTab(request.url));
    contextMenu.appendSeparator();
    contextMenu.appendItem(copyLinkAddressLabel(), () => copy(request.url));
    if (requestHeadersText) {
      const title = titleOf('Copy request headers', 'Copy Request Headers');
      contextMenu.appendItem(title, () => copy(requestHeadersText));
    }
    if (responseHeadersText) {
      const title = titleOf('Copy response headers', 'Copy Response Headers');
      contextMenu.appendItem(title, () => copy(responseHeadersText));
    }
    contextMenu.appendItem(UIString('Copy as cURL'), () => copy(curlCommand(request, isWin())));
  }

  contextMenu.appendItem(titleOf('Copy all as HAR', 'Copy All as HAR'), () => copyAllAsHAR(view));
  contextMenu.appendSeparator();
  const saveTitle = titleOf('Save as HAR with content', 'Save as HAR with Content');
  contextMenu.appendItem(saveTitle, () => saveAllAsHAR(view), isSaving(view));
  contextMenu.appendSeparator();
  contextMenu.appendItem(titleOf('Clear browser cache', 'Clear Browser Cache'), clearBrowserCache);
  contextMenu.appendItem(titleOf('Clear browser cookies', 'Clear Browser Cookies'), clearBrowserCookies);

  if (request?.type !== resourceTypes.XHR) return;
  contextMenu.appendSeparator();
  contextMenu.appendItem(UIString('Replay XHR'), () => NetworkAgent.replayXHR(request.requestId));
  contextMenu.appendSeparator();
}

function titleOf(lowerCase: string, titleCase: string): string {
  return UIString(useLowerCaseMenuTitles() ? lowerCase : titleCase);
}

function clearBrowserCache(): void {
  const question = UIString('Are you sure you want to clear browser cache?');
  if (confirm(question)) NetworkAgent.clearBrowserCache();
}

function clearBrowserCookies(): void {
  const question = UIString('Are you sure you want to clear browser cookies?');
  if (confirm(question)) NetworkAgent.clearBrowserCookies();
}
