import { consume } from '../../foundation/page/events.ts';
import { columnOf, type DataGridNode, rowOf } from '../../grids/table/data-grid-node.ts';
import { ObjectPopoverHelper } from '../../objects/object-popover-helper.ts';
import type { ProfilesPanel } from '../../profiles/profiles-panel.ts';
import { ConsoleAgent } from '../../protocol/agents.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import type { HeapSnapshotProxy } from '../channel/snapshot-proxy.ts';
import type { HeapProfileHeader } from '../heap-profile-header.ts';
import { type RevealingView, revealItemTitle, showObject } from '../object-revealer.ts';
import { HeapSnapshotDominatorObjectNode } from './rows/dominator-object-node.ts';
import { HeapSnapshotGenericObjectNode } from './rows/generic-object-node.ts';
import { HeapSnapshotObjectNode } from './rows/object-node.ts';

const numberCells = '.count-column, .shallowSize-column, .retainedSize-column';

/**
 * What can be done with an object's row in any grid of one view. The row of a deleted object, and all that hangs on
 * it, belongs to the base snapshot: it is revealed there, and the backend is asked about it only if that is its own.
 */
export class RowActions {
  private readonly _popoverHelper: ObjectPopoverHelper<HTMLElement>;

  constructor(
    private readonly _panel: ProfilesPanel,
    element: HTMLElement,
    private readonly _headerOf: (snapshot: HeapSnapshotProxy) => HeapProfileHeader | undefined,
  ) {
    this._popoverHelper = new ObjectPopoverHelper<HTMLElement>(
      element,
      target => target.closest<HTMLElement>('tr span') ?? undefined,
      (anchor, show, objectGroup) =>
        this._liveObjectRow(rowAt(anchor))?.queryObjectContent(show, objectGroup),
      undefined,
      true,
    );
    element.addEventListener('mousedown', keepNumbersUnselected, true);
  }

  hidePopover(): void {
    this._popoverHelper.hidePopover();
  }

  /** Makes the object the one that the backend's console calls the inspected one. */
  reportInspected(row: DataGridNode | undefined): void {
    const object = this._liveObjectRow(row);
    if (object) ConsoleAgent.addInspectedHeapObject(object.snapshotNodeId);
  }

  /** Only the cell with an object's name has items. */
  populateContextMenu(menu: ContextMenu, event: MouseEvent): void {
    const cell = (event.target as Element).closest('td');
    const row = cell && columnOf(cell) === 'object' ? rowAt(cell) : undefined;
    if (!(row instanceof HeapSnapshotGenericObjectNode)) return;
    const header = this._headerOf(row.snapshot);
    if (!header) return;
    for (const view of viewsToRevealIn(row)) {
      menu.appendItem(revealItemTitle(view), () => showObject(this._panel, header, row.snapshotNodeId, view));
    }
  }

  private _liveObjectRow(row: DataGridNode | undefined): HeapSnapshotGenericObjectNode | undefined {
    if (!(row instanceof HeapSnapshotGenericObjectNode)) return undefined;
    return this._headerOf(row.snapshot)?.backendKnowsObjects() ? row : undefined;
  }
}

function rowAt(element: Element): DataGridNode | undefined {
  const tableRow = element.closest('tr');
  return tableRow ? rowOf(tableRow) : undefined;
}

function viewsToRevealIn(row: HeapSnapshotGenericObjectNode): RevealingView[] {
  if (row instanceof HeapSnapshotDominatorObjectNode) return ['Summary'];
  const isRetainer = row instanceof HeapSnapshotObjectNode && row.showRetainingEdges;
  return isRetainer ? ['Summary', 'Dominators'] : ['Dominators'];
}

/** A double click would select a group of three digits. */
function keepNumbersUnselected(event: MouseEvent): void {
  if (event.detail >= 2 && (event.target as Element).closest('td')?.matches(numberCells))
    consume(event, true);
}
