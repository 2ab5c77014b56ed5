/*
 * Follows one cookies view from its empty message through a table that fills and changes while the
 * request goes on. The table is filled with some delay, so its rows are polled, and the same view
 * is used throughout because the table has to keep its selection.
 */
import { expect, test } from 'vitest';
import { RequestCookiesView } from './request-cookies-view.ts';
import { requestWith, showAlone } from './testing.ts';

test('cookies take the place of the message, and those of the response join them', async () => {
  const request = requestWith({ finished: false });
  const view = showAlone(new RequestCookiesView(request));
  expect(view.element.textContent).toBe('This request has no cookies.');

  const rows = () => [...view.element.querySelectorAll<HTMLTableRowElement>('.data tr.revealed')];
  const names = () => rows().map(row => row.cells[0].textContent);
  // Sent as b, a and shown as a, b: the table sorts, and must do so without touching the request's
  // own list.
  request.setRequestHeaders([{ name: 'Cookie', value: 'b=1; a=2' }]);
  await expect.poll(names).toEqual(['Request Cookies', 'a', 'b', 'Response Cookies']);
  expect(view.element.querySelector('.empty-view')).toBeNull();
  // An archive has them as they were sent.
  expect(request.requestCookies?.map(cookie => cookie.name())).toEqual(['b', 'a']);

  // Row 2 is the sent `b`. It gets both the grid's selection and the browser's, and both must
  // outlast the new rows.
  rows()[2].dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  getSelection()!.selectAllChildren(rows()[2].cells[0]);
  request.responseHeaders = [
    { name: 'set-cookie', value: 'c=3; Path=/' },
    { name: 'set-cookie', value: 'b=4' },
  ];
  await expect.poll(names).toEqual(['Request Cookies', 'a', 'b', 'Response Cookies', 'b', 'c']);
  expect(rows().findIndex(row => row.classList.contains('selected'))).toBe(2);
  expect(String(getSelection()).trim()).toBe('b');

  // Also those that come while another tab is shown.
  const parent = view.element.parentElement!;
  // The view compares the cookie lists again when it is shown, so `d` replaces `b` and `c`.
  view.detach();
  request.responseHeaders = [{ name: 'set-cookie', value: 'd=4' }];
  view.show(parent);
  await expect.poll(names).toEqual(['Request Cookies', 'a', 'b', 'Response Cookies', 'd']);
});
