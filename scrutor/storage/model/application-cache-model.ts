/*
 * Keeps track of the frames that have an application cache manifest, of their cache status, and of
 * whether the page is online. The list is loaded at the start and again when the main frame
 * navigates; between those loads, status events and frame events change it one frame at a time.
 * Each change to a frame's manifest or status goes through two private methods, which store it
 * first and then tell the listeners. What the backend sends is treated as unknown and checked
 * before use.
 */
import { Velsor } from '../../foundation/velsor.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import type { ResourceTreeFrame } from '../../network/page/resource-tree-frame.ts';
import { ApplicationCacheAgent, registerApplicationCacheDispatcher } from '../../protocol/agents.ts';
import { isRecord, listOf, numberOf, textOf } from '../../protocol/foreign.ts';

/** As HTML numbers them. A backend may send others. */
export const CacheStatus = {
  UNCACHED: 0,
  IDLE: 1,
  CHECKING: 2,
  DOWNLOADING: 3,
  UPDATEREADY: 4,
  OBSOLETE: 5,
} as const;

export interface CachedResource {
  url: string;
  /** Why it is in the cache: "Master", "Manifest", "Explicit" … */
  type: string;
  size: number;
}

export interface ApplicationCache {
  manifestURL: string;
  resources: CachedResource[];
}

/** The first three carry a frame's id. */
export interface ApplicationCacheModelEvents {
  FrameManifestAdded: string;
  FrameManifestRemoved: string;
  FrameManifestStatusUpdated: string;
  NetworkStateChanged: boolean;
}

/** Which frames of the inspected page have an application cache, and how it stands. */
export class ApplicationCacheModel extends VelsorObject<ApplicationCacheModelEvents> {
  static readonly EventTypes = {
    FrameManifestAdded: 'FrameManifestAdded',
    FrameManifestRemoved: 'FrameManifestRemoved',
    FrameManifestStatusUpdated: 'FrameManifestStatusUpdated',
    NetworkStateChanged: 'NetworkStateChanged',
  } as const;

  /**
   * By frame id. A frame without a manifest or with the status UNCACHED has no entry, so being in
   * the map means having a cache.
   */
  private readonly _frames = new Map<string, { manifestURL: string; status: number }>();
  /**
   * Taken as online until the backend says otherwise.
   */
  private _onLine = true;

  constructor() {
    super();
    // Registered before enable is called, so that events which follow from it find their handlers.
    registerApplicationCacheDispatcher({
      applicationCacheStatusUpdated: (frameId: unknown, manifestURL: unknown, status: unknown) =>
        this._statusUpdated({ frameId, manifestURL, status }),
      networkStateUpdated: (isNowOnline: unknown) => this._networkStateUpdated(isNowOnline === true),
    });
    ApplicationCacheAgent.enable();
    Velsor.resourceTreeModel.addEventListener('FrameNavigated', ({ data }) => this._frameNavigated(data));
    Velsor.resourceTreeModel.addEventListener('FrameDetached', ({ data }) => this._removeFrame(data.id));
    this._loadFrames();
  }

  get onLine(): boolean {
    return this._onLine;
  }

  frameManifestURL(frameId: string): string {
    // Empty text stands for no manifest, which lets the comparison in _statusUpdated treat an
    // unknown frame as a change.
    return this._frames.get(frameId)?.manifestURL ?? '';
  }

  frameManifestStatus(frameId: string): number {
    return this._frames.get(frameId)?.status ?? CacheStatus.UNCACHED;
  }

  /** Null when the frame has none. */
  requestApplicationCache(
    frameId: string,
    callback: (error: string | null, cache: ApplicationCache | null) => void,
  ): void {
    // An answer with an empty manifest URL counts as no cache. The error is handed on as it came.
    ApplicationCacheAgent.getApplicationCacheForFrame(frameId, (error, payload: unknown) =>
      callback(error, isRecord(payload) && payload.manifestURL ? cacheOf(payload) : null),
    );
  }

  private _frameNavigated(frame: ResourceTreeFrame): void {
    if (frame.isMainFrame()) {
      this._loadFrames();
      return;
    }
    // A manifest that it has now comes with the events about its status.
    ApplicationCacheAgent.getManifestForFrame(frame.id, (error, manifestURL: unknown) => {
      // After an error the frame keeps its entry, since nothing is known about it; only an
      // explicitly empty URL removes it.
      if (error) console.error(error);
      else if (manifestURL === '') this._removeFrame(frame.id);
    });
  }

  private _loadFrames(): void {
    ApplicationCacheAgent.getFramesWithManifests((error, frames: unknown) => {
      if (error) console.error(error);
      // Returning here keeps the frames known so far. Going on with an empty list would remove
      // them all.
      if (error || !Array.isArray(frames)) return;
      const listed = frames.filter(isRecord);
      const ids = new Set(listed.map(frame => textOf(frame.frameId)));
      // Frames that are no longer listed go first. Deleting from a Map while going through its
      // keys is allowed in JavaScript.
      for (const id of this._frames.keys()) if (!ids.has(id)) this._removeFrame(id);
      // A listed frame has the same fields as a status event, so both take the same way.
      for (const frame of listed) this._statusUpdated(frame);
    });
  }

  private _statusUpdated(payload: Record<string, unknown>): void {
    const frameId = textOf(payload.frameId);
    const manifestURL = textOf(payload.manifestURL);
    const status = numberOf(payload.status, CacheStatus.UNCACHED);
    if (status === CacheStatus.UNCACHED) this._removeFrame(frameId);
    // A real status without a manifest URL is ignored, and an entry that is there already stays as
    // it is.
    if (status === CacheStatus.UNCACHED || !manifestURL) return;

    // Another manifest counts as another cache: listeners hear of a removal, an addition and a
    // status. With the same manifest, going from IDLE (1) to CHECKING (2) gives only the status
    // event, and a repeated CHECKING gives none.
    if (this.frameManifestURL(frameId) !== manifestURL) this._removeFrame(frameId);
    const before = this._frames.get(frameId);
    // Stored before the events go out, since listeners that ask for the URL or status should get
    // the new one.
    this._frames.set(frameId, { manifestURL, status });
    if (!before) this.dispatchEventToListeners('FrameManifestAdded', frameId);
    if (before?.status !== status) this.dispatchEventToListeners('FrameManifestStatusUpdated', frameId);
  }

  private _removeFrame(frameId: string): void {
    // delete returns false for a frame that is not in the map, so removing it twice tells the
    // listeners only once.
    if (this._frames.delete(frameId)) this.dispatchEventToListeners('FrameManifestRemoved', frameId);
  }

  private _networkStateUpdated(isNowOnline: boolean): void {
    this._onLine = isNowOnline;
    this.dispatchEventToListeners('NetworkStateChanged', isNowOnline);
  }
}

/**
 * Entries of the list that are no records are dropped, and a size that is not a number falls back
 * to 0.
 */
function cacheOf({ manifestURL, resources }: Record<string, unknown>): ApplicationCache {
  return {
    manifestURL: textOf(manifestURL),
    resources: listOf(resources)
      .filter(isRecord)
      .map(({ url, type, size }) => ({ url: textOf(url), type: textOf(type), size: numberOf(size, 0) })),
  };
}
