/*
 * Shows a section of watched expressions in a sidebar pane and decides when their values are
 * computed again. A refresh raises a flag and then runs one check; a showing pane updates its
 * section at once, while a hidden one keeps the flag, and wasShown runs the check again.
 */
import { UIString } from '../../../foundation/text/ui-string.ts';
import { SidebarPane } from '../../../ui/view/sidebar/sidebar-pane.ts';
import { WatchExpressionsSection } from './watch-expressions-section.ts';

/** The user's expressions with their values. While the pane is out of sight, evaluating them waits. */
export class WatchExpressionsSidebarPane extends SidebarPane {
  readonly section = new WatchExpressionsSection();
  /**
   * Starts raised, so the first showing evaluates even if nobody has asked for a refresh.
   */
  private _requiresUpdate = true;

  constructor() {
    super(UIString('Watch Expressions'));
    this.bodyElement.append(this.section.element);
    this.addTitleButton('add', UIString('Add watch expression'), () => {
      this.expand();
      this.section.addNewExpressionAndEdit();
    });
    this.addTitleButton('refresh', UIString('Refresh'), () => this.refreshExpressions());
  }

  override wasShown(): void {
    super.wasShown();
    this._refreshExpressionsIfNeeded();
  }

  /** The page that the values came from is gone. */
  reset(): void {
    this.refreshExpressions();
  }

  refreshExpressions(): void {
    // Must come before the check, which updates only while the flag is up.
    this._requiresUpdate = true;
    this._refreshExpressionsIfNeeded();
  }

  addExpression(expression: string): void {
    this.section.addExpression(expression);
    this.expand();
  }

  private _refreshExpressionsIfNeeded(): void {
    const isDue = this._requiresUpdate && this.isShowing();
    this._requiresUpdate = !isDue;
    if (isDue) this.section.update();
  }
}
