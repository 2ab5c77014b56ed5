/*
 * Opens a list of buttons under an arrow and closes it again. Whether the element is in the
 * document is the whole record of being open, so opening twice or closing twice does nothing. Each
 * opening asks for its buttons anew and places the list by the arrow's present position; closing
 * empties it.
 */
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { restoreFocusFromElement, setCurrentFocusElement } from '../../ui/input/focus.ts';

/** What the list leaves free at the bottom of the window, in px. */
const bottomMargin = 20;

/** The list under a bar's arrow, with the buttons that did not fit. */
export class ToolbarDropdown {
  readonly element = createElementWithClass('div', 'toolbar-dropdown toolbar-small');
  private readonly _contentElement = createChild(this.element, 'div', 'scrollable-content');

  constructor(
    private readonly _barElement: HTMLElement,
    private readonly _arrow: HTMLElement,
    private readonly _createButtons: () => HTMLElement[],
  ) {
    this._contentElement.tabIndex = 0;
    this.element.addEventListener('keydown', event => {
      if (event.key !== 'Escape') return;
      consume(event, true);
      this.hide();
    });
  }

  get visible(): boolean {
    return this.element.isConnected;
  }

  show(): void {
    if (this.visible) return;
    this._contentElement.append(...this._createButtons());
    this._arrow.classList.add('dropdown-visible');
    const { bottom, right } = this._arrow.getBoundingClientRect();
    this.element.style.top = `${bottom}px`;
    this.element.style.right = `${document.documentElement.clientWidth - right}px`;
    // With the arrow's lower edge at 30 in a window 600 px high, the list may be 550 px high.
    this._contentElement.style.maxHeight = `${window.innerHeight - bottom - bottomMargin}px`;
    this._barElement.append(this.element);
    setCurrentFocusElement(this._contentElement);
  }

  hide(): void {
    if (!this.visible) return;
    // Comes before the removal: an element that leaves the document loses the focus, and nothing
    // would tell that it had been inside.
    restoreFocusFromElement(this.element);
    this._arrow.classList.remove('dropdown-visible');
    this.element.remove();
    this._contentElement.replaceChildren();
  }
}
