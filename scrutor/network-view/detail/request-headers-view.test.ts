/*
 * Drives the headers tab through a real page: a request is changed by its setters, and the texts
 * of titles and rows are read back from the elements. The helper `show` looks the elements up anew
 * at each call, since a refresh may replace them. Several tests depend on what must not be
 * replaced, such as a selection or an opened part of the body.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { textToCopy } from '../../ui/text/selected-text.ts';
import { RequestHeadersView } from './request-headers-view.ts';
import { requestWith, showAlone, textsOf } from './testing.ts';

/**
 * With this content type a body is split into fields under Form Data; without it the same body is
 * a Request Payload.
 */
const form = 'application/x-www-form-urlencoded';

function show(request: NetworkRequest) {
  const view = showAlone(new RequestHeadersView(request));
  // A hidden section has no `offsetParent`, so it counts as absent and `title` gives undefined for
  // it.
  const section = (title: string) =>
    [...view.element.querySelectorAll<HTMLElement>('.headers-section')].find(
      row => row.offsetParent && row.textContent.startsWith(title),
    );
  return {
    view,
    title: (name: string) => section(name)?.textContent,
    // The rows of a section are in the element that follows its title, not inside the title.
    rows: (name: string) =>
      [...(section(name)?.nextElementSibling?.children ?? [])].map(row => row.textContent),
    toggle(name: string, text: string) {
      const toggles = [...section(name)!.querySelectorAll<HTMLElement>('.header-toggle')];
      toggles.find(toggle => toggle.textContent === text)!.click();
    },
  };
}

test('headers are sorted, counted, and shown as they were sent on demand', () => {
  const request = requestWith();
  request.setRequestHeaders([
    { name: 'b', value: '2' },
    { name: 'A', value: '<b>1</b>' },
  ]);
  const { title, rows, toggle, view } = show(request);
  expect(title('Request Headers')).toBe('Request Headers (2) CAUTION: Provisional headers are shown.');
  expect(rows('Request Headers')).toEqual(['A:<b>1</b>', 'b:2']);

  // The text as sent ends the provisional state: the caution goes, and a toggle for the source
  // takes its place.
  request.setRequestHeadersText('GET /a HTTP/1.1\r\nb: 2\r\n\r\n');
  expect(title('Request Headers')).toBe('Request Headers (2)view source');
  expect(textToCopy(view.element)).toContain('\nRequest Headers (2)\nA: <b>1</b>\nb: 2');
  toggle('Request Headers', 'view source');
  expect(title('Request Headers')).toBe('Request Headers (2)view parsed');
  // The empty line at the end of the text is cut off, while the line break between the lines stays
  // as sent.
  expect(rows('Request Headers')).toEqual(['GET /a HTTP/1.1\r\nb: 2']);

  view.detach();
  request.setRequestHeaders([]);
  expect(rows('Request Headers')).toEqual([]);
});

test('a section opens and closes with each click, also while all is selected', async () => {
  const { view } = show(requestWith({}, 'http://shop.test/?a=1'));
  const title = [...view.element.querySelectorAll<HTMLElement>('.headers-section')].find(
    row => row.offsetParent,
  )!;
  for (const isOpen of [false, true]) {
    // Selected anew for each click, as a click may clear the selection. The section starts open,
    // so the first click closes it.
    getSelection()!.selectAllChildren(view.element);
    await userEvent.click(title, { position: { x: 60, y: 8 } });
    expect(title.classList.contains('expanded')).toBe(isOpen);
  }
});

