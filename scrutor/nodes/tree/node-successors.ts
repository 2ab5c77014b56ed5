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
  /** One list for each edit and undo whose successors may still come: the nodes that it may replace. */
  private readonly _replaced = new Set<EditedNode[]>();
  /** From an edit's sending to its end: the node itself, and once that has gone, what has come in its place. */
  private readonly _watches = new WeakMap<EditedNode, { latest: DOMNode; stop: () => void }>();

  constructor(private readonly _outline: ElementsTreeOutline) {}

  /** To be called before the edit is sent. */
  expect(edited: EditedNode): void {
    // What comes before has nothing to do with the edit.
    const onInsert = (node: DOMNode) => {
      if (!watch.latest.parentNode && maySucceed(node, edited)) watch.latest = node;
    };
    const watch = { latest: edited.node, stop: this._watchInsertions([edited], onInsert, longestSleep) };
    this._watches.set(edited, watch);
  }

  /** For an edit that was refused. */
  giveUp(edited: EditedNode): void {
    this._watches.get(edited)?.stop();
  }

  /** Whether another node may still come in the place of that one, or of one around it. */
  isAwaited(node: DOMNode): boolean {
    return [...this._replaced].some(path => path.some(replaced => isWithin(node, replaced.node)));
  }

  /** A user who has selected something else meanwhile keeps that, and one who types elsewhere keeps the focus. */
  private _select(successor: DOMNode | undefined, edited: EditedNode, isCertain = true): void {
    const outline = this._outline;
    // First: what goes while its successor is awaited is not deleted.
    outline._updateModifiedNodes();
    this._watches.get(edited)?.stop();
    if (!successor || !isInDocument(successor)) return;
    // The next edit, or the undo of this one, may be on its way.
    for (const path of this._replaced) {
      if (path.some(({ node }) => node === edited.node)) {
        path.unshift({ ...edited, node: successor, parentNode: successor.parentNode });
      }
    }
    const meant = outline.nodeMeant();
    if (!meant || isWithin(meant, edited.node)) {
      outline.selectDOMNode(successor, true);
      if (isCertain && (!meant || meant === edited.node)) outline.choice.chosen();
      else outline.selectedStandsIn(meant);
    }
    if (edited.expanded) outline.getCachedTreeElement(successor)?.expand();
  }

  /**
   * For the id with which a renaming or moving has been answered. A page that draws its nodes anew after each change may
   * have put yet another in that one's place.
   */
  selectAnswered(nodeId: number | undefined, edited: EditedNode): void {
    const find = () => Velsor.domAgent.nodeForId(nodeId);
    if (!find() && this._latest(edited) !== edited.node) this._selectLatest(edited);
    else this._selectOnceThere(find, edited);
  }

  /** For new markup. The backend may have changed the node itself, or tell only after its reply what replaces it. */
  selectRewritten(edited: EditedNode): void {
    const { node } = edited;
    this._selectLatest(edited);
    const find = (inserted?: DOMNode) =>
      inserted && !node.parentNode && maySucceed(inserted, edited) ? inserted : undefined;
    if (node.parentNode) this._selectOnceThere(find, edited);
  }

  private _latest(edited: EditedNode): DOMNode {
    return this._watches.get(edited)?.latest ?? edited.node;
  }

  /** Once that has gone, too, what is at the old place by now only stands in. */
  private _selectLatest(edited: EditedNode): void {
    const { parentNode, index } = edited;
    const latest = this._latest(edited);
    const neighbour = index === undefined ? undefined : parentNode?.children()?.[index];
    if (latest.parentNode) this._select(latest, edited);
    else this._select(neighbour ?? parentNode, edited, false);
  }

  /** For a successor that the backend may tell of only after its reply. */
  private _selectOnceThere(find: (inserted?: DOMNode) => DOMNode | undefined, edited: EditedNode): void {
    const look = (inserted?: DOMNode) => {
      const successor = find(inserted);
      if (!successor) return;
      this._select(successor, edited);
      stop();
    };
    const stop = this._watchInsertions([edited], look, longestWait);
    look();
  }

  /** Of an undo or redo nobody knows beforehand which node it replaces: the selected one, or one around it. */
  followUndo(): () => void {
    const path = this._selectedPath();
    /** First those that have come since a node of the path went. */
    const insertedNodes: DOMNode[] = [];
    let countSince = 0;
    let successor: DOMNode | undefined;
    // The page may have inserted others by itself.
    let isCertain = false;
    const findReplaced = () => path.find(({ node }) => !node.parentNode);
    const look = () => {
      const replaced = findReplaced();
      if (!replaced) return;
      const candidates = insertedNodes.filter(node => maySucceed(node, replaced));
      const same = candidates.find(node => hasSameAttributes(node, replaced.node));
      isCertain = same !== undefined;
      successor = same ?? candidates[0];
      this._select(successor, replaced, isCertain);
    };
    // Not only when the answer comes: the next undo may be sent before.
    const onInsert = (node: DOMNode) => {
      insertedNodes.splice(findReplaced() ? countSince++ : countSince, 0, node);
      const replaced = isCertain ? undefined : findReplaced();
      if (!successor?.parentNode || (replaced && hasSameAttributes(node, replaced.node))) look();
    };
    const stop = this._watchInsertions(path, onInsert, longestSleep);
    return () => {
      look();
      stop();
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

  /** Calls back for each node that the backend tells of, until it is stopped or that many ms have passed. */
  private _watchInsertions(
    replaced: EditedNode[],
    callback: (node: DOMNode) => void,
    time: number,
  ): () => void {
    const { domAgent } = Velsor;
    const listener = ({ data }: { data: DOMNode }) => callback(data);
    const stop = () => {
      clearTimeout(timer);
      domAgent.removeEventListener('NodeInserted', listener);
      this._replaced.delete(replaced);
    };
    const timer = setTimeout(stop, time);
    domAgent.addEventListener('NodeInserted', listener);
    this._replaced.add(replaced);
    return stop;
  }
}

/** One that has gone along with its parent still has that. */
function isInDocument(node: DOMNode): boolean {
  return Velsor.domAgent.nodeForId(node.id) === node;
}

function hasSameAttributes(node: DOMNode, other: DOMNode): boolean {
  const [attributes, others] = [node.attributes(), other.attributes()];
  return (
    attributes.length === others.length &&
    attributes.every(({ name, value }) => other.getAttribute(name) === value)
  );
}

function isWithin(node: DOMNode, around: DOMNode): boolean {
  return node === around || node.isDescendant(around);
}

/** A moved node keeps its name, and any other its parent. */
function maySucceed(node: DOMNode, { node: replaced, parentNode }: EditedNode): boolean {
  if (!isInDocument(node)) return false;
  return node.parentNode === parentNode || node.nodeName() === replaced.nodeName();
}
