/*
 * Holds the items of an outline and serves them to the filtering dialog: name to match, score to
 * sort by, row to draw and position to report. Subclasses may deliver items late and in several
 * batches; each batch is appended and the list refreshed, so indexes already given out stay valid.
 */
import { FilteredItemSelectionDialog } from '../../grids/find/filtered-item-selection-dialog.ts';
import { SelectionDialogContentProvider } from '../../grids/find/selection-dialog-content-provider.ts';
import { Dialog } from '../../ui/dialogs/dialog.ts';
import type { View } from '../../ui/view/view.ts';

/** Both count from zero. */
export type PositionCallback = (line: number, column: number) => void;

export interface OutlineItem {
  /** What the query is held against. */
  name: string;
  /** Shown behind the name. */
  arguments?: string;
  line: number;
  column: number;
}

/** The members of a file, listed by their lines. A subclass finds them. */
export abstract class OutlineDialog extends SelectionDialogContentProvider {
  private readonly _items: OutlineItem[] = [];

  constructor(private readonly _selectItemCallback: PositionCallback) {
    super();
  }

  /** Ignored while a dialog is open. */
  protected static _show(view: View, create: () => OutlineDialog): void {
    // The provider is created only when it will be shown, since constructing one may already
    // request content.
    if (!Dialog.currentInstance()) Dialog.show(view.element, new FilteredItemSelectionDialog(create()));
  }

  protected _addItems(items: OutlineItem[]): void {
    for (const item of items) this._items.push(item);
    this.refresh();
  }

  override itemCount(): number {
    return this._items.length;
  }

  override itemKeyAt(itemIndex: number): string {
    return this._items[itemIndex].name;
  }

  override itemScoreAt(itemIndex: number): number {
    return -this._items[itemIndex].line;
  }

  override renderItem(itemIndex: number, query: string, title: Element, subtitle: Element): void {
    const item = this._items[itemIndex];
    title.textContent = item.name + (item.arguments ?? '');
    this.highlightRanges(title, query);
    subtitle.textContent = `:${item.line + 1}`;
  }

  override selectItem(itemIndex: number | undefined): void {
    if (itemIndex === undefined) return;
    const { line, column } = this._items[itemIndex];
    // An item with a negative line has no place to go to; choosing it does nothing.
    if (line >= 0) this._selectItemCallback(line, column);
  }
}
