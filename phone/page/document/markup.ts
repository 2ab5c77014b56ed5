import { type ParserError, parse, parseFragment, serialize, serializeOuter } from 'parse5';
import { type Htmlparser2TreeAdapterMap, adapter as treeAdapter } from 'parse5-htmlparser2-tree-adapter';
import { refuse } from '../domain.ts';

export type DocumentNode = Htmlparser2TreeAdapterMap['document'];
export type ElementNode = Htmlparser2TreeAdapterMap['element'];
export type ParentNode = Htmlparser2TreeAdapterMap['parentNode'];
export type PageNode = Htmlparser2TreeAdapterMap['node'];

export const { isElementNode: isElement, isTextNode: isText, isCommentNode: isComment } = treeAdapter;

/** HTML reads any text somehow. After these errors it has swallowed what was surely meant otherwise. */
const graveErrors = /^eof-|^unexpected-character-in-attribute-name$/;

const strictly = {
  treeAdapter,
  onParseError({ code, startLine }: ParserError): void {
    if (graveErrors.test(code))
      refuse(`The markup does not parse: ${code.replaceAll('-', ' ')}, line ${startLine}`);
  },
};

/** Its nodes know where they stood in the text. */
export function parseDocument(markup: string): DocumentNode {
  return parse(markup, strictly);
}

/** The nodes that this markup makes inside that element, which stays as it is. */
export function parseInside(parent: ElementNode, markup: string): PageNode[] {
  return [...parseFragment(parent, markup, strictly).children];
}

/** Names and values from what would stand in an opening tag. */
export function parseAttributes(text: string): [name: string, value: string][] {
  const nodes = parseFragment(`<span ${text}></span>`, strictly).children;
  const [span] = nodes;
  if (nodes.length !== 1 || !isElement(span) || span.children.length) refuse('These are no attributes');
  return Object.entries(span.attribs);
}

export function markupOf(node: PageNode): string {
  const isDocument = 'children' in node && !isElement(node);
  return isDocument ? serialize(node, { treeAdapter }) : serializeOuter(node, { treeAdapter });
}

/** An element without children that has the other's attributes. */
export function elementLike(other: ElementNode, name: string): ElementNode {
  return treeAdapter.createElement(name, treeAdapter.getNamespaceURI(other), treeAdapter.getAttrList(other));
}

export function createText(data: string): PageNode {
  return treeAdapter.createTextNode(data);
}

export function childrenOf(node: PageNode): PageNode[] {
  return 'children' in node ? node.children : [];
}

/** The node and all below it, in the order of the document. */
export function* subtreeOf(node: PageNode): Generator<PageNode> {
  yield node;
  for (const child of childrenOf(node)) yield* subtreeOf(child);
}

/** The node, its parent, and so on. */
export function ancestryOf(node: PageNode): PageNode[] {
  return node.parent ? [node, ...ancestryOf(node.parent)] : [node];
}

/** As the DOM standard numbers and names nodes. */
export function kindOf(node: PageNode): { nodeType: number; nodeName: string } {
  if (isElement(node)) return { nodeType: 1, nodeName: node.name.toUpperCase() };
  if (isText(node)) return { nodeType: 3, nodeName: '#text' };
  if (isComment(node)) return { nodeType: 8, nodeName: '#comment' };
  if (treeAdapter.isDocumentTypeNode(node))
    return { nodeType: 10, nodeName: treeAdapter.getDocumentTypeNodeName(node) };
  // The content of a template is the only document that has a parent.
  return node.parent
    ? { nodeType: 11, nodeName: '#document-fragment' }
    : { nodeType: 9, nodeName: '#document' };
}

export function dataOf(node: PageNode): string | undefined {
  return isText(node) || isComment(node) ? node.data : undefined;
}
