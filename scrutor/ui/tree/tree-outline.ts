import { isRowInView, scrollRowIntoView } from '../../foundation/page/elements.ts';
import { consume, isEnterKey } from '../../foundation/page/events.ts';
import { enclosingNodeOrSelfWithNodeNameInArray } from '../../foundation/page/nodes.ts';
import { RowChoice } from '../input/row-choice.ts';
import type { TreeElement } from './tree-element.ts';
import { TreeNode, treeElementOf } from './tree-node.ts';
import './tree-outline.css';

/** The invisible root of a tree, drawn in the list element that it is given. */
export class TreeOutline extends TreeNode {
  readonly root = true;
  readonly element: HTMLOListElement;
  declare treeOutline: TreeOutline;
  hasChildren = false;
  readonly shouldRefreshChildren = false;
  selectedTreeElement: TreeElement | undefined;
  /** Who has chosen that one, by what it represents. */
  readonly choice: RowChoice = new RowChoice();
  /** Keeps the children of every node in order as they are appended. */
  comparator: ((a: TreeElement, b: TreeElement) => number) | undefined;
  /** Whether the arrow keys, looking for something selectable, also open what is collapsed. */
  expandTreeElementsWhenArrowing = false;

  /** The elements that show an object, the first one first. */
  private readonly _elements = new Map<object, TreeElement[]>();
  /** Whether an object was last seen expanded; a new element for it comes back in that state. */
  readonly _expandedStates = new WeakMap<object, boolean>();

  constructor(listNode: HTMLOListElement) {
    super();
    this.treeOutline = this;
    this.element = listNode;
    this._childrenListNode = listNode;
    listNode.classList.add('tree-outline');
    listNode.addEventListener('keydown', event => this._treeKeyDown(event));
    this.setFocusable(true);
  }

  override get childrenListElement(): HTMLOListElement {
    return this.element;
  }

  getCachedTreeElement(representedObject: object | null | undefined): TreeElement | undefined {
    return representedObject ? this._elements.get(representedObject)?.[0] : undefined;
  }

  /** Has the nearest ancestor with an element fill in its children, and so on down to the object. */
  findTreeElement<Represented extends object>(
    representedObject: Represented | null | undefined,
    _isAncestor: ((ancestor: Represented, object: Represented) => boolean) | undefined,
    getParent: (object: Represented) => Represented | null | undefined,
  ): TreeElement | undefined {
    if (!representedObject) return undefined;
    const cached = this.getCachedTreeElement(representedObject);
    if (cached) return cached;

    const ancestors: Represented[] = [];
    for (let ancestor = getParent(representedObject); ; ancestor = getParent(ancestor)) {
      if (!ancestor) return undefined;
      ancestors.push(ancestor);
      if (this.getCachedTreeElement(ancestor)) break;
    }
    for (const ancestor of ancestors.reverse()) this.getCachedTreeElement(ancestor)?.onpopulate();
    return this.getCachedTreeElement(representedObject);
  }

  /** The point is in client coordinates. */
  treeElementFromPoint(x: number, y: number): TreeElement | undefined {
    const node = this.element.ownerDocument.elementFromPoint(x, y);
    return treeElementOf(enclosingNodeOrSelfWithNodeNameInArray(node, ['ol', 'li']));
  }

  setFocusable(focusable: boolean): void {
    if (focusable) this.element.setAttribute('tabIndex', '0');
    else this.element.removeAttribute('tabIndex');
  }

  /** The root is always open and in view, and never selected. */
  expand(): void {}
  collapse(): void {}
  reveal(): void {}
  revealAndSelect(): void {}

  revealed(): boolean {
    return true;
  }

  select(): boolean {
    return false;
  }

  /** To be called when an element has been selected in place of the one for that object, which has gone by itself. */
  selectedStandsIn(gone?: object): void {
    const selected = this.selectedTreeElement;
    if (selected) this.choice.standsIn(selected.representedObject, gone);
  }

  /** For keys that edit, move or delete. Of an element that nobody has chosen they only bring it into view. */
  mayChangeSelected(): boolean {
    const selected = this.selectedTreeElement;
    if (!selected || !this.choice.isStandIn(selected.representedObject)) return true;
    const item = selected.listItemElement;
    if (item && !isRowInView(item)) {
      selected.reveal();
      scrollRowIntoView(item);
      this.choice.shown();
    }
    if (!this.choice.isKnown(selected.representedObject)) return false;
    // Who works on it means it from now on, and what takes its place.
    this.choice.chosen();
    return true;
  }

