import { createChild } from '../../foundation/page/elements.ts';
import { OverviewGrid, wholeTimeCalculator } from '../../grids/time/overview-grid.ts';
import { fitCanvas } from '../../ui/view/fit-canvas.ts';
import { ChartPane } from './chart-pane.ts';
import type { FlameChartDataProvider, FlameChartTimelineData } from './flame-chart-data.ts';

/** What the main pane's gestures ask for. Edges and points are fractions of the whole profile. */
export interface OverviewPaneInterface {
  zoom(factor: number, referencePoint: number): void;
  setWindow(windowLeft: number, windowRight: number): void;
}

/** The depth of the stack over the whole profile, under the window that the main pane shows. */
export class OverviewPane extends ChartPane implements OverviewPaneInterface {
  readonly overviewGrid = new OverviewGrid('flame-chart');
  private readonly _canvasBox = createChild(this.element, 'div', 'flame-chart-overview-box');
  private readonly _canvas = createChild(this._canvasBox, 'canvas', 'flame-chart-overview-canvas');

  constructor(dataProvider: FlameChartDataProvider<unknown>) {
    super(dataProvider);
    this.element.classList.add('overview-container');
    this.element.append(this.overviewGrid.element);
  }

  zoom(factor: number, referencePoint: number): void {
    this.overviewGrid.zoom(factor, referencePoint);
  }

  setWindow(windowLeft: number, windowRight: number): void {
    this.overviewGrid.setWindow(windowLeft, windowRight);
  }

  _selectRange(timeLeft: number, timeRight: number): void {
    const data = this._timelineData();
    if (data) this.setWindow(timeLeft / data.totalTime, timeRight / data.totalTime);
  }

  protected _draw(data: FlameChartTimelineData): void {
    const { clientWidth: width, clientHeight: height } = this._canvasBox;
    fitCanvas(this._canvas, this._canvasBox);
    this.overviewGrid.updateDividers(wholeTimeCalculator(data.totalTime, width));
    drawOverviewCanvas(data, this._canvas.getContext('2d')!, width, height);
  }
}

/** For each column of pixels, the depth of the deepest stack that touches it, counted from 1. */
export function calculateDrawData(data: FlameChartTimelineData, width: number): Uint16Array {
  const { entryOffsets, entryTotalTimes, entryLevels } = data;
  const depths = new Uint16Array(width);
  const scale = width / data.totalTime;
  for (let entry = 0; entry < entryOffsets.length; entry++) {
    const last = Math.min(Math.floor((entryOffsets[entry] + entryTotalTimes[entry]) * scale), width - 1);
    for (let x = Math.floor(entryOffsets[entry] * scale); x <= last; x++)
      depths[x] = Math.max(depths[x], entryLevels[entry] + 1);
  }
  return depths;
}

/** The size is in the page's pixels; the drawing is in the screen's, so that its outline is one of these thick. */
function drawOverviewCanvas(
  data: FlameChartTimelineData,
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
): void {
  const depths = calculateDrawData(data, width);
  const right = width * devicePixelRatio + 1;
  const bottom = height * devicePixelRatio - 1;
  const levelHeight = (height * devicePixelRatio) / (data.maxStackDepth * 1.1);
  const y = (x: number) => Math.round(bottom - depths[x] * levelHeight);

  context.translate(0.5, 0.5);
  context.strokeStyle = 'rgba(20,0,0,0.4)';
  context.fillStyle = 'rgba(214,225,254,0.8)';
  context.beginPath();
  context.moveTo(-1, bottom);
  context.lineTo(-1, y(0));
  for (let x = 0; x < width; x++) context.lineTo(x * devicePixelRatio, y(x));
  context.lineTo(right, y(width - 1));
  context.lineTo(right, bottom);
  context.fill();
  context.stroke();
}