test('parameters are decoded together, and each section has its own source', () => {
  // In the form, `+%zz` has no equals sign, so it is a name with an empty value, and `%zz` cannot
  // be decoded. In the query, `x=1=2` is split at the first equals sign, and `#end` is no part of
  // it.
  const request = requestWith(
    { requestFormData: 'f=%41&+%zz' },
    'http://h/?a=a+b%20c&bad=%E0%A4%A&x=1=2&y#end',
  );
  request.setRequestHeaders([{ name: 'content-type', value: form }]);
  const { title, rows, toggle } = show(request);
  const query = 'Query String Parameters';
  expect(title(query)).toBe(`${query} (4)view sourceview URL encoded`);
  expect(rows(query)).toEqual(['a:a b c', 'bad:(unable to decode value)', 'x:1=2', 'y:']);
  expect(rows('Form Data')).toEqual(['f:A', '(unable to decode value)']);

  // One flag serves both sections, so this click in the query also changes the form.
  toggle(query, 'view URL encoded');
  expect(rows(query)[0]).toBe('a:a+b%20c');
  expect(rows('Form Data')).toEqual(['f:%41', '+%zz:']);
  // The source toggle belongs to one section: the form keeps its rows and its own toggles.
  toggle(query, 'view source');
  expect(rows(query)).toEqual(['a=a+b%20c&bad=%E0%A4%A&x=1=2&y']);
  expect(title('Form Data')).toBe('Form Data (2)view sourceview decoded');
});

test('a JSON body is a tree with its numbers whole; any other, and its source, is the text as it was sent', () => {
  // The number is beyond 2^53, so `JSON.parse` would round it. The blanks around the body are
  // there to show that the source is not trimmed.
  const text = ' {"id":12345678901234567890}\r\n';
  const { title, rows, toggle } = show(requestWith({ requestFormData: text }));
  // The tree is inside the title element, so its text follows that of the toggle: first the whole
  // value in short, then its members.
  expect(title('Request Payload')).toContain(
    `view source${text.trim().replaceAll('"', '')}id: 12345678901234567890`,
  );
  toggle('Request Payload', 'view source');
  expect(rows('Request Payload')).toEqual([text]);
  toggle('Request Payload', 'view parsed');
  expect(title('Request Payload')).toContain('id: 1234');

  const other = show(requestWith({ requestFormData: ' {"id": ' }));
  expect(other.title('Request Payload')).toBe('Request Payload');
  expect(other.rows('Request Payload')).toEqual([' {"id": ']);
});

test('an answer and its end leave what is selected, and what is open in the body', () => {
  const request = requestWith({ requestFormData: '{"cart":{"items":[]}}', finished: false });
  // A new array with equal content at each call. The view compares lists by identity, so the
  // selection below survives only if the request keeps the list it already has.
  const headers = () => [{ name: 'X-Device', value: 'dev42' }];
  request.setRequestHeaders(headers());
  const { view, title } = show(request);
  const cart = [...view.element.querySelectorAll<HTMLElement>('li')].findLast(row =>
    row.textContent.startsWith('cart'),
  )!;
  cart.click();
  expect(title('Request Payload')).toMatch(/}items: \[\]$/);
  const select = (text: string) => {
    const values = [...view.element.querySelectorAll('.header-value')];
    getSelection()!.selectAllChildren(values.find(value => value.textContent.startsWith(text))!);
  };
  select('dev42');

  request.setRequestHeaders(headers());
  // The text adds a toggle to the title but leaves the rows, since they are still made from the
  // same list.
  request.setRequestHeadersText('GET / HTTP/1.1\r\nX-Device: dev42\r\n\r\n');
  request.statusCode = 200;
  request.statusText = 'OK';
  request.responseHeaders = [{ name: 'A', value: '1' }];
  expect(title('Request Headers')).toBe('Request Headers (1)view source');
  expect(String(getSelection())).toBe('dev42');
  expect(title('Request Payload')).toMatch(/}items: \[\]$/);

  // The end removes the pending mark from the status row without making the row again, which would
  // drop this selection.
  select('200 OK');
  request.finished = true;
  expect(String(getSelection())).toBe('200 OK');
});

test('a body that was announced but not reported is said to be missing', () => {
  const request = requestWith();
  const { title } = show(request);
  const announce = (name: string, value: string) => request.setRequestHeaders([{ name, value }]);
  // A length of 0 announces no body, so nothing is missing.
  announce('Content-Length', '0');
  expect(title('Request Payload')).toBeUndefined();
  // The name counts in either case, and a chunked body is announced without a length.
  for (const [name, value] of [
    ['content-length', '300'],
    ['Transfer-Encoding', 'chunked'],
  ]) {
    announce(name, value);
    expect(title('Request Payload')).toBe('Request Payload The request body was not captured.');
  }
});

