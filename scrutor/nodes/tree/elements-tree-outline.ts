import './elements-tree.css';
import type { DOMNode } from '../../dom/dom-node.ts';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { keyCodeOf } from '../../foundation/page/keys.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { type Listener, VelsorObject } from '../../foundation/velsor-object.ts';
import { type EditingSession, isBeingEdited } from '../../ui/input/editing.ts';
import { KeyboardShortcut } from '../../ui/input/keyboard-shortcut.ts';
import { RowChoice } from '../../ui/input/row-choice.ts';
import { offerFocus } from '../../ui/input/typing.ts';
import { isUserActing } from '../../ui/input/user-input.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { dropSoftBreaks } from '../../ui/text/whole-text.ts';
import type { TreeElement } from '../../ui/tree/tree-element.ts';
import { treeElementOf } from '../../ui/tree/tree-node.ts';
import { TreeOutline } from '../../ui/tree/tree-outline.ts';
import { ElementsTreeElement } from './elements-tree-element.ts';
import { ElementsTreeUpdater } from './elements-tree-updater.ts';
import { NodeDragging } from './node-dragging.ts';
import { type ContextMenuCallback, NodeMenu, type SetPseudoClassCallback } from './node-menu.ts';
import { NodeSuccessors } from './node-successors.ts';
import { toggleHiddenInPage } from './page-actions.ts';

export interface ElementsTreeEvents {
  SelectedNodeChanged: DOMNode | undefined;
  /** The nodes whose changes a batch has applied. */
  ElementsTreeUpdated: DOMNode[];
}

type EventType = keyof ElementsTreeEvents;

/** Every row reaches at least this close to the right edge, in px, and a scroll bar never does. */
const probeInset = 36;

const keyH = 'H'.charCodeAt(0);

/** A part of the inspected document as a tree of markup. The element that holds it is the one that scrolls. */
export class ElementsTreeOutline extends TreeOutline {
  static readonly Events = {
    SelectedNodeChanged: 'SelectedNodeChanged',
    ElementsTreeUpdated: 'ElementsTreeUpdated',
  } as const;

  readonly _events = new VelsorObject<ElementsTreeEvents>();
  /** The editor of "Edit as HTML", while one is open. */
  _multilineEditing: EditingSession | undefined;
  _visibleWidth: number | undefined;
  readonly _successors = new NodeSuccessors(this);
  override readonly choice = new RowChoice(node => this._successors.isAwaited(node as DOMNode));

  private readonly _menu: NodeMenu;
  private _updater: ElementsTreeUpdater | undefined;
  private _rootDOMNode: DOMNode | undefined;
  private _selectedDOMNode: DOMNode | undefined;
  private _hoveredRow: TreeElement | undefined;
  private _visible = false;

  /** Without the root its children are the top rows. The two callbacks add to the menu of an element. */
  constructor(
    private readonly _omitRootDOMNode = false,
    private readonly _selectEnabled = false,
    contextMenuCallback?: ContextMenuCallback,
    setPseudoClassCallback?: SetPseudoClassCallback,
  ) {
    super(createElementWithClass('ol', 'elements-tree'));
    dropSoftBreaks(this.element);
    this._menu = new NodeMenu(contextMenuCallback, setPseudoClassCallback);
    new NodeDragging(this);
    const list = this.element;
    list.addEventListener('mousedown', event => this._onMouseDown(event));
    list.addEventListener('mousemove', event => this._hover(this._treeElementFromEvent(event)));
    list.addEventListener('mouseleave', () => this._hover(undefined));
    list.addEventListener('keydown', event => this._onKeyDown(event));
    list.addEventListener('contextmenu', event => this._onContextMenu(event));
  }

  addEventListener<Type extends EventType>(
    eventType: Type,
    listener: Listener<ElementsTreeEvents[Type]>,
    thisObject?: unknown,
  ): void {
    this._events.addEventListener(eventType, listener, thisObject);
  }

