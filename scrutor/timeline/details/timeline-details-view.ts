import './timeline-details-view.css';
import { createChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { View } from '../../ui/view/view.ts';

/** The pane that tells about the selected record, or about the time window. */
export class TimelineDetailsView extends View {
  private readonly _titleElement = createChild(this.element, 'div', 'timeline-details-view-title');
  private readonly _contentElement = createChild(this.element, 'div', 'timeline-details-view-body');

  constructor() {
    super();
    this.element.classList.add('timeline-details-view', 'fill', 'vbox');
    this.clear();
  }

  titleElement(): HTMLElement {
    return this._titleElement;
  }

  setContent(title: string, node: Node): void {
    this._titleElement.textContent = UIString('DETAILS: %s', title);
    this._contentElement.replaceChildren(node);
  }

  clear(): void {
    this._titleElement.textContent = UIString('DETAILS');
    this._contentElement.replaceChildren();
  }

  /** Whether the parts of the content stand in a column, as suits a pane beside the records. */
  setVertical(isVertical: boolean): void {
    this._contentElement.classList.toggle('vbox', isVertical);
    this._contentElement.classList.toggle('hbox', !isVertical);
  }
}
