import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorBackend } from '../protocol/client.ts';
import { NetworkManager } from './network-manager.ts';
import type { NetworkRequest } from './request/network-request.ts';
import { resourceTypes } from './resource-type.ts';
import { startModels, type TestBackend } from './testing.ts';

let backend: TestBackend;
let events: string[];

beforeEach(() => {
  backend = startModels();
  events = [];
  for (const type of ['RequestStarted', 'RequestUpdated', 'RequestFinished'] as const) {
    Velsor.networkManager.addEventListener(type, ({ data }) => events.push(`${type} ${data.requestId}`));
  }
});

function send(requestId: string, url: string, more: object = {}): void {
  const request = { url, method: 'GET', headers: {} };
  backend.report('Network.requestWillBeSent', { requestId, request, timestamp: 1, ...more });
}

function respond(requestId: string, response: object, type = 'Document'): void {
  backend.report('Network.responseReceived', { requestId, timestamp: 2, type, response });
}

const last = () => Velsor.networkLog.requests.at(-1) as NetworkRequest;

test('a chain of redirects is one request a hop, each with its own answer', () => {
  send('7', 'http://h/a');
  send('7', 'http://h/b', { redirectResponse: { status: 302, headers: { Location: '/b' } } });
  send('7', 'http://h/c', { redirectResponse: { status: 302, headers: { Location: '/c' } } });
  respond('7', { status: 200, mimeType: 'text/html' });
  backend.report('Network.loadingFinished', { requestId: '7', timestamp: 3 });

  const { requests } = Velsor.networkLog;
  expect(
    requests.map(request => [request.requestId, request.url, request.statusCode, request.finished]),
  ).toEqual([
    ['redirected:7.0', 'http://h/a', 302, true],
    ['redirected:7.1', 'http://h/b', 302, true],
    ['7', 'http://h/c', 200, true],
  ]);
  expect(requests[2].redirects).toEqual([requests[0], requests[1]]);
  expect(requests.map(request => request.initiatorInfo.url)).toEqual(['', 'http://h/a', 'http://h/b']);
  expect(Velsor.networkLog.requestForId('7')).toBe(requests[2]);
  expect(events.slice(0, 4)).toEqual([
    'RequestStarted 7',
    'RequestUpdated 7',
    'RequestFinished redirected:7.0',
    'RequestStarted 7',
  ]);

  requests[1].requestContent(() => {});
  expect(backend.sent('Network.getResponseBody')[0].params).toEqual({ requestId: 'redirected:7.1' });
});

test('who waits for a body when the connection closes hears why; until then one listener serves all requests', () => {
  const whenClosed = vi.spyOn(ScrutorBackend, 'whenClosed');
  onTestFinished(() => whenClosed.mockRestore());
  backend = startModels();
  const listeners = whenClosed.mock.calls.map(([close]) => close);
  const heard = vi.fn();
  for (const id of ['1', '2']) send(id, `http://h/${id}`);
  for (const request of Velsor.networkLog.requests) request.requestContent(heard);
  expect(whenClosed).toHaveBeenCalledTimes(listeners.length);
  for (const close of listeners) close();
  backend.answerAll('Network.getResponseBody', 'websocket_closed');
  expect(heard.mock.calls).toEqual(Array(2).fill([null, 'websocket_closed']));
});

test('a page that redirects to itself is listed once a hop, also where the clock has whole seconds', () => {
  send('7', 'http://h/a');
  for (const status of [302, 307])
    send('7', 'http://h/a', { redirectResponse: { url: 'http://h/a', status } });
  expect(Velsor.networkLog.requests.map(({ statusCode }) => statusCode)).toEqual([302, 307, undefined]);
});

