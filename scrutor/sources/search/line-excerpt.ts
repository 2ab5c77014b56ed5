import { SourceRange } from '../../foundation/text/text-range.ts';

/** What a row of the results shows of a line. */
export interface LineExcerpt {
  text: string;
  /** In the text, in order, and without overlaps. */
  ranges: SourceRange[];
  /** Where the first pattern that matches does so first, in the whole line; 0 when none does. */
  column: number;
}

/** A minified script is one line of megabytes. */
const maxLength = 1000;

/** What stays before the first match where a line is cut: little, since a row shows only its beginning. */
const leadLength = 40;

/** The patterns are global ones. */
export function excerptOf(line: string, patterns: readonly RegExp[]): LineExcerpt {
  const firstRanges = patterns.map(pattern => rangesOf(pattern, line).next().value);
  const column = firstRanges.find(range => range)?.offset ?? 0;

  const isLong = line.length > maxLength;
  const start = isLong ? Math.max(column - leadLength, 0) : 0;
  const head = start ? '…' : '';
  const tail = head.length + line.length - start > maxLength ? '…' : '';
  const end = tail ? start + maxLength - head.length - tail.length : line.length;

  const ranges: SourceRange[] = [];
  for (const pattern of patterns) {
    for (const { offset, length } of rangesOf(pattern, line)) {
      if (offset >= end) break;
      const from = Math.max(offset, start);
      const to = Math.min(offset + length, end);
      if (from < to) ranges.push(new SourceRange(from - start + head.length, to - from));
    }
  }
  return { text: head + line.slice(start, end) + tail, ranges: joinOverlapping(ranges), column };
}

/** Matches of the empty text do not count. */
function* rangesOf(pattern: RegExp, line: string): Generator<SourceRange, undefined> {
  for (const { index, 0: text } of line.matchAll(pattern)) {
    if (text) yield new SourceRange(index, text.length);
  }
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
