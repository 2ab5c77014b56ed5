/*
 * Pins down what a request works out from the raw fields that the protocol sets: names, times,
 * sizes, headers and its body. Most tests build a bare request, assign fields in the order in
 * which events might bring them, and read the derived values in between, so a value remembered too
 * long shows up as well. For bodies the test plays the backend: it looks at the commands sent and
 * answers them by hand, which lets it decide what happens while a reply is under way.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { ScrutorBackend } from '../../protocol/client.ts';
import { contentAsDataURL } from '../body/data-url.ts';
import { glimpsedBodies } from '../body/glimpsed-bodies.ts';
import { smallPicture } from '../body/small-picture.ts';
import { resourceTypes } from '../resource-type.ts';
import { startModels, type TestBackend } from '../testing.ts';
import { NetworkRequest } from './network-request.ts';

let backend: TestBackend;

// Fresh models for each test, so that commands one test leaves unanswered do not count in the
// next.
beforeEach(() => {
  backend = startModels();
});

/**
 * The id is the same for all requests, so tests with several of them must match replies by the id
 * of the command.
 */
const requestTo = (url: string) => new NetworkRequest('1', url, '', '', '');

test('name and path', () => {
  const cases = [
    ['http://h/a/b/', 'b/', 'h/a'],
    ['http://h/', 'h', ''],
    ['http://h/x.png?v=2', 'x.png?v=2', 'h'],
    ['http://h/a/x.png', 'x.png', 'h/a'],
    ['http://h/?q', '?q', 'h'],
    ['about:blank', 'about:blank', ''],
    ['data:text/plain,0123456789', 'data:text/plain,012…', ''],
    ['no address', 'no address', ''],
  ];
  for (const [url, name, path] of cases) {
    const request = requestTo(url);
    expect([request.name(), request.path()], url).toEqual([name, path]);
  }
  // The domain of the inspected page is left out of the path whatever its letter case: `h/a`
  // becomes `/a`.
  Velsor.inspectedPageDomain = 'H';
  const request = requestTo('http://h/a/x.png');
  expect(request.path()).toBe('/a');
  // Name and path have been read by now, so a new address must replace what was derived from the
  // old one.
  request.url = 'http://h/b/c/y.png';
  expect([request.name(), request.path()]).toEqual(['y.png', '/b/c']);
});

test('a tunnel has a host, too', () => {
  // A tunnel's address is only host and port, without a scheme. The port goes, the brackets of an
  // IPv6 host stay, and what has no host gives an empty text.
  const urls = ['https://shop.test:8443/a', 'push.test:443', '[::1]:443', 'data:,1', 'no address'];
  expect(urls.map(url => requestTo(url).domain)).toEqual(['shop.test', 'push.test', '[::1]', '', '']);
});

test('times never contradict each other', () => {
  const request = requestTo('http://h/');
  request.finished = true;
  // -1 stands for a time not known, and a difference with an unknown time is -1 too, not 0.
  expect([request.startTime, request.endTime, request.duration, request.latency]).toEqual([-1, -1, -1, -1]);
  request.startTime = 1;
  request.responseReceivedTime = 5;
  // An answer cannot come after the end, so 5 is read as 4, and latency and duration are both 4 -
  // 1 = 3.
  request.endTime = 4;
  expect([request.responseReceivedTime, request.latency, request.duration]).toEqual([4, 3, 3]);

  // `requestTime` is in seconds, `receiveHeadersEnd` in milliseconds after it: the headers ended
  // at 100 + 0.25. The end set to 100.1 lies before that and is moved up to 100.25, while the
  // start now comes from the timing, not from the 1 set earlier.
  request.timing = { requestTime: 100, receiveHeadersEnd: 250 } as NetworkRequest['timing'];
  request.endTime = 100.1;
  expect([request.startTime, request.endTime]).toEqual([100, 100.25]);
});