  removeEventListener<Type extends EventType>(
    eventType: Type,
    listener: Listener<ElementsTreeEvents[Type]>,
    thisObject?: unknown,
  ): void {
    this._events.removeEventListener(eventType, listener, thisObject);
  }

  // What is shown

  /** From now on the rows follow the page. Unless it is told otherwise, each new document becomes the root. */
  wireToDomAgent(followsDocument = true): ElementsTreeUpdater {
    this._updater = new ElementsTreeUpdater(this, followsDocument);
    return this._updater;
  }

  get isVisible(): boolean {
    return this._visible;
  }

  /** A tree that is not visible only notes the changes of the page, and asks the backend for nothing. */
  setVisible(visible: boolean): void {
    this._visible = visible;
    if (!visible) {
      // What goes from under a resting pointer is never told that it has left.
      this._hover(undefined);
      return;
    }
    this._updateModifiedNodes();
    for (const row of this.children) nodeRow(row)?._catchUp();
    if (this._selectedDOMNode) this._select(this._selectedDOMNode, true);
    this.choice.shown();
  }

  setVisibleWidth(width: number): void {
    this._visibleWidth = width;
    this._multilineEditing?.setWidth(width);
  }

  get rootDOMNode(): DOMNode | undefined {
    return this._rootDOMNode;
  }

  set rootDOMNode(node: DOMNode | undefined) {
    if (node === this._rootDOMNode) return;
    this._rootDOMNode = node;
    this.update();
  }

  /** What keys are meant for: the editor of "Edit as HTML", if one is open, else the tree. */
  get focusElement(): HTMLElement {
    const editor = '.elements-tree-editor :is([contenteditable], textarea)';
    return this.element.querySelector<HTMLElement>(editor) ?? this.element;
  }

  get isXMLMimeType(): boolean {
    return Boolean(this._rootDOMNode?.isXMLNode());
  }

  /** Makes all rows anew. What was open stays so; the selection stays too, or goes to what is left above it. */
  update(): void {
    const selectedPath: DOMNode[] = [];
    for (let row = nodeRow(this.selectedTreeElement); row; row = nodeRow(row.parent))
      selectedPath.push(row.node);
    this.removeChildren();
    const root = this._rootDOMNode;
    if (!root) return;
    for (const node of this._omitRootDOMNode ? (root.children() ?? []) : [root]) {
      this.appendChild(this._createRow(node));
    }
    const selected = selectedPath.find(node => this._revealAndSelect(node, false));
    if (selected && selected !== selectedPath[0]) this.selectedStandsIn(selectedPath[0]);
    if (selectedPath.length && !selected) this._setSelectedNode(undefined);
  }

  /** The page has changed the root's children, and may have replaced the element that held all others. */
  _updateTopRows(): void {
    this.update();
    if (!this._selectEnabled || this._selectedDOMNode) return;
    this.selectDOMNode(this._rootDOMNode?.children()?.find(child => child.nodeType() === Node.ELEMENT_NODE));
    this.selectedStandsIn();
  }

  updateOpenCloseTags(node: DOMNode): void {
    const row = this.getCachedTreeElement(node);
    row?.updateTitle();
    row?.closingRow?.updateTitle();
  }

  _updateModifiedNodes(): void {
    this._updater?._updateModifiedNodes();
  }

  _createRow(node: DOMNode, isClosingTag = false): ElementsTreeElement {
    const row = new ElementsTreeElement(node, isClosingTag);
    row.selectable = this._selectEnabled;
    return row;
  }

  /** An edit does not outlive its row; a browser need not report the focus that is lost that way. */
  override _unregister(element: TreeElement): void {
    const row = nodeRow(element);
    if (row?.isBeingEdited) row.editor.cancel();
    super._unregister(element);
  }

  // Finding rows

  /** The opening row, if it has been made. */
  override getCachedTreeElement(node: object | null | undefined): ElementsTreeElement | undefined {
    return nodeRow(super.getCachedTreeElement(node));
  }

