/*
 * Exercises the protocol client from both ends: what a call on an agent puts on the wire, and what
 * an incoming reply or event does to callbacks and dispatchers. Tests of plain commands and
 * replies use the shared `ScrutorBackend`, with the host's send function replaced by a recorder,
 * and answer by feeding messages back into `dispatch`. Tests that register their own protocol or
 * close the connection build a fresh `ScrutorBackendClass`, because neither can be undone on the
 * shared one. The shared client keeps its pending commands between tests, so each test has to end
 * with them answered.
 */
import { afterEach, beforeEach, expect, type MockInstance, test, vi } from 'vitest';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { DebuggerAgent, InputAgent, NetworkAgent, PageAgent, RuntimeAgent, WorkerAgent } from './agents.ts';
import { type AgentRecord, type CommandMessage, ScrutorBackend, ScrutorBackendClass } from './client.ts';
import { dispatch, dispatchQueueIsEmpty } from './embedder-entry.ts';

let sent: CommandMessage[];
let log: MockInstance<typeof console.error>;

beforeEach(() => {
  sent = [];
  log = vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(ScrutorFrontendHost, 'sendMessageToBackend').mockImplementation(text => {
    // Parsing the text again records what really crosses the wire; a key whose value is undefined
    // would already be gone.
    sent.push(JSON.parse(text));
  });
});

afterEach(() => {
  // A command left pending would hold back `runAfterPendingDispatches` in the next test. Ids that
  // have been answered already are ignored, so answering all of them again does no harm.
  for (const { id } of sent) ScrutorBackend.dispatch({ id, result: {} });
  vi.restoreAllMocks();
});

const logged = () => log.mock.calls.map(([text]) => text);
/**
 * The reply is spread after the id, so a test can put its own id in place of the latest command's.
 */
const answer = (reply: object) => ScrutorBackend.dispatch(JSON.stringify({ id: sent.at(-1)!.id, ...reply }));

// The last column tells no `params` at all (undefined) from an empty record, which only `invoke`
// sends, as it passes its object on unchanged. In the mouse row the fourth and fifth values are
// undefined and optional, so they are skipped and 'left' still lands in `button`.
test.each<[string, () => void, object | undefined]>([
  ['nothing', () => PageAgent.canScreencast(), undefined],
  ['nothing but a callback', () => PageAgent.reload(() => {}), undefined],
  ['an empty record', () => PageAgent.reload.invoke({}), {}],
  [
    'a gap among the optional ones',
    () => DebuggerAgent.setScriptSource('1', 'x', undefined, () => {}),
    { scriptId: '1', scriptSource: 'x' },
  ],
  [
    'an optional one after gaps',
    () => InputAgent.dispatchMouseEvent('mousePressed', 1, 2, undefined, undefined, 'left'),
    { type: 'mousePressed', x: 1, y: 2, button: 'left' },
  ],
  ['a record', () => NetworkAgent.setExtraHTTPHeaders({ A: '1' }), { headers: { A: '1' } }],
])('parameters by name, given %s', (_, send, params) => {
  send();
  expect(sent).toHaveLength(1);
  expect(sent[0].params).toEqual(params);
  // `toEqual` treats a missing key and an undefined one alike, so the key itself is checked too.
  expect('params' in sent[0]).toBe(params !== undefined);
});

// One row for each way to be refused: a required value is missing, a value has the wrong `typeof`,
// or one value is left over that is no function. In the last row '7' fills `requestId` and 8
// remains where a callback could stand.
test.each<[unknown[], string]>([
  [
    [],
    `Invalid number of arguments for method 'Network.getResponseBody' call. It must have the following arguments '[{"name":"requestId","type":"string","optional":false}]'.`,
  ],
  [
    [7],
    `Invalid type of argument 'requestId' for method 'Network.getResponseBody' call. It must be 'string' but it is 'number'.`,
  ],
  [
    ['7', 8],
    `Optional callback argument for method 'Network.getResponseBody' call must be a function but its type is 'number'.`,
  ],
])('values that do not fit are refused: %j', (values, reason) => {
  (NetworkAgent.getResponseBody as (...values: unknown[]) => void)(...values);
  expect(logged()).toEqual([`Protocol Error: ${reason}`]);
  // The checks run before an id is taken, so a refused call leaves nothing pending either.
  expect(sent).toEqual([]);
});

