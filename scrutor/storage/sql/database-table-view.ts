import { NewestOnly } from '../../foundation/newest-only.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import type { Database } from '../model/database-model.ts';
import { createStorageButton, StorageView } from '../storage-view.ts';
import { createResultGrid, minColumnPercent } from './result-grid.ts';

/** A whole table, read anew each time it is shown. */
export class DatabaseTableView extends StorageView {
  readonly statusBarItems = [createStorageButton('refresh', () => this.update()).element];

  private readonly _replies = new NewestOnly();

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
    this.detachChildViews();
    const grid = createResultGrid(columnNames, values);
    (grid ?? new EmptyView(UIString('The “%s”\ntable is empty.', this.tableName))).show(this.element);
    grid?.autoSizeColumns(minColumnPercent);
  }

  private _showError(): void {
    const text = UIString('An error occurred trying to\nread the “%s” table.', this.tableName);
    const view = new EmptyView(text);
    view.element.classList.add('storage-table-error');
    this.showRefusal(text, view);
  }
}
