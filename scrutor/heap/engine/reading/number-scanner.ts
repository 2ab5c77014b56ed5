const zero = '0'.charCodeAt(0);
const closingBracket = ']'.charCodeAt(0);

/**
 * Reads a list of whole numbers, which may come in many pieces, up to its "]". Whatever is no digit separates them;
 * of each the low 32 bits are kept. Numbers that the list has no room for are dropped, missing ones stay 0.
 */
export class NumberScanner {
  readonly values: Uint32Array;
  /** How many were read, dropped ones included. */
  count = 0;
  /** The digits so far of a number that the next piece may go on with. */
  private _value = 0;
  private _inNumber = false;

  constructor(length: number) {
    this.values = new Uint32Array(length);
  }

  /** The position after the "]", or -1 when the list goes on in the next piece. */
  scan(text: string): number {
    const { values } = this;
    let { count, _value: value, _inNumber: inNumber } = this;
    let end = -1;
    for (let position = 0; position < text.length; position++) {
      const code = text.charCodeAt(position);
      const digit = code - zero;
      if (digit >= 0 && digit <= 9) {
        value = (Math.imul(value, 10) + digit) | 0;
        inNumber = true;
        continue;
      }
      if (inNumber) values[count++] = value;
      value = 0;
      inNumber = false;
      if (code === closingBracket) {
        end = position + 1;
        break;
      }
    }
    this.count = count;
    this._value = value;
    this._inNumber = inNumber;
    return end;
  }
}
