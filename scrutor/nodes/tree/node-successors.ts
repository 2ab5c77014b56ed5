import type { DOMNode } from '../../dom/dom-node.ts';
import { longestSleep, longestWait } from '../../foundation/edit-queue.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { ElementsTreeOutline } from './elements-tree-outline.ts';

/** A node as it stood before an edit that puts another in its place. */
export interface EditedNode {
  node: DOMNode;
  parentNode: DOMNode | undefined;
  index: number | undefined;
  expanded: boolean;
}

/**
 * A node that is renamed, moved or rewritten goes, and the page puts another in its place; so does the undo of that. The
 * user still means the same node, so the selection passes to its successor. Until the backend has told of that one, the
 * tree selects the parent.
 */
export class NodeSuccessors {
  /** The last edit whose successor has not come. */
  private _pendingEdit: { edited: EditedNode; since: number } | undefined;
  /** What the page has inserted since the edit was sent, until that has ended. */
  private readonly _watches = new WeakMap<EditedNode, { insertedNodes: DOMNode[]; stop: () => void }>();

  constructor(private readonly _outline: ElementsTreeOutline) {}

  /** To be called before the edit is sent. */
  expect(edited: EditedNode): void {
    this._pendingEdit = { edited, since: performance.now() };
    const insertedNodes: DOMNode[] = [];
    const stop = watchInsertions(node => insertedNodes.push(node), longestSleep);
    this._watches.set(edited, { insertedNodes, stop });
  }

  /** For an edit that was refused. */
  giveUp(edited: EditedNode): void {
    this._watches.get(edited)?.stop();
  }

  /**
   * Whether the parent is selected only until the successor comes. A key that is pressed again and again would then move,
   * hide or delete one parent after another, and an arrow would lead to a stranger among its children.
   */
  get isParentSelectedInstead(): boolean {
    if (!this._pendingEdit || performance.now() - this._pendingEdit.since > longestWait) return false;
    const { node, parentNode } = this._pendingEdit.edited;
    return !node.parentNode && this._outline.selectedDOMNode() === parentNode;
  }

  /** A user who has selected something else meanwhile keeps that, and one who types elsewhere keeps the focus. */
  select(successor: DOMNode | undefined, edited: EditedNode): void {
    const outline = this._outline;
    this._watches.get(edited)?.stop();
    outline._updateModifiedNodes();
    this._pendingEdit = undefined;
    if (!successor) return;
    const isStillMeant = [undefined, edited.node, edited.parentNode].includes(outline.selectedDOMNode());
    if (isStillMeant) outline.selectDOMNode(successor, true);
    if (edited.expanded) outline.getCachedTreeElement(successor)?.expand();
  }

  /**
   * For the id with which a renaming or moving has been answered. A page that draws its nodes anew after each change may
   * have put yet another in that one's place.
   */
  selectAnswered(nodeId: number | undefined, edited: EditedNode): void {
    const insertedNodes = this._watches.get(edited)?.insertedNodes ?? [];
    const find = () => {
      const hasGone = insertedNodes.some(node => node.id === nodeId && !node.parentNode);
      if (!hasGone) return Velsor.domAgent.nodeForId(nodeId);
      return insertedNodes.findLast(node => maySucceed(node, edited)) ?? edited.parentNode;
    };
    this.selectOnceThere(find, edited);
  }

  /** For a successor that the backend may tell of only after its reply. */
  selectOnceThere(find: () => DOMNode | undefined, edited: EditedNode): void {
    const look = () => {
      const successor = find();
      if (!successor) return;
      stop();
      this.select(successor, edited);
    };
    const stop = watchInsertions(look, longestWait);
    look();
  }

  /** Of an undo or redo nobody knows beforehand which node it replaces: the selected one, or one around it. */
  followUndo(): () => void {
    const path = this._selectedPath();
    const insertedNodes: DOMNode[] = [];
    let successor: DOMNode | undefined;
    const look = () => {
      const replaced = path.find(({ node }) => !node.parentNode);
      if (!replaced) return;
      successor = insertedNodes.find(node => maySucceed(node, replaced));
      if (successor) this.select(successor, replaced);
    };
    // Not only when the answer comes: the next undo may be sent before.
    const stop = watchInsertions(node => {
      insertedNodes.push(node);
      if (!successor?.parentNode) look();
    }, longestSleep);
    return () => {
      stop();
      look();
    };
  }

  /** From the selected node upwards, without the document. */
  private _selectedPath(): EditedNode[] {
    const path: EditedNode[] = [];
    for (let node = this._outline.selectedDOMNode(); node?.parentNode; node = node.parentNode) {
      const expanded = Boolean(this._outline.getCachedTreeElement(node)?.expanded);
      path.push({ node, parentNode: node.parentNode, index: node.index, expanded });
    }
    return path;
  }
}

/** A moved node keeps its name, and any other its parent. */
function maySucceed(node: DOMNode, { node: replaced, parentNode }: EditedNode): boolean {
  if (!node.parentNode) return false;
  return node.parentNode === parentNode || node.nodeName() === replaced.nodeName();
}

/** Calls back for each node that the backend tells of, until it is stopped or that many ms have passed. */
function watchInsertions(callback: (node: DOMNode) => void, time: number): () => void {
  const { domAgent } = Velsor;
  const listener = ({ data }: { data: DOMNode }) => callback(data);
  const stop = () => {
    clearTimeout(timer);
    domAgent.removeEventListener('NodeInserted', listener);
  };
  const timer = setTimeout(stop, time);
  domAgent.addEventListener('NodeInserted', listener);
  return stop;
}
