/** By ordinal: a node belongs to the page when its entry has the flag. */
export interface Ownership {
  map: Uint8Array;
  flag: number;
}

/** Without a map every node does. */
export function isOwned(ownership: Ownership | null, ordinal: number): boolean {
  return !ownership || (ownership.map[ordinal] & ownership.flag) !== 0;
}
