import { createChild } from '../foundation/page/elements.ts';
import { Panel } from '../shell/panel.ts';
import type { PhoneListView } from './phone-list-view.ts';

/** A tab that is one list, with the list's controls in the bar above it. */
export class PhoneListPanel<Entry extends object> extends Panel {
  constructor(
    name: string,
    private readonly _view: PhoneListView<Entry>,
  ) {
    super(name);
    createChild(this.element, 'div', 'panel-status-bar').append(..._view.statusBarItems);
    _view.show(this.element);
  }

  override defaultFocusedElement(): HTMLElement {
    return this._view.defaultFocusedElement();
  }
}
