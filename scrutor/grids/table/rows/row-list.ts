import { bisect } from '../../../foundation/lists.ts';

/** What the list keeps on each of its rows. A row is in one list at most. */
export interface ListedRow {
  _block: RowBlock<ListedRow> | undefined;
  /** `gridHeight`, or 0 while the row is filtered out, or the row's own height in pixels. */
  _listedHeight: number;
  /** For a sort, which knows the rows by numbers. */
  _index: number;
}

/** The row is as high as the grid's rows are. */
export const gridHeight = -1;

/** Rows of a fresh block; a block that has grown to twice as many is cut in two. */
const blockSize = 256;

/** A stretch of neighbouring rows with the sums that let a search pass over it. */
export interface RowBlock<Row> {
  rows: Row[];
  /** The block's place among the blocks. */
  index: number;
  /** Rows of the grid's height. */
  regular: number;
  /** Heights of the others together. */
  own: number;
}

/**
 * The rows of a grid in display order, with their heights. Rows that are filtered out keep their place
 * here and have no height.
 *
 * Every single step (insert, remove, find by pixel, pixel of a row) walks the blocks and one block's rows,
 * some hundred steps for 100,000 rows. A new row height costs nothing.
 */
export class RowList<Row extends ListedRow> {
  rowHeight = 16;
  length = 0;
  private _blocks: RowBlock<Row>[] = [];

  get first(): Row | undefined {
    return this._blocks[0]?.rows[0];
  }

  get last(): Row | undefined {
    return this._blocks.at(-1)?.rows.at(-1);
  }

  /** The sum of all heights, in pixels. */
  get height(): number {
    let height = 0;
    for (const block of this._blocks) height += this._heightOf(block);
    return height;
  }

  has(row: Row): boolean {
    return row._block !== undefined;
  }

  /** Whether the row is listed and not filtered out. */
  isDisplayed(row: Row): boolean {
    return row._block !== undefined && row._listedHeight !== 0;
  }

  *[Symbol.iterator](): IterableIterator<Row> {
    for (const block of this._blocks) yield* block.rows;
  }

  /** The rows that are not filtered out. */
  *displayed(): IterableIterator<Row> {
    for (const block of this._blocks) {
      for (const row of block.rows) if (row._listedHeight !== 0) yield row;
    }
  }

  /** A displayed row, or the first one, and those behind it. */
  *displayedFrom(row: Row | undefined): IterableIterator<Row> {
    if (!row) {
      yield* this.displayed();
      return;
    }
    yield row;
    for (const next of this.after(row)) if (next._listedHeight !== 0) yield next;
  }

  /** The rows behind a listed one, those that are filtered out too. */
  *after(row: Row): IterableIterator<Row> {
    let block: RowBlock<Row> | undefined = this._blockOf(row);
    let position = block.rows.indexOf(row) + 1;
    for (; block; block = this._blocks[block.index + 1], position = 0) {
      for (; position < block.rows.length; ++position) yield block.rows[position];
    }
  }

  /** The `_index` of every row, in display order. */
  indices(): Uint32Array {
    const indices = new Uint32Array(this.length);
    let place = 0;
    for (const { rows } of this._blocks) {
      for (let position = 0; position < rows.length; ++position) indices[place++] = rows[position]._index;
    }
    return indices;
  }

  /**
   * Lists these rows in a new order, given by their places in `rows`. They are visited in the order of `rows`,
   * which should be that of arrival: so they lie in memory, and any other way through them takes three times as
   * long.
   */
  reorder(
    rows: Row[],
    order: Uint32Array,
    onPlaced?: (row: Row, previous: Row | undefined, next: Row | undefined) => void,
  ): void {
    this._blocks = [];
    const positions = new Uint32Array(order.length);
    for (let start = 0; start < order.length; start += blockSize) {
      const block = createBlock<Row>([], this._blocks.length);
      const end = Math.min(start + blockSize, order.length);
      for (let position = start; position < end; ++position) {
        positions[order[position]] = position;
        block.rows.push(rows[order[position]]);
      }
      this._blocks.push(block);
    }
    for (let index = 0; index < rows.length; ++index) {
      const position = positions[index];
      this._count(this._blocks[Math.floor(position / blockSize)], rows[index]);
      onPlaced?.(rows[index], rows[order[position - 1]], rows[order[position + 1]]);
    }
  }

  append(row: Row): void {
    const block = this._blocks.at(-1);
    if (!block || block.rows.length >= blockSize) {
      this._insertBlocks(this._blocks.length, [row]);
    } else {
      block.rows.push(row);
      this._count(block, row);
    }
    this.length++;
  }

  /** Inserts rows behind another one; without it, at the start. */
  insertAfter(reference: Row | undefined, rows: Row[]): void {
    this.length += rows.length;
    const block = reference ? this._blockOf(reference) : this._blocks[0];
    if (!block) {
      this._insertBlocks(0, rows);
      return;
    }
    const position = reference ? block.rows.indexOf(reference) + 1 : 0;
    if (block.rows.length + rows.length <= 2 * blockSize) {
      block.rows.splice(position, 0, ...rows);
      for (const row of rows) this._count(block, row);
      return;
    }
    const behind = block.rows.splice(position);
    for (const row of behind) this._discount(block, row);
    this._insertBlocks(block.index + 1, [...rows, ...behind]);
    if (!block.rows.length) this._removeBlocks(block.index, 1);
  }

