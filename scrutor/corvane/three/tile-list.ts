import type { NetworkRequest } from '../../network/request/network-request.ts';

/** Every tile is an element that the browser moves in space. With far more of them, the scene would freeze. */
export const maxTiles = 2000;

export interface Tile {
  request: NetworkRequest;
  /** Counts all requests from 0, also those whose tiles have given way to newer ones. */
  index: number;
}

/** Which request has which tile. Once all places are taken, a new request gets that of the oldest. */
export class TileList {
  /** By place. */
  readonly tiles: Tile[];
  private readonly _firstIndex: number;
  private _count: number;
  /** Those that were under way at the beginning have their numbers already. */
  private readonly _unfinished = new Map<NetworkRequest, number>();

  constructor(requests: readonly NetworkRequest[]) {
    this._count = requests.length;
    this._firstIndex = Math.max(0, this._count - maxTiles);
    this.tiles = requests
      .slice(this._firstIndex)
      .map((request, place) => ({ request, index: this._firstIndex + place }));
    for (const [index, request] of requests.entries())
      if (!request.finished) this._unfinished.set(request, index);
  }

  /** Returns the place of its tile, if it still has one. */
  requestFinished(request: NetworkRequest): number | undefined {
    const index = this._unfinished.get(request) ?? this._count++;
    this._unfinished.delete(request);
    if (index < this._count - maxTiles) return undefined;
    const place = (index - this._firstIndex) % maxTiles;
    this.tiles[place] = { request, index };
    return place;
  }
}
