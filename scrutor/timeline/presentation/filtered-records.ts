import type { TimelineRecord } from './timeline-record.ts';

/** The children of one record, while they are walked. */
interface Level {
  owner: TimelineRecord;
  nextChild: number;
  /** Whether the owner, or a record above it, is collapsed. */
  isConcealed: boolean;
  /** The length of the list when the owner's descendants began. */
  start: number;
}

/**
 * The rows of the list: the visible records that no collapsed one conceals, each before its descendants. Sets
 * `expandable` and `visibleChildrenCount` of every record.
 *
 * With `revealsMatches` a visible record brings its ancestors along and opens them, except one that the user has
 * collapsed by hand.
 */
export function listVisibleRecords(
  root: TimelineRecord,
  isVisible: (record: TimelineRecord) => boolean,
  revealsMatches: boolean,
): TimelineRecord[] {
  const list: TimelineRecord[] = [];
  const stack: Level[] = [{ owner: root, nextChild: 0, isConcealed: false, start: 0 }];
  /** While matches are revealed: the owners of the levels before this index are in the list. */
  let firstUnlisted = 1;

  const append = (record: TimelineRecord, { owner }: Level) => {
    if (owner !== root) owner.collapsed = false;
    list.push(record);
  };
  const listAncestors = () => {
    for (; firstUnlisted < stack.length; firstUnlisted++) {
      const outer = stack[firstUnlisted - 1];
      if (outer.isConcealed) {
        outer.owner.expandable = true;
        return;
      }
      append(stack[firstUnlisted].owner, outer);
      stack[firstUnlisted].start = list.length;
    }
  };

  while (stack.length) {
    const level = stack[stack.length - 1];
    const { owner } = level;
    if (level.nextChild === owner.children.length) {
      owner.visibleChildrenCount = list.length - level.start;
      stack.pop();
      firstUnlisted = Math.min(firstUnlisted, stack.length);
      continue;
    }
    const record = owner.children[level.nextChild++];
    const passes = isVisible(record);
    if (passes) {
      owner.expandable = true;
      if (revealsMatches) listAncestors();
      if (!level.isConcealed) append(record, level);
    }
    if (!record.children.length) continue;
    record.expandable = false;
    const isConcealed = level.isConcealed || (record.collapsed && (!revealsMatches || record.clicked));
    stack.push({ owner: record, nextChild: 0, isConcealed, start: list.length });
    if (passes && !level.isConcealed) firstUnlisted = stack.length;
  }
  return list;
}
