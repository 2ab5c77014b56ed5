/*
 * Runs the injected API in a simulated page and plays the front-end at the other end of its
 * message port. Requests of the page pile up in a shared list, which sent() drains and tell()
 * refills with what its own work should not swallow. Both rely on the port keeping the order of
 * messages: a marker that has arrived proves that everything before it has arrived too. The tests
 * compare the exact requests and what callbacks and listeners are given.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { runInjectedScript, spyOnLog } from '../testing.ts';
import type { Callback } from './arguments.ts';
import type { ScrutorExtensionAPI } from './injected-api.ts';

type Message = Record<string, unknown>;
/** What the API hands to callbacks and listeners. */
type Handle = Record<string, Callback & Record<string, Callback>>;

let page: ReturnType<typeof runInjectedScript>;
let velsor: ScrutorExtensionAPI;
let port: MessagePort;
let received: Message[];

// Each test gets a new page, so request ids and object ids start again at 1. The ids written out
// in the tests depend on this.
beforeEach(() => {
  received = [];
  page = runInjectedScript(given => {
    port = given;
    port.onmessage = ({ data }) => received.push(data);
  }, 17);
  ({ velsor } = page);
});

/** The page's requests since the last call. */
async function sent(): Promise<Message[]> {
  // The style sheet is a marker. Once it is the last message received, all requests posted before
  // it are in the list.
  velsor.panels.applyStyleSheet('end');
  await expect.poll(() => received.at(-1)?.styleSheet, { interval: 1 }).toBe('end');
  // Emptying the list in place keeps the array that the port's handler pushes to; the slice then
  // drops the marker.
  return received.splice(0).slice(0, -1);
}

/** Returns when the page has dealt with the messages. */
function tell(...messages: Message[]): Promise<unknown> {
  // A navigation notification is posted last, so its listener runs after the page has handled the
  // given messages. Subscribing and unsubscribing that listener sends requests too. They are
  // filtered out, and the others are put back for the next sent().
  return new Promise(resolve => {
    const { onNavigated } = velsor.network;
    onNavigated.addListener(function end() {
      onNavigated.removeListener(end);
      void sent().then(rest => {
        received.push(...rest.filter(({ type }) => type !== 'inspectedURLChanged'));
        resolve(undefined);
      });
    });
    for (const message of [...messages, notification('inspectedURLChanged')]) port.postMessage(message);
  });
}

const notification = (topic: string, ...values: unknown[]) => ({
  command: `notify-${topic}`,
  arguments: values,
});
const reply = (requestId: number, result: unknown) => ({ command: 'callback', requestId, result });

/** What the callback of the page's first request gets. */
async function answered(ask: (callback: Callback) => void, result: unknown = {}): Promise<Handle[]> {
  // The reply goes to request 1, so `ask` must make the first request with a callback in its test.
  // The second reply with the same id must be ignored, as the callback is forgotten after its
  // first use.
  const callback = vi.fn();
  ask(callback);
  await tell(reply(1, result), reply(1, 'again'));
  expect(callback).toHaveBeenCalledOnce();
  return callback.mock.calls[0];
}

test('the text is a function that opens the channel and publishes the API, and nothing else', async () => {
  expect(page.returned).toEqual({});
  expect(page.pageWindow.parent.postMessage).toHaveBeenCalledExactlyOnceWith('registerExtension', '*', [
    port,
  ]);
  expect(Object.keys(velsor)).toEqual([
    'audits',
    'inspectedWindow',
    'panels',
    'network',
    'resources',
    'timeline',
    'console',
  ]);
  expect(velsor.inspectedWindow).toHaveProperty('tabId', 17);
  expect(window).not.toHaveProperty('bundle');
  expect(await sent()).toEqual([]);
});

test('a sink is subscribed while it has listeners, which are those at the start of a notification', async () => {
  // The methods are taken off the sink on purpose here: they have to work without their object.
  const { addListener, removeListener } = velsor.console.onMessageAdded;
  const type = 'consoleMessageAdded';
  expect(() => addListener('no' as never)).toThrow('addListener: callback is not a function');
  // Added twice, the listener removes one of its entries per call. The first notification goes
  // through a copy of the list and so calls it twice; the second call empties the list and
  // unsubscribes. The second notification finds no listener left.
  const listener = vi.fn(() => removeListener(listener));
  addListener(listener);
  addListener(listener);
  expect(await sent()).toEqual([{ command: 'subscribe', type }]);
  await tell({ command: 'unknown' }, notification(type, 'first'), notification(type, 'second'));
  expect(listener.mock.calls).toEqual([['first'], ['first']]);
  expect(await sent()).toEqual([{ command: 'unsubscribe', type }]);
});

