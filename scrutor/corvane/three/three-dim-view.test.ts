// Fetched before the test's time runs.
import './tile-scene.ts';
import { afterEach, expect, test, vi } from 'vitest';
import { startModels, type TestBackend } from '../../network/testing.ts';
import { showAlone } from '../../network-view/detail/testing.ts';
import { ThreeDimView } from './three-dim-view.ts';

let backend: TestBackend;

// Undoes the faked frames of the first test and the mocked clock of the second, so that neither
// reaches another test.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function start(requestId: string, url: string): void {
  backend.report('Network.requestWillBeSent', { requestId, request: { url }, timestamp: 1 });
}

/**
 * Reports a whole response. The size on the tile comes from encodedDataLength, where 2048 gives
 * 2.0 KB, and not from dataLength.
 */
function finish(requestId: string, type: string, mimeType = ''): void {
  const response = { status: 200, mimeType, headers: {} };
  backend.report('Network.responseReceived', { requestId, type, response, timestamp: 2 });
  backend.report('Network.dataReceived', { requestId, dataLength: 9, encodedDataLength: 2048, timestamp: 2 });
  backend.report('Network.loadingFinished', { requestId, timestamp: 3 });
}

/** Number, picture, name, host and size of each tile. */
function tiles(): string[][] {
  const texts = [...document.querySelectorAll('.request')].map(tile => [
    tile.querySelector('.data')!.textContent,
    tile.querySelector('.icon')?.classList[0] ?? tile.querySelector('img')!.src,
    ...Array.from(tile.querySelector('.details')!.children, line => line.textContent),
  ]);
  // Compared as numbers, so that the checks don't depend on the order of the tiles in the page.
  return texts.sort(([a], [b]) => Number(a) - Number(b));
}

/** Tiles may come from beside the view. */
function expectTilesInPlace(count: number): void {
  // Works only while timers are faked: it runs the pending frames to their end at once.
  vi.runAllTimers();
  expect(tiles()).toHaveLength(count);
}

test('a tile for each request: one that is under way keeps its tile when it finishes', async () => {
  vi.useFakeTimers({ toFake: ['performance', 'requestAnimationFrame', 'cancelAnimationFrame'] });
  backend = startModels();
  // Both requests begin before the view exists, so it has to take up those that are already known.
  start('1', 'http://shop.test/a/exactly-20-character?q=1');
  start('2', 'http://shop.test/<i>-21-or-more-characters');
  backend.report('Network.dataReceived', { requestId: '1', dataLength: 5, encodedDataLength: 5 });
  const view = showAlone(new ThreeDimView());
  await expect.poll(() => view['_scene']).toBeDefined();
  expectTilesInPlace(2);
  // Five bytes have arrived, but the size stays a question mark while the request is under way.
  // This name has exactly 20 characters and is kept whole; the second one is cut after 20 and gets
  // three dots.
  expect(tiles()[0]).toEqual(['1', 'network-type-other', 'exactly-20-character', 'shop.test', '?']);

  finish('2', 'Script');
  start('3', 'http://img.test/folder/');
  finish('3', 'Image', 'image/svg+xml');
  const body = '<svg xmlns="http://www.w3.org/2000/svg"/>';
  // The third tile shows this body as its picture, in the form of a data URL.
  backend.answer('Network.getResponseBody', { body, base64Encoded: false });
  expectTilesInPlace(3);
  expect(tiles().slice(1)).toEqual([
    ['2', 'network-type-script', '<i>-21-or-more-chara...', 'shop.test', '2.0\u2009KB'],
    ['3', expect.stringMatching(/^data:image.*svg/), '', 'img.test', '2.0\u2009KB'],
  ]);

  const parent = view.element.parentElement!;
  view.detach();
  finish('1', 'Document');
  view.show(parent);
  // No faked frame runs after show, so the tile must be up to date by the time show returns.
  expect(tiles().map(([, picture]) => picture)[0]).toBe('network-type-document');
});

test('thousands of tiles come in slices, which rest while the scene is out of sight', async () => {
  backend = startModels();
  for (let number = 0; number < 1000; number++) start(String(number), `http://shop.test/${number}`);
  let clock = 0;
  // No slice has time for more than one group of tiles.
  vi.spyOn(performance, 'now').mockImplementation(() => (clock += 1000));
  const view = showAlone(new ThreeDimView());
  const drawn = () => view['_tileElements'].length;
  const first = drawn();
  expect(first).toBeGreaterThan(0);
  expect(first).toBeLessThan(100);

  const parent = view.element.parentElement!;
  view.detach();
  // Gives a slice that is still scheduled the chance to run; the count must not grow while the
  // view is detached.
  await new Promise(resolve => setTimeout(resolve));
  expect(drawn()).toBe(first);
  view.show(parent);
  await expect.poll(drawn).toBe(1000);
});
