import { expect, test } from 'vitest';
import { calculateAngle, crossProduct, EulerAngles, Vector } from './geometry.ts';

test('angles come back from the rotation that was made of them', () => {
  const { alpha, beta, gamma } = EulerAngles.fromRotationMatrix(
    new DOMMatrix().rotateAxisAngle(0, 0, 1, 30).rotateAxisAngle(0, 1, 0, -40).rotateAxisAngle(1, 0, 0, 100),
  );
  expect([alpha, beta, gamma].map(Math.round)).toEqual([30, 100, -40]);
  expect(EulerAngles.fromRotationMatrix(new DOMMatrix())).toEqual(new EulerAngles(0, 0, 0));
});

test('vectors', () => {
  const u = new Vector(2, 0, 0);
  const v = new Vector(0, 3, 0);
  expect(calculateAngle(u, v)).toBe(90);
  expect(calculateAngle(u, new Vector(-1, 0, 0))).toBe(180);
  const normal = crossProduct(u, v);
  normal.normalize();
  expect(normal).toEqual(new Vector(0, 0, 1));
});
