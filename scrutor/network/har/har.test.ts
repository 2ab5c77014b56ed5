import type { Entry, Har } from 'har-format';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Progress } from '../../foundation/progress.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { OutputStream } from '../../host/files/output-stream.ts';
import { NetworkRequest } from '../request/network-request.ts';
import type { ResourceTiming } from '../request/request-payloads.ts';
import { startModels, type TestBackend } from '../testing.ts';
import { HAREntry } from './har-entry.ts';
import { HARLog } from './har-log.ts';
import { harText } from './har-text.ts';
import { HARWriter } from './har-writer.ts';
import { harFaults } from './testing.ts';

let backend: TestBackend;

beforeEach(() => {
  backend = startModels();
  Velsor.log = vi.fn();
});
afterEach(() => vi.useRealTimers());

const noBody = () => undefined;

function send(requestId: string, response: object | undefined, url = `http://h/${requestId}`): void {
  const request = { url, method: 'POST', headers: { Cookie: 'a=1' }, postData: 'x=1' };
  backend.report('Network.requestWillBeSent', { requestId, timestamp: 1.5, request });
  if (response)
    backend.report('Network.responseReceived', { requestId, timestamp: 2, type: 'XHR', response });
}

const finish = (requestId: string) => backend.report('Network.loadingFinished', { requestId, timestamp: 3 });

/** Gathers an export; each chunk is written in a task of its own. */
function save(requests: readonly NetworkRequest[], failAt = Number.POSITIVE_INFINITY) {
  const chunks: string[] = [];
  const titles: string[] = [];
  const progress = { setTitle: (title: string) => titles.push(title), done: vi.fn() };
  const done = new Promise<void>(close => {
    const stream = {
      fileName: 'h.har',
      write(text: string, callback: (stream: OutputStream, error?: string) => void) {
        chunks.push(text);
        queueMicrotask(() => callback(stream, chunks.length === failAt ? 'disk full' : undefined));
      },
      close: () => close(),
    };
    const ignore = () => {};
    const rest = {
      setTotalWork: ignore,
      setWorked: ignore,
      addEventListener: ignore,
      isCanceled: () => false,
    };
    new HARWriter().write(stream, requests, { ...rest, ...progress } as unknown as Progress);
  });
  return { chunks, titles, progress, done };
}

test('an archive with bodies holds all that the format requires, whatever became of the requests', async () => {
  const png = btoa('\x89PNG\xff\x00');
  const cookies = 'b=2; Max-Age=60\nforever=1; Max-Age=999999999999\nodd=1; Expires=soon';
  for (const id of ['text', 'png', 'lost']) {
    send(id, { status: 200, headers: { 'Set-Cookie': cookies }, mimeType: 'text/plain' });
    finish(id);
  }
  send('pending', undefined);
  send('failed', undefined);
  backend.report('Network.loadingFailed', { requestId: 'failed', timestamp: 3, errorText: 'gone' });
  send('timed', {
    status: 200,
    mimeType: 'a/b',
    timing: { requestTime: 1, receiveHeadersEnd: 5, dnsStart: 0 },
  });
  send('late', { status: 200, mimeType: 'a/b', timing: { requestTime: 1e20, receiveHeadersEnd: 5 } });
  backend.report('Network.webSocketCreated', { requestId: 'socket', url: 'ws://h/' });
  backend.report('Network.webSocketClosed', { requestId: 'socket', timestamp: 3 });

  const { chunks, titles, progress, done } = save(Velsor.networkLog.requests);
  backend.answer('Network.getResponseBody', { body: 'é\u2028"', base64Encoded: false });
  backend.answer('Network.getResponseBody', {
    body: `${png.slice(0, 5)}\r\n${png.slice(5)}\n`,
    base64Encoded: true,
  });
  backend.answer('Network.getResponseBody', 'evicted');
  expect(chunks).toEqual([]);
  backend.answer('Network.getResponseBody', 'nothing there');
  await done;

  const har = JSON.parse(chunks.join(''));
  expect(harFaults(har)).toEqual([]);
  const contents = har.log.entries.map(({ response }: { response: { content: object } }) => response.content);
  expect(contents.slice(0, 3)).toEqual([
    expect.objectContaining({ text: 'é\u2028"' }),
    expect.objectContaining({ text: png, encoding: 'base64' }),
    expect.not.objectContaining({ text: expect.anything() }),
  ]);
  expect(har.log.entries[0].response.cookies.map(({ expires }: { expires: unknown }) => expires)).toEqual([
    '1970-01-01T00:01:01.500Z',
    '9999-12-31T23:59:59.000Z',
    null,
  ]);
  expect(har.log.entries[0].request.cookies[0].expires).toBeNull();
  expect(har.log.creator.version).toMatch(/^\d+\./);
  expect(titles).toEqual(['Collecting content…', 'Writing file…']);
  expect(progress.done).toHaveBeenCalledOnce();

  const commentOf = (url: string) =>
    har.log.entries.find(({ request }: Entry) => request.url === url) as Entry;
  const notEnded = 'The exchange had not ended yet.';
  const comments = har.log.entries.map(({ request, comment }: Entry) => [request.url.slice(9), comment]);
  expect(comments.filter(([, comment]: string[]) => comment)).toEqual([
    ['lost', 'The response body is missing: evicted'],
    ['pending', notEnded],
    ['timed', notEnded],
    ['late', notEnded],
  ]);
  expect(commentOf('http://h/failed').response.comment).toBe('(failed) gone');
  expect(vi.mocked(Velsor.log).mock.calls).toEqual([
    [expect.stringMatching(/^http:\/\/h\/lost\nh\.har lacks these response bodies: 1\./), 'warning', true],
  ]);
  expect(Velsor.networkLog.requests.map(({ content }) => content)).not.toContainEqual(expect.anything());
});

