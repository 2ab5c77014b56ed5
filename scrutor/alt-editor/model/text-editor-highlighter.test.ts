/*
 * Checks that highlighting in passes, broken off by edits and timers, ends in the same records as
 * highlighting the text once from the top. `setUp` joins a model and a highlighter and collects
 * the reported line ranges in `damage`. `edit` changes the text and tells the highlighter at once,
 * as it requires, and `finish` runs all waiting passes before it reads the records.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TextRange } from '../../foundation/text/text-range.ts';
import { highlightOf } from './line-highlight.ts';
import { modelOf } from './testing.ts';
import { TextEditorHighlighter } from './text-editor-highlighter.ts';

const caret = TextRange.createFromLocation;

// The highlighter schedules its passes with these two functions, so a test decides when a pass
// runs.
beforeEach(() => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => vi.useRealTimers());

function setUp(text: string, mimeType = 'text/javascript') {
  const model = modelOf(text);
  const damage: number[][] = [];
  const highlighter = new TextEditorHighlighter(model, (...lines) => damage.push(lines));
  highlighter.mimeType = mimeType;
  const records = () => Array.from({ length: model.linesCount }, (_, line) => highlightOf(model, line));
  return {
    model,
    highlighter,
    damage,
    records,
    types: (line: number) => highlightOf(model, line)?.ranges.map(range => range.token),
    // The edit is evaluated before `linesCount` is read, so the end line is clamped to the size of
    // the changed text.
    edit: (range: TextRange, newText: string, endLine = Infinity) =>
      highlighter.updateHighlight(model.editRange(range, newText), Math.min(endLine, model.linesCount)),
    finish() {
      highlighter.highlight(model.linesCount);
      vi.runAllTimers();
      return records();
    },
  };
}

test('files tokens and brackets down to the line that is asked for, and up to the line limit', () => {
  const { highlighter, records, damage } = setUp('f(1) /*\n\n*/\nb');
  highlighter.setHighlightLineLimit(3);
  highlighter.highlight(3);
  highlighter.highlight(2);
  expect(damage).toEqual([[0, 3]]);
  expect(records()).toMatchObject([
    {
      ranges: [
        { startColumn: 0, endColumn: 0, token: 'javascript-ident' },
        { startColumn: 2, endColumn: 2, token: 'javascript-number' },
      ],
      braces: [{ startColumn: 1, endColumn: 1, token: 'brace-start' }],
    },
    { ranges: [] },
    { ranges: [{ token: 'javascript-comment' }] },
    undefined,
  ]);
});

test('a pass stops in the middle of a line, and waits longer while the request moves', () => {
  const text = 'a,b,c\n\nd,e,f\ng\nh';
  const { highlighter, damage, records } = setUp(text);
  highlighter.highlightChunkLimit = 4;
  highlighter.highlight(3);
  highlighter.highlight(5);
  vi.advanceTimersByTime(109);
  expect(damage).toEqual([[0, 2]]);
  expect(records()[2]?.lastHighlightedColumn).toBe(1);
  vi.runAllTimers();
  expect(records()).toEqual(setUp(text).finish());
});

test('an edit costs only the lines whose start it changes, and former records come back', () => {
  const { edit, finish, damage, types, records } = setUp('a;\nb;\nc;\nd;');
  const before = finish();
  expect([edit(caret(0, 0), 'x'), damage.at(-1)]).toEqual([true, [0, 1]]);
  expect(edit(caret(0, 3), '/*', 3)).toBe(false);
  expect([types(2), types(3)]).toEqual([['javascript-comment'], undefined]);
  edit(new TextRange(0, 3, 0, 5), '');
  // `toBe` asks for the same objects: the records that were set aside return and are not made
  // again.
  for (const line of [1, 2, 3]) expect(records()[line]).toBe(before[line]);
});

test('no line of a pasted text wears an old record', () => {
  const { edit, finish } = setUp(';\n  x;');
  finish();
  edit(caret(1, 0), 'a;\nb ');
  expect(finish()).toEqual(setUp(';\na;\nb   x;').finish());
});

test('another type drops every record; an unknown one changes nothing; without any, nothing is done', () => {
  const { highlighter, finish, records } = setUp('a\n b', 'text/plain');
  expect(finish()).toEqual([undefined, undefined]);
  highlighter.mimeType = 'text/javascript';
  const asScript = finish();
  highlighter.mimeType = 'text/plain';
  expect([highlighter.mimeType, records()]).toEqual(['text/javascript', asScript]);
  highlighter.mimeType = 'text/css';
  expect(finish()).toEqual(setUp('a\n b', 'text/css').finish());
});

test('a text loses its colours when it outgrows 10,000 lines', () => {
  const { edit, finish } = setUp(`${'\n'.repeat(9999)}a`);
  expect(finish().every(Boolean)).toBe(true);
  // The break makes 10,001 lines, one too many, so the update drops the records it can no longer
  // keep true.
  expect(edit(caret(0, 0), '\n')).toBe(false);
  expect(finish().some(Boolean)).toBe(false);
});

test('edits between the slices end in the records of a fresh start', () => {
  const pieces = ['', '', 'a', '/*', '*/', '\n', '\n\n', '"\\\n', '"', ' (b, c);\n', '/'];
  const { model, highlighter, edit, finish } = setUp('f(a, b);\n'.repeat(12));
  highlighter.highlightChunkLimit = 7;
  let seed = 1;
  const pick = (below: number) => {
    // A fixed seed gives the same edits in each run. The modulus is prime, so the seed never
    // becomes 0, and the product stays below 2^53 and is exact.
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  for (let step = 1; step <= 600; step++) {
    const line = pick(model.linesCount);
    const endLine = Math.min(line + (pick(4) ? 0 : pick(3)), model.linesCount - 1);
    const range = new TextRange(
      line,
      pick(model.lineLength(line) + 1),
      endLine,
      pick(model.lineLength(endLine) + 1),
    );
    edit(range.normalize(), pieces[pick(pieces.length)], line + 3 + pick(5));
    highlighter.highlight(1 + pick(model.linesCount));
    // Up to 59 ms pass, enough for slices due after 10 ms but not for the wait of 100 ms, so later
    // edits also meet waiting passes.
    vi.advanceTimersByTime(pick(60));
    if (step % 5 === 0) expect(finish()).toEqual(setUp(model.text()).finish());
  }
});

test('passes in the background stop where their owner says, and still reach the end', () => {
  const model = modelOf('a,b,c\nd\ne\nf\ng');
  const damage: number[][] = [];
  const highlighter = new TextEditorHighlighter(
    model,
    (...lines) => damage.push(lines),
    line => line + 2,
  );
  highlighter.mimeType = 'text/javascript';
  highlighter.highlightChunkLimit = 1;
  highlighter.highlight(5);
  highlighter.highlightChunkLimit = 100;
  vi.runAllTimers();
  expect(damage.map(([, endLine]) => endLine)).toEqual([0, 2, 4, 5]);
});
