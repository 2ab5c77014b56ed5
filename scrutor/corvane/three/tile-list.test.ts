/*
 * Checks how the tile list numbers requests and reuses places when there are more requests than
 * places.
 */
import { expect, test } from 'vitest';
import { requestWith } from '../../network-view/detail/testing.ts';
import { maxTiles, TileList } from './tile-list.ts';

test('the newest requests have tiles and keep their running numbers', () => {
  const requests = Array.from({ length: maxTiles + 2 }, () => requestWith());
  // Of 2002 requests, numbers 2 to 2001 have tiles: number 1 has just missed one, and number 2001
  // has the last.
  const [first, last] = [requests[1], requests[maxTiles + 1]];
  for (const request of [first, last]) request.finished = false;
  const list = new TileList(requests);
  const indexes = () => list.tiles.map(tile => tile.index);
  expect(indexes()).toEqual(Array.from({ length: maxTiles }, (_, place) => place + 2));

  // Those that were under way have been counted.
  expect(list.requestFinished(first)).toBe(undefined);
  expect(list.requestFinished(last)).toBe(maxTiles - 1);
  expect(indexes().at(-1)).toBe(maxTiles + 1);

  const next = requestWith();
  // It gets number 2002, and (2002 - 2) % 2000 gives place 0, that of the oldest tile.
  expect(list.requestFinished(next)).toBe(0);
  expect(list.tiles[0]).toEqual({ request: next, index: maxTiles + 2 });
  expect(indexes()[1]).toBe(3);
});
