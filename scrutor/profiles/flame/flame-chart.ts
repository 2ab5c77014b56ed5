import './flame-chart.css';
import { View } from '../../ui/view/view.ts';
import type { FlameChartDataProvider } from './flame-chart-data.ts';
import { type FlameChartEvents, MainPane } from './main-pane.ts';
import { OverviewPane } from './overview-pane.ts';

/**
 * Stacks over time, the outermost frame at the bottom. The window flows one way: the main pane's gestures ask the
 * overview, and the overview tells the main pane.
 */
export class FlameChart<Entry> extends View<FlameChartEvents<Entry>> {
  static readonly Events = { EntrySelected: 'EntrySelected' } as const;

  readonly overviewPane: OverviewPane;
  readonly mainPane: MainPane<Entry>;

  constructor(dataProvider: FlameChartDataProvider<Entry>) {
    super();
    this.element.classList.add('flame-chart', 'fill');
    this.overviewPane = new OverviewPane(dataProvider);
    this.mainPane = new MainPane(dataProvider, this.overviewPane);
    this.overviewPane.show(this.element);
    this.mainPane.show(this.element);

    const grid = this.overviewPane.overviewGrid;
    this.setDefaultFocusedElement(grid.element);
    grid.addEventListener('WindowChanged', () =>
      this.mainPane.changeWindow(grid.windowLeft, grid.windowRight),
    );
    this.mainPane.addEventListener('EntrySelected', ({ data }) =>
      this.dispatchEventToListeners('EntrySelected', data),
    );
  }

  /** Draws at once. */
  update(): void {
    this.overviewPane.update();
    this.mainPane.update();
  }

  /** In ms. */
  selectRange(timeLeft: number, timeRight: number): void {
    this.overviewPane._selectRange(timeLeft, timeRight);
  }
}
