/*
 * Drives the selection dialog in a real browser, with keys, clicks and direct calls, over a
 * provider that keeps its names in memory. The provider notes what is chosen and how often it is
 * disposed of, and the tests compare those notes with the rows on the page. Filtering and drawing
 * may finish later, so many checks poll. Each test gets a fresh anchor to show the dialog over,
 * and the dialog is hidden again afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Dialog } from '../../ui/dialogs/dialog.ts';
import { installFocusTracking } from '../../ui/input/focus.ts';
import { FilteredItemSelectionDialog } from './filtered-item-selection-dialog.ts';
import { SelectionDialogContentProvider } from './selection-dialog-content-provider.ts';

installFocusTracking();

/**
 * Reads `names` and `score` anew at each call, so a test can push names after the dialog is open
 * and then call `refresh`.
 */
class Names extends SelectionDialogContentProvider {
  readonly chosen: [name: string | undefined, prompt: string][] = [];
  disposed = 0;

  constructor(
    readonly names: string[],
    private readonly score: (index: number) => number = () => 1,
  ) {
    super();
  }

  override itemCount = () => this.names.length;
  override itemKeyAt = (index: number) => this.names[index];
  override itemScoreAt = (index: number) => this.score(index);
  /**
   * A query that starts with a colon lists nothing, but Enter still hands it to `selectItem`, with
   * an undefined index.
   */
  override shouldShowMatchingItems = (query: string) => !query.startsWith(':');
  override dispose = () => this.disposed++;

  override renderItem(index: number, query: string, title: Element): void {
    title.textContent = this.names[index];
    // The text has to be in place first, since the marks are put round characters that the element
    // already holds.
    this.highlightRanges(title, query);
  }

  override selectItem(index: number | undefined, prompt: string): void {
    this.chosen.push([index === undefined ? undefined : this.names[index], prompt]);
  }
}

let anchor: HTMLElement;

beforeEach(() => {
  anchor = document.createElement('div');
  anchor.style.cssText = 'position: absolute; left: 10px; top: 5px; width: 600px; height: 240px';
  document.body.append(anchor);
});

afterEach(() => {
  // Runs also after tests in which the dialog has closed by itself.
  Dialog.hide();
  anchor.remove();
});

/**
 * Finds just the rows that are in the document; `listed` asks the dialog for all of them.
 */
const rows = () => [...document.querySelectorAll('.filtered-item-list-dialog-item')];
const titles = () => rows().map(row => row.firstElementChild!.textContent);
const selected = () => document.querySelector('.filtered-item-list-dialog-item.selected > span')?.textContent;

async function open(provider: Names): Promise<FilteredItemSelectionDialog> {
  const dialog = new FilteredItemSelectionDialog(provider);
  Dialog.show(anchor, dialog);
  // Rows may appear after `show` has returned. The wait needs at least one row, so a provider
  // without names would time out here.
  await expect.poll(rows).not.toHaveLength(0);
  return dialog;
}

/** The whole list, also what is not in view. */
const listed = (dialog: FilteredItemSelectionDialog) =>
  Array.from({ length: dialog.itemCount() }, (_, i) => dialog.itemElement(i).firstElementChild!.textContent);

test('narrows the list while one types, and hands over the choice', async () => {
  const provider = new Names(['apple', 'banana', 'Grape', 'plum', 'apricot']);
  await open(provider);
  expect(titles()).toEqual(provider.names);
  expect(selected()).toBe('apple');

  // Three steps down and one up lead to Grape, the third name. It still matches `ap`, so it stays
  // selected instead of the first row.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowDown}{ArrowUp}ap');
  await expect.poll(titles).toEqual(['apple', 'Grape', 'apricot']);
  expect(selected()).toBe('Grape');
  expect([...rows()[1].querySelectorAll('.highlight')].map(mark => mark.textContent)).toEqual(['ap']);
  // Page Down reaches the last row, and a further step down neither leaves it nor wraps round.
  await userEvent.keyboard('{PageDown}{ArrowDown}');
  expect(selected()).toBe('apricot');

  await userEvent.keyboard(' {Enter}');
  // The space typed before Enter is not part of the prompt that is handed over.
  expect(provider.chosen).toEqual([['apricot', 'ap']]);
  expect(Dialog.currentInstance()).toBeUndefined();
  expect(provider.disposed).toBe(1);
});

test('Enter right after a key chooses from what that key leaves', async () => {
  const provider = new Names(Array.from({ length: 5000 }, (_, i) => `item ${i}`));
  await open(provider);
  const prompt = document.activeElement as HTMLInputElement;
  prompt.value = '4321';
  // Both events are sent in one go, so no timer can run between them. Enter has to apply the new
  // query itself, or it would choose from the unfiltered list.
  prompt.dispatchEvent(new Event('input'));
  prompt.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(provider.chosen).toEqual([['item 4321', '4321']]);
});

