/*
 * Builds the context menu of the console for the place that was clicked. A link gets only the
 * items that apply to it. Elsewhere the menu offers the two console settings, the filter by
 * address and the clearing of the console, and a message that belongs to an XHR can also have its
 * request replayed. The filter menu reads the view's filter while it is built and changes it
 * through the callbacks of its items.
 */
import { type Setting, settings } from '../foundation/settings/settings.ts';
import { asParsedURL } from '../foundation/text/parsed-url.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { menuTitle } from '../host/platform.ts';
import { resourceTypes } from '../network/resource-type.ts';
import { NetworkAgent } from '../protocol/agents.ts';
import { ContextMenu } from '../ui/menu/context-menu.ts';
import type { ConsoleView } from './console-view.ts';
import { entryOfNode } from './messages/console-entry.ts';

/** Selected text has the browser's own menu, and a link the one that links have everywhere. */
export function showConsoleMenu(view: ConsoleView, event: MouseEvent): void {
  const target = event.target as Element;
  if (!document.getSelection()?.isCollapsed) return;
  const menu = new ContextMenu(event);
  if (target.closest('a')) {
    menu.appendApplicableItems(target);
    menu.show();
    return;
  }
  // A click beside the messages may find no entry. The menu then lacks the items for hiding an
  // address and for replaying, and keeps the rest.
  const entry = entryOfNode(target);
  const preserveLog = menuTitle('Preserve Log upon Navigation', 'Preserve log upon navigation');
  appendSetting(menu, UIString('Log XMLHttpRequests'), settings.monitoringXHREnabled);
  appendSetting(menu, preserveLog, settings.preserveConsoleLog);
  appendFilterMenu(menu, view, entry?.url);
  menu.appendSeparator();
  menu.appendItem(menuTitle('Clear Console', 'Clear console'), () => Velsor.console.requestClearMessages());

  const request = entry?.request();
  if (request?.type === resourceTypes.XHR) {
    menu.appendSeparator();
    const title = UIString('Replay XHR');
    // Called with null when there is no error, and then shows nothing.
    const onReply = (error: string | null) => error && Velsor.showErrorMessage(`${title}: ${error}`);
    menu.appendItem(title, () => NetworkAgent.replayXHR(request.requestId, onReply));
  }
  menu.show();
}

/**
 * The check mark shows the value at the time of opening, while the click reads the setting again
 * and so inverts what holds by then.
 */
function appendSetting(menu: ContextMenu, title: string, setting: Setting<boolean>): void {
  menu.appendCheckboxItem(title, () => setting.set(!setting.get()), setting.get());
}

/** Hides the messages from the address of the clicked one, and shows hidden ones again. */
function appendFilterMenu(menu: ContextMenu, view: ConsoleView, url: string | null | undefined): void {
  const { filter } = view;
  const hiddenURLs = filter.messageURLFilters();
  // The flag is true only when there is neither an address to hide nor a hidden one to bring back.
  const filterMenu = menu.appendSubMenuItem(UIString('Filter'), !url && !hiddenURLs.size);
  if (url) {
    const title = menuTitle('Hide Messages from %s', 'Hide messages from %s', displayNameOf(url));
    filterMenu.appendItem(title, () => filter.addMessageURLFilter(url));
    filterMenu.appendSeparator();
  }
  const unhideTitle = menuTitle('Unhide All', 'Unhide all');
  // Called without an address, the filter forgets all hidden ones at once.
  filterMenu.appendItem(unhideTitle, () => filter.removeMessageURLFilter(), !hiddenURLs.size);
  filterMenu.appendSeparator();
  for (const hidden of hiddenURLs) {
    const title = UIString('%s (%d)', displayNameOf(hidden), view.messageCountForURL(hidden));
    // Each hidden address stands here checked, and choosing it shows its messages again.
    filterMenu.appendCheckboxItem(title, () => filter.removeMessageURLFilter(hidden), true);
  }
}

/**
 * What cannot be parsed as an address is shown as it is.
 */
function displayNameOf(url: string): string {
  return asParsedURL(url)?.displayName ?? url;
}
