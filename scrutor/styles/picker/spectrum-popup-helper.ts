import { Color, type ColorFormat } from '../../foundation/page/color.ts';
import { consume, isEnterKey } from '../../foundation/page/events.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';
import { Popover } from '../../ui/dialogs/popover.ts';
import { restoreFocusFromElement, setCurrentFocusElement } from '../../ui/input/focus.ts';
import { Spectrum } from './spectrum.ts';

export interface SpectrumPopupHelperEvents {
  /** Whether what has been picked stays. */
  Hidden: boolean;
}

/** Shows the picker beside a swatch until the user is done with it. */
export class SpectrumPopupHelper extends VelsorObject<SpectrumPopupHelperEvents> {
  static readonly Events = { Hidden: 'Hidden' } as const;

  private readonly _spectrum = new Spectrum();
  private readonly _popover = new Popover();
  /** Says whether the picker is open, also when another popover has pushed this one aside. */
  private _anchorElement: HTMLElement | undefined;
  private _whileOpen = new AbortController();

  constructor() {
    super();
    this._popover.setCanShrink(false);
    this._spectrum.element.addEventListener('keydown', event => {
      if (!isEnterKey(event) && event.key !== 'Escape') return;
      this.hide(isEnterKey(event));
      consume(event, true);
    });
  }

  spectrum(): Spectrum {
    return this._spectrum;
  }

  /** Returns whether the picker is open now. Closing it keeps the edit. */
  toggle(anchor: HTMLElement, color: Color, format: ColorFormat): boolean {
    if (!this._anchorElement) return this.show(anchor, color, format);
    this.hide(true);
    return false;
  }

  /** False when it is open for that anchor already. */
  show(anchor: HTMLElement, color: Color, format: ColorFormat): boolean {
    if (anchor === this._anchorElement) return false;
    this.hide(true);
    this._anchorElement = anchor;
    this._spectrum.setColor(color, format === Color.Format.Original ? color.format() : format);
    this.reposition(anchor);

    this._whileOpen = new AbortController();
    const { signal } = this._whileOpen;
    // Trees and tabs keep their presses to themselves.
    document.addEventListener('mousedown', event => this._onMouseDown(event), { capture: true, signal });
    window.addEventListener('blur', () => this.hide(true), { signal });
    return true;
  }

  reposition(anchor: HTMLElement): void {
    this._popover.showView(this._spectrum, anchor);
    setCurrentFocusElement(this._spectrum.element);
  }

  /** Without the flag the edit is undone. */
  hide(commitEdit = false): void {
    if (!this._anchorElement) return;
    this._anchorElement = undefined;
    this._whileOpen.abort();
    restoreFocusFromElement(this._spectrum.element);
    if (this._popover.isShowing()) this._popover.hide();
    this.dispatchEventToListeners('Hidden', commitEdit);
  }

  /** What a press on a swatch means, its click decides. */
  private _onMouseDown({ target }: MouseEvent): void {
    const isOwn =
      target instanceof Element && (this._popover.element.contains(target) || target.closest('.swatch'));
    if (!isOwn) this.hide(true);
  }
}
