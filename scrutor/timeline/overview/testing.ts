import { onTestFinished } from 'vitest';
import { showRoot } from '../../source-view/testing.ts';
import type { TimelineOverviewBase } from './timeline-overview-base.ts';

/** Draws a control 60 px high, as it is under the ruler, and gives its canvas. */
export function drawControl(control: TimelineOverviewBase, width: number): HTMLCanvasElement {
  const root = showRoot(width, 80);
  onTestFinished(() => root.detach());
  control.show(root.element);
  control.update();
  return control.element.querySelector('canvas')!;
}
