/*
 * Fills a table with one row per entry, and each row adds its size and time when its metadata
 * comes. Entries appear in the order that the caller has given them, until a change of sorting
 * makes `_sort` rearrange the rows. A row keeps the raw metadata beside the texts of its cells,
 * and the comparators read only the raw values.
 */
import { bytesToString } from '../../foundation/text/numbers.ts';
import { compareTo } from '../../foundation/text/text.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { DataGrid, readingRowHeight } from '../../grids/table/data-grid.ts';
import { DataGridNode } from '../../grids/table/data-grid-node.ts';
import { type Entry, FileEntry, type Metadata } from '../model/file-system-entries.ts';

/** What decides ahead of the name, by the column. Missing metadata counts as 0. */
const comparators = new Map<string | undefined, (a: EntryNode, b: EntryNode) => number>([
  ['type', (a, b) => compareTo(a.mimeType ?? '', b.mimeType ?? '')],
  ['size', (a, b) => (a.metadata?.size ?? 0) - (b.metadata?.size ?? 0)],
  ['time', (a, b) => (a.metadata?.modificationTime ?? 0) - (b.metadata?.modificationTime ?? 0)],
]);

/** The entries of a directory. Directories stand first in every order. */
export class DirectoryContentView extends DataGrid {
  constructor() {
    const column = { sortable: true, longText: true };
    super([
      {
        id: 'name',
        title: UIString('Name'),
        sort: 'ascending',
        weight: 18,
        wholeTexts: ['notes.md'],
        ...column,
      },
      { id: 'url', title: UIString('URL'), weight: 31, ...column },
      { id: 'type', title: UIString('Type'), weight: 15, ...column },
      {
        id: 'size',
        title: UIString('Size'),
        align: 'right',
        weight: 9,
        wholeTexts: [bytesToString(1023 * 1024)],
        ...column,
      },
      { id: 'time', title: UIString('Modification Time'), weight: 27, ...column },
    ]);
    this.rowHeight = readingRowHeight;
    this.applyColumnWeights();
    this.addEventListener('SortingChanged', () => this._sort());
  }

  /** In the order given, until the user sorts again. */
  showEntries(entries: Entry[]): void {
    this.rootNode.removeChildren();
    for (const entry of entries) this.rootNode.appendChild(new EntryNode(entry));
  }

  /**
   * The sign leaves the first term alone, so a descending order still has directories on top: for
   * a file `a` and a directory `b` that term is 1 - 0 = 1, which puts `b` first. Equal values fall
   * back to the names, as does a column without a comparator.
   */
  private _sort(): void {
    const compare = comparators.get(this.sortColumnIdentifier);
    const sign = this.isSortOrderAscending() ? 1 : -1;
    this.sortNodes<EntryNode>(
      (a, b) =>
        Number(b.entry.isDirectory) - Number(a.entry.isDirectory) ||
        sign * (compare?.(a, b) || compareTo(a.entry.name, b.entry.name)),
    );
  }
}

/** Asks for its metadata at once, in view or not: sorting needs it. */
class EntryNode extends DataGridNode {
  /**
   * Undefined for a directory, so in an order by type all directories compare as '' and their
   * names decide.
   */
  readonly mimeType: string | undefined;
  metadata: Metadata | undefined;

  constructor(readonly entry: Entry) {
    const mimeType = entry instanceof FileEntry ? entry.mimeType : undefined;
    super({ name: entry.name, url: entry.url, type: mimeType ?? UIString('Directory') });
    this.mimeType = mimeType;
    entry.requestMetadata((_errorCode, metadata) => {
      if (!metadata) return;
      // Kept as numbers for sorting. The text of a time begins with the weekday, which would put
      // Friday before Monday.
      this.metadata = metadata;
      this.data = {
        ...this.data,
        size: entry.isDirectory ? UIString('-') : bytesToString(metadata.size),
        time: new Date(metadata.modificationTime).toUTCString(),
      };
    });
  }
}
