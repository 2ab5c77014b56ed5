/*
 * Runs inside the browser: builds the real list view without a backend and offers the scenes that
 * are timed on it. `show` must come first, since it creates the models, the view and the elements
 * that the scenes look up. Invented exchanges enter through the same dispatcher as protocol
 * events, and `refresh` then makes the view take them in at once. The running number in `arrived`
 * goes on across calls, so later exchanges never reuse a request id.
 */
import '../../scrutor/ui/theme.css';
import '../../scrutor/ui/base.css';
import '../../scrutor/ui/icons.css';
import { settings } from '../../scrutor/foundation/settings/settings.ts';
import { Velsor } from '../../scrutor/foundation/velsor.ts';
import { NetworkLog } from '../../scrutor/network/network-log.ts';
import { NetworkManager } from '../../scrutor/network/network-manager.ts';
import { ResourceTreeModel } from '../../scrutor/network/page/resource-tree-model.ts';
import { defaultColumnsVisibility } from '../../scrutor/network-view/list/columns.ts';
import { NetworkLogView } from '../../scrutor/network-view/list/network-log-view.ts';
import { refreshDelay } from '../../scrutor/network-view/list/pace.ts';
import { ScrutorBackend } from '../../scrutor/protocol/client.ts';
import { ConsoleModel } from '../../scrutor/runtime/console/console-model.ts';
import { FilterBar } from '../../scrutor/ui/bar/filters/filter-bar.ts';
import { View } from '../../scrutor/ui/view/view.ts';
import { frameCost } from '../frame-cost.ts';

const types = [
  ['Document', 'text/html', 'products'],
  ['XHR', 'application/json', 'collect?v=1&t=pageview&cid='],
  ['Script', 'text/javascript', 'assets/app.js?build='],
  ['Stylesheet', 'text/css', 'assets/main.css?build='],
  ['Other', 'image/webp', 'img/c/'],
] as const;

let view: NetworkLogView;
let arrived = 0;

/** The traffic list with its default columns, and as many exchanges in it. */
export function show(count: number): void {
  // No one answers here, so whatever the models send is dropped.
  ScrutorBackend.sendMessageObjectToBackend = () => {};
  Velsor.console = new ConsoleModel();
  Velsor.networkManager = new NetworkManager();
  // Takes the network manager just created, so the order of these two lines matters.
  Velsor.resourceTreeModel = new ResourceTreeModel(Velsor.networkManager);
  Velsor.networkLog = new NetworkLog();
  const root = new View();
  root.markAsRoot();
  root.element.className = 'fill';
  root.show(document.body);
  const filterBar = new FilterBar();
  root.element.append(filterBar.filtersElement());
  view = new NetworkLogView(
    filterBar,
    settings.createSetting('networkLogColumnsVisibility', defaultColumnsVisibility),
  );
  view.show(root.element);
  receive(count);
  view.refresh();
}

/** Whole exchanges, as the proxy reports them. */
function receive(count: number): void {
  for (let index = 0; index < count; ++index) {
    // After `show(100)`, a `receive(50)` makes the numbers 100 to 149.
    const number = arrived++;
    const requestId = String(number);
    // Exchanges start a tenth of a second apart and last as long, so each ends as the next begins.
    const start = 1000 + number / 10;
    // Steps of 7 through five types visit them in the order 0, 2, 4, 1, 3, so neighbouring rows
    // differ in type.
    const [type, mimeType, path] = types[(number * 7) % types.length];
    // The two factors share no divisor, so the ending does not repeat within 100,003 exchanges,
    // yet the names do not arrive sorted. Number 13 gives 102,947 % 100,003 = 2944 on
    // shop-13.test.
    const url = `https://shop-${number % 40}.test/${path}${(number * 7919) % 100_003}`;
    const request = { url, method: number % 4 ? 'GET' : 'POST', headers: { Accept: '*/*' } };
    const response = {
      url,
      status: number % 50 ? 200 : 503,
      statusText: 'OK',
      mimeType,
      headers: { 'Content-Type': mimeType },
      connectionReused: false,
      connectionId: 1,
    };
    // In the order of an exchange's life, with timestamps that rise from one event to the next.
    const events: [string, object][] = [
      ['requestWillBeSent', { timestamp: start, request, initiator: { type: 'other' } }],
      ['responseReceived', { timestamp: start + 0.05, type, response }],
      [
        'dataReceived',
        { timestamp: start + 0.06, dataLength: 900 + (number % 5000), encodedDataLength: 700 },
      ],
      ['loadingFinished', { timestamp: start + 0.1 }],
    ];
    for (const [name, parameters] of events) {
      const params = { requestId, frameId: '', loaderId: '', documentURL: '', ...parameters };
      ScrutorBackend.dispatch({ method: `Network.${name}`, params });
    }
  }
}

/**
 * Looked up at each call, because the element does not exist until `show` has run.
 */
const scroller = () => document.querySelector<HTMLElement>('.data-container')!;

export const scenes = {
  /** Fifty more exchanges, taken in and shown. */
  refresh: () => {
    receive(50);
    view.refresh();
  },
  wheel: () => {
    scroller().scrollTop += 100;
  },
  jump: (round: number) => {
    // Rounds 1, 2 and 3 go to 7/11, 3/11 and 10/11 of the height, so each jump lands far from the
    // last one.
    scroller().scrollTop = (scroller().scrollHeight * ((round * 7) % 11)) / 11;
  },
  sortByName: () => clickHeader('name'),
  sortBySize: () => clickHeader('size'),
  sortByTime: () => clickHeader('time'),
  filter: (round: number) => {
    const field = document.querySelector<HTMLInputElement>('#filter-input-field')!;
    // Alternates between a filter and none, so that each round changes the rows.
    field.value = round % 2 ? '77' : '';
    // Setting `value` from a script fires no event, so the typing has to be announced by hand.
    field.dispatchEvent(new Event('input', { bubbles: true }));
  },
};

export type SceneName = keyof typeof scenes;

function clickHeader(column: string): void {
  document.querySelector<HTMLElement>(`.data-grid th.${column}-column`)!.click();
}

export function measure(name: SceneName): Promise<number> {
  return frameCost(scenes[name]);
}

export function follow(isFollowing: boolean): void {
  // The browser limits `scrollTop` to the largest possible offset, so the full height means the
  // end.
  scroller().scrollTop = isFollowing ? scroller().scrollHeight : scroller().scrollHeight / 2;
}

export async function countElements(): Promise<number> {
  // Gives refreshes that are still pending time to settle before the elements are counted.
  await new Promise(resolve => setTimeout(resolve, 3 * refreshDelay));
  return document.querySelectorAll('*').length;
}
