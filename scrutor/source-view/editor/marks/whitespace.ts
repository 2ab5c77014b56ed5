/*
 * Marks each run of blanks and each tab near the visible part of the text with a class. The marks
 * are built with the view and again after a change of the document or viewport, so the work
 * doesn't grow with the whole text.
 */
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view';
import { visibleMatches } from './visible-matches.ts';

const blanks = Decoration.mark({ class: 'cm-whitespace' });
const tab = Decoration.mark({ class: 'cm-whitespace-tab' });

/** Lets the style sheet show blanks and tab characters. */
export const visibleWhitespace = ViewPlugin.fromClass(
  class {
    decorations: DecorationSet;

    constructor(view: EditorView) {
      this.decorations = build(view);
    }

    update({ docChanged, viewportChanged, view }: ViewUpdate): void {
      if (docChanged || viewportChanged) this.decorations = build(view);
    }
  },
  { decorations: plugin => plugin.decorations },
);

function build(view: EditorView): DecorationSet {
  // A match is blanks alone or a single tab, so its first character decides the mark.
  const marks = Array.from(visibleMatches(view, / +|\t/g), ({ from, to }) =>
    (view.state.doc.sliceString(from, from + 1) === ' ' ? blanks : tab).range(from, to),
  );
  // Without a sort flag the ranges must already be in order, as the matches are.
  return Decoration.set(marks);
}
