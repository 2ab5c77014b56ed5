/*
 * Builds the rows of a tree lazily and keeps their state and page nodes in step. `expand` makes
 * the list of children, lets the subclass fill it and places each child through `_attach`, which
 * in turn expands a child that is marked expanded. The walks to the next and previous element
 * serve the arrow keys and the recursive methods. Mouse handlers find their element through the
 * node that the listener sits on. Selection is held both in `selected` and in the outline, so
 * `select` and `deselect` change the two together.
 */
import { createElementWithClass, totalOffsetLeft } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { offerFocus } from '../input/typing.ts';
import { isUserActing } from '../input/user-input.ts';
import { hasSelectedText } from '../text/text-selecting.ts';
import { setTreeElementOf, TreeNode, treeElementOf } from './tree-node.ts';
import type { TreeOutline } from './tree-outline.ts';

/** How many levels `expandRecursively` opens when it is not told. */
const defaultExpansionDepth = 3;

/** Receives by how much a step through the tree went deeper. */
export interface TraversalInfo {
  /**
   * 1 for a step down to a child, 0 for a sibling, negative after climbing: from the last child of
   * `a` to the row after `a` it is -1.
   */
  depthChange: number;
}

/**
 * A row of a tree and what lies below it. Rows and lists are made when they are first needed; subclasses
 * fill in children in `onpopulate`, which may be called any number of times.
 */
export class TreeElement<Represented extends object = object> extends TreeNode {
  readonly root = false;
  /**
   * The outline finds elements and remembers their expansion by this object. It must not be
   * swapped while the element is in an outline, or `_unregister` would look under the wrong key.
   */
  representedObject: Represented;
  parent: TreeOutline | TreeElement | undefined;
  previousSibling: TreeElement | undefined;
  nextSibling: TreeElement | undefined;
  /**
   * May be set before the element is inserted. If the element has children, a state that the
   * outline remembers for the object then wins.
   */
  expanded = false;
  selected = false;
  /** Whether a click anywhere on the row opens and closes it. Only for rows that are not selectable. */
  toggleOnClick = false;
  /** The triangle is 8 px wide with a gap of 2 px after it. */
  arrowToggleWidth = 10;

  private _title: string | Node;
  private _tooltip: string | undefined;
  private _hasChildren: boolean;
  private _hidden = false;
  private _selectable = true;
  private _shouldRefreshChildren = false;
  private _listItemNode: HTMLLIElement | undefined;

  /** Without an object to represent the element represents one of its own. */
  constructor(title: string | Node = '', representedObject?: Represented | null, hasChildren = false) {
    super();
    this._title = title;
    this.representedObject = representedObject ?? ({} as Represented);
    this._hasChildren = hasChildren;
  }

  get listItemElement(): HTMLLIElement | undefined {
    return this._listItemNode;
  }

  get title(): string | Node {
    return this._title;
  }

  set title(title: string | Node) {
    this._title = title;
    // Replaces the whole content of the row, including whatever `onattach` has put beside the
    // title.
    this._listItemNode?.replaceChildren(title);
  }

  get tooltip(): string | undefined {
    return this._tooltip;
  }

  set tooltip(tooltip: string | undefined) {
    this._tooltip = tooltip;
    if (this._listItemNode) this._listItemNode.title = tooltip ?? '';
  }

  get hasChildren(): boolean {
    return this._hasChildren;
  }

  set hasChildren(hasChildren: boolean) {
    if (this._hasChildren === hasChildren) return;
    this._hasChildren = hasChildren;
    if (!this._listItemNode) return;
    this._listItemNode.classList.toggle('parent', hasChildren);
    if (!hasChildren) this.collapse();
  }

  get hidden(): boolean {
    return this._hidden;
  }

  set hidden(hidden: boolean) {
    if (this._hidden === hidden) return;
    this._hidden = hidden;
    this._listItemNode?.classList.toggle('hidden', hidden);
    // The list of children stands after the row, not inside it, so hiding the row alone would
    // leave the children in view.
    this._childrenListNode?.classList.toggle('hidden', hidden);
  }

