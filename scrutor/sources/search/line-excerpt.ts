import { SourceRange } from '../../foundation/text/text-range.ts';

/** What a row of the results shows of a line. */
export interface LineExcerpt {
  text: string;
  /** In the text, in order, and without overlaps. */
  ranges: SourceRange[];
  /** Where the first query that is found is found first, in the whole line; 0 when none is. */
  column: number;
}

/** A minified script is one line of megabytes. */
const maxLength = 1000;

/** What stays before the first match where a line is cut: little, since a row shows only its beginning. */
const leadLength = 40;

/** Takes for each query the places where the line has it, in their order. Empty ones do not count. */
export function excerptOf(line: string, marks: readonly Iterable<SourceRange>[]): LineExcerpt {
  const firstRanges = marks.map(firstOf);
  const column = firstRanges.find(range => range)?.offset ?? 0;

  const isLong = line.length > maxLength;
  const start = isLong ? Math.max(column - leadLength, 0) : 0;
  const head = start ? '…' : '';
  const tail = head.length + line.length - start > maxLength ? '…' : '';
  const end = tail ? start + maxLength - head.length - tail.length : line.length;

  const ranges: SourceRange[] = [];
  for (const places of marks) {
    for (const { offset, length } of places) {
      if (offset >= end) break;
      const from = Math.max(offset, start);
      const to = Math.min(offset + length, end);
      if (from < to) ranges.push(new SourceRange(from - start + head.length, to - from));
    }
  }
  return { text: head + line.slice(start, end) + tail, ranges: joinOverlapping(ranges), column };
}

/** Where the line has the text, looked for as far as somebody asks. */
export function marksOfText(line: string, pattern: RegExp): Iterable<SourceRange> {
  return {
    *[Symbol.iterator]() {
      for (const { index, 0: text } of line.matchAll(pattern)) yield new SourceRange(index, text.length);
    },
  };
}

function firstOf(ranges: Iterable<SourceRange>): SourceRange | undefined {
  for (const range of ranges) if (range.length) return range;
  return undefined;
}

function joinOverlapping(ranges: SourceRange[]): SourceRange[] {
  const joined: SourceRange[] = [];
  for (const range of ranges.sort((a, b) => a.offset - b.offset)) {
    const last = joined.at(-1);
    if (last && range.offset < last.offset + last.length)
      last.length = Math.max(last.length, range.offset + range.length - last.offset);
    else joined.push(range);
  }
  return joined;
}
