import './empty-view.css';
import { View } from './view.ts';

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
