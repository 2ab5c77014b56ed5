/**
 * One step on the way from one sequence to another, with its stretch in both. "insert" has an empty one in the
 * first, "delete" in the second.
 */
export interface EditOperation {
  tag: 'equal' | 'insert' | 'delete' | 'replace';
  fromStart: number;
  fromEnd: number;
  toStart: number;
  toEnd: number;
}

interface Block {
  from: number;
  to: number;
  length: number;
}

/**
 * The steps that turn one sequence into the other, in order; together they cover both. The longest stretch that
 * the two share stays, then the longest before it and the longest behind it, and so on: people find that
 * easier to read than the fewest changes.
 */
export function editOperations<Item>(from: ArrayLike<Item>, to: ArrayLike<Item>): EditOperation[] {
  const operations: EditOperation[] = [];
  let fromStart = 0;
  let toStart = 0;
  const add = (tag: EditOperation['tag'], fromEnd: number, toEnd: number) => {
    operations.push({ tag, fromStart, fromEnd, toStart, toEnd });
    fromStart = fromEnd;
    toStart = toEnd;
  };

  const end: Block = { from: from.length, to: to.length, length: 0 };
  for (const block of [...matchingBlocks(from, to), end]) {
    const isDeleted = block.from > fromStart;
    const isInserted = block.to > toStart;
    if (isDeleted || isInserted)
      add(isDeleted ? (isInserted ? 'replace' : 'delete') : 'insert', block.from, block.to);
    if (!block.length) continue;
    const last = operations.at(-1);
    if (last?.tag === 'equal') {
      last.fromEnd = fromStart = block.from + block.length;
      last.toEnd = toStart = block.to + block.length;
    } else add('equal', block.from + block.length, block.to + block.length);
  }
  return operations;
}

/** In order, and without overlaps. */
function matchingBlocks<Item>(from: ArrayLike<Item>, to: ArrayLike<Item>): Block[] {
  const findLongest = longestBlockFinder(from, to);
  const blocks: Block[] = [];
  const ranges = [[0, from.length, 0, to.length]];
  while (ranges.length) {
    const [fromStart, fromEnd, toStart, toEnd] = ranges.pop() as [number, number, number, number];
    const block = findLongest(fromStart, fromEnd, toStart, toEnd);
    if (!block.length) continue;
    blocks.push(block);
    ranges.push([fromStart, block.from, toStart, block.to]);
    ranges.push([block.from + block.length, fromEnd, block.to + block.length, toEnd]);
  }
  return blocks.sort((a, b) => a.from - b.from);
}

/** Of several longest blocks the first one is found. */
function longestBlockFinder<Item>(from: ArrayLike<Item>, to: ArrayLike<Item>) {
  const places = new Map<Item, number[]>();
  for (let i = 0; i < to.length; i++) {
    const sameItem = places.get(to[i]);
    if (sameItem) sameItem.push(i);
    else places.set(to[i], [i]);
  }

  /** How long the common stretch is that ends before a place, for the last item of `from` and the one before. */
  let lengths = new Int32Array(to.length + 1);
  let previousLengths = new Int32Array(to.length + 1);

  return (fromStart: number, fromEnd: number, toStart: number, toEnd: number): Block => {
    const longest: Block = { from: fromStart, to: toStart, length: 0 };
    lengths.fill(0, toStart, toEnd + 1);
    previousLengths.fill(0, toStart, toEnd + 1);
    for (let i = fromStart; i < fromEnd; i++) {
      for (const place of places.get(from[i]) ?? []) {
        if (place < toStart) continue;
        if (place >= toEnd) break;
        const length = previousLengths[place] + 1;
        lengths[place + 1] = length;
        if (length > longest.length) {
          longest.from = i - length + 1;
          longest.to = place - length + 1;
          longest.length = length;
        }
      }
      [previousLengths, lengths] = [lengths, previousLengths];
      for (const place of (i > fromStart && places.get(from[i - 1])) || []) lengths[place + 1] = 0;
    }
    return longest;
  };
}