test('a reply hands its fields over in their registered order', () => {
  const callback = vi.fn();
  RuntimeAgent.evaluate('1', callback);
  // The fields arrive in the opposite order to the registered one, `result` before `wasThrown`;
  // the callback must still get the value first.
  answer({ result: { wasThrown: false, result: { value: 1 } } });
  RuntimeAgent.evaluate('1', callback);
  // -32000 marks a refusal: the callback hears of it, but the log stays empty, unlike with the -1
  // below.
  answer({ error: { code: -32000, message: 'not here' } });
  expect(log).not.toHaveBeenCalled();
  RuntimeAgent.evaluate('1', callback);
  answer({ error: { code: -1, message: 'broken' } });
  expect(logged()).toEqual([`Request with id = ${sent.at(-1)!.id} failed. {"code":-1,"message":"broken"}`]);
  RuntimeAgent.evaluate('1', callback);
  // Without a message the whole error becomes the text, so that the callback does not take null
  // for success.
  answer({ error: { code: -32000 } });
  DebuggerAgent.setScriptSource('1', '', callback);
  answer({ error: { code: -32000, message: 'syntax', data: { line: 3 } } });
  DebuggerAgent.setScriptSource('1', '', callback);
  // The id comes back as text here and must still find its command. For `setScriptSource` the
  // second argument is reserved for error data, hence the extra null on success; `asyncStackTrace`
  // is absent from the reply and arrives as undefined.
  answer({ id: String(sent.at(-1)!.id), result: { callFrames: [], result: 'ok' } });
  expect(callback.mock.calls).toEqual([
    [null, { value: 1 }, false],
    ['not here'],
    ['broken'],
    ['{"code":-32000}'],
    ['syntax', { line: 3 }],
    [null, null, [], 'ok', undefined],
  ]);
});

test('what waits for pending replies runs after the last callback, even if that one throws', () => {
  const order: string[] = [];
  ScrutorBackend.runAfterPendingDispatches(() => order.push('nothing pending'));
  WorkerAgent.canInspectWorkers(() => {
    order.push('callback');
    throw new Error('from the callback');
  });
  // A command without a callback counts as pending too.
  PageAgent.enable();
  const [first, second] = sent;
  ScrutorBackend.runAfterPendingDispatches(() => order.push('first script'));
  ScrutorBackend.runAfterPendingDispatches(() => order.push('second script'));
  // The later command is answered first; the scripts still wait, because the first one is open.
  ScrutorBackend.dispatch({ id: second.id, result: {} });
  ScrutorBackend.dispatch({ id: 'unknown', result: {} });
  // The client cleans up in a `finally` block: the command is removed and both scripts run before
  // the error leaves `dispatch`.
  expect(() => ScrutorBackend.dispatch({ id: first.id, result: {} })).toThrow('from the callback');
  expect(order).toEqual(['nothing pending', 'callback', 'first script', 'second script']);
});

test('an event reaches its dispatcher in the registered order, and what cannot be delivered is dropped', () => {
  const backend = new ScrutorBackendClass();
  backend.register([
    { kind: 'event', domain: 'Network', name: 'loadingFinished', parameters: ['requestId', 'timestamp'] },
    { kind: 'event', domain: 'Network', name: 'dataReceived', parameters: ['requestId'] },
  ]);
  const loadingFinished = vi.fn();
  // `corvaneLogMessage` has a handler but no registration, while `dataReceived` is registered
  // without a handler; the two are reported differently.
  const dispatcher = { loadingFinished, corvaneLogMessage: vi.fn() };
  backend.registerDomainDispatcher('Network', dispatcher);
  for (const message of [
    '{"method":"Network.loadingFinished","params":{"timestamp":2.5,"extra":1,"requestId":"9"}}',
    '{"method":"Network.loadingFinished"}',
    '{"method":"Network.loadingFinished","id":null}',
    '{"method":"Network.loadingFinished","id":0}',
    '{"method":"Network.dataReceived","params":{}}',
    '{"method":"Network.corvaneLogMessage","params":{}}',
    '{"method":"Canvas.contextCreated","params":{}}',
    '{"method":',
    '7',
    7 as never,
  ]) {
    backend.dispatch(message);
  }
  // Only registered parameters are passed, so `extra` is lost. The three messages without `params`
  // call the handler with no arguments, and an id of null or 0 does not turn them into replies.
  expect(loadingFinished.mock.calls).toEqual([['9', 2.5], [], [], []]);
  expect(loadingFinished.mock.contexts[0]).toBe(dispatcher);
  expect(dispatcher.corvaneLogMessage).not.toHaveBeenCalled();
  // Only the first three lines are compared, since the next one quotes the JSON parser's own
  // wording, which differs between browsers.
  expect(logged().slice(0, 3)).toEqual([
    "Protocol Error: Attempted to dispatch an unimplemented method 'Network.dataReceived'",
    "Protocol Error: Attempted to dispatch an unspecified method 'Network.corvaneLogMessage'",
    "Protocol Error: the message is for non-existing domain 'Canvas'",
  ]);
});

