import './record-list.css';
import { createChild } from '../../foundation/page/elements.ts';
import { constrain } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { TimelineGrid } from '../../grids/time/timeline-grid.ts';
import { SidebarPosition, SidebarView } from '../../ui/view/sidebar/sidebar-view.ts';
import { ViewWithResizeCallback } from '../../ui/view/view.ts';
import type { TimelinePresentationModel } from '../presentation/presentation-model.ts';
import type { TimelineRecord } from '../presentation/timeline-record.ts';
import { headerHeight, rowHeight } from './metrics.ts';
import { RecordRow, type RowActions, TimelineExpandableElement } from './record-rows.ts';
import type { TimelineCalculator } from './timeline-calculator.ts';

export interface RecordListDelegate extends RowActions {
  /** Other rows have come into view: time to `draw`. */
  rowsInViewChanged(): void;
  /** The list has been measured anew: time to `draw`. */
  resized(): void;
}

/** Width of the names until the user drags it, in px: "Animation Frame Fired" and its place fit in. */
const defaultNamesWidth = 260;

/** Of either column, in px. */
const leastColumnWidth = 100;

/** The records that pass the filters, as names beside bars. Only the rows in view have elements. */
export class RecordList {
  /** Its element scrolls both columns. */
  readonly view = new SidebarView(SidebarPosition.Start, 'timeline-split', defaultNamesWidth);
  readonly grid = new TimelineGrid();

  private readonly _container = this.view.element;
  private readonly _namesElement: HTMLElement;
  private readonly _graphRowsElement = createChild(this.grid.itemsGraphsElement, 'div');
  private readonly _orphanBracketsElement = createChild(this.grid.itemsGraphsElement, 'div');
  private readonly _rows: RecordRow[] = [];
  /** The place of the first row in the whole list. */
  private _firstIndex = 0;
  private _selectedRecord?: TimelineRecord;

  // In px, kept so that drawing reads no layout.
  private _scrollTop = 0;
  private _height = 0;
  private _barsWidth = 0;

  constructor(
    private readonly _presentationModel: TimelinePresentationModel,
    private readonly _calculator: TimelineCalculator,
    private readonly _delegate: RecordListDelegate,
  ) {
    this._container.classList.add('timeline-records');
    this._container.tabIndex = 0;
    this._container.addEventListener('scroll', () => this._onScroll());
    this.view.setSidebarElementConstraints(leastColumnWidth);
    this.view.setMainElementConstraints(leastColumnWidth);

    const { sidebarElement, mainElement } = this.view;
    createChild(sidebarElement, 'div', 'timeline-records-title').textContent = UIString('RECORDS');
    this._namesElement = createChild(sidebarElement, 'div', 'timeline-records-list');

    this.grid.itemsGraphsElement.id = 'timeline-graphs';
    this._orphanBracketsElement.id = 'orphan-expand-elements';
    const bars = new ViewWithResizeCallback(() => this._onResize());
    bars.element.classList.add('fill');
    bars.element.append(this.grid.element);
    bars.show(mainElement);
  }

  /** In px. */
  get barsWidth(): number {
    return this._barsWidth;
  }

  get rowsPerPage(): number {
    return Math.floor(this._height / rowHeight);
  }

  get selectedRecord(): TimelineRecord | undefined {
    return this._selectedRecord;
  }

  set selectedRecord(record: TimelineRecord | undefined) {
    this._selectedRecord = record;
    for (const row of this._rows) row.renderAsSelected(row.record === record);
  }

  endHover(): void {
    for (const row of this._rows) row.renderAsHovered(false);
  }

  /** None for a record that is not drawn now. */
  rowOf(record: TimelineRecord): RecordRow | undefined {
    return this._rows.find(row => row.record === record);
  }

  /** The record whose name the node is a part of. */
  recordNamedBy(node: Node): TimelineRecord | undefined {
    return this._rows.find(row => row.listRow.element.contains(node))?.record;
  }

  /**
   * Once there are more records than fit: the first in view, unless that is the first of all, and the last
   * that shows whole.
   */
  screenful(): { first?: TimelineRecord; last: TimelineRecord } | undefined {
    const records = this._presentationModel.filteredRecords();
    const end = Math.max(0, Math.floor((this._scrollTop + this._height - headerHeight) / rowHeight));
    if (records.length <= end) return undefined;
    const [start] = this._rangeInView(records.length);
    return { first: start > 0 ? records[start] : undefined, last: records[Math.max(0, end - 1)] };
  }

