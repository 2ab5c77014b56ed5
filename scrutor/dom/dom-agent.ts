import { AskedOnce, type Reply } from '../foundation/asked-once.ts';
import { longestWait } from '../foundation/edit-queue.ts';
import { NewestOnly } from '../foundation/newest-only.ts';
import { Velsor } from '../foundation/velsor.ts';
import { VelsorObject } from '../foundation/velsor-object.ts';
import { DOMAgent as DOMCommands, registerDOMDispatcher } from '../protocol/agents.ts';
import { numberOf } from '../protocol/foreign.ts';
import { AttributeReloader } from './attribute-reloader.ts';
import { DOMDispatcher } from './dom-dispatcher.ts';
import { DOMDocument, DOMNode, type EditCallback } from './dom-node.ts';
import {
  buildHighlightConfig,
  DefaultDOMNodeHighlighter,
  type DOMNodeHighlighter,
  type HighlightMode,
} from './highlighter.ts';
import { isNodePayload, type NodePayload, nodeIdsOf } from './node-payloads.ts';
import { NodeSearch } from './node-search.ts';
import { TouchEmulation } from './touch-emulation.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    domAgent: DOMAgent;
  }
}

/** Tree and map are up to date when an event fires. */
export interface DOMAgentEvents {
  /** After an inline style was invalidated the name is "style", whichever attributes have changed. */
  AttrModified: { node: DOMNode; name: string };
  AttrRemoved: { node: DOMNode; name: string };
  CharacterDataModified: DOMNode;
  /** A child, a shadow root or a pseudo element. */
  NodeInserted: DOMNode;
  NodeRemoved: { node: DOMNode; parent: DOMNode };
  /** Without a document the backend has dropped the old one, and every node id with it. */
  DocumentUpdated: DOMDocument | undefined;
  /** The backend was asked for its document, and has given none. */
  DocumentRefused: undefined;
  ChildNodeCountUpdated: DOMNode;
  UndoRedoRequested: undefined;
  /** Also after a refusal. */
  UndoRedoCompleted: undefined;
  /** The id of a node that is to be shown in the Elements panel. */
  InspectNodeRequested: number;
}

export type DocumentCallback = (document: DOMDocument | undefined) => void;
/** The model holds the node, and the way to it, when this is called. */
export type NodeIdCallback = (nodeId: number | undefined) => void;
type NodeIdReply = (error: string | null, nodeId?: unknown) => void;

const briefHighlightMs = 2000;

/** The inspected document. Nothing is asked of the backend until somebody needs it. */
export class DOMAgent extends VelsorObject<DOMAgentEvents> {
  static readonly Events = {
    AttrModified: 'AttrModified',
    AttrRemoved: 'AttrRemoved',
    CharacterDataModified: 'CharacterDataModified',
    NodeInserted: 'NodeInserted',
    NodeRemoved: 'NodeRemoved',
    DocumentUpdated: 'DocumentUpdated',
    DocumentRefused: 'DocumentRefused',
    ChildNodeCountUpdated: 'ChildNodeCountUpdated',
    UndoRedoRequested: 'UndoRedoRequested',
    UndoRedoCompleted: 'UndoRedoCompleted',
    InspectNodeRequested: 'InspectNodeRequested',
  } as const;

  private readonly _nodes = new Map<number, DOMNode>();
  private _document: DOMDocument | undefined;
  private readonly _documentQuestion = new AskedOnce<DOMDocument>(
    reply => this._loadDocument(reply),
    () => longestWait,
  );
  private readonly _documentReplies = new NewestOnly();
  private readonly _search = new NodeSearch();
  private readonly _touchEmulation = new TouchEmulation();
  private _highlighter: DOMNodeHighlighter = new DefaultDOMNodeHighlighter();
  private _hideHighlightTimer: number | undefined;
  private _isHighlighting = false;
  private readonly _stepsUnderWay = new Set<object>();

