import type { NodePropSource, Parser } from '@lezer/common';
import { parser as cssParser } from '@lezer/css';
import { styleTags, tags as t } from '@lezer/highlight';
import { configureNesting, parser as htmlParser } from '@lezer/html';
import { parser as javascriptParser } from '@lezer/javascript';
import { type LanguageFamily, languageFamily, tagEnd } from './token-types.ts';

/** Grammars that need no page: the editor and the formatter's worker share them. */

export function ofFamily(family: LanguageFamily): NodePropSource {
  return languageFamily.add(type => (type.isTop ? family : undefined));
}

export const javascript = javascriptParser.configure({ props: [ofFamily('javascript')] });

export const css = cssParser.configure({
  props: [
    ofFamily('css'),
    // Properties are what declarations begin with, not what media queries ask for.
    styleTags({ FeatureName: t.attributeName, 'Declaration/VariableName': t.propertyName }),
  ],
});

/** Scripts of a type that no browser runs stay plain text: templates, as a rule. */
const scriptTypes = /^$|^module$|^text\/babel$|^(?:text|application)\/(?:x-)?(?:java|ecma|j)script/i;

/** Markup with the given parsers for the scripts and style sheets inside it. */
export function markup(script: Parser, style: Parser) {
  return htmlParser.configure({
    props: [ofFamily('xml'), styleTags({ 'EndTag SelfClosingEndTag': tagEnd })],
    wrap: configureNesting([
      { tag: 'script', attrs: ({ type = '' }) => scriptTypes.test(type.trim()), parser: script },
      { tag: 'style', parser: style },
    ]),
  });
}
