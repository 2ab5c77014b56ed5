/*
 * Takes a layer from snapshot to chart and picture. `profile` drops the former run and asks for a
 * snapshot; `_start` then requests the full picture and the command times side by side. The times
 * become a chart, and a change of the window over it is turned, after a short delay, into a range
 * of steps that is replayed and handed to the 3D view. The view owns the current snapshot until
 * the next `profile` disposes of it.
 */
import { NewestOnly } from '../../foundation/newest-only.ts';
import { createChild } from '../../foundation/page/elements.ts';
import { OverviewWindow } from '../../grids/time/overview-window.ts';
import { fitCanvas } from '../../ui/view/fit-canvas.ts';
import { View } from '../../ui/view/view.ts';
import type { Layers3DView } from './layers-3d-view.ts';
import type { Layer } from './model/layer.ts';
import type { LayerSnapshot, PaintProfile } from './model/layer-snapshot.ts';
import { PaintChart } from './paint-chart.ts';

/**
 * The object also marks its run: late replies are compared with the current one by identity, so
 * two runs on the same layer are told apart.
 */
interface Profiling {
  layer: Layer;
  snapshot: LayerSnapshot;
  /** None until they have come, and after a refusal. */
  profiles?: PaintProfile[];
}

/** The picture follows the window at most once in so many milliseconds. */
const imageDelay = 100;

/** What each paint command of a layer costs. The commands inside a window over the chart are replayed on the layer. */
export class PaintProfilerView extends View {
  private readonly _chartElement = createChild(this.element, 'div', 'paint-profiler-chart');
  private readonly _canvas = createChild(this._chartElement, 'canvas');
  private readonly _selectionWindow = new OverviewWindow(
    this.element,
    createChild(this.element, 'div', 'paint-profiler-grip'),
  );
  private readonly _snapshotRequests = new NewestOnly();
  private readonly _imageReplies = new NewestOnly();
  private _profiling: Profiling | undefined;
  private _chart: PaintChart | undefined;
  private _updateImageTimer: number | undefined;

  constructor(private readonly _layers3DView: Pick<Layers3DView, 'showImageForLayer'>) {
    super();
    this.element.classList.add('paint-profiler-view', 'fill');
    this._selectionWindow.addEventListener('WindowChanged', this._onWindowChanged, this);
  }

  /**
   * The number of bars depends on the width, so the chart is built again, not just redrawn.
   */
  override onResize(): void {
    this._update();
  }

  /** Whatever is still to come for the layer before is dropped. */
  profile(layer: Layer): void {
    this._reset();
    // A snapshot that arrives after a newer request is disposed of here, as it never becomes the
    // current one.
    layer.requestSnapshot(
      this._snapshotRequests.callback(
        snapshot => snapshot && this._start({ layer, snapshot }),
        overtaken => overtaken?.dispose(),
      ),
    );
  }

  private _reset(): void {
    this._profiling?.snapshot.dispose();
    this._profiling = undefined;
    this._selectionWindow.reset();
    // With no profiles the chart becomes undefined, so an image timer still running finds no steps
    // and asks for nothing.
    this._update();
  }

  private _start(profiling: Profiling): void {
    this._profiling = profiling;
    // Without steps the whole layer is painted, and this need not wait for the times.
    this._showImage(profiling);
    profiling.snapshot.profile(profiles => {
      if (profiling !== this._profiling) return;
      profiling.profiles = profiles;
      this._update();
    });
  }

  private _update(): void {
    fitCanvas(this._canvas, this._chartElement);
    const profiles = this._profiling?.profiles;
    // The width is read after the fitting, since the chart is laid out in the canvas's own pixels.
    this._chart = profiles && new PaintChart(profiles, this._canvas.width);
    this._chart?.draw(this._canvas.getContext('2d')!);
  }

  private _onWindowChanged(): void {
    // A running timer is not restarted, so the picture keeps up during a long drag. The window is
    // read when the timer fires, so the latest position counts.
    this._updateImageTimer ??= window.setTimeout(() => this._updateImage(), imageDelay);
  }

  private _updateImage(): void {
    this._updateImageTimer = undefined;
    const { windowLeft, windowRight } = this._selectionWindow;
    const steps = this._chart?.stepsBetween(windowLeft, windowRight);
    if (steps && this._profiling) this._showImage(this._profiling, ...steps);
  }

  private _showImage(profiling: Profiling, firstStep?: number, lastStep?: number): void {
    // Two checks are needed: `_imageReplies` drops pictures overtaken by a newer request, and the
    // comparison drops one from a former run when the new run has not asked yet.
    const answered = this._imageReplies.callback((imageURL: string | undefined) => {
      if (profiling === this._profiling) this._layers3DView.showImageForLayer(profiling.layer, imageURL);
    });
    profiling.snapshot.requestImage(firstStep, lastStep, answered);
  }
}
