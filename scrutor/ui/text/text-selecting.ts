/**
 * For what opens and closes with a click: whether this one ends a drag that has selected text there. The second of
 * two clicks selects a word, and undoes what the first one did.
 */
export function hasSelectedText({ currentTarget, detail }: MouseEvent, opener = currentTarget): boolean {
  const selection = getSelection();
  if (detail === 2 || selection?.isCollapsed !== false) return false;
  return selection.containsNode(opener as Node, true);
}