test('until its end an exchange has lasted since this window heard of it, whatever the clock of the phone says', () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  // Registered before the first check, so that the real clock returns even when one fails.
  onTestFinished(() => void vi.useRealTimers());
  const request = requestTo('http://h/');
  // Far from anything the window's own clock shows; a duration that mixed the two clocks would be
  // absurdly large.
  request.startTime = 5e9;
  const times = () => [request.latency, request.endTime, request.duration];
  vi.advanceTimersByTime(9000);
  expect(times()).toEqual([-1, -1, 9]);
  request.responseReceivedTime = 5e9 + 2;
  request.endTime = 5e9 + 3;
  // An end time counts only once the request is finished; till then it reads -1, and the 9 seconds
  // waited here outweigh the latency of 2.
  expect(times()).toEqual([2, -1, 9]);
  // The window has come later than the answer.
  request.responseReceivedTime = 5e9 + 20;
  // The latency of 20 is longer than the 9 seconds waited, and an exchange cannot be shorter than
  // its latency.
  expect(times()).toEqual([20, -1, 20]);
  request.endTime = 5e9 + 30;
  request.finished = true;
  expect(times()).toEqual([20, 5e9 + 30, 30]);
});

test('the size on the line is counted, or worked out', () => {
  const request = requestTo('http://h/');
  expect([request.responseHeadersText, request.transferSize]).toEqual(['', 0]);
  request.resourceSize = 1000;
  request.finished = true;
  request.statusCode = 200;
  request.statusText = 'OK';
  request.responseHeaders = [{ name: 'Content-Length', value: '321' }];
  // Put together from status and headers, as no text of them was received. The announced 321 is
  // added to its length, not the 1000 of the unpacked resource.
  const head = 'HTTP/1.1 200 OK\r\nContent-Length: 321\r\n';
  expect([request.responseHeadersText, request.transferSize]).toEqual([head, head.length + 321]);
  // Neither is a usable length, so the resource size of 1000 steps in. Both values have four
  // characters where `321` has three, hence the 1 added to the head.
  for (const value of ['much', '-100']) {
    request.responseHeaders = [{ name: 'content-length', value }];
    expect(request.transferSize).toBe(head.length + 1 + 1000);
  }
  request.cached = true;
  expect([request.cached, request.transferSize]).toEqual([true, 0]);
  // Bytes counted on the line prove that the answer did not come from the cache, so the flag is
  // cleared and the count replaces the estimate.
  request.increaseTransferSize(10);
  expect([request.cached, request.transferSize]).toEqual([false, 10]);
});

test('what was announced and never came was not transferred', () => {
  const sizes = (fields: Partial<NetworkRequest>) => {
    const request = requestTo('http://h/film');
    request.responseHeaders = [{ name: 'Content-Length', value: '700000000' }];
    // The fields of the case come last, so that they can override the defaults, as `HEAD` does
    // with the method.
    Object.assign(request, { requestMethod: 'GET', statusCode: 200, ...fields });
    // Taking the headers off leaves the share of the body alone.
    return request.transferSize - request.responseHeadersSize;
  };
  expect(sizes({ finished: true })).toBe(700_000_000);
  // The announced length is believed only of a request that finished without failing; otherwise
  // what has arrived counts, here nothing and below 9.
  expect(sizes({})).toBe(0);
  expect(sizes({ resourceSize: 9 })).toBe(9);
  expect(sizes({ finished: true, failed: true, resourceSize: 9 })).toBe(9);
  // An answer to `HEAD` announces a length but carries no body.
  expect(sizes({ finished: true, requestMethod: 'HEAD' })).toBe(0);
});

