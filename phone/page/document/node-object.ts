import { textContent } from 'domutils';
import { PageObject } from '../runtime/values.ts';
import { dataOf, isElement, kindOf, type PageNode } from './markup.ts';

const objectPrototype = new PageObject('Object');
const nodePrototype = new PageObject(
  'NodePrototype',
  { ELEMENT_NODE: 1, TEXT_NODE: 3, COMMENT_NODE: 8, DOCUMENT_NODE: 9 },
  objectPrototype,
);
const elementPrototype = new PageObject('ElementPrototype', {}, nodePrototype);
const htmlElementPrototype = new PageObject('HTMLElementPrototype', {}, elementPrototype);

/** The tags of the shop's page that have a class of their own. */
const classes = new Map(
  Object.entries({
    a: 'Anchor',
    body: 'Body',
    button: 'Button',
    div: 'Div',
    img: 'Image',
    li: 'LI',
    span: 'Span',
    ul: 'UList',
  }),
);

/** Longer texts are cut: that of the body would be the whole page. */
const longestText = 200;

/** A node as a script would see it, at the moment when it is asked for. */
export class NodeObject extends PageObject {
  override readonly subtype = 'node';

  constructor(readonly node: PageNode) {
    super('Node', membersOf(node), prototypeOf(node));
  }

  /** Such as "li.card.sale". */
  override get description(): string {
    const { node } = this;
    if (!isElement(node)) return kindOf(node).nodeName;
    const { id, class: names = '' } = node.attribs;
    return [id ? `${node.name}#${id}` : node.name, ...(names.match(/\S+/g) ?? [])].join('.');
  }
}

function membersOf(node: PageNode): Record<string, unknown> {
  const common = {
    ...kindOf(node),
    nodeValue: dataOf(node) ?? null,
    textContent: textContent(node).slice(0, longestText),
  };
  if (!isElement(node)) return common;
  return {
    ...common,
    tagName: common.nodeName,
    id: node.attribs.id ?? '',
    className: node.attribs.class ?? '',
    attributes: new PageObject('NamedNodeMap', { ...node.attribs }),
    childElementCount: node.children.filter(isElement).length,
  };
}

function prototypeOf(node: PageNode): PageObject {
  if (!isElement(node)) return nodePrototype;
  const name = classes.get(node.name);
  return name
    ? new PageObject(`HTML${name}ElementPrototype`, {}, htmlElementPrototype)
    : htmlElementPrototype;
}
