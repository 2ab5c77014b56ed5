/*
 * Checks, with promises that the tests settle by hand, how askers share one fetch and how the
 * background chain moves on or stops. The failing fetch sets a flag of the module that nothing
 * resets, so its test has to come last: after it the background would fetch nothing.
 */
import { expect, test, vi } from 'vitest';
import { fetchInBackground, Piece } from './piece.ts';

/** A piece whose every fetch waits for the test. */
function heldPiece() {
  const fetches: PromiseWithResolvers<object>[] = [];
  const piece = new Piece(() => {
    fetches.push(Promise.withResolvers());
    return fetches.at(-1)!.promise;
  });
  return { piece, fetches };
}

test('one fetch serves all who ask, in their order; afterwards the code is handed over at once', async () => {
  const { piece, fetches } = heldPiece();
  const served: number[] = [];
  piece.use(() => served.push(1));
  piece.use(() => served.push(2));
  fetches[0].resolve({});
  await expect.poll(() => served).toEqual([1, 2]);
  piece.use(() => served.push(3));
  expect([served, fetches.length]).toEqual([[1, 2, 3], 1]);
});

test('the background takes one piece at a time and ends at a failure; asking tries again', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const [first, second, third] = [heldPiece(), heldPiece(), heldPiece()];
  fetchInBackground([first.piece, second.piece, third.piece]);
  expect(second.fetches).toHaveLength(0);
  first.fetches[0].resolve({});
  await expect.poll(() => second.fetches).toHaveLength(1);

  const [early, failed, late] = [vi.fn(), vi.fn(), vi.fn()];
  second.piece.use(early, failed);
  second.fetches[0].reject(new Error('No link'));
  await expect.poll(() => failed).toHaveBeenCalledOnce();
  second.piece.use(late);
  second.fetches[1].resolve({});
  await expect.poll(() => late).toHaveBeenCalledOnce();
  // The failure has already answered both `early` and the background's own request. So the
  // successful retry calls neither of them, and the third piece is never asked for.
  expect([early.mock.calls, third.fetches]).toEqual([[], []]);
});
