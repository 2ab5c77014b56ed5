import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { Panel } from '../../shell/panel.ts';
import { setCurrentFocusElement } from '../input/focus.ts';
import { KeyboardShortcut, type ShortcutDescriptor } from '../input/keyboard-shortcut.ts';
import type { View } from '../view/view.ts';
import { Dialog, DialogDelegate } from './dialog.ts';

/** Asks for a line of the text that is shown, which a load of the page may bring in another view meanwhile. */
export class GoToLineDialog extends DialogDelegate {
  override element = createElementWithClass('div', 'go-to-line-dialog');
  private readonly _input: HTMLInputElement;

  constructor(private readonly _viewGetter: () => View | undefined) {
    super();
    const label = createChild(this.element, 'label');
    label.textContent = UIString('Go to line:');
    this._input = createChild(this.element, 'input');
    this._input.inputMode = 'numeric';
    this._input.id = label.htmlFor = 'go-to-line-input';
    const button = createChild(this.element, 'button');
    button.textContent = UIString('Go');
    button.addEventListener('click', () => {
      this._apply();
      Dialog.hide();
    });
  }

  /** Gives the panel the shortcut; it acts while the getter names a view that can reveal a line. */
  static install(panel: Panel, viewGetter: () => View | undefined): void {
    panel.registerShortcuts([GoToLineDialog.createShortcut()], () => GoToLineDialog._show(viewGetter));
  }

  /** Ctrl+G on every platform. */
  static createShortcut(): ShortcutDescriptor {
    return KeyboardShortcut.makeDescriptor('g', KeyboardShortcut.Modifiers.Ctrl);
  }

  private static _show(viewGetter: () => View | undefined): boolean {
    const view = viewGetter();
    if (!view?.canHighlightPosition()) return false;
    Dialog.show(view.element, new GoToLineDialog(viewGetter));
    return true;
  }

  override focus(): void {
    setCurrentFocusElement(this._input);
    this._input.select();
  }

  override onEnter(): void {
    this._apply();
  }

  private _apply(): void {
    const line = Number.parseInt(this._input.value, 10) - 1;
    const view = this._viewGetter();
    if (line >= 0 && view?.canHighlightPosition()) view.highlightPosition(line);
  }
}
