import { UIString } from '../../foundation/text/ui-string.ts';
import { DataGrid } from '../../grids/table/data-grid.ts';
import type { RemoteObject } from '../../runtime/objects/remote-object.ts';
import type { PropertyPreview } from '../../runtime/objects/remote-payload.ts';
import type { ConsoleMessageImpl } from './console-message-impl.ts';
import { formatPreviewedProperty } from './values.ts';

/** Columns beside that of the row's name; what else the rows hold is not shown. */
const maxColumns = 20;

/** A grid inside a message, in the page only while the message is. */
export class ConsoleTable {
  constructor(
    private readonly _grid: DataGrid,
    private readonly _placeholder: HTMLElement,
  ) {}

  show(): void {
    this._grid.show(this._placeholder);
    this._grid.updateWidths();
  }

  hide(): void {
    this._grid.detach();
  }
}

/** Shows an object of objects, as far as they came along with the message. Other values leave it empty. */
export function createTable(message: ConsoleMessageImpl, table: RemoteObject | undefined): HTMLElement {
  const placeholder = document.createElement('span');
  const rows = (table?.preview?.properties ?? []).filter(({ valuePreview }) => valuePreview);
  if (!table || !rows.length) return placeholder;

  const columns = new Set<string>();
  for (const name of rows.flatMap(row => cellsOf(row).map(cell => cell.name))) {
    if (columns.size < maxColumns) columns.add(name);
  }
  const values = rows.flatMap(row => {
    const cells = new Map(cellsOf(row).map(cell => [cell.name, cell]));
    const drawn = [...columns].map(name => {
      const cell = cells.get(name);
      if (!cell) return '';
      const value = formatPreviewedProperty(message, table, [row, cell]);
      value.classList.add('nowrap-below');
      return value;
    });
    return [row.name, ...drawn];
  });
  const grid = DataGrid.createSortableDataGrid([UIString('(index)'), ...columns], values)!;
  grid.renderInline();
  message.tables.push(new ConsoleTable(grid, placeholder));
  return placeholder;
}

function cellsOf({ valuePreview }: PropertyPreview): PropertyPreview[] {
  return valuePreview!.properties;
}
