/*
 * Drives a `SearchableView` with real keys and clicks in a browser, and checks the counter, the
 * focus and the calls that reach a small fake provider. Before each test a new provider and view
 * are built and the text gets the focus, so that Esc has a place to lead back to; the root view is
 * shared. Reading the calls also empties their list, so an expectation covers only what has
 * happened since the last reading.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { installFocusTracking } from '../../ui/input/focus.ts';
import { View } from '../../ui/view/view.ts';
import { type Searchable, SearchableView } from './searchable-view.ts';

installFocusTracking();

/** Finds the query in its text, and keeps a list of what the bar asked for. */
class Text implements Searchable {
  /**
   * Written by the bar, not by this class: set before `performSearch` and deleted before
   * `searchCanceled`.
   */
  currentQuery?: string;
  currentSearchMatches?: number;
  /**
   * Assigned after construction, because the view needs its provider first.
   */
  bar!: SearchableView;
  readonly calls: string[] = [];
  current = 0;

  constructor(public text: string) {}

  performSearch(query: string, shouldJump: boolean): void {
    this.calls.push(`search ${query}${shouldJump ? ', jump' : ''}`);
    this.current = 0;
    // Pieces less one: `on` cuts the test text into four, so there are three matches. The count
    // must go before the index, since reporting a count shows no match as current.
    this.bar.updateSearchMatchesCount(this.text.split(query).length - 1);
    if (shouldJump && this.currentSearchMatches) this.bar.updateCurrentMatchIndex(0);
  }

  searchCanceled(): void {
    this.calls.push('cancel');
  }

  jumpToNextSearchResult(): void {
    // Counts on without wrapping, so the tests have to stay within the matches.
    this.bar.updateCurrentMatchIndex(++this.current);
  }

  jumpToPreviousSearchResult(): void {
    this.bar.updateCurrentMatchIndex(--this.current);
  }

  replaceSelectionWith(text: string): void {
    // A string pattern replaces just the first occurrence, which stands for the current match
    // right after a search.
    this.text = this.text.replace(this.currentQuery!, text);
  }

  replaceAllWith(query: string, text: string): void {
    this.text = this.text.replaceAll(query, text);
  }
}

const root = new View();
let provider: Text;
let bar: SearchableView;
let content: HTMLElement;

const field = () => document.querySelector<HTMLInputElement>('.toolbar-search-control > input')!;
const counter = () => document.querySelector('.search-results-matches')!.textContent;
const takeCalls = () => provider.calls.splice(0);

beforeEach(() => {
  root.element.classList.add('fill');
  if (!root.isShowing()) {
    root.markAsRoot();
    root.show(document.body);
  }
  provider = new Text('one two\nanyone, none');
  bar = provider.bar = new SearchableView(provider);
  bar.show(root.element);
  content = document.createElement('pre');
  // A `pre` can take the focus only with a `tabIndex`.
  content.tabIndex = 0;
  content.style.userSelect = 'text';
  content.textContent = provider.text;
  bar.element.append(content);
  content.focus();
});

// Leaves one bar at a time in the document; `field` and `counter` take the first element that
// fits.
afterEach(() => bar.detach());

test('finds as one types, steps through the matches, and gives the focus back', async () => {
  // The first Esc finds no open bar and must leave no `cancel` among the calls.
  await userEvent.keyboard('{Escape}{Control>}f{/Control}on');
  expect(bar.isSearchVisible()).toBe(true);
  expect(takeCalls()).toEqual(['search o, jump', 'search on, jump']);
  expect(counter()).toBe('1 of 3');
  await userEvent.keyboard('{Enter}');
  expect(counter()).toBe('2 of 3');
  await userEvent.keyboard('{Control>}g{/Control}');
  expect(counter()).toBe('3 of 3');
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  expect(counter()).toBe('2 of 3');
  await userEvent.click(page.getByTitle('Search previous'));
  expect(counter()).toBe('1 of 3');
  expect(document.activeElement).toBe(field());

  // Nothing matches `onx`, so navigation is off and Enter asks the provider for nothing: a single
  // search is logged.
  await userEvent.keyboard('x{Enter}');
  expect(counter()).toBe('0 of 0');
  await userEvent.keyboard('{Escape}');
  expect(bar.isSearchVisible()).toBe(false);
  expect(document.activeElement).toBe(content);
  expect(takeCalls()).toEqual(['search onx, jump', 'cancel']);
  expect(provider.currentQuery).toBeUndefined();

  bar.showSearchField();
  expect(field().value).toBe('onx');
  await userEvent.clear(field());
  // Opening searches for the old text without a jump, and emptying the field ends that search.
  expect(takeCalls()).toEqual(['search onx', 'cancel']);
  expect(counter()).toBe('');
});

