import { createElementWithClass } from '../foundation/page/elements.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import type { PropertiesTreeOutline } from '../ui/tree/section/properties-section.ts';
import { TreeElement } from '../ui/tree/tree-element.ts';
import type { TreeNode } from '../ui/tree/tree-node.ts';
import type { ObjectPropertiesSection } from './object-property-tree.ts';

const latestLoads = new WeakMap<TreeNode, object>();

/**
 * Children are on their way to the node. The answer tells whether they are still wanted when they arrive:
 * the node is in its tree, and nobody has asked again since.
 */
export function beginLoad(node: TreeNode): () => boolean {
  const load = {};
  latestLoads.set(node, load);
  return () => latestLoads.get(node) === load && Boolean(node.treeOutline);
}

const unreadable = new WeakSet<TreeNode>();

/** In place of children that the backend does not hand out. Closed and opened again, the node asks for them anew. */
export function showUnreadable(node: TreeNode): void {
  node.removeChildren();
  node.appendChild(createPlaceholder(UIString('The object cannot be read. Its page may have gone.')));
  unreadable.add(node);
}

/** For a node that is closed: whether it has to ask again when it is opened, since its children have not come. */
export function takeUnread(node: TreeNode): boolean {
  return unreadable.delete(node) || !node.children.length;
}

/** A row whose children the backend hands out. */
export class LoadedTreeElement extends TreeElement {
  override oncollapse(): void {
    if (takeUnread(this)) this.shouldRefreshChildren = true;
  }
}

export function createPlaceholder(text: string): TreeElement {
  const title = createElementWithClass('div', 'info');
  title.textContent = text;
  const row = new TreeElement(title);
  row.selectable = false;
  return row;
}

/** The section of a row that is in its tree. */
export function sectionOf(node: TreeNode): ObjectPropertiesSection {
  return (node.treeOutline as PropertiesTreeOutline).section as ObjectPropertiesSection;
}

/** A row that stands for a stretch of the properties, which get theirs when it is opened. */
export interface PropertyGroup {
  holds(name: string): boolean;
}

/** The group among the node's rows that has the property. */
export function groupWith(node: TreeNode, name: string): TreeElement | undefined {
  return node.children.find(row => 'holds' in row && (row as TreeElement & PropertyGroup).holds(name));
}
