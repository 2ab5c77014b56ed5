import type { Text } from '@codemirror/state';
import { equalLines } from '../../foundation/text/text-comparison.ts';

/** Gives the lines of an edited text the ends that they had. New lines get the most frequent one. */
export class LineEnds {
  private readonly _usual: string = '\n';
  /** Only for a text whose lines end differently: the lines, and the end of each but the last. */
  private readonly _mixed: { lines: string[]; ends: string[] } | undefined;

  constructor(text: string) {
    if (!text.includes('\r')) return;
    const parts = text.split(/(\r\n?|\n)/);
    const ends = parts.filter((_part, index) => index % 2);
    const countOf = (end: string) => ends.filter(other => other === end).length;
    [this._usual] = ['\n', '\r\n', '\r'].sort((a, b) => countOf(b) - countOf(a));
    if (countOf(this._usual) === ends.length) return;
    this._mixed = { lines: parts.filter((_part, index) => index % 2 === 0), ends };
  }

  join(doc: Text): string {
    if (!this._mixed) return doc.sliceString(0, doc.length, this._usual);
    return this.joinPart(doc, doc.toString(), 0);
  }

  /** For a part of the text whose lines are joined by line feeds. */
  joinPart(doc: Text, part: string, firstLine: number): string {
    if (!this._mixed) return part.replaceAll('\n', this._usual);
    const ends = this._endsOf(doc.toJSON(), this._mixed);
    let line = firstLine;
    return part.replace(/\n/g, () => ends[line++] ?? this._usual);
  }

  /** A changed line is one that has gone and one that has come. */
  private _endsOf(lines: string[], before: { lines: string[]; ends: string[] }): string[] {
    return equalLines(before.lines, lines).flatMap(({ oldStart, oldEnd, newStart, newEnd }) => {
      const oldEnds = before.ends.slice(oldStart, oldEnd);
      return lines.slice(newStart, newEnd).map((_line, index) => oldEnds[index] ?? this._usual);
    });
  }
}
