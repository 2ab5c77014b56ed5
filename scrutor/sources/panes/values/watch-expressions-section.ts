/*
 * Keeps the user's watch expressions as rows of a tree and fills in their values. Changes to the
 * list end in one place, which stores the expressions, shows or removes the notice for an empty
 * list, and starts a new evaluation pass. A pass releases the previous values, asks for every
 * listed expression, and hands the answers to the rows, together if they come soon enough and one
 * by one after that. A newer pass silences the older one. A row without an expression is a
 * placeholder: it takes part in the tree, but is neither stored nor evaluated.
 */
import { longestWait } from '../../../foundation/edit-queue.ts';
import { briefWait } from '../../../foundation/in-time.ts';
import { NewestOnly } from '../../../foundation/newest-only.ts';
import { consume } from '../../../foundation/page/events.ts';
import { settings } from '../../../foundation/settings/settings.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { menuTitle } from '../../../host/platform.ts';
import { ObjectPropertiesSection } from '../../../objects/object-property-tree.ts';
import { RuntimeAgent } from '../../../protocol/agents.ts';
import { RemoteObject } from '../../../runtime/objects/remote-object.ts';
import { ContextMenu } from '../../../ui/menu/context-menu.ts';
import { createInfoElement } from '../../../ui/view/sidebar/sidebar-pane.ts';
import { rememberingRowClass } from './remembering-rows.ts';
import { WatchExpressionTreeElement, type WatchList } from './watch-expression-tree-element.ts';
import './value-panes.css';

/** Each pass releases the values of the one before. */
const watchObjectGroupId = 'watch-group';

/**
 * The list of watch expressions. Its rows are the list: each is there at once and stays, whether or not the page
 * answers, and the values come into them.
 */
export class WatchExpressionsSection extends ObjectPropertiesSection implements WatchList {
  readonly emptyElement = createInfoElement(UIString('No Watch Expressions'));
  /**
   * Kept here and not in the rows, because an edit replaces its row by a new one.
   */
  readonly expandedExpressions = new Set<string>();
  private readonly _passes = new NewestOnly();
  private _hoveredElement: Element | undefined;

  constructor() {
    // One set for as long as the section lives, so properties opened below an expression open
    // again when a later pass brings new objects.
    const nestedRowClass = rememberingRowClass(new Set());
    super(RemoteObject.fromPrimitiveValue(''), undefined, undefined, undefined, false, [], nestedRowClass);
    this.headerElement.classList.add('hidden');
    this.propertiesElement.classList.add('watch-expressions');
    this.element.addEventListener('pointerover', event => this._setHoveredElement(event.target as Node));
    this.element.addEventListener('pointerleave', () => this._setHoveredElement(null));
    this.element.addEventListener('dblclick', event => this._sectionDoubleClick(event));
    this.emptyElement.addEventListener('contextmenu', event => {
      const contextMenu = new ContextMenu(event);
      this._appendAddItem(contextMenu);
      contextMenu.show();
    });

    // Settings may hold anything: from 'a', null, 'b', '' and 5 only a and b become rows. They are
    // inserted directly, as going through addExpression would store and evaluate the list once for
    // each.
    for (const stored of settings.watchExpressions.get()) {
      if (typeof stored === 'string' && stored.trim()) this._insertRow(stored);
    }
    this._updateEmptyElement();
    this.expand();
  }

  /** In the user's order, without one that is still being written. */
  get watchExpressions(): string[] {
    return this._listedRows().map(row => row.expression);
  }

  /**
   * Evaluates all expressions, and shows the values together once the last has come. What takes too long keeps the
   * others back no longer, and has no value until it comes.
   */
  override update(): void {
    // Has to come before the evaluations, whose results join the same group and would otherwise be
    // released with the old ones.
    RuntimeAgent.releaseObjectGroup(watchObjectGroupId);
    const rows = this._listedRows();
    // A failed evaluation is entered as undefined and so counts as answered; a row that is missing
    // here is still waited for. Keyed by row, so the same expression listed twice gets two
    // answers.
    const values = new Map<WatchExpressionTreeElement, RemoteObject | undefined>();
    const show = this._passes.callback((shown: Iterable<WatchExpressionTreeElement>) => {
      for (const row of shown) row.showResult(values.get(row));
    });
    let isTogether = true;
    // Say a has answered and b and c have not: a is shown now, b as soon as it comes. If c is
    // still silent when the longer timer fires, it is shown as not available, and a later answer
    // replaces that.
    const apart = setTimeout(() => {
      isTogether = false;
      show(values.keys());
    }, briefWait);
    const silence = setTimeout(() => show(rows.filter(row => !values.has(row))), longestWait);
    // The timers are set before this loop because an answer may arrive during the call and must be
    // able to clear them.
    for (const row of rows) {
      Velsor.runtimeModel.evaluate(
        row.expression,
        watchObjectGroupId,
        false,
        true,
        false,
        false,
        (value, wasThrown) => {
          values.set(row, value && !wasThrown ? value : undefined);
          const isComplete = values.size === rows.length;
          if (isComplete) for (const timer of [apart, silence]) clearTimeout(timer);
          if (!isTogether) show([row]);
          else if (isComplete) show(rows);
        },
      );
    }
  }

