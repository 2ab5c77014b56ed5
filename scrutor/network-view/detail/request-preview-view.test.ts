/*
 * Checks which view a response body gets in the preview and response tabs, and when that body is
 * asked for. Apart from the last test, which calls the JSON parser directly, each one builds a
 * request, shows a view of it and then has the fake backend answer `Network.getResponseBody`. The
 * expectations follow the answer without any waiting, so the code views have to be loaded before
 * the first test runs. The backend is a shared variable that is set anew for each test.
 */
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { startModels, type TestBackend } from '../../network/testing.ts';
import { codeViewPiece } from '../../source-view/code-view.ts';
import { FontView } from '../../source-view/content/font-view.ts';
import { ImageView } from '../../source-view/content/image-view.ts';
import { RequestHTMLView } from './content/request-html-view.ts';
import { RequestJSONView } from './content/request-json-view.ts';
import { NetworkItemView } from './network-item-view.ts';
import { RequestPreviewView } from './request-preview-view.ts';
import { RequestResponseView } from './request-response-view.ts';
import { requestWith, showAlone } from './testing.ts';

let backend: TestBackend;

// The tests are synchronous and cannot wait for the code views themselves, so the promise holds
// them all back until `use` has called back.
beforeAll(() => new Promise(arrived => codeViewPiece.use(arrived)));

beforeEach(() => {
  backend = startModels();
});

const { Document, Font, Image, Other, Script, XHR } = resourceTypes;

// The third value of a case is read in three ways: 'text' means the response tab's own text view,
// any other string is the whole message shown, and a class is the one that the inner view must
// have.
test('each body has the view that tells most about it', () => {
  const json = '{"a":1}';
  const tree = RequestJSONView;
  const page = RequestHTMLView;
  // Several rows differ in one detail to pin the order of the choices. A broken '{"a":' falls
  // through from the tree to the text, and a 404 page of 2 ** 20 + 1 characters is shown as text
  // where the short '<p>' gets a page.
  const cases: [Partial<NetworkRequest>, string, unknown][] = [
    [{ type: Other, mimeType: 'application/json' }, json, tree],
    [{ type: Other, mimeType: 'application/json; charset=utf-8' }, json, tree],
    [{ type: Document, mimeType: 'application/hal+json; v=1' }, json, tree],
    [{ type: XHR, mimeType: 'application/json' }, '{"a":', 'text'],
    [{ type: Document, mimeType: 'text/html', statusCode: 404 }, '<p>', page],
    [{ type: XHR, mimeType: 'application/json', statusCode: 404 }, json, tree],
    [{ type: Document, mimeType: 'text/html', statusCode: 404 }, 'x'.repeat(2 ** 20 + 1), 'text'],
    [{ type: XHR, mimeType: 'text/plain' }, json, tree],
    [{ type: XHR, mimeType: 'text/html' }, '<p>', page],
    [{ type: Document, mimeType: 'text/html' }, '<p>', 'text'],
    [{ type: Other, mimeType: 'application/xml; charset=utf-8' }, '<a/>', 'text'],
    [{ type: Other }, 'without a type', 'text'],
    [{ type: Other, mimeType: 'application/octet-stream' }, 'came unencoded', 'text'],
    [{ type: Image, mimeType: 'image/svg+xml' }, '<svg/>', ImageView],
    [{ type: Image, mimeType: 'image/png' }, 'AAAA', ImageView],
    [{ type: XHR, mimeType: 'image/png' }, 'AAAA', ImageView],
    [{ type: Document, mimeType: 'image/png' }, 'AAAA', ImageView],
    [{ type: Other, mimeType: 'image/png' }, 'AAAA', 'This request has no preview available.'],
    [{ type: Image, mimeType: 'image/png', statusCode: 403 }, json, tree],
    [{ type: Image, mimeType: 'image/png' }, 'Not here', 'text'],
    [{ type: Font, mimeType: 'font/ttf' }, 'AAAA', FontView],
    [{ type: Other, mimeType: 'video/mp4' }, 'AAAA', 'This request has no preview available.'],
    [{ type: Script }, '', 'This request has no preview available.'],
  ];
  for (const [fields, body, expected] of cases) {
    const request = requestWith(fields);
    const responseView = new RequestResponseView(request);
    const view = showAlone(new RequestPreviewView(request, responseView));
    // Checked before the answer is given, so that a view that did not wait for the body would fail
    // here.
    expect(view.element.textContent).toBe('The response is still on its way.');
    // 'AAAA' is base64 for three zero bytes, which is no text. The other bodies are passed as they
    // stand, which is how 'Not here' under image/png ends up as text.
    backend.answer('Network.getResponseBody', { body, base64Encoded: body === 'AAAA' });

    // Names the failing case. The type is replaced by its name to keep the label readable, and the
    // body is cut because one of them has over a million characters.
    const shown = `${JSON.stringify({ ...fields, type: fields.type!.name() })} ${body.slice(0, 9)}`;
    // `toBe` compares identity: an equal second text view would fail, since both tabs have to
    // share one.
    if (expected === 'text') expect(view.innerView, shown).toBe(responseView.textView);
    else if (typeof expected === 'string') expect(view.element.textContent, shown).toBe(expected);
    else expect(view.innerView?.constructor, shown).toBe(expected);
  }
});

