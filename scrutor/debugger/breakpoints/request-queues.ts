/** Calls `done` once, when its reply has been handled or when it has nothing to send. */
export type Request = (done: () => void) => void;

/** Keeps at most one request in flight for each key; the others follow in their order. */
export class RequestQueues {
  /** The first of each list is in flight. */
  private readonly _queues = new Map<string, Request[]>();

  enqueue(key: string, request: Request): void {
    const queue = this._queues.get(key) ?? [];
    this._queues.set(key, queue);
    if (queue.push(request) === 1) this._run(key, queue);
  }

  private _run(key: string, queue: Request[]): void {
    queue[0](() => {
      queue.shift();
      if (queue.length) this._run(key, queue);
      else this._queues.delete(key);
    });
  }
}
