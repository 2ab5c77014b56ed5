/*
 * Sends synthetic clicks through documentClick, which listens in the capture phase as it does in
 * the window, and watches where a link ends up: at a stubbed panel, in showPanel or in
 * window.open. Both panel stubs return undefined unless a test says otherwise, which counts as
 * declining the link. The stubs live as long as the module, so the tests rely on the hooks to
 * clear calls and to renew timers, panels and view.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Velsor } from '../foundation/velsor.ts';
import type { Panel } from '../shell/panel.ts';
import type { ScrutorView } from '../shell/scrutor-view.ts';
import { markBeingEdited } from '../ui/input/editing.ts';
import { documentClick } from './links.ts';

const network = { name: 'network', showAnchorLocation: vi.fn() };
const sources = { name: 'sources', showAnchorLocation: vi.fn() };
const showPanel = vi.fn();
const open = vi.spyOn(window, 'open').mockReturnValue(null);

beforeEach(() => {
  vi.useFakeTimers();
  // A preferred panel counts only when this map has it, so 'sources' must be in here for the first
  // test.
  Velsor.panels = new Map([['sources', sources as unknown as Panel]]);
  Velsor.scrutorView = {
    showPanel,
    panelDescriptor: (name: string) => [network, sources].find(panel => panel.name === name),
  } as unknown as ScrutorView;
  document.addEventListener('click', documentClick, true);
});

afterEach(() => {
  document.removeEventListener('click', documentClick, true);
  document.body.replaceChildren();
  vi.useRealTimers();
  // Clears the calls but keeps return values, so window.open stays stubbed throughout.
  vi.clearAllMocks();
});

function createLink(href: string, marks: object = {}): HTMLAnchorElement {
  const link = Object.assign(document.createElement('a'), { href, className: 'gravik-html-external-link' });
  document.body.append(Object.assign(link, marks));
  return link;
}

/** Returns whether the click got through to the link, which the browser would then follow. */
function click(link: Element, detail = 1): boolean {
  // Stands for the browser's own step and cancels it, so that a click that gets through does not
  // navigate the test page.
  const reached = vi.fn((event: Event) => event.preventDefault());
  link.addEventListener('click', reached, { once: true });
  link.dispatchEvent(new MouseEvent('click', { detail, bubbles: true, cancelable: true }));
  return reached.mock.calls.length > 0;
}

test('a link goes to the panel that it prefers, to the next that knows it, or to a new tab', () => {
  const link = createLink('http://h/x', { preferredPanel: 'sources' });
  expect(click(link)).toBe(false);
  expect(network.showAnchorLocation).toHaveBeenCalledExactlyOnceWith(link);
  expect(open).toHaveBeenCalledExactlyOnceWith('http://h/x', '_blank', 'noopener');

  network.showAnchorLocation.mockReturnValueOnce(true);
  click(link);
  expect(link.className).toBe('gravik-html-resource-link');
  sources.showAnchorLocation.mockReturnValueOnce(true);
  click(link);
  // One call from each of the first two clicks; the third ended at sources, which is asked first.
  expect(network.showAnchorLocation).toHaveBeenCalledTimes(2);
  expect(open).toHaveBeenCalledOnce();
});

test('a link to what was captured asks for nothing, and says when that has gone', () => {
  Velsor.showErrorMessage = vi.fn();
  const link = createLink('http://h/x', { className: 'gravik-html-resource-link' });
  expect(click(link)).toBe(false);
  expect(Velsor.showErrorMessage).toHaveBeenCalledOnce();
  expect(open).not.toHaveBeenCalled();
});

test('some links name a panel, and a text that is edited is none', () => {
  click(createLink('gravik-link-action://show-panel/logs'));
  expect(showPanel).toHaveBeenCalledExactlyOnceWith('logs');
  const edited = createLink('http://h/');
  markBeingEdited(edited, true);
  // The click is consumed before the check for editing, so it does not reach the link either.
  expect(click(edited)).toBe(false);
  markBeingEdited(edited, false);
  expect(open).not.toHaveBeenCalled();
});

test('a link that waits for a double click follows a single one only', () => {
  const link = createLink('http://h/1', { preventFollowOnDoubleClick: true });
  click(link);
  // Its count of 2 clears the pending timer and starts none.
  click(link, 2);
  vi.runAllTimers();
  expect(open).not.toHaveBeenCalled();
  click(link);
  // All links share one timer, so this click also drops the one that waits for the first link.
  click(createLink('http://h/2', { preventFollowOnDoubleClick: true }));
  vi.runAllTimers();
  expect(open.mock.calls.map(([url]) => url)).toEqual(['http://h/2']);
  // Pressed by a key.
  click(link, 0);
  vi.runAllTimers();
  expect(open).toHaveBeenLastCalledWith('http://h/1', '_blank', 'noopener');
});

test('a link with a target of its own is the browser’s, or waits as well and then opens a tab, whichever panel knows it', () => {
  network.showAnchorLocation.mockReturnValue(true);
  expect(click(createLink('http://h/', { target: '_blank' }))).toBe(true);
  const link = createLink('http://h/1', { preventFollowOnDoubleClick: true, target: '_blank' });
  expect([click(link), click(link, 2)]).toEqual([false, false]);
  vi.runAllTimers();
  expect(open).not.toHaveBeenCalled();
  // The target is checked before the panels, so the tab opens although network would take the
  // link.
  click(link);
  vi.runAllTimers();
  // The lasting return value would outlive clearAllMocks.
  network.showAnchorLocation.mockReset();
  expect(open).toHaveBeenCalledExactlyOnceWith('http://h/1', '_blank', 'noopener');
});
