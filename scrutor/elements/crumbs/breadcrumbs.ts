import './breadcrumbs.css';
import type { DOMNode } from '../../dom/dom-node.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { decorateNodeLabel } from '../../nodes/node-labels.ts';
import { fitCrumbs, isPlaceholder } from './crumb-fitting.ts';

/** Free room that the crumbs leave in their bar, in px. */
const margin = 10;
/** How long the crumbs stay spread around a placeholder after the pointer has left them, in ms. */
const restoreDelay = 1000;

/** The way from the top of the document down to the selected node, in one line. */
export class Breadcrumbs {
  readonly element = document.createElement('div');
  readonly crumbsElement = createChild(this.element, 'div', 'crumbs');
  /** The outermost node first. */
  private _nodes = new Map<HTMLElement, DOMNode>();
  private _mouseOutOfCrumbsTimeout: number | undefined;

  /** The crumbs are held to the width of `_contentElement`. */
  constructor(
    private readonly _contentElement: HTMLElement,
    private readonly _selectNode: (node: DOMNode) => void,
  ) {
    this.element.id = 'elements-crumbs';
    this.crumbsElement.addEventListener('mousemove', event => this._mouseMovedInCrumbs(event));
    this.crumbsElement.addEventListener('mouseleave', () => this._mouseMovedOutOfCrumbs());
  }

  showsAnyOf(nodes: readonly DOMNode[]): boolean {
    const shown = new Set(this._nodes.values());
    return nodes.some(node => shown.has(node));
  }

  update(selectedNode: DOMNode | undefined, forceUpdate: boolean): void {
    if (forceUpdate || !selectedNode || !this.showsAnyOf([selectedNode])) this._rebuild(selectedNode);
    for (const [crumb, node] of this._nodes) crumb.classList.toggle('selected', node === selectedNode);
    this.updateSizes();
  }

  /** Shortens the crumbs until they fit, those around the focused or else the selected one last. */
  updateSizes(focusedCrumb?: HTMLElement): void {
    if (!this._nodes.size || !this.crumbsElement.offsetWidth) return;
    const room = this._contentElement.offsetWidth - margin;
    fitCrumbs([...this._nodes.keys()], () => this.crumbsElement.offsetWidth < room, focusedCrumb);
  }

  private _rebuild(selectedNode: DOMNode | undefined): void {
    const path: DOMNode[] = [];
    for (let node = selectedNode; node; node = node.parentNode) {
      if (node.nodeType() !== Node.DOCUMENT_NODE) path.push(node);
    }
    this._nodes = new Map(path.reverse().map(node => [this._createCrumb(node), node]));
    this.crumbsElement.replaceChildren(...this._nodes.keys());
  }

  private _createCrumb(node: DOMNode): HTMLElement {
    const crumb = createElementWithClass('span', 'crumb');
    if (node.nodeType() === Node.ELEMENT_NODE && !node.pseudoType()) {
      decorateNodeLabel(node, crumb);
    } else {
      crumb.title = crumbText(node);
      createChild(crumb, 'span').textContent = crumb.title;
    }
    crumb.addEventListener('mousedown', event => {
      event.preventDefault();
      if (isPlaceholder(crumb)) this._spreadAround(crumb);
      else this._selectNode(node);
    });
    return crumb;
  }

  /** The leading placeholder opens at its far end, so that each of the crumbs behind it can be reached. */
  private _spreadAround(placeholder: HTMLElement): void {
    const crumbs = [...this._nodes.keys()];
    let index = crumbs.indexOf(placeholder);
    if (index === 0) while (crumbs[index + 1] && isPlaceholder(crumbs[index + 1])) index++;
    this.updateSizes(crumbs[index]);
  }

  private _mouseMovedInCrumbs({ target }: MouseEvent): void {
    const crumb = (target as Element).closest<HTMLElement>('.crumb');
    Velsor.domAgent.highlightDOMNode(crumb ? this._nodes.get(crumb)?.id : 0);
    clearTimeout(this._mouseOutOfCrumbsTimeout);
  }

  private _mouseMovedOutOfCrumbs(): void {
    Velsor.domAgent.hideDOMNodeHighlight();
    clearTimeout(this._mouseOutOfCrumbsTimeout);
    this._mouseOutOfCrumbsTimeout = window.setTimeout(() => this.updateSizes(), restoreDelay);
  }
}

function crumbText(node: DOMNode): string {
  switch (node.nodeType()) {
    case Node.ELEMENT_NODE:
      return `::${node.pseudoType()}`;
    case Node.TEXT_NODE:
      return UIString('(text)');
    case Node.COMMENT_NODE:
      return '<!-->';
    case Node.DOCUMENT_TYPE_NODE:
      return '<!DOCTYPE>';
    default:
      return node.shadowRootType() ? '#shadow-root' : node.nodeNameInCorrectCase();
  }
}