test('only a request with a callback has an id, and a callback may come early', async () => {
  const { eval: evaluate, reload } = velsor.inspectedWindow;
  evaluate('a');
  evaluate('b', () => {});
  evaluate('c', { frameURL: 'frame' }, () => {});
  reload();
  velsor.network.addRequestHeaders({ A: 'b' });
  const command = 'evaluateOnInspectedPage';
  // The strict comparison also tells a missing field from one that is undefined, so a request
  // without options or callback must not have these keys at all.
  expect(await sent()).toStrictEqual([
    { command, expression: 'a' },
    { command, expression: 'b', requestId: 1 },
    { command, expression: 'c', evaluateOptions: { frameURL: 'frame' }, requestId: 2 },
    { command: 'reload', options: null },
    { command: 'addRequestHeaders', headers: { A: 'b' }, extensionId: 'first' },
  ]);
});

// Each row has the result of the evaluation and the arguments the callback gets for it. A failure
// leaves the value undefined and passes the whole result second.
test.each([
  [{ value: 7 }, [7]],
  [{ isException: true, value: 'Error' }, [undefined, { isException: true, value: 'Error' }]],
  [{ isError: true }, [undefined, { isError: true }]],
])('an evaluation that is answered with %j', async (result, values) => {
  expect(await answered(callback => velsor.inspectedWindow.eval('a', callback), result)).toEqual(values);
});

test('entries of the archive can fetch their bodies, and are plain data otherwise', async () => {
  const [log] = await answered(velsor.network.getHAR, { entries: [{ time: 5, _requestId: 9 }] });
  // Cloning would throw on a function among the entry's own enumerable properties. That it
  // succeeds shows that getContent is not one of them, and the result shows that the request id is
  // hidden as well.
  expect(structuredClone(log)).toEqual({ entries: [{ time: 5 }] });
  const callback = vi.fn();
  (log.entries as unknown as Handle[])[0].getContent(callback);
  // Fetching the archive took request id 1, so the body is asked for with 2.
  await tell(reply(2, { content: 'AA==', encoding: 'base64' }));
  expect((await sent()).at(-1)).toEqual({ command: 'getRequestContent', id: 9, requestId: 2 });
  expect(callback.mock.calls).toEqual([['AA==', 'base64']]);
});

test('a panel hears its window, and shows itself only while a link is being opened', async () => {
  const [panel, status] = await answered(
    callback => velsor.panels.create('Mine', '', 'a.html', callback),
    'OK',
  );
  const id = 'extension-panel-7_1';
  expect([status, await sent()]).toMatchObject(['OK', [{ id, title: 'Mine', page: 'a.html' }]]);
  const shown = vi.fn();
  panel.onShown.addListener(shown);
  // The first notification names a frame by its index, counted from 0, and the listener gets that
  // window. Without an index it is called with no arguments.
  await tell(notification(`viewShown-${id}`, 1), notification(`viewShown-${id}`, undefined));
  expect(shown.mock.calls).toEqual([['second frame'], []]);
  // Drops the subscription, so that the list at the end of the test holds only what follows.
  await sent();

  const open = vi.fn(() => panel.show());
  // The second handler replaces the first without another request, just as clearing it twice below
  // is reported once.
  velsor.panels.setOpenResourceHandler(() => {});
  velsor.panels.setOpenResourceHandler(open);
  await tell({ command: 'open-resource', resource: { url: 'a.js', type: 'script' }, lineNumber: 3 });
  expect(open.mock.calls).toMatchObject([[{ url: 'a.js', type: 'script' }, 3]]);
  // Called outside the handler, this must send nothing: the one showPanel request expected below
  // comes from `open`.
  panel.show();
  velsor.panels.setOpenResourceHandler();
  velsor.panels.setOpenResourceHandler();
  expect(await sent()).toEqual([
    { command: 'setOpenResourceHandler', handlerPresent: true },
    { command: 'showPanel', id },
    { command: 'setOpenResourceHandler', handlerPresent: false },
  ]);
});

test('a pane’s expression may leave out its title and its options', async () => {
  const [pane] = await answered(callback => velsor.panels.sources.createSidebarPane('Mine', callback));
  // The callback stands where the title would be, so the request has an id but no title.
  pane.setExpression('a', () => {});
  pane.setExpression('a', 'Title', { frameURL: 'frame' });
  const request = {
    command: 'setSidebarContent',
    id: 'extension-sidebar-7_1',
    expression: 'a',
    evaluateOnPage: true,
  };
  expect((await sent()).slice(1)).toEqual([
    { ...request, requestId: 2 },
    { ...request, rootTitle: 'Title', evaluateOptions: { frameURL: 'frame' } },
  ]);
});

