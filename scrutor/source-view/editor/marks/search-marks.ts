/*
 * Builds the decorations for search matches or for repetitions of the selected word. A state field
 * holds the search from one effect to the next, and the view plugin rebuilds its whole set when
 * the text, the viewport, the selection or that field changes. A search without any match still
 * counts as one, so the word marks stay away until `endSearchEffect` clears the field.
 */
import { type Extension, type Range, StateEffect, StateField } from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view';
import { bisect } from '../../../foundation/lists.ts';
import { escapeForRegExp } from '../../../foundation/text/text.ts';
import type { TextRange } from '../../../foundation/text/text-range.ts';
import { offsetOf, offsetsOf } from '../positions.ts';
import { isWord, isWordChar } from '../text-utils.ts';
import { type Match, margin, visibleMatches } from './visible-matches.ts';

interface Search {
  /** Each within one line, in the order of the text; they may overlap. None once the text was edited. */
  found: readonly TextRange[];
  current: Match | undefined;
}

const setSearch = StateEffect.define<Search | undefined>();

const search = StateField.define<Search | undefined>({
  create: () => undefined,
  update(value, { changes, docChanged, effects }) {
    // The effect's value is stored unmapped: its positions have to fit the text as it is after the
    // transaction.
    for (const effect of effects) if (effect.is(setSearch)) return effect.value;
    if (!value || !docChanged) return value;
    if (!value.current) return { found: [], current: undefined };
    // Both ends map inwards, so text typed at an edge stays outside the match. With a match at
    // 5–8, two characters inserted at 5 give 7–10, and inserted at 8 they leave 5–8. When the
    // whole match is deleted, nothing lies between the ends and it is dropped.
    const [from, to] = [changes.mapPos(value.current.from, 1), changes.mapPos(value.current.to, -1)];
    return { found: [], current: from < to ? { from, to } : undefined };
  },
});

/** Marks the matches of a search and, while there is none, the other places where the selected word stands. */
export const searchMarks: Extension = [
  search,
  ViewPlugin.fromClass(
    class {
      decorations: DecorationSet;

      constructor(view: EditorView) {
        this.decorations = build(view);
      }

      update({ docChanged, viewportChanged, selectionSet, startState, state, view }: ViewUpdate): void {
        const isOtherSearch = startState.field(search) !== state.field(search);
        if (docChanged || viewportChanged || selectionSet || isOtherSearch) this.decorations = build(view);
      }
    },
    { decorations: plugin => plugin.decorations },
  ),
];

export function searchEffect(found: readonly TextRange[], current: Match | undefined): StateEffect<unknown> {
  return setSearch.of({ found, current });
}

export const endSearchEffect: StateEffect<unknown> = setSearch.of(undefined);

function build(view: EditorView): DecorationSet {
  const found = view.state.field(search);
  // The marks are collected out of order, the end of a match before its middle and the current
  // match after all others, so the set has to sort them.
  return Decoration.set(found ? marksOfSearch(view, found) : marksOfWord(view), true);
}

const lineWithSelection = Decoration.line({ class: 'cm-line-with-selection' });
const columnWithSelection = Decoration.mark({ class: 'cm-column-with-selection' });

function marksOfSearch(view: EditorView, { found, current }: Search): Range<Decoration>[] {
  const marks = Array.from(foundInView(view, found), marksOfMatch).flat();
  // Does not depend on `found`: the current match keeps its marks after an edit has emptied the
  // list.
  if (current) {
    marks.push(
      lineWithSelection.range(view.state.doc.lineAt(current.from).from),
      columnWithSelection.range(current.from, current.to),
    );
  }
  return marks;
}

/** Those that do not overlap. */
function* foundInView(view: EditorView, found: readonly TextRange[]): Generator<Match> {
  const { doc } = view.state;
  let done = 0;
  for (const { from, to } of view.visibleRanges) {
    // Goes back by `margin` for matches that begin ahead of the visible range, but not behind the
    // last one taken, so a match that touches two ranges comes once.
    const start = Math.max(done, from - margin);
    const first = bisect(
      found,
      ({ startLine, startColumn }) => offsetOf(doc, startLine, startColumn) < start,
    );
    for (let index = first; index < found.length; index++) {
      const match = offsetsOf(doc, found[index]);
      if (match.from > to) break;
      // Of matches at 0–4, 2–6 and 4–8 the second is skipped, as it begins before 4, and the third
      // is taken. `done` also advances for a match that ends ahead of the view, which is not
      // yielded.
      if (match.from < done) continue;
      done = match.to;
      if (done > from) yield match;
    }
  }
}

const [part, start, end, full] = ['', '-start', '-end', '-full'].map(suffix =>
  Decoration.mark({ class: `cm-search-highlight${suffix && ` cm-search-highlight${suffix}`}` }),
);

/** Syntax may cut a match into several elements: its frame is closed by its first and its last character. */
function marksOfMatch({ from, to }: Match): Range<Decoration>[] {
  // A match at 5–9 gets 5–6, 8–9 and the middle 6–8. At 5–7 the middle would be empty, and a mark
  // must not be, so only the two ends remain.
  if (to === from + 1) return [full.range(from, to)];
  const marks = [start.range(from, from + 1), end.range(to - 1, to)];
  if (to > from + 2) marks.push(part.range(from + 1, to - 1));
  return marks;
}

const occurrence = Decoration.mark({ class: 'cm-token-highlight' });
const selectedOccurrence = Decoration.mark({ class: 'cm-token-highlight cm-column-with-selection' });

function marksOfWord(view: EditorView): Range<Decoration>[] {
  const { doc, selection } = view.state;
  const { from, to } = selection.main;
  const line = doc.lineAt(from);
  if (from === to || to > line.to) return [];
  const word = doc.sliceString(from, to);
  // The selection itself has to pass this as well: when it is only a part of a longer word,
  // nothing is marked.
  const isWhole = (match: Match) =>
    !isWordChar(doc.sliceString(match.from - 1, match.from)) &&
    !isWordChar(doc.sliceString(match.to, match.to + 1));
  if (!isWord(word) || !isWhole({ from, to })) return [];

  const marks = [lineWithSelection.range(line.from)];
  for (const match of visibleMatches(view, new RegExp(escapeForRegExp(word), 'g'))) {
    // The selected place is among the matches too, and is told from the others by its start.
    if (isWhole(match))
      marks.push((match.from === from ? selectedOccurrence : occurrence).range(match.from, match.to));
  }
  return marks;
}
