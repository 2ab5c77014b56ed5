import type { DOMAgentEvents } from '../../dom/dom-agent.ts';
import type { DOMDocument, DOMNode } from '../../dom/dom-node.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { Listener } from '../../foundation/velsor-object.ts';
import type { ElementsTreeOutline } from './elements-tree-outline.ts';

interface UpdateEntry {
  /** The node's own title has changed. */
  isUpdated: boolean;
  /** The node has joined or left this one. */
  parent: DOMNode | undefined;
}

/** Changes wait this long for others, in milliseconds. */
const batchDelay = 50;

/** A hidden tree may be told of changes for hours. Beyond this many nodes it only remembers to start afresh. */
const maxRecordedWhileHidden = 1000;

/** Applies the changes of the document to the rows that exist, a burst at a time. */
export class ElementsTreeUpdater {
  private _recentlyModifiedNodes = new Map<DOMNode, UpdateEntry>();
  private _hasOverflowed = false;
  private _timer: number | undefined;
  private readonly _subscriptions: (() => void)[] = [];

  constructor(
    private readonly _treeOutline: ElementsTreeOutline,
    followsDocument: boolean,
  ) {
    this._on('NodeInserted', node => this._nodeModified(node, false, node.parentNode));
    this._on('NodeRemoved', ({ node, parent }) => this._nodeModified(node, false, parent));
    this._on('AttrModified', ({ node }) => this._nodeModified(node, true));
    this._on('AttrRemoved', ({ node }) => this._nodeModified(node, true));
    this._on('CharacterDataModified', node => this._nodeModified(node, true));
    if (followsDocument) this._on('DocumentUpdated', document => this._documentUpdated(document));
    this._on('ChildNodeCountUpdated', node => _treeOutline.getCachedTreeElement(node)?._updateHasChildren());
  }

  /** The rows stay as they are from now on, and the model lets go of the tree. */
  dispose(): void {
    for (const unsubscribe of this._subscriptions.splice(0)) unsubscribe();
    this._takeRecords();
  }

  /** Runs the batch now. */
  _updateModifiedNodes(): void {
    const outline = this._treeOutline;
    const hasOverflowed = this._hasOverflowed;
    const entries = this._takeRecords();
    if (hasOverflowed) {
      outline.update();
      // Any node may have changed; these are the ones that others show.
      outline._events.dispatchEventToListeners('ElementsTreeUpdated', pathTo(outline.selectedDOMNode()));
      return;
    }
    if (!entries.size) return;

    const parents = new Set<DOMNode | undefined>();
    for (const { parent } of entries.values()) if (parent) parents.add(parent);
    if (parents.has(outline.rootDOMNode)) outline._updateTopRows();
    else this._updateRows(entries, parents);
    outline._events.dispatchEventToListeners('ElementsTreeUpdated', [...entries.keys()]);
  }

  private _updateRows(entries: ReadonlyMap<DOMNode, UpdateEntry>, parents: Set<DOMNode | undefined>): void {
    for (const [node, { isUpdated }] of entries) {
      if (!isUpdated) continue;
      this._treeOutline.getCachedTreeElement(node)?.invalidateTitle();
      // The length of a lone text decides whether it stands in its element's row.
      if (isLoneText(node)) parents.add(node.parentNode);
    }
    for (const parent of parents) this._treeOutline.getCachedTreeElement(parent)?.updateChildren();
  }

  private _nodeModified(node: DOMNode, isUpdated: boolean, parent?: DOMNode): void {
    if (this._hasOverflowed) return;
    const former = this._recentlyModifiedNodes.get(node);
    this._recentlyModifiedNodes.set(node, {
      isUpdated: isUpdated || Boolean(former?.isUpdated),
      parent: parent ?? former?.parent,
    });
    if (this._treeOutline.isVisible) {
      this._timer ??= window.setTimeout(() => this._updateModifiedNodes(), batchDelay);
    } else if (this._recentlyModifiedNodes.size > maxRecordedWhileHidden) {
      this._takeRecords();
      this._hasOverflowed = true;
    }
  }

  /** The selection is announced as empty before the new root comes, so that its owner can note what it was. */
  private _documentUpdated(document: DOMDocument | undefined): void {
    this._takeRecords();
    this._treeOutline.rootDOMNode = undefined;
    this._treeOutline.selectDOMNode(undefined);
    Velsor.domAgent.hideDOMNodeHighlight();
    this._treeOutline.rootDOMNode = document;
  }

  /** Leaves the updater idle. */
  private _takeRecords(): Map<DOMNode, UpdateEntry> {
    const entries = this._recentlyModifiedNodes;
    clearTimeout(this._timer);
    this._timer = undefined;
    this._hasOverflowed = false;
    this._recentlyModifiedNodes = new Map();
    return entries;
  }

  private _on<Type extends keyof DOMAgentEvents>(
    type: Type,
    handle: (data: DOMAgentEvents[Type]) => void,
  ): void {
    const { domAgent } = Velsor;
    const listener: Listener<DOMAgentEvents[Type]> = event => handle(event.data);
    domAgent.addEventListener(type, listener);
    this._subscriptions.push(() => domAgent.removeEventListener(type, listener));
  }
}

function isLoneText(node: DOMNode): boolean {
  return node.nodeType() === Node.TEXT_NODE && node.parentNode?.childNodeCount() === 1;
}

function pathTo(node: DOMNode | undefined): DOMNode[] {
  const path: DOMNode[] = [];
  for (let step = node; step; step = step.parentNode) path.unshift(step);
  return path;
}
