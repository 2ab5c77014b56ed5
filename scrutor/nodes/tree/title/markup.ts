/*
 * Builds the title of a tree row as nested spans that read as one line of markup. createTitle
 * chooses by node type; an element gets its opening tag, then its inline text or an ellipsis, then
 * its closing tag, as the row's state demands. The class names do more than colour:
 * attributeNameAt and isInText find by them what part of a title an element belongs to. Soft
 * breaks are strewn in for wrapping, so a text read back from a title has to pass through
 * withoutSoftBreaks before it is used.
 */
import '../../../objects/node-title.css';
import { DOMNode } from '../../../dom/dom-node.ts';
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { collapseWhitespace, trimMiddle } from '../../../foundation/text/text.ts';
import { linkifyURLAsNode } from '../../../ui/link/links.ts';
import { highlightRangesWithStyleClass } from '../../../ui/text/highlighting.ts';
import { setWholeText } from '../../../ui/text/whole-text.ts';
import { DOMSyntaxHighlighter } from '../../dom-syntax-highlighter.ts';
import { inlineTextOf } from '../listed-children.ts';
import { convertWhitespaceToEntities } from './entities.ts';

/** What a title needs to know of its row. */
export interface TitleState {
  /**
   * Such a row shows the closing tag alone, whatever the other fields say.
   */
  isClosingTag: boolean;
  expanded: boolean;
  hasChildren: boolean;
  /**
   * XML knows no elements that go without a closing tag, so the list of those is not asked.
   */
  isXML: boolean;
}

/** A zero-width space: a long line may wrap here. */
const softBreak = '\u200b';

/** For a text that was read from titles, and is to be used elsewhere. */
export function withoutSoftBreaks(text: string): string {
  return text.replaceAll(softBreak, '');
}

/**
 * Longer ones are cut in the middle. Other addresses are shown in full.
 */
const maxDataURLLength = 60;

/** In HTML their collapsed row ends with the opening tag. */
const ForbiddenClosingTagElements = new Set(
  'area base basefont br canvas col command embed frame hr img input isindex keygen link meta param source'.split(
    ' ',
  ),
);

/**
 * Keyed by the parent's name in lower case. The highlighters are shared by all titles.
 */
const codeKinds = new Map([
  [
    'script',
    { className: 'gravik-html-js-node', highlighter: new DOMSyntaxHighlighter('text/javascript', true) },
  ],
  ['style', { className: 'gravik-html-css-node', highlighter: new DOMSyntaxHighlighter('text/css', true) }],
]);

/** The text of an attribute's element does not tell: a search cuts it up. */
const attributeNames = new WeakMap<Element, string>();

/** The node as one line of markup. The text of a script or a style may get its colours later, and says so. */
export function createTitle(node: DOMNode, state: TitleState, coloured: () => void): HTMLElement {
  const title = createElementWithClass('span', 'highlight');
  switch (node.nodeType()) {
    case Node.ELEMENT_NODE:
      appendElement(title, node, state);
      break;
    case Node.TEXT_NODE:
      appendTextNode(title, node, coloured);
      break;
    case Node.COMMENT_NODE:
      appendSpan(title, 'gravik-html-comment', `<!--${node.nodeValue()}-->`);
      break;
    case Node.DOCUMENT_TYPE_NODE:
      appendSpan(title, 'gravik-html-doctype', declarationOf(node));
      break;
    case Node.CDATA_SECTION_NODE:
      appendSpan(title, 'gravik-html-text-node', `<![CDATA[${node.nodeValue()}]]>`);
      break;
    case Node.DOCUMENT_FRAGMENT_NODE:
      if (isShadowRoot(node)) appendSpan(title, 'gravik-html-fragment shadow-root', shadowRootLabel(node));
      else appendSpan(title, 'gravik-html-fragment', plainNameOf(node));
      break;
    case Node.ATTRIBUTE_NODE:
      // An empty value is replaced by a soft break, which is truthy, so the equals sign and the
      // quotes are still shown. Without a node, no address becomes a link here.
      title.append(createAttribute(node.name ?? '', node.value || softBreak));
      break;
    default:
      title.append(plainNameOf(node));
  }
  return title;
}

export function isShadowRoot(node: DOMNode): boolean {
  return node.isInShadowTree() && Boolean(node.shadowRootType());
}

/** The name of the attribute within which the element of a title lies. */
export function attributeNameAt(element: Element): string | undefined {
  // The element may be the attribute's own span or anything in it, such as the link; outside an
  // attribute the result is undefined.
  const attribute = element.closest('.gravik-html-attribute');
  return attribute ? attributeNames.get(attribute) : undefined;
}

/** The ellipsis of a collapsed element looks like a text but is not one. */
export function isInText(element: Element): boolean {
  return Boolean(element.closest('.gravik-html-text-node:not(.bogus)'));
}

