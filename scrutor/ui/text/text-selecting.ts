/** In px. A hand is not quite still while it clicks. */
const leastDrag = 3;

/** Where the button was pressed last: a click tells only where it was let go. */
const press = { x: 0, y: 0 };

window.addEventListener(
  'mousedown',
  ({ clientX, clientY }) => {
    press.x = clientX;
    press.y = clientY;
  },
  true,
);

/**
 * For what opens and closes with a click: whether this one ends a drag that has selected text there. What was selected
 * before, such as the whole page to copy it, makes no difference.
 */
export function hasSelectedText(
  { currentTarget, clientX, clientY, detail }: MouseEvent,
  opener = currentTarget,
): boolean {
  const isDrag = detail > 0 && Math.hypot(clientX - press.x, clientY - press.y) > leastDrag;
  const selection = getSelection();
  return isDrag && selection?.isCollapsed === false && selection.containsNode(opener as Node, true);
}
