import type { DOMNode } from '../../dom/dom-node.ts';
import { scrollRowIntoView } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { runInSlices } from '../../host/slices.ts';
import { isBeingEdited } from '../../ui/input/editing.ts';
import { afterPress } from '../../ui/input/user-input.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import { ChildRows } from './child-rows.ts';
import { NodeEditor } from './editing/node-editor.ts';
import type { ElementsTreeOutline } from './elements-tree-outline.ts';
import { hasChildRows } from './listed-children.ts';
import type { EditedNode } from './node-successors.ts';
import { createDecoration } from './title/decoration.ts';
import { createTitle, isShadowRoot } from './title/markup.ts';
import { SearchMarks } from './title/search-marks.ts';

/**
 * The row of a node, or the closing tag of an element whose children are listed: both represent the node. A list
 * may have tens of thousands, so the collaborators of a row are made when they are first needed.
 */
export class ElementsTreeElement extends TreeElement<DOMNode> {
  declare treeOutline: ElementsTreeOutline | undefined;

  private _childRows: ChildRows | undefined;
  private _editor: NodeEditor | undefined;
  private _isTitleStale = false;
  /** By the user, whether or not the page has answered. */
  private _isBeingDeleted = false;
  /** Present while its hits are to be shown. */
  private _searchQuery: string | undefined;
  private _searchMarks: SearchMarks | undefined;

  constructor(
    node: DOMNode,
    readonly isClosingTag = false,
  ) {
    super('', node, !isClosingTag && hasChildRows(node));
  }

  get node(): DOMNode {
    return this.representedObject;
  }

  get closingRow(): ElementsTreeElement | undefined {
    return this._childRows?.closingRow;
  }

  get editor(): NodeEditor {
    this._editor ??= new NodeEditor(this);
    return this._editor;
  }

  get isBeingEdited(): boolean {
    return Boolean(this._editor?.isOpen);
  }

  /** To be called before an edit after which another node takes the place of this one. */
  beforeEdit(): EditedNode {
    const { node, expanded } = this;
    const edited = { node, parentNode: node.parentNode, index: node.index, expanded };
    this.treeOutline?._successors.expect(edited);
    return edited;
  }

  // The title

  /** Waits for the end of an edit, which asks again. */
  updateTitle(): void {
    if (this.isBeingEdited) return;
    this._drawTitle();
    this._markSearchHits();
  }

  /** The node has changed. A row that cannot be seen is drawn when it can. */
  invalidateTitle(): void {
    if (this.revealed()) this.updateTitle();
    else this._isTitleStale = true;
  }

  /** Without the marks of a search. */
  _drawTitle(): void {
    const { node, isClosingTag, expanded, hasChildren } = this;
    const isXML = Boolean(this.treeOutline?.isXMLMimeType);
    this._isTitleStale = false;
    this._searchMarks = undefined;
    const title = createTitle(node, { isClosingTag, expanded, hasChildren, isXML }, () => {
      if (!this._searchMarks) return;
      // The colours have taken the place of the marks.
      this._searchMarks = undefined;
      this.updateTitle();
    });
    this.title = title;
    const decoration = createDecoration(node, !expanded && !isClosingTag);
    if (decoration) title.before(decoration);
  }

  highlightSearchResults(searchQuery: string): void {
    if (this._searchMarks?.query !== searchQuery) {
      this.hideSearchHighlights();
      this._searchMarks = undefined;
    }
    this._searchQuery = searchQuery;
    if (!this.isBeingEdited) this._markSearchHits();
  }

  hideSearchHighlights(): void {
    this._searchQuery = undefined;
    this._searchMarks?.setShown(false);
  }

  private _markSearchHits(): void {
    if (!this._searchQuery || !this.listItemElement) return;
    this._searchMarks ??= new SearchMarks(this.listItemElement, this._searchQuery);
    this._searchMarks.setShown(true);
  }

  // The children

  /** To be called when the node's children have changed, or the text that stands in its row. */
  updateChildren(): void {
    this._updateHasChildren();
    if (this.hasChildren) this._childRows?.invalidate();
    if (!this.expanded) this.invalidateTitle();
  }

  _updateHasChildren(): void {
    if (this.hasChildren === hasChildRows(this.node)) return;
    if (this.hasChildren) this._childRows?.clear();
    this.hasChildren = !this.hasChildren;
    this.updateTitle();
  }

  /** Also when the child lies beyond those that are listed. */
  _showChild(child: DOMNode): TreeElement | undefined {
    if (!this.hasChildren) this._updateHasChildren();
    return this._children()?.show(child);
  }

  /** Does what was put off while it could not be seen, here and in all that is open below. */
  _catchUp(): void {
    if (this._isTitleStale) this.updateTitle();
    if (!this.expanded) return;
    this.onpopulate();
    for (const child of this.children) if (child instanceof ElementsTreeElement) child._catchUp();
  }

  /** Asks for the whole subtree in one command, and opens it in slices. */
  override expandRecursively(): void {
    this.node.getSubtree(-1, () => {
      this._childRows?.invalidate();
      runInSlices(expandAll(this));
    });
  }

