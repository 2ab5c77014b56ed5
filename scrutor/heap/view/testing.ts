import { expect } from 'vitest';
import type { DataGrid } from '../../grids/table/data-grid.ts';
import type { DataGridNode } from '../../grids/table/data-grid-node.ts';
import { ShowMoreDataGridNode } from '../../grids/table/paging-node.ts';
import { postTask } from '../../host/post-task.ts';
import { HeapSnapshotFakeWorker } from '../channel/fake-worker.ts';
import type { HeapSnapshotWorkerCall } from '../channel/messages.ts';
import type { TestNode } from '../testing.ts';

/** A worker that tells what it has been asked, and what it holds. */
export class WatchedWorker extends HeapSnapshotFakeWorker {
  readonly calls: HeapSnapshotWorkerCall[] = [];
  /** The ids of the providers that have not been released. */
  readonly providers = new Set<number>();
  readonly errors: string[] = [];
  isTerminated = false;
  private _answered = 0;

  constructor() {
    super();
    this.addEventListener('message', ({ data }) => {
      if ('eventName' in data) return;
      this._answered++;
      if (data.error) this.errors.push(data.error);
    });
  }

  get isIdle(): boolean {
    return this.isTerminated || this._answered === this.calls.length;
  }

  override postMessage(call: HeapSnapshotWorkerCall): void {
    this.calls.push(call);
    if (call.disposition === 'dispose') this.providers.delete(call.objectId);
    else if (call.methodName?.includes('Provider')) this.providers.add(call.newObjectId!);
    super.postMessage(call);
  }

  override terminate(): void {
    this.isTerminated = true;
    super.terminate();
  }
}

/** Until every call has its answer, and those have led to no further call. None may have failed. */
export async function settle(...workers: WatchedWorker[]): Promise<void> {
  const isIdle = async () => {
    // On a busy machine even a few classes take several slices to become rows.
    for (let task = 0; task < 20; task++) await new Promise<void>(resolve => postTask(resolve));
    return workers.every(worker => worker.isIdle);
  };
  await expect.poll(async () => (await isIdle()) && isIdle(), { interval: 5 }).toBe(true);
  expect(workers.flatMap(worker => worker.errors)).toEqual([]);
}

/** Objects of one class, under the keys "Class0", "Class1", …; each is a byte larger than the one before. */
export function instances(name: string, count: number, firstId: number): Record<string, TestNode> {
  return Object.fromEntries(
    Array.from({ length: count }, (_, index) => [
      `${name}${index}`,
      { name, size: 1 + index, id: firstId + 2 * index },
    ]),
  );
}

/** What the first cell of each row on display reads, in view or not: indented, and "…n" for a paging row. */
export function namesOf(grid: DataGrid): string[] {
  return [...grid.displayedNodes()].map(row => '  '.repeat(row.depth) + nameOf(row));
}

export function rowNamed(grid: DataGrid, name: string): DataGridNode {
  const row = [...grid.displayedNodes()].find(row => nameOf(row) === name);
  if (!row) throw new Error(`No "${name}" among ${namesOf(grid).join(', ')}`);
  return row;
}

function nameOf(row: DataGridNode): string {
  if (row instanceof ShowMoreDataGridNode) return row.showAll.textContent.replace('Show all ', '…');
  return row.createCell(row.dataGrid!.disclosureColumnIdentifier!).textContent;
}

/** The texts of a row's cells after the first, with "|" between them and without thin spaces. */
export function numbersOf(row: DataGridNode): string {
  const cells = row.dataGrid!.columnsArray.slice(1).map(({ identifier }) => row.createCell(identifier));
  const texts = cells.map(cell => cell.textContent);
  return texts.join('|').replaceAll('\u2009', '');
}

export function clickHeader(grid: DataGrid, column: string): void {
  grid.headerTableHeader(column)!.click();
}

export function highlightedName(grid: DataGrid): string | undefined {
  return grid.element.querySelector('.highlighted-row .object-column')?.textContent;
}
