import { createChild } from '../../foundation/page/elements.ts';
import { enclosingNodeOrSelfWithNodeName } from '../../foundation/page/nodes.ts';
import { compareTo } from '../../foundation/text/text.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import { treeElementOf } from '../../ui/tree/tree-node.ts';
import { TreeOutline } from '../../ui/tree/tree-outline.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';

/** The first two are the top rows of projects. */
export type NavigatorRowType = 'Domain' | 'FileSystem' | 'Folder' | 'UISourceCode';

/** Rows of one folder stand in this order; the inspected page's own domain weighs 1. */
const weights: Record<NavigatorRowType, number> = { Domain: 2, FileSystem: 3, Folder: 4, UISourceCode: 5 };

/** A row goes to its place when it is inserted, and stays there whatever becomes of its title. */
export class NavigatorTreeOutline extends TreeOutline {
  static readonly Types = {
    Domain: 'Domain',
    FileSystem: 'FileSystem',
    Folder: 'Folder',
    UISourceCode: 'UISourceCode',
  } as const;

  constructor(element: HTMLOListElement) {
    super(element);
    this.comparator = (a, b) =>
      treeElementsCompare(a as BaseNavigatorTreeElement, b as BaseNavigatorTreeElement);
    // One listener for all rows, which come by the thousand.
    for (const type of ['click', 'mousedown', 'contextmenu', 'dragstart'] as const) {
      element.addEventListener(type, event => {
        const row = treeElementOf(enclosingNodeOrSelfWithNodeName(event.target as Node, 'li'));
        if (row instanceof BaseNavigatorTreeElement) row.handleRowEvent(event);
      });
    }
  }

  /** The files that have a row, open to view or not, from the top down. */
  scriptTreeElements(): UISourceCode[] {
    const files: UISourceCode[] = [];
    let row: TreeElement | undefined = this.children[0];
    for (; row; row = row.traverseNextTreeElement(false, undefined, true)) {
      if (row instanceof BaseNavigatorTreeElement && row.uiSourceCode) files.push(row.uiSourceCode);
    }
    return files;
  }
}

function treeElementsCompare(a: BaseNavigatorTreeElement, b: BaseNavigatorTreeElement): number {
  return weightOf(a) - weightOf(b) || compareTo(a.titleText, b.titleText);
}

function weightOf(row: BaseNavigatorTreeElement): number {
  const type = row.type();
  return type === 'Domain' && row.titleText === Velsor.inspectedPageDomain ? 1 : weights[type];
}

/** An icon and a title. */
export abstract class BaseNavigatorTreeElement extends TreeElement {
  /** None for a folder. */
  declare readonly uiSourceCode?: UISourceCode;
  /** There once the row is in a tree. */
  protected _titleElement: HTMLElement | undefined;

  constructor(
    private readonly _type: NavigatorRowType,
    private _titleText: string,
    private _iconClasses: string[],
    hasChildren: boolean,
  ) {
    super('', null, hasChildren);
  }

  /** A click, a press, a request for the menu, or the start of a drag. */
  abstract handleRowEvent(event: MouseEvent): void;

  type(): NavigatorRowType {
    return this._type;
  }

  get titleText(): string {
    return this._titleText;
  }

  set titleText(titleText: string) {
    if (this._titleText === titleText) return;
    this._titleText = titleText;
    if (this._titleElement) this._titleElement.textContent = titleText;
  }

  updateIconClasses(iconClasses: string[]): void {
    this.listItemElement?.classList.remove(...this._iconClasses);
    this._iconClasses = iconClasses;
    this.listItemElement?.classList.add(...iconClasses);
  }

  override onattach(): void {
    const listItem = this.listItemElement!;
    listItem.replaceChildren();
    listItem.classList.add(...this._iconClasses);
    createChild(listItem, 'div', 'selection');
    createChild(listItem, 'div', 'icon');
    this._titleElement = createChild(listItem, 'div', 'base-navigator-tree-element-title');
    this._titleElement.textContent = this._titleText;
  }

  override onreveal(): void {
    // The list of the whole tree is what scrolls.
    const list = this.treeOutline?.element;
    if (!list?.isConnected) return;
    const view = list.getBoundingClientRect();
    const row = this.listItemElement!.getBoundingClientRect();
    if (row.top >= view.top && row.bottom <= view.bottom) return;
    list.scrollTop += row.top - view.top - (view.height - row.height) / 2;
  }
}
