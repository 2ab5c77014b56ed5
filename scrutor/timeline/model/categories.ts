import { UIString } from '../../foundation/text/ui-string.ts';
import { VelsorObject } from '../../foundation/velsor-object.ts';

export type CategoryName = 'loading' | 'scripting' | 'rendering' | 'painting' | 'other' | 'idle';

/** Seconds; a missing entry counts as 0. */
export type TimeByCategory = { [Name in CategoryName]?: number };

export interface TimelineCategoryEvents {
  VisibilityChanged: TimelineCategory;
}

/** A kind of work. Its colours are here and in no style sheet, since canvases are drawn with them too. */
export class TimelineCategory extends VelsorObject<TimelineCategoryEvents> {
  static readonly Events = { VisibilityChanged: 'VisibilityChanged' } as const;

  private _hidden = false;

  constructor(
    readonly name: CategoryName,
    readonly title: string,
    /** The strip of the events overview, from the top. Negative: neither a strip nor a check box. */
    readonly overviewStripGroupIndex: number,
    readonly borderColor: string,
    readonly fillColorStop0: string,
    readonly fillColorStop1: string,
  ) {
    super();
  }

  /** Whether the user has switched the category off. */
  get hidden(): boolean {
    return this._hidden;
  }

  set hidden(hidden: boolean) {
    this._hidden = hidden;
    this.dispatchEventToListeners('VisibilityChanged', this);
  }
}

const categoriesByName = {
  loading: new TimelineCategory('loading', UIString('Loading'), 0, '#5A8BCC', '#8EB6E9', '#70A2E3'),
  scripting: new TimelineCategory('scripting', UIString('Scripting'), 1, '#D8AA34', '#F3D07A', '#F1C453'),
  rendering: new TimelineCategory('rendering', UIString('Rendering'), 2, '#8266CC', '#AF9AEB', '#9A7EE6'),
  painting: new TimelineCategory('painting', UIString('Painting'), 2, '#5FA050', '#8DC286', '#71B363'),
  other: new TimelineCategory('other', UIString('Other'), -1, '#BBBBBB', '#DDDDDD', '#DDDDDD'),
  idle: new TimelineCategory('idle', UIString('Idle'), -1, '#DDDDDD', '#FFFFFF', '#FFFFFF'),
} as const;

/** The same six for the whole page, in the order in which they are listed and stacked. */
export function categories(): Readonly<Record<CategoryName, TimelineCategory>> {
  return categoriesByName;
}

export function addTime(total: TimeByCategory, name: CategoryName, seconds: number): void {
  total[name] = (total[name] ?? 0) + seconds;
}

export function aggregateTimeByCategory(total: TimeByCategory, addend: Readonly<TimeByCategory>): void {
  let name: CategoryName;
  for (name in addend) addTime(total, name, addend[name] ?? 0);
}

/** Paints the category's bars, icons, swatches and check box. */
export function createStyleRuleForCategory(category: TimelineCategory): string {
  const { name, borderColor, fillColorStop0, fillColorStop1 } = category;
  const selectors = [
    `.timeline-category-${name} .timeline-graph-bar`,
    `.panel.timeline .timeline-filters-header .filter-checkbox-filter.filter-checkbox-filter-${name} .checkbox-filter-checkbox`,
    `.popover .timeline-${name}`,
    `.timeline-details-view .timeline-${name}`,
    `.timeline-category-${name} .timeline-tree-icon`,
  ];
  const fill = `linear-gradient(${fillColorStop0}, ${fillColorStop1} 25%, ${fillColorStop1})`;
  return `${selectors.join(', ')} { background-image: ${fill}; border-color: ${borderColor}; }`;
}
