import type { PropertiesTreeOutline } from '../ui/tree/section/properties-section.ts';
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

/** The section of a row that is in its tree. */
export function sectionOf(node: TreeNode): ObjectPropertiesSection {
  return (node.treeOutline as PropertiesTreeOutline).section as ObjectPropertiesSection;
}
