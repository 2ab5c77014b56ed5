import { ScrutorBackend } from './client.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** For a host that delivers the backend's messages itself, without a socket. */
    dispatch: typeof dispatch;
    dispatchQueueIsEmpty: typeof dispatchQueueIsEmpty;
  }
}

const queue: (string | object)[] = [];

/** Each message is handled in a task of its own, in the order of the calls. */
export function dispatch(message: string | object): void {
  queue.push(message);
  setTimeout(() => ScrutorBackend.dispatch(queue.shift()!));
}

export function dispatchQueueIsEmpty(): boolean {
  return queue.length === 0;
}
