import { Color } from '../../foundation/page/color.ts';
import { resourceForURL } from '../../network/page/url-display.ts';
import { linkifyURLAsNode } from '../../ui/link/links.ts';

export type URLResolver = (url: string) => string | undefined;
export type ColorRenderer = (color: Color, text: string) => Node;

/**
 * In quotes an address may hold parentheses, as the markup of a `data:` picture does. Each blank has one place only
 * where it can match, or an address without an end would take for ever.
 */
const urlPattern = /url\(\s*("[^"]*"(?=\s*\))|'[^']*'(?=\s*\))|[^\s)][^)]*(?=\)))\s*\)/;

/** Strings are matched to be passed over. No colour is part of a longer word, or the name of a function. */
const colorPattern = new RegExp(
  [
    /"(?:\\.|[^"\\])*"?|'(?:\\.|[^'\\])*'?/,
    /(?<![\w-])(?:rgb|hsl)a?\([^)]+\)/,
    /(?<!-)#(?:[\da-fA-F]{3}){1,2}(?![\w-])/,
    /(?<![\w#-])\w+(?![\w(-])/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'g',
);

/** Fills the element with a declaration's value: addresses as links, and colours, if wanted, as the renderer likes. */
export function renderValue(
  element: HTMLElement,
  value: string,
  resolveURL: URLResolver,
  renderColor?: ColorRenderer,
): void {
  value.split(urlPattern).forEach((piece, index) => {
    if (index % 2) element.append('url(', linkifyURL(piece, resolveURL), ')');
    else if (renderColor) appendColors(element, piece, renderColor);
    else element.append(piece);
  });
  element.normalize();
}

/** A link may show its address shortened. This puts the addresses of the value back into the text shown for it. */
export function restoreURLs(shownText: string, value: string): string {
  const token = new RegExp(urlPattern, 'g');
  const urls = [...(value.match(token) ?? [])];
  return shownText.replace(token, shown => urls.shift() ?? shown);
}

function linkifyURL(text: string, resolveURL: URLResolver): Node {
  const url = resolveURL(/^['"]?([^'"]+)/.exec(text)?.[1] ?? text) || text;
  return linkifyURLAsNode(url, text, undefined, !resourceForURL(url));
}

function appendColors(element: HTMLElement, text: string, renderColor: ColorRenderer): void {
  let end = 0;
  for (const { 0: token, index } of text.matchAll(colorPattern)) {
    const color = Color.parse(token);
    if (!color) continue;
    element.append(text.slice(end, index), renderColor(color, token));
    end = index + token.length;
  }
  element.append(text.slice(end));
}