test('headers, parameters and cookies', () => {
  // The doubled `&` yields a nameless parameter, only the first `=` of a pair divides it, and the
  // fragment does not belong to the query.
  const request = requestTo('http://h/?a=1&&b=x=y#f?g');
  expect(request.queryParameters).toEqual([
    { name: 'a', value: '1' },
    { name: '', value: '' },
    { name: 'b', value: 'x=y' },
  ]);
  expect(requestTo('http://h/#?a').queryString).toBe('a');
  // No query at all gives undefined, not an empty list.
  expect(requestTo('http://h/').queryParameters).toBeUndefined();

  request.requestFormData = 'c=%20';
  request.setRequestHeaders([
    { name: 'Accept', value: 'a' },
    { name: 'accept', value: 'b' },
    { name: 'Content-Type', value: 'application/x-www-form-urlencoded; charset=UTF-8' },
  ]);
  expect(request.requestHeaderValue('ACCEPT')).toBe('a, b');
  expect(request.formParameters).toEqual([{ name: 'c', value: '%20' }]);
  expect(request.requestCookies).toBeUndefined();
  // The form data is still there, but with this content type it is no longer read as parameters,
  // even though they were read before.
  request.setRequestHeaders([{ name: 'Content-Type', value: 'text/plain' }]);
  expect(request.formParameters).toBeUndefined();

  request.responseHeaders = [
    { name: 'Set-Cookie', value: 'a=1, 2' },
    { name: 'Date', value: '' },
    { name: 'set-cookie', value: 'b=2' },
  ];
  // The comma inside the first value must not split it, while the two headers, written in
  // different case, must still come apart.
  expect(request.responseCookies?.map(cookie => cookie.value())).toEqual(['1, 2', '2']);
  expect(request.sortedResponseHeaders.map(header => header.name)).toEqual([
    'Date',
    'Set-Cookie',
    'set-cookie',
  ]);

  // The version stands at the end of a request's first line but at the start of a response's, here
  // even without a reason phrase.
  request.setRequestHeadersText('GET / HTTP/1.0\r\nA: b\r\n');
  request.responseHeadersText = 'HTTP/2.0 200\r\n';
  expect([request.requestHttpVersion, request.responseHttpVersion]).toEqual(['HTTP/1.0', 'HTTP/2.0']);
});

test('the body is fetched once, after the end, and everybody gets it', () => {
  const request = requestTo('http://h/');
  const answers: unknown[] = [];
  request.requestContent(content => answers.push(['first', content]));
  request.requestContent(content => answers.push(['second', content]));
  // Asking before the end sends nothing; both callers wait until `finished` is set, and then a
  // single command serves them and the third.
  expect(backend.sent('Network.getResponseBody')).toHaveLength(0);
  request.finished = true;
  request.requestContent(content => answers.push(['third', content]));
  expect(backend.sent('Network.getResponseBody')).toHaveLength(1);
  backend.answer('Network.getResponseBody', { body: '', base64Encoded: false });
  // Whoever asks after an empty body has arrived hears null, while those who waited for it got the
  // empty text.
  request.requestContent(content => answers.push(['late', content]));
  expect(answers).toEqual([
    ['first', ''],
    ['second', ''],
    ['third', ''],
    ['late', null],
  ]);

  // A socket has no body to fetch, so the answer is null at once, although the request never
  // finished.
  const socket = requestTo('ws://h/');
  socket.type = resourceTypes.WebSocket;
  socket.requestContent(content => answers.push(['socket', content]));
  expect(answers.at(-1)).toEqual(['socket', null]);
  expect(backend.sent('Network.getResponseBody')).toHaveLength(0);
});

test('a refused body is asked for again, and so is one that was let go; thumbnails do not insist', () => {
  const request = requestTo('http://h/');
  request.finished = true;
  const answers: unknown[] = [];
  const ask = () => request.requestContent((content, refusal) => answers.push(content ?? refusal));
  // A string is a refusal by the backend, an object a result. The one without a body is refused as
  // well, with a message of the front-end's own.
  for (const reply of ['busy', {}, { body: 'here' }, 'gone']) {
    ask();
    backend.answer('Network.getResponseBody', reply);
    // Without dropping it, the text would be kept and the last round would send no command for
    // `gone` to answer.
    if (request.content) request.dropContent();
  }
  expect(answers).toEqual(['busy', 'The reply lacks what was asked for.', 'here', 'gone']);

  const heard = vi.fn();
  smallPicture(request).ask(heard);
  backend.answer('Network.getResponseBody', 'gone');
  // The second ask is heard too, but the refusal is remembered: no further command goes out.
  smallPicture(request).ask(heard);
  expect(heard).toHaveBeenCalledTimes(2);
  expect(backend.sent('Network.getResponseBody')).toHaveLength(0);
});