test('a search that answers late shows no count until then, and one that was given up says so', async () => {
  bar.setCanReplace(true);
  await userEvent.keyboard('{F3}one');
  await userEvent.click(page.getByRole('checkbox', { name: 'Replace' }));
  // From here on the provider stays silent and the test answers in its place. Replace searches
  // anew, which blanks the counter.
  provider.performSearch = () => {};
  // The button must not leave the keyboard to nobody while it is pressed.
  await userEvent.dblClick(page.getByRole('button', { name: 'Replace', exact: true }));
  expect([counter(), document.activeElement?.tagName]).toEqual(['', 'INPUT']);
  bar.updateSearchMatchesCount(2, false);
  expect(counter()).toBe('2 matches (unfinished)');
  // The mark of an unfinished search stays with the provider until the next count, so it survives
  // a change of the current match.
  bar.updateCurrentMatchIndex(0);
  expect(counter()).toBe('1 of 2 (unfinished)');
  bar.updateSearchMatchesCount(2);
  expect(counter()).toBe('2 matches');
});

test('closing from elsewhere leaves the focus there', async () => {
  await userEvent.keyboard('{F3}');
  const other = document.createElement('input');
  // Inside the view but outside the find controls, so the focus is not the bar's to give back.
  bar.element.prepend(other);
  await userEvent.click(other);
  await userEvent.keyboard('{Escape}');
  expect(bar.isSearchVisible()).toBe(false);
  expect(document.activeElement).toBe(other);
});

test('opens with the first line of the selection, unless the field has the focus', () => {
  const select = (start: number, end: number) =>
    getSelection()!.setBaseAndExtent(content.firstChild!, start, content.firstChild!, end);
  // Selects `two`, the line break and `anyone`; only `two` may reach the field.
  select(4, 14);
  bar.showSearchField();
  expect(field().value).toBe('two');
  expect(takeCalls()).toEqual(['search two']);
  expect(counter()).toBe('1 match');
  field().value = 'kept';
  bar.showSearchField();
  expect(field().value).toBe('kept');
  bar.closeSearch();
  // This selection begins with the line break, so its first line is empty and the field keeps its
  // text.
  select(7, 14);
  bar.showSearchField();
  expect(field().value).toBe('kept');
});

test('a short query waits for Enter, until a search is active', async () => {
  bar.setMinimalSearchQuerySize(3);
  bar.showSearchField();
  await userEvent.keyboard('on');
  expect(takeCalls()).toEqual([]);
  expect(counter()).toBe('');
  // Enter forces the short query through. With a search active, even the single letter left by
  // Backspace is searched for at once.
  await userEvent.keyboard('{Enter}{Backspace}');
  expect(takeCalls()).toEqual(['search on, jump', 'search o, jump']);
  // The emptied field cancels the search, so the next `o` is again too short and has nothing left
  // to cancel.
  await userEvent.keyboard('{Backspace}o');
  expect(takeCalls()).toEqual(['cancel']);
});

test('Esc leads back to where the user was, whatever was pressed in the bar', async () => {
  content.tabIndex = 0;
  // As in a panel, where a press beside the controls gives the focus to what lies around the bar.
  bar.element.tabIndex = -1;
  bar.setCanReplace(true);
  // Parts of class names. The arrow sends the focus to the search field, the counter leaves it
  // alone, and the toggle moves it to the replace field.
  for (const selector of ['next', 'matches', 'replace-toggle']) {
    content.focus();
    bar.showSearchField();
    await userEvent.keyboard('one');
    await userEvent.click(document.querySelector(`[class*="${selector}"]`)!);
    await userEvent.keyboard('{Escape}');
    expect(document.activeElement).toBe(content);
  }
});

test('replaces where the host allows it', async () => {
  bar.showSearchField();
  await userEvent.keyboard('one');
  const toggle = page.getByRole('checkbox');
  expect(toggle.query()).toBeNull();
  bar.setCanReplace(true);
  // Opening again makes the bar ask anew whether replacing is allowed, as `resetSearch` does
  // below.
  bar.showSearchField();
  await userEvent.click(toggle);
  await userEvent.keyboard('1{Enter}');
  expect(provider.text).toBe('1 two\nanyone, none');
  // Replacing searches again with a jump, and `anyone` and `none` still hold a match each.
  expect(counter()).toBe('1 of 2');
  takeCalls();
  await userEvent.click(page.getByText('Replace All'));
  expect(provider.text).toBe('1 two\nany1, n1');
  expect(counter()).toBe('0 of 0');

  bar.setCanReplace(false);
  bar.resetSearch();
  expect(toggle.query()).toBeNull();
  expect(page.getByPlaceholder('Replace with').query()?.checkVisibility()).toBe(false);
  // The focus was in the replace field; when its row is hidden, the bar passes it to the search
  // field.
  expect(document.activeElement).toBe(field());
});
