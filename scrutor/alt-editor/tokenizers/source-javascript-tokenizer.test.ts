/*
 * Reads short scripts with the tokenizer registered for `text/javascript` and compares the tokens
 * with an expected string. The largest concern is the slash, whose meaning depends on the token
 * before it. Other rows cover numbers, names and operators that break off early, and strings,
 * comments and regular expressions that go on in later lines.
 */
import { expect, test } from 'vitest';
import { tokensOf } from './testing.ts';

// Backslashes are escaped once more for the test's own source, so `\\\n` in a row is a backslash
// at the end of a line.
test.each([
  // Division or regular expression
  ['a/b/=2', 'ident‹a›|/|ident‹b›|/=|number‹2›'],
  ['(a)/2/3', 'brace-start‹(›|ident‹a›|brace-end‹)›|/|number‹2›|/|number‹3›'],
  ['a[0]/b/c', 'ident‹a›|[|number‹0›|]|regexp‹/b/›|ident‹c›'],
  ['"a"/2/3', 'string‹"a"›|regexp‹/2/›|number‹3›'],
  ['a/**/  /b/', 'ident‹a›|comment‹/**/›|whitespace‹  ›|/|ident‹b›|/'],
  ['/a+\\//gix', 'regexp‹/a+\\//gi›|ident‹x›'],
  ['/[a]b]c/', 'regexp‹/[a]b]c/›'],
  ['/[a]*b/', 'regexp‹/[a]*b/›'],
  ['/[/]/', '/|[|/|]|/'],
  ['/[*]/', '/|[|*|]|/'],
  // Names, numbers, punctuation
  ['NaN,undefined,Infinity', 'nan‹NaN›|,|undef‹undefined›|,|inf‹Infinity›'],
  ['get,Null,__proto__,é1', 'keyword‹get›|,|ident‹Null›|,|ident‹__proto__›|,|ident‹é1›'],
  ['\\u0069f,x\\u00', 'ident‹\\u0069f›|,|ident‹x›|\\|ident‹u00›'],
  ['0x1F,017,1e-5,.5,5.', 'number‹0x1F›|,|number‹017›|,|number‹1e-5›|,|number‹.5›|,|number‹5.›'],
  ['09,0x,1e+', 'number‹0›|number‹9›|,|number‹0›|ident‹x›|,|number‹1›|ident‹e›|+'],
  ['{>>>=!===>}\t`', 'block-start‹{›|>>>=|!==|=|>|block-end‹}›|\t|`'],
  // Strings and comments
  ["'it\\'s\\u00e9'", "string‹'it\\'s\\u00e9'›"],
  ['"a\\x41"', '"|ident‹a›|\\|ident‹x41›|"'],
  ['"abc', '"|ident‹abc›'],
  ['// a\rb', 'comment‹// a›|\r|ident‹b›'],
  ['/*/ a', 'comment‹/*/ a¶›'],
  // Over several lines
  [
    'a/* b *\nc *\n\nd\n**//e/',
    'ident‹a›|comment‹/* b *¶¶›\ncomment‹c *¶›\n¶\ncomment‹d›\ncomment‹**/›|regexp‹/e/›',
  ],
  ['"a\\\nb\'\\\n\nc"d', 'string‹"a\\¶›\nstring‹b\'›|\\\n¶\nstring‹c"›|ident‹d›'],
  ["'a\\\n\"'b", "string‹'a\\¶›\nstring‹\"'›|ident‹b›"],
  ['/ab\\\n\ncd/g;', 'regexp‹/ab\\›\n¶\nregexp‹cd/g›|;'],
  ['/a\\b c\nd[e\n/', 'regexp‹/a\\›|regexp‹b c›\nregexp‹d›|[|regexp‹e›\nregexp‹/›'],
])('%j', (text, tokens) => {
  expect(tokensOf('text/javascript', text)).toBe(tokens);
});

// Trying out each possible pairing would take time that explodes with the length, and 200 pairs
// are enough to show it. Without a closing slash no literal is found, and the 401 characters
// become 401 plain tokens. With one, the same text is a single token.
test('square brackets after a slash are read once, not in every way that they could pair', () => {
  const pairs = '[]'.repeat(200);
  expect(tokensOf('text/javascript', `/${pairs}`)).toBe([...`/${pairs}`].join('|'));
  expect(tokensOf('text/javascript', `/${pairs}/`)).toBe(`regexp‹/${pairs}/›`);
});
