/*
 * Fills the context menu of the network list with items for copying, exporting, clearing and
 * replaying. Those for a single request are added only if one was hit, those for the whole list in
 * any case, and replaying only for an XHR. The HAR items first get their code through
 * `exportFrom`; commands that go out through the agent report an error with `view.showRefusal`.
 */
import { NewestOnly } from '../../foundation/newest-only.ts';
import { missingCodeText, Piece } from '../../foundation/piece.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { copyWhenItComes } from '../../host/copy-text.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { isWebAddress } from '../../host/links.ts';
import { copyLinkAddressLabel, isWin, menuTitle, openLinkExternallyLabel } from '../../host/platform.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { NetworkAgent } from '../../protocol/agents.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import type { NetworkLogView } from '../list/network-log-view.ts';
import { curlCommand } from './curl-command.ts';

type OnReply = (error: string | null) => void;

/**
 * The import sits in a function, and the other mention of that module is a type alone, so that the
 * HAR code is not loaded along with the menu.
 */
export const harPiece = new Piece(() => import('./har-export.ts'));
/** Whoever chooses it again before the code has come still wants one file. */
const saves = new NewestOnly();

/** What can be done with the request, if one was hit, and with all of the list. */
export function appendCopyAndExportItems(
  contextMenu: ContextMenu,
  view: NetworkLogView,
  request: NetworkRequest | undefined,
): void {
  // Bound, since it is handed on as a bare function and would lose its `this`.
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

  // Kept in a constant, since the message below names the item by the very words that the menu
  // shows.
  const saveTitle = menuTitle('Save as HAR with Content', 'Save as HAR with content');
  const sayTooLong = () =>
    Velsor.showErrorMessage(UIString('The list is too long for the clipboard. Use "%s".', saveTitle));
  const copyTitle = menuTitle('Copy All as HAR', 'Copy all as HAR');
  contextMenu.appendItem(copyTitle, () => {
    // Has to run in the click itself, before the code is waited for: browsers tie writing to the
    // clipboard to a recent action of the user.
    const copyLater = copyWhenItComes(copy);
    exportFrom(view, ({ copyAllAsHAR }) => copyAllAsHAR(view, copyLater, sayTooLong));
  });
  contextMenu.appendSeparator();
  // A second file of the same name cannot be begun before the first is written.
  const isSaving = view.progressBarContainer.hasChildNodes();
  // `isSaving` tells only of a progress bar that was there when the menu was built. Choices made
  // while the code is still loading are left to `saves`.
  const save = () =>
    exportFrom(
      view,
      saves.callback(({ saveAllAsHAR }) => saveAllAsHAR(view)),
    );
  contextMenu.appendItem(saveTitle, save, isSaving);
  contextMenu.appendSeparator();
  /** For what the phone does, or refuses to do. */
  const appendCommand = (title: string, send: (onReply: OnReply) => void) =>
    contextMenu.appendItem(title, () => send(error => view.showRefusal(error && `${title}: ${error}`)));
  // Without an error, `null` goes to `showRefusal` as it is. Otherwise the error follows the
  // item's title and a colon.
  appendCommand(menuTitle('Clear Browser Cache', 'Clear browser cache'), clearBrowserCache);
  appendCommand(menuTitle('Clear Browser Cookies', 'Clear browser cookies'), clearBrowserCookies);

  // Also leaves when no request was hit, as the type is then undefined. Items for other requests
  // have to be appended above.
  if (request?.type !== resourceTypes.XHR) return;
  contextMenu.appendSeparator();
  appendCommand(UIString('Replay XHR'), onReply => NetworkAgent.replayXHR(request.requestId, onReply));
  contextMenu.appendSeparator();
}

function exportFrom(view: NetworkLogView, run: (code: typeof import('./har-export.ts')) => void): void {
  harPiece.use(run, () => view.showRefusal(missingCodeText(UIString('The export could not be loaded.'))));
}

function clearBrowserCache(onReply: OnReply): void {
  const question = UIString('Are you sure you want to clear browser cache?');
  // After a no nothing is sent and `onReply` is not called, so that the view is not told anything.
  if (confirm(question)) NetworkAgent.clearBrowserCache(onReply);
}

function clearBrowserCookies(onReply: OnReply): void {
  const question = UIString('Are you sure you want to clear browser cookies?');
  if (confirm(question)) NetworkAgent.clearBrowserCookies(onReply);
}
