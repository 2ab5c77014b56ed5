/*
 * Shows search results as a tree with a row for each file and, below it, the matching lines as
 * links. `addSearchResult` appends the file's row and may expand it; the lines are built at the
 * first expansion, so files that stay closed cost little. A link does not store where it leads: it
 * keeps the place in the plain text and works out the present line and column whenever they are
 * read. That way it stays right when the file is edited or switches between its plain and its
 * pretty-printed text.
 */
import './search-results.css';
import { createChild } from '../../foundation/page/elements.ts';
import { createPlainTextSearchRegex } from '../../foundation/text/search-expression.ts';
import { numberToStringWithSpacesPadding } from '../../foundation/text/text.ts';
import { lineFollower } from '../../foundation/text/text-comparison.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { sanitizeHref } from '../../host/links.ts';
import type { SearchMatch } from '../../network/content-provider.ts';
import type { ResourceLink } from '../../ui/link/links.ts';
import { highlightRangesWithStyleClass } from '../../ui/text/highlighting.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import { TreeOutline } from '../../ui/tree/tree-outline.ts';
import type { FormatterSourceMapping } from '../../workspace/formatter-source-mapping.ts';
import { excerptOf, marksOfText } from './line-excerpt.ts';
import { ExpressionMatch } from './line-search.ts';
import type { SearchConfig } from './search-config.ts';
import { type SearchResult, SearchResultsPane } from './search-scope.ts';

/** A file comes expanded while those before it have fewer matches than this. */
const matchesExpandedByDefaultCount = 20;

/** The rows that a file shows at first, the one that offers the rest included. */
const fileMatchesShownAtOnce = 20;

/** One row for each file with matches, and below it the lines, each a link to its place. */
export class FileBasedSearchResultsPane extends SearchResultsPane {
  static readonly matchesExpandedByDefaultCount = matchesExpandedByDefaultCount;
  static readonly fileMatchesShownAtOnce = fileMatchesShownAtOnce;

  private readonly _treeOutline = new TreeOutline(
    createChild(this.element, 'ol', 'search-results-outline-disclosure'),
  );
  /** For plain texts. */
  private readonly _patterns: RegExp[];
  /**
   * Counts the matches of all files added so far, closed ones included.
   */
  private _matchesExpandedCount = 0;

  constructor(searchConfig: SearchConfig) {
    super(searchConfig);
    this.element.id = 'search-results-pane-file-based';
    // The `g` is required: `matchAll`, which uses these patterns, throws without it.
    const flags = searchConfig.ignoreCase ? 'gi' : 'g';
    this._patterns = searchConfig.queries().map(query => createPlainTextSearchRegex(query, flags));
  }

  addSearchResult(searchResult: SearchResult): void {
    const row = new FileRow(searchResult, this._patterns);
    this._treeOutline.appendChild(row);
    // Compared before the file's own matches are added. With files of 5, 30 and 1 matches the
    // first two open, at 0 and 5, and the third stays closed, at 35.
    if (this._matchesExpandedCount < matchesExpandedByDefaultCount) row.expand();
    this._matchesExpandedCount += searchResult.searchMatches.length;
  }
}

/** Builds its lines when it is first expanded. */
class FileRow extends TreeElement {
  /** Of the text that was searched, which may be the plain or the pretty-printed one. */
  private readonly _searchedMapping: FormatterSourceMapping;
  private readonly _searchedText: string | null;
  /** Where its lines stand in the text that the file had when somebody last asked. */
  private _present: { text: string | null; lineOf(line: number): number | undefined };

  /**
   * Takes the mapping and the text as they are now, so a row has to be made while the file still
   * has the state in which it was searched.
   */
  constructor(
    private readonly _result: SearchResult,
    private readonly _patterns: RegExp[],
  ) {
    super('', null, true);
    this._searchedMapping = _result.uiSourceCode.formatterMapping();
    const text = _result.uiSourceCode.presentText();
    this._searchedText = text;
    // Until the text changes, a line is where it was found.
    this._present = { text, lineOf: line => line };
    this.selectable = false;
    this.toggleOnClick = true;
  }

