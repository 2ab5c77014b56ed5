import { enclosingNodeOrSelfWithClass } from '../../foundation/page/nodes.ts';
import type { Setting } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { isWebAddress } from '../../host/links.ts';
import { copyLinkAddressLabel, menuTitle, openLinkExternallyLabel } from '../../host/platform.ts';
import { type Body, encodedBytes } from '../../network/body/body.ts';
import type { ContentProvider } from '../../network/content-provider.ts';
import { fileExtensionFor } from '../../network/mime-types.ts';
import type { Resource } from '../../network/page/resource.ts';
import { resourceForURL } from '../../network/page/url-display.ts';
import type { ContextMenu, ContextMenuProvider } from '../menu/context-menu.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    openAnchorLocationRegistry: HandlerRegistry;
    /** Shows a resource in the Resources panel; absent without that panel. */
    showResource?: (resource: Resource) => void;
  }
}

export interface LinkRecord {
  url: string;
  /** From 0; for links that lead to a line. */
  lineNumber?: number;
}

/** Whatever counts as true says that the link has been dealt with. */
export type LinkHandler = (link: LinkRecord) => unknown;

/** A source file writes itself, with what the user has changed in it. */
type Savable = ContentProvider & Partial<Body> & { saveToFileSystem?(forceSaveAs: boolean): void };

/** By `name()` of their type. */
const savableTypes = new Set(['document', 'stylesheet', 'script']);

/**
 * Who opens links: the front-end itself, or an extension that has asked to. The active handler's name is kept
 * in the setting, also while nobody is registered under it.
 *
 * As a provider of menu entries it serves links and everything that has an address.
 */
export class HandlerRegistry
  extends VelsorObject<{ HandlersUpdated: undefined }>
  implements ContextMenuProvider
{
  static EventTypes = { HandlersUpdated: 'HandlersUpdated' } as const;

  private readonly _handlers = new Map<string, LinkHandler>();

  constructor(private readonly _setting: Setting<string>) {
    super();
  }

  /** In the order in which they were first registered. The first one lets the front-end choose. */
  get handlerNames(): string[] {
    return [...this._handlers.keys()];
  }

  get activeHandler(): string {
    return this._setting.get();
  }

  set activeHandler(name: string) {
    this._setting.set(name);
  }

  /** Whether the active handler has dealt with the link. */
  dispatch(link: LinkRecord): boolean {
    return this.dispatchToHandler(this.activeHandler, link);
  }

  dispatchToHandler(name: string, link: LinkRecord): boolean {
    return Boolean(this._handlers.get(name)?.(link));
  }

  registerHandler(name: string, handler: LinkHandler): void {
    this._handlers.set(name, handler);
    this.dispatchEventToListeners('HandlersUpdated');
  }

  unregisterHandler(name: string): void {
    this._handlers.delete(name);
    this.dispatchEventToListeners('HandlersUpdated');
  }

  appendApplicableItems(_event: Event, contextMenu: ContextMenu, target: object): void {
    if (target instanceof Node) appendLinkItems(contextMenu, target);
    else if (isContentProvider(target)) this._appendContentProviderItems(contextMenu, target);
  }

  private _appendContentProviderItems(contextMenu: ContextMenu, target: Savable): void {
    const url = target.contentURL();
    if (!url) return;
    appendOpenItem(contextMenu, url);
    for (const name of this.handlerNames.slice(1)) {
      const label = menuTitle('Open Using %s', 'Open using %s', name);
      contextMenu.appendItem(label, () => this.dispatchToHandler(name, { url }));
    }
    appendCopyItem(contextMenu, url);

    if (!savableTypes.has(target.contentType().name())) return;
    contextMenu.appendSeparator();
    contextMenu.appendItem(UIString('Save'), () => save(target, false));
    contextMenu.appendItem(menuTitle('Save As...', 'Save as...'), () => save(target, true));
  }
}

function isContentProvider(target: object): target is Savable {
  return 'contentURL' in target;
}

function appendLinkItems(contextMenu: ContextMenu, target: Node): void {
  const link =
    enclosingNodeOrSelfWithClass(target, 'gravik-html-resource-link') ??
    enclosingNodeOrSelfWithClass(target, 'gravik-html-external-link');
  // As it was written: resources are found by exactly that text.
  const url = link?.getAttribute('href');
  if (!url) return;
  appendOpenItem(contextMenu, url);
  const resource = resourceForURL(url);
  if (Velsor.showResource && resource && !resource.isRedirect) {
    const label = menuTitle('Open Link in Resources Panel', 'Open link in Resources panel');
    contextMenu.appendItem(label, () => openResource(url, true));
  }
  appendCopyItem(contextMenu, url);
}

/** Nothing else is opened in a browser's tab: no socket's address, for one. */
function appendOpenItem(contextMenu: ContextMenu, url: string): void {
  if (isWebAddress(url)) contextMenu.appendItem(openLinkExternallyLabel(), () => openResource(url, false));
}

/** In a new tab, unless the Resources panel is wanted and the page has that resource by now. */
function openResource(url: string, inResourcesPanel: boolean): void {
  const resource = inResourcesPanel && resourceForURL(url);
  if (resource) Velsor.showResource?.(resource);
  else ScrutorFrontendHost.openInNewTab(url);
}

function appendCopyItem(contextMenu: ContextMenu, url: string): void {
  contextMenu.appendItem(copyLinkAddressLabel(), () => ScrutorFrontendHost.copyText(url));
}

function save(target: Savable, forceSaveAs: boolean): void {
  if (target.saveToFileSystem) {
    target.saveToFileSystem(forceSaveAs);
    return;
  }
  target.requestContent(content => {
    const url = target.contentURL();
    if (content === null) {
      Velsor.showErrorMessage(UIString('Could not save %s: its content is not available.', url));
      return;
    }
    const extension = fileExtensionFor(target.mimeType);
    const bytes = encodedBytes(target);
    if (bytes) {
      Velsor.fileManager.saveBytes(url, bytes, extension);
      return;
    }
    Velsor.fileManager.save(url, content, forceSaveAs);
    Velsor.fileManager.close(url, extension);
  });
}
