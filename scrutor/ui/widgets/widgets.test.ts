/*
 * Tests the checkbox and the pie chart in a real browser, since both tests depend on layout and
 * true pointer input. Each test puts its widget into the body, which is emptied after every test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Checkbox } from './checkbox.ts';
import { PieChart } from './pie-chart.ts';

afterEach(() => document.body.replaceChildren());

test('a click on box or label is told once, with the new state, and goes no further', async () => {
  const checkbox = new Checkbox('Label');
  const states: boolean[] = [];
  const outside = vi.fn();
  checkbox.addEventListener(() => states.push(checkbox.checked));
  document.body.append(checkbox.element);
  document.body.addEventListener('click', outside);
  await userEvent.click(checkbox.element.querySelector('input')!);
  // Three pixels inside the right edge lies past the box, on the label. A browser follows a click
  // on a label with one on its input, which must not be told twice.
  await userEvent.click(checkbox.element, { position: { x: checkbox.element.offsetWidth - 3, y: 5 } });
  document.body.removeEventListener('click', outside);
  expect(states).toEqual([true, false]);
  expect(outside).not.toHaveBeenCalled();
});

test('slices follow each other around the circle', () => {
  const chart = new PieChart(4);
  chart.addSlice(3, 'red');
  chart.addSlice(1, 'blue');
  document.body.append(chart.element);
  const { x, y, width } = chart.element.getBoundingClientRect();
  /** The colour at an angle from the top, in degrees. */
  const colorAt = (angle: number) => {
    const radians = (angle / 180) * Math.PI;
    const radius = width / 4;
    // Angle 0 points up and angles grow clockwise: 90 gives `left` = radius and `top` = 0.
    const [left, top] = [Math.sin(radians) * radius, -Math.cos(radians) * radius];
    const elements = document.elementsFromPoint(x + width / 2 + left, y + width / 2 + top);
    return elements.map(element => (element as HTMLElement).style.backgroundColor).find(Boolean);
  };
  // Red has 3 of 4 parts and ends at 270 degrees, so 260 and 280 probe either side of the border.
  expect([10, 170, 190, 260, 280, 350].map(colorAt)).toEqual(['red', 'red', 'red', 'red', 'blue', 'blue']);
});
