/*
 * Checks that long texts get the right colours and token types although they are not parsed in one
 * go. What the editor draws is compared with what createTokenizer finds in the whole text, limited
 * to the lines on screen. The sample texts are full of quotes, braces and comment signs that mean
 * something else in their context, so a parse that starts in the wrong state shows up as wrong
 * colours. As the editor's parse may lag behind, expectations are polled, except where colours
 * must not change even for a moment.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TextRange } from '../../../foundation/text/text-range.ts';
import type { View } from '../../../ui/view/view.ts';
import { showRoot } from '../../testing.ts';
import { ComponentTextEditor } from '../component-text-editor.ts';
import { mockDelegate } from '../testing.ts';
import { tokenClassPrefix } from './token-class.ts';
import { createTokenizer } from './tokenizer.ts';

let root: View;
let editor: ComponentTextEditor;

beforeEach(() => {
  root = showRoot();
  editor = new ComponentTextEditor(undefined, mockDelegate());
  editor.show(root.element);
});

afterEach(() => root.detach());

/**
 * Looks like code but stands inside a template string or a comment below. Its 150 lines, 9,750
 * characters, are meant to fill a screen on which neither the beginning nor the end of that
 * construct is visible.
 */
const prose = `Don't {begin} here; "it's" no code, // nor /* a "comment" => {1}\n`.repeat(150);
const script = `let of = \`\n${prose}\`, that = /[/'"\`]/g.test(of) / 2; // it's\n`;
const page = `<p title="it's">Don't <!-- <script> --> &amp;</p>\n<script>\n${script}</script><style>b { top: 1px }</style>\n`;
const rules = `/* ${prose.replaceAll('*/', '')} */ b > i:hover { width: 12.5px; content: "}" }\n`;

/** All that has a colour on the screen, as "text~type". */
function coloursOnScreen(): string[] {
  const marks = editor.element.querySelectorAll(`.cm-line [class*=${tokenClassPrefix}]`);
  return [...marks].map(
    ({ textContent, classList }) => `${textContent}~${classList[0].slice(tokenClassPrefix.length)}`,
  );
}

/** What a parse of the whole text finds in the lines that are drawn. */
function coloursOfWholeText(mimeType: string): string[] {
  // The first number is not on screen: it keeps the width.
  const numbers = [...editor.element.querySelectorAll('.cm-lineNumbers .cm-gutterElement')].slice(1);
  // The gutter counts from 1, the tokenizer from 0.
  const drawn = new Set(numbers.map(({ textContent }) => Number(textContent) - 1));
  const colours: string[] = [];
  // Plain names are left out, as they have no colour on the screen to compare with.
  createTokenizer(mimeType)(editor.text(), ({ text, type, line }) => {
    if (type && !type.endsWith('-ident') && drawn.has(line)) colours.push(`${text}~${type}`);
  });
  return colours;
}

test.each([
  ['text/javascript', script],
  ['text/html', page],
  ['text/css', rules],
])(
  'a long text of type %s has the colours of the whole text on every screen, also after edits',
  async (mimeType, piece) => {
    editor.setText(piece.repeat(Math.ceil(250_000 / piece.length)));
    editor.setMimeType(mimeType);
    const check = async () => {
      // Before anything is coloured or drawn, both lists could be empty and thus equal.
      await expect.poll(() => coloursOnScreen().length).toBeGreaterThan(0);
      await expect.poll(coloursOnScreen).toEqual(coloursOfWholeText(mimeType));
    };
    // The end comes first, since its colours depend on all the text before it; then the view jumps
    // back.
    for (const part of [1, 0.25, 0.5]) {
      editor.scrollToLine(Math.floor((editor.linesCount - 1) * part));
      await check();
    }
    // All that follows turns inside out.
    editor.editRange(new TextRange(0, 0, 0, 0), mimeType === 'text/css' ? '/*' : '`');
    // The view is still at the middle, so the effect of an edit in the first line has to travel
    // there.
    await check();
  },
);

test('a long text that changes outside keeps its colours, and gets others with another type', async () => {
  const text = script.repeat(30);
  editor.setText(text);
  editor.setMimeType('text/javascript');
  editor.scrollToLine(editor.linesCount - 20);
  await expect.poll(() => coloursOnScreen().length).toBeGreaterThan(0);
  const before = coloursOnScreen();
  editor.setText(`let first;\n${text}`);
  editor.setMimeType('text/javascript');
  // Not polled: the colours must be there at once, without a moment of plain text, though every
  // line has moved down by one.
  expect(coloursOnScreen()).toEqual(before);
  editor.setMimeType('text/css');
  // Lists the colours left over from JavaScript, which have to disappear.
  await expect.poll(() => coloursOnScreen().filter(colour => !colour.includes('~css-'))).toEqual([]);
});

/**
 * Has no line break, so the JSON text below is a single line of more than 210,000 characters.
 */
const item = `{"id":1,"of":{"text":"${'one, {two}, '.repeat(40)}"}},`;

test.each([
  ['text/css', 'a { top: 0 }\n', 'b { width: 12.5px }', { '12': 'css-number' }],
  ['text/html', '<p></p>', '<script>call(a);', { call: 'javascript-ident' }],
  ['text/javascript', "f(/['`]/, `it's`);", 'name.of', { name: 'javascript-ident', of: 'javascript-ident' }],
  ['application/json', `[${item.repeat(20)}0],`, item, { '"of': 'json-property', '"one': 'json-string' }],
  ['text/x-python', "def f(): '''\nit\"s\n'''\n", 'def g(): pass', { def: 'code-keyword' }],
])('names in a long text of type %s, also when it is not shown', async (mimeType, piece, end, types) => {
  // Nothing is drawn from here on, so the types cannot come from parsing for the screen.
  editor.detach();
  const start = mimeType.endsWith('json') ? '[' : '';
  editor.setText(start + piece.repeat(Math.ceil(210_000 / piece.length)) + end);
  editor.setMimeType(mimeType);
  const line = editor.linesCount - 1;
  // `end` closes the last line, so this is the column where it begins, however long the line is
  // before it.
  const column = editor.line(line).length - end.length;
  // One column further is inside the token: for "12" between the two digits, for "\"of" behind the
  // quote.
  for (const [text, type] of Object.entries(types))
    await expect
      .poll(() => editor.tokenAtTextPosition(line, column + end.indexOf(text) + 1)?.type, { interval: 1 })
      .toBe(type);
});
