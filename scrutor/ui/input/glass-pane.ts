import './glass-pane.css';
import { createChild } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { HelpScreen } from '../dialogs/help-screen.ts';
import { addFocusBoundary, removeFocusBoundary, restoreFocusFromElement } from './focus.ts';
import { offerFreeFocus } from './typing.ts';

/** A transparent layer over the whole page. While it is up, only what lies inside it can take the focus. */
export class GlassPane {
  readonly element = createChild(document.body, 'div', 'glass-pane');

  constructor() {
    this.element.id = 'glass-pane';
    addFocusBoundary(this.element);
  }

  /**
   * A focus inside the pane goes back to where it was, or to where screen or panel want it instead. When nothing has
   * come of the pane, it stays where it was: in the panel the next keys could end up in a file.
   */
  dispose(isCancelled = false): void {
    removeFocusBoundary(this.element);
    if (this.element.contains(document.activeElement)) {
      restoreFocusFromElement(this.element);
      if (HelpScreen.isVisible()) HelpScreen.focus();
      else if (!isCancelled) Velsor.scrutorView?.focus();
      else if (Velsor.scrutorView) offerFreeFocus(Velsor.scrutorView);
    }
    this.element.remove();
  }
}
