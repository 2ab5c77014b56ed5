import { expect, test } from 'vitest';
import { resourceTypes } from '../resource-type.ts';
import { bodyText } from './body-text.ts';

const read = (bytes: string, contentType?: string) =>
  bodyText({
    content: btoa(bytes),
    contentEncoded: true,
    declaredContentType: () => contentType,
    contentURL: () => '',
    contentType: () => resourceTypes.Document,
    requestContent: () => {},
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
  expect(read(bytes, contentType).slice(-end.length)).toBe(end);
});
