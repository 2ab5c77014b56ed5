/*
 * Draws one shared `TimelineGrid` with calculators of fixed ranges and checks its step, labels and
 * elements. The grid outlives each test, so a draw may find dividers of the one before, which
 * `updateDividers` has to reuse or remove.
 */
import { afterEach, expect, test } from 'vitest';
import { type Calculator, TimelineGrid } from './timeline-grid.ts';

const grid = new TimelineGrid();

afterEach(() => grid.element.remove());

function range(minimum: number, maximum: number, zero = minimum, paddingLeft?: number): Calculator {
  return {
    computePosition: time => ((time - minimum) / (maximum - minimum)) * 640,
    formatTime: time => time.toFixed(2),
    minimumBoundary: () => minimum,
    zeroTime: () => zero,
    maximumBoundary: () => maximum,
    boundarySpan: () => maximum - minimum,
    paddingLeft,
  };
}

function draw(calculator: Calculator, width = 640): string[] {
  // This comes before the update, since outside the page `clientWidth` is 0 and no divider would
  // be made.
  document.body.append(grid.element);
  grid.element.style.width = `${width}px`;
  grid.updateDividers(calculator);
  expect(grid.dividersElement.childElementCount).toBe(grid.dividersLabelBarElement.childElementCount);
  return [...grid.dividersLabelBarElement.children].map(label => label.textContent);
}

// For 0 to 3, 64 px are 0.3; the next power of ten, 1, takes 213 px, and half of it is still wide
// enough. In the last row the first divider is at 0.25 + 2 * 0.5 = 1.25, labelled 1.25 - 1.1 =
// 0.15.
test.each([
  ['64 px are enough for a step', range(0, 1), 0.1, 10, '0.00'],
  ['the first 50 px stay free', range(0, 1, 0, 0), 0.1, 9, '0.10'],
  ['up to the right edge, without a label that the left one would cut', range(0, 1, 0, 20), 0.1, 11, ''],
  ['a tenth of the power', range(0, 0.4), 0.05, 8, '0.00'],
  ['half of the power', range(0, 3), 0.5, 6, '0.00'],
  ['the power itself', range(0, 6), 1, 6, '0.00'],
  ['steps are counted from the zero time', range(1.1, 4.1, 0.25), 0.5, 6, '0.15'],
])('%s', (_, calculator, step, count, firstLabel) => {
  const labels = draw(calculator);
  expect(grid.gridSliceTime).toBeCloseTo(step);
  expect(labels).toHaveLength(count);
  expect(labels[0]).toBe(firstLabel);
});

// Each label counts as 14 * 6 = 84 px, but a step has only 64.
test('of labels that are longer than a step, every other one is left out', () => {
  const labels = draw({ ...range(0, 1), formatTime: time => `${time.toFixed(8)} min` });
  expect(labels.filter(Boolean)).toHaveLength(5);
});

test('reuses its elements, and has none without a range or a width', () => {
  draw(range(0, 6));
  const dividers = [...grid.dividersElement.children];
  expect(draw(range(2, 7.5))).toHaveLength(6);
  expect([...grid.dividersElement.children].every((divider, i) => divider === dividers[i])).toBe(true);
  expect(dividers[1].getBoundingClientRect().x - grid.element.getBoundingClientRect().x).toBeCloseTo(
    640 / 5.5,
    0,
  );

  // The count is not a number here, so the loop never runs and the dividers drawn just before are
  // removed.
  for (const calculator of [range(5, 5), range(0, 0), range(Number.NaN, Number.NaN)]) {
    draw(range(0, 6));
    expect(draw(calculator)).toEqual([]);
  }
  draw(range(0, 6));
  expect(draw(range(0, 6), 0)).toEqual([]);
});
