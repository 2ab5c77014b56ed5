/*
 * Turns drag events on the tree's list into a request to move a DOM node. A drag start remembers
 * the row, each dragover finds and marks the row under the pointer, and a drop finds it again and
 * hands both to the outline's _moveNode. The handlers share the dragged and the marked row, and
 * the end of a drag clears both.
 */
import { Velsor } from '../../foundation/velsor.ts';
import type { ElementsTreeElement } from './elements-tree-element.ts';
import type { ElementsTreeOutline } from './elements-tree-outline.ts';
import { withoutSoftBreaks } from './title/markup.ts';

/** In px. A click that slips over the edge of its row is meant to move nothing. */
const shortestDrag = 8;

/** Moves a node to where its row is dropped: before an opening row, or last into the element of a closing tag. */
export class NodeDragging {
  private _dragged: ElementsTreeElement | undefined;
  /** Where the drag began, until the pointer has been away: then the place counts, too, as the tree may have scrolled. */
  private _start: MouseEvent | undefined;
  private _marked: ElementsTreeElement | undefined;

  constructor(private readonly _outline: ElementsTreeOutline) {
    const list = _outline.element;
    list.addEventListener('dragstart', event => this._onDragStart(event));
    list.addEventListener('dragover', event => this._onDragOver(event));
    list.addEventListener('dragleave', () => this._mark(undefined));
    list.addEventListener('drop', event => this._onDrop(event));
    list.addEventListener('dragend', () => this._end());
  }

  private _onDragStart(event: DragEvent): void {
    this._dragged = undefined;
    // Dragged text and links are left to the browser: with _dragged empty, no row becomes a target
    // and a drop is ignored.
    if (!window.getSelection()!.isCollapsed || event.target instanceof HTMLAnchorElement) return;
    const row = this._movableRowAt(event);
    if (!row || ['BODY', 'HEAD'].includes(row.node.nodeName())) return;
    event.dataTransfer!.setData('text/plain', withoutSoftBreaks(row.listItemElement!.textContent));
    event.dataTransfer!.effectAllowed = 'copyMove';
    // A drag that starts on a closing tag carries the opening row of the same node.
    this._dragged = this._outline.getCachedTreeElement(row.node);
    this._start = event;
    Velsor.domAgent.hideDOMNodeHighlight();
  }

  private _onDragOver(event: DragEvent): void {
    const target = this._targetAt(event);
    this._mark(target);
    if (!target) return;
    event.preventDefault();
    event.dataTransfer!.dropEffect = 'move';
  }

  private _onDrop(event: DragEvent): void {
    const dragged = this._dragged;
    if (!dragged) return;
    event.preventDefault();
    // Has to come before _end(), which clears the _dragged that the search depends on.
    const target = this._targetAt(event);
    this._end();
    if (target?.isClosingTag) this._outline._moveNode(dragged, target.node, undefined);
    else if (target) this._outline._moveNode(dragged, target.node.parentNode!, target.node);
  }

  private _end(): void {
    this._mark(undefined);
    this._dragged = undefined;
  }

  /**
   * A node cannot move into itself, so its own rows and those of its descendants are no targets.
   */
  private _targetAt(event: DragEvent): ElementsTreeElement | undefined {
    if (this._start && isAwayFrom(this._start, event)) this._start = undefined;
    const dragged = this._start ? undefined : this._dragged?.node;
    const row = dragged && this._movableRowAt(event);
    return row && row.node !== dragged && !row.node.isDescendant(dragged) ? row : undefined;
  }

  /**
   * The parent must be an element. This rules out the root element, and _onDrop relies on it when
   * it uses parentNode.
   */
  private _movableRowAt(event: DragEvent): ElementsTreeElement | undefined {
    const row = this._outline._rowFromEvent(event);
    return row?.node.parentNode?.nodeType() === Node.ELEMENT_NODE ? row : undefined;
  }

  private _mark(row: ElementsTreeElement | undefined): void {
    if (row === this._marked) return;
    this._marked?.listItemElement?.classList.remove('elements-drag-over');
    this._marked = row;
    row?.listItemElement?.classList.add('elements-drag-over');
  }
}

/**
 * A slip of 5 px across and 6 down is about 7.8, still a click; 6 and 6 make about 8.5, a drag.
 */
function isAwayFrom(start: MouseEvent, { clientX, clientY }: MouseEvent): boolean {
  return Math.hypot(clientX - start.clientX, clientY - start.clientY) >= shortestDrag;
}
