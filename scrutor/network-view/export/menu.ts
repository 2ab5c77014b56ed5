import { UIString } from '../../foundation/text/ui-string.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { isWebAddress } from '../../host/links.ts';
import { copyLinkAddressLabel, isWin, menuTitle, openLinkExternallyLabel } from '../../host/platform.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { NetworkAgent } from '../../protocol/agents.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import type { NetworkLogView } from '../list/network-log-view.ts';
import { curlCommand } from './curl-command.ts';
import { copyAllAsHAR, isSaving, saveAllAsHAR } from './har-export.ts';

type OnReply = (error: string | null) => void;

/** What can be done with the request, if one was hit, and with all of the list. */
export function appendCopyAndExportItems(
  contextMenu: ContextMenu,
  view: NetworkLogView,
  request: NetworkRequest | undefined,
): void {
  const copy = ScrutorFrontendHost.copyText.bind(ScrutorFrontendHost);
  if (request) {
    const { requestHeadersText, responseHeadersText } = request;
    if (isWebAddress(request.url)) {
      contextMenu.appendItem(openLinkExternallyLabel(), () => ScrutorFrontendHost.openInNewTab(request.url));
      contextMenu.appendSeparator();
    }
    contextMenu.appendItem(copyLinkAddressLabel(), () => copy(request.url));
    if (requestHeadersText) {
      const title = menuTitle('Copy Request Headers', 'Copy request headers');
      contextMenu.appendItem(title, () => copy(requestHeadersText));
    }
    if (responseHeadersText) {
      const title = menuTitle('Copy Response Headers', 'Copy response headers');
      contextMenu.appendItem(title, () => copy(responseHeadersText));
    }
    contextMenu.appendItem(UIString('Copy as cURL'), () => copy(curlCommand(request, isWin())));
  }

  contextMenu.appendItem(menuTitle('Copy All as HAR', 'Copy all as HAR'), () => copyAllAsHAR(view));
  contextMenu.appendSeparator();
  const saveTitle = menuTitle('Save as HAR with Content', 'Save as HAR with content');
  contextMenu.appendItem(saveTitle, () => saveAllAsHAR(view), isSaving(view));
  contextMenu.appendSeparator();
  /** For what the phone does, or refuses to do. */
  const appendCommand = (title: string, send: (onReply: OnReply) => void) =>
    contextMenu.appendItem(title, () => send(error => view.showRefusal(error && `${title}: ${error}`)));
  appendCommand(menuTitle('Clear Browser Cache', 'Clear browser cache'), clearBrowserCache);
  appendCommand(menuTitle('Clear Browser Cookies', 'Clear browser cookies'), clearBrowserCookies);

  if (request?.type !== resourceTypes.XHR) return;
  contextMenu.appendSeparator();
  appendCommand(UIString('Replay XHR'), onReply => NetworkAgent.replayXHR(request.requestId, onReply));
  contextMenu.appendSeparator();
}

function clearBrowserCache(onReply: OnReply): void {
  const question = UIString('Are you sure you want to clear browser cache?');
  if (confirm(question)) NetworkAgent.clearBrowserCache(onReply);
}

function clearBrowserCookies(onReply: OnReply): void {
  const question = UIString('Are you sure you want to clear browser cookies?');
  if (confirm(question)) NetworkAgent.clearBrowserCookies(onReply);
}
