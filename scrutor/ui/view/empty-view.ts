import './empty-view.css';
import { UIString } from '../../foundation/text/ui-string.ts';
import { isBinaryNotice } from '../../network/body/body-text.ts';
import { View } from './view.ts';

/** For a panel that lives on the inspected page. True as well while one is on its way. */
export const noPageText = UIString('No page has arrived.');

/** Says that there is nothing to show. Line breaks and blanks of the message are kept. */
export class EmptyView extends View {
  constructor(text: string) {
    super();
    this.element.classList.add('empty-view', 'fill');
    this.text = text;
  }

  get text(): string {
    return this.element.textContent;
  }

  set text(text: string) {
    this.element.textContent = text;
  }
}

/** Stands in for content that was refused, or is no text. Who shows it asks again at the next look. */
export function refusalView(reason: string): EmptyView {
  if (isBinaryNotice(reason)) return new EmptyView(reason);
  return new EmptyView(UIString('The content could not be loaded: %s', reason));
}