test('bodies that never come hold up the others for a while, and a phone that is gone not for ever', async () => {
  vi.useFakeTimers();
  const largeSize = 600_000;
  for (let i = 0; i < 30; i++) {
    send(String(i), { status: 200, mimeType: 'text/plain' });
    backend.report('Network.dataReceived', { requestId: String(i), timestamp: 3, dataLength: largeSize });
    finish(String(i));
  }
  const { chunks, done } = save(Velsor.networkLog.requests);
  const fetches = () => backend.sent('Network.getResponseBody').length;
  // Six at a time, with a second more for each 100 KB.
  const patience = 30_000 + (6 * largeSize) / 100;
  vi.advanceTimersByTime(patience - 1);
  expect(fetches()).toBe(6);
  vi.advanceTimersByTime(1);
  expect(fetches()).toBe(12);
  // The first, late.
  backend.answer('Network.getResponseBody', { body: 'x' });
  vi.advanceTimersByTime(2 * patience);
  await done;
  const { log }: Har = JSON.parse(chunks.join(''));
  const texts = log.entries.map(({ response, comment }) => response.content.text ?? comment);
  const missing = 'The response body is missing: The phone has not answered.';
  expect(texts).toEqual(['x', ...Array(29).fill(missing)]);
});

test('bodies are fetched a few at a time', async () => {
  for (let i = 0; i < 20; i++) {
    send(String(i), { status: 200, mimeType: 'text/plain' });
    finish(String(i));
  }
  const { done } = save(Velsor.networkLog.requests);
  for (let i = 0; i < 20; i++) {
    expect(backend.sent('Network.getResponseBody').length).toBe(Math.min(6, 20 - i));
    backend.answer('Network.getResponseBody', { body: 'x' });
  }
  await done;
});

test('when the bodies fill a file, no more are asked for, and the archive says why they are missing', async () => {
  const size = vi.spyOn(Blob.prototype, 'size', 'get').mockReturnValue(140_000_000);
  onTestFinished(() => size.mockRestore());
  for (let i = 0; i < 12; i++) {
    send(String(i), { status: 200, mimeType: 'text/plain' });
    finish(String(i));
  }
  const { chunks, done } = save(Velsor.networkLog.requests);
  // Of the first six the third passes the limit. Those that are under way by then are taken, too.
  backend.answerAll('Network.getResponseBody', { body: 'x'.repeat(1001) });
  await done;
  const { log }: Har = JSON.parse(chunks.join(''));
  const comments = log.entries.map(({ response, comment }) => (response.content.text ? '' : comment));
  const missing = 'The response body is missing: Most browsers could not open a larger file.';
  expect(comments).toEqual([...Array(8).fill(''), ...Array(4).fill(missing)]);
});

