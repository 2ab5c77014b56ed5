/*
 * Checks the steps and the two labels of the memory overview. `draw` builds a model, paints the
 * control 100 px wide and hands back readers that look at labels and pixels anew on each call, so
 * a test can change the model and update again.
 */
import { expect, test } from 'vitest';
import { paintedRuns } from '../../ui/view/testing.ts';
import type { TimelineEvent } from '../model/timeline-event.ts';
import { modelWith, record, task } from '../testing.ts';
import { drawControl } from './testing.ts';
import { TimelineMemoryOverview } from './timeline-memory-overview.ts';

const heap = (time: number, kilobytes: number) =>
  record('GCEvent', time, undefined, { usedHeapSize: kilobytes * 1024 });

function draw(...records: TimelineEvent[]) {
  const model = modelWith(...records);
  const control = new TimelineMemoryOverview(model);
  const canvas = drawControl(control, 100);
  const labels = () =>
    [...control.element.querySelectorAll('.timeline-overview-heap-label')].map(label => label.textContent);
  return {
    model,
    control,
    labels,
    isEmpty: () => paintedRuns(canvas, { x: 50 }).length === 0,
    topAt: (x: number) => paintedRuns(canvas, { x })[0][0],
  };
}

test('steps from the smallest heap up to the largest, with the highest of each column', () => {
  // A column is 1 ms and a pixel of height 1 KB, as 57 px span 10 to 67 KB. 1050 and 1050.1 share
  // a column, where 67 wins; 37 KB lies at 57 - 27 = 30.
  const { model, control, labels, topAt } = draw(
    task(1000, 1100, heap(1020, 10), heap(1050, 67), heap(1050.1, 20), heap(1080, 37)),
  );
  expect(labels()).toEqual(['67.0\u2009KB', '10.0\u2009KB']);
  expect([5, 40, 60, 95].map(topAt)).toEqual([57, 57, 0, 30]);

  model.reset();
  control.update();
  expect(labels()).toEqual(['', '']);
});

test('equal sizes lie flat; without a span there are labels all the same, without a figure nothing', () => {
  expect(draw(heap(1000, 10), heap(1100, 10)).topAt(50)).toBe(57);
  expect(draw(heap(1000, 10)).labels()).toEqual(['10.0\u2009KB', '10.0\u2009KB']);
  // A size that is not a number does not count.
  const { labels, isEmpty } = draw(record('Layout', 1000, 1100, { usedHeapSize: 'much' }));
  expect([labels(), isEmpty()]).toEqual([['', ''], true]);
});
