import type { ProfileDataGridNode } from './profile-data-grid-node.ts';

// What is done alike to a row and to a whole tree. None of it recurses, since stacks may be thousands of frames
// deep, and none of it tells a grid: the rows that change are collapsed, or out of the grid meanwhile.

export type RowComparator = (a: ProfileDataGridNode, b: ProfileDataGridNode) => number;

export interface RowParent {
  readonly children: ProfileDataGridNode[];
  /** What `children` is in order by. */
  lastComparator: RowComparator | undefined;
  populate(): void;
  appendChild(child: ProfileDataGridNode): void;
  removeChild(child: ProfileDataGridNode): void;
  /** The child's function is being left out: takes over what it should of the child's time. */
  absorb(child: ProfileDataGridNode): void;
}

/** Sorts the children, and what is open below them. A collapsed row catches up when it is opened. */
export function sortBelow(top: RowParent, comparator: RowComparator): void {
  if (top.lastComparator === comparator) return;
  const parents = [top];
  for (const parent of parents) {
    parent.lastComparator = comparator;
    parent.children.sort(comparator).forEach((child, index) => {
      child._recalculateSiblings(index);
      if (child.lastComparator === comparator) return;
      if (child.expanded) parents.push(child);
      else child.shouldRefreshChildren = true;
    });
  }
}

/** Wherever the function stands below, what lies below it takes its place. The order is lost by that. */
export function excludeBelow(top: RowParent, callUID: number): void {
  const isExcluded = (row: ProfileDataGridNode) => row.callUID === callUID;
  const parents = [top];
  for (const parent of parents) {
    parent.populate();
    for (let child = parent.children.find(isExcluded); child; child = parent.children.find(isExcluded)) {
      parent.removeChild(child);
      parent.absorb(child);
      mergeChildren(child, parent);
    }
    parent.lastComparator = undefined;
    for (const child of parent.children) if (!child.defersExclusion(callUID)) parents.push(child);
  }
}

/** Rows of one function become one row with the sum of their times, all the way down. */
function mergeChildren(from: ProfileDataGridNode, into: RowParent): void {
  const pairs: [ProfileDataGridNode, RowParent][] = [[from, into]];
  for (const [source, target] of pairs) {
    source.populate();
    if (target !== into) target.populate();
    const { children } = source;
    source.removeChildren();
    const childrenByCallUID = new Map(target.children.map(row => [row.callUID, row]));
    for (const child of children) {
      const twin = childrenByCallUID.get(child.callUID);
      if (!twin) {
        target.appendChild(child);
        continue;
      }
      twin.selfTime += child.selfTime;
      twin.totalTime += child.totalTime;
      pairs.push([child, twin]);
    }
  }
}

/** Every row in the order of display, open or not. A row makes those below it once the walk has passed it. */
export function* allRowsBelow(top: RowParent): Generator<ProfileDataGridNode> {
  const ahead = top.children.toReversed();
  for (let row = ahead.pop(); row; row = ahead.pop()) {
    yield row;
    if (!row.hasChildren) continue;
    row.populate();
    for (let index = row.children.length - 1; index >= 0; index--) ahead.push(row.children[index]);
  }
}
