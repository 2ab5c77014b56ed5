import { SourceRange } from '../../foundation/text/text-range.ts';
import { highlightRangesWithStyleClass } from '../../ui/text/highlighting.ts';
import { editOperations } from './sequence-matcher.ts';

/**
 * What a quick-open dialog lists. Items go by their index. While the dialog is open, items are only appended,
 * and each time `refresh` is called afterwards.
 */
export class SelectionDialogContentProvider {
  private _refreshCallback?: () => void;

  setRefreshCallback(refreshCallback: () => void): void {
    this._refreshCallback = refreshCallback;
  }

  /** Whether there is anything to choose from with this text in the prompt. */
  shouldShowMatchingItems(_query: string): boolean {
    return true;
  }

  itemCount(): number {
    return 0;
  }

  /** An item is listed when this text holds the query's characters in their order. */
  itemKeyAt(_itemIndex: number): string {
    return '';
  }

  /** The higher, the earlier in the list. */
  itemScoreAt(_itemIndex: number, _query: string): number {
    return 1;
  }

  renderItem(_itemIndex: number, _query: string, _titleElement: Element, _subtitleElement: Element): void {}

  /** Marks the query's characters in the element's text; false when that does not hold them all, in order. */
  highlightRanges(element: Element, query: string): boolean {
    if (!query) return false;
    const text = element.textContent;
    // Character by character, since some texts change their length in upper case.
    const upperCase = (characters: string) => characters.split('').map(character => character.toUpperCase());
    const ranges = matchedRanges(query, text) ?? matchedRanges(upperCase(query), upperCase(text));
    if (!ranges) return false;
    highlightRangesWithStyleClass(element, ranges, 'highlight');
    return true;
  }

  /** Without an index when no item is listed. */
  selectItem(_itemIndex: number | undefined, _promptValue: string): void {}

  refresh(): void {
    this._refreshCallback?.();
  }

  /** What is looked for when this is in the prompt. */
  rewriteQuery(query: string): string {
    return query;
  }

  /** The dialog is closed. */
  dispose(): void {}
}

function matchedRanges(query: ArrayLike<string>, text: ArrayLike<string>): SourceRange[] | undefined {
  const ranges: SourceRange[] = [];
  for (const { tag, toStart, toEnd } of editOperations(query, text)) {
    if (tag === 'equal') ranges.push(new SourceRange(toStart, toEnd - toStart));
    else if (tag !== 'insert') return undefined;
  }
  return ranges;
}