  private _children(): ChildRows | undefined {
    if (!this.hasChildren) return undefined;
    this._childRows ??= new ChildRows(this);
    return this._childRows;
  }

  /** Deletes the node in the page. The children of a document stay. */
  remove(): void {
    const { node, treeOutline } = this;
    if (node.pseudoType() || !node.parentNode || node.parentNode.nodeType() === Node.DOCUMENT_NODE) return;
    const selectedRow = treeOutline?.selectedTreeElement;
    this._isBeingDeleted = true;
    node.removeNode(error => {
      if (error) {
        this._isBeingDeleted = false;
        // A second press of the key may have asked for what the first has done.
        if (node.parentNode) Velsor.showErrorMessage(error);
        return;
      }
      // A batch may have taken the row already.
      const row = treeOutline?.getCachedTreeElement(node);
      row?.parent?.removeChild(row);
      treeOutline?._updateModifiedNodes();
      // What is selected instead may lie out of view, and the next Delete would take it unseen.
      const newSelectedRow = treeOutline?.selectedTreeElement;
      if (newSelectedRow !== selectedRow) newSelectedRow?.reveal();
    });
  }

  // What the tree tells its rows

  override onattach(): void {
    const item = this.listItemElement!;
    // Elsewhere than in its panel a node is text among others, to be selected and copied.
    item.draggable = this.selectable;
    if (this.isClosingTag) item.classList.add('closing-tag');
    if (isShadowRoot(this.node)) item.classList.add('shadow-root');
    this.updateTitle();
  }

  override onpopulate(): void {
    this._children()?.fill();
  }

  override onexpand(): void {
    this.updateTitle();
    this._catchUp();
  }

  override oncollapse(): void {
    this.updateTitle();
  }

  override onreveal(): void {
    const item = this.listItemElement;
    const view = this.treeOutline?.element.parentElement;
    if (item && view) scrollIntoViewIfNeeded(item, view);
  }

  override onselect(selectedByUser?: boolean): boolean {
    this.treeOutline?._setSelectedNode(this.node);
    if (selectedByUser) Velsor.domAgent.highlightDOMNode(this.node.id);
    return true;
  }

  override selectOnMouseDown(event: MouseEvent): void {
    if (isBeingEdited(event.target as Node)) return;
    const link = (event.target as Element).closest('a');
    if (link) {
      afterPress(release => {
        // Without the focus it could not be dragged. What was dragged away is for a text, and so is the next Backspace.
        if (release?.type !== 'dragend') this.treeOutline?._takeFocusFrom(link);
      });
    }
    // The default stays, so that the press which selects a row can go on to drag it.
    if (this.select(false, true)) consume(event);
    // A double click is to edit, not to select a word.
    if (event.detail >= 2 && !this.isBeingEdited) event.preventDefault();
  }

  override isEventWithinDisclosureTriangle(event: MouseEvent): boolean {
    return !isBeingEdited(event.target as Node) && super.isEventWithinDisclosureTriangle(event);
  }

  /** Whoever has gone on into the deleted node, or moved it right before, has not meant to leave it. */
  override isRemovedByUser(selected: TreeElement): boolean {
    const isMeant = selected.representedObject === this.node;
    return isMeant && this._isBeingDeleted && !this.treeOutline?._successors.isAwaited(this.node);
  }

  override ondelete(): boolean {
    const openingRow = this.treeOutline?.getCachedTreeElement(this.node) ?? this;
    openingRow.remove();
    return true;
  }

  override onenter(): boolean {
    if (this.isBeingEdited) return false;
    if (this._isEditable()) this.editor.editFirstPart();
    return true;
  }

  override ondblclick(event: MouseEvent): boolean {
    if (this._isEditable()) this.editor.editPartAt(event.target as Element);
    return false;
  }

  private _isEditable(): boolean {
    return !this.isBeingEdited && !this.isClosingTag && this.treeOutline?.selectedDOMNode() === this.node;
  }
}

/** What the user closes meanwhile stays closed, and is not worked on. */
function* expandAll(row: TreeElement): Generator<void> {
  if (!row.hasChildren || !row.treeOutline || !row.revealed()) return;
  row.expand();
  yield;
  for (const child of [...row.children]) yield* expandAll(child);
}

/**
 * What lies far away comes to the middle; the next row, as the arrow keys reach it, only just into view. For one that is
 * there already the browser would still scroll a page that embeds this one.
 */
function scrollIntoViewIfNeeded(row: Element, view: Element): void {
  const tagName = row.querySelector('.gravik-html-tag-name');
  const { top, bottom, left, right, height } = (tagName ?? row).getBoundingClientRect();
  const bounds = view.getBoundingClientRect();
  const isInHeight = top >= bounds.top && bottom <= bounds.top + view.clientHeight;
  const isInWidth = left >= bounds.left && right <= bounds.left + view.clientWidth;
  if (isInHeight && (isInWidth || !tagName)) return;
  const isFar = bottom < bounds.top - height || top > bounds.bottom + height;
  const block = isFar ? 'center' : 'nearest';
  if (tagName) tagName.scrollIntoView({ block });
  else scrollRowIntoView(row, block);
}
