import { Velsor } from '../foundation/velsor.ts';
import { startModels, type TestBackend } from '../network/testing.ts';
import { DOMAgent } from './dom-agent.ts';
import type { DOMDocument, DOMNode } from './dom-node.ts';
import type { NodePayload } from './node-payloads.ts';

/** A selector, a node of `TestPage.source`, or the model's mirror of one. */
type Target = string | Node | DOMNode;

/** A fresh backend with the models up to that of the document. */
export function startDOMModel(): TestBackend {
  const backend = startModels();
  Velsor.domAgent = new DOMAgent();
  return backend;
}

/**
 * An inspected document made from markup. It tells the model of each change as a backend does.
 *
 *     const page = new TestPage(startDOMModel(), '<ul><li id="a">one</li></ul>');
 *     page.load();
 *     page.insert('ul', '<li>two</li>', '#a');
 *     page.node('ul').childNodeCount(); // 2
 */
export class TestPage {
  static readonly url = 'http://shop.test/pages/index.html';
  /** The page's own side, for whoever wants to check a selector or a path against it. */
  readonly source: Document;
  private readonly _nodes: Node[] = [];
  private readonly _ids = new Map<Node, number>();

  constructor(
    private readonly _backend: TestBackend,
    markup: string,
    type: DOMParserSupportedType = 'text/html',
  ) {
    this.source = new DOMParser().parseFromString(markup, type);
  }

  /** Has the model ask for the document, unless somebody has, and answers with that many levels. */
  load(depth = Infinity): DOMDocument {
    Velsor.domAgent.requestDocument();
    this._backend.answer('DOM.getDocument', { root: this.payload(this.source, depth) });
    return Velsor.domAgent.existingDocument()!;
  }

  /** The model's node. */
  node(target: Target): DOMNode {
    const node = Velsor.domAgent.nodeForId(this.id(target));
    if (!node) throw new Error(`The model does not hold ${target}`);
    return node;
  }

  id(target: Target): number {
    const node = this._find(target);
    if (!this._ids.has(node)) this._ids.set(node, this._nodes.push(node));
    return this._ids.get(node)!;
  }

  /** A lone text goes with its parent at any depth, as backends send it. */
  payload(target: Target, depth = Infinity): NodePayload {
    const node = this._find(target);
    const { nodeType, nodeName, nodeValue, childNodes } = node;
    const payload: NodePayload = { nodeId: this.id(node), nodeType, nodeName, nodeValue: nodeValue ?? '' };
    if (node instanceof Element) {
      payload.localName = node.localName;
      payload.attributes = [...node.attributes].flatMap(({ name, value }) => [name, value]);
      if (node instanceof HTMLTemplateElement) payload.templateContent = this.payload(node.content, depth);
      if (node.shadowRoot) payload.shadowRoots = [this.payload(node.shadowRoot, depth)];
    } else if (node instanceof Document) {
      payload.documentURL = payload.baseURL = TestPage.url;
      if (node.contentType !== 'text/html') payload.xmlVersion = '1.0';
    } else if (node instanceof DocumentType) {
      payload.publicId = node.publicId;
      payload.systemId = node.systemId;
    }
    if (node instanceof CharacterData || node instanceof DocumentType) return payload;
    payload.childNodeCount = childNodes.length;
    if (depth > 0 || (childNodes.length === 1 && node.firstChild instanceof Text)) {
      payload.children = [...childNodes].map(child => this.payload(child, depth - 1));
    }
    return payload;
  }

  /** Answers every `DOM.requestChildNodes` that waits, also those that the answers cause. */
  answerChildRequests(): void {
    for (;;) {
      const [command] = this._backend.sent('DOM.requestChildNodes');
      if (!command) return;
      const { nodeId, depth = 1 } = command.params as { nodeId: number; depth?: number };
      const nodes = this.payload(this._nodes[nodeId - 1], depth < 0 ? Infinity : depth).children ?? [];
      this._backend.report('DOM.setChildNodes', { parentId: nodeId, nodes });
      this._backend.answer('DOM.requestChildNodes');
    }
  }

  /** Puts the node, or the first of the markup, behind the previous one, or first. */
  insert(parent: Target, added: string | Node, previous?: Target): Node {
    const node = typeof added === 'string' ? this._parse(added) : added;
    const parentNode = this._find(parent);
    const previousNode = previous && this._find(previous);
    parentNode.insertBefore(node, previousNode ? previousNode.nextSibling : parentNode.firstChild);
    this._backend.report('DOM.childNodeInserted', {
      parentNodeId: this.id(parentNode),
      previousNodeId: previousNode ? this.id(previousNode) : 0,
      node: this.payload(node),
    });
    return node;
  }

  private _parse(markup: string): Node {
    const template = this.source.createElement('template');
    template.innerHTML = markup;
    return template.content.firstChild!;
  }

  remove(target: Target): void {
    const node = this._find(target);
    const parent = node.parentNode!;
    parent.removeChild(node);
    this._backend.report('DOM.childNodeRemoved', { parentNodeId: this.id(parent), nodeId: this.id(node) });
  }

  setAttribute(target: Target, name: string, value: string): void {
    const nodeId = this.id(target);
    (this._find(target) as Element).setAttribute(name, value);
    this._backend.report('DOM.attributeModified', { nodeId, name, value });
  }

  /** Of a text or a comment. */
  setText(target: Target, characterData: string): void {
    this._find(target).nodeValue = characterData;
    this._backend.report('DOM.characterDataModified', { nodeId: this.id(target), characterData });
  }

  private _find(target: Target): Node {
    if (target instanceof Node) return target;
    const node = typeof target === 'string' ? this.source.querySelector(target) : this._nodes[target.id - 1];
    if (!node) throw new Error(`The page has no ${target}`);
    return node;
  }
}
