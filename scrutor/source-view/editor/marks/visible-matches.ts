import type { EditorView } from '@codemirror/view';

export interface Match {
  from: number;
  to: number;
}

/** Text around the visible part that is looked at too, so that a match that begins outside is found. */
export const margin = 2000;

/**
 * Where the pattern matches on the lines in view, in order. Of a very long line only the part around the view is
 * searched. The pattern needs the flag "g".
 */
export function* visibleMatches(view: EditorView, pattern: RegExp): Generator<Match> {
  let done = -1;
  for (const { from, to } of view.visibleRanges) {
    for (let position = from; position <= to; ) {
      const line = view.state.doc.lineAt(position);
      const text = line.text.slice(0, to - line.from + margin);
      pattern.lastIndex = Math.max(done, line.from, position - margin) - line.from;
      for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
        const start = line.from + match.index;
        const end = start + match[0].length;
        if (start > to) break;
        if (end === start) pattern.lastIndex++;
        else if (end > position) {
          yield { from: start, to: end };
          done = end;
        }
      }
      position = line.to + 1;
    }
  }
}
