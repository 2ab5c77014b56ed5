/*
 * Flies 200 tiles and then 2,000 in the same page. The frame time is only set beside that of the
 * smaller flight; the promise is that no frame runs once the tiles have arrived.
 */
import type { Stage } from '../scene.ts';

/** The 3-D view with as many tiles as it ever has. */
export default async function tiles({ inPage }: Stage) {
  const page = inPage<typeof import('./tiles.page.ts')>('bench/panels/tiles.page.ts');
  const few = await page.fly(200);
  const all = await page.fly(2000);
  return [
    {
      what: '2,000 tiles in flight: scripts in each frame',
      measured: `${all.median.toFixed(1)} ms`,
      baseline: `${few.median.toFixed(1)} ms for 200 tiles`,
    },
    {
      what: 'Frames in the second after all have arrived',
      measured: String(all.afterwards),
      baseline: '60',
      promise: 'none',
      kept: all.afterwards === 0,
    },
  ];
}
