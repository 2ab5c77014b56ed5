import { remove } from '../foundation/lists.ts';
import { ParsedURL } from '../foundation/text/parsed-url.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { copyWhenItComes } from '../host/copy-text.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { DOMAgent as DOMCommands } from '../protocol/agents.ts';
import { incompleteReply, numberOf, textOf } from '../protocol/foreign.ts';
import type { DOMAgent } from './dom-agent.ts';
import {
  eventListenersOf,
  isNodePayload,
  type NodeEventListener,
  type NodePayload,
  nodePayloadsOf,
} from './node-payloads.ts';

export interface DOMAttribute {
  readonly name: string;
  value: string;
  readonly node: DOMNode;
}

/** What the front-end itself may note on a node. */
export interface UserProperties {
  /** The pseudo classes that are forced on it, such as "hover". */
  pseudoState: string[];
}

type UserPropertyName = keyof UserProperties;

/** The backend's words, or null for success. */
export type EditCallback = (error: string | null) => void;
/** For edits after which another node stands for the edited one: the model holds it when this is called. */
export type ReplacementCallback = (error: string | null, nodeId?: number) => void;
/** No list means that the backend did not send one. */
export type ChildrenCallback = (children: DOMNode[] | undefined) => void;

const noPseudoElements: ReadonlyMap<string, DOMNode> = new Map();

/**
 * The mirror of one node of the inspected page. Its children are there only once the backend has sent them.
 * Edits change nothing here: the backend reports what they did, and the model applies that.
 *
 * Documents have tens of thousands of nodes, so whatever few of them have is made when it is first needed.
 */
export class DOMNode {
  static readonly ShadowRootTypes = { UserAgent: 'user-agent', Author: 'author' } as const;
  static readonly PseudoElementNames = { Before: 'before', After: 'after' } as const;

  readonly id: number;
  /** A document is its own owner; a detached root that is no document has none. */
  readonly ownerDocument: DOMDocument | undefined;
  /** Also the host of a shadow root, a pseudo element, a template's content and a frame's document. */
  parentNode: DOMNode | undefined;
  previousSibling: DOMNode | undefined;
  nextSibling: DOMNode | undefined;
  /** The place among the parent's children; none for whatever is not in that list. */
  index: number | undefined;

  /** Of document types. */
  declare readonly publicId?: string;
  declare readonly systemId?: string;
  declare readonly internalSubset?: string;
  /** Of attribute nodes. */
  declare readonly name?: string;
  declare readonly value?: string;

  _nodeValue: string;
  _childNodeCount: number;
  private readonly _nodeType: number;
  private readonly _nodeName: string;
  private readonly _localName: string;
  private _attributes: DOMAttribute[];
  private _children: DOMNode[] | undefined;
  declare private readonly _pseudoType?: string;
  declare private readonly _shadowRootType?: string;
  declare private readonly _templateContent?: DOMNode;
  declare private readonly _contentDocument?: DOMDocument;
  declare private _shadowRoots?: DOMNode[];
  declare private _pseudoElements?: Map<string, DOMNode>;
  declare private _userProperties?: Partial<UserProperties>;
  declare private _descendantCounts?: Map<UserPropertyName, number>;
  /** Of those who wait for the children. Each answers once. */
  declare private _childrenCallbacks?: Set<ChildrenCallback>;

