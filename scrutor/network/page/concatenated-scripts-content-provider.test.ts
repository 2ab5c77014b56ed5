/*
 * Checks that a refusal is passed on when no text can be had, and that content and matches keep
 * the places of the scripts. The factory makes scripts that answer at once or a microtask later,
 * so answers can come in another order than the document's.
 */
import { expect, test, vi } from 'vitest';
import { performSearchInContent } from '../content-provider.ts';
import {
  ConcatenatedScriptsContentProvider,
  type PlacedScript,
} from './concatenated-scripts-content-provider.ts';

function script(lineOffset: number, columnOffset: number, text: string, isLate = false): PlacedScript {
  const lines = text.split('\n');
  const answer = (work: () => void) => (isLate ? queueMicrotask(work) : work());
  return {
    lineOffset,
    columnOffset,
    endLine: lineOffset + lines.length - 1,
    endColumn: lines.at(-1)!.length + (lines.length > 1 ? 0 : columnOffset),
    requestContent: callback => answer(() => callback(text)),
    searchInContent: (query, caseSensitive, isRegex, callback) =>
      answer(() => callback(performSearchInContent(text, query, caseSensitive, isRegex))),
  };
}

test('says why when no script can be had', () => {
  const refused: PlacedScript = { ...script(0, 8, ''), requestContent: callback => callback(null, 'gone') };
  const content = vi.fn();
  new ConcatenatedScriptsContentProvider([refused]).requestContent(content);
  expect(content).toHaveBeenCalledExactlyOnceWith(null, 'gone');
});

test('puts each script at its place, whichever answers first, and leaves out one that has no room', async () => {
  // `b()` ends at column 23 and the two tags between take 17, so 40 is the first column with room
  // and 39 is dropped. `\na()` ends at column 3, and 3 + 17 is just where `b()` starts.
  const provider = new ConcatenatedScriptsContentProvider([
    script(2, 20, 'b()'),
    script(2, 39, 'crowded()'),
    script(1, 10, '\na()', true),
    script(4, 8, 'c()'),
  ]);
  const [content, matches] = [vi.fn(), vi.fn()];
  provider.requestContent(content);
  provider.searchInContent('()', false, false, matches);
  await expect.poll(() => matches).toHaveBeenCalled();
  expect(content.mock.calls).toEqual([
    ['\n  <script>\na()</script><script>b()</script>\n\n<script>c()</script>'],
  ]);
  expect(matches.mock.calls[0][0]).toEqual([
    { lineNumber: 2, lineContent: 'a()' },
    { lineNumber: 2, lineContent: 'b()' },
    { lineNumber: 4, lineContent: 'c()' },
  ]);
});
