import '../../scrutor/ui/theme.css';
import '../../scrutor/ui/base.css';
import '../../scrutor/ui/icons.css';
import { settings } from '../../scrutor/foundation/settings/settings.ts';
import type { NetworkRequest } from '../../scrutor/network/request/network-request.ts';
import { NetworkItemView } from '../../scrutor/network-view/detail/network-item-view.ts';
import { requestWith, showAlone } from '../../scrutor/network-view/detail/testing.ts';
import { ScrutorBackend } from '../../scrutor/protocol/client.ts';
import { codeViewPiece } from '../../scrutor/source-view/code-view.ts';
import { frameCost } from '../frame-cost.ts';

const rounds = 5;

/** Milliseconds for each step to the last item of an array of numbers, ten characters each. */
export async function openArray(count: number) {
  await new Promise(arrived => codeViewPiece.use(arrived));
  // For a million items this is 100,999,999. Starting at 1e8 keeps each number at nine digits, ten
  // characters with its comma.
  const last = 1e8 + count - 1;
  const body = JSON.stringify({ items: Array.from({ length: count }, (_, index) => 1e8 + index) });
  const request = requestWith({ mimeType: 'application/json' });
  await fetchBody(request, body);

  const parse = await frameCost(() => JSON.parse(body), rounds);
  const headers = await frameCost(() => open(request, 'headers'), rounds);
  const preview = await frameCost(() => open(request, 'preview'), rounds);
  let expand = 0;
  // Each pass opens the last row that can be opened, until the text of the last item is there. If
  // that row is open already, a click would only close it, so the loop fails instead of going on
  // forever.
  while (!document.body.textContent.includes(`${count - 1}: ${last}`)) {
    const row = [...document.querySelectorAll<HTMLElement>('.properties-tree li.parent')].at(-1)!;
    if (row.classList.contains('expanded')) throw new Error('The last item is not in the tree');
    // One round only, since the click changes the row and a second one would measure something
    // else.
    expand = Math.max(expand, await frameCost(() => row.click(), 1));
  }
  return { parse, headers, preview, expand };
}

/** Signs of several fonts without a blank, as in pictures, take a browser longest. */
export function openUpload(length: number): Promise<number> {
  const request = requestWith({ requestFormData: 'a═'.repeat(length / 2) });
  return frameCost(() => open(request, 'headers'), rounds);
}

function open(request: NetworkRequest, tab: string): void {
  settings.resourceViewTab.set(tab);
  showAlone(new NetworkItemView(request));
}

function fetchBody(request: NetworkRequest, body: string): Promise<unknown> {
  // Replaces the sending for the whole page. The answer waits for a timer, so it arrives after the
  // call that asked for it has returned.
  ScrutorBackend.sendMessageObjectToBackend = ({ id }) =>
    setTimeout(() => ScrutorBackend.dispatch({ id, result: { body, base64Encoded: false } }));
  return new Promise(resolve => request.requestContent(resolve));
}
