/*
 * Lists the frames of one request's WebSocket in a table and follows them while the tab is shown.
 * `refresh` compares the request's frames with the rows at hand, drops rows whose frames have gone
 * and puts new ones on top. It runs on showing, and then on a timer that updates of the request
 * start. `_rows` ties each frame object to its row and has to match what is in the grid.
 */
import './resource-websocket-frame-view.css';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { VelsorEvent } from '../../foundation/velsor-object.ts';
import { DataGrid, readingRowHeight } from '../../grids/table/data-grid.ts';
import { DataGridNode } from '../../grids/table/data-grid-node.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { menuTitle } from '../../host/platform.ts';
import { base64ToSize } from '../../network/body/body.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import type { WebSocketFrame, WebSocketFrameError } from '../../network/request/request-payloads.ts';
import type { ContextMenu } from '../../ui/menu/context-menu.ts';
import { RequestView } from './request-view.ts';
import { type SearchedRow, tableRows } from './search/searched-rows.ts';

type Entry = WebSocketFrame | WebSocketFrameError;

/** In ms. Busy sockets send hundreds of frames a second, and nobody reads that fast. */
const followInterval = 500;

/** In characters: more than a row has room for. A frame may hold megabytes. */
const maxTextLength = 999;

/** What went over a WebSocket, the newest first. */
export class ResourceWebSocketFrameView extends RequestView {
  /** Of RFC 6455. */
  static readonly OpCodes = {
    ContinuationFrame: 0,
    TextFrame: 1,
    BinaryFrame: 2,
    ConnectionCloseFrame: 8,
    PingFrame: 9,
    PongFrame: 10,
  } as const;

  private readonly _dataGrid: DataGrid;
  private readonly _rows = new Map<Entry, FrameRow>();
  /**
   * Set only while a refresh is due, which is how `_onRequestUpdated` knows that one is coming.
   */
  private _followTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(request: NetworkRequest) {
    super(request);
    this.element.classList.add('resource-websocket');
    // `lastSecond` is declared below the class. That works here because a view is made only after
    // the module has run; a static field could not read it yet.
    this._dataGrid = new DataGrid(
      [
        { id: 'direction', weight: 1, wholeTexts: ['↑', '↓'] },
        { id: 'data', title: UIString('Data'), weight: 64, longText: true, maxTextLength },
        { id: 'length', title: UIString('Length'), weight: 14, align: 'right', wholeTexts: ['9999999'] },
        { id: 'time', title: UIString('Time'), weight: 22, wholeTexts: [timeText(lastSecond)] },
      ],
      undefined,
      undefined,
      undefined,
      (contextMenu, row) => this._onContextMenu(contextMenu, row as FrameRow),
    );
    this._dataGrid.rowHeight = readingRowHeight;
    this._dataGrid.setName('resourceWebSocketFrameView');
    this._dataGrid.show(this.element);
  }

  override wasShown(): void {
    // Catches up with frames that came while nothing listened.
    this.refresh();
    Velsor.networkManager.addEventListener('RequestUpdated', this._onRequestUpdated, this);
  }

  override willHide(): void {
    Velsor.networkManager.removeEventListener('RequestUpdated', this._onRequestUpdated, this);
    clearTimeout(this._followTimer);
    // Left set, it would make `_onRequestUpdated` wait for a timer that no longer runs, and the
    // tab would not follow when shown again.
    this._followTimer = undefined;
  }

  override searchedRows(): Iterable<SearchedRow> {
    // The nodes serve the search as identities. Since `refresh` keeps them, the current match can
    // stay current while new rows push it down.
    return tableRows(this._dataGrid);
  }

  /** Rows of frames that are still there stay: somebody may be reading or selecting them. */
  refresh(): void {
    const { rootNode } = this._dataGrid;
    const frames = new Set(this.request.frames);
    for (const [frame, row] of this._rows) {
      if (frames.has(frame)) continue;
      rootNode.removeChild(row);
      this._rows.delete(frame);
    }
    // The frames come oldest first, so that inserting each at 0 leaves the newest on top: 95, then
    // 96 gives 96, 95.
    for (const frame of frames) if (!this._rows.has(frame)) this.appendFrame(frame, 0);
    this.dispatchEventToListeners('TextChanged');
  }