  override onattach(): void {
    const item = this.listItemElement!;
    const count = this._result.searchMatches.length;
    item.classList.add('search-result');
    createChild(item, 'span', 'search-result-file-name').textContent =
      this._result.uiSourceCode.fullDisplayName();
    createChild(item, 'span', 'search-result-matches-count').textContent =
      count === 1 ? UIString('(%d match)', count) : UIString('(%d matches)', count);
  }

  override onexpand(): void {
    // Closing keeps the rows, so a reopened file still shows all matches if somebody asked for
    // them.
    if (this.children.length) return;
    const matches = this._result.searchMatches;
    if (matches.length <= fileMatchesShownAtOnce) {
      this._appendMatches(matches);
      return;
    }
    // With 21 matches this takes the last 2 and leaves 19, which together with the offering row
    // makes 20. The rest has at least 2 entries here, so the negative index below never becomes 0,
    // which would give an empty list.
    const rest = matches.slice(fileMatchesShownAtOnce - 1);
    this._appendMatches(matches.slice(0, -rest.length));
    this._appendShowMoreRow(rest);
  }

  private _appendMatches(matches: SearchMatch[]): void {
    for (const match of matches) {
      const row = new TreeElement(this._createMatchLink(match));
      row.selectable = false;
      // Appended first, because the next line relies on the element that the row has in the tree.
      this.appendChild(row);
      row.listItemElement!.classList.add('search-match', 'source-code');
    }
  }

  private _appendShowMoreRow(rest: SearchMatch[]): void {
    const row = new TreeElement(UIString('Show all matches (%d more).', rest.length));
    row.onselect = () => {
      // The row goes before the others come, so they continue the list where it stood.
      this.removeChild(row);
      this._appendMatches(rest);
      return true;
    };
    this.appendChild(row);
    row.listItemElement!.classList.add('show-more-matches');
  }

  /** None for a line that has gone. */
  private _presentLine(searchedLine: number): number | undefined {
    // A link asks for its line and its column separately, and a file may have many links. The two
    // texts are therefore compared again only when the present one differs from that of the last
    // question. The comparison starts from the searched text each time, so several edits do not
    // add up errors.
    const text = this._result.uiSourceCode.presentText();
    if (text !== this._present.text)
      this._present = { text, lineOf: lineFollower(this._searchedText ?? '', text ?? '') };
    return this._present.lineOf(searchedLine);
  }

  private _createMatchLink(match: SearchMatch): ResourceLink {
    const { lineNumber, lineContent } = match;
    // An expression match brings its marks along. For plain queries they are looked up in the line
    // here, one list for each query.
    const marks =
      match instanceof ExpressionMatch
        ? match.marks
        : this._patterns.map(pattern => marksOfText(lineContent, pattern));
    const { uiSourceCode } = this._result;
    const { text, ranges, column } = excerptOf(lineContent, marks);
    const link: ResourceLink = document.createElement('a');
    Object.assign(link, { preferredPanel: 'sources', uiSourceCode });
    // Read when the link is followed: the file may show its other text by then.
    const plain = this._searchedMapping.formattedToOriginal(lineNumber, column);
    // Follows the line from the searched plain text to the present one, then maps the place to
    // what the file shows now. For a line that has gone the list is empty, so line and column are
    // both undefined.
    const shown = () => {
      const line = this._presentLine(plain[0]);
      return line === undefined ? [] : uiSourceCode.formatterMapping().originalToFormatted(line, plain[1]);
    };
    Object.defineProperties(link, {
      lineNumber: { get: () => shown()[0], enumerable: true },
      columnNumber: { get: () => shown()[1], enumerable: true },
    });
    // Drawing over the lines selects them.
    link.draggable = false;
    // Without a usable address the link gets no `href`, but it still carries its file and place.
    const href = sanitizeHref(uiSourceCode.originURL());
    if (href) link.setAttribute('href', href);

    // Matches count lines from 0, readers from 1. The number is that of the searched text and does
    // not follow later edits.
    createChild(link, 'span', 'search-match-line-number').textContent = numberToStringWithSpacesPadding(
      lineNumber + 1,
      4,
    );
    const content = createChild(link, 'span', 'search-match-content');
    content.textContent = text;
    // Needs the text in place, since the ranges count characters of the excerpt and not of the
    // whole line.
    highlightRangesWithStyleClass(content, ranges, 'highlighted-match');
    return link;
  }
}
