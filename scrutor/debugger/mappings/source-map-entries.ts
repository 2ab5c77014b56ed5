import { bisect } from '../../foundation/lists.ts';

/** One map of a payload: the whole of it, or a section. */
export interface MappingsText {
  mappings: string;
  /** Where in the generated text it begins. */
  lineNumber: number;
  columnNumber: number;
  /** For each of its own sources, the number that this has among the sources of all sections. */
  sources: number[];
}

/** The source of an entry that has none. */
export const noSource = -1;

/**
 * The decoded entries of a source map in the order of the generated text, one list for each field: a big map
 * has millions, and as records they would take several times the memory.
 */
export class SourceMapEntries {
  readonly lines: Int32Array;
  readonly columns: Int32Array;
  readonly sources: Int32Array;
  readonly sourceLines: Int32Array;
  readonly sourceColumns: Int32Array;
  private _count = 0;
  /** For the sources that were asked for: the first entry of each line, in the order of the lines. */
  private readonly _reverseIndex = new Map<number, Int32Array>();

  /** Throws when a text is malformed. */
  constructor(texts: MappingsText[]) {
    const readers = texts.map(({ mappings }) => new SegmentReader(mappings));
    const length = readers.reduce((sum, reader) => sum + reader.countSegments(), 0);
    this.lines = new Int32Array(length);
    this.columns = new Int32Array(length);
    this.sources = new Int32Array(length).fill(noSource);
    this.sourceLines = new Int32Array(length);
    this.sourceColumns = new Int32Array(length);
    for (const [index, reader] of readers.entries()) this._decode(reader, texts[index]);
  }

  /** The last entry that is not after the generated position; -1 when there is none. */
  indexAt(line: number, column: number): number {
    let low = 0;
    let high = this._count;
    while (low < high) {
      const middle = (low + high) >>> 1;
      if ((this.lines[middle] - line || this.columns[middle] - column) <= 0) low = middle + 1;
      else high = middle;
    }
    return low - 1;
  }

  /** The first entry of the source's line, else of the next line that has one; -1 when there is none. */
  indexOfSourceLine(source: number, line: number): number {
    const entries = this._reverseIndex.get(source) ?? this._indexSource(source);
    return entries[bisect(entries, entry => this.sourceLines[entry] < line)] ?? -1;
  }

  /** Whether one of them leads to another line or column than its own. */
  areMoved(): boolean {
    const { lines, columns, sources, sourceLines, sourceColumns } = this;
    for (let entry = 0; entry < this._count; entry++) {
      if (sources[entry] === noSource) continue;
      if (lines[entry] !== sourceLines[entry] || columns[entry] !== sourceColumns[entry]) return true;
    }
    return false;
  }

  private _indexSource(source: number): Int32Array {
    const { sources, sourceLines } = this;
    const firstByLine = new Map<number, number>();
    for (let entry = this._count - 1; entry >= 0; entry--) {
      if (sources[entry] === source) firstByLine.set(sourceLines[entry], entry);
    }
    const entries = Int32Array.from(firstByLine.values()).sort((a, b) => sourceLines[a] - sourceLines[b]);
    this._reverseIndex.set(source, entries);
    return entries;
  }

  /** Every field is the difference to the same field of the segment before; columns begin anew on each line. */
  private _decode(reader: SegmentReader, { lineNumber, columnNumber, sources }: MappingsText): void {
    let line = lineNumber;
    let column = columnNumber;
    let source = 0;
    let sourceLine = 0;
    let sourceColumn = 0;
    while (reader.hasNext()) {
      if (reader.isAtSegmentEnd()) {
        if (reader.skip() !== semicolon) continue;
        line++;
        column = 0;
        continue;
      }
      const entry = this._count++;
      column += reader.value();
      this.lines[entry] = line;
      this.columns[entry] = column;
      if (reader.isAtSegmentEnd()) continue;
      source += reader.value();
      sourceLine += reader.value();
      sourceColumn += reader.value();
      this.sources[entry] = sources[source] ?? noSource;
      this.sourceLines[entry] = sourceLine;
      this.sourceColumns[entry] = sourceColumn;
      // The name, which nobody shows.
      while (!reader.isAtSegmentEnd()) reader.value();
    }
  }
}

const comma = 0x2c;
const semicolon = 0x3b;

/** Base64 VLQ: five bits a digit, the lowest first; the sixth says that another digit follows. */
const digitBits = 5;
const digitMask = 31;
const continuationBit = 32;

/** By byte; -1 outside the alphabet. */
const digits = Int8Array.from({ length: 256 }, (_, code) =>
  'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'.indexOf(String.fromCharCode(code)),
);

/** 1 for the bytes between segments. Counting with a table needs no branch that the processor could mispredict. */
const separators = Uint8Array.from({ length: 256 }, (_, code) =>
  Number(code === comma || code === semicolon),
);

class SegmentReader {
  /** Quicker to read than the text. They end with a separator, at which every segment and value stops. */
  private readonly _bytes: Uint8Array;
  private _position = 0;

  constructor(text: string) {
    this._bytes = new TextEncoder().encode(`${text},`);
  }

  countSegments(): number {
    const bytes = this._bytes;
    let count = 0;
    for (let position = 1; position < bytes.length; position++) {
      count += separators[bytes[position]] & ~separators[bytes[position - 1]];
    }
    return count;
  }

  hasNext(): boolean {
    return this._position < this._bytes.length;
  }

  isAtSegmentEnd(): boolean {
    return separators[this._bytes[this._position]] === 1;
  }

  /** The byte that is passed. */
  skip(): number {
    return this._bytes[this._position++];
  }

  value(): number {
    let bits = 0;
    for (let shift = 0; shift < 32; shift += digitBits) {
      const digit = digits[this.skip()];
      if (digit < 0) break;
      bits |= (digit & digitMask) << shift;
      // The lowest bit is the sign.
      if (!(digit & continuationBit)) return bits & 1 ? 0 - (bits >>> 1) : bits >>> 1;
    }
    throw new SyntaxError(`Malformed mappings at position ${this._position - 1}`);
  }
}
