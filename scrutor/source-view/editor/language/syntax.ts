import { ensureSyntaxTree, type Language, syntaxHighlighting, syntaxTree } from '@codemirror/language';
import { EditorState, type Extension, Facet, RangeSetBuilder, type Text } from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view';
import type { Parser } from '@lezer/common';
import { type StyledSpan, styledSpans, tokenHighlighters, tokenTypeOfClass } from './token-types.ts';

/**
 * Texts beyond this length are not parsed as a whole: that blocks the page for 100 ms and more at a time. Only
 * what is in view is, and what little stands before it.
 */
export const longestParsedText = 200_000;

/** How far before the view the parser may begin. The more it sees, the surer it knows what it is in. */
const runUp = 2000;

/** How far a token may reach beyond the place that was asked for. */
const longestToken = 1000;

/** Set for texts that are too long to be parsed as a whole. */
const partParser = Facet.define<Parser, Parser | undefined>({ combine: ([parser]) => parser });

/** Colours the text, and answers `tokenAt`. */
export function syntax(language: Language, length: number): Extension {
  if (length <= longestParsedText)
    return [language, tokenHighlighters.map(highlighter => syntaxHighlighting(highlighter))];
  return [
    partParser.of(language.parser),
    visibleSyntax,
    EditorState.languageData.of(state => state.facet(language.data)),
  ];
}

/** The token that the character after the position belongs to. It ends with its line. */
export function tokenAt(state: EditorState, position: number) {
  const line = state.doc.lineAt(position);
  const from = Math.max(line.from, position - longestToken);
  const to = Math.min(line.to, position + longestToken);
  const span = spansOf(state, from, to).find(span => span.from <= position && position < span.to);
  return span && { from: span.from, to: span.to, type: tokenTypeOfClass(span.classes) };
}

function spansOf(state: EditorState, from: number, to: number): StyledSpan[] {
  const parser = state.facet(partParser);
  if (parser) return spansOfPart(state.doc, parser, from, to);
  /** More than enough for the whole of a text that is parsed at all; in ms. */
  const patience = 200;
  return styledSpans(ensureSyntaxTree(state, to, patience) ?? syntaxTree(state), from, to);
}

function spansOfPart(doc: Text, parser: Parser, from: number, to: number): StyledSpan[] {
  const early = Math.max(0, from - runUp);
  const before = doc.sliceString(early, from);
  // Just after the first place that looks like the end of something.
  const start = early === 0 ? 0 : early + Math.max(0, before.search(/[;{}>,\n]/) + 1);
  const tree = parser.parse(doc.sliceString(start, to));
  return styledSpans(tree, from - start, to - start).map(span => ({
    from: span.from + start,
    to: span.to + start,
    classes: span.classes,
  }));
}

const marks = new Map<string, Decoration>();

function markOf(classes: string): Decoration {
  let mark = marks.get(classes);
  if (!mark) {
    mark = Decoration.mark({ class: classes });
    marks.set(classes, mark);
  }
  return mark;
}

const visibleSyntax = ViewPlugin.fromClass(
  class {
    decorations: DecorationSet;

    constructor(view: EditorView) {
      this.decorations = this._build(view);
    }

    update({ docChanged, viewportChanged, view }: ViewUpdate): void {
      if (docChanged || viewportChanged) this.decorations = this._build(view);
    }

    private _build({ state, visibleRanges }: EditorView): DecorationSet {
      const parser = state.facet(partParser)!;
      const builder = new RangeSetBuilder<Decoration>();
      for (const range of visibleRanges) {
        for (const { from, to, classes } of spansOfPart(state.doc, parser, range.from, range.to))
          builder.add(from, to, markOf(classes));
      }
      return builder.finish();
    }
  },
  { decorations: plugin => plugin.decorations },
);