  /** Has the rows above fill in their children. A text without a row of its own is found as its parent. */
  override findTreeElement(node: object | null | undefined): ElementsTreeElement | undefined;
  override findTreeElement(node: DOMNode | null | undefined): ElementsTreeElement | undefined {
    const row = nodeRow(super.findTreeElement(node, undefined, ({ parentNode }) => parentNode));
    return row ?? (node?.nodeType() === Node.TEXT_NODE ? this.findTreeElement(node.parentNode) : undefined);
  }

  /** Finds also a node that lies beyond the listed children of its parent. */
  createTreeElementFor(node: DOMNode): ElementsTreeElement | undefined {
    const cached = this.getCachedTreeElement(node);
    if (cached || !node.parentNode) return cached;
    const parentRow = this.createTreeElementFor(node.parentNode);
    const row = nodeRow(parentRow?._showChild(node));
    return row ?? (node.nodeType() === Node.TEXT_NODE ? parentRow : undefined);
  }

  /** Also of a node whose document has gone. */
  wasExpanded(node: DOMNode): boolean {
    return this._expandedStates.get(node) ?? false;
  }

  /** The row of this tree in whose title the element lies. */
  rowAt(element: Element): ElementsTreeElement | undefined {
    return nodeRow(this._own(treeElementOf(element.closest('li'))));
  }

  /** The row at the height of the pointer, also when that is over the indentation. */
  _treeElementFromEvent({ target, clientY }: MouseEvent): TreeElement | undefined {
    const direct = target instanceof Element && this._own(treeElementOf(target.closest('li')));
    if (direct) return direct;
    const x = (this.element.parentElement ?? this.element).getBoundingClientRect().right - probeInset;
    const at = (y: number) => this._own(this.treeElementFromPoint(x, y));
    const row = at(clientY);
    return row === at(clientY - 2) ? row : at(clientY + 2);
  }

  _rowFromEvent(event: MouseEvent): ElementsTreeElement | undefined {
    return nodeRow(this._treeElementFromEvent(event));
  }

  /** The tree may stand in the row of another one. */
  private _own(row: TreeElement | undefined): TreeElement | undefined {
    return row?.treeOutline === this ? row : undefined;
  }

  // The selection

  selectedDOMNode(): DOMNode | undefined {
    return this._selectedDOMNode;
  }

  /** The selected node, or the one for which it only stands in. */
  nodeMeant(): DOMNode | undefined {
    return (this.choice.goneBefore(this._selectedDOMNode) as DOMNode | undefined) ?? this._selectedDOMNode;
  }

  /** What is announced is the node of the row that ends up selected: for a text in its element's row, the element. */
  selectDOMNode(node: DOMNode | undefined, focus = false): void {
    if (isUserActing()) this.choice.chosen();
    this._select(node, focus);
  }

  private _select(node: DOMNode | undefined, focus: boolean): void {
    const shown = this._omitRootDOMNode && node === this._rootDOMNode ? node?.firstChild : node;
    if (!shown || !this._revealAndSelect(shown, focus)) this._setSelectedNode(node);
  }

  /** Whether the selected node's row has an editor open. */
  editing(): boolean {
    return Boolean(this.getCachedTreeElement(this._selectedDOMNode)?.isBeingEdited);
  }

  _setSelectedNode(node: DOMNode | undefined): void {
    if (node === this._selectedDOMNode) return;
    this._selectedDOMNode = node;
    this._events.dispatchEventToListeners('SelectedNodeChanged', node);
  }

  /** False for a node that can have no row. */
  private _revealAndSelect(node: DOMNode, focus: boolean): boolean {
    const row = this.createTreeElementFor(node);
    if (!row) return false;
    row.reveal();
    const target = row.isBeingEdited ? this.focusElement : this.element;
    if (focus) offerFocus({ focus: () => target.focus({ preventScroll: true }) });
    if (row.selected) this._setSelectedNode(row.node);
    else row.select(true);
    return true;
  }

  /**
   * To be called right before an undo or redo is sent; the result is to be called when it has been answered. If that
   * replaces the selected node, or one around it, the new one is selected.
   */
  followUndo(): () => void {
    return this._successors.followUndo();
  }

