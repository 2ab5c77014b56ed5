/*
 * Tells the kind of one edge of the engine's graph, its name, and how it reads as a step of a
 * path. The graph holds one number for an edge, which is either the name itself or an index into
 * the shared strings. Both hasStringName() and toString() go through name(), so they see a
 * shortcut's number as a number.
 */
import { HeapSnapshotEdge } from '../graph/edge.ts';
import type { JSHeapSnapshotNode } from './js-node.ts';

export class JSHeapSnapshotEdge extends HeapSnapshotEdge<JSHeapSnapshotNode> {
  /** A shortcut may lead to an element, and has its number as a text then. */
  name(): string | number {
    if (this._graph.isNumbered(this.edgeIndex)) return this._nameOrIndex();
    const text = this._graph.strings[this._nameOrIndex()];
    if (!this.isShortcut()) return text;
    // parseInt takes leading digits: a shortcut "7" gives 7 and prints as [7], "9px" gives 9, and
    // "x y" stays a text.
    const number = Number.parseInt(text, 10);
    return Number.isNaN(number) ? text : number;
  }

  hasStringName(): boolean {
    return typeof this.name() === 'string';
  }

  _nameOrIndex(): number {
    return this._graph.edgeNameOrIndex(this.edgeIndex);
  }

  isElement(): boolean {
    return this.type() === 'element';
  }

  isHidden(): boolean {
    return this.type() === 'hidden';
  }

  isWeak(): boolean {
    return this.type() === 'weak';
  }

  isInternal(): boolean {
    return this.type() === 'internal';
  }

  isInvisible(): boolean {
    return this.type() === 'invisible';
  }

  isShortcut(): boolean {
    return this.type() === 'shortcut';
  }

  /** As a step of a path: `.length`, `[0]`, `["two words"]`. */
  override toString(): string {
    const name = this.name();
    switch (this.type()) {
      case 'context':
        return `->${name}`;
      case 'element':
      case 'property':
      case 'shortcut':
        if (typeof name === 'number') return `[${name}]`;
        return name.includes(' ') ? `["${name}"]` : `.${name}`;
      case 'weak':
        return `[[${name}]]`;
      case 'internal':
      case 'hidden':
      case 'invisible':
        return `{${name}}`;
      default:
        return `?${name}?`;
    }
  }
}