  /** Adds its row below all others, or at the given place. */
  appendFrame(frame: Entry, place = this._rows.size): void {
    // The frame must not have a row yet: a second one would replace the first in `_rows`, and
    // `refresh` could no longer remove that one from the grid.
    const row = new FrameRow(frame);
    this._dataGrid.rootNode.insertChild(row, place);
    this._rows.set(frame, row);
  }

  private _onRequestUpdated({ data: request }: VelsorEvent<NetworkRequest>): void {
    if (request !== this.request || this._followTimer !== undefined) return;
    // Updates during the wait neither add a timer nor put this one off, or a busy socket might
    // never be drawn. They are not lost, since `refresh` reads the frames when it runs.
    this._followTimer = setTimeout(() => {
      this._followTimer = undefined;
      this.refresh();
    }, followInterval);
  }

  private _onContextMenu(contextMenu: ContextMenu, row: FrameRow): void {
    contextMenu.appendItem(menuTitle('Copy Message', 'Copy message'), () => this._copyMessage(row));
  }

  private _copyMessage(row: FrameRow): void {
    // The cell's text is cut at `maxTextLength`, the row's message is not. For a frame without
    // text this is its description, such as "Ping Frame (Opcode 9, mask)".
    ScrutorFrontendHost.copyText(row.message);
  }
}

/** Of a day: no time takes more room. */
const lastSecond = new Date(2000, 0, 1, 23, 59, 59).getTime() / 1000;

function timeText(time: number): string {
  return new Date(time * 1000).toLocaleTimeString();
}

class FrameRow extends DataGridNode {
  /** What the row says, in full length. */
  readonly message: string;

  constructor(frame: Entry) {
    const { message, length, kind } = describe(frame);
    // A time of 0 leaves the cell empty instead of showing a moment in 1970.
    const time = frame.time > 0 ? timeText(frame.time) : '';
    super({ direction: directionOf(frame), data: message, length: String(length), time });
    this.message = message;
    if (kind) this.setRowClass(`resource-websocket-row-${kind}`, true);
  }
}

/** As text, so that it is copied too. */
function directionOf(frame: Entry): string {
  if ('errorMessage' in frame) return '';
  return frame.sent ? '↑' : '↓';
}

/**
 * Read while the module loads, so that this has to stand below the class.
 */
const { OpCodes } = ResourceWebSocketFrameView;
const opCodeNames = new Map<number, string>([
  [OpCodes.ContinuationFrame, UIString('Continuation Frame')],
  [OpCodes.BinaryFrame, UIString('Binary Frame')],
  [OpCodes.ConnectionCloseFrame, UIString('Connection Close Frame')],
  [OpCodes.PingFrame, UIString('Ping Frame')],
  [OpCodes.PongFrame, UIString('Pong Frame')],
]);

/** The length is that of the payload, which only text frames show. That of binary ones came as base64. */
function describe(frame: Entry): { message: string; length: number; kind?: string } {
  if ('errorMessage' in frame) {
    return { message: frame.errorMessage, length: frame.errorMessage.length, kind: 'error' };
  }
  const { opcode, mask, payloadData, sent } = frame;
  const { length } = payloadData;
  if (opcode === OpCodes.TextFrame) {
    // Received text gets no kind, and so its row gets no class.
    return { message: payloadData, length, kind: sent && 'outcoming' };
  }
  // An opcode without a name still gets its row: 3 gives " (Opcode 3)". Text frames need no entry
  // in the map, as they have returned above.
  const name = opCodeNames.get(opcode) ?? '';
  const message = UIString('%s (Opcode %d%s)', name, opcode, mask ? UIString(', mask') : '');
  // Eight characters of base64, two of them padding, hold 8 / 4 * 3 - 2 = 4 bytes.
  const isBinary = opcode === OpCodes.BinaryFrame;
  return { message, length: isBinary ? base64ToSize(payloadData) : length, kind: 'opcode' };
}
