import { asParsedURL } from '../../foundation/text/parsed-url.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { type VelsorEvent, VelsorObject } from '../../foundation/velsor-object.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { PageAgent, registerPageDispatcher } from '../../protocol/agents.ts';
import { isRecord, optionalTextOf, recordsOf, textOf } from '../../protocol/foreign.ts';
import { ConsoleMessage } from '../../runtime/console/console-message.ts';
import type { DroppedUpdate, NetworkManager } from '../network-manager.ts';
import type { NetworkRequest } from '../request/network-request.ts';
import { resourceTypeForProtocolName, resourceTypes } from '../resource-type.ts';
import { PageDispatcher } from './page-dispatcher.ts';
import { Resource } from './resource.ts';
import { type FramePayload, isFramePayload, ResourceTreeFrame } from './resource-tree-frame.ts';

declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    resourceTreeModel: ResourceTreeModel;
    /** The main frame's address; absent where the backend has no page. */
    inspectedPageURL?: string;
  }
}

/** The state of the page when a picture of it was taken; its readers know the fields. */
export type ScreencastMetadata = Record<string, unknown>;

export interface ResourceTreeModelEvents {
  FrameAdded: ResourceTreeFrame;
  FrameNavigated: ResourceTreeFrame;
  /** Child frames before their parents. */
  FrameDetached: ResourceTreeFrame;
  FrameResized: undefined;
  MainFrameNavigated: ResourceTreeFrame;
  MainFrameCreatedOrNavigated: ResourceTreeFrame;
  ResourceAdded: Resource;
  WillLoadCachedResources: undefined;
  CachedResourcesLoaded: undefined;
  /** Seconds on the backend's clock, as for `Load`. */
  DOMContentLoaded: number;
  Load: number;
  /** No more than a wish: the page that comes, if one does, is told by `MainFrameNavigated`. */
  WillReloadPage: undefined;
  /** The page that was to be loaded again has stayed. */
  ReloadRefused: undefined;
  InspectedURLChanged: string;
  SecurityOriginAdded: string;
  SecurityOriginRemoved: string;
  ScreencastFrame: { data: string; metadata: ScreencastMetadata | undefined };
  ScreencastVisibilityChanged: { visible: boolean };
}

interface FrameResourceTree {
  frame: FramePayload;
  childFrames?: FrameResourceTree[];
  resources?: ResourcePayload[];
}

interface ResourcePayload {
  url: string;
  type: string;
  mimeType: string;
  resourceId?: string;
}

/**
 * The inspected page's frames and what they have loaded. A proxy has no page: then the model stays empty, and
 * everything that it is told about frames and requests passes without effect.
 */
export class ResourceTreeModel extends VelsorObject<ResourceTreeModelEvents> {
  static readonly EventTypes = {
    FrameAdded: 'FrameAdded',
    FrameNavigated: 'FrameNavigated',
    FrameDetached: 'FrameDetached',
    FrameResized: 'FrameResized',
    MainFrameNavigated: 'MainFrameNavigated',
    MainFrameCreatedOrNavigated: 'MainFrameCreatedOrNavigated',
    ResourceAdded: 'ResourceAdded',
    WillLoadCachedResources: 'WillLoadCachedResources',
    CachedResourcesLoaded: 'CachedResourcesLoaded',
    DOMContentLoaded: 'DOMContentLoaded',
    Load: 'Load',
    WillReloadPage: 'WillReloadPage',
    ReloadRefused: 'ReloadRefused',
    InspectedURLChanged: 'InspectedURLChanged',
    SecurityOriginAdded: 'SecurityOriginAdded',
    SecurityOriginRemoved: 'SecurityOriginRemoved',
    ScreencastFrame: 'ScreencastFrame',
    ScreencastVisibilityChanged: 'ScreencastVisibilityChanged',
  } as const;

  mainFrame?: ResourceTreeFrame;
  private readonly _frames = new Map<string, ResourceTreeFrame>();
  /** How many frames have the origin. */
  private readonly _securityOrigins = new Map<string, number>();
  /** Messages that named an address before there was a resource. */
  private readonly _pendingConsoleMessages = new Map<string, ConsoleMessage[]>();
  private _isTreeProcessed = false;
  /** From a navigation, or the wish for a reload, to the page's load event. */
  _isLoadDue = false;
  private _isLeavingPage = false;

  constructor(networkManager: NetworkManager) {
    super();
    networkManager.addEventListener('RequestFinished', this._requestFinished, this);
    networkManager.addEventListener('RequestUpdateDropped', this._requestUpdateDropped, this);
    Velsor.console.addEventListener('console-message-added', this._consoleMessageAdded, this);
    Velsor.console.addEventListener('console-cleared', this._consoleCleared, this);
    registerPageDispatcher(new PageDispatcher(this));
    PageAgent.enable();
    this._askForTree();
    // While a page loads, the phone may refuse its tree.
    this.addEventListener('DOMContentLoaded', () => {
      if (!this._isTreeProcessed) this._askForTree();
    });
  }

