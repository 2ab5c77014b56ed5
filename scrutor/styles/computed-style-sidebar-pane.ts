import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { SidebarPane } from '../ui/view/sidebar/sidebar-pane.ts';
import { Checkbox } from '../ui/widgets/checkbox.ts';
import type { StylesSidebarPane } from './styles-sidebar-pane.ts';

/** The values that the selected element ends up with. The Styles pane, which knows the rules behind them, fills it. */
export class ComputedStyleSidebarPane extends SidebarPane {
  /** Set by that pane when it is made. */
  _stylesSidebarPane!: StylesSidebarPane;
  private _hasFreshContent = false;

  constructor() {
    super(UIString('Computed Style'));
    const setting = settings.showInheritedComputedStyleProperties;
    const checkbox = new Checkbox(UIString('Show inherited'), 'sidebar-pane-subtitle');
    checkbox.checked = setting.get();
    this.bodyElement.classList.toggle('show-inherited', setting.get());
    checkbox.addEventListener(() => {
      setting.set(checkbox.checked);
      this.bodyElement.classList.toggle('show-inherited', setting.get());
    });
    this.titleElement.append(checkbox.element);
  }

  override wasShown(): void {
    super.wasShown();
    this._stylesSidebarPane.catchUp();
    if (!this._hasFreshContent) this.prepareContent();
  }

  override prepareContent(callback?: () => void): void {
    this._stylesSidebarPane._refreshUpdate(undefined, true, () => {
      this._hasFreshContent = true;
      callback?.();
      this._hasFreshContent = false;
    });
  }
}
