/*
 * Builds the table in which the entries of an object store or an index are read. A row turns key,
 * primary key and value into elements once, when it is made, and the grid places them by column
 * id, so the ids given to the columns have to agree with the names of the row's cells. Objects and
 * arrays become trees that can be opened, other values plain text.
 */
import '../../objects/formatted-values.css';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { ColumnDescriptor } from '../../grids/table/columns/columns.ts';
import { DataGrid, readingRowHeight } from '../../grids/table/data-grid.ts';
import { DataGridNode } from '../../grids/table/data-grid-node.ts';
import { ObjectPropertiesSection } from '../../objects/object-property-tree.ts';
import type { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { textToCopy } from '../../ui/text/selected-text.ts';
import type { KeyPath } from '../model/indexed-db-keys.ts';
import type { Entry, Index, ObjectStore } from '../model/indexed-db-model.ts';

/** All its rows are in the page, so that each can grow with the object that is opened in it. */
export function createEntriesGrid(objectStore: ObjectStore, index: Index | undefined): DataGrid {
  // Only an index gets the primaryKey column, because there the key is the index key and says
  // nothing about the store's own. In a store the two are the same, so the primaryKey cell of its
  // rows simply has no column to appear in.
  const columns: ColumnDescriptor[] = [
    { id: 'number', title: UIString('#'), width: '50px', wholeTexts: ['99999'] },
    keyColumn('key', UIString('Key'), (index ?? objectStore).keyPath),
    ...(index ? [keyColumn('primaryKey', UIString('Primary key'), objectStore.keyPath)] : []),
    { id: 'value', title: UIString('Value') },
  ];
  const grid = new DataGrid(columns);
  grid.rowHeight = readingRowHeight;
  grid.renderInline();
  return grid;
}

export class IDBDataGridNode extends DataGridNode {
  constructor(number: number, { key, primaryKey, value }: Entry) {
    super({ number, key: formatValue(key), primaryKey: formatValue(primaryKey), value: formatValue(value) });
    this.selectable = false;
  }

  /** An object that is open has its properties in lines of their own. */
  protected override cellTextToCopy(columnIdentifier: string): string {
    const cell = this.cellInPage(columnIdentifier);
    return cell ? textToCopy(cell) : super.cellTextToCopy(columnIdentifier);
  }
}

function keyColumn(id: string, title: string, keyPath: KeyPath): ColumnDescriptor {
  const titleDOMFragment = document.createDocumentFragment();
  titleDOMFragment.append(title);
  const column = { id, titleDOMFragment, width: '26%' };
  // A null key path means that the keys are kept apart from the values, so the title has no path
  // to add.
  if (keyPath === null) return column;

  const isList = Array.isArray(keyPath);
  titleDOMFragment.append(` (${UIString('Key path: ')}${isList ? '[' : ''}`);
  // flat() lets a single path and a list take the same way. The path id gives (Key path: "id"),
  // the list of x and y gives (Key path: ["x", "y"]).
  [keyPath].flat().forEach((path, position) => {
    titleDOMFragment.append(position ? ', "' : '"');
    createChild(titleDOMFragment, 'span', 'source-code console-formatted-string').textContent = path;
    titleDOMFragment.append('"');
  });
  titleDOMFragment.append(isList ? '])' : ')');
  return column;
}

function formatValue(object: RemoteObject): HTMLElement {
  // The subtype goes first, since arrays and null both have the type object: an array gets a tree,
  // while null ends up as text.
  const kind = object.subtype ?? object.type;
  const element = createElementWithClass('div', `source-code console-formatted-${kind}`);
  if (kind === 'object' || kind === 'array') {
    const section = new ObjectPropertiesSection(object, object.description);
    section.editable = false;
    section.skipProto = true;
    element.append(section.element);
  } else {
    element.classList.add('primitive-value');
    element.textContent = kind === 'string' ? `"${object.description}"` : object.description;
  }
  return element;
}