  /** Only the model makes nodes. Each enters itself in the model's map, and so does all that it holds. */
  constructor(
    private readonly _domAgent: DOMAgent,
    ownerDocument: DOMDocument | undefined,
    private readonly _isInShadowTree: boolean,
    payload: NodePayload,
  ) {
    this.id = payload.nodeId;
    this.ownerDocument = this instanceof DOMDocument ? this : ownerDocument;
    _domAgent._bind(this);

    this._nodeType = numberOf(payload.nodeType, 0);
    this._nodeName = textOf(payload.nodeName);
    this._localName = textOf(payload.localName);
    this._nodeValue = textOf(payload.nodeValue);
    this._childNodeCount = numberOf(payload.childNodeCount, 0);
    this._attributes = this._attributesOf(payload.attributes);
    if (payload.pseudoType) this._pseudoType = textOf(payload.pseudoType);
    if (payload.shadowRootType) this._shadowRootType = textOf(payload.shadowRootType);

    nodePayloadsOf(payload.shadowRoots)?.forEach(this._addShadowRoot, this);
    if (isNodePayload(payload.templateContent)) this._templateContent = this._build(payload.templateContent);
    if (payload.pseudoElements) this._setPseudoElements(nodePayloadsOf(payload.pseudoElements) ?? []);
    if (isNodePayload(payload.contentDocument)) {
      this._contentDocument = new DOMDocument(_domAgent, payload.contentDocument);
      this._contentDocument.parentNode = this;
      this._children = [this._contentDocument];
      this._renumber();
    }
    const children = nodePayloadsOf(payload.children);
    if (children) this._setChildrenPayload(children);

    if (this._nodeType === Node.DOCUMENT_TYPE_NODE) {
      this.publicId = textOf(payload.publicId);
      this.systemId = textOf(payload.systemId);
      this.internalSubset = textOf(payload.internalSubset);
    } else if (this._nodeType === Node.ATTRIBUTE_NODE) {
      this.name = textOf(payload.name);
      this.value = textOf(payload.value);
    }
  }

  // What the node is

  /** One of `Node.ELEMENT_NODE` and its fellows. */
  nodeType(): number {
    return this._nodeType;
  }

  /** As the page reports it: in capitals for the elements of an HTML document. */
  nodeName(): string {
    return this._nodeName;
  }

  /** As it is written. The page gives the names of HTML elements in capitals, and those of SVG as they are. */
  nodeNameInCorrectCase(): string {
    return this.isXMLNode() || /[a-z]/.test(this._nodeName) ? this._nodeName : this._nodeName.toLowerCase();
  }

  localName(): string {
    return this._localName;
  }

  nodeValue(): string {
    return this._nodeValue;
  }

  pseudoType(): string | undefined {
    return this._pseudoType;
  }

  shadowRootType(): string | undefined {
    return this._shadowRootType;
  }

  isInShadowTree(): boolean {
    return this._isInShadowTree;
  }

  isXMLNode(): boolean {
    return Boolean(this.ownerDocument?.xmlVersion);
  }

  hasAttributes(): boolean {
    return this._attributes.length > 0;
  }

  /** In the order of the document; no copy. */
  attributes(): readonly DOMAttribute[] {
    return this._attributes;
  }

  getAttribute(name: string): string | undefined {
    return this._attribute(name)?.value;
  }

  // Where it stands

  /** A copy; none while the children have not been loaded. To walk a long list, follow `nextSibling`. */
  children(): DOMNode[] | undefined {
    return this._children?.slice();
  }

  /** How many the node has in the page, loaded or not. */
  childNodeCount(): number {
    return this._childNodeCount;
  }

  get firstChild(): DOMNode | undefined {
    return this._children?.[0];
  }

  get lastChild(): DOMNode | undefined {
    return this._children?.at(-1);
  }

  hasShadowRoots(): boolean {
    return Boolean(this._shadowRoots?.length);
  }

  shadowRoots(): DOMNode[] {
    return this._shadowRoots?.slice() ?? [];
  }

  templateContent(): DOMNode | undefined {
    return this._templateContent;
  }

  hasPseudoElements(): boolean {
    return Boolean(this._pseudoElements?.size);
  }

  /** By the names of `PseudoElementNames`. */
  pseudoElements(): ReadonlyMap<string, DOMNode> {
    return this._pseudoElements ?? noPseudoElements;
  }

  isAncestor(node: DOMNode | null | undefined): boolean {
    for (let above = node?.parentNode; above; above = above.parentNode) if (above === this) return true;
    return false;
  }

  isDescendant(node: DOMNode | null | undefined): boolean {
    return node?.isAncestor(this) ?? false;
  }