test('whatever the backend sends, the requests after it still arrive', () => {
  const dropped: unknown[] = [];
  Velsor.networkManager.addEventListener('RequestUpdateDropped', ({ data }) => dropped.push(data));
  send('1', 'http://h/film');
  respond('1', { status: 200, headers: JSON.parse('{"constructor":"a","__proto__":"b\\nc"}') }, 'Media');
  expect(last().type).toBe(resourceTypes.Other);
  expect(last().responseHeaderValue('__proto__')).toBe('b, c');
  expect(last().responseHeaderValue('constructor')).toBe('a');

  respond('never', { url: 'http://h/x', status: 200, mimeType: 'text/css' }, 'Stylesheet');
  respond('never', { status: 0, mimeType: '', headers: {} });
  expect(dropped).toEqual([expect.objectContaining({ url: 'http://h/x', resourceType: 'Stylesheet' })]);

  backend.report('Network.requestWillBeSent', { requestId: '2', request: null, timestamp: 'soon' });
  expect([last().url, last().startTime, last().name()]).toEqual(['', -1, '']);
  respond('2', { status: 'OK', headers: { a: null, b: { toString: 1 } }, timing: {}, mimeType: 7 });
  backend.report('Network.dataReceived', { requestId: '2' });
  backend.report('Network.loadingFinished', { requestId: '2' });
  expect([last().finished, last().resourceSize, last().endTime]).toEqual([true, 0, -1]);
  backend.report('Network.requestWillBeSent', { request: { url: 'http://no.id' } });
  backend.report('Network.corvaneConsoleMessages', { messages: 'no list' });

  send('3', 'http://h/after', { initiator: { type: 'script', stackTrace: [null, { url: 5 }] } });
  expect([last().url, last().initiatorInfo.source]).toEqual(['http://h/after', '5']);
  expect(Velsor.networkLog.requests).toHaveLength(3);
});

test('a backend may count its requests, up to the numbers that lose digits on their way; what lacks its id or its list leaves a line in the log', () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const report = (event: string, requestId: unknown, more: object = {}) =>
    backend.report(`Network.${event}`, { requestId, timestamp: 1, ...more });
  report('requestWillBeSent', 0, { request: { url: 'http://h/a' } });
  report('responseReceived', '0', { response: { status: 200 } });
  report('loadingFinished', 0);
  report('webSocketCreated', 1, { url: 'ws://h/' });
  report('webSocketClosed', 1);
  expect(Velsor.networkLog.requests.map(({ finished }) => finished)).toEqual([true, true]);
  Velsor.networkLog.requestForId('0')!.requestContent(() => {});
  expect(backend.sent('Network.getResponseBody')[0].params).toEqual({ requestId: '0' });
  expect(log).not.toHaveBeenCalled();

  for (const id of [undefined, null, {}, 2 ** 53]) report('requestWillBeSent', id);
  report('loadingFinished', undefined);
  backend.report('Network.corvaneConsoleMessages', { messages: 'no list' });
  backend.report('Network.corvaneConnectionsSnapshot', { connections: [] });
  backend.report('Network.corvaneLogsFetch', { logs: {} });
  expect(Velsor.networkLog.requests).toHaveLength(2);
  expect(log).toHaveBeenCalledTimes(8);
  log.mockRestore();
});

test('the headers of a request: cookies that came in parts are one, and an empty record tells of none', () => {
  const headers = { cookie: 'a=1\nb=2', accept: 'a\nb' };
  send('1', 'http://h/', { request: { url: 'http://h/', method: 'GET', headers } });
  respond('1', { status: 200, requestHeaders: {} });
  expect(last().requestHeaders).toEqual([
    { name: 'cookie', value: 'a=1; b=2' },
    { name: 'accept', value: 'a' },
    { name: 'accept', value: 'b' },
  ]);
  expect(last().requestHeadersText).toBeUndefined();
});

test('a call that never gets an answer is known by its own headers', () => {
  const typeOf = (headers: object, method = 'GET') => {
    send('1', 'http://h/', { request: { url: 'http://h/', method, headers } });
    const { type } = last();
    backend.report('Network.loadingFailed', { requestId: '1', timestamp: 2 });
    return type.title();
  };
  const page = 'text/html,application/xhtml+xml,*/*;q=0.8';
  expect([typeOf({ accept: 'application/json, */*' }), typeOf({}, 'DELETE')]).toEqual(['XHR', 'XHR']);
  expect([typeOf({ Accept: page }), typeOf({ Accept: page }, 'POST'), typeOf({})]).toEqual(
    Array(3).fill('Other'),
  );
  expect(typeOf({ Accept: 'text/html, */*', 'X-Requested-With': 'XMLHttpRequest' })).toBe('XHR');
  expect(typeOf({ Accept: page, 'X-Requested-With': 'com.example.app' })).toBe('Other');
});