  /** Removes a row, or all from the first to the last. */
  remove(first: Row, last = first): void {
    const firstBlock = this._blockOf(first);
    const lastBlock = this._blockOf(last);
    let emptyFrom = firstBlock.index;
    let empty = 0;
    for (let index = firstBlock.index; index <= lastBlock.index; ++index) {
      const block = this._blocks[index];
      const start = block === firstBlock ? block.rows.indexOf(first) : 0;
      const end = block === lastBlock ? block.rows.indexOf(last) + 1 : block.rows.length;
      for (const row of block.rows.splice(start, end - start)) {
        this._discount(block, row);
        row._block = undefined;
      }
      this.length -= end - start;
      if (block.rows.length) emptyFrom = empty ? emptyFrom : index + 1;
      else empty++;
    }
    if (empty) this._removeBlocks(emptyFrom, empty);
  }

  /** `gridHeight`, 0 for a row that is filtered out, or a height of its own. */
  setHeight(row: Row, height: number): void {
    const former = row._listedHeight;
    if (former === height) return;
    row._listedHeight = height;
    const block = row._block as RowBlock<Row> | undefined;
    if (!block) return;
    // A first letter in a filter leads here with half of all rows, so this calls nothing.
    if (former === gridHeight) block.regular--;
    else block.own -= former;
    if (height === gridHeight) block.regular++;
    else block.own += height;
  }

  heightOf(row: Row): number {
    return row._listedHeight === gridHeight ? this.rowHeight : row._listedHeight;
  }

  /** The pixel at which a listed row begins. */
  offsetOf(row: Row): number {
    const own = this._blockOf(row);
    let offset = 0;
    for (let index = 0; index < own.index; ++index) offset += this._heightOf(this._blocks[index]);
    for (const other of own.rows) {
      if (other === row) break;
      offset += this.heightOf(other);
    }
    return offset;
  }

  /** The displayed rows that lie, in part at least, between two pixels, and where the first one begins. */
  between(top: number, bottom: number): { rows: Row[]; top: number } {
    const found: Row[] = [];
    let start = 0;
    let offset = 0;
    for (const block of this._blocks) {
      if (offset >= bottom) break;
      const height = this._heightOf(block);
      if (offset + height <= top) {
        offset += height;
        continue;
      }
      for (const row of block.rows) {
        const rowHeight = this.heightOf(row);
        if (rowHeight && offset + rowHeight > top && offset < bottom) {
          if (!found.length) start = offset;
          found.push(row);
        }
        offset += rowHeight;
      }
    }
    return { rows: found, top: start };
  }

  /** The next displayed row in a direction, or none. */
  neighbour(row: Row, step: 1 | -1): Row | undefined {
    let block: RowBlock<Row> | undefined = this._blockOf(row);
    let position = block.rows.indexOf(row) + step;
    while (block) {
      for (; position >= 0 && position < block.rows.length; position += step) {
        const candidate = block.rows[position];
        if (candidate._listedHeight !== 0) return candidate;
      }
      block = this._blocks[block.index + step];
      position = step > 0 || !block ? 0 : block.rows.length - 1;
    }
    return undefined;
  }

  /** A number that grows with the row's place; good until the list changes. */
  placeOf(row: Row): number {
    const block = this._blockOf(row);
    return block.index * 4 * blockSize + block.rows.indexOf(row);
  }

  /**
   * The last row of those at the start that pass the test, found by halving: behind a row that fails,
   * all must fail.
   */
  lastThatPasses(test: (row: Row) => boolean): Row | undefined {
    const blocks = this._blocks;
    const blockIndex = bisect(blocks, ({ rows }) => test(rows[0])) - 1;
    if (blockIndex < 0) return undefined;
    const { rows } = blocks[blockIndex];
    return rows[bisect(rows, test) - 1];
  }

  private _blockOf(row: Row): RowBlock<Row> {
    if (!row._block) throw new Error('The row is not in the list.');
    return row._block as RowBlock<Row>;
  }

  private _heightOf(block: RowBlock<Row>): number {
    return block.regular * this.rowHeight + block.own;
  }

  private _count(block: RowBlock<Row>, row: Row): void {
    row._block = block;
    if (row._listedHeight === gridHeight) block.regular++;
    else block.own += row._listedHeight;
  }

  private _discount(block: RowBlock<Row>, row: Row): void {
    if (row._listedHeight === gridHeight) block.regular--;
    else block.own -= row._listedHeight;
  }

  private _insertBlocks(at: number, rows: Row[]): void {
    const blocks: RowBlock<Row>[] = [];
    for (let start = 0; start < rows.length; start += blockSize) {
      const block = createBlock(rows.slice(start, start + blockSize), 0);
      for (const row of block.rows) this._count(block, row);
      blocks.push(block);
    }
    this._blocks = [...this._blocks.slice(0, at), ...blocks, ...this._blocks.slice(at)];
    this._numberFrom(at);
  }

  private _removeBlocks(at: number, count: number): void {
    this._blocks.splice(at, count);
    this._numberFrom(at);
  }

  private _numberFrom(start: number): void {
    for (let index = start; index < this._blocks.length; ++index) this._blocks[index].index = index;
  }
}

function createBlock<Row>(rows: Row[], index: number): RowBlock<Row> {
  return { rows, index, regular: 0, own: 0 };
}
