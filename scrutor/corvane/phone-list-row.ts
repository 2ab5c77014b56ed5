/*
 * Ties one record to the list that shows it. When the grid needs to know whether the row is
 * hidden, or needs its cells, the row hands its record to the list, which decides.
 */
import { createChild } from '../foundation/page/elements.ts';
import { DataGridNode } from '../grids/table/data-grid-node.ts';
import type { PhoneListView } from './phone-list-view.ts';

/** A record that the phone has sent. Its cells are written when it comes into view. */
export class PhoneListRow<Entry extends object> extends DataGridNode {
  constructor(
    private readonly _list: PhoneListView<Entry>,
    readonly entry: Entry,
  ) {
    super();
  }

  override isFilteredOut(): boolean {
    return !this._list.accepts(this.entry);
  }

  override createCell(columnIdentifier: string): HTMLTableCellElement {
    const cell = this.createTD(columnIdentifier);
    this._list.writeCell(createChild(cell, 'div'), columnIdentifier, this.entry);
    return cell;
  }

  override wasAttached(): void {
    this._element!.classList.add('network-item', 'network-type-other');
  }

  override select(supressSelectedEvent?: boolean): void {
    // The list hears of the pick even when the row is selected already or the grid's own event is
    // suppressed.
    this._list.entrySelected(this.entry);
    super.select(supressSelectedEvent);
  }
}