test('sizes and times follow the events; what came from the cache has no timing', () => {
  send('1', 'http://h/');
  respond('1', { status: 200, timing: { requestTime: 100, receiveHeadersEnd: 250 } });
  backend.report('Network.dataReceived', {
    requestId: '1',
    timestamp: 100.1,
    dataLength: 9,
    encodedDataLength: -1,
  });
  backend.report('Network.dataReceived', {
    requestId: '1',
    timestamp: 101,
    dataLength: 1,
    encodedDataLength: 4,
  });
  expect(last().endTime).toBe(-1);
  backend.report('Network.loadingFinished', { requestId: '1' });
  expect([last().startTime, last().latency, last().duration]).toEqual([100, 0.25, 1]);
  expect([last().resourceSize, last().transferSize]).toEqual([10, 4]);

  send('2', 'http://h/');
  backend.report('Network.requestServedFromCache', { requestId: '2' });
  respond('2', { status: 200, timing: { requestTime: 100, receiveHeadersEnd: 250 } });
  expect([last().cached, last().timing, last().transferSize]).toEqual([true, undefined, 0]);

  send('3', 'http://h/');
  backend.report('Network.loadingFailed', {
    requestId: '3',
    timestamp: 5,
    errorText: 'net::ERR',
    canceled: true,
  });
  expect(last()).toMatchObject({
    failed: true,
    canceled: true,
    localizedFailDescription: 'net::ERR',
    finished: true,
  });
});

test.for([
  ['before all is sent', { sendStart: 1, sendEnd: 150 }, 100],
  ['before anybody knows when all was sent', { sendStart: 1 }, 100],
  ['in the ordinary way', { sendStart: 1, sendEnd: 50 }, 50],
  ['without times of sending', {}, -1],
] as const)('the sending ends no later than an answer that comes %s', ([, times, sendEnd]) => {
  send('1', 'http://h/');
  respond('1', { status: 200, timing: { requestTime: 100, ...times, receiveHeadersEnd: 100 } });
  expect(last().timing?.sendEnd).toBe(sendEnd);
});

test('a WebSocket is one request from its creation to its close', () => {
  backend.report('Network.webSocketCreated', { requestId: 's', url: 'ws://h/' });
  backend.report('Network.webSocketWillSendHandshakeRequest', { requestId: 's', timestamp: 1, request: {} });
  const response = { status: 101, statusText: 'Switching', headers: { Upgrade: 'websocket' } };
  backend.report('Network.webSocketHandshakeResponseReceived', { requestId: 's', timestamp: 2, response });
  const frame = { opcode: 1, mask: false, payloadData: 'hi' };
  backend.report('Network.webSocketFrameSent', { requestId: 's', timestamp: 3, response: frame });
  const binary = { opcode: 2, mask: false, payloadData: 'AA\nAA\n' };
  backend.report('Network.webSocketFrameReceived', { requestId: 's', timestamp: 4, response: binary });
  backend.report('Network.webSocketFrameError', { requestId: 's', timestamp: 5, errorMessage: 'broken' });
  backend.report('Network.webSocketClosed', { requestId: 's', timestamp: 6 });

  expect(last()).toMatchObject({
    type: resourceTypes.WebSocket,
    requestMethod: 'GET',
    requestHeadersText: '',
    statusCode: 101,
    latency: 1,
    duration: 5,
  });
  expect(last().frames).toEqual([
    { ...frame, time: 3, sent: true },
    { ...binary, payloadData: 'AAAA', time: 4 },
    { errorMessage: 'broken', time: 5 },
  ]);
  expect(events).toEqual(['RequestStarted s', ...Array(5).fill('RequestUpdated s'), 'RequestFinished s']);
});

