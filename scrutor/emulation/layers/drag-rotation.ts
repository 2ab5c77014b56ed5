/** Keeps all of the turned picture in front of the view's own plane, where the pointer finds it. */
const lift = 'translateZ(10000px)';

/** Pixels of a drag for each degree. */
const pixelsPerDegree = { aboutX: 2, aboutY: 4 };

/** Turns an element in space while the left button is dragged over an area. It starts flat. */
export class DragRotation {
  private _rotateX = 0;
  private _rotateY = 0;
  /** Pointer and angles when the drag began. */
  private _reference: { x: number; y: number; rotateX: number; rotateY: number } | undefined;

  constructor(
    area: HTMLElement,
    private readonly _element: HTMLElement,
  ) {
    _element.style.transform = lift;
    area.addEventListener('pointerdown', event => {
      if (event.button === 0) this._reference = this._referenceAt(event);
    });
    area.addEventListener('pointermove', event => {
      if (event.buttons & 1) this._turn(event);
    });
    for (const type of ['pointerup', 'pointercancel']) {
      area.addEventListener(type, () => {
        this._reference = undefined;
      });
    }
  }

  private _referenceAt({ clientX: x, clientY: y }: PointerEvent) {
    return { x, y, rotateX: this._rotateX, rotateY: this._rotateY };
  }

  private _turn(event: PointerEvent): void {
    // The button may have gone down outside the area.
    this._reference ??= this._referenceAt(event);
    const { x, y, rotateX, rotateY } = this._reference;
    this._rotateX = rotateX + (y - event.clientY) / pixelsPerDegree.aboutX;
    this._rotateY = rotateY - (x - event.clientX) / pixelsPerDegree.aboutY;
    this._element.style.transform = `${lift} rotateX(${this._rotateX}deg) rotateY(${this._rotateY}deg)`;
  }
}
