import { ensureSyntaxTree, type Language, syntaxTree } from '@codemirror/language';
import {
  EditorState,
  type Extension,
  Facet,
  RangeSetBuilder,
  StateEffect,
  StateField,
} from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view';
import type { Tree } from '@lezer/common';
import { GrowingTree } from './growing-tree.ts';
import { isColoured, styledSpans, tokenTypeOfClass } from './token-types.ts';

/** The library parses up to 100 ms at a time. What that is not enough for gets a tree that grows in shorter slices. */
const longestParsedText = 200_000;

/** How far a token may reach beyond the place that was asked for. */
const longestToken = 1000;

/** More than enough to parse any text that is not long, in ms. */
const patience = 200;

/** The tree of a long text. */
const growingTree = Facet.define<GrowingTree, GrowingTree | undefined>({ combine: ([tree]) => tree });

/** Colours the text, and answers `tokenAt`. */
export function syntax(language: Language, length: number): Extension {
  if (length <= longestParsedText) return [language, visibleSyntax];
  return [
    // A field for each language: one that was there before would keep its tree.
    StateField.define<GrowingTree>({
      create: ({ doc }) => new GrowingTree(language.parser, doc),
      update: (tree, { docChanged, changes, newDoc }) =>
        docChanged ? tree.afterChanges(changes, newDoc) : tree,
      provide: field => growingTree.from(field),
    }),
    EditorState.languageData.of(state => state.facet(language.data)),
    visibleSyntax,
  ];
}

/** Whether the text has a tree that follows it through any change; with a language, whether it is of that one. */
export function hasGrowingTree(state: EditorState, language?: Language): boolean {
  const growing = state.facet(growingTree);
  return Boolean(growing) && (!language || growing!.parser === language.parser);
}

/**
 * The token that the character after the position belongs to. It ends with its line. In a long text there is none
 * where the tree does not reach yet.
 */
export function tokenAt(state: EditorState, position: number) {
  const line = state.doc.lineAt(position);
  const from = Math.max(line.from, position - longestToken);
  const to = Math.min(line.to, position + longestToken);
  const growing = state.facet(growingTree);
  if (growing && !growing.grow(to, slice)) return undefined;
  // The background parser may not have come so far.
  const tree = growing?.tree ?? ensureSyntaxTree(state, to, patience) ?? syntaxTree(state);
  const span = styledSpans(tree, from, to).find(span => span.from <= position && position < span.to);
  return span && { from: span.from, to: span.to, type: tokenTypeOfClass(span.classes) };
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

/** A long text is parsed for this time without a break, in ms: a frame has room for it. */
const slice = 8;

/** Whoever types or scrolls comes first: a long text is parsed further once nothing has changed for this time, in ms. */
const rest = 20;

/** The tree has reached the view. */
const viewParsed = StateEffect.define();

const visibleSyntax = ViewPlugin.fromClass(
  class {
    decorations: DecorationSet = Decoration.none;
    private _timer = 0;

    constructor(private readonly _view: EditorView) {
      this._colour();
    }

    update({ docChanged, viewportChanged, startState, state, transactions, changes }: ViewUpdate): void {
      const isParsed = transactions.some(({ effects }) => effects.some(effect => effect.is(viewParsed)));
      if (!docChanged && !viewportChanged && !isParsed && treeOf(startState) === treeOf(state)) return;
      this.decorations = this.decorations.map(changes);
      this._colour();
    }

    destroy(): void {
      clearTimeout(this._timer);
    }

    private _colour(): void {
      clearTimeout(this._timer);
      const { state, visibleRanges } = this._view;
      const growing = state.facet(growingTree);
      if (!growing || growing.length >= endOf(visibleRanges))
        this.decorations = colours(growing?.tree ?? syntaxTree(state), visibleRanges);
      if (growing) this._growIn(rest);
    }

    private _growIn(time: number): void {
      this._timer = window.setTimeout(() => this._grow(), time);
    }

    /** As far as the view first, then to the end of the text, so that it has its colours wherever somebody jumps. */
    private _grow(): void {
      const { state, visibleRanges } = this._view;
      const growing = state.facet(growingTree)!;
      const end = endOf(visibleRanges);
      if (growing.length < end) {
        if (growing.grow(end, slice)) this._view.dispatch({ effects: viewParsed.of(null) });
        else this._growIn(0);
      } else if (!growing.grow(state.doc.length, slice)) this._growIn(slice);
    }
  },
  { decorations: plugin => plugin.decorations },
);

/** Another one after a change of the text or of its language. */
function treeOf(state: EditorState): Tree | GrowingTree {
  return state.facet(growingTree) ?? syntaxTree(state);
}

type Ranges = EditorView['visibleRanges'];

function endOf(ranges: Ranges): number {
  return ranges.at(-1)?.to ?? 0;
}

function colours(tree: Tree, ranges: Ranges): DecorationSet {
  const builder = new RangeSetBuilder<Decoration>();
  for (const range of ranges) {
    for (const { from, to, classes } of styledSpans(tree, range.from, range.to))
      if (isColoured(classes)) builder.add(from, to, markOf(classes));
  }
  return builder.finish();
}
