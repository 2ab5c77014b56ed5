import { DocInput } from '@codemirror/language';
import type { ChangeDesc, Text } from '@codemirror/state';
import { type ChangedRange, type Parser, type PartialParse, Tree, TreeFragment } from '@lezer/common';

/** So many characters at least are parsed before a tree is made of them, which takes 1 ms. */
const shortestStep = 100_000;

/** By this part of itself the tree grows in one step: for a quarter of 9 MB alone, making it takes 30 ms. */
const growth = 1 / 8;

/**
 * The tree of a text that is too long to be parsed in one go. It grows from the text's start, a few milliseconds at a
 * time, and is then the same as if it had been made at once. After an edit only what has changed is parsed again.
 */
export class GrowingTree {
  private _tree = Tree.empty;
  private _length = 0;
  /** There while a step is under way, which ends here. */
  private _parse: PartialParse | undefined;
  private _stepEnd = 0;

  constructor(
    readonly parser: Parser,
    private readonly _doc: Text,
    private _fragments: readonly TreeFragment[] = [],
  ) {}

  /** Covers the text up to `length`. */
  get tree(): Tree {
    return this._tree;
  }

  get length(): number {
    return this._length;
  }

  /** The tree of the changed text. It has to grow anew, but is quick where it knows the text. */
  afterChanges(changes: ChangeDesc, doc: Text): GrowingTree {
    const ranges: ChangedRange[] = [];
    changes.iterChangedRanges((fromA, toA, fromB, toB) => ranges.push({ fromA, toA, fromB, toB }));
    return new GrowingTree(this.parser, doc, TreeFragment.applyChanges(this._fragments, ranges));
  }

  /** Works for so many milliseconds at most. True once the position is reached. */
  grow(position: number, time: number): boolean {
    const deadline = performance.now() + time;
    while (this._length < position) {
      this._parse ??= this._startStep(position);
      const tree = this._parse.advance();
      if (tree) this._endStep(tree);
      if (performance.now() > deadline) break;
    }
    return this._length >= position;
  }

  private _startStep(position: number): PartialParse {
    const parse = this.parser.startParse(new DocInput(this._doc), this._fragments);
    const longest = Math.max(shortestStep, Math.floor(this._length * growth));
    this._stepEnd = Math.min(position, this._length + longest, this._doc.length);
    if (this._stepEnd < this._doc.length) parse.stopAt(this._stepEnd);
    return parse;
  }

  private _endStep(tree: Tree): void {
    this._parse = undefined;
    this._tree = tree;
    this._length = this._stepEnd;
    this._fragments = TreeFragment.addTree(tree, this._fragments, this._length < this._doc.length);
  }
}
