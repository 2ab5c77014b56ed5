/*
 * Turns links to known image resources under the pointer into popovers with a preview. The helper
 * asks imageLinkAt() whether an element is such a link, then calls _show(). For an img row of the
 * tree, the element's dimensions are first fetched from the page; other links go straight to the
 * preview. Both ways end in the same callback, which shows the popover if the link is still in the
 * document.
 */
import type { DOMNode } from '../dom/dom-node.ts';
import { enclosingNodeOrSelfWithClass } from '../foundation/page/nodes.ts';
import { Velsor } from '../foundation/velsor.ts';
import { resourceTypes } from '../network/resource-type.ts';
import { buildImagePreviewContents, type ImageDimensions } from '../nodes/image-preview.ts';
import type { ElementsTreeOutline } from '../nodes/tree/elements-tree-outline.ts';
import { isRecord, numberOf } from '../protocol/foreign.ts';
import { RemoteObject } from '../runtime/objects/remote-object.ts';
import type { Popover } from '../ui/dialogs/popover.ts';
import { PopoverHelper } from '../ui/dialogs/popover-helper.ts';
import { imageDimensions } from './page-functions.ts';

/** Shows the picture behind a link while the pointer is over it, in the tree and in the sidebar. */
export class ImagePopover {
  private readonly _helper: PopoverHelper<HTMLElement>;

  constructor(
    panelElement: HTMLElement,
    private readonly _treeOutline: ElementsTreeOutline,
  ) {
    this._helper = new PopoverHelper(panelElement, imageLinkAt, (link, popover) => this._show(link, popover));
    this._helper.setTimeout(0);
  }

  hide(): void {
    this._helper.hidePopover();
  }

  private _show(link: HTMLElement, popover: Popover): void {
    const show = (preview?: HTMLElement) => {
      // The row may have been drawn anew meanwhile.
      if (!preview || !link.isConnected) return;
      popover.setCanShrink(false);
      popover.show(preview, link);
    };
    // The assertion holds because imageLinkAt() accepts a link only with a non-empty href.
    const build = (dimensions?: ImageDimensions) =>
      buildImagePreviewContents(link.getAttribute('href')!, true, show, dimensions);

    // A link outside the tree has no row, and so no node to measure; its preview is built without
    // dimensions.
    const node = this._treeOutline.rowAt(link)?.node;
    if (node?.nodeName().toLowerCase() === 'img') loadDimensions(node, build);
    else build();
  }
}

/**
 * A URL that the resource tree doesn't know, or knows as another type, gets no popover and keeps
 * its title. An accepted link loses the title for good, not just while the popover is open.
 */
function imageLinkAt(element: Element): HTMLElement | undefined {
  const link = enclosingNodeOrSelfWithClass(element, 'gravik-html-resource-link');
  const url = link?.getAttribute('href');
  if (!link || !url) return undefined;
  if (Velsor.resourceTreeModel.resourceForURL(url)?.type !== resourceTypes.Image) return undefined;
  // It would cover the picture.
  link.removeAttribute('title');
  return link;
}

/**
 * Calls back without dimensions when the node can't be resolved, so the preview still appears.
 */
function loadDimensions(node: DOMNode, callback: (dimensions?: ImageDimensions) => void): void {
  RemoteObject.resolveNode(node, '', object => {
    if (!object) {
      callback();
      return;
    }
    // The result comes back as plain JSON, so the handle can be released without waiting for it;
    // otherwise the page would go on holding the element for the inspector.
    object.callFunctionJSON({ text: imageDimensions }, undefined, result => callback(dimensionsOf(result)));
    object.release();
  });
}

/**
 * The values come from the page and the type annotation checks nothing at run time, hence
 * numberOf() with 0 as the fallback for each. A result that is no record counts as no dimensions
 * at all.
 */
function dimensionsOf(result: unknown): ImageDimensions | undefined {
  if (!isRecord(result)) return undefined;
  const { offsetWidth, offsetHeight, naturalWidth, naturalHeight }: Partial<ImageDimensions> = result;
  return {
    offsetWidth: numberOf(offsetWidth, 0),
    offsetHeight: numberOf(offsetHeight, 0),
    naturalWidth: numberOf(naturalWidth, 0),
    naturalHeight: numberOf(naturalHeight, 0),
  };
}
