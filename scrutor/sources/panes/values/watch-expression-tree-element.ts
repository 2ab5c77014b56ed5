import { createElementWithClass } from '../../../foundation/page/elements.ts';
import { consume } from '../../../foundation/page/events.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import type { EditingContext } from '../../../objects/object-property-tree.ts';
import type { RemoteObject } from '../../../runtime/objects/remote-object.ts';
import { RemoteObjectProperty } from '../../../runtime/objects/remote-object-property.ts';
import { ContextMenu } from '../../../ui/menu/context-menu.ts';
import { RememberingPropertyTreeElement } from './remembering-rows.ts';

/** What a row needs of its list. */
export interface WatchList {
  /** The expressions whose rows are open. */
  readonly expandedExpressions: Set<string>;
  updateExpression(row: WatchExpressionTreeElement, expression: string): void;
  appendRowMenuItems(contextMenu: ContextMenu, row: WatchExpressionTreeElement): void;
}

/** One expression and, once the page has answered, its value. A double click edits the expression. */
export class WatchExpressionTreeElement extends RememberingPropertyTreeElement {
  protected readonly _expandedProperties: Set<string>;

  /** An empty expression makes the placeholder for one that is being written. */
  constructor(
    private readonly _list: WatchList,
    readonly expression: string,
  ) {
    super(new RemoteObjectProperty(expression));
    this._expandedProperties = _list.expandedExpressions;
  }

  isPlaceholder(): boolean {
    return !this.expression;
  }

  /** None when the evaluation threw or was refused. What the user is typing in the row, or below it, stays. */
  showResult(value: RemoteObject | undefined): void {
    this.property.value = value;
    this.property.wasThrown = !value;
    if (this.isEditing() || this.childrenListElement?.querySelector('.editing-sub-part')) return;
    this.update();
    this._renewChildren();
  }

  override onattach(): void {
    super.onattach();
    this.listItemElement!.addEventListener('contextmenu', event => {
      const contextMenu = new ContextMenu(event);
      this.populateContextMenu(contextMenu);
      contextMenu.show();
    });
  }

  override update(): void {
    super.update();
    const { value, wasThrown } = this.property;
    const listItem = this.listItemElement!;
    if (wasThrown) {
      this.valueElement.textContent = UIString('<not available>');
      this.valueElement.title = '';
    } else if (!value) {
      listItem.replaceChildren(this.nameElement);
    }
    listItem.classList.toggle('dimmed', wasThrown);
    listItem.prepend(this._createDeleteButton());
  }

  override populateContextMenu(contextMenu: ContextMenu): void {
    this._list.appendRowMenuItems(contextMenu, this);
  }

  override renderPromptAsBlock(): boolean {
    return true;
  }

  override elementAndValueToEdit(): [HTMLElement, string] {
    return [this.nameElement, this.expression.trim()];
  }

  override editingCancelled(context: EditingContext): void {
    super.editingCancelled({ ...context, wasExpanded: false });
    if (this.isPlaceholder()) this._list.updateExpression(this, '');
    else this._renewChildren();
  }

  override applyExpression(text: string): void {
    this._list.updateExpression(this, text.trim());
  }

  /** Those that are there belong to a value that has been released. */
  private _renewChildren(): void {
    this.removeChildren();
    this.shouldRefreshChildren = true;
    this._restoreExpansion();
  }

  private _createDeleteButton(): HTMLElement {
    const button = createElementWithClass('input', 'enabled-button delete-button');
    button.type = 'button';
    button.title = UIString('Delete watch expression.');
    button.addEventListener('click', event => {
      consume(event);
      this._list.updateExpression(this, '');
    });
    return button;
  }
}
