import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import { JSONTree } from './json-tree.ts';
import { blocksIn, type SearchedRow, treeRows } from './search/searched-rows.ts';

/** A form may have any number of fields, and 50,000 rows take seconds to draw. */
const rowsAtOnce = 500;

/** A titled part of the headers tab: rows of names and values, or a text as it was sent. Open at first. */
export class HeadersSection extends TreeElement {
  /** Whether the parsed form gives way to the text as it was sent. */
  viewSource = false;
  /** There while it stands in place of rows. */
  private _tree: JSONTree | undefined;

  constructor(private readonly _name: string) {
    super('', null, true);
    this.selectable = false;
    this.toggleOnClick = true;
    this.expanded = true;
  }

  override onattach(): void {
    this.listItemElement!.classList.add('headers-section');
  }

  /** Starts the title row anew; toggles and notes come after it. */
  showTitle(count?: number): void {
    const title = document.createDocumentFragment();
    createChild(title, 'span').textContent = this._name;
    if (count !== undefined)
      createChild(title, 'span', 'header-count').textContent = UIString(' (%d)', count);
    this.title = title;
  }

  appendToTitle(...nodes: Node[]): void {
    this.listItemElement!.append(...nodes);
  }

  /** The text names the form that a click switches to. */
  appendToggle(text: string, onClick: () => void): void {
    const toggle = createElementWithClass('span', 'header-toggle');
    toggle.textContent = text;
    toggle.addEventListener('click', event => {
      // The title row itself opens and closes the section.
      consume(event);
      onClick();
      this.expand();
    });
    this.appendToTitle(toggle);
  }

  /** The title with its notes, and all rows, whether the section is open or not. */
  *searchedRows(): Generator<SearchedRow> {
    for (const part of this.listItemElement!.children)
      if (part !== this._tree?.element) yield* blocksIn(part);
    yield* this._tree?.searchedRows() ?? treeRows(this);
  }

  showRows<Item>(items: readonly Item[], createRow: (item: Item) => Node): void {
    this._tree = undefined;
    const hadTree = !this.hasChildren;
    this.removeChildren();
    const appendRows = (parent: TreeElement, first: number) => {
      for (const item of items.slice(first, first + rowsAtOnce)) appendRow(parent, createRow(item));
    };
    appendRows(this, 0);
    for (let first = rowsAtOnce; first < items.length; first += rowsAtOnce) {
      const title = UIString('[%d … %d]', first + 1, Math.min(first + rowsAtOnce, items.length));
      this.appendChild(new RowGroup(title, group => appendRows(group, first)));
    }
    if (hadTree) this.expand();
  }

  /** A tree that opens and closes by itself, in place of rows. */
  showJSON(value: unknown): void {
    this.removeChildren();
    this.hasChildren = false;
    this._tree = new JSONTree(value);
    this.appendToTitle(this._tree.element);
  }

  /** Every blank and line end of a text counts when its signature is checked, so that it is shown and copied with them. */
  showSourceText(text: string): void {
    const source = createElementWithClass('span', 'header-value source-code');
    setLongText(source, text);
    // The browser draws no line after the last line end, which could not be selected then.
    if (text.endsWith('\n')) createChild(source.lastElementChild ?? source, 'br');
    this.showRows([source], row => row);
  }
}

/** A stretch of a long section, which gets its rows when it is opened. */
class RowGroup extends TreeElement {
  constructor(
    title: string,
    private readonly _fill: (group: RowGroup) => void,
  ) {
    super(title, null, true);
    this.selectable = false;
    this.toggleOnClick = true;
  }

  override onpopulate(): void {
    if (!this.children.length) this._fill(this);
  }
}

function appendRow(parent: TreeElement, content: Node): void {
  const row = new TreeElement(content);
  row.selectable = false;
  parent.appendChild(row);
}

/** Texts get the usual cells; elements are taken as they are. */
export function nameValueRow(name: string | HTMLElement, value: string | HTMLElement): DocumentFragment {
  const row = document.createDocumentFragment();
  row.append(
    typeof name === 'string' ? cell('header-name', `${name}:`) : name,
    typeof value === 'string' ? cell('header-value source-code', value) : value,
  );
  return row;
}

function cell(className: string, text: string): HTMLElement {
  const element = createElementWithClass('div', className);
  setLongText(element, text);
  return element;
}

/** Some 10,000 characters, up to the end of a line when there is one near. */
const pieces = /[\s\S]{1,10000}[^\n]{0,1000}\n?/gu;

/** An upload has megabytes. The browser lays out only those of its pieces that are in view. */
export function setLongText(element: HTMLElement, text: string): void {
  const parts = text.match(pieces) ?? [];
  if (parts.length < 2) {
    element.textContent = text;
    return;
  }
  for (const part of parts) createChild(element, 'span', 'text-piece').textContent = part;
  // A double click selects the word, and a triple click the line, only as far as they are laid out.
  element.addEventListener('mousedown', ({ detail }) => {
    element.classList.toggle('wholly-laid-out', detail > 1);
  });
}
