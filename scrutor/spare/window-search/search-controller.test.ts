/*
 * Drives the window's find bar through two fake hosts, one for the main window and one for the
 * drawer, with real key presses wherever focus matters. Each test builds fresh hosts and a
 * controller, then reads the outcome from the hosts' footers, the page's elements and the calls
 * recorded on the fake providers.
 */
import '../../ui/icons.css';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createChild } from '../../foundation/page/elements.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { textsOf } from '../../sources/panes/testing.ts';
import { SearchController } from './search-controller.ts';
import type { SearchHost, SearchProvider } from './search-host.ts';

/**
 * Looked up at each use, since the bar enters and leaves the page; it is null while the bar is
 * closed.
 */
const field = () => document.querySelector<HTMLInputElement>('.search-replace')!;

afterEach(() => {
  // Takes back the platform spy, which would otherwise answer "mac" in later tests.
  vi.restoreAllMocks();
});

function createProvider(more: Partial<SearchProvider> = {}) {
  // The extra members are spread before the recorders, so a test can change what a provider
  // answers but cannot replace the functions whose calls it counts.
  return {
    canSearchAndReplace: () => false,
    minimalSearchQuerySize: () => 0,
    ...more,
    performSearch: vi.fn(),
    searchCanceled: vi.fn(),
    jumpToNextSearchResult: vi.fn(),
    jumpToPreviousSearchResult: vi.fn(),
  };
}

class Host implements SearchHost {
  readonly element = createChild(document.body, 'div');
  readonly button = createChild(this.element, 'button');
  readonly footer = createChild(this.element, 'div');

  constructor(public provider?: SearchProvider) {}

  getSearchProvider() {
    return this.provider;
  }

  setFooterElement(element?: HTMLElement) {
    // Without an element an empty text node remains, which childElementCount does not count, so a
    // closed bar reads as 0.
    this.footer.replaceChildren(element ?? '');
  }
}

function start(inWindow?: SearchProvider, inDrawer?: SearchProvider) {
  // Removes the hosts and the bar of the previous test, which also sends the focus back to the
  // body.
  document.body.replaceChildren();
  const [main, drawer] = [new Host(inWindow), new Host(inDrawer)];
  return { main, drawer, controller: new SearchController(main, drawer) };
}

test('the bar opens where the focus is, if there is something to search', async () => {
  const { main, drawer, controller } = start(createProvider(), createProvider());
  const open = () => {
    controller.showSearchField();
    return [main, drawer].map(({ footer }) => footer.childElementCount);
  };
  expect(open()).toEqual([1, 0]);
  drawer.button.focus();
  // At the second opening the focus is in the bar itself, within the drawer's footer, and the bar
  // must still reopen in the drawer.
  expect([open(), open()]).toEqual([
    [0, 1],
    [0, 1],
  ]);
  await userEvent.keyboard('{Escape}');
  expect([controller.isSearchVisible(), field()]).toEqual([false, null]);

  drawer.provider = undefined;
  drawer.button.focus();
  // The focus is in the drawer, but with no provider there the main window gets the bar.
  expect(open()).toEqual([1, 0]);
  main.provider = undefined;
  expect([open(), controller.isSearchVisible()]).toEqual([[0, 0], false]);
});

test('the provider is asked at each use, and only its counts are shown', async () => {
  // The provider's functions read these variables when called, so changing them later changes its
  // answers while the bar is open.
  let [minimum, canReplace] = [3, true];
  const provider = createProvider({
    minimalSearchQuerySize: () => minimum,
    canSearchAndReplace: () => canReplace,
  });
  const other: SearchProvider = createProvider();
  const { main, controller } = start(provider);
  controller.showSearchField();
  await userEvent.keyboard('a');
  minimum = 2;
  await userEvent.keyboard('b');
  // One letter is below the minimum of 3 and starts nothing; "ab" reaches the lowered minimum of
  // 2, so there is exactly one search.
  expect(provider.performSearch.mock.calls).toEqual([['ab', true]]);
  controller.updateSearchMatchesCount(4, provider);
  controller.updateSearchMatchesCount(9, other);
  controller.updateCurrentMatchIndex(0, other);
  // The other provider keeps its count of 9 on itself, while the bar goes on showing the 4 of the
  // provider it was opened for.
  expect([textsOf('.search-results-matches'), other.currentSearchMatches]).toEqual([['4 matches'], 9]);

  await userEvent.click(document.querySelector('.toolbar-replace-toggle')!);
  expect(document.activeElement!.matches('.toolbar-replace-control')).toBe(true);
  canReplace = false;
  main.provider = Object.assign(other, { currentQuery: 'old' });
  controller.resetSearch();
  expect(textsOf('.toolbar-replace-row, .toolbar-replace-toggle')).toEqual([]);
  // The cancellation goes to whatever provider the host has at that moment, not to the one kept
  // since the opening.
  expect(other.searchCanceled).toHaveBeenCalledOnce();
  expect(provider.searchCanceled).not.toHaveBeenCalled();
});

test('a suggestion replaces the last word, and the list has the keys while it is shown', async () => {
  const provider = createProvider({
    // Only a text ending in "c" gets a list, so accepting "cost" closes it.
    buildSuggestions: ({ value }) => (value.endsWith('c') ? ['cart', 'cost'] : undefined),
  });
  const { controller } = start(provider);
  controller.showSearchField();
  await userEvent.keyboard('my c{ArrowDown}');
  controller.updateSearchMatchesCount(2, provider);
  // The arrow moves the selection from "cart" to "cost", but the field stays unchanged until the
  // suggestion is accepted.
  expect([textsOf('.suggest-box .selected'), field().value]).toEqual([['cost'], 'my c']);
  await userEvent.keyboard('{Enter}');
  expect([textsOf('.suggest-box'), provider.performSearch.mock.lastCall]).toEqual([[], ['my cost', true]]);
  expect(provider.jumpToNextSearchResult).not.toHaveBeenCalled();

  await userEvent.keyboard(' c{Escape}');
  // Escape was used up by the list, so it does not reach the listener that closes the bar.
  expect([textsOf('.suggest-box'), controller.isSearchVisible()]).toEqual([[], true]);
  await userEvent.keyboard('c');
  controller.cancelSearch();
  expect(textsOf('.suggest-box')).toEqual([]);
});

test('which keys are taken', () => {
  const provider = createProvider();
  const { controller } = start(provider);
  const platform = vi.spyOn(ScrutorFrontendHost, 'platform').mockReturnValue('linux');
  const press = (key: string, modifiers: KeyboardEventInit) =>
    controller.handleShortcut(new KeyboardEvent('keydown', { key, ...modifiers }));
  // The extra Shift keeps the first from matching the find shortcut, F3 counts whatever modifiers
  // it has, and the jump keys belong to the Mac even though F3 has just opened the bar.
  expect([
    press('f', { ctrlKey: true, shiftKey: true }),
    press('F3', { altKey: true }),
    press('g', { ctrlKey: true }),
  ]).toEqual([false, true, false]);

  platform.mockReturnValue('mac');
  // Works because the bar is still open from F3; closing it drops the provider, and the same kind
  // of key is then refused.
  expect(press('g', { metaKey: true, shiftKey: true })).toBe(true);
  expect(provider.jumpToPreviousSearchResult).toHaveBeenCalledOnce();
  controller.cancelSearch();
  expect(press('g', { metaKey: true })).toBe(false);
});
