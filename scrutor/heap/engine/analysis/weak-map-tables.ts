import type { HeapGraph } from '../graph/heap-graph.ts';
import { isOwned, type Ownership } from './ownership.ts';

const entryName = /part of key \(.* @(\d+)\) -> value \(.* pair in WeakMap \(table @(\d+)\)$/s;
/** A page's own strings may be long, and only the end tells which are worth reading. */
const entryNameEnd = /pair in WeakMap \(table @\d+\)$/;
const entryNameEndLength = 50;

/**
 * The value of a weak map's entry lives no longer than its key. The script engine gives it two edges, one from the
 * key and one from the map's table, and describes the entry in the names of both. By position in `strings`, here is
 * the id of the table whose edge of that name does not count. It is 0 for every other name, and where the page does
 * not own the key, which would leave the value to nobody.
 */
export function findWeakMapTables(graph: HeapGraph, ownership: Ownership | null): Uint32Array {
  const tables = new Uint32Array(graph.strings.length);
  /** By the key's id: the positions of the names of its entries. */
  const entries = new Map<number, number[]>();
  for (const [position, text] of graph.strings.entries()) {
    if (!text.endsWith(')') || !entryNameEnd.test(text.slice(-entryNameEndLength))) continue;
    const [, key, table] = entryName.exec(text)?.map(Number) ?? [];
    if (!table) continue;
    tables[position] = table;
    entries.set(key, [...(entries.get(key) ?? []), position]);
  }

  if (!ownership || !entries.size) return tables;
  for (let ordinal = 0; ordinal < graph.nodeCount; ordinal++) {
    if (isOwned(ownership, ordinal)) continue;
    for (const position of entries.get(graph.nodeId(graph.indexOf(ordinal))) ?? []) tables[position] = 0;
  }
  return tables;
}
