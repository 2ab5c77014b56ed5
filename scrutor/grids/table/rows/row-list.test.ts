/*
 * Applies 2000 random steps to a `RowList` and to a plain array alike, and at every 50th compares
 * order, sums, offsets, neighbours and searches. The array is simply walked from end to end, so
 * its answers share none of the block arithmetic under test.
 */
import { expect, test } from 'vitest';
import { gridHeight, type ListedRow, RowList } from './row-list.ts';

interface Row extends ListedRow {
  name: number;
}

const createRow = (name: number): Row => ({ name, _block: undefined, _listedHeight: gridHeight, _index: 0 });

const nameOf = ({ name }: Row) => name;
/** As one text, since thousands of list items take long to compare. */
const namesOf = (rows: Iterable<Row>) => Array.from(rows, nameOf).join();

/** The same numbers in every run. */
function createRandom(): (below: number) => number {
  let seed = 7;
  return below => {
    // The products stay below 2 ** 53 and so are exact. From 7 the first seed is 337897; a seed of
    // 0 would stay 0 for ever.
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
}

test('agrees with a plain list through thousands of random changes', () => {
  const random = createRandom();
  const list = new RowList<Row>();
  list.rowHeight = 20;
  const plain: Row[] = [];
  const heightOf = (row: Row) => (row._listedHeight === gridHeight ? 20 : row._listedHeight);
  let names = 0;

  for (let step = 0; step < 2000; ++step) {
    const at = random(plain.length + 1);
    const kind = random(10);
    // An empty list gets a row whatever the kind, so the branches below find at least one to work
    // on.
    if (kind < 3 || !plain.length) {
      const row = createRow(names++);
      list.append(row);
      plain.push(row);
    } else if (kind < 6) {
      // Kind 5 brings up to 699 rows, more than the 512 that an insertion may fill a block to, so
      // new blocks arise; the others bring 0 to 3.
      const rows = Array.from({ length: random(kind === 5 ? 700 : 4) }, () => createRow(names++));
      list.insertAfter(plain[at - 1], rows);
      plain.splice(at, 0, ...rows);
    } else if (kind < 8) {
      const first = random(plain.length);
      const last = Math.min(plain.length - 1, first + random(kind === 7 ? 600 : 2));
      list.remove(plain[first], plain[last]);
      const removed = plain.splice(first, last - first + 1);
      expect(removed.filter(row => list.has(row))).toEqual([]);
    } else {
      list.setHeight(plain[random(plain.length)], [0, gridHeight, 32][random(3)]);
    }
    if (step % 50 || !plain.length) continue;

    expect(namesOf(list)).toBe(namesOf(plain));
    expect(list.length).toBe(plain.length);
    expect(list.height).toBe(plain.reduce((sum, row) => sum + heightOf(row), 0));
    const row = plain[random(plain.length)];
    const index = plain.indexOf(row);
    const offset = plain.slice(0, index).reduce((sum, before) => sum + heightOf(before), 0);
    expect(list.offsetOf(row)).toBe(offset);
    expect(list.neighbour(row, 1)).toBe(plain.slice(index + 1).find(heightOf));
    expect(list.neighbour(row, -1)).toBe(plain.slice(0, index).findLast(heightOf));
    expect(namesOf(list.after(row))).toBe(namesOf(plain.slice(index + 1)));
    expect(list.lastThatPasses(other => plain.indexOf(other) <= index)).toBe(row);
    // A row without height lies at no pixel, so a search by pixel can't find it.
    if (!heightOf(row)) continue;
    // With rows of 20 and 32 pixels above, this asks for 52 to 53: the row before ends at 52 and
    // the next begins at 72 or later, so one row is found.
    const { rows, top } = list.between(offset, offset + 1);
    expect([rows.map(nameOf), top]).toEqual([[row.name], offset]);
  }
});