  private _askForTree(): void {
    PageAgent.getResourceTree((error, tree) => this._processTree(error, tree));
  }

  private _processTree(error: string | null, tree: unknown): void {
    // A proxy has no page and refuses: then there are no frames.
    if (error || !hasFrame(tree) || this._isTreeProcessed) return;
    this.dispatchEventToListeners('WillLoadCachedResources');
    setInspectedPageURL(textOf(tree.frame.url));
    this._addFrameTree(undefined, tree);
    // They stay pending: the resource of a request that has not finished yet takes the place of the tree's.
    this.forAllResources(resource => this._givePendingMessages(resource));
    this._announceInspectedURL();
    this.dispatchEventToListeners('CachedResourcesLoaded');
    this._isTreeProcessed = true;
  }

  private _addFrameTree(parent: ResourceTreeFrame | undefined, tree: FrameResourceTree): void {
    const { mimeType } = tree.frame;
    const id = textOf(tree.frame.id);
    const frame = new ResourceTreeFrame(this, parent, id, tree.frame);
    const { url: documentURL, loaderId } = frame;
    this._register(frame, false);
    frame.addResource(
      new Resource(
        undefined,
        documentURL,
        documentURL,
        id,
        loaderId,
        resourceTypes.Document,
        textOf(mimeType),
        false,
        id,
      ),
    );
    for (const child of recordsOf<FrameResourceTree>(tree.childFrames) ?? []) {
      if (hasFrame(child)) this._addFrameTree(frame, child);
    }
    for (const { url, type, mimeType, resourceId } of recordsOf<ResourcePayload>(tree.resources) ?? []) {
      frame.addResource(
        new Resource(
          undefined,
          textOf(url),
          documentURL,
          id,
          loaderId,
          resourceTypeForProtocolName(type),
          textOf(mimeType),
          false,
          optionalTextOf(resourceId),
        ),
      );
    }
  }

  /** A frame that is about to navigate has no origin yet. */
  private _register(frame: ResourceTreeFrame, aboutToNavigate: boolean): void {
    this._frames.set(frame.id, frame);
    if (frame.isMainFrame()) this.mainFrame = frame;
    this.dispatchEventToListeners('FrameAdded', frame);
    if (!aboutToNavigate) this._addSecurityOrigin(frame.securityOrigin);
    if (frame.isMainFrame()) this.dispatchEventToListeners('MainFrameCreatedOrNavigated', frame);
  }

  /** False while `CachedResourcesLoaded` is being announced. */
  get cachedResourcesLoaded(): boolean {
    return this._isTreeProcessed;
  }

  get securityOrigins(): string[] {
    return [...this._securityOrigins.keys()];
  }

  get frames(): ResourceTreeFrame[] {
    return [...this._frames.values()];
  }

  frameForId(frameId: string): ResourceTreeFrame | undefined {
    return this._frames.get(frameId);
  }

  /** Visits the resources until the callback returns true; tells whether it did. */
  forAllResources(callback: (resource: Resource) => unknown): boolean {
    return this.mainFrame?._callForFrameResources(callback) ?? false;
  }

  resourceForURL(url: string): Resource | undefined {
    return this.mainFrame?.resourceForURL(url);
  }

  /**
   * Whether a `Load` that comes now is that of the former page: it was under way when the page was told to load again,
   * and says nothing of the next one.
   */
  get isLeavingPage(): boolean {
    return this._isLeavingPage;
  }

  reloadPage(ignoreCache?: boolean, scriptToEvaluateOnLoad?: string, scriptPreprocessor?: string): void {
    this._isLeavingPage = this._isLoadDue;
    this._isLoadDue = true;
    this.dispatchEventToListeners('WillReloadPage');
    PageAgent.reload(ignoreCache, scriptToEvaluateOnLoad, scriptPreprocessor, error => {
      if (error) this._isLeavingPage = false;
      // A proxy has no page, and refuses: there nobody misses it.
      if (!error || !this.mainFrame) return;
      this.dispatchEventToListeners('ReloadRefused');
      Velsor.showErrorMessage(UIString('The page could not be loaded again: %s', error));
    });
  }

  /** A frame whose parent is not known becomes the main frame and takes the old one's place. */
  _frameAttached(frameId: string, parentFrameId: string | undefined): ResourceTreeFrame | undefined {
    if (!this._isTreeProcessed || this._frames.has(frameId)) return undefined;
    const parent = parentFrameId ? this._frames.get(parentFrameId) : undefined;
    const frame = new ResourceTreeFrame(this, parent, frameId);
    if (!parent && this.mainFrame) this._frameDetached(this.mainFrame.id);
    this._register(frame, true);
    return frame;
  }

