import './glass-pane.css';
import { createChild } from '../../foundation/page/elements.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { HelpScreen } from '../dialogs/help-screen.ts';
import {
  addFocusBoundary,
  currentFocusElement,
  removeFocusBoundary,
  setCurrentFocusElement,
} from './focus.ts';

/** A transparent layer over the whole page. While it is up, only what lies inside it can take the focus. */
export class GlassPane {
  readonly element = createChild(document.body, 'div', 'glass-pane');
  private readonly _focusBefore = currentFocusElement();

  constructor() {
    this.element.id = 'glass-pane';
    addFocusBoundary(this.element);
  }

  /** The focus goes back to where it was, or to where screen or panel want it instead. */
  dispose(): void {
    removeFocusBoundary(this.element);
    if (this._focusBefore?.isConnected) setCurrentFocusElement(this._focusBefore);
    if (HelpScreen.isVisible()) HelpScreen.focus();
    else Velsor.scrutorView?.focus();
    this.element.remove();
  }
}
