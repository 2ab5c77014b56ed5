/*
 * Fills the connections view through the dispatch that a message from the phone takes, then times
 * further snapshots of it. A bench calls show first, which puts up the view, sorts and scrolls it,
 * and then refresh with the same count. Both reach the scrolling element through scroller and send
 * what snapshot makes through push.
 */
import '../../scrutor/ui/theme.css';
import '../../scrutor/ui/icons.css';
import { ConnectionsView } from '../../scrutor/corvane/connections/connections-view.ts';
import { Velsor } from '../../scrutor/foundation/velsor.ts';
import { NetworkManager } from '../../scrutor/network/network-manager.ts';
import { ScrutorBackend } from '../../scrutor/protocol/client.ts';
import { View } from '../../scrutor/ui/view/view.ts';
import { frameCost } from '../frame-cost.ts';

/** The list of connections, scrolled to its middle, in the order of their hosts. */
export function show(count: number): void {
  ScrutorBackend.sendMessageObjectToBackend = () => {};
  Velsor.networkManager = new NetworkManager();
  const root = new View();
  root.markAsRoot();
  root.element.className = 'fill vbox';
  root.show(document.body);
  new ConnectionsView().show(root.element);
  push(snapshot(count, 0));
  // The click comes after the first push, and the scrolling after both: an empty list has no
  // middle to scroll to.
  document.querySelector<HTMLElement>('th.rhost-column')!.click();
  scroller().scrollTop = scroller().scrollHeight / 2;
}

const scroller = () => document.querySelector('.data-container')!;

/** Milliseconds for one snapshot, and how far the view moved under all of them. */
export async function refresh(count: number): Promise<{ cost: number; parse: number; moved: number }> {
  const top = scroller().scrollTop;
  // Round 0 is already on show, so the measured rounds are shifted by one.
  const cost = await frameCost(round => push(snapshot(count, round + 1)));
  const text = JSON.stringify(snapshot(count, 0));
  const start = performance.now();
  for (let round = 0; round < 100; ++round) JSON.parse(text);
  return { cost, parse: (performance.now() - start) / 100, moved: Math.abs(scroller().scrollTop - top) };
}

function push(connections: object[]): void {
  const params = { snapshot: { timestamp: Date.now(), connections } };
  ScrutorBackend.dispatch({ method: 'Network.corvaneConnectionsSnapshot', params });
}

/** From one round to the next, every tenth connection has another state. */
function snapshot(count: number, round: number): object[] {
  // The host numbers start 0, 856, 703: up to 1,009 of them differ, as 1009 is prime, and they do
  // not follow the ports. Among 500, each round moves the 25 sixes by one index, which changes 50
  // rows.
  return Array.from({ length: count }, (_, index) => ({
    type: 'tcp6',
    statecode: (index + round) % 20 ? 1 : 6,
    laddress: '192.168.1.23',
    lport: 30_000 + index,
    raddress: `2001:db8:4001:${index.toString(16)}::200e`,
    rport: 443,
    rhost: `host-${(index * 7919) % 1009}.test`,
    uid: 10_000 + (index % 90),
    namespace: `test.shop.app${index % 90}`,
  }));
}
