/*
 * Checks two duties of the tabbed view of a request: which tab it opens on, and when it calls back
 * because the shown text changed. The chosen tab lives in a setting shared by all views, and the
 * tests read it back after each kind of selection.
 */
import { beforeEach, expect, test } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { startModels } from '../../network/testing.ts';
import { NetworkItemView } from './network-item-view.ts';
import type { RequestView } from './request-view.ts';
import { requestWith, showAlone } from './testing.ts';

beforeEach(() => {
  startModels();
  // The setting outlives a view, so without this a test would start on the tab that an earlier one
  // left there.
  settings.resourceViewTab.set('preview');
});

test('opens on the tab that the user chose last, as far as the request has it', () => {
  const socket = { type: resourceTypes.WebSocket };
  expect(showAlone(new NetworkItemView(requestWith())).selectedTabId).toBe('preview');
  // A WebSocket request gets no preview tab, so the view falls back to the headers.
  expect(showAlone(new NetworkItemView(requestWith(socket))).selectedTabId).toBe('headers');

  const view = showAlone(new NetworkItemView(requestWith(socket)));
  // A selection by code is no user gesture and leaves the setting alone; the mousedown below is
  // one.
  view.selectTab('timing');
  expect(settings.resourceViewTab.get()).toBe('preview');
  view.element.querySelector('#tab-frames')!.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  expect(settings.resourceViewTab.get()).toBe('frames');

  const { element } = view;
  const parent = element.parentElement!;
  // Showing the view again runs `wasShown`, which takes the tab from the setting once more.
  view.detach();
  view.show(parent);
  expect(view.selectedTabId).toBe('frames');
  // The fallback is not stored: this request has no frames, yet the setting keeps them for the
  // next one.
  expect(showAlone(new NetworkItemView(requestWith())).selectedTabId).toBe('headers');
  expect(settings.resourceViewTab.get()).toBe('frames');
});

test('tells whenever there is something else to read in the shown tab', () => {
  const request = requestWith({ finished: false });
  const read = () =>
    Array.from((view.visibleView as RequestView).searchedRows() ?? [], row => row.text).join('\n');
  let announced = '';
  const view = new NetworkItemView(request, () => (announced = read()));
  showAlone(view);
  const header = (name: string, value: string) => [{ name, value }];
  for (const [tab, change, text] of [
    ['headers', () => request.setRequestHeaders(header('X-Trace', 'sent')), 'sent'],
    ['cookies', () => request.setRequestHeaders(header('Cookie', 'sid=abc')), 'abc'],
    ['cookies', () => (request.responseHeaders = header('Set-Cookie', 'theme=dark')), 'dark'],
    ['timing', () => (request.finished = true), 'no detailed timing info.'],
  ] as const) {
    view.selectTab(tab);
    // The text must be absent before the change, or finding it afterwards would prove nothing.
    expect(read()).not.toContain(text);
    change();
    expect(announced).toContain(text);
  }
});