test('of the bodies that only small pictures needed the latest are kept; what somebody has opened stays', () => {
  const requests = Array.from({ length: 5 }, (_, index) => {
    const request = requestTo(`http://h/${index}`);
    request.finished = true;
    return request;
  });
  // Reads what is there without asking, since asking would fetch the body again or mark it as
  // opened.
  const kept = () => requests.map(({ content }) => content !== undefined);
  const opened = vi.fn();
  for (const [index, request] of requests.entries()) {
    request.glimpseContent(() => {});
    // One is opened while its body is under way, one later.
    if (index === 0) request.requestContent(opened);
    const { id } = backend.sent('Network.getResponseBody').at(-1)!;
    ScrutorBackend.dispatch({ id, result: { body: 'x'.repeat(90_000_000) } });
    if (index === 1) request.requestContent(opened);
  }
  // Requests 0 and 1 were opened and are exempt. Of the other three, two bodies of 90 million
  // characters may stay but not a third, so the oldest, number 2, has gone.
  expect(kept()).toEqual([true, true, false, true, true]);
  expect(opened).toHaveBeenCalledTimes(2);
  // Emptied so that the next answer meets the fetch request 2 needs now that its body is gone.
  backend.commands.length = 0;
  requests[2].requestContent(opened);
  backend.answer('Network.getResponseBody', { body: 'again' });
  expect(opened).toHaveBeenLastCalledWith('again', null);
  expect(kept()).toEqual([true, true, true, true, true]);
  // Only numbers 3 and 4 were never opened; request 2 has been opened since and stays.
  glimpsedBodies.dropAll();
  expect(kept()).toEqual([true, true, true, false, false]);
});

test('a body that is on its way when the list is cleared reaches those who wait for it, and is not kept', () => {
  const request = requestTo('http://h/');
  const heard: unknown[] = [];
  // The encoding is read inside the callback, as it must be: once the callbacks have run, the body
  // is let go.
  request.requestContent(content => heard.push(content, request.contentEncoded));
  request.dropContent();
  request.finished = true;
  backend.answer('Network.getResponseBody', { body: 'AAAA', base64Encoded: true });
  expect(heard).toEqual(['AAAA', true]);
  expect(request.content).toBeUndefined();
});

test('a data URL gives back the very text, or the very bytes', async () => {
  // `#` would start a fragment and `%` an escape if left as they are, and a lone surrogate makes
  // `encodeURIComponent` throw. It comes back as the replacement character, hence the comparison
  // with `toWellFormed()`.
  const text = '<p style="color:#fff">100% é 😀\n\ud800</p>';
  const url = contentAsDataURL(text, 'text/html; charset=ISO-8859-1')!;
  expect(await (await fetch(url)).text()).toBe(text.toWellFormed());
  expect(contentAsDataURL('AAEC', 'image/png', true)).toBe('data:image/png;base64,AAEC');
  // The limit itself is still allowed; one character more is not.
  expect(contentAsDataURL('x'.repeat(1024 * 1024))).toBeDefined();
  expect(contentAsDataURL('x'.repeat(1024 * 1024 + 1))).toBeUndefined();
  expect(contentAsDataURL(null)).toBeUndefined();
  // A server may write what it likes: this must not take minutes.
  const blanks = ' '.repeat(1_000_000);
  expect(contentAsDataURL('', `text/a${blanks}b ; charset=x`)).toBe(`data:text/a${blanks}b;charset=utf-8,`);
});

test('a long-lived socket keeps its latest frames', () => {
  const request = requestTo('ws://h/');
  for (let time = 1; time <= 101; time++) {
    request.addFrame({ opcode: 1, mask: false, payloadData: '' }, time, false);
  }
  // Frame 101 goes past the limit and the ten oldest are gone: times 11 to 101 are 91 frames, and
  // index 0 now means the one of time 11.
  expect(request.frames).toHaveLength(91);
  expect([request.frame(0)?.time, request.frames.at(-1)?.time]).toEqual([11, 101]);
});
