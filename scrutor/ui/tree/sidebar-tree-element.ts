import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { TreeElement } from './tree-element.ts';
import './sidebar-tree.css';

/** The fixed header of a group of rows: always open, never selected. */
export class SidebarSectionTreeElement<Represented extends object = object> extends TreeElement<Represented> {
  override expanded = true;
  private _smallChildren = false;

  override get selectable(): boolean {
    return false;
  }

  override set selectable(_selectable: boolean) {}

  get smallChildren(): boolean {
    return this._smallChildren;
  }

  /** Makes all rows below the header small. */
  set smallChildren(small: boolean) {
    this._smallChildren = small;
    this.childrenListElement?.classList.toggle('small', small);
  }

  override collapse(): void {}

  override onattach(): void {
    this.listItemElement!.classList.add('sidebar-tree-section');
  }

  /** The list of children is there from now on. */
  override onexpand(): void {
    this.smallChildren = this._smallChildren;
  }

  override onreveal(): void {
    this.listItemElement?.scrollIntoView({ block: 'nearest' });
  }
}

/**
 * A row with an icon, a place for its state, and a title with a second line. The row's class says which icon
 * it has, through `--icon`; another `iconElement` can be set until the row is attached.
 */
export class SidebarTreeElement<Represented extends object = object> extends TreeElement<Represented> {
  /** The only place where a click opens and closes the row. */
  readonly disclosureButton: HTMLButtonElement | undefined;
  iconElement: HTMLElement = createElementWithClass('img', 'icon');
  readonly statusElement = createElementWithClass('div', 'status');
  readonly titlesElement = createElementWithClass('div', 'titles');
  readonly titleElement = createChild(this.titlesElement, 'span', 'title');
  readonly subtitleElement = createChild(this.titlesElement, 'span', 'subtitle');
  private _small = false;

  constructor(
    public className: string,
    protected _mainTitle: string,
    private _subtitle = '',
    representedObject?: Represented | null,
    hasChildren = false,
  ) {
    super('', representedObject, hasChildren);
    if (hasChildren) this.disclosureButton = createDisclosureButton();
  }

  get mainTitle(): string {
    return this._mainTitle;
  }

  set mainTitle(title: string) {
    this._mainTitle = title;
    this.refreshTitles();
  }

  get subtitle(): string {
    return this._subtitle;
  }

  set subtitle(subtitle: string) {
    this._subtitle = subtitle;
    this.refreshTitles();
  }

  get small(): boolean {
    return this._small;
  }

  set small(small: boolean) {
    this._small = small;
    this.listItemElement?.classList.toggle('small', small);
  }

  /** Marks the row as busy. Only for attached rows. */
  set wait(wait: boolean) {
    this.listItemElement!.classList.toggle('wait', wait);
  }

  refreshTitles(): void {
    setText(this.titleElement, this.mainTitle);
    setText(this.subtitleElement, this.subtitle);
    this.titlesElement.classList.toggle('no-subtitle', !this.subtitle);
  }

  override isEventWithinDisclosureTriangle(event: MouseEvent): boolean {
    return Boolean(this.disclosureButton) && event.target === this.disclosureButton;
  }

  override onattach(): void {
    const listItem = this.listItemElement!;
    listItem.classList.add('sidebar-tree-item');
    if (this.className) listItem.classList.add(...this.className.split(' '));
    listItem.classList.toggle('small', this._small);
    if (this.hasChildren && this.disclosureButton) listItem.append(this.disclosureButton);
    listItem.append(this.iconElement, this.statusElement, this.titlesElement);
    // Not before: subclasses compute their titles from fields of their own.
    this.refreshTitles();
  }

  override onreveal(): void {
    this.listItemElement?.scrollIntoView({ block: 'nearest' });
  }
}

function createDisclosureButton(): HTMLButtonElement {
  const button = createElementWithClass('button', 'disclosure-button');
  button.tabIndex = -1;
  // The focus stays with the tree, whose keys do the same.
  button.addEventListener('mousedown', event => event.preventDefault());
  return button;
}

function setText(element: Element, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}