test('a request that finishes while bodies are collected gets its own, and one that is cleared keeps it', async () => {
  for (const id of ['known', 'early', 'late']) send(id, { status: 200, mimeType: 'text/plain' });
  for (const id of ['known', 'early']) finish(id);
  const [known] = Velsor.networkLog.requests;
  known.requestContent(() => {});
  backend.answer('Network.getResponseBody', { body: 'zero' });
  const { chunks, done } = save(Velsor.networkLog.requests);
  finish('late');
  known.dropContent();
  for (const body of ['one', 'two']) backend.answer('Network.getResponseBody', { body });
  await done;
  const { log }: Har = JSON.parse(chunks.join(''));
  expect(log.entries.map(({ response }) => response.content.text)).toEqual(['zero', 'one', 'two']);
});

test('the pieces join to the plain JSON text, in chunks that can be encoded each by itself', async () => {
  expect([...harText([], noBody)].join('')).toBe(JSON.stringify({ log: new HARLog([]).build() }, null, 2));
  for (const id of ['1', '2']) {
    send(id, undefined);
    finish(id);
  }
  const { requests } = Velsor.networkLog;
  const text = [...harText(requests, noBody)].join('');
  expect(text).toBe(JSON.stringify({ log: new HARLog(requests).build() }, null, 2));

  // One blank more or less moves the pairs over the cut.
  for (const shift of ['', ' ']) {
    send('3', { status: 200, mimeType: 'text/plain' });
    finish('3');
    const request = requests.at(-1)!;
    request.requestContent(() => {});
    backend.answer('Network.getResponseBody', { body: shift + '😀'.repeat(100_000) });
    const { chunks, titles, done } = save([request]);
    await done;
    const body = { text: request.content!, isEncoded: false };
    expect(chunks.join('')).toBe([...harText([request], () => body)].join(''));
    expect(chunks.every(chunk => chunk.isWellFormed() && chunk.length <= 100_000)).toBe(true);
    expect(chunks).toHaveLength(3);
    expect(titles).toEqual(['Writing file…']);
  }
});

test('a long body that is fetched for the archive comes back as it was', async () => {
  const bodies = ['\ufeffa;b\r\n', '\ud83d', '\0\u2028😀'].map(text => text.repeat(1001));
  for (const [index, body] of bodies.entries()) {
    send(`${index}`, { status: 200, mimeType: 'text/csv' });
    finish(`${index}`);
    const { chunks, done } = save(Velsor.networkLog.requests.slice(-1));
    backend.answer('Network.getResponseBody', { body });
    await done;
    expect(JSON.parse(chunks.join('')).log.entries[0].response.content.text === body).toBe(true);
  }
});

test('a file that could not be written whole is named', async () => {
  send('1', undefined, `http://h/${'x'.repeat(250_000)}`);
  const { chunks, progress, done } = save(Velsor.networkLog.requests, 2);
  await done;
  expect(chunks).toHaveLength(2);
  expect(progress.done).toHaveBeenCalledOnce();
  expect(Velsor.log).toHaveBeenCalledWith('Failed to write h.har: disk full', 'error', true);
});

test('what has not ended has lasted until now, while it waited or while it received', () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  const timing = { requestTime: 1.5, sendStart: 10, sendEnd: 10, receiveHeadersEnd: 500 };
  send('waiting', undefined);
  send('receiving', { status: 200 });
  send('timed', { status: 200, timing });
  backend.report('Network.dataReceived', { requestId: 'receiving', timestamp: 2.1, dataLength: 5 });
  vi.advanceTimersByTime(9000);
  const { requests } = Velsor.networkLog;
  const { log }: Har = JSON.parse(`{"log":${JSON.stringify(new HARLog(requests).build())}}`);
  const times = log.entries.map(({ time, timings: { wait, receive } }) => [time, wait, receive]);
  expect(times).toEqual([
    [9000, 9000, 0],
    [9000, 500, 8500],
    [9000, 490, 8500],
  ]);
  expect(new Set(log.entries.map(({ comment }) => comment))).toEqual(
    new Set(['The exchange had not ended yet.']),
  );
});

