import './record-rows.css';
import { containsEventPoint, createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { type DomChangeRecord, highlightSearchResult } from '../../ui/text/highlighting.ts';
import type { TimelineRecord } from '../presentation/timeline-record.ts';
import { expandOffset, rowHeight } from './metrics.ts';
import type { BarPosition, TimelineCalculator } from './timeline-calculator.ts';

/** What a click on a row asks for. */
export interface RowActions {
  select(record: TimelineRecord): void;
  setCollapsed(record: TimelineRecord, collapsed: boolean): void;
}

/** One line of the list: a record's name in the left column and its bars in the right. It is reused for others. */
export class RecordRow {
  /** Set by `update`, which comes before everything else. */
  record!: TimelineRecord;
  readonly listRow = new TimelineRecordListRow();
  readonly graphRow: TimelineRecordGraphRow;

  /** A bracket reaches over several rows, so it lies in a container of its own. */
  constructor(graphContainer: Element, actions: RowActions) {
    this.graphRow = new TimelineRecordGraphRow(graphContainer);
    const toggle = () => actions.setCollapsed(this.record, !this.record.collapsed);

    this.listRow.element.addEventListener('click', () => actions.select(this.record));
    this.listRow.expandArrowElement.addEventListener('click', event => {
      toggle();
      consume(event, true);
    });
    this.graphRow.element.addEventListener('click', event => {
      // Toggling draws the list anew, and may give this row another record.
      const { record } = this;
      if (containsEventPoint(this.graphRow.bracket.arrowElement, event)) toggle();
      actions.select(record);
    });
    for (const { element } of [this.listRow, this.graphRow]) {
      element.addEventListener('mouseover', () => this.renderAsHovered(true));
      element.addEventListener('mouseout', () => this.renderAsHovered(false));
    }
  }

  /** `index` is the record's place in the whole list. */
  update(record: TimelineRecord, calculator: TimelineCalculator, index: number): void {
    const staysHovered = record === this.record && this.listRow.element.classList.contains('hovered');
    this.record = record;
    this.listRow.update(record);
    this.graphRow.update(record, calculator, index);
    this.renderAsHovered(staysHovered);
  }

  renderAsHovered(hovered: boolean): void {
    this._toggleClass('hovered', hovered);
  }

  renderAsSelected(selected: boolean): void {
    this._toggleClass('selected', selected);
  }

  dispose(): void {
    this.listRow.element.remove();
    this.graphRow.element.remove();
    this.graphRow.bracket.dispose();
  }

  private _toggleClass(className: string, isSet: boolean): void {
    for (const { element } of [this.listRow, this.graphRow]) element.classList.toggle(className, isSet);
  }
}

export class TimelineRecordListRow {
  readonly element = document.createElement('div');
  private readonly _warningElement = createChild(this.element, 'div', 'timeline-tree-item-warning hidden');
  readonly expandArrowElement = createChild(this.element, 'div', 'timeline-tree-item-expand-arrow');
  private readonly _typeElement: HTMLElement;
  private readonly _dataElement: HTMLElement;

  constructor() {
    createChild(this.element, 'span', 'timeline-tree-icon');
    this._typeElement = createChild(this.element, 'span', 'type');
    this._dataElement = createChild(this.element, 'span', 'data dimmed');
  }

  /** Tests what the record's row reads, whether or not it was ever drawn. */
  static testContentMatching(record: TimelineRecord, regExp: RegExp): boolean {
    const details = record.detailsText();
    return regExp.test(details ? `${record.title} ${details}` : record.title);
  }

  update(record: TimelineRecord): void {
    this.element.className = rowClasses('timeline-tree-item', record);
    this.element.style.paddingLeft = `${indentation(record)}px`;
    if (this._typeElement.textContent !== record.title) this._typeElement.textContent = record.title;
    const details = record.detailsNode();
    // A link that is put in anew between press and release gets no click.
    if (!details) this._dataElement.replaceChildren();
    else if (details !== this._dataElement.firstChild) this._dataElement.replaceChildren(details);

    const [own, below] = [record.hasWarnings(), record.childHasWarnings()];
    this._warningElement.classList.toggle('hidden', !own && !below);
    this._warningElement.classList.toggle('timeline-tree-item-child-warning', below && !own);
    this.expandArrowElement.classList.toggle('parent', record.children.length > 0);
    this.expandArrowElement.classList.toggle('expanded', record.visibleChildrenCount > 0);
  }

  /** Marks the first match, and notes in the list what it has changed for that. */
  highlight(regExp: RegExp, domChanges: DomChangeRecord[]): void {
    const match = regExp.exec(this.element.textContent);
    if (match) highlightSearchResult(this.element, match.index, match[0].length, domChanges);
  }
}

/** In px. From the seventh level on the steps shrink, so that deep calls keep room for their names. */
function indentation(record: TimelineRecord): number {
  let padding = 5;
  let step = -3;
  for (let ancestor = record.parent?.parent; ancestor; ancestor = ancestor.parent)
    padding += 12 / Math.max(1, step++);
  return padding;
}

export class TimelineRecordGraphRow {
  readonly element = document.createElement('div');
  readonly bracket: TimelineExpandableElement;
  private readonly _barArea = createChild(this.element, 'div', 'timeline-graph-bar-area');
  private readonly _childrenBar = createChild(this._barArea, 'div', 'timeline-graph-bar with-children');
  private readonly _cpuBar = createChild(this._barArea, 'div', 'timeline-graph-bar cpu');
  private readonly _ownBar = createChild(this._barArea, 'div', 'timeline-graph-bar');

  constructor(graphContainer: Element) {
    this.bracket = new TimelineExpandableElement(graphContainer);
  }

  update(record: TimelineRecord, calculator: TimelineCalculator, index: number): void {
    this.element.className = rowClasses('timeline-graph-side', record);
    const position = calculator.computeBarGraphWindowPosition(record);
    placeBar(this._childrenBar, position.left, position.widthWithChildren);
    placeBar(this._cpuBar, position.left, position.cpuWidth);
    placeBar(this._ownBar, position.left, position.width);
    this.bracket.update(record, index, position);
  }
}

export function placeBar({ style }: HTMLElement, left: number, width: number): void {
  style.left = `${left}px`;
  style.width = `${width}px`;
}

function rowClasses(kind: string, record: TimelineRecord): string {
  return `${kind} timeline-category-${record.category.name}${record.isBackground ? ' background' : ''}`;
}

/** The arrow before a record's bars, and the line from there along the rows of its descendants. */
export class TimelineExpandableElement {
  private readonly _element = createElementWithClass('div', 'timeline-expandable');
  readonly arrowElement: HTMLElement;

  constructor(container: Element) {
    createChild(this._element, 'div', 'timeline-expandable-left');
    this.arrowElement = createChild(this._element, 'div', 'timeline-expandable-arrow');
    container.append(this._element);
  }

  update(record: TimelineRecord, index: number, { left, width }: BarPosition): void {
    const { classList, style } = this._element;
    const isShown = record.visibleChildrenCount > 0 || record.expandable;
    classList.toggle('hidden', !isShown);
    if (!isShown) return;
    classList.toggle('timeline-expandable-collapsed', record.collapsed);
    classList.toggle('timeline-expandable-expanded', !record.collapsed);
    style.top = `${index * rowHeight}px`;
    style.height = `${(record.collapsed ? 1 : record.visibleChildrenCount + 1) * rowHeight}px`;
    placeBar(this._element, left - expandOffset, Math.max(12, width + 25));
  }

  dispose(): void {
    this._element.remove();
  }
}
