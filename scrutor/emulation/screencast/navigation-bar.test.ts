import { beforeEach, expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { startModels, type TestBackend } from '../../network/testing.ts';
import { NavigationBar } from './navigation-bar.ts';

let backend: TestBackend;
let bar: HTMLElement;
const focusPage = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  backend = startModels();
  Object.assign(Velsor, { workspace: { unsavedSourceCodes: () => [] } });
  focusPage.mockReset();
  bar = new NavigationBar(focusPage).element;
  document.body.append(bar);
  return () => {
    bar.remove();
    vi.useRealTimers();
  };
});

const field = () => bar.querySelector('input')!;
const button = (name: string) => bar.querySelector<HTMLButtonElement>(`.${name}`)!;

function answerHistory(currentIndex: number, ...urls: string[]): void {
  backend.answer('Page.getNavigationHistory', {
    currentIndex,
    entries: urls.map((url, index) => ({ id: 10 + index, url })),
  });
}

test('walks the history, and keeps it when a reply has none', () => {
  const state = () => [button('back').disabled, button('forward').disabled, field().value];
  answerHistory(1, 'file:///a', 'https://shop.test/');
  expect(state()).toEqual([false, true, 'shop.test/']);
  button('back').click();
  expect(backend.sent('Page.navigateToHistoryEntry')[0].params).toEqual({ entryId: 10 });
  answerHistory(5, 'file:///a');
  expect(state()).toEqual([false, true, 'shop.test/']);
  Velsor.resourceTreeModel.dispatchEventToListeners('InspectedURLChanged', 'file:///a');
  answerHistory(0, 'file:///a', 'https://shop.test/');
  expect(state()).toEqual([true, false, 'file:///a']);

  button('forward').click();
  Velsor.resourceTreeModel.dispatchEventToListeners('InspectedURLChanged', '');
  answerHistory(1, 'file:///a', 'https://overtaken.test/');
  expect(state()).toEqual([true, false, 'file:///a']);
});

test('a page that moves on leaves a half-typed address, and a button at the end hands the focus on', () => {
  const moveOn = (...history: Parameters<typeof answerHistory>) => {
    Velsor.resourceTreeModel.dispatchEventToListeners('InspectedURLChanged', '');
    answerHistory(...history);
  };
  answerHistory(0, 'http://a/');
  field().focus();
  moveOn(1, 'http://a/', 'http://b/');
  expect(field().value).toBe('b/');
  field().value = 'b/c';
  moveOn(2, 'http://a/', 'http://b/', 'http://d/');
  expect(field().value).toBe('b/c');

  button('back').focus();
  moveOn(1, 'http://a/', 'http://b/');
  expect([field().value, focusPage.mock.calls.length]).toEqual(['b/', 0]);
  moveOn(0, 'http://a/', 'http://b/');
  expect(focusPage).toHaveBeenCalledOnce();
});

test.each([
  ['shop.test/', 'https://shop.test/'],
  ['shop.test:8080', 'http://shop.test:8080'],
  ['About:blank', 'About:blank'],
  ['HTTPS://other.test', 'HTTPS://other.test'],
  ['other.test/?to=https://shop.test', 'http://other.test/?to=https://shop.test'],
  ['', undefined],
])('Enter on "%s" goes to %s', (text, url) => {
  answerHistory(0, 'https://shop.test/');
  field().value = text;
  field().dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter' }));
  expect(backend.sent('Page.navigate')[0]?.params?.url).toBe(url);
});

test('a refused address is told of', () => {
  Velsor.showErrorMessage = vi.fn();
  field().value = 'shop.test/fr/';
  field().dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter' }));
  backend.refuse('Page.navigate', 'Busy');
  expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith('The page could not be left: Busy');
});

test("the progress follows a navigation's own requests, never back, and goes after the load", () => {
  const navigate = () => Velsor.resourceTreeModel.dispatchEventToListeners('MainFrameNavigated', {} as never);
  const start = (requestId: string) =>
    backend.report('Network.requestWillBeSent', {
      requestId,
      request: { url: 'http://a.test/' },
      timestamp: 1,
    });
  const finish = (requestId: string) =>
    backend.report('Network.loadingFinished', { requestId, timestamp: 2 });
  const widthAfter = (milliseconds: number) => {
    vi.advanceTimersByTime(milliseconds);
    return button('progress').style.width;
  };
  start('before');
  navigate();
  for (const id of 'abcd') start(id);
  backend.report('Network.webSocketCreated', { requestId: 'socket', url: 'ws://a.test/' });
  finish('before');
  finish('a');
  expect([widthAfter(499), widthAfter(1)]).toEqual(['10%', '22.5%']);
  for (const id of 'efghijkl') start(id);
  finish('b');
  expect(widthAfter(500)).toBe('22.5%');

  finish('c');
  backend.report('Page.loadEventFired', { timestamp: 3 });
  expect(widthAfter(0)).toBe('100%');
  navigate();
  expect(widthAfter(500)).toBe('10%');
  backend.report('Page.loadEventFired', { timestamp: 4 });
  expect(widthAfter(500)).toBe('0%');
});
