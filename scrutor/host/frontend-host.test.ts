/*
 * Covers what the plain page's host does by itself, copying and keeping a hidden page's title
 * moving, and how `useMessages` turns a host's operations into numbered messages.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { Velsor } from '../foundation/velsor.ts';
import { useMessages } from './embedder.ts';
import {
  ScrutorFrontendHost,
  type ScrutorFrontendHostAPI,
  ScrutorFrontendHostStub,
} from './frontend-host.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a refused copy is shown', () => {
  const refused = vi.fn();
  Velsor.showClipboardAccessDeniedScreen = refused;
  vi.spyOn(document, 'execCommand').mockReturnValueOnce(false);
  ScrutorFrontendHost.copyText('a');
  expect(refused.mock.calls).toEqual([['a']]);
});

test('the title of a hidden page changes now and then, and stays', () => {
  vi.useFakeTimers();
  document.title = 'Scrutor';
  const set = vi.spyOn(document, 'title', 'set');
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
  // The fake clock has to be in place by now, or the interval would run on the real one. Its first
  // tick finds the page visible, its second finds it hidden.
  new ScrutorFrontendHostStub().loaded();
  vi.advanceTimersByTime(60_000);
  expect(set).not.toHaveBeenCalled();
  hidden.mockReturnValue(true);
  vi.advanceTimersByTime(60_000);
  expect(set.mock.calls).toEqual([[''], ['Scrutor']]);
});

test('an embedder gets messages and acknowledges them', () => {
  const messages: unknown[] = [];
  const provided: ScrutorFrontendHostAPI = new ScrutorFrontendHostStub();
  provided.sendMessageToEmbedder = message => messages.push(JSON.parse(message));
  const host = useMessages(provided);
  host.save('a', 'text', true);
  // Only the last address is sent on; the refused ones use up no number, so it gets 2.
  for (const url of ['file:///etc/passwd', 'steam://run/1', 'http://h/']) host.openInNewTab(url);
  const acknowledged = vi.fn();
  (host.indexPath as (...args: unknown[]) => void)(1, '/a', acknowledged);
  expect(messages).toEqual([
    { id: 1, method: 'save', params: ['a', 'text', true] },
    { id: 2, method: 'openInNewTab', params: ['http://h/'] },
    { id: 3, method: 'indexPath', params: [1, '/a'] },
  ]);
  // Message 1 has no callback to call, and the one of message 3 is called for the first
  // acknowledgement only.
  for (const id of [1, 3, 3]) host.embedderMessageAck(id, 'no');
  expect(acknowledged.mock.calls).toEqual([['no']]);
});
