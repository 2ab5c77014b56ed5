/*
 * Checks the WebSocket tab by what its rows show, without a real socket. Frames are put into a
 * fresh, unfinished request, the view is shown alone in the page, and then the drawn rows or the
 * grid's nodes are read. The tests cover the texts for each kind of frame, the copying of a
 * message that is cut on screen, and the timing of refreshes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { startModels } from '../../network/testing.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import { ResourceWebSocketFrameView } from './resource-websocket-frame-view.ts';
import { requestWith, showAlone } from './testing.ts';

let request: NetworkRequest;

beforeEach(() => {
  startModels();
  request = requestWith({ type: resourceTypes.WebSocket, finished: false });
});

// The spies sit on shared objects such as `ContextMenu.prototype`, and the fake clock is global,
// so that neither may outlive its test.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const frame = (opcode: number, payloadData: string, mask = false) => ({ opcode, payloadData, mask });

function show() {
  const view = showAlone(new ResourceWebSocketFrameView(request));
  view['_dataGrid'].writePage();
  const grid = view.element.querySelector('.data-grid')!;
  return { view, rows: () => [...grid.querySelectorAll<HTMLTableRowElement>('.data tr.revealed')] };
}

test('a row says what went over the socket', () => {
  request.addFrame(frame(1, 'hello'), 1, true);
  request.addFrame(frame(1, '<i>hi</i>'), 1, false);
  request.addFrame(frame(9, '', true), 1, true);
  request.addFrame(frame(2, 'AAEC/w=='), 1, false);
  request.addFrame(frame(3, 'x'), 1, false);
  request.addFrameError('too long', 1);
  const { rows } = show();
  const texts = rows().map(({ cells, className }) => [
    cells[0].textContent,
    cells[1].textContent,
    cells[2].textContent,
    /row-(\w+)/.exec(className)?.[1],
  ]);
  // Last added, first listed. The binary frame counts its decoded bytes, not its eight characters
  // of base64. Opcode 3 has no name, which leaves the blank in front. The markup stays text, so
  // that all of its 9 characters are there.
  expect(texts).toEqual([
    ['', 'too long', '8', 'error'],
    ['↓', ' (Opcode 3)', '1', 'opcode'],
    ['↓', 'Binary Frame (Opcode 2)', '4', 'opcode'],
    ['↑', 'Ping Frame (Opcode 9, mask)', '0', 'opcode'],
    ['↓', '<i>hi</i>', '9', undefined],
    ['↑', 'hello', '5', 'outcoming'],
  ]);
});

test('a long message is copied whole', () => {
  const message = 'x'.repeat(50_000);
  request.addFrame(frame(1, message), 1, false);
  const copyText = vi.spyOn(ScrutorFrontendHost, 'copyText').mockImplementation(() => {});
  // Runs the wanted handler as soon as its item is appended, so that opening the menu is the same
  // as choosing from it.
  vi.spyOn(ContextMenu.prototype, 'appendItem').mockImplementation((label, handler) => {
    if (label === 'Copy Message') handler!();
    return undefined as never;
  });
  const { rows } = show();
  const [row] = rows();
  const shown = `${'x'.repeat(999)}…`;
  expect(row.cells[1].firstChild).toMatchObject({ textContent: shown, title: shown });
  row.cells[1].dispatchEvent(new MouseEvent('contextmenu', { bubbles: true }));
  expect(copyText).toHaveBeenCalledExactlyOnceWith(message);
});

test('follows a busy socket twice a second, and keeps the rows that are still there', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  for (let index = 0; index < 95; index++) request.addFrame(frame(1, String(index)), 1, false);
  const { view } = show();
  // Only now, so that the refresh on showing is not counted.
  const refresh = vi.spyOn(view, 'refresh');
  const grid = view['_dataGrid'];
  const rowOf94 = grid.rootNode.children[0];
  for (let index = 95; index < 105; index++) {
    request.addFrame(frame(1, String(index)), 1, false);
    Velsor.networkManager.dispatchEventToListeners('RequestUpdated', request);
  }
  // The first of the ten updates started the timer and the others did not move it: nothing at 499
  // ms, one refresh at 500.
  vi.advanceTimersByTime(499);
  expect(refresh).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(refresh).toHaveBeenCalledOnce();
  const { children } = grid.rootNode;
  expect(children.map(({ data }) => Number(data.data))).toEqual(
    Array.from({ length: 95 }, (_, i) => 104 - i),
  );
  // 104 - 94 = 10: the very same row object has moved down by the ten new ones.
  expect(children[10]).toBe(rowOf94);

  // Starts another timer, which detaching must end: after twice the interval the count is still
  // one.
  Velsor.networkManager.dispatchEventToListeners('RequestUpdated', request);
  view.detach();
  vi.advanceTimersByTime(1000);
  expect(refresh).toHaveBeenCalledOnce();
});
