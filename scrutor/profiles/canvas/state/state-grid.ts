/*
 * Rebuilds a tree of rows whenever a state is shown, and carries over what the user would miss.
 * Before the old rows go, their texts and the user's place are saved. The new rows then get back
 * the open groups and scroll offset last saved for their kind, and are compared by key with the
 * old texts.
 */
import { naturalOrderComparator } from '../../../foundation/lists.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { DataGrid } from '../../../grids/table/data-grid.ts';
import { DataGridNode } from '../../../grids/table/data-grid-node.ts';
import { CanvasProfileDataGridHelper } from '../call-arguments.ts';
import type { ResourceState, ResourceStateDescriptor } from '../trace-log.ts';

/** How the user left a resource of some kind. */
interface Place {
  /**
   * Keys are paths of names, so they fit the rows of another resource of that kind.
   */
  expandedKeys: Set<string>;
  scrollTop: number;
  scrollLeft: number;
}

/** The state of one resource as a tree. What differs from the state before it, of the same kind, is marked. */
export class StateGrid {
  readonly grid = new DataGrid([{ title: UIString('Name'), disclosure: true }, { title: UIString('Value') }]);
  private _resourceId: string | undefined;
  /** Parents before their children. */
  private _rows: StateRow[] = [];
  private readonly _placeOfKind = new Map<string, Place>();

  constructor(private readonly _kindOf: (resourceId: string | undefined) => string) {}

  show(state: ResourceState | undefined): void {
    const formerKind = this._kindOf(this._resourceId);
    // Texts and place have to be taken before the rows are replaced below.
    const formerTexts = new Map(this._rows.map(row => [row.key, row.text]));
    // With nothing shown there is no place to keep, and saving one would overwrite a real one with
    // an empty one.
    if (this._resourceId !== undefined) this._placeOfKind.set(formerKind, this._place());
    this._resourceId = state?.id;
    this._rows = [];
    this.grid.rootNode.removeChildren();
    if (!state) return;

    this._appendRows(this.grid.rootNode, '', state.descriptors);
    const kind = this._kindOf(state.id);
    // When the kind is unchanged, this is the place saved a few lines above.
    const place = this._placeOfKind.get(kind);
    for (const row of this._rows) {
      if (place?.expandedKeys.has(row.key)) row.expand();
    }
    for (const row of kind === formerKind ? this._rows : []) {
      // A row that is new has no former text and so counts as changed. A row that is gone leaves
      // no mark.
      if (formerTexts.get(row.key) === row.text) continue;
      // Opens the groups above the row, which may still be closed.
      row.reveal();
      row.setRowClass('canvas-grid-node-highlighted', true);
    }
    if (!place) return;
    // The rows must be in the page first, since a container scrolls no further than its content
    // reaches. Scrolling comes last so that the saved offset holds.
    this.grid.writePage();
    this.grid.scrollContainer.scrollTo(place.scrollLeft, place.scrollTop);
  }

  private _place(): Place {
    const { scrollTop, scrollLeft } = this.grid.scrollContainer;
    const expandedKeys = new Set(this._rows.filter(row => row.expanded).map(row => row.key));
    return { expandedKeys, scrollTop, scrollLeft };
  }

  private _appendRows(parent: DataGridNode, parentKey: string, descriptors: ResourceStateDescriptor[]): void {
    // Sorts a copy, because the player keeps the state and may hand it out again.
    for (const descriptor of descriptors.toSorted(compareDescriptors)) {
      // The child er of #deep gets the key #deep#er, so rows of the same name in different groups
      // stay apart.
      const row = new StateRow(descriptor, `${parentKey}#${descriptor.name}`);
      this._rows.push(row);
      parent.appendChild(row);
      if (descriptor.values) this._appendRows(row, row.key, descriptor.values);
    }
  }
}

class StateRow extends DataGridNode {
  constructor(
    private readonly _descriptor: ResourceStateDescriptor,
    /** The names from the top level down to this row. */
    readonly key: string,
  ) {
    super();
    this.selectable = false;
  }

  /** Name and value in one text, whether or not the row is in the page. */
  get text(): string {
    const { name, value } = this._descriptor;
    // Quotes keep the string "1" apart from the number 1, so a change between them is marked.
    const quote = value?.type === 'string' ? '"' : '';
    return `${name}${this._lengthText()} ${value?.enumName || `${quote}${value?.description ?? ''}`}`;
  }

  override createCell(columnIdentifier: string): HTMLTableCellElement {
    const cell = super.createCell(columnIdentifier);
    const content = cell.firstElementChild!;
    const { name, enumValueForName, value } = this._descriptor;
    const { createEnumValueElement, createCallArgumentElement } = CanvasProfileDataGridHelper;
    if (columnIdentifier === '0') {
      // Compared with undefined because 0 is a valid number here.
      const label = enumValueForName === undefined ? name : createEnumValueElement(name, enumValueForName);
      content.append(label, this._lengthText());
    } else if (value) {
      content.append(createCallArgumentElement(value));
    }
    return cell;
  }

  private _lengthText(): string {
    const { isArray, values } = this._descriptor;
    // An empty array shows [0], and a group that is no array shows no length.
    return isArray && values ? `[${values.length}]` : '';
  }
}

/** Plain values first. */
function compareDescriptors(a: ResourceStateDescriptor, b: ResourceStateDescriptor): number {
  // A plain value against a group gives 0 - 1 = -1 and goes first; two of the same sort give 0,
  // and their names decide. An empty list counts as a group.
  return Number(Boolean(a.values)) - Number(Boolean(b.values)) || naturalOrderComparator(a.name, b.name);
}
