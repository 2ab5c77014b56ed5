import type { AnchorBox, Size } from '../../foundation/page/elements.ts';

/** Which way the arrow should point, where a caller wants to say: "bottom" has the popover above the anchor. */
export const Orientation = { Top: 'top', Bottom: 'bottom' } as const;
export type Orientation = (typeof Orientation)[keyof typeof Orientation];

/** Where a popover's content lies in the window, and its arrow on the border around it. */
export interface Placement {
  x: number;
  y: number;
  width: number;
  height: number;
  /** The edge that the arrow stands on, and the end of it from which its offset counts. */
  arrowEdge: 'top' | 'bottom';
  arrowEnd: 'left' | 'right';
  arrowOffset: number;
}

interface Wishes {
  preferred: Size;
  direction?: Orientation;
  /** Keeps the preferred height even where it covers the anchor. */
  hasFixedHeight: boolean;
}

const minimumWidth = 50;
/** A vertical scroll bar takes this from the content's width. */
const scrollerWidth = 11;
/** Between anchor and content. */
const arrowHeight = 15;
const arrowWidth = 19;
/** Between content and window. */
const margin = 10;
/** From the left corner to where an arrow begins whose offset is 0. */
const arrowInset = 10;

/** On the side of the anchor with more room, shrunk to what room there is. */
export function placePopover(anchor: AnchorBox, view: Size, wishes: Wishes): Placement {
  const scroller = wishes.hasFixedHeight ? 0 : scrollerWidth;
  const width = Math.max(wishes.preferred.width, minimumWidth) + scroller;
  const roomBelow = view.height - anchor.y - anchor.height;
  const isAbove = anchor.y > roomBelow || wishes.direction === Orientation.Bottom;
  const vertical = isAbove ? placeAbove(anchor, wishes) : placeBelow(anchor, view, wishes);
  const arrowEdge = isAbove ? 'bottom' : 'top';

  if (anchor.x + width < view.width) {
    const x = Math.max(margin, anchor.x - margin - arrowInset);
    const overhang = Math.max(0, arrowWidth - anchor.width) / 2;
    const arrowOffset = Math.max(0, anchor.x - overhang - x - arrowInset);
    return { ...vertical, x, width, arrowEdge, arrowEnd: 'left', arrowOffset };
  }
  if (width + 2 * margin < view.width) {
    const x = view.width - width - margin;
    const toAnchor = Math.max(0, view.width - anchor.x - anchor.width - margin - arrowInset);
    const arrowOffset = Math.min(toAnchor + anchor.width / 2, width - margin - arrowInset);
    return { ...vertical, x, width, arrowEdge, arrowEnd: 'right', arrowOffset };
  }
  // As wide as the window; what does not fit gets a horizontal scroll bar.
  return {
    x: margin,
    y: isAbove ? vertical.y - scroller : vertical.y,
    width: view.width - 2 * margin,
    height: vertical.height + scroller,
    arrowEdge,
    arrowEnd: 'left',
    arrowOffset: Math.max(0, anchor.x - 2 * margin - arrowInset) + anchor.width / 2,
  };
}

function placeAbove(anchor: AnchorBox, { preferred, direction, hasFixedHeight }: Wishes) {
  const { height } = preferred;
  if (anchor.y > height + arrowHeight + margin || direction === Orientation.Bottom) {
    return { y: anchor.y - height - arrowHeight, height };
  }
  const room = anchor.y - 2 * margin - arrowHeight;
  return { y: margin, height: hasFixedHeight ? Math.max(room, height) : room };
}

function placeBelow(anchor: AnchorBox, view: Size, { preferred, direction, hasFixedHeight }: Wishes) {
  const { height } = preferred;
  const y = anchor.y + anchor.height + arrowHeight;
  if (y + height + margin < view.height || direction === Orientation.Top) return { y, height };
  const room = view.height - y - 2 * margin;
  if (hasFixedHeight && room < height) return { y: view.height - height - margin, height };
  return { y, height: room };
}
