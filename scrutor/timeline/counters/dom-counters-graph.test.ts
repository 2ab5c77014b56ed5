/*
 * Runs the graph against real canvases and reads back the figures it shows and the pixels it
 * paints. `sample` and `gpu` build records, and `show` puts them in a graph whose window runs from
 * 1000 to 1400 ms, so that x is the time less 1000. Values are read by moving the pointer, which
 * stays where it was put. A changed window takes effect with the next `graph.refresh()`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { experimentsSettings } from '../../foundation/settings/experiments.ts';
import { dragBy } from '../../ui/input/testing.ts';
import { paintedRuns, pixelAt } from '../../ui/view/testing.ts';
import type { TimelineEvent } from '../model/timeline-event.ts';
import { record, task } from '../testing.ts';
import { DOMCountersGraph } from './dom-counters-graph.ts';
import { showGraph } from './testing.ts';

// The pixel ratio, the experiment and the canvas prototype are shared between tests, so a stub
// left behind would change the next one.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * The graph takes a sample at the end of its record, hence `time` is the end. Without `nodes` the
 * sample has no value for that counter, which differs from 0.
 */
const sample = (time: number, nodes?: number, others: object = {}) =>
  record('Layout', time - 1, time, { counters: { documents: 0, jsEventListeners: 0, nodes, ...others } });
/**
 * Whole kilobytes in bytes, so the graph's rounding gives back the same number.
 */
const gpu = (time: number, kilobytes: number) =>
  record('GPUTask', time, undefined, { data: { usedGPUMemoryBytes: kilobytes * 1024 } });

function show(...records: TimelineEvent[]) {
  const shown = showGraph(DOMCountersGraph, records);
  return {
    ...shown,
    ranges: () => shown.texts('.memory-counter-figure'),
    // Moves the pointer to `x` as a side effect.
    valuesAt(x: number) {
      shown.mouse('mousemove', x);
      return shown.texts('.memory-counter-value');
    },
    /** Switches the other lines off. */
    onlyNodes() {
      for (const index of [0, 2]) shown.all('.swatch-checkbox')[index].click();
    },
  };
}

// At 50, 150 and 250 px the values 100, 150 and 200 hold, and the sample of 1100 ms counts
// although it is added after that of 1200. With 100 px for the range of 100, the value 150 lies at
// 110 - 50 = 60. The sample of 1300 ms has no nodes, so 200 still holds at 350 px.
test.each([1, 2])('a line steps from sample to sample, sharp at a pixel ratio of %d', ratio => {
  vi.stubGlobal('devicePixelRatio', ratio);
  const { lines, ranges, onlyNodes } = show(
    task(900, 1500, sample(950, 100), sample(1200, 200), sample(1100, 150)),
    sample(1300),
    sample(1500, 120),
  );
  onlyNodes();
  // Takes px of the page, while the canvas is read in its own pixels.
  const lineAt = (x: number) => paintedRuns(lines, { x: x * ratio });

  expect(ranges()).toEqual(['[0:1]', '[100:200]', '[0:1]']);
  expect([50, 150, 250, 350].map(lineAt)).toEqual(
    [110, 60, 10, 10].map(y => [[y * ratio, (y + 1) * ratio - 1]]),
  );
  expect(pixelAt(lines, 150 * ratio, 60 * ratio)).toEqual([0, 0xaa, 0, 255]);
});

// The nearest samples outside the window, of 900 and 1500 ms, belong to it; those of 500 and 1600
// do not. A window without length at 1600 ms keeps just the sample there.
test('the window decides which samples count', () => {
  const { panel, graph, ranges, valuesAt } = show(
    sample(500, 1),
    sample(900, 20),
    sample(1500, 30),
    sample(1600, 400),
  );
  expect(ranges()[1]).toBe('[20:30]');
  expect(valuesAt(399)[1]).toBe('Nodes: 20');

  panel.calculator.setWindow(1.6, 1.6);
  graph.refresh();
  expect(ranges()[1]).toBe('[400:400]');
});

test('a value changes below the bar of its record, also the last one', () => {
  const { panel, graph, valuesAt } = show(sample(1000, 1), sample(1100, 2), sample(1300, 3));
  panel.calculator.setDisplayWindow(15, 400);
  graph.refresh();
  // Positions come from the calculator that also places the bars, so the graph must agree with it
  // when the display window is shifted too.
  const changes = [1.1, 1.3].map(time => panel.calculator.computePosition(time));
  expect(changes.map(x => [x - 1, x + 1].map(near => valuesAt(near)[1]))).toEqual([
    ['Nodes: 1', 'Nodes: 2'],
    ['Nodes: 2', 'Nodes: 3'],
  ]);
});

test('a column of many samples is drawn from its lowest to its highest value', () => {
  // 50 samples fall on a pixel. The peak has index 10,010, which is 1200.2 ms and so column 200,
  // the one column that may reach up to y = 30.
  const samples = Array.from({ length: 20_000 }, (_, i) => sample(1000 + i / 50, i === 10_010 ? 100 : i % 2));
  const { graph, lines, onlyNodes } = show(...samples);
  onlyNodes();
  const lineTo = vi.spyOn(CanvasRenderingContext2D.prototype, 'lineTo');
  graph.refresh();
  expect(lineTo.mock.calls.length).toBeLessThan(5 * 400);
  expect(paintedRuns(lines, { y: 30 })).toEqual([[200, 200]]);
});

