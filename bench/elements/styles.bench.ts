/*
 * Times the Styles pane with one rule and with a hundred, then counts how often the larger one is
 * rebuilt while an ancestor is animated. The single rule is shown only for comparison; what
 * decides is a fixed limit for each row.
 */
import type { Stage } from '../scene.ts';

const animationSeconds = 2;

/** The Styles pane for an element that many rules match. */
export default async function styles({ inPage }: Stage) {
  const page = inPage<typeof import('./styles.page.ts')>('bench/elements/styles.page.ts');
  const one = await page.paintRules(1);
  const many = await page.paintRules(100);
  // The page wants milliseconds. Two seconds allow 2 * 4 + 1 = 9 rebuilds, one every 250 ms and
  // one at the start.
  const rebuilds = await page.rebuildsUnderAnimation(100, animationSeconds * 1000);
  const ms = (duration: number) => `${duration.toFixed(1)} ms`;
  return [
    {
      what: '100 rules of 5 declarations, from the last reply to the painted pane',
      measured: ms(many),
      baseline: `${ms(one)} for one rule`,
      promise: 'within 100 ms',
      kept: many <= 100,
    },
    {
      what: `Rebuilds of that pane in ${animationSeconds} s under an ancestor whose style keeps changing`,
      measured: String(rebuilds),
      baseline: `${animationSeconds * 50} changes`,
      promise: 'at most every 250 ms',
      kept: rebuilds <= animationSeconds * 4 + 1,
    },
  ];
}