test('a WebSocket whose handshake was told as a request is that request, also when it is reported twice', () => {
  const url = 'http://h/live';
  send('s', url);
  for (const _ of [1, 2]) backend.report('Network.webSocketCreated', { requestId: 's', url: 'ws://h/live' });
  expect(events.slice(0, 2)).toEqual(['RequestStarted s', 'RequestUpdated s']);
  respond('s', { url, status: 101 }, 'Other');
  expect(Velsor.networkLog.requests).toHaveLength(1);
  expect(last()).toMatchObject({ type: resourceTypes.WebSocket, url, statusCode: 101 });
});

test('a WebSocket that was ended by an error, or never opened, has failed', () => {
  const cases: [status: number | undefined, errorMessage: string | undefined, failure: string | undefined][] =
    [
      [101, undefined, undefined],
      [101, 'too long', '(failed) too long'],
      [undefined, 'no such host', '(failed) no such host'],
      [undefined, undefined, '(failed)'],
    ];
  for (const [status, errorMessage, failure] of cases) {
    const socket = { requestId: 's', timestamp: 1 };
    backend.report('Network.webSocketCreated', { ...socket, url: 'ws://h/' });
    if (status)
      backend.report('Network.webSocketHandshakeResponseReceived', { ...socket, response: { status } });
    if (errorMessage) backend.report('Network.webSocketFrameError', { ...socket, errorMessage });
    backend.report('Network.webSocketClosed', socket);
    expect(last().failure).toBe(failure);
  }
  // Its handshake was not told.
  const socket = { requestId: 's', timestamp: 1 };
  backend.report('Network.webSocketCreated', { ...socket, url: 'ws://h/' });
  backend.report('Network.webSocketFrameSent', { ...socket, response: { opcode: 1, payloadData: 'hi' } });
  backend.report('Network.webSocketClosed', socket);
  expect(last().failure).toBeUndefined();
});

test('content that does not suit its use is noted in the console, and so are the lines of the phone', () => {
  const cases: [type: string, mimeType: string, status: number, noted: boolean][] = [
    ['Script', 'text/plain', 200, true],
    ['Document', 'text/html; charset=UTF-8', 200, true],
    ['Script', 'text/plain', 404, false],
    ['Script', 'text/plain', 304, false],
    ['Document', 'TEXT/HTML', 200, false],
    ['Image', 'image/svg+xml', 200, false],
    ['Image', 'image/avif', 200, false],
    ['Image', 'text/html', 200, true],
    ['Font', 'font/collection', 200, false],
    ['Font', 'application/vnd.ms-fontobject', 200, false],
    ['Font', 'application/octet-stream', 200, false],
    ['XHR', 'text/plain', 200, false],
    ['Script', '', 200, false],
  ];
  for (const [type, mimeType, status, noted] of cases) {
    const id = `${type} ${mimeType} ${status}`;
    send(id, 'http://h/x');
    const before = Velsor.console.messages.length;
    respond(id, { status, mimeType, headers: { a: 'b' } }, type);
    expect(Velsor.console.messages.length - before, id).toBe(Number(noted));
  }
  expect(Velsor.console.messages[0]).toMatchObject({
    message: 'Resource interpreted as Script but transferred with MIME type text/plain: "http://h/x".',
    requestId: 'Script text/plain 200',
    source: 'network',
    level: 'log',
  });

  backend.report('Network.corvaneConsoleMessages', { messages: ['100% %s', 'two'] });
  expect(Velsor.console.messages.slice(-2).map(({ message, url }) => [message, url])).toEqual([
    ['100% %s', null],
    ['two', null],
  ]);
});

test('the domain is enabled, and the cache as the setting says', () => {
  expect(backend.sent('Network.enable')).toHaveLength(1);
  expect(backend.sent('Network.setCacheDisabled')).toHaveLength(0);
  settings.cacheDisabled.set(true);
  expect(backend.sent('Network.setCacheDisabled')[0].params).toEqual({ cacheDisabled: true });
  backend.commands.length = 0;
  new NetworkManager();
  expect(backend.commands.map(({ method }) => method)).toEqual([
    'Network.enable',
    'Network.setCacheDisabled',
  ]);
  settings.cacheDisabled.set(false);
});