  get selectable(): boolean {
    return !this._hidden && this._selectable;
  }

  set selectable(selectable: boolean) {
    this._selectable = selectable;
  }

  get shouldRefreshChildren(): boolean {
    return this._shouldRefreshChildren;
  }

  /** An expanded element rebuilds its children at once, others do when they are expanded next. */
  set shouldRefreshChildren(refresh: boolean) {
    // Has to be set before `expand`, which otherwise returns early for an open element that has
    // its list.
    this._shouldRefreshChildren = refresh;
    if (refresh && this.expanded) this.expand();
  }

  /**
   * Walks and searches call this too, so an override must not add the same children twice. A
   * refresh keeps the old children; an override that wants others has to remove them itself.
   */
  onpopulate(): void {}

  /** This and the next two answer whether they handled the key. */
  onenter(): boolean {
    return false;
  }

  ondelete(): boolean {
    return false;
  }

  onspace(): boolean {
    return false;
  }

  /** The element has a new list item, which is not in the page yet. */
  onattach(): void {}
  /**
   * Also runs when an open element is refreshed, so the element need not have been closed before.
   */
  onexpand(): void {}
  oncollapse(): void {}

  /** Unless this answers true, a double click expands the element. */
  ondblclick(_event: MouseEvent): boolean {
    return false;
  }

  onreveal(): void {}

  /** Asked when the element is removed: whether the selected one, which is this or lies within, goes by the user's doing. */
  isRemovedByUser(_selected: TreeElement): boolean {
    return isUserActing();
  }

  onselect(_selectedByUser?: boolean): boolean {
    return false;
  }

  expand(): void {
    if (!this.hasChildren) return;
    // An element marked expanded but still without a list goes on. That is how `_attach` opens a
    // row that was marked before it was inserted.
    if (this.expanded && this._childrenListNode && !this._shouldRefreshChildren) return;

    // First, since `onpopulate` may add children, which attaches them and so comes back here.
    this.expanded = true;
    this.treeOutline?._expandedStates.set(this.representedObject, true);
    // Outside an outline just the state is set. An element that was given a child already has a
    // list, so it is not populated here unless a refresh is due.
    if (this.treeOutline && (!this._childrenListNode || this._shouldRefreshChildren)) this._buildChildren();

    this._listItemNode?.classList.add('expanded');
    this._placeChildrenList();
    this._childrenListNode?.classList.add('expanded');
    this.onexpand();
  }

  collapse(): void {
    this._listItemNode?.classList.remove('expanded');
    this._childrenListNode?.classList.remove('expanded');
    this.expanded = false;
    this.treeOutline?._expandedStates.set(this.representedObject, false);
    this.oncollapse();
  }

  /**
   * With a depth of 3, the chain a, b, b1, b11 has depths 0 to 3: the first three are opened,
   * while b11 stays closed and is not populated.
   */
  expandRecursively(maxDepth = defaultExpansionDepth): void {
    const info: TraversalInfo = { depthChange: 0 };
    let depth = 0;
    let element: TreeElement | undefined = this;
    while (element) {
      if (depth < maxDepth) element.expand();
      element = element.traverseNextTreeElement(false, this, depth >= maxDepth, info);
      depth += info.depthChange;
    }
  }

  collapseRecursively(): void {
    let element: TreeElement | undefined = this;
    while (element) {
      if (element.expanded) element.collapse();
      // Visits unrevealed elements as well, so an open one below a closed one is closed too.
      // Nothing is populated on the way.
      element = element.traverseNextTreeElement(false, this, true);
    }
  }

  reveal(): void {
    for (let ancestor = this.parent; ancestor && !ancestor.root; ancestor = ancestor.parent) {
      if (!ancestor.expanded) ancestor.expand();
    }
    this.onreveal();
  }

  revealed(): boolean {
    for (let ancestor = this.parent; ancestor && !ancestor.root; ancestor = ancestor.parent) {
      if (!ancestor.expanded) return false;
    }
    return true;
  }

