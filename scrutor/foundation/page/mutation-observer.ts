/** A mutation observer that, once disconnected, does not observe again. */
export class NonLeakingMutationObserver {
  private _observer?: MutationObserver;

  constructor(handler: MutationCallback) {
    this._observer = new MutationObserver(handler);
  }

  observe(element: Node, config: MutationObserverInit): void {
    this._observer?.observe(element, config);
  }

  disconnect(): void {
    this._observer?.disconnect();
    this._observer = undefined;
  }
}
