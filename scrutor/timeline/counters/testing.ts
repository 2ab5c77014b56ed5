/*
 * Sets up a graph with a real calculator and model and a mocked panel, then hands out ways to read
 * its elements and to move the pointer over it.
 */
import { onTestFinished, vi } from 'vitest';
import { showRoot } from '../../source-view/testing.ts';
import { TimelineCalculator } from '../list/timeline-calculator.ts';
import type { TimelineEvent } from '../model/timeline-event.ts';
import type { TimelineModel } from '../model/timeline-model.ts';
import { modelWith } from '../testing.ts';
import type { CountersPanel, MemoryStatistics } from './memory-statistics.ts';
import type { Counter } from './plot.ts';

/**
 * Shows a graph of the records from 1000 to 1400 ms on a surface of 400 by 120 px: a ms is a pixel, and values lie
 * between 110 and 10.
 */
export function showGraph<Sample extends Counter>(
  Graph: new (panel: CountersPanel, model: TimelineModel) => MemoryStatistics<Sample>,
  records: TimelineEvent[],
) {
  const calculator = new TimelineCalculator({ minimumRecordTime: () => 1 });
  calculator.setWindow(1, 1.4);
  calculator.setDisplayWindow(0, 400 + TimelineCalculator._minWidth);
  const panel = { calculator, revealRecordAt: vi.fn(), setSidebarWidth: vi.fn() };
  const model = modelWith();
  const graph = new Graph(panel, model);
  // The graph must exist by now, as it collects its samples from the model's events.
  for (const added of records) model._addRecord(added);
  // Beside the side column's default 200 px, the width leaves the 400 of the surface.
  const root = showRoot(601, 135);
  onTestFinished(() => root.detach());
  graph.show(root.element);

  const all = (selector: string) => [...graph.element.querySelectorAll<HTMLElement>(selector)];
  // In the order in which the graph creates its layers.
  const [lines, marker] = graph.element.querySelectorAll('canvas');
  return {
    panel,
    model,
    graph,
    root,
    lines,
    marker,
    all,
    // Hidden elements are left out, so indexes shift once a counter is switched off.
    texts: (selector: string) => all(`${selector}:not(.hidden)`).map(({ textContent }) => textContent),
    mouse(type: string, x: number): void {
      const clientX = marker.getBoundingClientRect().left + x;
      // Has to bubble, because the listeners are on the surface around the canvas.
      marker.dispatchEvent(new MouseEvent(type, { clientX, bubbles: true }));
    },
  };
}
