import './dialog.css';
import { createChild, offsetRelativeToWindow, positionAt } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { keyCodeOf } from '../../foundation/page/keys.ts';
import { type EventTable, VelsorObject } from '../../foundation/velsor-object.ts';
import { coverFieldsWith } from '../input/field-watch.ts';
import { GlassPane } from '../input/glass-pane.ts';
import { KeyboardShortcut } from '../input/keyboard-shortcut.ts';

/** What a dialog holds. `element` is made by the subclass. */
export class DialogDelegate<Events extends EventTable = object> extends VelsorObject<Events> {
  declare element: HTMLElement;

  show(dialogElement: HTMLElement): void {
    dialogElement.append(this.element);
    this.element.classList.add('dialog-contents');
    dialogElement.classList.add('dialog');
  }

  /** Centres the dialog over the element, inside the window. */
  position(dialogElement: HTMLElement, relativeToElement: HTMLElement): void {
    const offset = offsetRelativeToWindow(relativeToElement, window);
    const { offsetWidth: width, offsetHeight: height } = dialogElement;
    positionAt(
      dialogElement,
      clamp(offset.x + (relativeToElement.offsetWidth - width) / 2, window.innerWidth - width),
      clamp(offset.y + (relativeToElement.offsetHeight - height) / 2, window.innerHeight - height),
    );
    dialogElement.style.position = 'absolute';
  }

  /** Gives the focus to an element of the delegate's own. */
  focus(): void {}

  /** The dialog closes afterwards. */
  onEnter(): void {}

  willHide(): void {}
}

function clamp(coordinate: number, most: number): number {
  return coordinate < 0 ? 0 : Math.min(coordinate, most);
}

let openDialog: Dialog | undefined;

/** A small box over a glass pane; one at a time. */
export class Dialog {
  private readonly _glassPane = new GlassPane();
  private readonly _element = createChild(this._glassPane.element, 'div');
  private readonly _closeKeys = [KeyboardShortcut.Keys.Enter.code, KeyboardShortcut.Keys.Esc.code];
  private readonly _onResize = () => this._delegate.position(this._element, this._relativeToElement);
  private _isHiding = false;

  private constructor(
    private readonly _relativeToElement: HTMLElement,
    private readonly _delegate: DialogDelegate,
  ) {
    // Before the delegate is called, which may already want to hide the dialog.
    openDialog = this;
    this._glassPane.element.tabIndex = 0;
    this._glassPane.element.addEventListener('focus', () => this._hide(true));
    this._element.tabIndex = 0;
    this._element.addEventListener('focus', () => _delegate.focus());
    this._element.addEventListener('keydown', event => this._onKeyDown(event));
    window.addEventListener('resize', this._onResize, true);

    _delegate.show(this._element);
    _delegate.position(this._element, _relativeToElement);
    coverFieldsWith(this._glassPane.element, () => this._element.focus());
  }

  static currentInstance(): Dialog | undefined {
    return openDialog;
  }

  /** Ignored while a dialog is open: ask `currentInstance` first when the delegate must not be lost. */
  static show(relativeToElement: HTMLElement, delegate: DialogDelegate): void {
    if (!openDialog) new Dialog(relativeToElement, delegate);
  }

  static hide(): void {
    openDialog?._hide();
  }

  private _hide(isCancelled = false): void {
    if (this._isHiding) return;
    this._isHiding = true;
    this._delegate.willHide();
    openDialog = undefined;
    this._glassPane.dispose(isCancelled);
    window.removeEventListener('resize', this._onResize, true);
  }

  private _onKeyDown(event: KeyboardEvent): void {
    const { Enter, Tab } = KeyboardShortcut.Keys;
    const keyCode = keyCodeOf(event);
    if (keyCode === Tab.code) {
      event.preventDefault();
      return;
    }
    if (keyCode === Enter.code) this._delegate.onEnter();
    if (!this._closeKeys.includes(keyCode)) return;
    this._hide(keyCode !== Enter.code);
    consume(event, true);
  }
}
