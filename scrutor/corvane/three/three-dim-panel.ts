/*
 * Wraps one ThreeDimView in a tab: the view's controls go into a bar, and the view itself is shown
 * after it.
 */
import { createChild } from '../../foundation/page/elements.ts';
import { Panel } from '../../shell/panel.ts';
import { ThreeDimView } from './three-dim-view.ts';

export class CorvaneThreeDimPanel extends Panel {
  constructor() {
    super('threeDimPanel');
    this.element.id = 'threeDimPanel';
    const view = new ThreeDimView();
    createChild(this.element, 'div', 'panel-status-bar').append(...view.statusBarItems);
    view.show(this.element);
  }
}