  /** False when nothing was selected; else what `onselect` answers. */
  select(omitFocus?: boolean, selectedByUser?: boolean): boolean {
    if (!this.treeOutline || !this.selectable) return false;
    // Comes before the check of `selected`, so a user who picks the row that is selected already
    // still makes it their choice.
    if (isUserActing()) this.treeOutline.choice.chosen();
    if (this.selected) return false;
    this.treeOutline.selectedTreeElement?.deselect();
    this.selected = true;
    const { element } = this.treeOutline;
    // The list gets the focus, not the row, because the outline handles only keys whose target is
    // the list itself.
    if (!omitFocus) offerFocus({ focus: () => element.focus({ preventScroll: true }) });
    // Whoever heard of the focus may have removed the element.
    if (!this.treeOutline) {
      // The outline did not point to this element yet, so its removal could not clear the mark
      // through `deselect`.
      this.selected = false;
      return false;
    }
    this.treeOutline.selectedTreeElement = this;
    this._listItemNode?.classList.add('selected');
    return this.onselect(selectedByUser);
  }

  revealAndSelect(omitFocus?: boolean): void {
    this.reveal();
    this.select(omitFocus);
  }

  deselect(): boolean {
    if (!this.selected || this.treeOutline?.selectedTreeElement !== this) return false;
    this.selected = false;
    this.treeOutline.selectedTreeElement = undefined;
    this._listItemNode?.classList.remove('selected');
    return true;
  }

  hasAncestor(ancestor: TreeNode | undefined): boolean {
    if (!ancestor) return false;
    // The outline counts as an ancestor too: the root is compared before the walk ends there.
    for (let node = this.parent; node; node = node.root ? undefined : node.parent) {
      if (node === ancestor) return true;
    }
    return false;
  }

  /** The next element in document order; `stayWithin` ends the walk with its last descendant. */
  traverseNextTreeElement(
    skipUnrevealed?: boolean,
    stayWithin?: TreeElement,
    dontPopulate?: boolean,
    info?: TraversalInfo,
  ): TreeElement | undefined {
    if (!dontPopulate && this.hasChildren) this.onpopulate();
    if (info) info.depthChange = 0;

    const firstChild = !skipUnrevealed || (this.expanded && this.revealed()) ? this.children[0] : undefined;
    if (firstChild) {
      if (info) info.depthChange = 1;
      return firstChild;
    }

    // Climbs until an element has a next sibling. From b11 in the chain a, b, b1, b11, with z
    // after a, that is three levels up, giving z and a `depthChange` of -3. At `stayWithin` the
    // loop ends before its siblings are tried.
    let element: TreeElement = this;
    while (element !== stayWithin) {
      const next = !skipUnrevealed || element.revealed() ? element.nextSibling : undefined;
      if (next) return next;
      if (!element.parent || element.parent.root) return undefined;
      element = element.parent;
      if (info) info.depthChange--;
    }
    return undefined;
  }

  traversePreviousTreeElement(skipUnrevealed?: boolean, dontPopulate?: boolean): TreeElement | undefined {
    const previous = !skipUnrevealed || this.revealed() ? this.previousSibling : undefined;
    // Without a previous sibling the parent comes before this element; at the top level nothing
    // does.
    if (!previous) return this.parent?.root ? undefined : this.parent;
    return lastDescendant(previous, skipUnrevealed, dontPopulate);
  }

  isEventWithinDisclosureTriangle(event: MouseEvent): boolean {
    if (!this._listItemNode || !this.hasChildren) return false;
    const padding = Number.parseFloat(getComputedStyle(this._listItemNode).paddingLeft) || 0;
    const left = totalOffsetLeft(this._listItemNode) + padding;
    // Both ends count: with a width of 10, offsets 0 and 10 hit the triangle and 11 does not.
    return event.clientX >= left && event.clientX <= left + this.arrowToggleWidth;
  }

  selectOnMouseDown(event: MouseEvent): void {
    if (this.select(false, true)) consume(event, true);
  }

  static treeElementMouseDown(event: MouseEvent): void {
    const element = treeElementOf(event.currentTarget);
    // A press on the triangle is left to the click that follows, so opening a row does not select
    // it.
    if (!element?.selectable || element.isEventWithinDisclosureTriangle(event)) return;
    element.treeOutline?.choice.chosen();
    element.selectOnMouseDown(event);
  }

