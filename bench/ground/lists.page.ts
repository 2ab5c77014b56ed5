/*
 * Runs in the page and times work on long lists: sorting a part, scoring paths, a query in the
 * quick-open dialog, and completions in the suggest box. The inputs are computed from an index, so
 * every run sees the same data. The first two time plain function calls, while the other two drive
 * real widgets in the document and remove them afterwards.
 */
import '../../scrutor/ui/theme.css';
import '../../scrutor/ui/base.css';
import '../../scrutor/ui/icons.css';
import { qselect, sortRange } from '../../scrutor/foundation/lists.ts';
import { FilePathScoreFunction } from '../../scrutor/foundation/text/file-path-score.ts';
import { FilteredItemSelectionDialog } from '../../scrutor/grids/find/filtered-item-selection-dialog.ts';
import { SelectionDialogContentProvider } from '../../scrutor/grids/find/selection-dialog-content-provider.ts';
import { SuggestBox } from '../../scrutor/grids/prompt/suggest-box.ts';
import { Dialog } from '../../scrutor/ui/dialogs/dialog.ts';
import { timeOf } from '../timing.ts';

/** The same scattered numbers at every run. */
function scatteredNumbers(count: number): Uint32Array {
  // The shift keeps the low 32 bits: index 1 gives 2,654,435,761 and index 2 gives 1,013,904,226.
  // The factor is odd, so no number repeats. Products stay exact up to an index of about 3.3
  // million.
  return Uint32Array.from({ length: count }, (_, index) => (index * 2_654_435_761) >>> 0);
}

export function sortWindow(count: number, windowSize: number) {
  const compare = (a: number, b: number) => a - b;
  // Of 1,000,000 numbers and a window of 100, the places 500,000 to 500,099 are asked for; both
  // ends are included.
  const middle = count >> 1;
  // One copy for each way of sorting, so that none starts from numbers that another has already
  // moved.
  const part = scatteredNumbers(count);
  const single = scatteredNumbers(count);
  const whole = scatteredNumbers(count);
  return {
    window: timeOf(() => sortRange(part, compare, 0, count - 1, middle, middle + windowSize - 1)),
    median: timeOf(() => qselect(single, middle, compare)),
    full: timeOf(() => whole.sort(compare)),
  };
}

/**
 * Index 9, for example, gives `/shop/catalogue/services/feature-9/item9View.js`.
 */
function paths(count: number): string[] {
  const folders = ['components', 'services', 'vendor', 'checkout', 'catalogue'];
  return Array.from(
    { length: count },
    (_, index) =>
      `/shop/${folders[index % 5]}/${folders[(index >> 3) % 5]}/feature-${index % 97}/item${index}View.js`,
  );
}

export function scorePaths(count: number, query: string) {
  const list = paths(count);
  // The scorer and the expression are built outside the timed calls, which leaves just the work
  // per path.
  const score = new FilePathScoreFunction(query);
  const filter = FilePathScoreFunction.filterRegex(query);
  return {
    score: timeOf(() => list.map(path => score.score(path))),
    filter: timeOf(() => list.map(path => filter.test(path))),
  };
}

class Files extends SelectionDialogContentProvider {
  private _query = '';
  private _score = new FilePathScoreFunction('');

  constructor(private readonly _paths: string[]) {
    super();
  }

  override itemCount(): number {
    return this._paths.length;
  }

  override itemKeyAt(index: number): string {
    return this._paths[index];
  }

  override itemScoreAt(index: number, query: string): number {
    // The score function is kept until the query changes, so that a pass over 50,000 items with
    // one query builds it once.
    if (query !== this._query) {
      this._query = query;
      this._score = new FilePathScoreFunction(query);
    }
    return this._score.score(this._paths[index]);
  }

  override renderItem(index: number, _query: string, title: Element): void {
    title.textContent = this._paths[index]!;
  }
}

/** From a letter in the prompt to the list that it asks for, and the longest block on the way. */
export async function quickOpen(count: number, query: string) {
  const dialog = new FilteredItemSelectionDialog(new Files(paths(count)));
  Dialog.show(document.body, dialog);
  const list = dialog.element.querySelector('.container')!;
  // The end of the search is seen by this text changing, so the query has to lead to a different
  // list.
  const before = list.textContent;
  let longest = 0;
  let last = performance.now();
  const start = last;
  dialog.setQuery(query);
  const channel = new MessageChannel();
  // After ten seconds the loop gives up without an error, and the time returned is then about
  // 10,000 ms.
  while (list.textContent === before && performance.now() - start < 10_000) {
    // A message lets waiting tasks run first, without the minimum delay of nested timers. The gap
    // between two turns is thus the time the thread was taken: turns at 0, 3 and 40 ms give a
    // longest block of 37. The first gap includes `setQuery`.
    await new Promise(resolve => {
      channel.port1.onmessage = resolve;
      channel.port2.postMessage(undefined);
    });
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  }
  Dialog.hide();
  return { time: last - start, longest };
}

/** What a key press costs the list of completions, with its layout: the mean of many, in ms. */
export function suggest(count: number): number {
  const anchor = document.body.appendChild(document.createElement('input'));
  const box = new SuggestBox({ applySuggestion() {}, acceptSuggestion() {} }, anchor, 'generic-suggest');
  const words = Array.from({ length: count }, (_, index) => `itemView${index}`);
  const presses = 50;
  const total = timeOf(() => {
    for (let press = 0; press < presses; press++) {
      // The prefix grows from `i` to `itemView` in eight presses and then starts again. Reading
      // the rectangle afterwards forces the layout inside the timed part.
      box.updateSuggestions(undefined, words, 0, false, 'itemView'.slice(0, 1 + (press % 8)));
      document.body.getBoundingClientRect();
    }
  });
  box.removeFromElement();
  anchor.remove();
  return total / presses;
}
