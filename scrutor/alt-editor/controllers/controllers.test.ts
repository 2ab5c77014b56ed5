/*
 * Types real keys into an editor in the browser and checks the text, the caret and the marks that
 * result. Most tests are tables handed to `check`, which puts each starting state on the page,
 * presses the keys and compares the state read back. In these states "|" is the caret and "^" the
 * other end of a selection.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { TextRange } from '../../foundation/text/text-range.ts';
import { caret } from '../../source-view/editor/testing.ts';
import { EditedFrame, failOnComplaints, undoKey } from '../testing.ts';

failOnComplaints();

type Case = [before: string, keys: string, after: string];

/**
 * By default one page serves the whole table, so a case starts from its own `before` and not from
 * what the last one left.
 */
async function check(cases: Case[], page = new EditedFrame('')): Promise<void> {
  for (const [before, keys, after] of cases) {
    page.setState(before);
    await userEvent.keyboard(keys);
    expect(page.state(), `${keys} in ${before}`).toBe(after);
  }
}

const byWord = (keys: string) => `{Control>}${keys}{/Control}`;
const [left, right, backspace] = ['{ArrowLeft}', '{ArrowRight}', '{Backspace}'];

// In "foo| $bär.x" the blank is skipped, then "$bär" is crossed as one word and the dot stops the
// caret.
test('the caret moves, selects and deletes by words', () =>
  check([
    ['f|oo bar', byWord(right), 'foo| bar'],
    ['foo| $bär.x', byWord(right), 'foo $bär|.x'],
    ['a|+=b', byWord(right), 'a+=|b'],
    ['a|  \n  b', byWord(right), 'a  |\n  b'],
    ['a|\n  b', byWord(right), 'a\n|  b'],
    ['a\n    |b', byWord(left), 'a\n|    b'],
    ['a\n|b', byWord(left), 'a|\nb'],
    ['|a', byWord(left), '|a'],
    ['a|', byWord(right), 'a|'],
    ['aa bb cc|', byWord(`{Shift>}${left.repeat(3)}${right}{/Shift}`), 'aa| bb cc^'],
    ['one two |x', byWord(backspace), 'one |x'],
    ['one two|', byWord(backspace) + undoKey, 'one two|'],
    ['a\n|b', byWord(backspace), 'a|b'],
  ]));

test('deleting a word at the very start is no edit, and a read-only editor only moves', async () => {
  const page = new EditedFrame('');
  page.setState('|a');
  // Typing and undoing "x" leaves something to redo. The deletion at column 0 must not end that
  // history, which the redo below proves.
  await userEvent.keyboard(`x${undoKey}${byWord(backspace)}`);
  expect(page.editor.isClean()).toBe(true);
  page.editor.redo();
  expect(page.editor.text()).toBe('xa');

  page.editor.setReadOnly(true);
  page.editor.focus();
  await check([['one two|', byWord(backspace + left), 'one |two']], page);
});

// In the key syntax "{{" is one typed "{".
test('brackets are typed, stepped over and removed in pairs', () =>
  check([
    ['f|', '(', 'f(|)'],
    ['f(|)', '{{', 'f({|})'],
    ['| a', '(', '(|) a'],
    ['|a', '(', '(|a'],
    ['|;', '(', '(|;'],
    ['x |abc^', '(', 'x (|)'],
    ['f(a|)', ')', 'f(a)|'],
    ['{\n|}', '}', '{\n}|'],
    ['a|)', ')', 'a)|)'],
    ['"(" |)', ')', '"(" )|)'],
    ['f(|)', backspace, 'f|'],
    ['{|}', backspace, '|'],
    ['[|]', backspace, '|]'],
  ]));

test('a pair comes out as typed where the highlighter files no brackets', async () => {
  const texts = [
    ['text/css', 'a { top: '],
    ['text/javascript', '// '],
    ['text/plain', ''],
    ['text/javascript', '\n'.repeat(10_000)],
  ];
  // Left of the first ")" typed stands "calc((1px" with two open brackets, left of the second
  // "calc((1px)" with one, so both times the caret steps over.
  for (const [mimeType, text] of texts)
    await check([[`${text}|`, 'calc((1px))', `${text}calc((1px))|`]], new EditedFrame('', mimeType));
});

test('the bracket at the caret and its partner are underlined, until caret or text move on', async () => {
  const page = new EditedFrame('');
  const underlined = () =>
    page.all('.text-editor-brace-match').map(box => {
      // Two pixels in from the left edge still lies at the column where the underlined bracket
      // starts.
      const { x, y, height } = box.getBoundingClientRect();
      return page.editor.coordinatesToCursorPosition(x + 2, y + height / 2)?.startColumn;
    });
  const cases: [state: string, columns: number[]][] = [
    ['f(a)| ', [1, 3]],
    ['f(a)|{b}', [4, 6]],
    ['f(a|)', [1, 3]],
    ['f(a|b)', []],
    ['((a)|)', [1, 3]],
    ['^f(a)|', []],
    ['f|(a)', [1, 3]],
  ];
  for (const [state, columns] of cases) {
    page.setState(state);
    await expect.poll(underlined, { message: state }).toEqual(columns);
  }
  // Deleting forwards leaves the caret where it is, so only the change of the text can clear the
  // underlines.
  await userEvent.keyboard('{Delete}');
  expect([page.state(), underlined()]).toEqual(['f|a)', []]);
});

test('the mark of the current match goes with every change of the text', async () => {
  const page = new EditedFrame('');
  const changes = [
    () => page.editor.undo(),
    () => userEvent.keyboard('{Tab}'),
    () => page.editor.setText('three four'),
  ];
  // Each round sets the state and the mark anew, since the change before has removed both.
  for (const change of changes) {
    page.setState('|two');
    page.editor.editRange(caret(0, 0), 'one ');
    page.editor.highlightSearchResults([], new TextRange(0, 0, 0, 3));
    expect(page.textsOf('.highlighted-search-result')).toEqual(['one']);
    await change();
    expect(page.textsOf('.highlighted-search-result')).toEqual([]);
  }
});
