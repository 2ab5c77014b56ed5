import { insertionIndexForObjectInListSortedByFunction } from '../../foundation/lists.ts';
import type { TreeElement } from './tree-element.ts';
import type { TreeOutline } from './tree-outline.ts';

const elementsByNode = new WeakMap<object, TreeElement>();

/** The element whose list item or list of children the node is. */
export function treeElementOf(node: EventTarget | null | undefined): TreeElement | undefined {
  return node ? elementsByNode.get(node) : undefined;
}

export function setTreeElementOf(node: Element, element: TreeElement): void {
  elementsByNode.set(node, element);
}

/**
 * What the outline and its elements share: an ordered list of children and its list in the page. Children
 * can be added only to the outline and to elements that are in one.
 */
export abstract class TreeNode {
  readonly children: TreeElement[] = [];
  treeOutline: TreeOutline | undefined;
  protected _childrenListNode: HTMLOListElement | undefined;

  abstract readonly root: boolean;
  abstract hasChildren: boolean;
  /** Set while the next expansion has to rebuild the children. */
  abstract readonly shouldRefreshChildren: boolean;
  abstract select(omitFocus?: boolean, selectedByUser?: boolean): boolean;
  protected abstract _createChildrenList(): HTMLOListElement;

  get childrenListElement(): HTMLOListElement | undefined {
    return this._childrenListNode;
  }

  /** With a comparator of the outline the child goes to its place, before those that compare equal. */
  appendChild(child: TreeElement): void {
    const comparator = this.treeOutline?.comparator;
    const index =
      comparator && child
        ? insertionIndexForObjectInListSortedByFunction(child, this.children, comparator)
        : this.children.length;
    this.insertChild(child, index);
  }

  insertBeforeChild(child: TreeElement, beforeChild: TreeElement): void {
    requireArgument(child, 'child');
    requireArgument(beforeChild, 'beforeChild');
    const index = this.children.indexOf(beforeChild);
    if (index === -1) throw new Error("beforeChild not found in this node's children");
    this.insertChild(child, index);
  }

  /** A position past the end appends. */
  insertChild(child: TreeElement, position: number): void {
    requireArgument(child, 'child');
    const index = Math.min(position, this.children.length);
    link(this.children[index - 1], child);
    link(child, this.children[index]);
    this.children.splice(index, 0, child);
    this.hasChildren = true;
    child.parent = this as unknown as TreeOutline | TreeElement;

    const outline = this.treeOutline!;
    outline._register(child);
    if (child.hasChildren) {
      child.expanded = outline._expandedStates.get(child.representedObject) ?? child.expanded;
    }
    this._childrenListNode ??= this._createChildrenList();
    child._attach();
  }

  removeChild(child: TreeElement): void {
    requireArgument(child, 'child');
    const index = this.children.indexOf(child);
    if (index === -1) throw new Error("child not found in this node's children");
    this.removeChildAtIndex(index);
  }

  /**
   * When the selected element goes with the child, a neighbour of the child is selected, or this node. That takes
   * the focus from nobody outside the tree.
   */
  removeChildAtIndex(index: number): void {
    const child = this.children[index];
    if (!child) throw new Error('childIndex out of range');
    this.children.splice(index, 1);
    const selected = this.treeOutline?.selectedTreeElement;
    if (selected && deselectWithin(child)) {
      const hasFocus = this.treeOutline!.element.contains(document.activeElement);
      (child.previousSibling ?? child.nextSibling ?? this).select(!hasFocus);
      if (child.isRemovedByUser(selected)) this.treeOutline!.choice.chosen();
      else this.treeOutline!.selectedStandsIn(selected.representedObject);
    }
    link(child.previousSibling, child.nextSibling);
    detach(child);
  }

  /** Nothing is selected in place of what goes. */
  removeChildren(): void {
    for (const child of this.children) {
      deselectWithin(child);
      detach(child);
    }
    this.children.length = 0;
  }
}

function requireArgument(value: TreeElement | undefined, name: string): void {
  if (!value) throw new Error(`${name} can't be undefined or null`);
}

function link(previous: TreeElement | undefined, next: TreeElement | undefined): void {
  if (previous) previous.nextSibling = next;
  if (next) next.previousSibling = previous;
}

/** Whether the child or an element below it was selected. */
function deselectWithin(child: TreeElement): boolean {
  const selected = child.treeOutline?.selectedTreeElement;
  const isWithin = selected && (selected === child || selected.hasAncestor(child));
  return Boolean(isWithin && selected.deselect());
}

/** The child keeps its own children and can be inserted again. */
function detach(child: TreeElement): void {
  child.treeOutline?._unregister(child);
  child.listItemElement?.remove();
  child.childrenListElement?.remove();
  child.treeOutline = undefined;
  child.parent = undefined;
  child.previousSibling = undefined;
  child.nextSibling = undefined;
}
