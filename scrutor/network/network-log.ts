import { Velsor } from '../foundation/velsor.ts';
import type { VelsorEvent } from '../foundation/velsor-object.ts';
import type { ResourceTreeFrame } from './page/resource-tree-frame.ts';
import type { NetworkRequest } from './request/network-request.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    networkLog: NetworkLog;
  }
}

/** One navigation of the main frame. Times are seconds on the backend's clock. */
export class PageLoad {
  private static _lastId = 0;

  readonly id = ++PageLoad._lastId;
  readonly url: string;
  readonly startTime: number;
  contentLoadTime?: number;
  loadTime?: number;

  constructor({ url, startTime }: NetworkRequest) {
    this.url = url;
    this.startTime = startTime;
  }
}

/**
 * Every request of the current page load, in the order in which they started. Without a page that navigates
 * the list grows for as long as the front-end is open.
 */
export class NetworkLog {
  private _requests: NetworkRequest[] = [];
  private readonly _requestsById = new Map<string, NetworkRequest>();
  /** Asked for each address in the texts of the console. */
  private readonly _requestsByURL = new Map<string, NetworkRequest>();
  private _currentPageLoad?: PageLoad;

  constructor() {
    Velsor.networkManager.addEventListener('RequestStarted', ({ data }) => this._add(data));
    Velsor.resourceTreeModel.addEventListener('MainFrameNavigated', this._mainFrameNavigated, this);
    Velsor.resourceTreeModel.addEventListener('DOMContentLoaded', ({ data }) => {
      if (this._currentPageLoad) this._currentPageLoad.contentLoadTime = data;
    });
    Velsor.resourceTreeModel.addEventListener('Load', ({ data }) => {
      if (this._currentPageLoad) this._currentPageLoad.loadTime = data;
    });
  }

  /** The list itself. */
  get requests(): readonly NetworkRequest[] {
    return this._requests;
  }

  /** The first that was sent to exactly this address. */
  requestForURL(url: string): NetworkRequest | undefined {
    return this._requestsByURL.get(url);
  }

  /** For a redirected request, its newest hop. */
  requestForId(requestId: string): NetworkRequest | undefined {
    return this._requestsById.get(requestId);
  }

  /** None for what started before the first navigation. */
  pageLoadForRequest(request: NetworkRequest): PageLoad | undefined {
    return request._pageLoad;
  }

  private _add(request: NetworkRequest): void {
    this._requests.push(request);
    this._requestsById.set(request.requestId, request);
    if (!this._requestsByURL.has(request.url)) this._requestsByURL.set(request.url, request);
    request._pageLoad = this._currentPageLoad;
  }

  /** Keeps what the new document's loader has asked for, the first of which is the document itself. */
  private _mainFrameNavigated({ data: mainFrame }: VelsorEvent<ResourceTreeFrame>): void {
    const requests = this._requests;
    this._requests = [];
    this._requestsById.clear();
    this._requestsByURL.clear();
    this._currentPageLoad = undefined;
    for (const request of requests) {
      if (request.loaderId !== mainFrame.loaderId) continue;
      this._currentPageLoad ??= new PageLoad(request);
      this._add(request);
    }
  }
}
