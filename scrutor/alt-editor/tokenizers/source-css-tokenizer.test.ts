/*
 * Checks how style sheet text is split and typed, and which state is left behind. The table
 * compares whole texts, rendered as one string of typed tokens, so a wrong boundary shows up as
 * well as a wrong type. The last test runs single lines and compares the resulting conditions.
 */
import { expect, test } from 'vitest';
import { tokenizerFor, tokensOf } from './testing.ts';

/** Without the blanks between the tokens. */
function read(text: string): string {
  // Only a lone blank between two separators goes; the one inside 'a b' stays.
  return tokensOf('text/x-scss', text).replaceAll('| |', '|');
}

// In 10pxa the number ends before the word does, so the word wins and has no type. In 1.5pxa the
// dot ends the word after 1, so the number 1.5px wins and leaves a.
test.each([
  [
    '@media screen and (width:1px) { a:red { color: #fff !important; } p } #b',
    'at-rule‹@media›|keyword‹screen›|selector‹and›|(|selector‹width›|:|1px|)|block-start‹{›|selector‹a›|:|color‹red›|' +
      'block-start‹{›|property‹color›|:|color‹#fff›|bang-keyword‹!important›|;|block-end‹}›|selector‹p›|block-end‹}›|selector‹#b›',
  ],
  ['@for $i from 1 to 3', 'at-rule‹@for›|scss-variable‹$i›|at-rule‹from›|number‹1›|keyword‹to›|number‹3›'],
  ["@import 'base' screen; color", "at-rule‹@import›|string‹'base'›|keyword‹screen›|;|selector‹color›"],
  [
    '{ @extend .red; top: auto RED; COLOR #a',
    'block-start‹{›|at-rule‹@extend›|.|selector‹red›|;|property‹top›|:|keyword‹auto›|RED|;|selector‹COLOR›|#a',
  ],
  ['} } { top', 'block-end‹}›|block-end‹}›|block-start‹{›|property‹top›'],
  ["a[href='x'] 'b' // $ #-x", "selector‹a[href='x']›|'b'|selector‹//›|$|#|selector‹-x›"],
  [
    ': -.5em .5 10% 3kHz 5. +5',
    ':|number‹-.5em›|number‹.5›|number‹10%›|number‹3kHz›|number‹5›|.|+|number‹5›',
  ],
  [': 10pxa 10-20 1e3 10PX - 1.5pxa', ':|10pxa|10-20|1e3|10PX|-|number‹1.5px›|a'],
  [": 'abc'x 'a b'x 'a\\q'", ":|'abc'x|string‹'a b'›|x|'a|\\|q'"],
  [
    '/* a */ b /* c *\n\nd **\ne */ f',
    'comment‹/* a */›|selector‹b›|comment‹/* c *¶¶›\n¶\ncomment‹d **¶›\ncomment‹e */›|selector‹f›',
  ],
  [': "a\\\nb\\\n\nc" red', ':|string‹"a\\¶›\nstring‹b›|\\\n¶\nstring‹c"›|color‹red›'],
  ["'a\\\nb\" c' d", "'a\\¶\nb\" c'|selector‹d›"],
])('%j', (text, tokens) => {
  expect(read(text)).toBe(tokens);
});

test('equal states give equal texts, however they came about', () => {
  const conditionAfter = (line: string) => {
    const tokenizer = tokenizerFor('text/css');
    tokenizer.line = line;
    tokenizer.condition = tokenizer.createInitialCondition();
    for (let column = 0; column < line.length; ) column = tokenizer.nextToken(column);
    // The text depends on the order in which keys were added, not just on their values.
    return JSON.stringify(tokenizer.condition);
  };
  // On the right, the first block has already left a count of 0 when the at-rule begins; on the
  // left, the count appears after the keyword.
  expect(conditionAfter('@media print {')).toBe(conditionAfter('a {} @media print {'));
  expect(conditionAfter('@import "a";')).toBe(conditionAfter(''));
});