test('times and sizes', () => {
  const request = new NetworkRequest('1', 'http://h/?a#b?c', '', '', '');
  request.finished = true;
  const build = () => new HAREntry(request).build();
  expect([build().time, build().request.url]).toEqual([0, 'http://h/?a']);
  expect(Object.values(build().timings)).toEqual([-1, -1, -1, 0, 0, 0, -1]);
  expect([build().connection, build().pageref, build().request.headersSize]).toEqual([
    undefined,
    undefined,
    -1,
  ]);

  // Without exact times those of the events serve.
  request.startTime = 10;
  request.endTime = 10.5;
  expect([build().time, build().timings.wait, build().timings.receive]).toEqual([500, 500, 0]);
  request.responseReceivedTime = 10.125;
  expect([build().time, build().timings.wait, build().timings.receive]).toEqual([500, 125, 375]);
  request.responseReceivedTime = 5;
  expect([build().time, build().timings.wait, build().timings.receive]).toEqual([500, 500, 0]);
  request.endTime = -1;

  const bodySize = (name: string, value: string) => {
    request.setRequestHeaders([{ name, value }]);
    return build().request.bodySize;
  };
  expect([bodySize('content-length', '12'), bodySize('Transfer-Encoding', 'chunked')]).toEqual([12, -1]);
  request.failed = true;
  expect([bodySize('content-length', '12'), bodySize('Accept', '*/*')]).toEqual([-1, 0]);
  request.failed = false;
  request.requestFormData = 'é';
  expect(bodySize('Content-Length', '12')).toBe(2);
  expect(bodySize('Content-Type', 'text/plain; charset=latin1')).toBe(-1);
  request.requestFormData = '\ufffdPNG';
  expect(bodySize('Content-Length', '4')).toBe(4);

  request.timing = {
    requestTime: 100,
    dnsStart: 1,
    connectStart: 1,
    sslStart: -1,
    sslEnd: -1,
    sendStart: 270,
    sendEnd: 270,
    receiveHeadersEnd: 407,
  } as ResourceTiming;
  expect([build().time, build().timings.receive]).toEqual([-1, -1]);
  request.endTime = 100.5;
  expect(build().time).toBe(500);
  expect(build().timings).toEqual({
    blocked: 1,
    dns: 0,
    connect: 269,
    send: 0,
    wait: 137,
    receive: 93,
    ssl: -1,
  });

  request.timing = { ...request.timing, requestTime: 1_700_000_000, receiveHeadersEnd: 500.0001 };
  request.endTime = request.responseReceivedTime;
  expect(build().timings.receive).toBe(0);

  request.statusCode = 200;
  request.resourceSize = 50;
  const sizes = () => [build().response.bodySize, build().response.content.compression];
  expect(sizes()).toEqual([50, 0]);
  request.increaseTransferSize(request.responseHeadersSize + 20);
  expect(sizes()).toEqual([20, 30]);
  request.statusCode = 206;
  expect(sizes()).toEqual([20, undefined]);
  request.statusCode = 304;
  expect(sizes()).toEqual([0, undefined]);
  request.statusCode = 200;
  request.responseHeadersText = 'x'.repeat(100);
  expect(sizes()).toEqual([-1, undefined]);
});

test('pages stand once, in the order of their requests', () => {
  backend.answer('Page.getResourceTree', {
    frameTree: { frame: { id: 'f', loaderId: 'l', url: 'http://h/' } },
  });
  const navigate = (loaderId: string) => {
    const request = { url: `http://h/${loaderId}` };
    for (const id of ['a', 'b']) {
      backend.report('Network.requestWillBeSent', {
        requestId: loaderId + id,
        loaderId,
        timestamp: 1,
        request,
      });
    }
    backend.report('Page.frameNavigated', { frame: { id: 'f', loaderId } });
  };
  navigate('1');
  const first = [...Velsor.networkLog.requests];
  backend.report('Page.domContentEventFired', { timestamp: 1.5 });
  navigate('2');
  const { pages, entries } = new HARLog([...Velsor.networkLog.requests, ...first]).build();
  expect(pages!.map(({ title, pageTimings }) => [title, pageTimings])).toEqual([
    ['http://h/2', { onContentLoad: -1, onLoad: -1 }],
    ['http://h/1', { onContentLoad: 500, onLoad: -1 }],
  ]);
  expect(entries.map(({ pageref }) => pageref)).toEqual([
    pages![0].id,
    pages![0].id,
    pages![1].id,
    pages![1].id,
  ]);
});