test('of an upload of megabytes only what is near the view is laid out, and it is copied as it was sent', () => {
  // Signs of several fonts without a blank, as in pictures, take a browser longest.
  const text = 'a═'.repeat(500_000);
  const request = requestWith({ requestFormData: text });
  const { view } = show(request);
  const body = [...view.element.querySelectorAll<HTMLElement>('.header-value')].at(-1)!;
  expect(body.offsetHeight).toBeGreaterThan(0);
  // The body is cut into pieces, each an element of its own, so that a browser can skip those out
  // of view.
  const last = body.lastElementChild as HTMLElement;
  expect(last.textContent.length).toBeLessThan(20_000);
  // The last piece takes up just the room set aside for it, as one whose content is skipped does.
  expect(`auto ${last.offsetHeight}px`).toBe(getComputedStyle(last).containIntrinsicHeight);
  getSelection()!.selectAllChildren(body);
  // Compared before `expect` sees it, so a failure does not print two texts of a million
  // characters.
  expect(String(getSelection()) === text).toBe(true);
});

test('until the exchange has ended, its status says so', () => {
  const request = requestWith({ finished: false, statusCode: 0 });
  const { view } = show(request);
  const state = () => {
    const image = view.element.querySelector('.resource-status-image')!;
    // The first value is the URL and is left out. The pattern takes the colour from a class such
    // as `gray-ball`.
    return [...textsOf(view, '.header-value').slice(1), /\w+(?=-ball)/.exec(image.className)![0]];
  };
  expect(state()).toEqual(['GET', 'Pending', 'gray']);
  request.statusCode = 200;
  // The view follows the change of the headers and reads the status along with them.
  request.responseHeaders = [];
  expect(state()).toEqual(['GET', '200 OK Pending', 'gray']);
  request.finished = true;
  expect(state()).toEqual(['GET', '200 OK', 'green']);

  // Ended with neither status nor failure: there is nothing to tell, so method and status have no
  // rows.
  const bare = show(requestWith({ statusCode: 0 }));
  expect(textsOf(bare.view, '.header-name')).toEqual(['Request URL:']);

  // 304 is green although it lies among the redirects, where 302 is orange.
  const balls = { 200: 'green', 304: 'green', 302: 'orange', 404: 'red', 500: 'red' };
  for (const [statusCode, color] of Object.entries(balls)) {
    const shown = show(requestWith({ statusCode: Number(statusCode), cached: true }));
    expect(shown.view.element.querySelector(`.${color}-ball`), statusCode).not.toBeNull();
    expect(textsOf(shown.view, '.header-value').at(-1)).toBe(`${statusCode} OK (from cache)`);
  }
});

test('a broken exchange says so, and why, also without a status', () => {
  const failure = { failed: true, localizedFailDescription: 'Connection reset' };
  // A failure is put behind the status if there is one, and otherwise stands alone without a
  // leading blank.
  for (const [fields, text] of [
    [{ ...failure }, '200 OK (failed) Connection reset'],
    [{ ...failure, canceled: true, statusCode: undefined }, '(canceled) Connection reset'],
  ] as const) {
    const { view } = show(requestWith(fields));
    expect(textsOf(view, '.header-value').at(-1)).toBe(text);
    expect(view.element.querySelector('.red-ball')).not.toBeNull();
  }
});

test('the fields of a huge form get their rows stretch by stretch', () => {
  // The first 500 fields have rows at once. The other 49,501 are put in groups of 500: 99 full
  // ones and a last one with a single field, 100 in all.
  const requestFormData = Array.from({ length: 50_001 }, (_, index) => `f${index + 1}=v`).join('&');
  const request = requestWith({ requestFormData });
  request.setRequestHeaders([{ name: 'Content-Type', value: form }]);
  const { view } = show(request);
  const groups = view.element.querySelectorAll<HTMLElement>('.children > .parent');
  expect([groups[0].textContent, groups.length]).toEqual(['[501 … 1000]', 100]);
  groups[99].click();
  // After the click there are 500 + 1 names, and `f50001` comes right behind `f500` because the
  // groups between them are still closed. The filter drops names such as Request URL.
  const names = textsOf(view, '.header-name').filter(name => name.startsWith('f'));
  expect([names.length, ...names.slice(-2)]).toEqual([501, 'f500:', 'f50001:']);
});