  /** Names the node across reloads, by index and name from the top down: "1,HTML,1,BODY". */
  path(): string {
    const steps: string[] = [];
    let node: DOMNode | undefined = this;
    for (; node?.index !== undefined && node._nodeName; node = node.parentNode) {
      steps.push(`${node.index},${node._nodeName}`);
    }
    return steps.reverse().join(',');
  }

  /** Against the base address of the nearest document that has one; none without such a document. */
  resolveURL(url: string): string | undefined {
    if (!url) return url;
    for (let node: DOMNode | undefined = this; node; node = node.parentNode) {
      if (node instanceof DOMDocument && node.baseURL) return ParsedURL.completeURL(node.baseURL, url);
    }
    return undefined;
  }

  // What the backend is asked

  /** At once when the children are loaded, else as soon as they come: the reply behind them may be lost. */
  getChildNodes(callback: ChildrenCallback): void {
    if (this._children) {
      callback(this.children());
      return;
    }
    this._childrenCallbacks ??= new Set();
    const waiting = this._childrenCallbacks;
    const answer: ChildrenCallback = children => {
      if (waiting.delete(answer)) callback(children);
    };
    waiting.add(answer);
    this.getSubtree(undefined, answer);
  }

  /** A depth of -1 loads everything below the node. The nodes come as events, before the reply. */
  getSubtree(depth: number | undefined, callback?: ChildrenCallback): void {
    DOMCommands.requestChildNodes(this.id, depth, error => callback?.(error ? undefined : this.children()));
  }

  getOuterHTML(callback?: (error: string | null, outerHTML?: string) => void): void {
    DOMCommands.getOuterHTML(this.id, (error, outerHTML: unknown) => {
      if (!error && typeof outerHTML === 'string') callback?.(null, outerHTML);
      else callback?.(error ?? incompleteReply);
    });
  }

  copyNode(): void {
    const copy = copyWhenItComes(text => ScrutorFrontendHost.copyText(text));
    this.getOuterHTML((error, outerHTML) => {
      if (outerHTML !== undefined) copy(outerHTML);
      else Velsor.showErrorMessage(UIString('The markup could not be copied: %s', error));
    });
  }

  eventListeners(
    objectGroupId: string,
    callback?: (error: string | null, listeners?: NodeEventListener[]) => void,
  ): void {
    DOMCommands.getEventListenersForNode(this.id, objectGroupId, (error, payloads: unknown) => {
      const listeners = error ? undefined : eventListenersOf(payloads);
      if (listeners) callback?.(null, listeners);
      else callback?.(error ?? incompleteReply);
    });
  }

  // Edits: each that succeeds is one step of the backend's undo

  setNodeName(name: string, callback?: ReplacementCallback): void {
    DOMCommands.setNodeName(this.id, name, this._replaced(callback));
  }

  setNodeValue(value: string, callback?: EditCallback): void {
    DOMCommands.setNodeValue(this.id, value, this._domAgent._markRevision(callback));
  }

  /** The text is markup, which takes the place of the named attribute and may define several. */
  setAttribute(name: string, text: string, callback?: EditCallback): void {
    DOMCommands.setAttributesAsText(this.id, text, name, this._domAgent._markRevision(callback));
  }

  setAttributeValue(name: string, value: string, callback?: EditCallback): void {
    DOMCommands.setAttributeValue(this.id, name, value, this._domAgent._markRevision(callback));
  }

  /** The attribute is gone when the callback runs, even if the backend's event is still to come. */
  removeAttribute(name: string, callback?: EditCallback): void {
    DOMCommands.removeAttribute(this.id, name, error => {
      if (!error) this._removeAttribute(name);
      this._domAgent._markRevision(callback)(error);
    });
  }

  setOuterHTML(html: string, callback?: EditCallback): void {
    DOMCommands.setOuterHTML(this.id, html, this._domAgent._markRevision(callback));
  }

  removeNode(callback?: EditCallback): void {
    DOMCommands.removeNode(this.id, this._domAgent._markRevision(callback));
  }