  constructor() {
    super();
    registerDOMDispatcher(new DOMDispatcher(this, new AttributeReloader(this)));
    // A backend that has refused the document, or still owes it, reports none as replaced.
    Velsor.resourceTreeModel.addEventListener('MainFrameNavigated', () => {
      if (!this._document) this._setDocument(undefined);
    });
  }

  /** At once when the document is there. Who still waits when a new one begins gets that. */
  requestDocument(callback: DocumentCallback = () => {}): void {
    this._documentQuestion.ask((_refusal, document) => callback(document));
  }

  /** The backend numbers its nodes anew with each answer, so only the last one counts. */
  private _loadDocument(reply: Reply<DOMDocument>): void {
    DOMCommands.getDocument(
      this._documentReplies.callback((error, root: unknown) => {
        if (!error && isNodePayload(root)) this._setDocument(root);
        else this.dispatchEventToListeners('DocumentRefused');
        reply(error, this._document);
      }),
    );
  }

  existingDocument(): DOMDocument | undefined {
    return this._document;
  }

  nodeForId(nodeId: number | null | undefined): DOMNode | undefined {
    return this._nodes.get(nodeId ?? 0);
  }

  pushNodeToFrontend(objectId: string, callback?: NodeIdCallback): void {
    this._dispatchWhenDocumentAvailable(reply => DOMCommands.requestNode(objectId, reply), callback);
  }

  /** Takes what `DOMNode.path` gave. */
  pushNodeByPathToFrontend(path: string, callback?: NodeIdCallback): void {
    this._dispatchWhenDocumentAvailable(reply => DOMCommands.pushNodeByPathToFrontend(path, reply), callback);
  }

  pushNodeByBackendIdToFrontend(backendNodeId: number, callback?: NodeIdCallback): void {
    this._dispatchWhenDocumentAvailable(
      reply => DOMCommands.pushNodeByBackendIdToFrontend(backendNodeId, reply),
      callback,
    );
  }

  private _dispatchWhenDocumentAvailable(
    send: (reply: NodeIdReply) => void,
    callback?: NodeIdCallback,
  ): void {
    const reply = wrapClientCallback(callback);
    this.requestDocument(document => (document ? send(reply) : reply('No document')));
  }

  querySelector(nodeId: number, selectors: string, callback?: NodeIdCallback): void {
    DOMCommands.querySelector(nodeId, selectors, wrapClientCallback(callback));
  }

  querySelectorAll(nodeId: number, selectors: string, callback?: (nodeIds?: number[]) => void): void {
    DOMCommands.querySelectorAll(nodeId, selectors, (error, nodeIds: unknown) =>
      callback?.(error ? undefined : nodeIdsOf(nodeIds)),
    );
  }

  /** Asks that the node be shown in the Elements panel. */
  inspectElement(nodeId: number): void {
    if (this._nodes.has(nodeId)) this.dispatchEventToListeners('InspectNodeRequested', nodeId);
  }

  /** A refused search has no count. One that is cancelled or replaced before its reply never calls back. */
  performSearch(query: string, searchCallback: (resultCount: number | undefined) => void): void {
    this._search.start(query, searchCallback);
  }

  searchResult(index: number, callback: (node: DOMNode | undefined) => void): void {
    this._search.result(index, nodeId => callback(this.nodeForId(nodeId)));
  }

  cancelSearch(): void {
    this._search.cancel();
  }

  /** Takes the node by its id, or as an object of the runtime. With neither the highlight goes. */
  highlightDOMNode(nodeId?: number, mode?: HighlightMode | '', objectId?: string): void {
    clearTimeout(this._hideHighlightTimer);
    this._isHighlighting = Boolean(nodeId || objectId);
    this._highlighter.highlightDOMNode(nodeId ?? 0, buildHighlightConfig(mode || 'all'), objectId);
  }

  hideDOMNodeHighlight(): void {
    this.highlightDOMNode(0);
  }

