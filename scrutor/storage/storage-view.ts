import './storage-view.css';
import { UIString } from '../foundation/text/ui-string.ts';
import type { EventTable } from '../foundation/velsor-object.ts';
import { StatusBarButton } from '../ui/bar/status-bar-button.ts';
import { View } from '../ui/view/view.ts';

/** What a row of the tree shows when it is selected. */
export class StorageView<Events extends EventTable = object> extends View<Events> {
  constructor() {
    super();
    this.element.classList.add('storage-view', 'fill');
  }
}

const buttonTitles = { refresh: 'Refresh', clear: 'Clear', delete: 'Delete' };

/** For the strip below a view. */
export function createStorageButton(
  kind: keyof typeof buttonTitles,
  action?: () => void,
  title = UIString(buttonTitles[kind]),
): StatusBarButton {
  const button = new StatusBarButton(title, `${kind}-storage-status-bar-item`);
  if (action) button.addEventListener('click', () => action());
  return button;
}
