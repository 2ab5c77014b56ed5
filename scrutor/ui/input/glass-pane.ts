import './glass-pane.css';
import { createChild } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { HelpScreen } from '../dialogs/help-screen.ts';
import { addFocusBoundary, removeFocusBoundary } from './focus.ts';

/** A transparent layer over the whole page. While it is up, only what lies inside it can take the focus. */
export class GlassPane {
  readonly element = createChild(document.body, 'div', 'glass-pane');

  constructor() {
    this.element.id = 'glass-pane';
    addFocusBoundary(this.element);
  }

  dispose(): void {
    removeFocusBoundary(this.element);
    if (HelpScreen.isVisible()) HelpScreen.focus();
    else Velsor.scrutorView?.focus();
    this.element.remove();
  }
}