  /** For the end of what the user was pointing at: the pointer may never leave it. */
  endHighlight(): void {
    if (this._isHighlighting) this.hideDOMNodeHighlight();
  }

  highlightDOMNodeForTwoSeconds(nodeId: number): void {
    this.highlightDOMNode(nodeId);
    this._hideHighlightTimer = window.setTimeout(() => this.hideDOMNodeHighlight(), briefHighlightMs);
  }

  /** Lets the user point at a node in the page. The document comes first: the picked node is named by its id. */
  setInspectModeEnabled(enabled: boolean, inspectShadowDOM: boolean, callback?: EditCallback): void {
    this.requestDocument(() =>
      this._highlighter.setInspectModeEnabled(
        enabled,
        inspectShadowDOM,
        buildHighlightConfig('all'),
        callback,
      ),
    );
  }

  /** Without one the backend draws the highlights again. Who stops drawing takes its highlight away. */
  setHighlighter(highlighter?: DOMNodeHighlighter | null): void {
    this.endHighlight();
    this._highlighter = highlighter ?? new DefaultDOMNodeHighlighter();
  }

  emulateTouchEventObjects(emulationEnabled: boolean, callback?: (error: string | null) => void): void {
    this._touchEmulation.setEnabled(emulationEnabled, callback);
  }

  markUndoableState(): void {
    DOMCommands.markUndoableState();
  }

  undo(callback?: EditCallback): void {
    this._undoOrRedo(DOMCommands.undo, callback);
  }

  redo(callback?: EditCallback): void {
    this._undoOrRedo(DOMCommands.redo, callback);
  }

  private _undoOrRedo(send: (reply: EditCallback) => void, callback: EditCallback | undefined): void {
    this.endStepsUnderWay();
    this.dispatchEventToListeners('UndoRedoRequested');
    send(error => {
      this.dispatchEventToListeners('UndoRedoCompleted');
      callback?.(error);
    });
  }

  /**
   * To be called right before an edit is sent; gives the handler for its reply. A success ends one step of the
   * backend's undo.
   */
  _markRevision<Values extends unknown[]>(callback?: (error: string | null, ...values: Values) => void) {
    const endStep = this.beginStep();
    return (error: string | null, ...values: Values): void => {
      if (endStep() && !error) this.markUndoableState();
      callback?.(error, ...values);
    };
  }

  /**
   * To be called right before an edit of nodes or styles is sent. The result is to be called when the reply is there,
   * and tells whether the edit's step of the undo has yet to be ended.
   */
  beginStep(): () => boolean {
    this.endStepsUnderWay();
    const step = {};
    this._stepsUnderWay.add(step);
    return () => this._stepsUnderWay.delete(step);
  }

  /** The reply may come after the next edit has been sent, and one undo would then take back both. */
  endStepsUnderWay(): void {
    if (!this._stepsUnderWay.size) return;
    this._stepsUnderWay.clear();
    this.markUndoableState();
  }

  _setDocument(payload: NodePayload | undefined): void {
    this._nodes.clear();
    this._document = payload && new DOMDocument(this, payload);
    if (!payload) this._documentQuestion.renew();
    this.dispatchEventToListeners('DocumentUpdated', this._document);
  }

  /** A node that hangs in no document; the map holds it until the next reset. */
  _setDetachedRoot(payload: NodePayload): void {
    if (payload.nodeName === '#document') new DOMDocument(this, payload);
    else new DOMNode(this, undefined, false, payload);
  }

  _bind(node: DOMNode): void {
    this._nodes.set(node.id, node);
  }

  _unbind(node: DOMNode): void {
    // A later node may have taken the id.
    if (this._nodes.get(node.id) === node) this._nodes.delete(node.id);
    for (const owned of node._ownedNodes()) this._unbind(owned);
  }
}

function wrapClientCallback(callback: NodeIdCallback | undefined): NodeIdReply {
  return (error, nodeId) => callback?.(error ? undefined : numberOf(nodeId, undefined));
}
