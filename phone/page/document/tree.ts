import { appendChild, prepend, removeElement } from 'domutils';
import { homeMarkup } from '../../recording/home-page/markup.ts';
import { refuse } from '../domain.ts';
import type { Snapshot } from '../history-domain.ts';
import { selectAll } from '../styles/selectors.ts';
import type { Position } from '../text-position.ts';
import {
  ancestryOf,
  childrenOf,
  createText,
  type DocumentNode,
  dataOf,
  type ElementNode,
  elementLike,
  isComment,
  isElement,
  isText,
  kindOf,
  markupOf,
  type PageNode,
  type ParentNode,
  parseAttributes,
  parseDocument,
  parseInside,
  subtreeOf,
} from './markup.ts';
import type { Mirror } from './mirror.ts';

/** The document of one load. Its edits tell the window what it needs to follow; a refused one changes nothing. */
export class Tree {
  readonly root: DocumentNode = parseDocument(homeMarkup);
  readonly #loadedStyles = new Set(selectAll('style', this.root));

  constructor(
    private readonly mirror: Mirror,
    /** Hears of every edit, once it is complete. */
    private readonly changed: () => void,
  ) {}

  find(selector: string): ElementNode | undefined {
    return selectAll(selector, this.root)[0];
  }

  /** Where the text of a `style` element began in the markup that was loaded; none for one that an edit made. */
  startOf(style: ElementNode): Position | undefined {
    const tag = this.#loadedStyles.has(style) ? style.sourceCodeLocation?.startTag : undefined;
    return tag && { line: tag.endLine - 1, column: tag.endCol - 1 };
  }

  setAttribute(element: ElementNode, name: string, value: string): void {
    if (!/^[^\s"'<>/=]+$/.test(name)) refuse('This is no name for an attribute');
    this.#setAttributes(element, [[name, value]]);
  }

  /** The attributes of the text take the place of the named one, if there is such. */
  setAttributesAsText(element: ElementNode, text: string, replaced?: string): void {
    this.#setAttributes(element, parseAttributes(text), replaced);
  }

  removeAttribute(element: ElementNode, name: string): void {
    this.#setAttributes(element, [], name);
  }

  setData(node: PageNode, data: string): void {
    if (!isText(node) && !isComment(node)) refuse('Only a text or a comment has a value');
    node.data = data;
    this.mirror.tell('DOM.characterDataModified', node, { characterData: data });
    this.changed();
  }

  setText(element: ElementNode, text: string): void {
    const { children } = element;
    if (children.length === 1 && this.mirror.children(element).length === 1 && isText(children[0])) {
      this.setData(children[0], text);
      return;
    }
    for (const child of [...children]) this.#remove(child);
    this.#insert(createText(text), element);
    this.changed();
  }

  append(parent: ElementNode, markup: string): void {
    for (const node of parseInside(parent, markup)) this.#insert(node, parent);
    this.changed();
  }

  remove(node: PageNode): void {
    parentElementOf(node);
    this.#remove(node);
    this.changed();
  }

  /** Gives the element that stands in its place. */
  rename(element: ElementNode, name: string): ElementNode {
    if (!/^[a-z][a-z\d-]*$/i.test(name)) refuse('This is no name for an element');
    const [parent, next] = [parentElementOf(element), element.next];
    const renamed = elementLike(element, name.toLowerCase());
    refuseTemplates(element, renamed);
    this.#remove(element);
    for (const child of [...element.children]) appendChild(renamed, child);
    this.#insert(renamed, parent, next);
    this.changed();
    return renamed;
  }

  move(node: PageNode, parent: ElementNode, before?: PageNode): void {
    parentElementOf(node);
    refuseTemplates(parent);
    if (ancestryOf(parent).includes(node)) refuse('A node cannot be moved into itself');
    if (before && before.parent !== parent) refuse('The anchor is no child of the target');
    const next = before === node ? node.next : before;
    this.#remove(node);
    this.#insert(node, parent, next);
    this.changed();
  }

  replace(node: PageNode, markup: string): void {
    if (isElement(node) && node.parent === this.root) {
      const html = parseDocument(markup).children.find(isElement)!;
      this.mirror.close();
      this.#replace(node, [html]);
      return;
    }
    const parent = parentElementOf(node);
    // Inside the root element the parser makes up a head and a body, whichever of them the markup is for.
    const isMadeUp = (made: PageNode) =>
      parent.parent === this.root &&
      isElement(made) &&
      !made.sourceCodeLocation &&
      kindOf(made).nodeName !== kindOf(node).nodeName;
    this.#replace(
      node,
      parseInside(parent, markup).filter(made => !isMadeUp(made)),
    );
  }

  /**
   * The same nodes come back, so that handles on them and their style sheets outlast an undo. The window is told of
   * what changes, as with any edit.
   */
  snapshot(): Snapshot {
    const states = Array.from(subtreeOf(this.root), node => ({
      node,
      children: [...childrenOf(node)],
      attribs: isElement(node) ? Object.entries(node.attribs) : [],
      data: dataOf(node),
    }));
    const restore = () => {
      if (states[0].children.some(child => !child.parent)) this.mirror.close();
      for (const { node, children, attribs, data } of states) {
        if ('children' in node) this.#restoreChildren(node, children);
        if (isElement(node)) this.#restoreAttributes(node, attribs);
        if (data !== dataOf(node)) this.#restoreData(node, data!);
      }
      this.changed();
    };
    return { text: markupOf(this.root), restore };
  }

  #setAttributes(element: ElementNode, attributes: [string, string][], replaced = ''): void {
    for (const [name, value] of attributes) {
      element.attribs[name] = value;
      this.mirror.tell('DOM.attributeModified', element, { name, value });
    }
    if (replaced in element.attribs && !attributes.some(([name]) => name === replaced)) {
      delete element.attribs[replaced];
      this.mirror.tell('DOM.attributeRemoved', element, { name: replaced });
    }
    this.changed();
  }

