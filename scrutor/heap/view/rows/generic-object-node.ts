/*
 * Holds what rows for single heap objects have in common: the name, the label with its id, the
 * size and distance cells, and the way to the live object. What is drawn comes from the record
 * received when the row was made, so it needs no further request. Subclasses supply the provider
 * for the rows below, and ask whether there are children once the fields that it needs are set.
 */
import '../../../objects/formatted-values.css';
import { createChild } from '../../../foundation/page/elements.ts';
import { trimMiddle, trimURL } from '../../../foundation/text/text.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { HeapProfilerAgent } from '../../../protocol/agents.ts';
import { RemoteObject } from '../../../runtime/objects/remote-object.ts';
import type { SerializedHeapSnapshotNode } from '../../channel/records.ts';
import type { HeapSnapshotProxy } from '../../channel/snapshot-proxy.ts';
import type { HeapSnapshotSortableDataGrid } from '../grids/sortable-data-grid.ts';
import { amountOf, type CellValue, HeapSnapshotGridNode, writeName } from './grid-node.ts';

/** Of the address in a window's name. */
const maxWindowURLLength = 40;

/** A row that stands for one object of the heap. */
export abstract class HeapSnapshotGenericObjectNode<Item = unknown> extends HeapSnapshotGridNode<Item> {
  /**
   * The record's own name, except for a window: its address is shortened once, so that the label
   * and searches see the same text.
   */
  readonly _name: string;

  /** The object lies in `snapshot`, which in a comparison may be the base. */
  constructor(
    grid: HeapSnapshotSortableDataGrid,
    readonly snapshot: HeapSnapshotProxy,
    protected readonly _node: SerializedHeapSnapshotNode,
  ) {
    super(grid, false);
    this._name = isWindow(_node) ? shortenWindowURL(_node.name) : _node.name;
  }

  get snapshotNodeId(): number {
    return this._node.id;
  }

  get snapshotNodeIndex(): number {
    return this._node.nodeIndex;
  }

  get _distance(): number {
    return this._node.distance;
  }

  protected updateHasChildren(): void {
    // The first use of `childRows` makes the provider, so even a row that is never opened holds
    // one until it is disposed. An answer that comes after that is dropped.
    this.childRows.isEmpty(isEmpty => {
      this.hasChildren = !isEmpty;
    });
  }

  /** The object as it is now in the inspected page. */
  queryObjectContent(
    callback: (object: RemoteObject, wasThrown: boolean) => void,
    objectGroup: string,
  ): void {
    if (this._node.type === 'string') {
      // Answered at once from the row, without asking the page; only the names of windows are
      // altered, so a string's is as received.
      callback(RemoteObject.fromPrimitiveValue(this._name), false);
      return;
    }
    HeapProfilerAgent.getObjectByHeapObjectId(String(this.snapshotNodeId), objectGroup, (error, payload) => {
      const object = RemoteObject.fromReply(error, payload);
      // A failed lookup still gives the caller an object to show: a text in place of the value.
      callback(object ?? RemoteObject.fromPrimitiveValue(UIString('Preview is not available')), false);
    });
  }

  protected override _fillObjectCell(content: HTMLElement): void {
    const { _node: node } = this;
    content.classList.add('source-code', 'event-properties');
    const { text, style } = describeValue(node.type, this._name);
    const value = createChild(content, 'span', `value console-formatted-${style}`);
    // A plain `Object` says nothing beyond its id, so its label stays empty. A string of that text
    // has quotes and is drawn.
    writeName(value, text === 'Object' ? '' : text);
    if (node.type === 'string' || isWindow(node) || node.canBeQueried) value.classList.add('highlight');
    if (node.detachedDOMTreeNode) value.classList.add('detached-dom-tree-node');
    createChild(content, 'span', 'console-formatted-id').textContent = ` @${node.id}`;
  }

  protected _valueOf(column: string): CellValue | undefined {
    const { _node: node, snapshot } = this;
    if (column === 'distance') return { text: String(node.distance) };
    if (column === 'shallowSize') return amountOf(node.selfSize, snapshot.totalSize);
    if (column === 'retainedSize') return amountOf(node.retainedSize, snapshot.totalSize);
    return undefined;
  }
}

/** For a grid's root row, which is not shown and needs nothing but its place. No object has this id. */
export function rootRecord(nodeIndex: number): SerializedHeapSnapshotNode {
  return { nodeIndex, id: -1, name: '', type: '', distance: 0, selfSize: 0, retainedSize: 0 };
}

function isWindow({ type, name }: SerializedHeapSnapshotNode): boolean {
  return type === 'object' && name.startsWith('Window');
}

/** "Window / http://host/path" loses its scheme, and the middle of a long address. */
function shortenWindowURL(name: string): string {
  const slash = name.indexOf('/');
  if (slash < 0) return name;
  const url = trimURL(name.slice(slash + 1).trimStart());
  // In the form above the slash is at 7, so 9 characters stay: the word, the slash and the blanks
  // around it.
  return name.slice(0, slash + 2) + trimMiddle(url, maxWindowURLLength);
}

function describeValue(type: string, name: string): { text: string; style: string } {
  switch (type) {
    case 'string':
    case 'concatenated string':
      return { text: `"${name}"`, style: 'string' };
    case 'regexp':
      return { text: `/${name}/`, style: 'string' };
    case 'closure':
      // A closure without a name reads `function()`, without the gap.
      return { text: name ? `function ${name}()` : 'function()', style: 'function' };
    case 'number':
      return { text: name, style: 'number' };
    case 'hidden':
      return { text: name, style: 'null' };
    case 'array':
      return { text: `${name}[]`, style: 'object' };
    default:
      return { text: name, style: 'object' };
  }
}