test('a click chooses its row; nothing listed still reaches the provider; Esc chooses nothing', async () => {
  const provider = new Names(['a', 'b']);
  await open(provider);
  await userEvent.click(rows()[1]);
  await open(provider);
  await userEvent.keyboard(':7');
  const dialog = document.querySelector<HTMLElement>('.filtered-item-list-dialog')!;
  // With no items to show, the dialog shrinks instead of keeping an empty list open.
  expect(dialog.offsetHeight).toBeLessThan(50);
  await userEvent.keyboard('{Enter}');
  await open(provider);
  await userEvent.keyboard('c');
  const note = document.querySelector('.filtered-item-list-dialog .empty-note')!;
  await expect.poll(() => note.textContent).toBe('Nothing found.');
  await userEvent.keyboard('{Backspace}a');
  await expect.poll(() => note.textContent).toBe('');
  await userEvent.keyboard('{Escape}');
  expect(Dialog.currentInstance()).toBeUndefined();
  expect(provider.chosen).toEqual([
    ['b', ''],
    [undefined, ':7'],
  ]);
  // The same provider was opened three times and is disposed of at each close, whether by click,
  // Enter or Esc.
  expect(provider.disposed).toBe(3);
});

test('the best hundred are sorted; others follow as they were pushed out, or came', async () => {
  const names = Array.from({ length: 250 }, (_, i) => `n${i}`);
  const rising = await open(new Names(names, index => index));
  // Scores rise with the index, so n249 down to n150 are the sorted hundred. Each of them pushed
  // out the lowest before it, so n0 to n149 follow in that order.
  expect(listed(rising)).toEqual([...names.slice(150).reverse(), ...names.slice(0, 150)]);
  Dialog.hide();
  const alike = await open(new Names(names, index => (index === 200 ? 2 : 1)));
  // The single better item, n200, goes to the front and takes a place among the hundred from n99.
  // That one comes right after them, ahead of n100; equal scores keep the order in which they
  // came.
  expect(listed(alike)).toEqual([
    'n200',
    ...names.slice(0, 99),
    'n99',
    ...names.slice(100, 200),
    ...names.slice(201),
  ]);
});

test('items that arrive later are listed, also while a filtering is at work', async () => {
  const provider = new Names(Array.from({ length: 3000 }, (_, i) => `x${i}`));
  const dialog = await open(provider);
  dialog.setQuery('x');
  // Gives up one turn, so that work queued by `setQuery` can run before the list grows.
  await new Promise(resolve => setTimeout(resolve));
  provider.names.push('x last');
  provider.refresh();
  await expect.poll(() => dialog.itemCount()).toBe(3001);
  provider.names.push('x very last', 'other');
  provider.refresh();
  // Of the two new names `other` has no x, so the count rises by one.
  await expect.poll(() => dialog.itemCount()).toBe(3002);
});

test.each([
  [600, 240, 500, 204, 30, 20],
  [1500, 900, 1000, 600, 230, 130],
])('over %d x %d px', (anchorWidth, anchorHeight, width, height, left, top) => {
  anchor.style.width = `${anchorWidth}px`;
  anchor.style.height = `${anchorHeight}px`;
  const dialog = new FilteredItemSelectionDialog(new Names(['a']));
  Dialog.show(anchor, dialog);
  const frame = dialog.element.parentElement!;
  expect([dialog.element.offsetWidth, dialog.element.offsetHeight]).toEqual([width, height]);
  // The table's left and top are distances from the anchor, which lies at 10 and 5: the first row
  // expects 40px and 25px.
  expect([frame.style.left, frame.style.top]).toEqual([`${10 + left}px`, `${5 + top}px`]);
});

test('lies inside the window also where its panel is a narrow column at the right', async () => {
  // Replaces the whole style, including the left edge set before each test. A dialog wider than
  // this column and centred on it would cross the window's right edge.
  anchor.style.cssText = `position: absolute; right: 0; top: 5px; width: 200px; height: ${innerHeight - 5}px`;
  await open(new Names(['apple']));
  const { left, right } = document.querySelector('.dialog')!.getBoundingClientRect();
  expect([left >= 0, right <= innerWidth]).toEqual([true, true]);
});

test('marks the characters of a query', () => {
  const provider = new SelectionDialogContentProvider();
  const marked = (text: string, query: string) => {
    const element = document.createElement('div');
    element.textContent = text;
    const matches = provider.highlightRanges(element, query);
    // Marking may wrap characters in elements but must not change the text.
    expect(element.textContent).toBe(text);
    return matches && [...element.children].map(mark => mark.textContent).join('|');
  };
  expect(marked('xaxb', 'ab')).toBe('a|b');
  expect(marked('XAXB', 'ab')).toBe('A|B');
  // In upper case `ß` becomes two letters, so positions taken from an upper-cased copy would be
  // one too far from there on. Neighbouring matches share one mark, hence `e.j`.
  expect(marked('Straße.js', 'SE.J')).toBe('S|e.j');
  // The characters must occur in the query's order; failing that, or with an empty query, the
  // result is false.
  expect(marked('ba', 'ab')).toBe(false);
  expect(marked('ba', '')).toBe(false);
});
