/*
 * Fills a grid with the allocating functions that the snapshot reports, and adds the callers below
 * a row when it is first opened. One answer can bring several levels, which the row that asked
 * hangs one below the other. The rows share the grid's linkifier.
 */
import './heap-grids.css';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { DataGrid } from '../../../grids/table/data-grid.ts';
import { DataGridNode } from '../../../grids/table/data-grid-node.ts';
import { Linkifier } from '../../../ui/link/linkifier.ts';
import type { SerializedAllocationNode } from '../../channel/records.ts';
import type { HeapSnapshotProxy } from '../../channel/snapshot-proxy.ts';
import { numberColumn } from './columns.ts';

/** The functions that allocated, each above its callers, in the worker's order. Needs a snapshot with traces. */
export class AllocationDataGrid extends DataGrid {
  private readonly _linkifier = new Linkifier();

  constructor() {
    super([
      numberColumn('count', UIString('Count'), 72),
      numberColumn('size', UIString('Size'), 72, 'descending'),
      { id: 'name', title: UIString('Function'), disclosure: true, sortable: true },
    ]);
    this.element.classList.add('heap-grid');
  }

  setDataSource(snapshot: HeapSnapshotProxy): void {
    snapshot.allocationTracesTops(tops => {
      for (const top of tops)
        this.rootNode.appendChild(new AllocationGridNode(snapshot, this._linkifier, top));
    });
  }
}

class AllocationGridNode extends DataGridNode {
  private _populated = false;
  /** Made once: the linkifier keeps a live location for each link. */
  private _link: HTMLElement | undefined;

  constructor(
    private readonly _snapshot: HeapSnapshotProxy,
    private readonly _linkifier: Linkifier,
    private readonly _record: SerializedAllocationNode,
  ) {
    super({ ..._record }, _record.hasChildren);
  }

  override populate(): void {
    if (this._populated) return;
    // Set before the answer comes, so that opening the row again meanwhile does not add the
    // callers twice.
    this._populated = true;
    this._snapshot.allocationNodeCallers(this._record.id, ({ nodesWithSingleCaller, branchingCallers }) => {
      // Moves down the chain as it grows. With single callers b and a, and branching callers left
      // and right, b goes below this row, a below b, and both left and right below a.
      let callee: AllocationGridNode = this;
      for (const record of nodesWithSingleCaller) {
        callee = callee._appendCaller(record);
        // Its callers are in this same answer; without the mark, opening it would request and
        // append them again.
        callee._populated = true;
        if (this.expanded) callee.expand();
      }
      for (const record of branchingCallers) callee._appendCaller(record);
    });
  }

  private _appendCaller(record: SerializedAllocationNode): AllocationGridNode {
    const row = new AllocationGridNode(this._snapshot, this._linkifier, record);
    this.appendChild(row);
    return row;
  }

  /** A chain of single callers opens with one click. */
  override expand(): void {
    super.expand();
    // Serves a row that is opened again. At the first opening the children may still be on their
    // way, and then the answer opens the chain.
    if (this.children.length === 1) this.children[0].expand();
  }

  override createCell(column: string): HTMLTableCellElement {
    const cell = super.createCell(column);
    const { scriptName, line, column: columnNumber } = this._record;
    if (column !== 'name' || !scriptName) return cell;
    this._link ??= this._linkifier.linkifyLocation(
      scriptName,
      line - 1,
      columnNumber - 1,
      'profile-node-file cut-at-start',
    );
    // An element has only one place in the document, so this moves the link out of the cell made
    // before.
    cell.prepend(this._link, ' ');
    return cell;
  }
}
