import { upperBound } from '../../foundation/lists.ts';
import { FilePathScoreFunction } from '../../foundation/text/file-path-score.ts';
import type { SelectionDialogContentProvider } from './selection-dialog-content-provider.ts';

/** How many items are sorted: nobody reads further, and sorting all would cost more than scoring them. */
const sortedItems = 100;
/** Items scored in one go; the page stays responsive in between. */
const itemsPerSlice = 1000;

interface ScoredItem {
  index: number;
  score: number;
}

/**
 * Finds the items that match a query and puts the best ones first. The work is done in slices; items that a
 * provider appends meanwhile are taken in.
 */
export class ItemRanking {
  private readonly _regex: RegExp | undefined;
  private _nextIndex = 0;
  /** The highest score first; equal ones in the provider's order. */
  private readonly _best: ScoredItem[] = [];
  /** Those that better ones pushed out. */
  private readonly _overflow: number[] = [];
  private readonly _rest: number[] = [];

  constructor(
    private readonly _provider: SelectionDialogContentProvider,
    readonly query: string,
  ) {
    if (query) this._regex = FilePathScoreFunction.filterRegex(query);
  }

  /** Works through one slice; true when no item is left. */
  advance(): boolean {
    const provider = this._provider;
    for (let scored = 0; this._nextIndex < provider.itemCount(); this._nextIndex++) {
      if (scored === itemsPerSlice) return false;
      const index = this._nextIndex;
      if (this._regex && !this._regex.test(provider.itemKeyAt(index))) continue;
      if (this.query) scored++;
      this._add({ index, score: provider.itemScoreAt(index, this.query) });
    }
    return true;
  }

  private _add(item: ScoredItem): void {
    const best = this._best;
    if (best.length === sortedItems && item.score <= best.at(-1)!.score) {
      this._rest.push(item.index);
      return;
    }
    best.splice(
      upperBound(best, item, (a, b) => b.score - a.score),
      0,
      item,
    );
    if (best.length > sortedItems) this._overflow.push(best.pop()!.index);
  }

  /** The provider's indexes, in the order in which they are listed. */
  items(): number[] {
    return [...this._best.map(({ index }) => index), ...this._overflow, ...this._rest];
  }
}