// The spy is set after the other lines are switched off, so it counts the strokes of the nodes
// alone, in a single refresh.
test('a level is drawn in one stroke, however many samples it has', () => {
  const { graph, onlyNodes } = show(...Array.from({ length: 100 }, (_, i) => sample(1000 + 4 * i, 7)));
  onlyNodes();
  const lineTo = vi.spyOn(CanvasRenderingContext2D.prototype, 'lineTo');
  graph.refresh();
  expect(lineTo).toHaveBeenCalledOnce();
});

// Left of the first sample its values are shown already. Of two samples at 1200 ms the later added
// one wins, and at 350 px its 7 still holds because the sample of 1300 ms has no nodes.
test('the pointer shows the values that hold there, and a click reveals their sample', () => {
  const { panel, model, graph, all, valuesAt, ranges, mouse, texts } = show(
    sample(1050, 5, { documents: 2 }),
    sample(1200, 6),
    sample(1200, 7),
    sample(1300),
    sample(1400, 9),
  );
  expect(valuesAt(10)).toEqual(['Documents: 2', 'Nodes: 5', 'Listeners: 0']);
  expect([199, 201, 350].map(x => valuesAt(x)[1])).toEqual(['Nodes: 5', 'Nodes: 7', 'Nodes: 7']);
  all('.swatch-checkbox')[0].click();
  expect(valuesAt(10)).toEqual(['Nodes: 5', 'Listeners: 0']);
  mouse('mouseout', 10);
  expect(texts('.memory-counter-value')).toEqual(['', '']);

  mouse('click', 10);
  mouse('click', 250);
  // Puts the pointer back on the graph, so that there are values for the reset to remove.
  valuesAt(250);
  model.reset();
  graph.refresh();
  expect([...texts('.memory-counter-value'), ...ranges()].join('')).toBe('');
  // No plot is left after the reset, so this click adds no third call.
  mouse('click', 250);
  expect(panel.revealRecordAt.mock.calls).toEqual([[1.05], [1.2]]);
});

// Nodes lie at y = 107 here, 3 px above the other two lines at 110, so the dots overlap. The
// lines' canvas has to stay the same throughout, and the marker's must be blank again in the end.
test('the marker leaves no trail where lines lie close', () => {
  const { lines, marker, mouse } = show(sample(1000, 0), sample(1100, 3), sample(1400, 100));
  const pictures = () => [lines, marker].map(canvas => canvas.toDataURL());
  const before = pictures();
  for (let x = 120; x <= 200; x += 2) mouse('mousemove', x);
  expect(paintedRuns(marker, { y: 110 })).toEqual([[198, 202]]);
  expect(pixelAt(marker, 200, 106)).toEqual([0, 0xaa, 0, 255]);
  mouse('mouseout', 200);
  expect(pictures()).toEqual(before);
});

test('samples of the GPU and of the page fill each other in', () => {
  // Has to precede `show`, as the graph picks its counters while it is constructed.
  vi.spyOn(experimentsSettings.gpuTimeline, 'isEnabled').mockReturnValue(true);
  const { panel, graph, valuesAt, ranges } = show(
    sample(1000, 5),
    gpu(1100, 10),
    sample(1200, 6),
    gpu(1300, 20),
    sample(1350, 7),
    sample(1400, 8),
  );
  // Keeps the second and the fourth figure.
  const nodesAndGPU = (x: number) => valuesAt(x).filter((_, index) => index % 2);
  expect([50, 150, 250, 320, 370].map(nodesAndGPU)).toEqual([
    ['Nodes: 5', 'GPU Memory [KB]: 10'],
    ['Nodes: 5', 'GPU Memory [KB]: 10'],
    ['Nodes: 6', 'GPU Memory [KB]: 10'],
    ['Nodes: 6', 'GPU Memory [KB]: 20'],
    ['Nodes: 7', 'GPU Memory [KB]: 20'],
  ]);
  // No GPU sample lies in or next to this window; the 20 comes from that of 1300 ms, further back.
  panel.calculator.setWindow(1.36, 1.39);
  graph.refresh();
  expect([nodesAndGPU(200), ranges()[3]]).toEqual([['Nodes: 7', 'GPU Memory [KB]: 20'], '[20:20]']);
});

test('a counter without any value has neither a line nor a figure', () => {
  const { lines, ranges, valuesAt } = show(sample(1000), sample(1200));
  expect([ranges(), valuesAt(300)]).toEqual([
    ['[0:1]', '', '[0:1]'],
    ['Documents: 0', '', 'Listeners: 0'],
  ]);
  // Listeners are drawn after documents and cover them where both are 0. The line goes on to the
  // right of the last sample.
  expect(pixelAt(lines, 300, 110)).toEqual([0, 0, 0xdd, 255]);
});

test('the side column follows the panel’s without an echo, also while hidden, and leads it when dragged', () => {
  const { panel, graph, root, all } = show();
  graph.setSidebarWidth(150);
  expect(graph.sidebarElement.offsetWidth).toBe(150);
  // A width set while the graph is hidden has to survive the resizes and be applied once it shows
  // again.
  graph.element.classList.add('hidden');
  root.doResize();
  graph.setSidebarWidth(250);
  root.doResize();
  graph.element.classList.remove('hidden');
  root.doResize();
  expect(graph.sidebarElement.offsetWidth).toBe(250);
  expect(panel.setSidebarWidth).not.toHaveBeenCalled();

  // Dragging is a change of the graph's own, so the panel is told: 250 + 40 = 290.
  dragBy(all('.split-view-resizer')[0], 40);
  expect(panel.setSidebarWidth).toHaveBeenLastCalledWith(290);
});
