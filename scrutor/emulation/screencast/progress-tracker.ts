import { Velsor } from '../../foundation/velsor.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';

/** From the main frame's navigation to the page's load event. */
interface Navigation {
  requestIds: Set<string>;
  started: number;
  finished: number;
  /** The bar never moves back. */
  maxDisplayedProgress: number;
}

/** Milliseconds in which a finished request may lead to further ones, and in which the full bar is seen. */
const delay = 500;

/** Widens an element while the page loads: a tenth at once, up to nine tenths with its requests, then all. */
export class ProgressTracker {
  private _navigation: Navigation | undefined;

  constructor(private readonly _element: HTMLElement) {
    const { resourceTreeModel, networkManager } = Velsor;
    resourceTreeModel.addEventListener('MainFrameNavigated', this._onMainFrameNavigated, this);
    resourceTreeModel.addEventListener('Load', this._onLoad, this);
    networkManager.addEventListener('RequestStarted', ({ data }) => this._onRequestStarted(data));
    networkManager.addEventListener('RequestFinished', ({ data }) => this._onRequestFinished(data));
  }

  private _onMainFrameNavigated(): void {
    this._navigation = { requestIds: new Set(), started: 0, finished: 0, maxDisplayedProgress: 0 };
    this._updateProgress(0.1);
  }

  private _onLoad(): void {
    this._updateProgress(1);
    this._navigation = undefined;
    setTimeout(() => {
      if (!this._navigation) this._displayProgress(0);
    }, delay);
  }

  private _onRequestStarted({ requestId, type }: NetworkRequest): void {
    // A socket does not finish.
    if (!this._navigation || type === resourceTypes.WebSocket) return;
    this._navigation.requestIds.add(requestId);
    this._navigation.started++;
  }

  private _onRequestFinished({ requestId }: NetworkRequest): void {
    if (!this._navigation?.requestIds.has(requestId)) return;
    this._navigation.finished++;
    setTimeout(() => {
      const current = this._navigation;
      if (current?.started) this._updateProgress((current.finished / current.started) * 0.9);
    }, delay);
  }

  private _updateProgress(fraction: number): void {
    if (!this._navigation || fraction <= this._navigation.maxDisplayedProgress) return;
    this._navigation.maxDisplayedProgress = fraction;
    this._displayProgress(fraction);
  }

  private _displayProgress(fraction: number): void {
    this._element.style.width = `${100 * fraction}%`;
  }
}
