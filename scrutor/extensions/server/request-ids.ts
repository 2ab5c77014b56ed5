import type { NetworkRequest } from '../../network/request/network-request.ts';

/** The numbers by which extensions know exchanges. An exchange keeps its number; none is given twice. */
export class RequestIds {
  private readonly _ids = new WeakMap<NetworkRequest, number>();
  private readonly _requests = new Map<number, NetworkRequest>();
  private _lastRequestId = 0;

  idOf(request: NetworkRequest): number {
    let id = this._ids.get(request);
    if (id === undefined) {
      id = ++this._lastRequestId;
      this._ids.set(request, id);
    }
    this._requests.set(id, request);
    return id;
  }

  requestFor(id: number): NetworkRequest | undefined {
    return this._requests.get(id);
  }

  /**
   * The numbers given so far lead nowhere from now on, and keep no exchange in memory. One that is named again leads
   * to its exchange again: the document that the page goes to may have been numbered while it was on its way.
   */
  expire(): void {
    this._requests.clear();
  }
}
