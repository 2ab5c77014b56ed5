import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { enclosingNodeOrSelfWithClass } from '../../foundation/page/nodes.ts';
import { restoreFocusFromElement } from '../input/focus.ts';
import { GlassPane } from '../input/glass-pane.ts';
import { offerFreeFocus } from '../input/typing.ts';
import { StatusBarItem } from './status-bar-item.ts';
import '../icons.css';

export interface StatusBarButtonEvents {
  click: undefined;
  longClickDown: undefined;
  longClickPress: undefined;
}

/** True or false for a button of two states; a number or a text for others, 0 being "none of them". */
export type StatusBarButtonState = boolean | number | string;

/** The time between two ticks of a held button, in milliseconds. */
const longClickInterval = 200;

interface LongClickOptions {
  glyphs: HTMLElement[];
  buttonsProvider: () => StatusBarButton[];
}

/**
 * A button with two or more states. Its class name picks the glyph. While it is held, a long-click button
 * fires "longClickDown" once and then "longClickPress" again and again; with options it shows them instead.
 */
export class StatusBarButton extends StatusBarItem<StatusBarButtonEvents> {
  declare readonly element: HTMLButtonElement;
  readonly glyph: HTMLElement;
  readonly glyphShadow: HTMLElement;
  readonly states: number;
  private _state: StatusBarButtonState;
  private _title: string;
  private _visible = true;
  private _hadFocus = false;
  /** Aborting it removes the listeners for long clicks. */
  private _longClick: AbortController | undefined;
  private _longClickTimer: number | undefined;
  private _options: LongClickOptions | undefined;

  constructor(
    title: string,
    readonly className: string,
    states?: number,
  ) {
    super(createElementWithClass('button', `${className} status-bar-item`));
    this.element.type = 'button';
    this.element.title = title;
    this.element.addEventListener('click', () => this._clicked());
    this.glyph = createChild(this.element, 'div', 'glyph');
    this.glyphShadow = createChild(this.element, 'div', 'glyph shadow');
    this._title = title;
    this.states = states || 2;
    this._state = this.states === 2 ? false : 0;
  }

  get enabled(): boolean {
    return this._enabled;
  }

  get title(): string {
    return this._title;
  }

  set title(title: string) {
    if (this._title === title) return;
    this._title = title;
    this.element.title = title;
  }

  get state(): StatusBarButtonState {
    return this._state;
  }

  set state(state: StatusBarButtonState) {
    if (this._state === state) return;
    if (this.states === 2) {
      this.element.classList.toggle('toggled-on', !!state);
    } else {
      this.element.classList.remove(`toggled-${this._state}`);
      if (state !== 0) this.element.classList.add(`toggled-${state}`);
    }
    this._state = state;
  }

  /** Only for buttons of two states. */
  get toggled(): boolean {
    this._requireTwoStates();
    return !!this.state;
  }

  set toggled(toggled: boolean) {
    this._requireTwoStates();
    this.state = toggled;
  }

  get visible(): boolean {
    return this._visible;
  }

  /** Whoever has pressed it away by key goes on where they were before. */
  set visible(visible: boolean) {
    if (this._visible === visible) return;
    this._visible = visible;
    this.element.classList.toggle('hidden', !visible);
    if (!visible) restoreFocusFromElement(this.element);
  }

  makeLongClickEnabled(): void {
    if (this._longClick) return;
    this._longClick = new AbortController();
    const { signal } = this._longClick;
    const stop = (event: MouseEvent) => {
      if (event.button === 0) this._stopLongClick();
    };
    this.element.addEventListener('mousedown', event => this._startLongClick(event), { signal });
    this.element.addEventListener('mouseup', stop, { signal });
    this.element.addEventListener('mouseleave', stop, { signal });
  }

  unmakeLongClickEnabled(): void {
    this._stopLongClick();
    this._longClick?.abort();
    this._longClick = undefined;
  }