  /** The element joins the outline with everything below it. */
  _register(element: TreeElement): void {
    element.treeOutline = this;
    const elements = this._elements.get(element.representedObject);
    if (!elements) this._elements.set(element.representedObject, [element]);
    else if (!elements.includes(element)) elements.push(element);
    for (const child of element.children) this._register(child);
  }

  _unregister(element: TreeElement): void {
    const elements = this._elements.get(element.representedObject)?.filter(other => other !== element);
    if (elements?.length) this._elements.set(element.representedObject, elements);
    else this._elements.delete(element.representedObject);
    for (const child of element.children) this._unregister(child);
  }

  protected override _createChildrenList(): HTMLOListElement {
    return this.element;
  }

  /** Only while the list itself has the focus: keys pressed inside an element are that element's. */
  private _treeKeyDown(event: KeyboardEvent): void {
    if (event.target !== this.element || event.shiftKey || event.metaKey || event.ctrlKey) return;
    const selected = this.selectedTreeElement;
    const result = selected ? this._handleKey(event, selected) : this._enterByKey(event);
    if (!result) return;
    consume(event, true);
    if (result === true) return;
    result.reveal();
    result.select(false, true);
    if (result.listItemElement) scrollRowIntoView(result.listItemElement);
  }

  /** Leads from a tree that has only just got the focus to its first element. */
  private _enterByKey({ key, altKey }: KeyboardEvent): TreeElement | undefined {
    const first = this.children[0];
    if (!first || key !== 'ArrowDown' || altKey) return undefined;
    return first.selectable ? first : this._nextSelectable(first, 'traverseNextTreeElement');
  }

  /** Whether the key was handled, or the element that is to be selected. */
  private _handleKey(event: KeyboardEvent, selected: TreeElement): TreeElement | boolean | undefined {
    const isArrow = event.key.startsWith('Arrow');
    if (isArrow && this.choice.isWaiting(selected.representedObject)) return true;
    switch (event.key) {
      case 'ArrowUp':
        return !event.altKey && this._nextSelectable(selected, 'traversePreviousTreeElement');
      case 'ArrowDown':
        return !event.altKey && this._nextSelectable(selected, 'traverseNextTreeElement');
      case 'ArrowLeft':
        return closeOrClimb(selected, event.altKey);
      case 'ArrowRight':
        return openOrDescend(selected, event.altKey);
    }
    return this._actByKey(event, selected);
  }

  /** An element inside of a collapsed one is shown first: nobody edits or deletes what is out of sight. */
  private _actByKey(event: KeyboardEvent, selected: TreeElement): TreeElement | boolean {
    // On a Mac, Alt and Backspace take a word back, and the field may have just closed.
    const isDeletion = !event.altKey && (event.key === 'Backspace' || event.key === 'Delete');
    if (!isDeletion && event.key !== ' ' && !isEnterKey(event)) return false;
    if (!selected.revealed()) return selected;
    if (!this.mayChangeSelected()) return true;
    if (isDeletion) return selected.ondelete();
    return event.key === ' ' ? selected.onspace() : selected.onenter();
  }

  private _nextSelectable(
    from: TreeElement,
    traverse: 'traverseNextTreeElement' | 'traversePreviousTreeElement',
  ): TreeElement | undefined {
    let next = from[traverse](true);
    while (next && !next.selectable) next = next[traverse](!this.expandTreeElementsWhenArrowing);
    return next;
  }
}

function closeOrClimb(selected: TreeElement, recursively: boolean): TreeElement | boolean {
  if (selected.expanded) {
    if (recursively) selected.collapseRecursively();
    else selected.collapse();
    return true;
  }
  const { parent } = selected;
  if (!parent || parent.root) return false;
  if (parent.selectable) return parent;
  parent.collapse();
  return true;
}

function openOrDescend(selected: TreeElement, recursively: boolean): TreeElement | boolean | undefined {
  if (!selected.revealed()) {
    selected.reveal();
    return true;
  }
  if (!selected.hasChildren) return false;
  if (selected.expanded) return selected.children.find(child => child.selectable);
  if (recursively) selected.expandRecursively();
  else selected.expand();
  return true;
}
