/*
 * Builds one text from scripts that are scattered over a document, padding with line breaks and
 * spaces so that positions in the text match those in the document. Reading and searching both
 * start from the same sorted list, which is made once and kept. Each then asks all scripts at the
 * same time, files every answer under its script's index, and calls back once a barrier has seen
 * all answers.
 */
import { CallbackBarrier } from '../../foundation/callback-barrier.ts';
import {
  type ContentCallback,
  type ContentProvider,
  type SearchCallback,
  SearchMatch,
} from '../content-provider.ts';
import { type ResourceType, resourceTypes } from '../resource-type.ts';

/** A script with its place in the document; lines and columns count from 0. */
export interface PlacedScript extends Pick<ContentProvider, 'requestContent' | 'searchInContent'> {
  readonly lineOffset: number;
  readonly columnOffset: number;
  readonly endLine: number;
  /**
   * The column just behind the last character: three characters from column 20 end at 23.
   */
  readonly endColumn: number;
}

const scriptOpenTag = '<script>';
const scriptCloseTag = '</script>';

/** Stands in for a document that cannot be had: its inline scripts, each at its own line and column. */
export class ConcatenatedScriptsContentProvider implements ContentProvider {
  static readonly scriptOpenTag = scriptOpenTag;
  static readonly scriptCloseTag = scriptCloseTag;

  private _sortedScriptsArray?: PlacedScript[];

  constructor(private readonly _scripts: readonly PlacedScript[]) {}

  contentURL(): string {
    return '';
  }

  contentType(): ResourceType {
    return resourceTypes.Document;
  }

  /** A script that is refused leaves a gap, unless all of them are. */
  requestContent(callback: ContentCallback): void {
    const scripts = this._sortedScripts();
    const texts: string[] = [];
    let refusal: string | null | undefined;
    const barrier = new CallbackBarrier();
    for (const [index, script] of scripts.entries()) {
      const take: ContentCallback = (text, reason) => {
        // An empty text is an answer like any other; null alone is a refusal. Of several refusals
        // the one that comes last gives the reason.
        if (text === null) refusal = reason;
        else texts[index] = text;
      };
      script.requestContent(barrier.createCallback(take));
    }
    barrier.callWhenDone(() => {
      // The length is the highest filled index plus one, so a single text is enough to pass this
      // test, even if the scripts before it were refused.
      if (texts.length) callback(concatenateScriptsContent(scripts, texts));
      else callback(null, refusal);
    });
  }

  searchInContent(query: string, caseSensitive: boolean, isRegex: boolean, callback: SearchCallback): void {
    const lists: (SearchMatch[] | null)[] = [];
    const barrier = new CallbackBarrier();
    for (const [index, script] of this._sortedScripts().entries()) {
      const take: SearchCallback = matches => {
        lists[index] =
          matches?.map(
            ({ lineNumber, lineContent }) => new SearchMatch(lineNumber + script.lineOffset, lineContent),
          ) ?? null;
      };
      script.searchInContent(query, caseSensitive, isRegex, barrier.createCallback(take));
    }
    barrier.callWhenDone(() => {
      // One refused search makes the whole result null, since a partial list would look complete.
      // Without scripts both lengths are 0 and the answer is an empty list.
      const found = lists.filter(list => list !== null);
      callback(found.length === lists.length ? found.flat() : null);
    });
  }

  /** In the order of the document, without those that leave no room for the tags before them. */
  private _sortedScripts(): PlacedScript[] {
    if (this._sortedScriptsArray) return this._sortedScriptsArray;
    const sorted = this._scripts.toSorted(
      (a, b) => a.lineOffset - b.lineOffset || a.columnOffset - b.columnOffset,
    );
    const kept: PlacedScript[] = [];
    for (const script of sorted) {
      const last = kept.at(-1);
      // The comparison is with the last script kept, so one that was dropped takes no room from
      // those after it.
      if (!last || startsAfter(script, last)) kept.push(script);
    }
    this._sortedScriptsArray = kept;
    return kept;
  }
}

function startsAfter(
  { lineOffset, columnOffset }: PlacedScript,
  { endLine, endColumn }: PlacedScript,
): boolean {
  if (lineOffset !== endLine) return lineOffset > endLine;
  // On a shared line both tags must fit between the scripts, 9 + 8 characters: after an end at
  // column 23 the next may start at 40.
  return columnOffset >= endColumn + scriptCloseTag.length + scriptOpenTag.length;
}

function concatenateScriptsContent(scripts: readonly PlacedScript[], texts: readonly string[]): string {
  let content = '';
  let line = 0;
  let column = 0;
  for (const [index, script] of scripts.entries()) {
    if (script.lineOffset > line) {
      content += '\n'.repeat(script.lineOffset - line);
      column = 0;
    }
    // The opening tag uses up part of the distance: a script at column 10 of a fresh line gets 2
    // spaces and 8 characters of tag. `repeat` throws on a negative count, hence the lower limit
    // of 0.
    content += ' '.repeat(Math.max(script.columnOffset - column - scriptOpenTag.length, 0));
    content += scriptOpenTag + (texts[index] ?? '') + scriptCloseTag;
    line = script.endLine;
    column = script.endColumn + scriptCloseTag.length;
  }
  return content;
}