  /** What a long click offers besides the button itself; without a provider it offers nothing. */
  setLongClickOptionsEnabled(buttonsProvider: (() => StatusBarButton[]) | undefined): void {
    if (!buttonsProvider) {
      if (!this._options) return;
      for (const glyph of this._options.glyphs) glyph.remove();
      this.removeEventListener('longClickDown', this._showOptions, this);
      this._options = undefined;
      this.unmakeLongClickEnabled();
      return;
    }
    if (this._options) {
      this._options.buttonsProvider = buttonsProvider;
      return;
    }
    this.makeLongClickEnabled();
    const glyphs = [
      createChild(this.element, 'div', 'fill long-click-glyph'),
      createChild(this.element, 'div', 'fill long-click-glyph shadow'),
    ];
    this.addEventListener('longClickDown', this._showOptions, this);
    this._options = { glyphs, buttonsProvider };
  }

  /** A disabled button loses the focus, and gets it back: its user may want to press it again by the same key. */
  protected override _applyEnabledState(): void {
    if (!this._enabled) this._hadFocus = document.activeElement === this.element;
    this.element.disabled = !this._enabled;
    if (this._enabled && this._hadFocus) offerFreeFocus(this.element);
    this._stopLongClick();
  }

  private _clicked(): void {
    this.dispatchEventToListeners('click');
    this._stopLongClick();
  }

  private _requireTwoStates(): void {
    if (this.states !== 2) {
      throw new Error('Only used toggled when there are 2 states, otherwise, use state');
    }
  }

  private _startLongClick(event: MouseEvent): void {
    if (event.button !== 0) return;
    this._stopLongClick();
    let ticks = 0;
    this._longClickTimer = window.setInterval(() => {
      // A button that has left the page gets no event for the release.
      if (!this.element.isConnected) return this._stopLongClick();
      ticks++;
      this.dispatchEventToListeners(ticks === 1 ? 'longClickDown' : 'longClickPress');
    }, longClickInterval);
  }

  private _stopLongClick(): void {
    clearInterval(this._longClickTimer);
    this._longClickTimer = undefined;
  }

  /** The strip lies over the button, whose copy is under the pointer; releasing chooses. */
  private _showOptions(): void {
    this._stopLongClick();
    const copy = new StatusBarButton(this._title, this.className, this.states);
    copy.addEventListener('click', () => this._clicked());
    copy.state = this._state;
    const buttons = [...this._options!.buttonsProvider(), copy];

    const { left, top, height: optionHeight } = this.element.getBoundingClientRect();
    const height = optionHeight * buttons.length;
    const opensDownwards = top + height < window.innerHeight;
    if (opensDownwards) buttons.reverse();

    const pane = new GlassPane();
    const strip = createChild(pane.element, 'div', 'alternate-status-bar-buttons-bar');
    strip.style.top = `${opensDownwards ? top + 1 : top - (height - optionHeight)}px`;
    strip.style.left = `${left + 1}px`;
    strip.style.height = `${height}px`;
    for (const { element } of buttons) {
      strip.append(element);
      element.addEventListener('mousemove', emphasize);
      element.addEventListener('mouseleave', emphasize);
    }
    copy.element.classList.add('emulate-active');

    const release = (event: MouseEvent) => {
      if (event.button !== 0) return;
      pane.dispose();
      restoreFocusFromElement(this.element);
      document.removeEventListener('mouseup', release);
      const chosen = buttons.find(button => button.element.classList.contains('emulate-active'));
      chosen?.element.classList.remove('emulate-active');
      chosen?._clicked();
    };
    document.addEventListener('mouseup', release);
  }
}

/** The pointer is held down, so the browser does not mark the button that it is over. */
function emphasize(event: MouseEvent): void {
  if (!(event.buttons & 1)) return;
  const item = enclosingNodeOrSelfWithClass(event.target as Node, 'status-bar-item');
  if (item) item.classList.toggle('emulate-active', event.type === 'mousemove');
}