  #restoreChildren(parent: ParentNode, children: PageNode[]): void {
    for (const child of [...parent.children]) if (!children.includes(child)) this.#remove(child);
    for (const [index, child] of children.entries()) {
      if (parent.children[index] === child) continue;
      if (child.parent) this.#remove(child);
      this.#insert(child, parent, parent.children[index]);
    }
  }

  /** All of them, since their order counts too. */
  #restoreAttributes(element: ElementNode, attributes: [string, string][]): void {
    const former = Object.entries(element.attribs);
    if (String(former) === String(attributes)) return;
    element.attribs = Object.assign(Object.create(null), Object.fromEntries(attributes));
    for (const [name] of former) this.mirror.tell('DOM.attributeRemoved', element, { name });
    for (const [name, value] of attributes)
      this.mirror.tell('DOM.attributeModified', element, { name, value });
  }

  /** A text that was blank may be unknown to the window. */
  #restoreData(node: PageNode, data: string): void {
    if (isText(node) || isComment(node)) node.data = data;
    if (this.mirror.idOf(node)) this.mirror.tell('DOM.characterDataModified', node, { characterData: data });
    else this.mirror.inserted(node);
  }

  #replace(node: PageNode, nodes: PageNode[]): void {
    const { parent, next } = node;
    this.#remove(node);
    for (const made of nodes) this.#insert(made, parent!, next);
    this.changed();
  }

  #insert(node: PageNode, parent: ParentNode, before?: PageNode | null): void {
    if (before) prepend(before, node);
    else appendChild(parent, node);
    this.mirror.inserted(node);
  }

  #remove(node: PageNode): void {
    const { parent } = node;
    removeElement(node);
    this.mirror.removed(node, parent!);
  }
}

function parentElementOf({ parent }: PageNode): ElementNode {
  if (!parent || !isElement(parent)) refuse('This node has no parent element');
  refuseTemplates(parent);
  return parent;
}

/** The one child of a template is its content, and has to stay that. */
function refuseTemplates(...elements: ElementNode[]): void {
  if (elements.some(({ name }) => name === 'template')) refuse('A template can only be edited as a whole');
}
