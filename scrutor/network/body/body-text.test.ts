/*
 * Checks how the bytes of a fetched body become text, and when they count as none. Cases spell
 * their bytes as a string with one character for each, which `read` wraps as a base64 body for
 * `bodyText`. The charset table compares the end of the decoded text; the second test asks only
 * whether a string or undefined comes back.
 */
import { expect, test } from 'vitest';
import { resourceTypes } from '../resource-type.ts';
import { bodyText } from './body-text.ts';

/**
 * `btoa` throws on characters above U+00FF, so the cases write bytes as escapes rather than the
 * letters they stand for.
 */
const read = (bytes: string, contentType?: string) =>
  bodyText({
    content: btoa(bytes),
    contentEncoded: true,
    declaredContentType: () => contentType,
    contentURL: () => '',
    contentType: () => resourceTypes.Document,
    requestContent: () => {},
    glimpseContent: () => {},
    searchInContent: () => {},
  });

test.for([
  ['of an old page', '<html><meta charset=windows-1251><p>\xe6', 'text/html', '<p>ж'],
  [
    'of an older one',
    '<META http-equiv=Content-Type content="text/html; charset=Shift_JIS"><p>\x82\xa0',
    undefined,
    '<p>あ',
  ],
  ['of a style sheet', '@charset "iso-8859-1";/* \xe9 */', 'text/css', '/* é */'],
  ['of an XML file', "<?xml version='1.0' encoding='iso-8859-2'?><a>\xb1", 'text/xml', '<a>ą'],
  [
    "of the header, before the page's own",
    '<meta charset="utf-8"><p>\xe9',
    'text/html;charset=latin1',
    '<p>é',
  ],
  [
    'that is left when the first is unknown',
    '<meta charset="odd"><p>\xc3\xa9 \xff',
    'text/html',
    '<p>é \ufffd',
  ],
  [
    'that a comment does not name',
    '<!-- <meta charset="latin1"> --><p>\xc3\xa9 \xff',
    'text/html',
    '<p>é \ufffd',
  ],
  ['of a byte order mark', '\xff\xfeh\0\xe9\0', 'text/plain', 'hé'],
  ['of the other byte order mark, before the header', '\xfe\xff\0h\0\xe9', 'text/plain; charset=utf-8', 'hé'],
] as const)('a text is read in the charset %s', ([, bytes, contentType, end]) => {
  expect(read(bytes, contentType)?.slice(-end.length)).toBe(end);
});

const bytesOf = (...parts: (string | number[])[]) =>
  parts.map(part => (typeof part === 'string' ? part : String.fromCharCode(...part))).join('');
/**
 * 7919 is odd, so 256 steps in a row meet each byte value once. The first is 0, a control
 * character, which settles the case without a prefix at once.
 */
const mixed = String.fromCharCode(...Array.from({ length: 2560 }, (_, index) => (index * 7919) % 256));

// Up to a tenth may be lost: the French line has 30 characters and loses 3, just within the limit.
test('the bytes alone decide whether a body is text', () => {
  const texts: [string, string, string?][] = [
    ['one byte of another charset', '{"name":"Jos\xe9"}', 'application/json'],
    ['an old text without its charset', 'Acc\xe8s refus\xe9 \xe0 cette ressource', 'image/png'],
    ['the zero at the end of a C text', '{"ok":true}\0', 'application/octet-stream'],
    ['records of a stream', '{"type":6}\x1e{"type":6}\x1e'],
    ['lines with colours', '\x1b[31mfailed\x1b[0m\r\n\f'],
    ['Japanese', '\x82\xb1\x82\xf1\x82\xc9\x82\xbf\x82\xcd', 'text/html; charset=Shift_JIS'],
  ];
  // Several fall by a control character among the first four: before `hello world`, 10 is a line
  // feed and passes, but 11 does not. The Russian word loses all 6 letters where one is allowed.
  const binaries: [string, string, string?][] = [
    ['a message with lengths', bytesOf([10, 5], 'Alice', [18, 17], 'alice@example.com'), 'text/plain'],
    ['one with a single text', bytesOf([10, 11], 'hello world')],
    ['one with long texts', bytesOf([18, 44], 'x'.repeat(44), [26, 60], 'y'.repeat(60), [32, 1, 40, 2])],
    ['WebAssembly', bytesOf([0], 'asm', [1, 0, 0, 0]), 'application/wasm'],
    ['gzip', bytesOf([0x1f, 0x8b, 8, 0], 'text'), 'application/json'],
    ['zstd around a text', bytesOf([0x28, 0xb5, 0x2f, 0xfd, 0x20, 100, 0x21, 3, 0], 'z'.repeat(100))],
    ['a PDF with pictures', `%PDF-1.4\n${mixed}`, 'application/pdf'],
    ['any bytes in a charset that has a sign for each', mixed, 'application/pdf;charset=ISO-8859-1'],
    ['Russian without its charset', '\xcf\xf0\xe8\xe2\xe5\xf2', 'text/html'],
  ];
  for (const [name, bytes, contentType] of texts) expect(read(bytes, contentType), name).toBeTypeOf('string');
  for (const [name, bytes, contentType] of binaries) expect(read(bytes, contentType), name).toBeUndefined();
});
