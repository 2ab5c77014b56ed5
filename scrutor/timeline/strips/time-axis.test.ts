/*
 * Checks the strip of processor bars on its own with a hand-set scale, then the whole axis through
 * a rendered panel. The first test draws straight into a `UtilizationStrip` and reads back places
 * and task indices. The others load raw records with `showRecords`, act on the panel by mode,
 * double click or pointer, and read the resulting DOM. Record times are in ms, while the
 * calculator's window is in seconds.
 */
import { expect, test } from 'vitest';
import {
  click,
  counter,
  detailsTitle,
  find,
  findAll,
  selectMode,
  showRecords,
  textsOf,
} from '../list/testing.ts';
import { TimelineCalculator } from '../list/timeline-calculator.ts';
import { record, task } from '../testing.ts';
import { UtilizationStrip } from './utilization-strip.ts';

test('tasks that lie close share a bar, which is foreign when all of them are', () => {
  // One px for a ms, and the time in ms is the place.
  const calculator = new TimelineCalculator({ minimumRecordTime: () => 0 });
  calculator.setWindow(0.015, 1.015);
  calculator.setDisplayWindow(15, 1020);
  const strip = new UtilizationStrip('GPU');
  const draw = (...tasks: [start: number, end: number, foreign?: boolean][]) => {
    strip.tasks = tasks.map(([start, end, foreign]) => record('GPUTask', start, end, { data: { foreign } }));
    strip.draw(calculator, 1020);
    // The `!` also guards the redraw: a bar left over from an earlier draw has no tasks, so
    // destructuring would throw.
    return [...(strip.element.children as HTMLCollectionOf<HTMLElement>)].map(bar => {
      const { firstTaskIndex, lastTaskIndex } = strip.tasksOf(bar)!;
      const kind = bar.matches('.gpu-task-foreign') ? ' foreign' : '';
      return `${firstTaskIndex}-${lastTaskIndex} at ${bar.style.left} ${bar.style.width}${kind}`;
    });
  };
  // A bar runs from start + 0.5 to end + 5.5. The second task begins at 112.5, before the first
  // ends at 115.5, so they join: 100.5 to 125.5. The third begins at 129.5, and floor 129 less
  // ceil 126 is 3, just enough for a new bar. The fourth leaves only 137 - 135 = 2 and joins; not
  // being foreign, it clears the mark. The last starts beyond the strip.
  expect(draw([100, 110, true], [112, 120, true], [129, 129, true], [137, 138], [2000, 2001])).toEqual([
    '0-1 at 100.5px 25px foreign',
    '2-3 at 129.5px 14px',
  ]);
  // The task that ended before 0 is skipped but still counts in the index; the other is cut at the
  // left edge.
  expect(draw([-90, -80], [-50, 10])).toEqual(['1-1 at 0px 15.5px']);
});

/**
 * One task more than frames, since a frame lasts until the next `BeginFrame`, 20 ms later.
 */
const frames = (count: number) =>
  Array.from({ length: count + 1 }, (_, index) => {
    const start = 1000 + index * 20;
    return task(start, start + 5, record('BeginFrame', start), record('Paint', start + 1, start + 3));
  });

test.for([
  [29, 29],
  [30, 0],
])('%d frames get %d strips, else the ruler', ([count, strips]) => {
  showRecords(...frames(count));
  selectMode('Frames');
  expect(findAll('.timeline-frame-strip')).toHaveLength(strips);
  expect(findAll('.timeline-axis .resources-divider').length > 0).toBe(!strips);
  // Strips this narrow carry no duration.
  expect(textsOf('.timeline-frame-strip').join('')).toBe('');
  expect(detailsTitle()).toContain(`(${count} frames)`);
});

test('a double click fills the view with a frame at once, and the window stays in every mode', () => {
  showRecords(...frames(3));
  selectMode('Frames');
  findAll('.timeline-frame-strip')[1].dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
  // Alone in the window, the strip is now wide enough for its text.
  expect(textsOf('.timeline-frame-strip')).toEqual(['20.000\u2009ms']);
  expect([counter(), detailsTitle()]).toEqual([
    '1 of 8 records shown',
    'DETAILS: 20.000 ms – 40.000 ms (1 frames)',
  ]);
  selectMode('Events');
  expect([counter(), findAll('.timeline-frame-strip')]).toEqual(['1 of 8 records shown', []]);
});

test('of time stamps that crowd a few lines are left, faint; the marks of a load all stay', () => {
  const stamp = (time: number) => record('TimeStamp', time, undefined, { data: { message: `${time}` } });
  const paint = record('MarkFirstPaint', 1007);
  showRecords(
    ...Array.from({ length: 15 }, (_, index) => stamp(1000 + 2 * index)),
    paint,
    stamp(1200),
    stamp(2000),
  );
  const lines = findAll('.timeline-axis .resources-event-divider').map(
    ({ title, classList }) => `${title}${classList.contains('crowded') ? ' faint' : ''}`,
  );
  expect(lines).toEqual(['1000 faint', 'First paint', '1016 faint', '1200', '2000']);
});

test('a bar of the CPU shades the rest and explains itself; a refresh takes the popover away', async () => {
  showRecords(task(1000, 1001), task(1001, 1002), task(1900, 2000, record('Paint', 1900, 1950)));
  const point = (element: Element, ...types: string[]) => {
    const { x, y } = element.getBoundingClientRect();
    for (const type of types)
      element.dispatchEvent(new MouseEvent(type, { bubbles: true, clientX: x + 1, clientY: y + 1 }));
  };
  const popover = () => document.querySelector('.popover')?.textContent;
  point(find('.timeline-graph-side .timeline-graph-bar'), 'mousemove');
  expect(findAll('.timeline-records .resources-curtain:not(.hidden)')).toHaveLength(0);
  point(find('.timeline-utilization-strip .timeline-graph-bar'), 'mousemove', 'mousedown');
  expect(findAll('.timeline-records .resources-curtain:not(.hidden)')).toHaveLength(2);
  // The first two tasks touch and share the bar, hence a count of 2.
  await expect.poll(popover).toMatch(/^CPU - Details.*Message Count2$/);
  click('.filter-checkbox-filter-painting');
  expect(popover()).toBeUndefined();
});
