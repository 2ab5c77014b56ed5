/*
 * Plays the screen and the browser history of the device on which the shop is shown. Scrolling and
 * the start of a screencast both ask for a frame, which a timer paints from the boxes at the
 * scroll position reached by then. Questions about nodes are answered by matching the fixed boxes
 * with elements of the current document by selector. Navigation leads to a reload, which takes the
 * page back to its top.
 */
import { home } from '../../recording/home-page/addresses.ts';
import { type Commands, type Domain, type LoadStage, refuse } from '../domain.ts';
import type { ShopPage } from '../shop-page.ts';
import { type Box, boxes, page as pageBox, type Rect } from './boxes.ts';
import { Picture } from './picture.ts';

const screen = { width: 360, height: 640, deviceScaleFactor: 2 };

/** Milliseconds; what is scrolled within them makes one frame. */
const frameTime = 30;

/**
 * The list is fixed: going to an entry moves the index, while a plain navigation changes neither.
 */
const history = [
  { id: 1, url: 'https://shop.test/', title: 'Bags that last' },
  { id: 2, url: home, title: 'Bags that last' },
];

/** The device that the shop runs on: its screen, which can be scrolled, and its browser. Every address is the shop. */
export class DeviceDomain implements Domain {
  /** Present while the window wants frames. */
  #casting: { scale: number; quality: number } | undefined;
  /**
   * True while a timer is pending, so that there is at most one.
   */
  #isFrameDue = false;
  #scrollTop = 0;
  #historyIndex = history.length - 1;

  readonly commands: Commands = {
    'Page.canScreencast': () => ({ result: true }),
    'Page.startScreencast': ({ quality = 80, maxWidth = Infinity, maxHeight = Infinity }) => {
      // The picture has to fit both limits and is never finer than the screen. With 540 by 640
      // allowed, the candidates are 1.5, 1 and 2, so the scale is 1.
      const scale = Math.min(maxWidth / screen.width, maxHeight / screen.height, screen.deviceScaleFactor);
      this.#casting = { scale, quality };
      this.#scheduleFrame();
    },
    'Page.stopScreencast': () => {
      this.#casting = undefined;
    },
    'Input.dispatchGestureEvent': ({ type, deltaY = 0 }) => {
      // A finger moving down pulls the page down: at 100, a delta of 30 scrolls back to 70.
      if (type === 'scrollUpdate') this.#scrollTo(this.#scrollTop - deltaY);
    },

    'DOM.getBoxModel': ({ nodeId }) => {
      const node = this.page.document.mirror.node(nodeId);
      const box = boxes.find(box => this.#elementOf(box) === node) ?? refuse('This node has no box');
      return { model: boxModelOf(box) };
    },
    'DOM.getNodeForLocation': ({ x, y }) => {
      // The boxes run from back to front, so the last hit is the one on top. The place is given on
      // the screen: y 20 at a scroll of 100 is 120 on the page. A box whose element has left the
      // document is passed over.
      const hit = boxes.findLast(box => contains(box, x, y + this.#scrollTop) && this.#elementOf(box));
      const nodeId = hit && this.page.document.mirror.push(this.#elementOf(hit)!);
      return { nodeId: nodeId || refuse('No node at this place') };
    },

    'Page.getNavigationHistory': () => ({ currentIndex: this.#historyIndex, entries: history }),
    'Page.navigateToHistoryEntry': ({ entryId }) => {
      // An unknown id is refused before the index changes or the page reloads.
      this.#historyIndex = history.indexOf(
        history.find(({ id }) => id === entryId) ?? refuse('No such entry'),
      );
      this.page.frames.reload();
    },
    'Page.navigate': () => this.page.frames.reload(),
  };

  constructor(private readonly page: ShopPage) {}

  reloading(stage: LoadStage): void {
    if (stage === 'entered') this.#scrollTo(0);
  }

  #elementOf({ selector }: Box) {
    return this.page.document.tree.find(selector);
  }

  #scrollTo(wanted: number): void {
    // The page is 1060 high and the screen 640, so the range is 0 to 420.
    const scrollTop = Math.max(0, Math.min(wanted, pageBox.height - screen.height));
    if (scrollTop === this.#scrollTop) return;
    this.#scrollTop = scrollTop;
    this.#scheduleFrame();
  }

  #scheduleFrame(): void {
    if (!this.#isFrameDue) this.page.timers.after(frameTime, () => this.#sendFrame());
    this.#isFrameDue = true;
  }

  #sendFrame(): void {
    // Cleared even when nobody is casting any more; otherwise a later screencast could never
    // schedule a frame.
    this.#isFrameDue = false;
    if (!this.#casting) return;
    const { width, height, deviceScaleFactor } = screen;
    const viewport = { x: 0, y: this.#scrollTop, width, height };
    const strokes = boxes.flatMap(box => box.strokes);
    this.page.send('Page.screencastFrame', {
      data: new Picture(strokes, viewport, this.#casting.scale)
        .jpeg(this.#casting.quality)
        .toString('base64'),
      metadata: { deviceScaleFactor, pageScaleFactor: 1, viewport },
    });
  }
}

function contains(rect: Rect, x: number, y: number): boolean {
  // The right and bottom edges are outside, so rectangles that touch share no point.
  return x >= rect.x && x < rect.x + rect.width && y >= rect.y && y < rect.y + rect.height;
}

function boxModelOf({ x, y, width, height, margin = 0, border = 0, padding = 0 }: Box): object {
  // Corners go clockwise from the upper left. The rectangle is that of the border, so the margin
  // needs a negative inset. The first card, 160 by 204 at 12, 76, has its margin from 4, 68 to
  // 180, 288 and its content, inset by 9, from 21, 85 to 163, 271.
  const quad = (inset: number) => {
    const [left, top, right, bottom] = [x + inset, y + inset, x + width - inset, y + height - inset];
    return [left, top, right, top, right, bottom, left, bottom];
  };
  return {
    margin: quad(-margin),
    border: quad(0),
    padding: quad(border),
    content: quad(border + padding),
    width,
    height,
  };
}
