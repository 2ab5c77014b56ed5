import { consume } from '../foundation/page/events.ts';
import { enclosingNodeOrSelfWithNodeName } from '../foundation/page/nodes.ts';
import { settings } from '../foundation/settings/settings.ts';
import { ParsedURL } from '../foundation/text/parsed-url.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { isWebAddress } from '../host/links.ts';
import { ProfilesPanelDescriptor } from '../shell/descriptors/profiles-panel-descriptor.ts';
import { isBeingEdited } from '../ui/input/editing.ts';
import { HandlerRegistry } from '../ui/link/handler-registry.ts';
import type { ResourceLink } from '../ui/link/links.ts';
import { ContextMenu } from '../ui/menu/context-menu.ts';
import { hasSelectedText } from '../ui/text/text-selecting.ts';

/** How long a link waits for the second click of a double click, in ms. */
const doubleClickDelay = 333;

/** The panels that can show a resource of the inspected page, in the order in which they are asked. */
const panelsWithResources = ['sources', 'resources', 'network'];

const middleButton = 1;

let followLinkTimeout: number | undefined;

/** Its first handler declines every link, which then goes to the panels. Extensions may add others. */
export function createLinkHandlerRegistry(): void {
  const automatically = UIString('a panel chosen automatically');
  const registry = new HandlerRegistry(settings.createSetting('openLinkHandler', automatically));
  registry.registerHandler(automatically, () => false);
  ContextMenu.registerProvider(registry);
  Velsor.openAnchorLocationRegistry = registry;
}

/** No link ever navigates the front-end; one with a target of its own is left to the browser, unless it has to wait. */
export function documentClick(event: MouseEvent): void {
  const link = enclosingNodeOrSelfWithNodeName(event.target as Node, 'a') as ResourceLink | undefined;
  if (!link || (link.target === '_blank' && !link.preventFollowOnDoubleClick)) return;
  consume(event, true);
  clearTimeout(followLinkTimeout);
  followLinkTimeout = undefined;
  if (hasSelectedText(event, link)) return;
  if (!link.preventFollowOnDoubleClick) follow(event.target as Element, link);
  // Enter on a link fires a click with a count of 0.
  else if (event.detail <= 1) {
    followLinkTimeout = window.setTimeout(() => follow(event.target as Element, link), doubleClickDelay);
  }
}

/**
 * The middle button makes the browser open a link, and start whatever program is registered for its scheme. What was
 * captured opens in here with any button.
 */
export function documentMiddleClick(event: MouseEvent): void {
  const link = enclosingNodeOrSelfWithNodeName<ResourceLink>(event.target, 'a');
  if (link && isCapturedLink(link) && event.button === middleButton) documentClick(event);
  else if (link && !isWebAddress(link.href)) event.preventDefault();
}

/** Whether the link leads to what was captured, and to nothing outside. */
function isCapturedLink(link: ResourceLink): boolean {
  return link.classList.contains('gravik-html-resource-link');
}

function follow(clicked: Element, link: ResourceLink): void {
  if (isBeingEdited(clicked)) return;
  const { href: url, lineNumber, columnNumber, uiSourceCode: file } = link;
  if (link.target === '_blank') {
    ScrutorFrontendHost.openInNewTab(url);
    return;
  }
  if (Velsor.openAnchorLocationRegistry?.dispatch({ url, lineNumber })) return;
  if (showAnchorLocation(link)) return;
  const profile = ProfilesPanelDescriptor.ProfileURLRegExp.exec(url);
  if (profile) {
    Velsor.scrutorView.showPanel('profiles', panel => panel.showProfile(profile[1], profile[2]));
    return;
  }
  const address = new ParsedURL(url);
  if (address.scheme === 'gravik-link-action') {
    if (address.host === 'show-panel') Velsor.scrutorView.showPanel(address.path.slice(1));
  } else if (file) {
    // It has gone with its page, and may be on its way with the next one.
    Velsor.scrutorView.withPanel('sources', panel => panel.showUISourceCode(file, lineNumber, columnNumber));
  } else if (isCapturedLink(link)) {
    Velsor.showErrorMessage(UIString('What this link leads to is not among the captured requests any more.'));
  } else {
    ScrutorFrontendHost.openInNewTab(url);
  }
}

/** Offers a link to the panels that can show it; true when one has taken it. */
export function showAnchorLocation(link: ResourceLink): boolean {
  const { preferredPanel } = link;
  const preferred = preferredPanel && Velsor.panels?.has(preferredPanel) ? [preferredPanel] : [];
  const names = new Set([...preferred, ...panelsWithResources]);
  if (![...names].some(name => Velsor.scrutorView.panelDescriptor(name)?.showAnchorLocation(link)))
    return false;
  link.classList.replace('gravik-html-external-link', 'gravik-html-resource-link');
  return true;
}
