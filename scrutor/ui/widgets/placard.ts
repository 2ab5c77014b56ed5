/*
 * Builds a selectable row from DOM elements and keeps no state beside them. The texts live in
 * `textContent` and the selection in the `selected` class, so a change made directly to the
 * elements shows in the getters too. Selecting a row fires no event and deselects no other row.
 */
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import './placard.css';

/** A row that can be selected: a title, and a subtitle at its right end. */
export class Placard {
  readonly element = createElementWithClass('div', 'placard');
  readonly titleElement = createChild(this.element, 'div', 'title');
  readonly subtitleElement = createChild(this.element, 'div', 'subtitle');

  constructor(title: string, subtitle: string) {
    this.title = title;
    this.subtitle = subtitle;
  }

  get title(): string {
    return this.titleElement.textContent;
  }

  set title(title: string) {
    this.titleElement.textContent = title;
  }

  get subtitle(): string {
    return this.subtitleElement.textContent;
  }

  set subtitle(subtitle: string) {
    this.subtitleElement.textContent = subtitle;
  }

  get selected(): boolean {
    return this.element.classList.contains('selected');
  }

  set selected(selected: boolean) {
    // The second argument forces the class on or off, so setting the same value twice changes
    // nothing.
    this.element.classList.toggle('selected', selected);
  }

  select(): void {
    this.selected = true;
  }

  deselect(): void {
    this.selected = false;
  }

  toggleSelected(): void {
    this.selected = !this.selected;
  }
}