// A row holds title, type, MIME type, body, base64 flag and the text expected. `btoa` takes one
// character per byte, so '\xc3\xa9' is the UTF-8 form of é, while the lone '\xff' is invalid there
// and becomes U+FFFD. '<p>a b' has characters that base64 does not know, so it must appear
// unchanged despite its flag.
test.for([
  ['a drawing', Image, 'image/svg+xml', '<svg/>', false, '<svg/>'],
  ['text that came as base64', Other, 'text/plain', btoa('caf\xc3\xa9 \xff'), true, 'café \ufffd'],
  ['another charset', Other, 'text/plain; charset="ISO-8859-1"', btoa('caf\xe9'), true, 'café'],
  ['a charset with zero bytes', Other, 'text/plain; charset=utf-16le', btoa('h\0i\0'), true, 'hi'],
  ['a charset that nobody knows', Other, 'application/x-ndjson; charset=odd', btoa('{}'), true, '{}'],
  ['an error in place of a picture', Image, 'image/png', '{"error":1}', false, '{"error":1}'],
  ['what only claims to be base64', Other, 'text/plain', '<p>a b', true, '<p>a b'],
] as const)('the response can be read: %s', ([, type, mimeType, body, base64Encoded, text]) => {
  const view = showAlone(new RequestResponseView(requestWith({ type, mimeType })));
  backend.answer('Network.getResponseBody', { body, base64Encoded });
  expect(view.textView!.textEditor.text()).toBe(text);
});

// A string given as the reply makes the question fail with that reason. Both tabs fail once, then
// the preview is opened again and gets a body: a failure must not be kept as if it were the
// content.
test('a refusal is no empty answer: it shows its reason, and the next look asks again', () => {
  const request = requestWith({ type: Script });
  const view = showAlone(new NetworkItemView(request));
  for (const tab of ['preview', 'response']) {
    view.selectTab(tab);
    backend.answer('Network.getResponseBody', 'busy');
    expect(view.visibleView!.element.textContent).toBe('The content could not be loaded: busy');
  }
  view.selectTab('preview');
  backend.answer('Network.getResponseBody', { body: 'let a;' });
  expect(view.textView!.textEditor.text()).toBe('let a;');
});

test('a body whose answer was lost is asked for once more when the tab is shown after a while', () => {
  // The clock is faked so that the time can jump without waiting. It is restored by a hook because
  // a failed expectation would skip a last line of the test.
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  onTestFinished(() => now.mockRestore());
  const view = showAlone(new RequestResponseView(requestWith({ type: Script })));
  // With the first showing at 0 ms this makes three looks, but they may lead to two questions
  // only.
  for (const time of [20_000, 40_000]) {
    now.mockReturnValue(time);
    showAlone(view);
  }
  expect(backend.sent('Network.getResponseBody')).toHaveLength(2);
  backend.answer('Network.getResponseBody', { body: 'let a;' });
  expect(view.textView!.textEditor.text()).toBe('let a;');
});

// The sizes count bytes after decoding: four base64 characters of 6 bits are 24 bits, hence 3 B
// for 'AAAA'. The second row claims to be text/plain, yet its bytes decide. With status 204 the
// body 'No data' counts as none at all.
test.for([
  [
    { type: Image, mimeType: 'image/png' },
    { body: 'AAAA', base64Encoded: true },
    'This response is binary: 3\u2009B.',
  ],
  [
    { type: XHR, mimeType: 'text/plain' },
    { body: btoa('\x1f\x8b\0'), base64Encoded: true },
    'This response is binary: 3\u2009B.',
  ],
  // Texts alone may come unencoded, but a phone cannot tell these from one.
  [{ type: XHR }, { body: '\n\x05hello' }, 'This response is binary: 7\u2009B.'],
  [{ type: XHR }, { body: '' }, 'This request has no response data available.'],
  [{ type: XHR, statusCode: 204 }, 'No data', 'This request has no response data available.'],
] as const)('a response that is no text says what it is: %j', ([fields, reply, text]) => {
  const view = showAlone(new RequestResponseView(requestWith(fields)));
  backend.answer('Network.getResponseBody', reply);
  expect(view.element.textContent).toBe(text);
});

