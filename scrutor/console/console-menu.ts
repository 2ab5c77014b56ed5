import { settings } from '../foundation/settings/settings.ts';
import { asParsedURL } from '../foundation/text/parsed-url.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { useLowerCaseMenuTitles } from '../host/platform.ts';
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
  const entry = entryOfNode(target);
  const titleOf = (title: string, lowerCaseTitle: string) =>
    useLowerCaseMenuTitles() ? lowerCaseTitle : title;

  const { monitoringXHREnabled, preserveConsoleLog } = settings;
  for (const [title, setting] of [
    [UIString('Log XMLHttpRequests'), monitoringXHREnabled],
    [
      titleOf(UIString('Preserve Log upon Navigation'), UIString('Preserve log upon navigation')),
      preserveConsoleLog,
    ],
  ] as const) {
    menu.appendCheckboxItem(title, () => setting.set(!setting.get()), setting.get());
  }

  const { filter } = view;
  const url = entry?.url;
  const hiddenURLs = filter.messageURLFilters();
  const filterMenu = menu.appendSubMenuItem(UIString('Filter'), !url && !hiddenURLs.size);
  if (url) {
    const name = displayNameOf(url);
    const title = titleOf(UIString('Hide Messages from %s', name), UIString('Hide messages from %s', name));
    filterMenu.appendItem(title, () => filter.addMessageURLFilter(url));
    filterMenu.appendSeparator();
  }
  const unhideTitle = titleOf(UIString('Unhide All'), UIString('Unhide all'));
  filterMenu.appendItem(unhideTitle, () => filter.removeMessageURLFilter(), !hiddenURLs.size);
  filterMenu.appendSeparator();
  for (const hidden of hiddenURLs) {
    const title = UIString('%s (%d)', displayNameOf(hidden), view.messageCountForURL(hidden));
    filterMenu.appendCheckboxItem(title, () => filter.removeMessageURLFilter(hidden), true);
  }

  menu.appendSeparator();
  const clearTitle = titleOf(UIString('Clear Console'), UIString('Clear console'));
  menu.appendItem(clearTitle, () => Velsor.console.requestClearMessages());

  const request = entry?.request();
  if (request?.type === resourceTypes.XHR) {
    menu.appendSeparator();
    menu.appendItem(UIString('Replay XHR'), () => NetworkAgent.replayXHR(request.requestId));
  }
  menu.show();
}

function displayNameOf(url: string): string {
  return asParsedURL(url)?.displayName ?? url;
}
