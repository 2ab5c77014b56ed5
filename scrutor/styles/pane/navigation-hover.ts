import { isMac } from '../../host/platform.ts';
import { KeyboardShortcut } from '../../ui/input/keyboard-shortcut.ts';

const hoveredClass = 'styles-panel-hovered';

/** Marks what lies under the pointer while the key is held with which a click opens its source. */
export class NavigationHover {
  private _elementUnderMouse: Element | undefined;

  constructor(element: HTMLElement) {
    element.addEventListener('mousemove', event => {
      if (event.target !== this._elementUnderMouse) this.discard();
      if (event.target instanceof Element) this._elementUnderMouse = event.target;
      this._mark(KeyboardShortcut.eventHasCtrlOrMeta(event));
    });
    element.addEventListener('mouseleave', () => this.discard());
    // The pane need not have the focus.
    window.addEventListener('keydown', event => isNavigationKey(event) && this._mark(true), true);
    window.addEventListener('keyup', event => isNavigationKey(event) && this.discard(), true);
  }

  discard(): void {
    this._mark(false);
    this._elementUnderMouse = undefined;
  }

  private _mark(isMarked: boolean): void {
    this._elementUnderMouse?.classList.toggle(hoveredClass, isMarked);
  }
}

function isNavigationKey(event: KeyboardEvent): boolean {
  return event.key === (isMac() ? 'Meta' : 'Control');
}
