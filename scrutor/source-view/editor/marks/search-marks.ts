import { type Extension, type Range, StateEffect, StateField } from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view';
import { escapeForRegExp } from '../../../foundation/text/text.ts';
import { isWord, isWordChar } from '../text-utils.ts';
import { type Match, visibleMatches } from './visible-matches.ts';

interface Search {
  /** With the flag "g". */
  pattern: RegExp;
  current: Match | undefined;
}

const setSearch = StateEffect.define<Search | undefined>();

const search = StateField.define<Search | undefined>({
  create: () => undefined,
  update(value, { changes, docChanged, effects }) {
    for (const effect of effects) if (effect.is(setSearch)) return effect.value;
    if (!value?.current || !docChanged) return value;
    const [from, to] = [changes.mapPos(value.current.from, 1), changes.mapPos(value.current.to, -1)];
    return { ...value, current: from < to ? { from, to } : undefined };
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

export function searchEffect(pattern: RegExp, current: Match | undefined): StateEffect<unknown> {
  const flags = pattern.global ? pattern.flags : `${pattern.flags}g`;
  return setSearch.of({ pattern: new RegExp(pattern, flags), current });
}

export const endSearchEffect: StateEffect<unknown> = setSearch.of(undefined);

function build(view: EditorView): DecorationSet {
  const found = view.state.field(search);
  return Decoration.set(found ? marksOfSearch(view, found) : marksOfWord(view), true);
}

const lineWithSelection = Decoration.line({ class: 'cm-line-with-selection' });
const columnWithSelection = Decoration.mark({ class: 'cm-column-with-selection' });

function marksOfSearch(view: EditorView, { pattern, current }: Search): Range<Decoration>[] {
  const marks = Array.from(visibleMatches(view, pattern), marksOfMatch).flat();
  if (current) {
    marks.push(
      lineWithSelection.range(view.state.doc.lineAt(current.from).from),
      columnWithSelection.range(current.from, current.to),
    );
  }
  return marks;
}

const [part, start, end, full] = ['', '-start', '-end', '-full'].map(suffix =>
  Decoration.mark({ class: `cm-search-highlight${suffix && ` cm-search-highlight${suffix}`}` }),
);

/** Syntax may cut a match into several elements: its frame is closed by its first and its last character. */
function marksOfMatch({ from, to }: Match): Range<Decoration>[] {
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
  const isWhole = (match: Match) =>
    !isWordChar(doc.sliceString(match.from - 1, match.from)) &&
    !isWordChar(doc.sliceString(match.to, match.to + 1));
  if (!isWord(word) || !isWhole({ from, to })) return [];

  const marks = [lineWithSelection.range(line.from)];
  for (const match of visibleMatches(view, new RegExp(escapeForRegExp(word), 'g'))) {
    if (isWhole(match))
      marks.push((match.from === from ? selectedOccurrence : occurrence).range(match.from, match.to));
  }
  return marks;
}
