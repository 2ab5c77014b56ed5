import { idOf, isRecord, textOf } from '../../protocol/foreign.ts';
import type { NetworkRequest } from '../request/network-request.ts';
import { Resource } from './resource.ts';
import type { ResourceTreeModel } from './resource-tree-model.ts';

export interface FramePayload {
  id: string;
  parentId?: string;
  loaderId: string;
  name?: string;
  url: string;
  securityOrigin: string;
  mimeType: string;
}

/** A frame without an id could not be spoken of again. All members are read as it is built. */
export function isFramePayload(value: unknown): value is FramePayload {
  return isRecord(value) && idOf(value.id) !== undefined;
}

/** A frame of the inspected page with what it has loaded: one resource for each address. */
export class ResourceTreeFrame {
  loaderId = '';
  name = '';
  url = '';
  securityOrigin = '';
  private _childFrames: ResourceTreeFrame[] = [];
  private readonly _resources = new Map<string, Resource>();

  /** Without a payload the frame is empty until it navigates. */
  constructor(
    private readonly _model: ResourceTreeModel,
    /** None for the main frame. */
    readonly parentFrame: ResourceTreeFrame | undefined,
    readonly id: string,
    payload?: FramePayload,
  ) {
    if (payload) this._take(payload);
    parentFrame?._childFrames.push(this);
  }

  get childFrames(): readonly ResourceTreeFrame[] {
    return this._childFrames;
  }

  isMainFrame(): boolean {
    return !this.parentFrame;
  }

  /** The frame's own document. */
  get mainResource(): Resource | undefined {
    return this._resources.get(this.url);
  }

  /** The frame's own, without those of its child frames. */
  get resources(): Resource[] {
    return [...this._resources.values()];
  }

  /** Whether the frame itself has loaded the address. */
  _hasResource(url: string): boolean {
    return this._resources.has(url);
  }

  addResource(resource: Resource): void {
    if (this._resources.get(resource.url) === resource) return;
    this._resources.set(resource.url, resource);
    this._model.dispatchEventToListeners('ResourceAdded', resource);
  }

  /** Looks in this frame first, then in its child frames. */
  resourceForURL(url: string): Resource | undefined {
    const own = this._resources.get(url);
    if (own) return own;
    for (const child of this._childFrames) {
      const resource = child.resourceForURL(url);
      if (resource) return resource;
    }
    return undefined;
  }

  /** In the order of `resourceForURL`, until the callback returns true. */
  _callForFrameResources(callback: (resource: Resource) => unknown): boolean {
    return (
      this.resources.some(resource => callback(resource) === true) ||
      this._childFrames.some(child => child._callForFrameResources(callback))
    );
  }

  _addRequest(request: NetworkRequest): Resource {
    const known = this._resources.get(request.url);
    if (known?.request === request) return known;
    const { url, documentURL, frameId, loaderId, type, mimeType = '' } = request;
    const resource = new Resource(request, url, documentURL, frameId, loaderId, type, mimeType);
    this.addResource(resource);
    return resource;
  }

  /** Drops what belonged to the old document; what the new one has loaded already stays. */
  _navigate(payload: FramePayload): void {
    this._take(payload);
    const document = this.mainResource;
    this._resources.clear();
    this._removeChildFrames();
    if (document?.loaderId === this.loaderId) this.addResource(document);
  }

  _removeChildFrame(frame: ResourceTreeFrame): void {
    this._childFrames = this._childFrames.filter(child => child !== frame);
    frame._remove();
  }

  /** Child frames go before their parent. */
  _remove(): void {
    this._removeChildFrames();
    this._model._frameRemoved(this);
  }

  private _removeChildFrames(): void {
    const childFrames = this._childFrames;
    this._childFrames = [];
    for (const child of childFrames) child._remove();
  }

  private _take({ loaderId, name, url, securityOrigin }: FramePayload): void {
    this.loaderId = textOf(loaderId);
    this.name = textOf(name);
    this.url = textOf(url);
    this.securityOrigin = textOf(securityOrigin);
  }
}