test('details of an audit become nodes, and a listener that throws ends its run', async () => {
  const errors = spyOnLog('error');
  velsor.audits.addCategory('Mine').onAuditStarted.addListener(given => {
    const run = given as Handle;
    const tree = run.createResult(run.createResourceLink('a.js', 1)) as unknown as Handle;
    tree.addChild(run.createResourceLink('a.js', 0));
    for (const details of [undefined, 0, ['a', 'b'], tree]) run.addResult('Name', 'Text', 'info', details);
    run.updateProgress(1, 4);
    throw new Error('No');
  });
  // Clears the requests for the category and the subscription, leaving those of the run to be
  // compared.
  await sent();
  await tell(notification('audit-started-extension-audit-category-7_1', 'run'));
  const node = (contents: unknown[], ...children: object[]) => ({ contents, children, expanded: false });
  const link = { type: 'resourceLink', arguments: ['a.js', 0] };
  const requests = await sent();
  expect(requests.slice(0, 4).map(({ details }) => details)).toEqual([
    undefined,
    node([0]),
    node(['a', 'b']),
    node([link], node([link])),
  ]);
  // The listener never calls done(), so the stop request comes from the handling of its exception.
  expect(requests.slice(4)).toEqual([
    { command: 'updateAuditProgress', resultId: 'run', progress: 0.25 },
    { command: 'stopAuditCategoryRun', resultId: 'run', hasFailed: true },
  ]);
  expect(errors).toHaveBeenCalledWith('Uncaught exception in extension audit event handler: Error: No');
});

test('what is deprecated still works, and warns', async () => {
  const warnings = spyOnLog('warn');
  // The second round shows that the old names go on working but warn only once.
  for (let time = 0; time < 2; time++) {
    expect(Reflect.get(velsor, 'resources') === velsor.network).toBe(true);
    expect(Reflect.get(velsor.network, 'onFinished')).toBe(velsor.network.onRequestFinished);
  }
  velsor.inspectedWindow.reload('Agent');
  velsor.audits.addCategory('Mine', 2);
  expect(await sent()).toMatchObject([{ options: { userAgent: 'Agent' } }, { resultCount: 2 }]);
  expect(warnings.mock.calls.flat()).toEqual([
    'velsor.resources is deprecated. Use velsor.network instead',
    'network.onFinished is deprecated. Use network.onRequestFinished instead',
    expect.stringContaining('reload() is deprecated'),
    expect.stringContaining('addCategory() is deprecated'),
  ]);
});

test('keys that could be shortcuts are forwarded; what is typed is not', async () => {
  // Shift alone still counts as typing, so the first of these keys is missing from the expected
  // requests. Letters are reported by the code of their capital: "f" gives U+0046.
  for (const init of [
    { key: 'F', shiftKey: true },
    { key: 'f', ctrlKey: true },
    { key: 'F12' },
    { key: 'Escape' },
  ])
    page.pageDocument.dispatchEvent(new KeyboardEvent('keydown', init));
  page.pageDocument.dispatchEvent(new KeyboardEvent('keypress', { key: 'a', altKey: true }));
  expect(
    (await sent()).map(({ eventType, keyIdentifier, ctrlKey }) => [eventType, keyIdentifier, ctrlKey]),
  ).toEqual([
    ['keydown', 'U+0046', true],
    ['keydown', 'F12', false],
    ['keydown', 'U+001B', false],
    ['keypress', 'U+0041', false],
  ]);
});

test('the browser does not answer to the front-end’s own commands; other keys stay as they are in the page', async () => {
  // A case has the key, the identifier it is forwarded with, or undefined if it is not, and
  // whether the browser's own action is prevented. With Ctrl, the Russian letter is reported as
  // the R of its physical key and "ü" as the bracket, but "+" stays itself. With Alt alone, "®"
  // stays as well.
  const cases: [KeyboardEventInit, string | undefined, boolean][] = [
    [{ key: 'F5' }, 'F5', true],
    [{ key: 'r', ctrlKey: true }, 'U+0052', true],
    [{ key: 'R', ctrlKey: true, shiftKey: true }, 'U+0052', true],
    // The same key on a Russian layout.
    [{ key: 'к', code: 'KeyR', ctrlKey: true }, 'U+0052', true],
    [{ key: '=', ctrlKey: true }, 'U+003D', true],
    // On a German layout: with these the panels are changed and the page is zoomed.
    [{ key: 'ü', code: 'BracketLeft', ctrlKey: true }, 'U+005B', true],
    [{ key: '+', code: 'BracketRight', ctrlKey: true }, 'U+002B', true],
    [{ key: 'c', ctrlKey: true }, 'U+0043', false],
    [{ key: 'P', ctrlKey: true, shiftKey: true }, 'U+0050', false],
    [{ key: 'f', ctrlKey: true, altKey: true }, 'U+0046', false],
    [{ key: '®', code: 'KeyR', altKey: true }, 'U+00AE', false],
    [{ key: 'F12' }, 'F12', false],
    [{ key: 'f' }, undefined, false],
  ];
  for (const [init, identifier, isPrevented] of cases) {
    // Unless the event is cancelable, preventDefault() has no effect and the last column could
    // never be true.
    const event = new KeyboardEvent('keydown', { ...init, cancelable: true });
    page.pageDocument.dispatchEvent(event);
    // For a key that is not forwarded the list is empty, and the identifier below comes out as
    // undefined.
    const [request] = await sent();
    expect([request?.keyIdentifier, event.defaultPrevented], JSON.stringify(init)).toEqual([
      identifier,
      isPrevented,
    ]);
  }
});