function appendElement(title: HTMLElement, node: DOMNode, state: TitleState): void {
  const pseudoType = node.pseudoType();
  // Comes first, as a pseudo element has no tags, neither opening nor closing.
  if (pseudoType) {
    appendSpan(title, 'gravik-html-pseudo-element', `::${pseudoType}`);
    title.append(softBreak);
    return;
  }
  const name = node.nodeNameInCorrectCase();
  if (state.isClosingTag) {
    appendClosingTag(title, name, 'gravik-html-tag close');
    return;
  }

  appendOpeningTag(title, name, node);
  // Only for a row without children, since the text would otherwise be shown twice, here and in a
  // row below. This case precedes the test for expanded, so the closing tag follows the text in
  // any state.
  const inlineText = !state.hasChildren && inlineTextOf(node);
  if (inlineText) {
    appendText(title, inlineText.nodeValue());
    title.append(softBreak);
  } else if (state.expanded || (!state.isXML && ForbiddenClosingTagElements.has(name))) {
    // The title ends with the opening tag: for an expanded element, and in HTML for one such as
    // br. In XML a collapsed br goes on to its closing tag.
    return;
  } else if (state.hasChildren) {
    // A collapsed div with children reads as opening tag, ellipsis, closing tag; an empty one has
    // the two tags side by side.
    appendSpan(title, 'gravik-html-text-node bogus', '…');
    title.append(softBreak);
  }
  appendClosingTag(title, name, 'gravik-html-tag');
}

function appendOpeningTag(title: HTMLElement, name: string, node: DOMNode): void {
  const tag = appendSpan(title, 'gravik-html-tag', '<');
  appendSpan(tag, 'gravik-html-tag-name', name);
  for (const attribute of node.attributes())
    tag.append(' ', createAttribute(attribute.name, attribute.value, node));
  tag.append('>');
  // Outside the tag's span, so that the line may wrap between the tag and what follows.
  title.append(softBreak);
}

function appendClosingTag(title: HTMLElement, name: string, className: string): void {
  const tag = appendSpan(title, className, '<');
  appendSpan(tag, '', `/${name}`);
  tag.append('>');
  title.append(softBreak);
}

/** With the node that it belongs to, an address becomes a link. */
function createAttribute(name: string, value: string, node?: DOMNode): HTMLElement {
  const attribute = createElementWithClass('span', 'gravik-html-attribute');
  // Kept from the start, since the name cannot be read back reliably once the spans have been
  // changed.
  attributeNames.set(attribute, name);
  appendSpan(attribute, 'gravik-html-attribute-name', name);
  // An attribute with an empty value is shown by its name alone, without equals sign and quotes.
  if (value) attribute.append(`=${softBreak}"`);
  // The line may wrap after each of these characters: a/b;c gets a break after the slash and one
  // after the semicolon.
  const shown = value.replace(/[/;:)\]}]/g, `$&${softBreak}`);
  // Other attributes stay plain text even if they hold an address, and so does one that cannot be
  // resolved.
  const url = name === 'src' || name === 'href' ? node?.resolveURL(value) : undefined;
  if (node && url !== undefined) attribute.append(createLink(url, shown, node));
  else appendSpan(attribute, 'gravik-html-attribute-value', shown);
  if (value) attribute.append('"');
  return attribute;
}

function createLink(url: string, shown: string, node: DOMNode): HTMLElement {
  // The breaks are already in the text; the first comes after the colon, so the test for the
  // prefix still holds. They count towards the length.
  const text = shown.startsWith('data:') ? trimMiddle(shown, maxDataURLLength) : shown;
  const link = linkifyURLAsNode(
    url,
    text,
    'gravik-html-attribute-value',
    node.nodeName().toLowerCase() === 'a',
  );
  // The trimmed text has lost its middle, so the link is given the whole value as well.
  setWholeText(link, shown);
  // A double click edits the attribute.
  link.preventFollowOnDoubleClick = true;
  return link;
}

function appendTextNode(title: HTMLElement, node: DOMNode, coloured: () => void): void {
  // A node without a parent finds no kind and is shown as ordinary text.
  const code = codeKinds.get(node.parentNode?.nodeName().toLowerCase() ?? '');
  if (code) {
    const span = appendSpan(title, `gravik-html-text-node ${code.className}`, node.nodeValue());
    // Code goes in as it is, without quotes or entities. The colours may come after this returns,
    // hence the callback.
    code.highlighter.syntaxHighlightNode(span, coloured);
    return;
  }
  title.append('"');
  appendText(title, node.nodeValue());
  title.append('"');
}

function appendText(title: HTMLElement, value: string): void {
  const { text, entityRanges } = convertWhitespaceToEntities(value);
  const span = appendSpan(title, 'gravik-html-text-node', text);
  // The ranges count in the converted text, so the span must hold exactly that when they are
  // marked.
  if (entityRanges.length) highlightRangesWithStyleClass(span, entityRanges, 'gravik-html-entity-value');
}

function declarationOf(node: DOMNode): string {
  const { publicId, systemId, internalSubset } = node;
  const words = ['<!DOCTYPE', node.nodeName()];
  if (publicId) words.push(`PUBLIC "${publicId}"`);
  // The word SYSTEM is written only without a public id: p and s together give PUBLIC "p" "s", and
  // s alone gives SYSTEM "s". With neither, just the name follows.
  if (systemId) words.push(publicId ? `"${systemId}"` : `SYSTEM "${systemId}"`);
  if (internalSubset) words.push(`[${internalSubset}]`);
  return `${words.join(' ')}>`;
}

function shadowRootLabel(node: DOMNode): string {
  const type = node.shadowRootType();
  // Only the browser's own shadow roots name their type; the others read alike.
  return type === DOMNode.ShadowRootTypes.UserAgent ? `#shadow-root (${type})` : '#shadow-root';
}

function plainNameOf(node: DOMNode): string {
  return collapseWhitespace(node.nodeNameInCorrectCase());
}

function appendSpan(parent: HTMLElement, className: string, text: string): HTMLElement {
  const span = createChild(parent, 'span', className);
  // Set as text, so that markup from the page is shown and never parsed.
  span.textContent = text;
  return span;
}
