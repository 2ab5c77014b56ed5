import { ensureSyntaxTree, type Language, syntaxTree } from '@codemirror/language';
import {
  EditorState,
  type Extension,
  Facet,
  RangeSetBuilder,
  StateEffect,
  type Text,
} from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view';
import type { Parser } from '@lezer/common';
import { jsonParser, markupParser } from './languages.ts';
import { isColoured, type StyledSpan, styledSpans, tokenTypeOfClass } from './token-types.ts';

/**
 * Texts beyond this length are not parsed as a whole: that blocks the page for 100 ms and more at a time. Only
 * what is in view is, and what little stands before it.
 */
const longestParsedText = 200_000;

/** How far before the view the parser may begin. The more it reads, the better it can tell what the view is part of. */
const runUp = 2000;

/** How far back the tag of a script inside markup is looked for. */
const longestScript = 1_000_000;

/** How far a token may reach beyond the place that was asked for. */
const longestToken = 1000;

/** More than enough for the whole of a text that is parsed at all; in ms. */
const patience = 200;

/** Set for texts that are too long to be parsed as a whole. */
const partParser = Facet.define<Parser, Parser | undefined>({ combine: ([parser]) => parser });

/** Colours the text, and answers `tokenAt`. */
export function syntax(language: Language, length: number): Extension {
  if (length <= longestParsedText) return [language, visibleSyntax];
  return [
    partParser.of(language.parser),
    EditorState.languageData.of(state => state.facet(language.data)),
    visibleSyntax,
  ];
}

/** The token that the character after the position belongs to. It ends with its line. */
export function tokenAt(state: EditorState, position: number) {
  const line = state.doc.lineAt(position);
  const from = Math.max(line.from, position - longestToken);
  const to = Math.min(line.to, position + longestToken);
  // The background parser may not have come so far.
  const tree = ensureSyntaxTree(state, to, patience) ?? undefined;
  const span = spansOf(state, from, to, tree).find(span => span.from <= position && position < span.to);
  return span && { from: span.from, to: span.to, type: tokenTypeOfClass(span.classes) };
}

function spansOf(state: EditorState, from: number, to: number, tree = syntaxTree(state)): StyledSpan[] {
  const parser = state.facet(partParser);
  return parser ? spansOfPart(state.doc, parser, from, to) : styledSpans(tree, from, to);
}

function spansOfPart(doc: Text, parser: Parser, from: number, to: number): StyledSpan[] {
  const early = Math.max(0, from - runUp);
  const before = doc.sliceString(early, from);
  const key = parser === jsonParser && early > 0 ? before.search(firstKey) : -1;
  // Else just after the first place that looks like the end of something.
  const offset = key >= 0 ? key : before.search(/[;{}>,\n]/);
  const start = early === 0 ? 0 : early + Math.max(0, offset + 1);
  let opening = '';
  if (parser === markupParser) opening = openElement(doc, start);
  else if (key >= 0) opening = openObjects(doc.sliceString(start, to));
  const shift = start - opening.length;
  const tree = parser.parse(opening + doc.sliceString(start, to));
  return styledSpans(tree, from - shift, to - shift).map(span => ({
    from: span.from + shift,
    to: span.to + shift,
    classes: span.classes,
  }));
}

/**
 * What comes before a key in JSON. Any other comma may stand in a string, and from there on all that is a string would
 * pass for what is none.
 */
const firstKey = /[{,]\s*"[^"\\]*"\s*:/;

/** The beginnings of the objects and lists that end in this piece of JSON, which begins with a key. */
function openObjects(text: string): string {
  let opening = '{';
  let depth = 1;
  for (const [token] of text.matchAll(/"[^"\\]*(?:\\.[^"\\]*)*"|[{}[\]]/g)) {
    if (token === '{' || token === '[') depth++;
    else if (token === '}' || token === ']') {
      if (depth > 0) depth--;
      else opening = (token === '}' ? '{"":' : '[') + opening;
    }
  }
  return opening;
}

/** The tag of the script or style sheet that the position lies in, for a page that carries much of them. */
function openElement(doc: Text, position: number): string {
  const before = doc.sliceString(Math.max(0, position - longestScript), position);
  const script = before.lastIndexOf('<script');
  const style = before.lastIndexOf('<style');
  if (Math.max(script, style) <= before.lastIndexOf('</s')) return '';
  return script > style ? '<script>' : '<style>';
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

/**
 * Text of which only a part is parsed gets its colours once the view has stood still for this time, in ms. Drawing
 * it comes first, in a task of its own.
 */
const rest = 20;

const colourNow = StateEffect.define();

const visibleSyntax = ViewPlugin.fromClass(
  class {
    decorations: DecorationSet = Decoration.none;
    private _timer = 0;

    constructor(view: EditorView) {
      this._colour(view);
    }

    update(update: ViewUpdate): void {
      const { docChanged, viewportChanged, startState, state, view, transactions, changes } = update;
      if (transactions.some(({ effects }) => effects.some(effect => effect.is(colourNow)))) {
        this.decorations = colours(view);
      } else if (docChanged || viewportChanged || syntaxTree(startState) !== syntaxTree(state)) {
        this.decorations = this.decorations.map(changes);
        this._colour(view);
      }
    }

    destroy(): void {
      clearTimeout(this._timer);
    }

    private _colour(view: EditorView): void {
      clearTimeout(this._timer);
      if (!view.state.facet(partParser)) this.decorations = colours(view);
      else this._timer = window.setTimeout(() => view.dispatch({ effects: colourNow.of(null) }), rest);
    }
  },
  { decorations: plugin => plugin.decorations },
);

function colours({ state, visibleRanges }: EditorView): DecorationSet {
  const builder = new RangeSetBuilder<Decoration>();
  for (const range of visibleRanges) {
    for (const { from, to, classes } of spansOf(state, range.from, range.to))
      if (isColoured(classes)) builder.add(from, to, markOf(classes));
  }
  return builder.finish();
}
