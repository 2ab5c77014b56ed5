/** The items of a list by what tells them apart, or the fields of a record by their names. */
type Parts = Map<string, unknown>;

type ApplyPart = (before: unknown, after: unknown, other: unknown) => unknown;

/**
 * What has changed from `before` to `after`, done to another version of the same list or record. What both have
 * changed is as in `after`.
 *
 * @param itemFields The fields that tell the items of a list apart, also of the lists in a record. Items that are
 *   no records stand for themselves.
 */
export function applyChange(
  before: unknown,
  after: unknown,
  other: unknown,
  itemFields: readonly string[],
): unknown {
  const itemsOf = (list: unknown) => partsOfList(list, itemFields);
  const applyToList: ApplyPart = (before, after, other) => {
    if (!Array.isArray(after) || !Array.isArray(other)) return after;
    const items = applyToParts(itemsOf(before), itemsOf(after), itemsOf(other), applyToItem);
    return [...items.values()];
  };
  return Array.isArray(after)
    ? applyToList(before, after, other)
    : applyToRecord(before, after, other, applyToList);
}

/** A field of an item is one value, whatever it holds: a position is of no use with the line of another. */
const applyToItem: ApplyPart = (before, after, other) =>
  applyToRecord(before, after, other, (_before, after) => after);

function applyToRecord(before: unknown, after: unknown, other: unknown, applyToField: ApplyPart): unknown {
  if (!isRecord(after) || !isRecord(other)) return after;
  const fieldsOf = (record: unknown): Parts => new Map(isRecord(record) ? Object.entries(record) : []);
  return Object.fromEntries(applyToParts(fieldsOf(before), fieldsOf(after), fieldsOf(other), applyToField));
}

/** In the order of `after`; each part that only `other` has keeps its place behind its neighbour. */
function applyToParts(before: Parts, after: Parts, other: Parts, applyPart: ApplyPart): Parts {
  const addedBehind = new Map<string | undefined, string[]>();
  let neighbour: string | undefined;
  for (const id of other.keys()) {
    if (after.has(id)) neighbour = id;
    else if (before.has(id)) continue;
    else if (addedBehind.has(neighbour)) addedBehind.get(neighbour)!.push(id);
    else addedBehind.set(neighbour, [id]);
  }

  const parts: Parts = new Map();
  const takeAddedBehind = (id: string | undefined) => {
    for (const added of addedBehind.get(id) ?? []) parts.set(added, other.get(added));
  };
  takeAddedBehind(undefined);
  for (const [id, part] of after) {
    const hasChanged = JSON.stringify(part) !== JSON.stringify(before.get(id));
    if (hasChanged) parts.set(id, other.has(id) ? applyPart(before.get(id), part, other.get(id)) : part);
    else if (other.has(id)) parts.set(id, other.get(id));
    takeAddedBehind(id);
  }
  return parts;
}

/** An item that is there twice counts as two. */
function partsOfList(list: unknown, itemFields: readonly string[]): Parts {
  const items: Parts = new Map();
  const counts = new Map<string, number>();
  for (const item of Array.isArray(list) ? list : []) {
    const id = JSON.stringify(isRecord(item) ? itemFields.map(field => item[field]) : item);
    const count = counts.get(id) ?? 0;
    counts.set(id, count + 1);
    items.set(`${count} ${id}`, item);
  }
  return items;
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