  /** Into the target, before the anchor or last. */
  moveTo(targetNode: DOMNode, anchorNode: DOMNode | null | undefined, callback?: ReplacementCallback): void {
    DOMCommands.moveTo(this.id, targetNode.id, anchorNode?.id, this._replaced(callback));
  }

  private _replaced(callback: ReplacementCallback | undefined) {
    const answer = this._domAgent._markRevision(callback);
    return (error: string | null, nodeId: unknown) => {
      if (!error && typeof nodeId === 'number') answer(null, nodeId);
      else answer(error ?? incompleteReply);
    };
  }

  // What the front-end notes on it

  getUserProperty<Name extends UserPropertyName>(name: Name): UserProperties[Name] | undefined {
    return this._userProperties?.[name];
  }

  /** No value removes the property. */
  setUserProperty<Name extends UserPropertyName>(
    name: Name,
    value: UserProperties[Name] | null | undefined,
  ): void {
    if (value === null || value === undefined) {
      this.removeUserProperty(name);
      return;
    }
    this._userProperties ??= {};
    if (!(name in this._userProperties)) this.parentNode?._updateDescendantUserPropertyCount(name, 1);
    this._userProperties[name] = value;
  }

  removeUserProperty(name: UserPropertyName): void {
    if (this._userProperties?.[name] === undefined) return;
    delete this._userProperties[name];
    this.parentNode?._updateDescendantUserPropertyCount(name, -1);
  }

  /** How many nodes below this one carry the property. */
  descendantUserPropertyCount(name: UserPropertyName): number {
    return this._descendantCounts?.get(name) ?? 0;
  }

  private _updateDescendantUserPropertyCount(name: UserPropertyName, delta: number): void {
    for (let node: DOMNode | undefined = this; node; node = node.parentNode) {
      const count = node.descendantUserPropertyCount(name) + delta;
      node._descendantCounts ??= new Map();
      if (count) node._descendantCounts.set(name, count);
      else node._descendantCounts.delete(name);
    }
  }

  private _updateChildUserPropertyCountsOnRemoval(parentNode: DOMNode): void {
    for (const name of Object.keys(this._userProperties ?? {}) as UserPropertyName[]) {
      parentNode._updateDescendantUserPropertyCount(name, -1);
    }
    for (const [name, count] of this._descendantCounts ?? []) {
      parentNode._updateDescendantUserPropertyCount(name, -count);
    }
  }

  // What the model does to it when the backend reports a change

  /** Whether anything but the order has changed. Attributes for which `isKnown` stay as they are. */
  _setAttributesPayload(namesAndValues: unknown[], isKnown = (_name: string) => false): boolean {
    const former = new Map(this._attributes.map(({ name, value }) => [name, value]));
    const formerCount = this._attributes.length;
    const known = this._attributes.filter(({ name }) => isKnown(name));
    const others = this._attributesOf(namesAndValues).filter(({ name }) => !isKnown(name));
    this._attributes = [...others, ...known];
    return (
      this._attributes.length !== formerCount ||
      this._attributes.some(({ name, value }) => former.get(name) !== value)
    );
  }

  _setAttribute(name: string, value: string): void {
    const attribute = this._attribute(name);
    if (attribute) attribute.value = value;
    else this._attributes.push({ name, value, node: this });
  }

  _removeAttribute(name: string): void {
    const attribute = this._attribute(name);
    if (attribute) remove(this._attributes, attribute);
  }

  /** A frame owner keeps its document as its only child. */
  _setChildrenPayload(payloads: NodePayload[]): void {
    if (this._contentDocument) return;
    // First, since the new list may bring the same ids.
    this._children?.forEach(this._release, this);
    this._children = payloads.map(payload => this._build(payload));
    this._renumber();
    for (const callback of this._childrenCallbacks ?? []) callback(this.children());
  }

  /** False where a list of the new child alone would not be the whole truth. */
  _canInsertChild(): boolean {
    return !this._contentDocument && Boolean(this._children || !this._childNodeCount);
  }

