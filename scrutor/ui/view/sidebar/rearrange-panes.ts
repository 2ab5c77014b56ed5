import { createChild } from '../../../foundation/page/elements.ts';
import { isAncestor } from '../../../foundation/page/nodes.ts';
import type { SidebarPane } from './sidebar-pane.ts';

const waitingRooms = new WeakMap<HTMLElement, HTMLElement>();

/**
 * Has the panes put into another layout of their sidebar. None leaves the page meanwhile if the callback shows the
 * layout first and fills it then: a half-typed text and the page in a frame stay, and the pane with the focus is open.
 */
export function rearrangePanes(
  sidebar: HTMLElement,
  panes: (SidebarPane | undefined)[],
  arrange: () => void,
): void {
  let waitingRoom = waitingRooms.get(sidebar);
  if (!waitingRoom) {
    waitingRoom = createChild(sidebar, 'div', 'hidden');
    waitingRooms.set(sidebar, waitingRoom);
  }
  const focused = panes.find(pane => pane && isAncestor(pane.element, document.activeElement));
  for (const pane of panes) pane?.waitIn(waitingRoom);
  arrange();
  focused?.expand();
}
