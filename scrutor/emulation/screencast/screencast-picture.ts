import { createChild, createElementWithClass, Size } from '../../foundation/page/elements.ts';
import { fitCanvas } from '../../ui/view/fit-canvas.ts';
import { type Screen, type ScreencastFrame, sizeOf } from './screencast-frames.ts';

export interface Point {
  x: number;
  y: number;
}

/** Draws on the empty canvas, in its CSS pixels; the frame is then put beneath. */
export type Overlay = (
  context: CanvasRenderingContext2D,
  size: Size,
  fromPage: (point: Point) => Point,
) => void;

/** What the frame around the picture takes, both sides together, in px. */
export const bordersSize = 40;

const checkerSize = 32;

/** The latest frame on a canvas, as large as its room allows. */
export class ScreencastPicture {
  readonly element = createElementWithClass('div', 'screencast-viewport hidden');
  /** Has the canvas's place and size, for what lies over it. */
  readonly screenElement = createChild(this.element, 'div', 'screencast-screen');
  readonly canvas = createChild(this.screenElement, 'canvas');
  private readonly _context = this.canvas.getContext('2d')!;
  private readonly _checkerboardPattern = createCheckerboardPattern(this._context);
  private _frame: ScreencastFrame | undefined;
  /** Of the latest frame that had one. */
  private _screen: Screen | undefined;
  /** Pixels of the canvas for each of the screen's; 0 while nothing is shown. */
  private _screenZoom = 0;
  private _size = new Size(0, 0);

  constructor(private readonly _overlay: Overlay) {
    this.element.style.borderWidth = `${bordersSize / 2}px`;
  }

  /** Takes the frame in place of the one before, and draws nothing. */
  setFrame(frame: ScreencastFrame): void {
    this._frame?.image.close();
    this._frame = frame;
    this._screen = frame.screen ?? this._screen;
  }

  /** Gives the canvas the largest size that the room holds, and repaints. */
  fitInto(room: Size): void {
    if (!this._screen) return;
    const { width, height } = sizeOf(this._screen);
    this._screenZoom = Math.max(0, Math.min(room.width / width, room.height / height));
    this._size = new Size(Math.round(width * this._screenZoom), Math.round(height * this._screenZoom));
    this.element.classList.toggle('hidden', !this._screenZoom);
    this.element.style.width = `${this._size.width + bordersSize}px`;
    this.element.style.height = `${this._size.height + bordersSize}px`;
    this.repaint();
  }

  repaint(): void {
    const { _context: context, _frame: frame, _screen: screen, _size: size } = this;
    if (!frame || !screen || !this._screenZoom) return;
    fitCanvas(this.canvas, this.screenElement);
    context.scale(devicePixelRatio, devicePixelRatio);

    const top = screen.offsetTop * this._screenZoom;
    const imageHeight = (frame.image.height * size.width) / frame.image.width;
    const { viewport } = screen;
    const scale = size.width / viewport.width;
    this._overlay(context, size, ({ x, y }) => ({
      x: (x - viewport.x) * scale,
      y: (y - viewport.y) * scale + top,
    }));

    context.globalCompositeOperation = 'destination-over';
    context.drawImage(frame.image, 0, top, size.width, imageHeight);
    context.fillStyle = this._checkerboardPattern;
    context.fillRect(0, 0, size.width, top);
    context.fillRect(0, top + imageHeight, size.width, Math.max(0, size.height - top - imageHeight));
  }

  /** Where on the device's screen an event of the canvas has happened. None unless the latest frame tells. */
  screenPointOf({ offsetX, offsetY }: MouseEvent): Point | undefined {
    const screen = this._frame?.screen;
    if (!screen || !this._size.width) return undefined;
    const zoom = this._size.width / sizeOf(screen).width;
    return { x: Math.round(offsetX / zoom), y: Math.round(offsetY / zoom - screen.offsetTop) };
  }

  /** From the screen's pixels to whole pixels of the page, still counted from the corner of the viewport. */
  unscale({ x, y }: Point): Point {
    const scale = this._screen?.pageScaleFactor ?? 1;
    return { x: Math.round(x / scale), y: Math.round(y / scale) };
  }
}

/** Stands for the parts of the screen that a frame leaves out. */
function createCheckerboardPattern(context: CanvasRenderingContext2D): CanvasPattern {
  const theme = getComputedStyle(document.documentElement);
  const tile = document.createElement('canvas');
  tile.width = tile.height = 2 * checkerSize;
  const squares = tile.getContext('2d')!;
  squares.fillStyle = theme.getPropertyValue('--line-strong');
  squares.fillRect(0, 0, tile.width, tile.height);
  squares.fillStyle = theme.getPropertyValue('--line');
  squares.fillRect(0, 0, checkerSize, checkerSize);
  squares.fillRect(checkerSize, checkerSize, checkerSize, checkerSize);
  return context.createPattern(tile, 'repeat')!;
}
