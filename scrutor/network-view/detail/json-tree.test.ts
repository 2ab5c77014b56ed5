/*
 * Checks that `show` of a searched row reaches the last of 901 members in a closed object, though
 * a node may draw its children in slices.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { JSONTree } from './json-tree.ts';

test('a row is shown also when those before it are drawn one slice after the other', async () => {
  let time = 0;
  // Each reading is 100 ms later than the one before.
  const now = vi.spyOn(performance, 'now').mockImplementation(() => (time += 100));
  onTestFinished(() => now.mockRestore());
  const members = Object.fromEntries(Array.from({ length: 900 }, (_, index) => [`no${index}`, index]));
  const tree = new JSONTree({ deep: { ...members, note: 'last' } });
  document.body.append(tree.element);
  // `note` sorts behind `no899`.
  const row = [...tree.searchedRows()].at(-1)!;
  const element = await new Promise<Element>(resolve => row.show(resolve));
  expect([row.text, element.textContent]).toEqual(['note: "last"', 'note: "last"']);
});
