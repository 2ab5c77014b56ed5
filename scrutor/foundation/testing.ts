import { onTestFinished, vi } from 'vitest';

/** By name and with a number from which the step takes what it needs, such as the place where it happens. */
export type Step<Name extends string = string> = [name: Name, choice: number];

/** The same numbers in every run. */
export function createRandom(seed: number): (below: number) => number {
  return below => {
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
}

/**
 * Takes as many walks of random steps, the same in every run, until one ends with a difference from what should be. Tells
 * the shortest that does, without all steps that it does not need. Further `seeds` give walks that once found a fault.
 */
export function findDifference<Name extends string>(
  names: readonly Name[],
  { walks, length, seeds = [] }: { walks: number; length: number; seeds?: number[] },
  walk: (path: Step<Name>[]) => unknown,
): string | undefined {
  for (const seed of [...Array.from({ length: walks }, (_, index) => index + 1), ...seeds]) {
    const random = createRandom(seed);
    // The first number follows the seed too closely.
    random(1);
    const path = Array.from({ length }, (): Step<Name> => [names[random(names.length)], random(1000)]);
    if (!walk(path)) continue;
    const shortest = shorten(path, walk);
    return `${JSON.stringify(shortest)} ends with ${JSON.stringify(walk(shortest))}`;
  }
  return undefined;
}

function shorten<Name extends string>(
  path: Step<Name>[],
  walk: (path: Step<Name>[]) => unknown,
): Step<Name>[] {
  const shorter = path.map((_, left) => path.filter((_, index) => index !== left)).find(walk);
  return shorter ? shorten(shorter, walk) : path;
}

/** For one test: work that runs in slices is then done at once, however busy the machine is. */
export function stopClock(): void {
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  onTestFinished(() => clock.mockRestore());
}
