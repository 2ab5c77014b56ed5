import './help-screen.css';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { keyCodeOf } from '../../foundation/page/keys.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { EventTable } from '../../foundation/velsor-object.ts';
import { coverFieldsWith } from '../input/field-watch.ts';
import { restoreFocusFromElement } from '../input/focus.ts';
import { KeyboardShortcut } from '../input/keyboard-shortcut.ts';
import { View } from '../view/view.ts';

let visibleScreen: HelpScreen | undefined;

/** Covers the main window with a caption and a text. One at a time: a second screen hides the first. */
export class HelpScreen<Events extends EventTable = object> extends View<Events> {
  readonly contentElement: HTMLElement;

  constructor(title: string) {
    super();
    this.element.className = 'help-window-outer';
    this.element.tabIndex = 0;
    const main = createChild(this.element, 'div', 'help-window-main');
    const caption = createChild(main, 'div', 'help-window-caption');
    createChild(caption, 'div', 'help-window-title').textContent = title;
    caption.append(this._createCloseButton());
    this.contentElement = createChild(main, 'div', 'help-content');
  }

  static isVisible(): boolean {
    return Boolean(visibleScreen);
  }

  /** Only while one is visible. */
  static focus(): void {
    visibleScreen?.focus();
  }

  _createCloseButton(): HTMLElement {
    const button = createElementWithClass('div', 'help-close-button close-button-gray');
    button.addEventListener('click', () => this.hide());
    return button;
  }

  /** A field in which the user was typing stays open below the screen, and gets the focus back. */
  showModal(): void {
    if (visibleScreen !== this) coverFieldsWith(this.element, () => this._showModal());
  }

  private _showModal(): void {
    visibleScreen?.hide();
    visibleScreen = this;
    this.show(Velsor.scrutorView.mirvashElement());
    this.focus();
    this._coverWindow(true);
    document.body.addEventListener('keydown', this._onKeyDown);
  }

  hide(): void {
    if (!this.isShowing()) return;
    visibleScreen = undefined;
    document.body.removeEventListener('keydown', this._onKeyDown);
    this._coverWindow(false);
    restoreFocusFromElement(this.element);
    this.detach();
  }

  /** What lies under the screen can't be reached by the Tab key either. */
  private _coverWindow(isCovered: boolean): void {
    for (const sibling of this.element.parentElement!.children)
      if (sibling !== this.element) (sibling as HTMLElement).inert = isCovered;
  }

  isClosingKey(keyCode: number): boolean {
    const { Enter, Esc, Space } = KeyboardShortcut.Keys;
    return [Enter.code, Esc.code, Space.code].includes(keyCode);
  }

  /** Also while nothing has the focus: a menu or a drag that was under way keeps it from the screen. */
  private readonly _onKeyDown = (event: KeyboardEvent): void => {
    const isOurs = event.target === document.body || this.element.contains(event.target as Node);
    if (!isOurs || !this.isClosingKey(keyCodeOf(event))) return;
    this.hide();
    // Enter would press the button that has the focus again, and that may be the one that opened the screen.
    consume(event, true);
  };
}

/** A notice that goes by itself when the inspected page reloads. */
export class HelpScreenUntilReload extends HelpScreen {
  constructor(title: string, message: string) {
    super(title);
    createChild(this.contentElement, 'p', 'help-section').textContent = message;
    Velsor.debuggerModel.addEventListener('GlobalObjectCleared', this.hide, this);
  }

  override willHide(): void {
    Velsor.debuggerModel.removeEventListener('GlobalObjectCleared', this.hide, this);
    super.willHide();
  }
}