  addExpression(expression: string): void {
    if (!expression.trim()) return;
    this._insertRow(expression);
    this._listChanged();
  }

  /** The row is no part of the list until the user has written something. */
  addNewExpressionAndEdit(): void {
    // Asking twice leads back to the placeholder that is already there, so there is at most one.
    const row = this._rows().find(row => row.isPlaceholder()) ?? this._insertRow('');
    this._updateEmptyElement();
    row.startEditing();
  }

  /** An empty expression deletes the row. */
  updateExpression(row: WatchExpressionTreeElement, expression: string): void {
    // Taken before the removal, so that the new row lands in the old one's place.
    const index = this._rows().indexOf(row);
    // A menu may outlive its row.
    if (index < 0) return;
    this.propertiesTreeOutline.removeChild(row);
    if (expression) this._insertRow(expression, index);
    // A placeholder that is given up was never in the list, so there is nothing to store or
    // evaluate again.
    if (expression || !row.isPlaceholder()) this._listChanged();
    else this._updateEmptyElement();
  }

  appendRowMenuItems(contextMenu: ContextMenu, row: WatchExpressionTreeElement): void {
    if (!row.isEditing()) {
      this._appendAddItem(contextMenu);
      contextMenu.appendItem(menuTitle('Delete Watch Expression', 'Delete watch expression'), () =>
        this.updateExpression(row, ''),
      );
    }
    // Counts a placeholder too, so one expression and a row being written are enough for this
    // item.
    if (this._rows().length < 2) return;
    contextMenu.appendItem(menuTitle('Delete All Watch Expressions', 'Delete all watch expressions'), () =>
      this._deleteAllExpressions(),
    );
  }

  private _appendAddItem(contextMenu: ContextMenu): void {
    contextMenu.appendItem(menuTitle('Add Watch Expression', 'Add watch expression'), () =>
      this.addNewExpressionAndEdit(),
    );
  }

  private _deleteAllExpressions(): void {
    for (const row of this._rows()) row.editingEnded();
    this.propertiesTreeOutline.removeChildren();
    this._listChanged();
  }

  private _rows(): WatchExpressionTreeElement[] {
    return this.propertiesTreeOutline.children as WatchExpressionTreeElement[];
  }

  private _listedRows(): WatchExpressionTreeElement[] {
    return this._rows().filter(row => !row.isPlaceholder());
  }

  private _insertRow(expression: string, index = this._rows().length): WatchExpressionTreeElement {
    const row = new WatchExpressionTreeElement(this, expression);
    this.propertiesTreeOutline.insertChild(row, index);
    return row;
  }

  private _listChanged(): void {
    settings.watchExpressions.set(this.watchExpressions);
    this._updateEmptyElement();
    // Even a single added row has all expressions evaluated anew, since a pass releases the values
    // of the whole group.
    this.update();
  }

  private _updateEmptyElement(): void {
    if (this._rows().length) this.emptyElement.remove();
    else this.element.append(this.emptyElement);
  }

  private _sectionDoubleClick(event: MouseEvent): void {
    const { target } = event;
    // Only the bare area counts. A double click inside a row has another target and is left to the
    // row, where it edits.
    if (target !== this.element && target !== this.propertiesElement && target !== this.emptyElement) return;
    consume(event);
    this.addNewExpressionAndEdit();
  }

  /** Marks the child of the list that holds the node: a row, or the properties below one. */
  private _setHoveredElement(node: Node | null): void {
    this._hoveredElement?.classList.remove('hovered');
    // For null, contains is false for each child, so nothing is found and leaving the section just
    // clears the mark.
    this._hoveredElement = [...this.propertiesElement.children].find(child => child.contains(node));
    this._hoveredElement?.classList.add('hovered');
  }
}