  // Pointer and keys

  /** Into the parent, before the anchor or last. */
  _moveNode(row: ElementsTreeElement, parent: DOMNode, anchor: DOMNode | undefined): void {
    const edited = row.beforeEdit();
    row.node.moveTo(parent, anchor, (error, nodeId) => {
      if (!error) {
        this._successors.selectAnswered(nodeId, edited);
        return;
      }
      this._successors.giveUp(edited);
      // A second press of the key may have asked for what the first has done.
      if (row.node.parentNode) Velsor.showErrorMessage(error);
    });
  }

  /** F2 and the keys that move the selected node. They are also offered the keys of fields, wherever those lie. */
  handleShortcut(event: KeyboardEvent): void {
    const row = this.getCachedTreeElement(this._selectedDOMNode);
    if (event.key === 'F2' && this._multilineEditing) this._multilineEditing.commit();
    else if (!row || isBeingEdited(event.target as Node)) return;
    else if (event.key === 'F2') {
      if (this.mayChangeSelected()) row.editor.editAsHTML();
    } else if (!KeyboardShortcut.eventHasCtrlOrMeta(event) || !this._moveByKey(row, event.key)) return;
    consume(event, true);
  }

  private _moveByKey(row: ElementsTreeElement, key: string): boolean {
    const { parentNode, previousSibling, nextSibling } = row.node;
    if (!parentNode || !/^Arrow(Up|Down)$/.test(key)) return false;
    if (!this.mayChangeSelected()) return true;
    if (key === 'ArrowUp' && previousSibling) this._moveNode(row, parentNode, previousSibling);
    else if (key === 'ArrowDown' && nextSibling) this._moveNode(row, parentNode, nextSibling.nextSibling);
    else return false;
    return true;
  }

  populateContextMenu(contextMenu: ContextMenu, event: MouseEvent): void {
    const row = this._rowFromEvent(event);
    if (row) this._menu.populate(contextMenu, row, event.target as Element);
  }

  /** A tree whose owner has no menu of its own offers what others know to do with the node. */
  private _onContextMenu(event: MouseEvent): void {
    const row = this._rowFromEvent(event);
    if (!row) return;
    const contextMenu = new ContextMenu(event);
    contextMenu.appendApplicableItems(row.node);
    contextMenu.show();
  }

  private _onKeyDown(event: KeyboardEvent): void {
    const row = this.getCachedTreeElement(this._selectedDOMNode);
    if (!row || isBeingEdited(event.target as Node) || !KeyboardShortcut.hasNoModifiers(event)) return;
    // Where there is nothing to open or close, the browser would scroll sideways.
    if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') event.preventDefault();
    if (keyCodeOf(event) !== keyH) return;
    if (this.mayChangeSelected()) toggleHiddenInPage(row.node);
    consume(event, true);
  }

  private _onMouseDown(event: MouseEvent): void {
    if (isBeingEdited(event.target as Node)) return;
    const row = this._treeElementFromEvent(event);
    if (row && !row.isEventWithinDisclosureTriangle(event)) row.select();
  }

  /** An edit may have replaced a link that was pressed. Who has come to it by the Tab key stays there. */
  _takeFocusFrom(link: Element): void {
    const focused = document.activeElement;
    const isPressed = focused === link && !link.matches(':focus-visible');
    if (isPressed || focused === document.body) this.element.focus({ preventScroll: true });
  }

  private _hover(row: TreeElement | undefined): void {
    if (row === this._hoveredRow) return;
    this._hoveredRow?.listItemElement?.classList.remove('hovered');
    this._hoveredRow = row;
    nodeRow(row)?.listItemElement?.classList.add('hovered');
    Velsor.domAgent.highlightDOMNode(nodeRow(row)?.node.id);
  }
}

/** The row of "Show All Nodes" has no node. */
function nodeRow(row: TreeElement | TreeOutline | undefined): ElementsTreeElement | undefined {
  return row instanceof ElementsTreeElement ? row : undefined;
}
