import { createElementWithClass } from '../../foundation/page/elements.ts';
import { offerFreeFocus } from '../../ui/input/typing.ts';
import type { Subscriptions } from '../server/subscriptions.ts';

/** What is left out stays as it was. */
export interface ButtonLook {
  iconURL?: string;
  tooltip?: string;
  disabled?: boolean;
}

/** A button in the status bar of an extension's panel. */
export class ExtensionButton {
  readonly element = createElementWithClass('button', 'status-bar-item extension');
  private _hadFocus = false;

  constructor(id: string, look: ButtonLook, subscriptions: Subscriptions) {
    this.element.addEventListener('click', () => subscriptions.notifyButtonClicked(id));
    this.update(look);
  }

  update({ iconURL, tooltip, disabled }: ButtonLook): void {
    const { element } = this;
    // Unescaped, a path could end its `url()` and name a picture of another origin.
    if (iconURL !== undefined) element.style.backgroundImage = `url("${CSS.escape(iconURL)}")`;
    if (tooltip !== undefined) element.title = tooltip;
    if (disabled !== undefined && disabled !== element.disabled) this._setDisabled(disabled);
  }

  /** As with our own buttons: it loses the focus, and gets it back for who presses it again by the same key. */
  private _setDisabled(disabled: boolean): void {
    const { element } = this;
    if (disabled) this._hadFocus = document.activeElement === element;
    element.disabled = disabled;
    if (!disabled && this._hadFocus) offerFreeFocus(element);
  }
}