test('JSON that came as base64 is a tree all the same, in the charset that its header names', () => {
  // The charset stands in the header alone, while `mimeType` is bare, so the text comes out right
  // only if the header is consulted.
  const responseHeaders = [{ name: 'content-type', value: 'application/json;charset=windows-1251' }];
  const request = requestWith({ type: Other, mimeType: 'application/json', responseHeaders });
  const view = showAlone(new RequestPreviewView(request, new RequestResponseView(request)));
  // The byte E6 is ж in windows-1251. Read as UTF-8 it would be an incomplete sequence, and the
  // key would be lost.
  backend.answer('Network.getResponseBody', { body: btoa('{"\xe6":1}'), base64Encoded: true });
  expect(view.element.textContent).toContain('ж: 1');
});

// Opening the tabs of an unfinished request asks for nothing; the end of the request then leads to
// a single question, although both tabs are already there.
test('preview and response share one text and one fetch, also when they were opened before the end', () => {
  const request = requestWith({ type: Script, finished: false });
  const view = showAlone(new NetworkItemView(request));
  for (const tab of ['preview', 'response', 'preview']) view.selectTab(tab);
  expect(backend.sent('Network.getResponseBody')).toHaveLength(0);
  // This assignment is what sets off the fetch: nothing else happens between the count of 0 and
  // the count of 1.
  request.finished = true;
  expect(backend.sent('Network.getResponseBody')).toHaveLength(1);
  backend.answer('Network.getResponseBody', { body: 'let a;' });

  for (const tab of ['preview', 'response', 'preview']) {
    view.selectTab(tab);
    expect(view.textView!.textEditor.text()).toBe('let a;');
    // An element has one parent at a time, so the shared text has to move into whichever tab is
    // visible. Going back to the preview checks that it also returns.
    expect(view.visibleView!.element.contains(view.textView!.element), tab).toBe(true);
    expect(view.canHighlightPosition()).toBe(true);
  }
  view.selectTab('headers');
  expect([view.textView, view.canHighlightPosition()]).toEqual([undefined, false]);
  // Neither the changes between the tabs nor the headers have asked for the body again.
  expect(backend.sent('Network.getResponseBody')).toHaveLength(0);
});

test('pages run no scripts and live as long as they are seen', () => {
  // The error status is what brings up the page: the same type and MIME type without it are shown
  // as text, as the first test has it.
  const request = requestWith({ type: Document, mimeType: 'text/html', statusCode: 404 });
  const view = showAlone(new RequestPreviewView(request, new RequestResponseView(request)));
  backend.answer('Network.getResponseBody', { body: '<p>Gone' });
  const frame = view.element.querySelector('iframe')!;
  const { body } = frame.contentDocument!;
  // Without `allow-scripts` in the sandbox the page runs none. `allow-same-origin` lets the code
  // outside reach the frame's document, which this test needs as well.
  expect([frame.getAttribute('sandbox'), body.textContent]).toEqual(['allow-same-origin', 'Gone']);
  // The buttons at the thumb would lead out of the window.
  const release = (button: number) =>
    body.dispatchEvent(new MouseEvent('mouseup', { bubbles: true, cancelable: true, button }));
  // `dispatchEvent` returns false once a listener has prevented the default. Buttons 3 and 4 are
  // back and forward and have to be stopped; the other three keep their effect.
  expect([0, 1, 2, 3, 4].map(release)).toEqual([true, true, true, false, false]);
  // Hiding the view has to drop the frame itself, and with it the page inside.
  view.detach();
  expect(view.element.querySelector('iframe')).toBeNull();
});

test('JSON is found behind a guard and inside one call', () => {
  // A bare string or number is no tree, not even inside a call, and two values in a row are
  // refused. The ')' within a string must not be taken for the end of the call.
  // 12345678901234567890 is beyond 2 ** 53, so it is expected as a bigint that keeps its digits.
  const cases: [string, unknown][] = [
    [' {"a":1} ', { data: { a: 1 }, prefix: '', suffix: '' }],
    [`)]}',\n[1]`, { data: [1], prefix: `)]}',`, suffix: '' }],
    ['while(1);{}', { data: {}, prefix: 'while(1);', suffix: '' }],
    ['/**/ jQuery.cb_1( {"a":")"} );\n', { data: { a: ')' }, prefix: '/**/ jQuery.cb_1(', suffix: ');' }],
    ['[12345678901234567890]', { data: [12345678901234567890n], prefix: '', suffix: '' }],
    ['"text"', undefined],
    ['12', undefined],
    ['f(1)', undefined],
    ['{"a":1} {"a":2}', undefined],
    ['{a:1}', undefined],
    ['', undefined],
  ];
  for (const [text, parsed] of cases) expect(RequestJSONView.parseJSON(text), text).toEqual(parsed);
});
