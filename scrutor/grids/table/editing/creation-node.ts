import { DataGridNode, type GridData } from '../data-grid-node.ts';

/** The empty last row of an editable grid, in which a new entry is typed. */
export class CreationDataGridNode extends DataGridNode {
  isCreationNode = true;

  constructor(data: GridData, hasChildren: boolean) {
    super(data, hasChildren);
  }

  /** The entry has been made: the row is one like the others. */
  makeNormal(): void {
    this.isCreationNode = false;
  }
}

export function isCreationRow(row: DataGridNode | undefined): boolean {
  return row instanceof CreationDataGridNode && row.isCreationNode;
}