  _frameNavigated(payload: FramePayload): void {
    if (!payload.parentId) {
      this._isLoadDue = true;
      this._isLeavingPage = false;
    }
    if (!this._isTreeProcessed) {
      // There is a page after all, or the answer has been lost.
      if (!payload.parentId) this._askForTree();
      return;
    }
    const id = textOf(payload.id);
    let frame = this._frames.get(id);
    if (!frame) {
      console.error('Navigated unregistered frame.');
      frame = this._frameAttached(id, textOf(payload.parentId));
      if (!frame) return;
    }
    this._removeSecurityOrigin(frame.securityOrigin);
    frame._navigate(payload);
    if (frame.isMainFrame()) setInspectedPageURL(frame.url);
    this.dispatchEventToListeners('FrameNavigated', frame);
    if (frame.isMainFrame()) {
      this.dispatchEventToListeners('MainFrameNavigated', frame);
      this.dispatchEventToListeners('MainFrameCreatedOrNavigated', frame);
    }
    this._addSecurityOrigin(frame.securityOrigin);
    for (const resource of frame.resources) this.dispatchEventToListeners('ResourceAdded', resource);
    if (frame.isMainFrame()) this._announceInspectedURL();
  }

  _frameDetached(frameId: string): void {
    const frame = this._frames.get(frameId);
    if (!this._isTreeProcessed || !frame) return;
    if (frame.parentFrame) frame.parentFrame._removeChildFrame(frame);
    else frame._remove();
  }

  /** Every frame that goes comes here once: detached, with its parent, or dropped by a navigation. */
  _frameRemoved(frame: ResourceTreeFrame): void {
    this._removeSecurityOrigin(frame.securityOrigin);
    this._frames.delete(frame.id);
    this.dispatchEventToListeners('FrameDetached', frame);
  }

  private _addSecurityOrigin(origin: string): void {
    if (!origin) return;
    const count = this._securityOrigins.get(origin) ?? 0;
    this._securityOrigins.set(origin, count + 1);
    if (!count) this.dispatchEventToListeners('SecurityOriginAdded', origin);
  }

  private _removeSecurityOrigin(origin: string): void {
    const count = this._securityOrigins.get(origin);
    if (!count) return;
    if (count > 1) {
      this._securityOrigins.set(origin, count - 1);
      return;
    }
    this._securityOrigins.delete(origin);
    this.dispatchEventToListeners('SecurityOriginRemoved', origin);
  }

  private _announceInspectedURL(): void {
    const url = Velsor.inspectedPageURL ?? '';
    ScrutorFrontendHost.inspectedURLChanged(url);
    this.dispatchEventToListeners('InspectedURLChanged', url);
  }

  private _requestFinished({ data: request }: VelsorEvent<NetworkRequest>): void {
    if (!this._isTreeProcessed || request.failed || request.type === resourceTypes.XHR) return;
    const resource = this._frames.get(request.frameId)?._addRequest(request);
    if (!resource) return;
    this._givePendingMessages(resource);
    this._pendingConsoleMessages.delete(resource.url);
  }

  private _givePendingMessages(resource: Resource): void {
    for (const message of this._pendingConsoleMessages.get(resource.url) ?? [])
      giveMessage(resource, message);
  }

  private _requestUpdateDropped({ data }: VelsorEvent<DroppedUpdate>): void {
    if (!this._isTreeProcessed) return;
    const { url, frameId, loaderId, resourceType, mimeType } = data;
    const frame = this._frames.get(frameId);
    if (!frame || frame._hasResource(url)) return;
    const type = resourceTypeForProtocolName(resourceType);
    frame.addResource(new Resource(undefined, url, frame.url, frameId, loaderId, type, mimeType));
  }

  private _consoleMessageAdded({ data: message }: VelsorEvent<ConsoleMessage>): void {
    if (!message.url) return;
    const resource = this.resourceForURL(message.url);
    if (resource) {
      giveMessage(resource, message);
      return;
    }
    const pending = this._pendingConsoleMessages.get(message.url);
    if (pending) pending.push(message);
    else this._pendingConsoleMessages.set(message.url, [message]);
  }

  private _consoleCleared(): void {
    this._pendingConsoleMessages.clear();
    this.forAllResources(resource => resource.clearErrorsAndWarnings());
  }
}

function hasFrame(tree: unknown): tree is FrameResourceTree {
  return isRecord(tree) && isFramePayload(tree.frame);
}

/** The counts also grow for messages that the resource does not keep. */
function giveMessage(resource: Resource, message: ConsoleMessage): void {
  if (message.level === ConsoleMessage.MessageLevel.Warning) resource.warnings += message.repeatDelta;
  else if (message.level === ConsoleMessage.MessageLevel.Error) resource.errors += message.repeatDelta;
  resource.addMessage(message);
}

function setInspectedPageURL(url: string): void {
  Velsor.inspectedPageURL = url;
  Velsor.inspectedPageDomain = asParsedURL(url)?.host ?? '';
}
