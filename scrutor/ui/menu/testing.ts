import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { type ContextMenuDescriptor, contextMenuItemSelected } from './menu-choice.ts';

export interface TestMenu {
  /** "-" for a separator; a disabled item stands in parentheses. Empty when no menu came. */
  labels: string[];
  choose(label: string): void;
}

/** Right-clicks the element, with the host as the one who draws menus. */
export function openMenu(element: Element): TestMenu {
  const { showContextMenu } = ScrutorFrontendHost;
  let items: ContextMenuDescriptor[] = [];
  ScrutorFrontendHost.showContextMenu = (_event, descriptors) => {
    items = descriptors;
  };
  const { x, y, width, height } = element.getBoundingClientRect();
  const middle = { clientX: x + width / 2, clientY: y + height / 2 };
  element.dispatchEvent(new MouseEvent('contextmenu', { ...middle, bubbles: true, cancelable: true }));
  ScrutorFrontendHost.showContextMenu = showContextMenu;
  const labels = items.map(labelOf);
  return {
    labels,
    choose(label) {
      const item = items[labels.indexOf(label)];
      if (!item || !('id' in item)) throw new Error(`No "${label}" among ${labels.join(', ')}`);
      contextMenuItemSelected(item.id);
    },
  };
}

function labelOf(item: ContextMenuDescriptor): string {
  if (item.type === 'separator') return '-';
  return item.enabled ? item.label : `(${item.label})`;
}
