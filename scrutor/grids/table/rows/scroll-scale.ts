/**
 * The most that a scroller is given to scroll, in the screen's own pixels. Browsers end an element at two to four
 * times as much, and no longer tell one pixel from the next before that.
 */
const maxScreenPixels = 2 ** 23;

/** Within this distance of either end, in pixels, scroller and list move together: the wheel brings both to the end. */
const endZone = 50_000;

/** How far the scroll bar may be off, in pixels of the scroller: some two pixels on the bar. Less than `endZone`. */
const maxDrift = 10_000;

/** A jump by more views than this comes from dragging the thumb, not from a key or a click beside it. */
const viewsInStep = 3;

/** The longest that the scroller moves after a turn of the wheel, in milliseconds. */
const wheelTime = 500;

/**
 * Fits a list of any height into a scroller. A list that is too high has `shift` pixels cut out above the view,
 * and the rest of its excess below. Wheel and keys leave the shift alone, so they move by rows as ever; the thumb
 * of the scroll bar moves the shift too, so its way spans the whole list.
 *
 * An *offset* counts the pixels of the list; `scrollTop` is the offset less the shift.
 */
export class ScrollScale {
  shift = 0;
  /** What the scroller is to hold. */
  height = 0;
  private _excess = 0;
  /** Shifts are multiples of this, so that the stripes behind the rows stay theirs. */
  private _grain = 1;
  /** The greatest `scrollTop`. */
  private _range = 0;
  private _viewHeight = 0;
  private _wheelTime = Number.NEGATIVE_INFINITY;

  constructor(scroller: HTMLElement) {
    const noteWheel = () => {
      this._wheelTime = performance.now();
    };
    scroller.addEventListener('wheel', noteWheel, { passive: true });
  }

  resize(listHeight: number, rowHeight: number, viewHeight: number): void {
    const maxHeight = maxScreenPixels / Math.max(1, devicePixelRatio);
    this._grain = 2 * rowHeight;
    this._excess = Math.max(0, Math.ceil((listHeight - maxHeight) / this._grain)) * this._grain;
    this.height = listHeight - this._excess;
    this._viewHeight = viewHeight;
    this._range = this.height - viewHeight;
  }

  /** Chooses the shift for a view at this offset: the one that there is, as long as it will do. */
  settleAt(offset: number): void {
    const ideal = this._shiftAt(offset, this._range + this._excess);
    const isBetweenEnds = ideal > 0 && ideal < this._excess;
    const fits = this.shift <= this._excess && this.shift % this._grain === 0;
    if (!isBetweenEnds || !fits || Math.abs(this.shift - ideal) > maxDrift) this.shift = ideal;
  }

  /** The scroller has moved by itself, from one `scrollTop` to another. */
  scrolled(from: number, to: number): void {
    if (from === to) return;
    const isStep =
      Math.abs(to - from) <= viewsInStep * this._viewHeight ||
      performance.now() - this._wheelTime < wheelTime;
    const isAtAnEnd = to < 1 || to > this._range - 2;
    if (!isStep || isAtAnEnd) this.shift = this._shiftAt(to, this._range);
  }

  /** For a place on a way of that length, be it the scroller's or the list's. */
  private _shiftAt(place: number, length: number): number {
    if (!this._excess) return 0;
    const share = Math.max(0, Math.min(1, (place - endZone) / (length - 2 * endZone)));
    return Math.round((share * this._excess) / this._grain) * this._grain;
  }
}
