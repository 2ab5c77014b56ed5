import { SourceRange } from '../../foundation/text/text-range.ts';
import {
  type DomChangeRecord,
  highlightSearchResults,
  revertDomChanges,
} from '../../ui/text/highlighting.ts';

/** The marks of one search in an entry's texts. Taking them off leaves everything else as the user has it. */
export class SearchMarks {
  private readonly _changes: DomChangeRecord[] = [];

  constructor(elements: (Element | undefined)[], regex: RegExp) {
    for (const element of elements) {
      if (!element) continue;
      regex.lastIndex = 0;
      const ranges = [...element.textContent!.matchAll(regex)].map(
        ({ 0: match, index }) => new SourceRange(index, match.length),
      );
      highlightSearchResults(element, ranges, this._changes);
    }
  }

  remove(): void {
    revertDomChanges(this._changes);
  }
}
