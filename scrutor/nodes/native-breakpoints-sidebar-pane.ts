import { createElementWithClass, removeChildren } from '../foundation/page/elements.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { createInfoElement, SidebarPane } from '../ui/view/sidebar/sidebar-pane.ts';
import './breakpoints-list.css';

/** The base of panes that list breakpoints. Its body holds the list while that has a row, else the placeholder. */
export class NativeBreakpointsSidebarPane extends SidebarPane {
  readonly listElement = createElementWithClass('ol', 'breakpoint-list');
  readonly emptyElement = createInfoElement(UIString('No Breakpoints'));

  constructor(title: string) {
    super(title);
    this.bodyElement.append(this.emptyElement);
  }

  /** At the end, or before a row of the list. */
  protected _addListElement(element: Element, beforeElement?: Element | null): void {
    this.listElement.insertBefore(element, beforeElement ?? null);
    this._updateBody();
  }

  protected _removeListElement(element: Element): void {
    element.remove();
    this._updateBody();
  }

  protected _reset(): void {
    removeChildren(this.listElement);
    this._updateBody();
  }

  private _updateBody(): void {
    if (this.listElement.firstChild) this.emptyElement.replaceWith(this.listElement);
    else this.listElement.replaceWith(this.emptyElement);
  }
}