test('a closed connection answers what waits at once, and later commands in tasks of their own', async () => {
  const backend = new ScrutorBackendClass();
  backend.sendMessageObjectToBackend = vi.fn();
  vi.spyOn(window, 'reportError').mockImplementation(() => {});
  backend.register([
    { kind: 'command', domain: 'Page', name: 'enable', parameters: [], reply: [], errorData: false },
  ]);
  const { enable } = backend.agent('Page') as AgentRecord & { enable(callback: () => void): void };
  // It throws and is registered first, to show that the commands after it are answered all the
  // same.
  const broken = vi.fn(() => {
    throw new Error('from the callback');
  });
  const waiting = vi.fn();
  const later = vi.fn();
  const afterwards = vi.fn();
  enable(broken);
  enable(waiting);
  backend.runAfterPendingDispatches(afterwards);
  backend.connectionClosed();
  expect([broken, waiting].map(callback => callback.mock.calls)).toEqual([
    [['websocket_closed']],
    [['websocket_closed']],
  ]);
  expect(afterwards).toHaveBeenCalledOnce();
  // After closing, `heardUntil` is the moment of closing and no longer the current time, so it
  // must not move while a frame passes.
  const end = backend.heardUntil;
  await new Promise(requestAnimationFrame);
  expect(backend.heardUntil).toBe(end);
  // Timers are slow one after the other, and all but stand still in a tab in the background.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  // If the answer hung on `setTimeout`, it would be lost with the fake timers and the poll below
  // would fail.
  enable(later);
  vi.useRealTimers();
  expect(later).not.toHaveBeenCalled();
  await expect.poll(() => later.mock.calls).toEqual([['websocket_closed']]);
  // The third command is answered without being sent.
  expect(backend.sendMessageObjectToBackend).toHaveBeenCalledTimes(2);
});

test('a description of the protocol is fetched only by a client that knows nothing', async () => {
  const schema = { domains: [{ domain: 'Page', commands: [{ name: 'stop' }] }] };
  const fetch = vi.spyOn(window, 'fetch').mockResolvedValue(Response.json(schema));
  // Importing the agents has already registered the whole protocol with the shared client.
  await ScrutorBackend.loadFromJSONIfNeeded('protocol.json');
  expect(fetch).not.toHaveBeenCalled();
  const backend = new ScrutorBackendClass();
  await backend.loadFromJSONIfNeeded('protocol.json');
  (backend.agent('Page').stop as () => void)();
  // Ids are counted per client, so the fresh one starts at 1.
  expect(sent).toEqual([{ method: 'Page.stop', id: 1 }]);
});

test('an embedder hands messages over one task at a time', async () => {
  // The first callback still sees the second message queued; the second sees an empty queue, as a
  // message is taken off before it is handled.
  const callback = vi.fn(() => expect(dispatchQueueIsEmpty()).toBe(false));
  PageAgent.enable(callback);
  PageAgent.disable(() => expect(dispatchQueueIsEmpty()).toBe(true));
  for (const { id } of sent) dispatch({ id, result: {} });
  expect(callback).not.toHaveBeenCalled();
  await expect.poll(() => dispatchQueueIsEmpty()).toBe(true);
  expect(callback).toHaveBeenCalledOnce();
});
