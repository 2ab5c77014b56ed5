import type { SerializedHeapSnapshotNode } from '../../channel/records.ts';
import { HeapSnapshotNode } from '../graph/node.ts';
import type { JSHeapSnapshot } from './js-heap-snapshot.ts';

export const nodeFlags = { canBeQueried: 1, detachedDOMTreeNode: 2, pageObject: 4 } as const;

const engineTypes = new Set(['hidden', 'code', 'object shape', 'synthetic']);

/** A concatenated string is read until it has this many characters; its pieces are taken whole. */
const consStringLength = 1024;

export class JSHeapSnapshotNode extends HeapSnapshotNode {
  declare protected readonly _snapshot: JSHeapSnapshot;

  id(): number {
    return this._graph.nodeId(this.nodeIndex);
  }

  override name(): string {
    if (!this._isConsString()) return super.name();
    this._snapshot._lazyStringCache ??= new Map();
    const name = this._snapshot._lazyStringCache.get(this.nodeIndex) ?? this._consStringName();
    this._snapshot._lazyStringCache.set(this.nodeIndex, name);
    return name;
  }

  className(): string {
    if (this._isNamedByClass()) return this.name();
    const type = this.type();
    if (type === 'hidden') return '(system)';
    return type === 'code' ? '(compiled code)' : `(${type})`;
  }

  classIndex(): number {
    return this._isNamedByClass() ? this._name() : -1 - this._graph.nodeType(this.nodeIndex);
  }

  canBeQueried(): boolean {
    return this._has(nodeFlags.canBeQueried);
  }

  isUserObject(): boolean {
    return this._snapshot.isOwned(this.ordinal());
  }

  isHidden(): boolean {
    return this.type() === 'hidden';
  }

  /** What holds the variables of a scope that its functions use after it has ended. */
  isContext(): boolean {
    return this.type() === 'object' && this.name() === 'system / Context';
  }

  /** As opposed to what the engine keeps for itself. */
  isOfProgram(): boolean {
    return !engineTypes.has(this.type());
  }

  isSynthetic(): boolean {
    return this.type() === 'synthetic';
  }

  isUserRoot(): boolean {
    return !this.isSynthetic();
  }

  isDocumentDOMTreesRoot(): boolean {
    return this.isSynthetic() && this.name() === '(Document DOM trees)';
  }

  override serialize(): SerializedHeapSnapshotNode {
    const record = super.serialize();
    if (this.canBeQueried()) record.canBeQueried = true;
    if (this._has(nodeFlags.detachedDOMTreeNode)) record.detachedDOMTreeNode = true;
    return record;
  }

  private _has(flag: number): boolean {
    return (this._snapshot._flags[this.ordinal()] & flag) !== 0;
  }

  private _isNamedByClass(): boolean {
    const type = this.type();
    return type === 'object' || type === 'native';
  }

  private _isConsString(): boolean {
    return this.type() === 'concatenated string';
  }

  private _consStringName(): string {
    // A sound string goes down through the heap at most once, and then gains a character at every other step. One
    // that contains itself would never end.
    let stepsLeft = this._graph.nodeCount + 2 * consStringLength;
    const piece = this._snapshot.createNode(this.nodeIndex);
    const stack = [this.nodeIndex];
    let text = '';
    while (stack.length && text.length < consStringLength && stepsLeft-- > 0) {
      piece.moveTo(stack.pop()!);
      if (piece._isConsString()) stack.push(...piece._part('second'), ...piece._part('first'));
      else text += piece.name();
    }
    return text;
  }

  /** Its node index, unless the string lacks it. */
  private _part(name: 'first' | 'second'): [nodeIndex: number] | [] {
    for (const edge of this._snapshot.edgesOf(this)) {
      if (edge.isInternal() && edge.name() === name) return [edge.node().nodeIndex];
    }
    return [];
  }
}