  /** First, unless the previous node is a child. */
  _insertChild(previous: DOMNode | undefined, payload: NodePayload): DOMNode {
    const node = this._build(payload);
    const index = previous?.parentNode === this && previous.index !== undefined ? previous.index + 1 : 0;
    this._children ??= [];
    this._children.splice(index, 0, node);
    this._renumber(index);
    return node;
  }

  /** Takes a child, a shadow root or a pseudo element. */
  _removeChild(node: DOMNode): void {
    const { index, _pseudoType } = node;
    this._release(node);
    if (index !== undefined) {
      this._children!.splice(index, 1);
      this._renumber(index);
    } else if (_pseudoType && this._pseudoElements?.get(_pseudoType) === node) {
      this._pseudoElements.delete(_pseudoType);
    } else if (this._shadowRoots) {
      remove(this._shadowRoots, node);
    }
  }

  _addShadowRoot(payload: NodePayload): DOMNode {
    const root = this._build(payload, true);
    this._shadowRoots ??= [];
    this._shadowRoots.push(root);
    return root;
  }

  _addPseudoElement(payload: NodePayload): DOMNode {
    const element = this._build(payload);
    const type = element._pseudoType ?? '';
    this._pseudoElements ??= new Map();
    console.assert(!this._pseudoElements.has(type), `The node has a pseudo element "${type}" already`);
    this._pseudoElements.set(type, element);
    return element;
  }

  /** The nodes that go with this one when it leaves the model. */
  _ownedNodes(): DOMNode[] {
    const owned = [...(this._children ?? []), ...this.shadowRoots(), ...this.pseudoElements().values()];
    if (this._templateContent) owned.push(this._templateContent);
    return owned;
  }

  private _setPseudoElements(payloads: NodePayload[]): void {
    for (const payload of payloads) this._addPseudoElement(payload);
  }

  private _build(payload: NodePayload, isInShadowTree = this._isInShadowTree): DOMNode {
    const node = new DOMNode(this._domAgent, this.ownerDocument, isInShadowTree, payload);
    node.parentNode = this;
    return node;
  }

  /** The node stays valid for whoever holds it, as the root of what was below it. */
  private _release(node: DOMNode): void {
    node._updateChildUserPropertyCountsOnRemoval(this);
    node.parentNode = node.previousSibling = node.nextSibling = node.index = undefined;
    this._domAgent._unbind(node);
  }

  /** The children before the changed place keep their numbers, so that appending to a long list is cheap. */
  private _renumber(changedIndex = 0): void {
    const children = this._children!;
    this._childNodeCount = children.length;
    for (let index = Math.max(changedIndex - 1, 0); index < children.length; index++) {
      const child = children[index];
      child.index = index;
      child.previousSibling = index ? children[index - 1] : undefined;
      child.nextSibling = children[index + 1];
    }
  }

  private _attribute(name: string): DOMAttribute | undefined {
    return this._attributes.find(attribute => attribute.name === name);
  }

  private _attributesOf(namesAndValues: unknown): DOMAttribute[] {
    const attributes: DOMAttribute[] = [];
    if (!Array.isArray(namesAndValues)) return attributes;
    for (let i = 0; i < namesAndValues.length; i += 2) {
      attributes.push({ name: textOf(namesAndValues[i]), value: textOf(namesAndValues[i + 1]), node: this });
    }
    return attributes;
  }
}

export class DOMDocument extends DOMNode {
  readonly documentURL: string;
  readonly baseURL: string;
  /** Only XML documents have one. */
  readonly xmlVersion: string | undefined;

  constructor(domAgent: DOMAgent, payload: NodePayload) {
    super(domAgent, undefined, false, payload);
    this.documentURL = textOf(payload.documentURL);
    this.baseURL = textOf(payload.baseURL);
    this.xmlVersion = textOf(payload.xmlVersion) || undefined;
  }

  get documentElement(): DOMNode | undefined {
    return this.children()?.find(child => child.nodeType() === Node.ELEMENT_NODE);
  }

  get body(): DOMNode | undefined {
    return this.documentElement?.children()?.find(child => child.nodeName().toUpperCase() === 'BODY');
  }
}
