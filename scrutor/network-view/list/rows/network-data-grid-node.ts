import { enableStyleClass, removeMatchingStyleClasses } from '../../../foundation/page/elements.ts';
import { UserActionNames } from '../../../foundation/user-metrics.ts';
import { notifications } from '../../../foundation/velsor-object.ts';
import { columnOf, DataGridNode, type GridData } from '../../../grids/table/data-grid-node.ts';
import type { NetworkRequest } from '../../../network/request/network-request.ts';
import type { Linkifier } from '../../../ui/link/linkifier.ts';
import type { NetworkLogView } from '../network-log-view.ts';
import { type RequestColumn, requestColumns } from '../request-columns.ts';
import type { NetworkTimeCalculator } from '../waterfall/calculators.ts';
import { WaterfallBar } from '../waterfall/waterfall-bar.ts';
import { markShort, textToCopy, writeName } from './cells.ts';

/** Rows read their request; the grid's data has nothing to add. */
const noData: GridData = {};

/** In which rows that are not in the page write what is copied of them. */
const spareCells = new Map<RequestColumn, HTMLElement>();

/**
 * A request in the list. There are as many rows as requests, so a row holds next to nothing while it is out
 * of view; its cells are written when it comes into the page.
 */
export class NetworkDataGridNode extends DataGridNode {
  /** For the search: the pattern of the last one that has found the row. */
  foundBy: RegExp | undefined = undefined;
  private _bar: WaterfallBar | undefined = undefined;
  /** Only while the row is in the page with a link to a script. */
  private _linkifier: Linkifier | undefined = undefined;

  constructor(
    private readonly _parentView: NetworkLogView,
    readonly request: NetworkRequest,
    /** The request's place among those of the list. */
    readonly number: number,
  ) {
    super(noData);
  }

  override get selectable(): boolean {
    return this._parentView._allowRequestSelection && !this.isFilteredOut();
  }

  override isFilteredOut(): boolean {
    return this._parentView.filters.hides(this.number);
  }

  /** A number that orders rows as their names do, so that no texts are compared. */
  get rankOfName(): number {
    return this._parentView.facts.rankOfName(this.number);
  }

  /** None while neither the search nor the filter has something to show in the row. */
  get patternToMark(): RegExp | undefined {
    return this._parentView.patternToMark(this);
  }

  override createCell(columnIdentifier: string): HTMLTableCellElement {
    const cell = this.createTD(columnIdentifier);
    if (columnIdentifier === 'timeline') {
      this._bar = new WaterfallBar();
      cell.append(this._bar.element);
    } else {
      cell.append(document.createElement('div'));
    }
    return cell;
  }

  protected override cellTextToCopy(columnIdentifier: string): string {
    const column = requestColumns.get(columnIdentifier);
    // The waterfall has no text.
    if (!column) return '';
    const { useLargeRows } = this._parentView;
    const cell = this.cellInPage(columnIdentifier)?.firstElementChild;
    if (cell) return textToCopy(cell, useLargeRows);
    // Its cell would also fetch the small picture.
    if (columnIdentifier === 'name')
      return useLargeRows ? `${this.request.name()} ${this.request.path()}` : this.request.name();
    let spare = spareCells.get(column);
    if (!spare) {
      spare = document.createElement('div');
      spareCells.set(column, spare);
    }
    column.write(spare, this);
    this.replaceLinkifier(undefined);
    return textToCopy(spare, useLargeRows);
  }

  /** All rows of the list have the same cells. */
  override takeCells({ _bar }: NetworkDataGridNode): boolean {
    this._bar = _bar;
    return true;
  }

  override wasAttached(): void {
    this._parentView.rowEntered(this);
    this.refreshRequest();
    this.refreshGraph(this._parentView.calculator);
  }

  override wasDetached(): void {
    this._parentView.rowLeft(this);
    this._bar = undefined;
    this.replaceLinkifier(undefined);
  }

  /** For the cell with a script's link: takes what keeps the link up to date, and ends what did so before. */
  replaceLinkifier(linkifier: Linkifier | undefined): void {
    this._linkifier?.reset();
    this._linkifier = linkifier;
  }

  /** Writes the cells again, if there are any. */
  refreshRequest(): void {
    const element = this._element;
    if (!element) return;
    const { request } = this;
    for (const cell of element.cells) {
      const column = requestColumns.get(columnOf(cell) ?? '');
      if (!column) continue;
      const content = cell.firstElementChild as HTMLElement;
      column.write(content, this);
      markShort(content, this.dataGrid!.columns.get(column.id)!.textPixels);
    }
    element.classList.add('network-item');
    enableStyleClass(element, 'network-error-row', request.failed || request.hasErrorStatusCode);
    const typeClass = `network-type-${request.type.name()}`;
    if (!element.classList.contains(typeClass)) {
      removeMatchingStyleClasses(element, 'network-type-\\w+');
      element.classList.add(typeClass);
    }
  }

  refreshGraph(calculator: NetworkTimeCalculator): void {
    this._bar?.show(this.request, calculator);
  }

  /** To be called when the search or the filter looks for something else. */
  refreshMarks(): void {
    // The name is the first column, and always visible.
    const cell = this._element?.cells[0]?.firstElementChild as HTMLElement | undefined;
    if (cell) writeName(cell, this);
  }

  /** Has the request's details shown, also when the row is selected already. */
  override select(supressSelectedEvent?: boolean): void {
    this._parentView.dispatchEventToListeners('RequestSelected', this.request);
    super.select(supressSelectedEvent);
    const action = UserActionNames.NetworkRequestSelected;
    notifications.dispatchEventToListeners('UserAction', { action, url: this.request.url });
  }
}
