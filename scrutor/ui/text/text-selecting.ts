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

/** Whether the pointer has moved on its way from the press to this click, as it does over a text to be selected. */
export function endsDrag({ clientX, clientY, detail }: MouseEvent): boolean {
  // Without a count, no pointer has clicked.
  return detail > 0 && Math.hypot(clientX - press.x, clientY - press.y) > leastDrag;
}

/**
 * For what opens and closes with a click: whether this one ends a drag that has selected text there. What was selected
 * before, such as the whole page to copy it, makes no difference.
 */
export function hasSelectedText(event: MouseEvent, opener = event.currentTarget): boolean {
  const selection = getSelection();
  return endsDrag(event) && selection?.isCollapsed === false && selection.containsNode(opener as Node, true);
}