  /** Returns how many rows the whole list has. */
  draw(): number {
    const records = this._presentationModel.filteredRecords();
    const totalHeight = Math.max(this._height, headerHeight + records.length * rowHeight);
    this._setTotalHeight(totalHeight);
    // The browser follows by itself when the list has become shorter.
    this._scrollTop = Math.min(this._scrollTop, totalHeight - this._height);
    this.grid.setScrollAndDividerTop(this._scrollTop);

    const [start, end] = this._rangeInView(records.length);
    for (const { style } of [this._namesElement, this._graphRowsElement])
      style.paddingTop = `${start * rowHeight}px`;
    this._recycleRows(start);
    this._setRowCount(end - start);
    this._rows.forEach((row, offset) => {
      row.update(records[start + offset], this._calculator, start + offset);
      row.renderAsSelected(row.record === this._selectedRecord);
    });
    this._drawOrphanBrackets(records, start);
    return records.length;
  }

  /** Lets go of every record at once, also while the list is hidden. */
  reset(): void {
    this._selectedRecord = undefined;
    this._setRowCount(0);
    this._setTotalHeight(0);
    this._container.scrollTop = this._scrollTop = 0;
  }

  /** Opens what is closed above the record, and scrolls as little as shows its row. */
  reveal(record: TimelineRecord): void {
    let hasOpened = false;
    for (let ancestor = record.parent; ancestor?.parent; ancestor = ancestor.parent) {
      hasOpened ||= ancestor.collapsed;
      ancestor.collapsed = false;
    }
    if (hasOpened) {
      this._presentationModel.invalidateFilteredRecords();
      this._delegate.rowsInViewChanged();
    }
    const offset = this._presentationModel.filteredRecords().indexOf(record) * rowHeight;
    const leastScrollTop = offset + headerHeight + rowHeight - this._height;
    this.scrollTo(Math.min(offset, Math.max(this._scrollTop, leastScrollTop)));
  }

  scrollByPage(direction: 1 | -1): void {
    this.scrollTo(this._scrollTop + direction * this.rowsPerPage * rowHeight);
  }

  /** Goes as far as there are rows, and has them drawn at once. */
  scrollTo(scrollTop: number): void {
    if (scrollTop === this._scrollTop) return;
    this._container.scrollTop = scrollTop;
    this._onScroll();
  }

  private _onScroll(): void {
    const { scrollTop } = this._container;
    if (scrollTop === this._scrollTop) return;
    this._scrollTop = scrollTop;
    this._delegate.rowsInViewChanged();
  }

  private _onResize(): void {
    this._barsWidth = this._graphRowsElement.offsetWidth;
    this._height = this._container.clientHeight;
    this._scrollTop = this._container.scrollTop;
    this._delegate.resized();
  }

  /** The end is not included. */
  private _rangeInView(count: number): [start: number, end: number] {
    const first = Math.floor((this._scrollTop - headerHeight) / rowHeight);
    const start = constrain(first, 0, Math.max(0, count - 1));
    return [start, constrain(Math.ceil((this._scrollTop + this._height) / rowHeight), start, count)];
  }

  private _setTotalHeight(height: number): void {
    const { view } = this;
    for (const { style } of [view.sidebarElement, view.mainElement, view.resizerElement()])
      style.height = `${height}px`;
  }

  /** The rows that have scrolled out at one end come in at the other, so that the rest keep their records. */
  private _recycleRows(firstIndex: number): void {
    const shift = firstIndex - this._firstIndex;
    this._firstIndex = firstIndex;
    if (!shift || Math.abs(shift) >= this._rows.length) return;
    const moved = shift > 0 ? this._rows.splice(0, shift) : this._rows.splice(shift);
    const end = shift > 0 ? 'append' : 'prepend';
    this._rows.splice(shift > 0 ? this._rows.length : 0, 0, ...moved);
    this._namesElement[end](...moved.map(row => row.listRow.element));
    this._graphRowsElement[end](...moved.map(row => row.graphRow.element));
  }

  private _setRowCount(count: number): void {
    for (const row of this._rows.splice(count)) row.dispose();
    while (this._rows.length < count) {
      const row = new RecordRow(this.grid.itemsGraphsElement, this._delegate);
      this._namesElement.append(row.listRow.element);
      this._graphRowsElement.append(row.graphRow.element);
      this._rows.push(row);
    }
  }

  /** Of the records above the view whose descendants reach into it. */
  private _drawOrphanBrackets(records: readonly TimelineRecord[], start: number): void {
    this._orphanBracketsElement.replaceChildren();
    for (let index = start - 1; index >= 0; --index) {
      const record = records[index];
      if (index + record.visibleChildrenCount >= start) {
        const position = this._calculator.computeBarGraphWindowPosition(record);
        new TimelineExpandableElement(this._orphanBracketsElement).update(record, index, position);
      }
      // No bracket reaches past a record of the top level.
      if (record.parent?.isRoot()) return;
    }
  }
}
