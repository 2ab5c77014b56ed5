/*
 * Pins down the text of a saved recording and what a load makes of sound, damaged and unreadable
 * files. Saving goes through a `TimelineSaver` into an array, or through the model with a stubbed
 * host; loading goes through the model, and `load` waits until the progress is done. The model
 * starts with one record, Held, so a test can tell whether a load replaced it, and `messages`
 * gathers what the user would be told.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { FileManager } from '../../host/files/file-manager.ts';
import type { OutputStream } from '../../host/files/output-stream.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { ProgressIndicator } from '../../ui/bar/progress-indicator.ts';
import { modelWith, record } from '../testing.ts';
import type { TimelineEvent } from './timeline-event.ts';
import type { TimelineModel } from './timeline-model.ts';
import { TimelineSaver, TransferChunkLengthBytes } from './timeline-saver.ts';

const malformed = 'Malformed timeline data.';
const paint = JSON.stringify(record('Paint', 1, 2));

/** Its text is full of what could mislead a reader that counts braces. */
const bulky = (length: number) =>
  record('TimeStamp', 1, undefined, { data: { message: '}é"'.padEnd(length, '{') } });
/**
 * Two records of this size fit in one chunk of the saver and a third does not, so six of them make
 * three chunks.
 */
const threeChunks = () => Array.from({ length: 6 }, () => bulky(2_000_000));

let model: TimelineModel;
let messages: string[];

const types = () => model.records.map(({ type }) => type);

beforeEach(() => {
  model = modelWith(record('Held', 1));
  messages = [];
  // A plain assignment, which `restoreAllMocks` does not undo. The function reads the variable at
  // each call and so fills the array of the current test.
  Velsor.showErrorMessage = message => messages.push(message);
});

afterEach(() => vi.restoreAllMocks());

function chunksOf(records: TimelineEvent[]): string[] {
  const chunks: string[] = [];
  const stream: OutputStream = {
    write(chunk, callback) {
      chunks.push(chunk);
      // Calling back at once lets the saver go on within `save`, so the list is complete when
      // `chunksOf` returns.
      callback?.(stream);
    },
    close() {},
  };
  new TimelineSaver(stream).save(records, 'v"1');
  return chunks;
}

/** Waits for the load's end, which has to be told once. */
async function load(source: string | File | URL, progress = new ProgressIndicator()): Promise<void> {
  const done = vi.spyOn(progress, 'done');
  if (source instanceof URL) model.loadFromURL(source.href, progress);
  else model.loadFromFile(source instanceof File ? source : new File([source], 'a.json'), progress);
  await expect.poll(() => done, { interval: 5 }).toHaveBeenCalled();
  expect(done).toHaveBeenCalledOnce();
}

describe('saving', () => {
  test('writes the version, then one record a line', () => {
    expect(chunksOf([])).toEqual(['["v\\"1"]']);
    expect(chunksOf([JSON.parse(paint), JSON.parse(paint)])).toEqual([`["v\\"1",\n${paint},\n${paint}]`]);
  });

  test('chunks hold whole records, and one that is too long for any is a chunk of its own', () => {
    const records = [
      bulky(3_000_000),
      bulky(1_900_000),
      bulky(200_000),
      bulky(TransferChunkLengthBytes),
      bulky(9),
    ];
    const chunks = chunksOf(records);
    // A comma and a line break stand before each record, so the pieces less one are the records in
    // a chunk. The first two, of 3,000,000 and 1,900,000 characters, share a chunk; 200,000 more
    // no longer fit.
    expect(chunks.map(chunk => chunk.split(',\n').length - 1)).toEqual([2, 1, 1, 1]);
    expect(chunks.join('').replaceAll('\n', '') === JSON.stringify(['v"1', ...records])).toBe(true);
  });

  test('records that come meanwhile stay out of the file', () => {
    Velsor.fileManager = new FileManager();
    const save = vi.spyOn(ScrutorFrontendHost, 'save').mockImplementation(() => {});
    const append = vi.spyOn(ScrutorFrontendHost, 'append').mockImplementation(() => {});
    const close = vi.spyOn(ScrutorFrontendHost, 'close').mockImplementation(() => {});
    model.saveToFile();
    const [name] = save.mock.calls[0];
    expect(name).toMatch(/^TimelineRawData-\d{8}T\d{6}\.json$/);
    // The stubs do nothing, so the test gives the host's answers itself. Late arrives between the
    // answer to `save` and the one to `append`, while the file is still being written.
    Velsor.fileManager.savedURL(name);
    model._addRecord(record('Late', 2));
    Velsor.fileManager.appendedToURL(name);
    expect(close).toHaveBeenCalledOnce();
    const text = append.mock.calls.map(([, chunk]) => chunk).join('');
    expect(JSON.parse(text)).toEqual([navigator.appVersion, record('Held', 1)]);
  });
});

