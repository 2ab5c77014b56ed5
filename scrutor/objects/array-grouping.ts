/*
 * Fills a tree node with the contents of a long array without fetching it whole. The page is first
 * asked to cut a stretch into ranges; each becomes a group that repeats this when opened, until a
 * stretch is small enough for its elements to be fetched as one fragment object and appended as
 * rows. The answers come through callbacks, so a target carries the node, the array and a check
 * that the load is still wanted. A failure at any step replaces the partial rows with a notice.
 */
import { sprintf } from '../foundation/text/format.ts';
import type { CallArgument, ObjectHandle } from '../runtime/objects/object-handle.ts';
import { compareProperties, type RemoteObjectProperty } from '../runtime/objects/remote-object-property.ts';
import type { TreeNode } from '../ui/tree/tree-node.ts';
import {
  bucketThreshold,
  buildArrayFragment,
  buildObjectFragment,
  type IndexRange,
  packRanges,
  rangesOf,
  sparseIterationThreshold,
} from './array-functions.ts';
import {
  beginLoad,
  LoadedTreeElement,
  type PropertyGroup,
  sectionOf,
  showUnreadable,
} from './row-loading.ts';

/** Where a part of an array is shown. */
interface Target {
  node: TreeNode;
  array: ObjectHandle;
  /**
   * Asked when an answer arrives, before the node is touched, because another load may have begun
   * on it in the meantime.
   */
  isWanted(): boolean;
}

/** Appends a long array to an empty node: its elements in buckets, then its other properties. */
export function populateArray(node: TreeNode, array: ObjectHandle): void {
  const target = { node, array, isWanted: beginLoad(node) };
  // An empty array gives 0 to -1, which yields no ranges, and just the other properties follow.
  // They are requested after the elements.
  populateRanges(target, 0, array.arrayLength() - 1, () => populateNonIndexProperties(target));
}

/** A stretch of an array, which loads its elements when it is opened. */
export class ArrayGroupingTreeElement extends LoadedTreeElement implements PropertyGroup {
  private _populated = false;

  constructor(
    private readonly _array: ObjectHandle,
    private readonly _range: IndexRange,
  ) {
    const [first, last] = _range;
    super(sprintf('[%d … %d]', first, last), undefined, true);
    this.toggleOnClick = true;
    this.selectable = false;
  }

  holds(name: string): boolean {
    // Both ends belong to the range. A name that is no number, such as "length", becomes NaN and
    // fails both comparisons.
    const [first, last] = this._range;
    return Number(name) >= first && Number(name) <= last;
  }

  override onpopulate(): void {
    if (this._populated && !this.shouldRefreshChildren) return;
    this._populated = true;
    // A refresh loads everything again, so the old rows must go first or they would be doubled.
    this.removeChildren();
    const [first, last, count] = this._range;
    const target = { node: this, array: this._array, isWanted: beginLoad(this) };
    // A group of 10,000 is cut into 100 groups of 100. One of exactly 100 comes back as a single
    // range, which is fetched as elements, so the nesting ends there.
    if (count >= bucketThreshold) populateRanges(target, first, last);
    else populateAsFragment(target, first, last);
  }

  override onattach(): void {
    this.listItemElement!.classList.add('name');
  }
}

function populateRanges(target: Target, from: number, to: number, afterwards?: () => void): void {
  const { node, array, isWanted } = target;
  // The order is that of the parameters in the text of `packRanges`.
  const values = [from, to, bucketThreshold, sparseIterationThreshold];
  array.callFunctionJSON(packRanges, values.map(asArgument), result => {
    const ranges = rangesOf(result);
    if (!ranges) {
      giveUp(target);
      return;
    }
    if (!isWanted()) return;
    for (const range of ranges) {
      const [first, last] = range;
      // A single range would make a group just like its parent, and a lone element needs no group.
      // Among several ranges only the last can hold a lone element, as the others are full buckets
      // of at least 100. So its row, which arrives later, still follows the groups.
      if (ranges.length === 1 || first === last) populateAsFragment(target, first, last);
      else node.appendChild(new ArrayGroupingTreeElement(array, range));
    }
    afterwards?.();
  });
}

function populateAsFragment(target: Target, from: number, to: number): void {
  const values = [from, to, sparseIterationThreshold];
  target.array.callFunction(buildArrayFragment, values.map(asArgument), (fragment, wasThrown) => {
    // The fragment has no prototype and holds nothing but the elements, so listing all its
    // properties adds no strangers.
    if (!fragment || wasThrown) giveUp(target);
    else fragment.getAllProperties(false, properties => appendRows(target, properties));
  });
}

function asArgument(value: number): CallArgument {
  return { value };
}

function populateNonIndexProperties(target: Target): void {
  target.array.callFunction(buildObjectFragment, undefined, (fragment, wasThrown) => {
    // The fragment shares the array's prototype, so its own properties are asked for and not the
    // inherited ones.
    if (!fragment || wasThrown) giveUp(target);
    else fragment.getOwnProperties(properties => appendRows(target, properties));
  });
}

/** An array of which a part is missing would pass for a shorter one. */
function giveUp({ node, isWanted }: Target): void {
  if (!isWanted()) return;
  // Starting a new load makes the answers still on their way unwanted, so none can add rows beside
  // the notice.
  beginLoad(node);
  showUnreadable(node);
}

function appendRows(target: Target, properties: RemoteObjectProperty<ObjectHandle>[] | null): void {
  const { node, array, isWanted } = target;
  // A missing list is reported even though the function returns next; `giveUp` checks for itself
  // whether the load is still wanted.
  if (!properties) giveUp(target);
  if (!properties || !isWanted()) return;
  const { treeElementConstructor } = sectionOf(node);
  for (const property of properties.toSorted(compareProperties)) {
    // The properties were read from a temporary copy, so they are tied back to the array they
    // really belong to.
    property.parentObject = array;
    const row = new treeElementConstructor(property);
    row.readOnly = true;
    node.appendChild(row);
  }
}
