/*
 * Paints three strips, the middle one shaded, and over them the bars that `eventBars` works out
 * for the current width. `update` clears the canvas and paints everything anew, and it also runs
 * when a category reports that its visibility has changed. Bars come in the canvas's pixels;
 * `_renderBar` finds the strip by the category's group index and takes either the category's own
 * fill and border or the grey ones.
 */
import { categories, type TimelineCategory } from '../model/categories.ts';
import type { TimelineModel } from '../model/timeline-model.ts';
import { eventBars } from './event-bars.ts';
import { createCategoryFills, createFillStyle } from './fill-styles.ts';
import { TimelineOverviewBase } from './timeline-overview-base.ts';

const numberOfStrips = 3;
/** The fills are made once, for a box this high, and stretched to the strip. */
const stripGradientHeight = 120;
/** Above and below a bar, in px of the page. */
const stripPadding = 4;
const disabledCategoryBorderStyle = 'rgb(190, 194, 201)';

/** Draws every record as a bar in the strip of its category. */
export class TimelineEventOverview extends TimelineOverviewBase {
  /**
   * Field initializers run after the base constructor, so `_context` is already there.
   */
  private readonly _fillStyles = createCategoryFills(this._context, 0, stripGradientHeight);
  private readonly _disabledCategoryFillStyle = createFillStyle(
    this._context,
    0,
    stripGradientHeight,
    'rgb(236, 238, 242)',
    'rgb(226, 229, 234)',
    disabledCategoryBorderStyle,
  );

  constructor(model: TimelineModel) {
    super(model);
    for (const category of Object.values(categories()))
      category.addEventListener('VisibilityChanged', this._onCategoryVisibilityChanged, this);
  }

  override update(): void {
    this.resetCanvas();
    const { width, height } = this._canvas;
    const stripHeight = Math.round(height / numberOfStrips);
    this._context.fillStyle = 'rgba(0, 0, 0, 0.05)';
    for (let strip = 1; strip < numberOfStrips; strip += 2)
      this._context.fillRect(0.5, strip * stripHeight + 0.5, width, stripHeight);

    const span = this._timeSpan();
    // Without a span, as with a single instant, or without a width, times cannot be laid out on
    // columns. The shading stays.
    if (span <= 0 || !width) return;
    for (const { start, end, category } of eventBars(
      this._model.records,
      this._model.minimumRecordTime(),
      span,
      width,
    ))
      this._renderBar(start, end, stripHeight, category);
  }

  private _onCategoryVisibilityChanged(): void {
    this.update();
  }

  private _renderBar(start: number, end: number, stripHeight: number, category: TimelineCategory): void {
    const context = this._context;
    const padding = Math.round(stripPadding * devicePixelRatio);
    const x = start + 0.5;
    // In a strip of 20 px at a ratio of 1, group 1 gets y = 1 * 20 + 4 + 0.5 = 24.5 and a height
    // of 12. The half pixel puts the outline on whole pixels.
    const y = category.overviewStripGroupIndex * stripHeight + padding + 0.5;
    // An instant would otherwise have no width.
    const width = Math.max(end - start, 1);
    const height = stripHeight - 2 * padding;

    // The fill below is 120 high; scaled by 12 / 120 it covers just the 12 px of such a bar.
    context.setTransform(1, 0, 0, height / stripGradientHeight, x, y);
    context.fillStyle = category.hidden
      ? this._disabledCategoryFillStyle
      : this._fillStyles.get(category.name)!;
    context.fillRect(0, 0, width, stripGradientHeight);
    // Not stretched, or its upper and lower edge would be thinner than a pixel.
    context.resetTransform();
    context.strokeStyle = category.hidden ? disabledCategoryBorderStyle : category.borderColor;
    context.strokeRect(x, y, width, height);
  }
}
