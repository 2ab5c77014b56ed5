import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { Piece } from '../../foundation/piece.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { PopoverHelper } from '../../ui/dialogs/popover-helper.ts';
import { Linkifier } from '../../ui/link/linkifier.ts';
import type { NetworkDataGridNode } from './rows/network-data-grid-node.ts';

/** Comes with the details of a request, or when the first bar is pointed at. */
const timingPiece = new Piece(() => import('../detail/request-timing-view.ts'));

/** Short, since people run the pointer along the bars. In milliseconds. */
const hoverDelay = 100;

/** The list's popovers: where a request's time went, and which calls led to it. */
export class RequestPopovers {
  private _isAllowed = true;
  /** The row that the popover belongs to. */
  private _row?: NetworkDataGridNode;
  /** Ends the updates of the popover that was last filled with times. */
  private _unfollow?: () => void;
  private readonly _linkifier = new Linkifier();
  private readonly _helper: PopoverHelper<HTMLElement>;

  constructor(
    element: HTMLElement,
    private readonly _rowOf: (element: Element) => NetworkDataGridNode | undefined,
  ) {
    this._helper = new PopoverHelper<HTMLElement>(
      element,
      hovered => this._anchorAt(hovered),
      (anchor, popover) => {
        this._row = this._rowOf(anchor);
        if (!this._row) return;
        const { request } = this._row;
        if (!anchor.closest('.network-graph-side')) {
          popover.show(createStackTable(request, this._linkifier), anchor);
          return;
        }
        timingPiece.use(({ RequestTimingView }) => {
          if (popover.disposed) return;
          const show = () => popover.show(RequestTimingView.createTimingTable(request), anchor);
          show();
          request.addEventListener('FinishedLoading', show);
          this._unfollow = () => request.removeEventListener('FinishedLoading', show);
        });
      },
      () => {
        this._linkifier.reset();
        this._unfollow?.();
      },
    );
    this._helper.setTimeout(hoverDelay);
  }

  set isAllowed(isAllowed: boolean) {
    this._isAllowed = isAllowed;
    if (!isAllowed) this.hide();
  }

  hide(): void {
    this._helper.hidePopover();
  }

  /** A popover has nothing to point at when its row has left the page. */
  rowLeft(row: NetworkDataGridNode): void {
    if (row === this._row) this.hide();
  }

  private _anchorAt(hovered: Element): HTMLElement | undefined {
    if (!this._isAllowed) return undefined;
    const bar = hovered.closest<HTMLElement>('.network-graph-bar, .network-graph-label');
    if (bar && this._rowOf(bar)?.request.timing) return bar;
    return hovered.closest<HTMLElement>('.network-script-initiated') ?? undefined;
  }
}

/** The calls that led to the request, the innermost first. */
function createStackTable({ initiator }: NetworkRequest, linkifier: Linkifier): HTMLTableElement {
  const table = createElementWithClass('table', 'network-stack-trace');
  for (const { functionName, url, lineNumber, columnNumber } of initiator?.stackTrace ?? []) {
    const row = createChild(table, 'tr');
    createChild(row, 'td').textContent = functionName || UIString('(anonymous function)');
    createChild(row, 'td').textContent = ' @ ';
    createChild(row, 'td').append(linkifier.linkifyLocation(url, lineNumber - 1, columnNumber - 1));
  }
  return table;
}
