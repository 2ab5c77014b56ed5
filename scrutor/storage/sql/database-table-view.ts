import { NewestOnly } from '../../foundation/newest-only.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { DataGrid } from '../../grids/table/data-grid.ts';
import { replaceSortableValues } from '../../grids/table/sortable-data-grid.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import type { Database } from '../model/database-model.ts';
import { createStorageButton, StorageTableView } from '../storage-view.ts';
import { createResultGrid, minColumnPercent } from './result-grid.ts';

/** A whole table, read anew each time it is shown. */
export class DatabaseTableView extends StorageTableView {
  readonly statusBarItems = [createStorageButton('refresh', () => this.update()).element];

  private readonly _replies = new NewestOnly();
  /** None while the table is empty. */
  private _grid: DataGrid | undefined;

  constructor(
    readonly database: Database,
    readonly tableName: string,
  ) {
    super();
  }

  override wasShown(): void {
    this.update();
  }

  update(): void {
    const newest = this._replies.callback((show: () => void) => show());
    this.database.executeSql(
      `SELECT * FROM "${this.tableName.replaceAll('"', '""')}"`,
      (columnNames, values) => newest(() => this._showResult(columnNames, values)),
      () => newest(() => this._showError()),
    );
  }

  private _showResult(columnNames: string[], values: unknown[]): void {
    const titles = this._grid?.columnsArray.map(({ title }) => title);
    if (this._grid && JSON.stringify(titles) === JSON.stringify(columnNames)) {
      replaceSortableValues(this._grid, values);
    } else {
      const emptyText = UIString('The “%s”\ntable is empty.', this.tableName);
      this._grid = createResultGrid(columnNames, values, emptyText);
      this.showContent(() => {
        this.detachChildViews();
        (this._grid ?? new EmptyView(emptyText)).show(this.element);
      });
    }
    this._grid?.autoSizeColumns(minColumnPercent);
  }

  private _showError(): void {
    const text = UIString('An error occurred trying to\nread the “%s” table.', this.tableName);
    const view = new EmptyView(text);
    view.element.classList.add('storage-table-error');
    this.showRefusal(text, view);
  }
}