  static treeElementToggled(event: MouseEvent): void {
    const element = treeElementOf(event.currentTarget);
    if (!element) return;
    const togglesAnywhere = element.toggleOnClick && !element.selectable && !hasSelectedText(event);
    if (!togglesAnywhere && !element.isEventWithinDisclosureTriangle(event)) return;
    if (element.expanded) {
      if (event.altKey) element.collapseRecursively();
      else element.collapse();
    } else if (event.altKey) element.expandRecursively();
    else element.expand();
    consume(event);
  }

  static treeElementDoubleClicked(event: MouseEvent): void {
    const element = treeElementOf(event.currentTarget);
    if (!element || element.ondblclick(event)) return;
    if (element.hasChildren && !element.expanded) element.expand();
  }

  /** Puts the element's nodes where they belong; what stands there already is not touched. */
  _attach(): void {
    const list = this.parent!.childrenListElement!;
    // While the parent is rebuilt, a row that stands outside the new list is made anew; one that
    // `onpopulate` has just put there is kept.
    const isStale = this.parent!.shouldRefreshChildren && this._listItemNode?.parentNode !== list;
    if (!this._listItemNode || isStale) this._createListItem();

    const listItem = this._listItemNode!;
    const nextItem = this.nextSibling?._listItemNode;
    const before = nextItem?.parentNode === list ? nextItem : null;
    // The element's last node in the list: its children's list if that is there, else the row. It
    // is what the next row has to follow.
    const last = this._childrenListNode?.parentNode === list ? this._childrenListNode : listItem;
    if (listItem.parentNode !== list || last.nextSibling !== before) list.insertBefore(listItem, before);
    this._placeChildrenList();
    if (this.expanded) this.expand();
  }

  protected override _createChildrenList(): HTMLOListElement {
    const list = createElementWithClass('ol', 'children');
    list.classList.toggle('hidden', this._hidden);
    setTreeElementOf(list, this);
    return list;
  }

  private _createListItem(): void {
    this._listItemNode?.remove();
    const listItem = document.createElement('li');
    this._listItemNode = listItem;
    setTreeElementOf(listItem, this);
    listItem.replaceChildren(this._title);
    if (this._tooltip) listItem.title = this._tooltip;
    if (this._hidden) listItem.classList.add('hidden');
    if (this._hasChildren) listItem.classList.add('parent');
    if (this.expanded) listItem.classList.add('expanded');
    if (this.selected) listItem.classList.add('selected');
    listItem.addEventListener('mousedown', TreeElement.treeElementMouseDown);
    listItem.addEventListener('click', TreeElement.treeElementToggled);
    listItem.addEventListener('dblclick', TreeElement.treeElementDoubleClicked);
    this.onattach();
  }

  private _buildChildren(): void {
    this._childrenListNode?.remove();
    // Set before `onpopulate`, so that inserted children go into this list and `insertChild` does
    // not make another.
    this._childrenListNode = this._createChildrenList();
    this.onpopulate();
    for (const child of this.children) child._attach();
    // Reset last, because `_attach` reads this flag of the parent to decide which rows to replace.
    this._shouldRefreshChildren = false;
  }

  /** Directly after the list item, wherever that stands. */
  private _placeChildrenList(): void {
    const list = this._childrenListNode;
    if (list && this._listItemNode?.parentNode && this._listItemNode.nextSibling !== list) {
      this._listItemNode.after(list);
    }
  }
}

/**
 * Follows the last child down: from a with b and b1 open below it, the answer is b1. With
 * `skipUnrevealed` a closed element is its own answer.
 */
function lastDescendant(element: TreeElement, skipUnrevealed?: boolean, dontPopulate?: boolean): TreeElement {
  if (!dontPopulate && element.hasChildren) element.onpopulate();
  const isOpen = !skipUnrevealed || (element.expanded && element.revealed());
  const lastChild = isOpen ? element.children.at(-1) : undefined;
  return lastChild ? lastDescendant(lastChild, skipUnrevealed, dontPopulate) : element;
}
