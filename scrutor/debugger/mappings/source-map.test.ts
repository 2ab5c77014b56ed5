/*
 * Checks how source maps are loaded, decoded and searched, mostly by passing short hand-encoded
 * mappings through the `SourceMap` constructor. The lookups are compared as compact strings, so
 * one table row holds both the mappings and the answer. Only the first test goes through the
 * backend; the others build their maps directly and share no state.
 */
import { expect, test, vi } from 'vitest';
import { startModels } from '../../network/testing.ts';
import { loadPage } from '../../workspace/testing.ts';
import { SourceMap, type SourceMapEntry, type SourceMapPayload } from './source-map.ts';

const base = 'http://shop.test/js/';
const read = (payload: SourceMapPayload) => new SourceMap(`${base}app.map`, payload);
const mapOf = (mappings: string) => read({ sources: ['a.ts', 'b.ts'], mappings });
/**
 * Gives generated line and column, then source and its line, all from 0; the source column is left
 * out. Null stays null.
 */
const describe = (entry: SourceMapEntry | null) =>
  entry &&
  `${entry.lineNumber}:${entry.columnNumber}` +
    (entry.sourceURL ? ` ${entry.sourceURL.slice(base.length)}:${entry.sourceLineNumber}` : '');

test('a map that is wanted before the page is told of is fetched when it is', () => {
  const backend = startModels();
  const callback = vi.fn();
  SourceMap.load(`${base}app.map`, `${base}app.js`, callback);
  loadPage(backend);
  const content = JSON.stringify({ sources: ['a.ts'], mappings: 'AAAA' });
  backend.answer('Network.loadResourceForFrontend', { statusCode: 200, content });
  expect(callback.mock.calls).toEqual([[expect.any(SourceMap)]]);
});

test.for([
  ['before the first entry', 'EAAA', 0, 1, null],
  ['without entries', ';;', 0, 0, null],
  ['the later of two at one place', 'AAAA,AACA', 0, 0, '0:0 a.ts:1'],
  ['on a line without entries', 'AAAA,IACA;;AACA', 1, 0, '0:4 a.ts:1'],
  ['without a source, at the very end', 'AAAA,I', 0, 9, '0:4'],
  ['with a source that is not listed', 'AIAA', 0, 0, '0:0'],
  ['after a name, going backwards', 'ACoBAA,CDDA', 0, 1, '0:1 a.ts:19'],
] as const)('the entry %s', ([, mappings, line, column, entry]) => {
  expect(describe(mapOf(mappings).findEntry(line, column))).toBe(entry);
});

test.for([
  ['indented code', 'AAAA;IACA,EACA', '1:4 a.ts:1'],
  ['code from its start on', 'AAAA;AACA,EACA', '1:0 a.ts:1'],
  ['no code', 'AAAA,IACA;;IACA', '0:4 a.ts:1'],
  ['no code before it either', ';;AAAA', null],
] as const)('a line with %s is found without a column', ([, mappings, entry]) => {
  expect(describe(mapOf(mappings).findEntryOfLine(1))).toBe(entry);
});

test("a source's line leads to its first code, or to that of the next line, and never into another source", () => {
  const map = mapOf('ACAA;ADKA,EAFA,EAEA');
  const found = [0, 3, 4, 5, 6].map(line => describe(map.findEntryReversed(`${base}a.ts`, line)));
  expect(found).toEqual(['1:2 a.ts:3', '1:2 a.ts:3', '1:0 a.ts:5', '1:0 a.ts:5', null]);
  expect(map.findEntryReversed(`${base}c.ts`, 0)).toBeNull();
});

// The encoded value is 4,000,000,000, past the signed 32-bit range; only an unsigned shift halves
// it to 2,000,000,000.
test('line two thousand million is a line like any other', () => {
  const entry = mapOf('AAggq2m3DA').findEntryReversed(`${base}a.ts`, 1);
  expect(entry?.sourceLineNumber).toBe(2_000_000_000);
});

test('sections begin afresh at their offset, and share their sources', () => {
  const section = (line: number, column: number, sourceRoot: string, content: string) => ({
    offset: { line, column },
    map: { sourceRoot, sources: ['a.ts'], sourcesContent: [content], mappings: 'EACA;EACA' },
  });
  const map = read({
    sections: [section(0, 0, 'src', 'first'), section(10, 5, 'src/', 'second'), section(20, 0, '', '')],
  });
  expect([map.findEntry(10, 7), map.findEntry(11, 2)].map(describe)).toEqual([
    '10:7 src/a.ts:1',
    '11:2 src/a.ts:2',
  ]);
  expect(map.sources().map(url => [url, map.sourceContent(url)])).toEqual([
    [`${base}src/a.ts`, 'second'],
    [`${base}a.ts`, undefined],
  ]);
});

// A segment cut short must not borrow digits from the next one, nor a number run past seven
// digits.
test.for([
  { sources: [] },
  { mappings: '' },
  { sections: [{ offset: { line: 0, column: 0 }, url: 'other.map' }] },
  ...['AA*A', 'AAÄA', 'AA', 'AA,AAAA', 'AAAg', 'gggggggggA'].map(mappings => ({
    sources: ['a.ts'],
    mappings,
  })),
])('%j is no source map', payload => {
  expect(() => read(payload as SourceMapPayload)).toThrow();
});
