export class Vector {
  constructor(
    public x: number,
    public y: number,
    public z: number,
  ) {}

  /** Scales this vector to length 1. One without a length stays as it is. */
  normalize(): void {
    const length = Math.hypot(this.x, this.y, this.z);
    if (!length) return;
    this.x /= length;
    this.y /= length;
    this.z /= length;
  }
}

export function crossProduct(u: Vector, v: Vector): Vector {
  return new Vector(u.y * v.z - u.z * v.y, u.z * v.x - u.x * v.z, u.x * v.y - u.y * v.x);
}

/** In degrees, from 0 to 180; 0 when one of the two has no length. */
export function calculateAngle(u: Vector, v: Vector): number {
  // Unlike the arc cosine this holds its precision near 0 and 180.
  const { x, y, z } = crossProduct(u, v);
  return radToDeg(Math.atan2(Math.hypot(x, y, z), u.x * v.x + u.y * v.y + u.z * v.z));
}

export function radToDeg(radians: number): number {
  return (radians * 180) / Math.PI;
}

/** Angles of a device's orientation, in degrees. */
export class EulerAngles {
  constructor(
    public alpha: number,
    public beta: number,
    public gamma: number,
  ) {}

  /** Of the matrix's rotation. `gamma` lies in -90 to 90. */
  static fromRotationMatrix(matrix: DOMMatrixReadOnly): EulerAngles {
    const { m11, m12, m13, m23, m33 } = matrix;
    return new EulerAngles(
      radToDeg(Math.atan2(m12, m11)),
      radToDeg(Math.atan2(m23, m33)),
      // 0 - x, since -x would make a negative zero of an untilted device.
      radToDeg(Math.atan2(0 - m13, Math.hypot(m11, m12))),
    );
  }
}
