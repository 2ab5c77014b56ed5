import { createPlainTextSearchRegex } from '../../../foundation/text/search-expression.ts';
import { SourceRange } from '../../../foundation/text/text-range.ts';
import {
  applyDomChanges,
  type DomChangeRecord,
  highlightSearchResults,
  revertDomChanges,
} from '../../../ui/text/highlighting.ts';

/** The hits of one query in one title. They come and go without a second search. */
export class SearchMarks {
  private readonly _changes: DomChangeRecord[] = [];
  private _areShown = true;

  /** Without a literal hit, as after a search by selector, the whole title is the hit. */
  constructor(
    title: Element,
    readonly query: string,
  ) {
    const text = title.textContent;
    const hits = [...text.matchAll(createPlainTextSearchRegex(query, 'gi'))];
    const ranges = hits.map(hit => new SourceRange(hit.index, hit[0].length));
    highlightSearchResults(title, ranges.length ? ranges : [new SourceRange(0, text.length)], this._changes);
  }

  setShown(areShown: boolean): void {
    if (areShown === this._areShown) return;
    this._areShown = areShown;
    if (areShown) applyDomChanges(this._changes);
    else revertDomChanges(this._changes);
  }
}
