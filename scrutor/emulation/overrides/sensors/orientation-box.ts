import './accelerometer.css';
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { consume } from '../../../foundation/page/events.ts';
import { calculateAngle, crossProduct, EulerAngles, Vector } from '../../../foundation/page/geometry.ts';
import { installDragHandle } from '../../../ui/input/dragging.ts';
import { DeviceOrientation } from '../../model/device-orientation.ts';

const faces = ['front', 'top', 'back', 'left', 'right', 'bottom'];

/** Of a dragged angle. One pixel turns the box by about a degree, and the number has to fit its field. */
const angleDecimals = 2;

/** A device on a stage, which is turned by dragging as if it lay inside a ball. */
export class OrientationBox {
  readonly element = createElementWithClass('div', 'accelerometer-stage');
  private readonly _boxElement = createChild(this.element, 'section', 'accelerometer-box');
  /** At rest; a drag turns the box on top of it. */
  private _boxMatrix = new DOMMatrix();
  private _currentMatrix = this._boxMatrix;
  private _mouseDownVector = new Vector(0, 0, 1);

  constructor(
    private readonly _canDrag: () => boolean,
    private readonly _dragged: (orientation: DeviceOrientation) => void,
  ) {
    for (const face of faces) createChild(this._boxElement, 'section', face);
    installDragHandle(
      this.element,
      event => this._onBoxDragStart(event),
      event => this._onBoxDrag(event),
      () => this._onBoxDragEnd(),
      'move',
    );
  }

  setOrientation({ alpha, beta, gamma }: DeviceOrientation): void {
    this._boxMatrix = new DOMMatrix().rotate(beta, gamma, alpha);
    this._turnTo(this._boxMatrix);
  }

  private _turnTo(matrix: DOMMatrix): void {
    this._currentMatrix = matrix;
    this._boxElement.style.transform = matrix.toString();
  }

  private _onBoxDragStart(event: PointerEvent): boolean {
    if (!this._canDrag()) return false;
    this._mouseDownVector = this._calculateRadiusVector(event.clientX, event.clientY);
    consume(event, true);
    return true;
  }

  private _onBoxDrag(event: PointerEvent): void {
    const vector = this._calculateRadiusVector(event.clientX, event.clientY);
    consume(event, true);
    // Back at the point of the press there is no axis, and no angle to turn by either.
    const axis = crossProduct(this._mouseDownVector, vector);
    axis.normalize();
    const angle = calculateAngle(this._mouseDownVector, vector);
    this._turnTo(new DOMMatrix().rotateAxisAngle(axis.x, axis.y, axis.z, angle).multiply(this._boxMatrix));

    const { alpha, beta, gamma } = EulerAngles.fromRotationMatrix(this._currentMatrix);
    const round = (degrees: number) => Number(degrees.toFixed(angleDecimals));
    this._dragged(new DeviceOrientation(round(alpha), round(beta), round(gamma)));
  }

  private _onBoxDragEnd(): void {
    this._boxMatrix = this._currentMatrix;
  }

  /** Lifts a point of the window onto the ball, which runs out into a flat sheet so that every point has a place. */
  private _calculateRadiusVector(clientX: number, clientY: number): Vector {
    const { left, top, width, height } = this.element.getBoundingClientRect();
    const radius = Math.max(width, height) / 2;
    const x = (clientX - left - width / 2) / radius;
    const y = (clientY - top - height / 2) / radius;
    const squaredDistance = x * x + y * y;
    const z = squaredDistance > 0.5 ? 0.5 / Math.sqrt(squaredDistance) : Math.sqrt(1 - squaredDistance);
    return new Vector(x, y, z);
  }
}
