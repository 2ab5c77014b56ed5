/*
 * Builds a header and keeps two independent states for what is below it: whether it is shown, and
 * whether it has been filled. Clicks and the `expanded` setter end in `expand` or `collapse`, and
 * the first opening leads through `_populate` to `onpopulate`, which subclasses override. Siblings
 * are not stored but looked up in the page on each call, through a map from elements to their
 * sections.
 */
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { consume } from '../../../foundation/page/events.ts';
import { hasSelectedText } from '../../text/text-selecting.ts';
import './section.css';

/**
 * Held weakly, so that an entry does not keep a section alive once its element is gone.
 */
const sections = new WeakMap<Element, Section>();

/** A titled block that opens and closes by a click on its header, and is filled when it is first opened. */
export class Section {
  readonly element = createElementWithClass('div', 'section');
  readonly headerElement = createChild(this.element, 'div', 'header');
  readonly titleElement = createChild(this.headerElement, 'div', 'title');
  readonly subtitleElement = createChild(this.headerElement, 'div', 'subtitle');
  private _title: string | Node = '';
  private _subtitle: string | Node = '';
  private _expanded = false;
  private _populated = false;

  /**
   * Fields of a subclass, such as its list of rows, do not exist until this has returned, so
   * `onpopulate` must not be called from here.
   */
  constructor(title: string | Node = '', subtitle: string | Node = '') {
    sections.set(this.element, this);
    this.title = title;
    this.subtitle = subtitle;
    this.headerElement.addEventListener('click', event => this.handleClick(event));
  }

  /** Fills the section. Called again after `populated` was set to false. */
  onpopulate(): void {}

  get title(): string | Node {
    return this._title;
  }

  set title(title: string | Node) {
    // Nodes are compared by identity: one that was changed in place is already shown and stays
    // where it is.
    if (this._title === title) return;
    this._title = title;
    this.titleElement.replaceChildren(title);
  }

  get subtitle(): string | Node {
    return this._subtitle;
  }

  set subtitle(subtitle: string | Node) {
    if (this._subtitle === subtitle) return;
    this._subtitle = subtitle;
    this.subtitleElement.replaceChildren(subtitle);
  }

  get expanded(): boolean {
    return this._expanded;
  }

  set expanded(expanded: boolean) {
    if (expanded) this.expand();
    else this.collapse();
  }

  get populated(): boolean {
    return this._populated;
  }

  /** An open section that is not populated any more is filled again at once, others when they are opened. */
  set populated(populated: boolean) {
    this._populated = populated;
    // For this reason `onpopulate` must not set `populated` to false itself: in an open section it
    // would be called again without end.
    if (!populated && this._expanded) this._populate();
  }

  /** The first section beside this one, or this one. */
  get firstSibling(): Section | undefined {
    return nearestSection(this.element.parentElement?.firstElementChild, 'nextElementSibling');
  }

  get lastSibling(): Section | undefined {
    return nearestSection(this.element.parentElement?.lastElementChild, 'previousElementSibling');
  }

  get nextSibling(): Section | undefined {
    return nearestSection(this.element.nextElementSibling, 'nextElementSibling');
  }

  get previousSibling(): Section | undefined {
    return nearestSection(this.element.previousElementSibling, 'previousElementSibling');
  }

  expand(): void {
    if (this._expanded) return;
    // Set before the section is filled, so `onpopulate` finds it open, and a call of `expand` from
    // there returns at once.
    this._expanded = true;
    this.element.classList.add('expanded');
    if (!this._populated) this._populate();
  }

  /**
   * The content stays in place and counts as populated, so the next opening shows it without
   * filling it again.
   */
  collapse(): void {
    if (!this._expanded) return;
    this._expanded = false;
    this.element.classList.remove('expanded');
  }

  toggleExpanded(): void {
    this.expanded = !this.expanded;
  }

  handleClick(event: MouseEvent): void {
    // A drag that selects text in the header ends in a click, too, and must not close what is
    // being copied.
    if (!hasSelectedText(event)) this.toggleExpanded();
    consume(event);
  }

  private _populate(): void {
    this.onpopulate();
    this._populated = true;
  }
}

/**
 * Begins with `start` itself and passes over elements that are no sections, such as an `hr`
 * between two of them; sections nested deeper are not looked for.
 */
function nearestSection(
  start: Element | null | undefined,
  direction: 'nextElementSibling' | 'previousElementSibling',
): Section | undefined {
  for (let element = start; element; element = element[direction]) {
    const section = sections.get(element);
    if (section) return section;
  }
  return undefined;
}
