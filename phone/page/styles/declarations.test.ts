/*
 * Pins how a block of declarations is read and edited as plain text. Parsed offsets are checked by
 * cutting the block with them, and the edits by comparing the whole resulting string, so a stray
 * space or a lost semicolon fails too. Switching a declaration off and on builds on the same text
 * replacement.
 */
import { expect, test } from 'vitest';
import { parseDeclarations, withText, withToggled } from './declarations.ts';

test('reads values without their priority, comments that are declarations, and what is invalid', () => {
  // The `b: c;` comment lies inside the value of `--A`, so it stays part of that value instead of
  // becoming a disabled declaration. The remark has a colon but neither a valid property nor a
  // closing semicolon, so it is skipped.
  const block =
    'COLOR: red ! important ; /* top: 0; */ /* note: a remark */ colr: red;top: var(--x); color: bluu; --A: /* b: c; */ 1';
  expect(
    parseDeclarations(block).map(({ name, value, isImportant, isDisabled, isValid, start, end }) => [
      block.slice(start, end),
      `${name}=${value}${isImportant ? ' important' : ''}${isDisabled ? ' disabled' : ''}${isValid ? '' : ' invalid'}`,
    ]),
  ).toEqual([
    ['COLOR: red ! important ;', 'color=red important'],
    ['/* top: 0; */', 'top=0 disabled'],
    ['colr: red;', 'colr=red invalid'],
    ['top: var(--x);', 'top=var(--x)'],
    ['color: bluu;', 'color=bluu invalid'],
    ['--A: /* b: c; */ 1', '--A=/* b: c; */ 1'],
  ]);
});

// Index 9 is past the last declaration: even with overwrite the text is then appended, and `left:
// 0` first gets its missing semicolon.
test.for<[block: string, index: number, text: string, overwrite: boolean, result: string]>([
  [' top: 0; left: 0 ', 0, 'right: 1px', true, ' right: 1px; left: 0 '],
  [' top: 0; left: 0 ', 9, 'right: 1px;', true, ' top: 0; left: 0; right: 1px; '],
  ['\n  top: 0;\n', 0, 'left: 0; right: 0;', false, '\n  left: 0; right: 0;\n  top: 0;\n'],
  ['\n  top: 0;\n  left: 0;\n', 0, '', true, '\n  left: 0;\n'],
  ['top: 0; left: 0', 0, '', true, 'left: 0'],
  ['top: 0', 0, '', false, 'top: 0'],
  ['\n', 0, 'top: 0;', false, '\n  top: 0;\n'],
  ['/* top: 0; */', 1, 'content: "}";', false, '/* top: 0; */ content: "}";'],
])('in %j at %i, %j', ([block, index, text, overwrite, result]) => {
  expect(withText(block, index, text, overwrite)).toBe(result);
});

// Each text would change how what follows it is read. The trailing backslash, for one, escapes the
// semicolon that should end the declaration.
test.for([
  'color',
  'color: red } a { top: 0',
  'top: calc(1px',
  'content: "open',
  'top: 0 /* open',
  'a { top: 0 }',
  'top: 0\\',
  'top: 0 }',
  'top: 0 } /* open',
])('refuses %j', text => {
  expect(() => withText('top: 0', 0, text, true)).toThrow('no whole declarations');
});

test('a declaration is switched off into a comment, and on again', () => {
  const off = withToggled(' top: 0; left: 0 !important ', 1, true);
  expect(off).toBe(' top: 0; /* left: 0 !important; */ ');
  // Asking for the state it already has gives the block back unchanged.
  expect(withToggled(off, 1, true)).toBe(off);
  expect(withToggled(off, 1, false)).toBe(' top: 0; left: 0 !important; ');
  expect(() => withToggled('top: 0 /* was 1 */;', 0, true)).toThrow();
});
