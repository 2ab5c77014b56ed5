import './storage-view.css';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { EventTable } from '../foundation/velsor-object.ts';
import { StatusBarButton } from '../ui/bar/status-bar-button.ts';
import { setCurrentFocusElement } from '../ui/input/focus.ts';
import { offerFreeFocus } from '../ui/input/typing.ts';
import { refusalView } from '../ui/view/empty-view.ts';
import { View } from '../ui/view/view.ts';

/** What a row of the tree shows when it is selected. */
export class StorageView<Events extends EventTable = object> extends View<Events> {
  private _refusal: View | undefined;
  private _isFocusDue = false;

  constructor() {
    super();
    this.element.classList.add('storage-view', 'fill');
  }

  /** For a view that comes back with the next page: whoever has used its table or prompt goes on there. */
  focusWhenFilled(): void {
    this._isFocusDue = true;
    this.filled();
  }

  /** To be called when the table has come later than the view. */
  protected filled(): void {
    const target = this.defaultFocusedElement();
    if (!this._isFocusDue || !target) return;
    this._isFocusDue = false;
    offerFreeFocus({ focus: () => setCurrentFocusElement(target) });
  }

  override defaultFocusedElement(): HTMLElement | undefined {
    return this.element.querySelector<HTMLElement>('.data-grid') ?? undefined;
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

/** Shows a table. While there is none, the Tab key leads to the view, and from there into the table as soon as it comes. */
export class StorageTableView extends StorageView {
  constructor() {
    super();
    this.element.tabIndex = 0;
  }

  /** To be called around every change of what is shown: whoever is at the table stays there, also while it is away. */
  protected showContent(change: () => void): void {
    const focused = document.activeElement;
    const isInUse = this.element.contains(focused);
    change();
    const table = this.defaultFocusedElement();
    if (table) this.element.removeAttribute('tabindex');
    else this.element.tabIndex = 0;
    if (isInUse && (focused === this.element || focused !== document.activeElement))
      setCurrentFocusElement(table ?? this.element);
    this.filled();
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
