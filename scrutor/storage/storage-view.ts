import './storage-view.css';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { EventTable } from '../foundation/velsor-object.ts';
import { StatusBarButton } from '../ui/bar/status-bar-button.ts';
import { refusalView } from '../ui/view/empty-view.ts';
import { View } from '../ui/view/view.ts';

/** What a row of the tree shows when it is selected. */
export class StorageView<Events extends EventTable = object> extends View<Events> {
  private _refusal: View | undefined;

  constructor() {
    super();
    this.element.classList.add('storage-view', 'fill');
  }

  /** For a refused question: what is shown stays, and where nothing is, a text says why. */
  protected showRefusal(reason: string, view = refusalView(reason)): void {
    this._refusal?.detach();
    if (this._children.length) {
      Velsor.showErrorMessage(reason);
      return;
    }
    this._refusal = view;
    view.show(this.element);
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
