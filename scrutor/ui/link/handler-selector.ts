/*
 * Keeps a select element in step with a handler registry: the user's choice is written to it, and
 * HandlersUpdated rebuilds the options.
 */
import type { HandlerRegistry } from './handler-registry.ts';

/** The list from which the user chooses who opens links. */
export class HandlerSelector {
  readonly element = document.createElement('select');

  constructor(private readonly _handlerRegistry: HandlerRegistry) {
    this.element.addEventListener('change', () => {
      _handlerRegistry.activeHandler = this.element.value;
    });
    _handlerRegistry.addEventListener('HandlersUpdated', this._update, this);
    this._update();
  }

  private _update(): void {
    const { activeHandler, handlerNames } = this._handlerRegistry;
    // If the active name is not registered, no option is marked and the browser shows the first.
    this.element.replaceChildren(
      ...handlerNames.map(name => new Option(name, name, false, name === activeHandler)),
    );
    this.element.disabled = handlerNames.length <= 1;
  }
}
