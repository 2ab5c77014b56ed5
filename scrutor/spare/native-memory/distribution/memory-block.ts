import { isRecord, numberOf, recordsOf, textOf } from '../../../protocol/foreign.ts';

/** One node of the tree that says what holds the browser's memory. */
export interface MemoryBlock {
  name: string;
  /** Bytes, with those of its children. */
  size: number;
  children?: MemoryBlock[];
}

/** The name of the blocks that hold what no other accounts for. */
export const remainderName = 'Other';

/** The root block, whose children add up to it: the remainder, which may be negative, is one more child. */
export function readDistribution(payload: unknown): MemoryBlock {
  const root = readBlock(payload);
  if (!root.size || !root.children) return root;
  const remainder = root.children.reduce((rest, child) => rest - child.size, root.size);
  if (remainder) root.children.push({ name: remainderName, size: remainder });
  return root;
}

function readBlock(payload: unknown): MemoryBlock {
  const { name, size, children } = isRecord(payload) ? payload : ({} as Record<string, unknown>);
  return { name: textOf(name), size: numberOf(size, 0), children: recordsOf(children)?.map(readBlock) };
}
