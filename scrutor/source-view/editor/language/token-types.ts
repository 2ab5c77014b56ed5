import { NodeProp, type Tree } from '@lezer/common';
import { highlightTree, Tag, tags as t, tagHighlighter } from '@lezer/highlight';
import { tokenClassPrefix } from './token-class.ts';

/**
 * The names of all tokens that are more than plain text and punctuation, by the family of their language. The
 * name with `tokenClassPrefix` is the class that colours such a token, here and in every other view.
 */
const tokenTypes = {
  javascript: {
    'javascript-ident': [t.variableName, t.propertyName, t.labelName, t.className, t.typeName],
    'javascript-keyword': [t.keyword, t.bool],
    'javascript-number': [t.number],
    'javascript-string': [t.string, t.escape],
    'javascript-regexp': [t.regexp],
    'javascript-comment': [t.comment],
    'javascript-tag': [t.tagName, t.angleBracket],
    'javascript-attribute': [t.attributeName],
  },
  css: {
    'css-property': [t.propertyName],
    'css-number': [t.number, t.unit],
    'css-color': [t.color],
    'css-string': [t.string],
    'css-comment': [t.comment],
    'css-keyword': [t.keyword],
    'css-at-rule': [t.definitionKeyword],
    'css-selector': [t.tagName, t.className, t.labelName],
    'css-attribute': [t.attributeName],
    'css-variable': [t.variableName],
  },
  json: {
    'json-property': [t.propertyName],
    'json-keyword': [t.keyword, t.bool],
    'json-number': [t.number],
    'json-string': [t.string],
  },
  xml: {
    'xml-tag': [t.tagName, t.angleBracket],
    'xml-attribute': [t.attributeName],
    'xml-string': [t.attributeValue, t.string],
    'xml-comment': [t.comment],
    'xml-entity': [t.character],
    'xml-declaration': [t.documentMeta, t.processingInstruction],
  },
  /** Languages without a name of their own for their tokens. */
  code: {
    'code-ident': [t.variableName, t.propertyName, t.typeName],
    'code-keyword': [t.keyword, t.atom, t.bool, t.tagName],
    'code-number': [t.number],
    'code-string': [t.string],
    'code-comment': [t.comment],
    'code-attribute': [t.attributeName, t.meta],
  },
};

export type LanguageFamily = keyof typeof tokenTypes;

/** On the top node of a language's trees; "code" where it is missing. */
export const languageFamily = new NodeProp<LanguageFamily>();

/** The ">" of a tag. It is a token of its own, also where the next tag follows at once. */
export const tagEnd = Tag.define(t.angleBracket);
const tagEndClass = `${tokenClassPrefix}xml-tag ${tokenClassPrefix}xml-tag-end`;

/** One for each family: texts of mixed languages have several. */
const highlighters = Object.entries(tokenTypes).map(([family, types]) =>
  tagHighlighter(
    [
      ...Object.entries(types).map(([type, tag]) => ({ tag, class: tokenClassPrefix + type })),
      { tag: tagEnd, class: tagEndClass },
    ],
    { scope: top => (top.prop(languageFamily) ?? 'code') === family },
  ),
);

export interface StyledSpan {
  from: number;
  to: number;
  classes: string;
}

/**
 * The tokens that have a name, in order, as far as they touch the range. What stands side by side under one
 * name is one token: "<" with the tag's name, a number with its unit.
 */
export function styledSpans(tree: Tree, start = 0, end = tree.length): StyledSpan[] {
  const spans: StyledSpan[] = [];
  const put = (from: number, to: number, classes: string) => {
    const last = spans.at(-1);
    if (last?.to === from && last.classes === classes) last.to = to;
    else spans.push({ from, to, classes });
  };
  highlightTree(tree, highlighters, put, start, end);
  return spans;
}

/** The token's name, from its classes. */
export function tokenTypeOfClass(classes: string): string {
  return classes.split(' ', 1)[0].slice(tokenClassPrefix.length);
}

/** Names have the colour of plain text. An editor draws a third fewer elements without them. */
export function isColoured(classes: string): boolean {
  return !classes.endsWith('-ident');
}
