const blockBits = 16;
const blockLength = 1 << blockBits;

/** Whole numbers of 32 bits. The list grows without being copied: for millions that would be a long task. */
export class NumberList {
  private readonly _blocks: Int32Array[] = [];
  private _length = 0;

  get length(): number {
    return this._length;
  }

  /** Returns the index of the number. */
  push(value: number): number {
    const index = this._length++;
    if (index % blockLength === 0) this._blocks.push(new Int32Array(blockLength));
    this.set(index, value);
    return index;
  }

  get(index: number): number {
    return this._blocks[index >>> blockBits][index % blockLength];
  }

  set(index: number, value: number): void {
    this._blocks[index >>> blockBits][index % blockLength] = value;
  }
}