describe('loading', () => {
  test('gives back what was saved, across the borders of chunks', async () => {
    // The record of 11,000,000 characters is longer than two chunks of the saver, so its beginning
    // has to wait in the loader's buffer until the end has come.
    const records = [...threeChunks(), bulky(11_000_000), record('Paint', 1, 2)];
    await load(chunksOf(records).join(''));
    expect(JSON.stringify(model.records) === JSON.stringify(records)).toBe(true);
    expect(messages).toEqual([]);
  });

  // Held stays until a first record is accepted. When the file is cut between two records, the
  // buffer is empty at the end and `close` tries to parse "[0 ", which fails: the message appears,
  // but Paint stays. With an object for a version, the first cut falls behind that object and
  // yields an empty list, which does not reset the model.
  test.each([
    ['a recording', `["v",\n${paint}]`, ['Paint'], []],
    ['one with white space around it', `\n [ "v", ${paint} ]\n`, ['Paint'], []],
    ['one whose version is an object', `[${paint},${paint}]`, ['Paint'], []],
    ['one without records', '["v"]', ['Held'], []],
    ['an empty file', '', ['Held'], [malformed]],
    ['plain text', 'Dear diary', ['Held'], [malformed]],
    ['an archive of traffic', '{"log":{"entries":[]}}', ['Held'], [malformed]],
    ['a list of other objects', '[{"a":1},{"b":2}]', ['Held'], [malformed]],
    ['a list of numbers', '[1,2]', ['Held'], [malformed]],
    ['a chunk with one element that is no record', `["v",${paint},{"type":"Paint"}]`, ['Held'], [malformed]],
    ['a file cut in its first record', `["v",${paint.slice(0, 9)}`, ['Held'], [malformed]],
    ['the same with an object for a version', `[{},${paint.slice(0, 9)}`, ['Held'], [malformed]],
    ['a file cut in its second record', `["v",${paint},${paint.slice(0, 9)}`, ['Paint'], [malformed]],
    ['a file cut between two records', `["v",${paint}`, ['Paint'], [malformed]],
    ['a file with more behind its end', `["v",${paint}] and so on`, ['Paint'], [malformed]],
  ])('%s', async (_, text, expectedTypes, expectedMessages) => {
    await load(text);
    expect([types(), messages]).toEqual([expectedTypes, expectedMessages]);
  });

  test.each([']}]', ']},{"type":'])(
    'lines that break inside a record mislead no cut, before %s',
    async rest => {
      // The last line break between two objects lies among Layout's children, so the text up to
      // that cut does not parse and the loader counts braces from the start instead. The second
      // ending leaves a cut record behind Layout, which does not undo the two already taken.
      await load(`["v",\n${paint},\n{"type":"Layout","startTime":1,"children":[${paint},\n${paint}${rest}`);
      expect(types()).toEqual(['Paint', 'Layout']);
    },
  );

  test('a text that is no list is not read to its end', async () => {
    const file = new File(['x'.repeat(2 * TransferChunkLengthBytes)], 'a.txt');
    const slice = vi.spyOn(file, 'slice');
    await load(file);
    // The first character already rules out a list, so the reader is cancelled before it takes a
    // second slice.
    expect(slice).toHaveBeenCalledOnce();
  });

  test('a later chunk that does not parse empties the model', async () => {
    const [first, ...rest] = chunksOf(threeChunks());
    // The semicolon breaks the JSON after two records have been taken, so giving up has to reset
    // the model; Held went when the first of them was accepted.
    await load([first, ...rest.map(chunk => chunk.replace(',\n', ';\n'))].join(''));
    expect([types(), messages]).toEqual([[], [malformed]]);
  });

  test('a cancelled load drops what it has brought and says nothing', async () => {
    const progress = new ProgressIndicator();
    // Cancels at the first record. The loader still adds the second one of the same chunk, because
    // the delegate asks about a cancel between chunks; hence two calls.
    const added = vi.fn(() => progress.cancel());
    model.addEventListener('RecordAdded', added);
    await load(chunksOf(threeChunks()).join(''), progress);
    expect([types(), messages, added.mock.calls.length]).toEqual([[], [], 2]);
  });

  test.each([
    ['NotFoundError', ['File "a.json" not found.']],
    ['NotReadableError', ['File "a.json" is not readable']],
    ['SecurityError', ['An error occurred while reading the file "a.json"']],
    ['AbortError', []],
  ])('a read that fails with %s leaves what was held', async (name, expected) => {
    vi.spyOn(Blob.prototype, 'arrayBuffer').mockRejectedValue(new DOMException('', name));
    await load('["v"]');
    expect([types(), messages]).toEqual([['Held'], expected]);
  });

  test('from an address', async () => {
    const url = new URL(URL.createObjectURL(new Blob([`["v",${paint}]`])));
    await load(url);
    expect(types()).toEqual(['Paint']);
    // A revoked address can no longer be read. The second load fails before it brings a record, so
    // Paint from the first one stays, and the message names the whole address.
    URL.revokeObjectURL(url.href);
    await load(url);
    expect([types(), messages]).toEqual([['Paint'], [`An error occurred while reading the file "${url}"`]]);
  });
});
