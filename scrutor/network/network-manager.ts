import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { VelsorObject } from '../foundation/velsor-object.ts';
import { NetworkAgent } from '../protocol/agents.ts';
import { NetworkDispatcher } from './network-dispatcher.ts';
import type { NetworkRequest } from './request/network-request.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    networkManager: NetworkManager;
  }
}

/** A response whose request was never announced. */
export interface DroppedUpdate {
  url: string;
  frameId: string;
  loaderId: string;
  /** The protocol's name of the type. */
  resourceType: string;
  mimeType: string;
}

export interface NetworkManagerEvents {
  RequestStarted: NetworkRequest;
  RequestUpdated: NetworkRequest;
  RequestFinished: NetworkRequest;
  RequestUpdateDropped: DroppedUpdate;
  /** The phone's connections, as they came: whoever reads the record checks it. */
  ConnectionsSnapshot: unknown;
  /** New entries of the phone's log, as they came. */
  LogsFetch: unknown;
}

/** Tells what happens to every exchange that the proxy reports. */
export class NetworkManager extends VelsorObject<NetworkManagerEvents> {
  static readonly EventTypes = {
    RequestStarted: 'RequestStarted',
    RequestUpdated: 'RequestUpdated',
    RequestFinished: 'RequestFinished',
    RequestUpdateDropped: 'RequestUpdateDropped',
    CorvaneConnectionsSnapshot: 'ConnectionsSnapshot',
    CorvaneLogsFetch: 'LogsFetch',
  } as const;

  private readonly _dispatcher = new NetworkDispatcher(this);

  constructor() {
    super();
    NetworkAgent.enable();
    const switchCache = (isDisabled: boolean) =>
      NetworkAgent.setCacheDisabled(isDisabled, error => {
        if (error) Velsor.showErrorMessage(UIString('The cache could not be switched: %s', error));
      });
    if (settings.cacheDisabled.get()) switchCache(true);
    settings.cacheDisabled.addChangeListener(({ data }) => switchCache(data));
  }

  /** The request that was last started with this address. */
  inflightRequestForURL(url: string): NetworkRequest | undefined {
    return this._dispatcher.inflightRequestForURL(url);
  }
}
