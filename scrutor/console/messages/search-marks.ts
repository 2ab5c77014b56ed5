import { SourceRange } from '../../foundation/text/text-range.ts';
import {
  type DomChangeRecord,
  highlightSearchResults,
  revertDomChanges,
} from '../../ui/text/highlighting.ts';
import { drawnRanges, wholeTextOf } from '../../ui/text/whole-text.ts';

/** Marks in one text. Some ten thousand would take seconds, and no more than these are looked at. */
const maxMarks = 1000;

/** The marks of one search in an entry's texts. Taking them off leaves everything else as the user has it. */
export class SearchMarks {
  private readonly _changes: DomChangeRecord[] = [];

  constructor(elements: (Element | undefined)[], regex: RegExp) {
    for (const element of elements) {
      if (!element) continue;
      regex.lastIndex = 0;
      const ranges: SourceRange[] = [];
      for (const { 0: match, index } of wholeTextOf(element).matchAll(regex)) {
        if (ranges.length === maxMarks) break;
        ranges.push(new SourceRange(index, match.length));
      }
      highlightSearchResults(element, drawnRanges(element, ranges), this._changes);
    }
  }

  remove(): void {
    revertDomChanges(this._changes);
  }
}
