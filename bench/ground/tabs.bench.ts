import type { Stage } from '../scene.ts';

/** How often a strip of tabs makes the browser lay out the page. */
export default async function tabs({ inPage }: Stage) {
  const page = inPage<typeof import('./tabs.page.ts')>('bench/ground/tabs.page.ts');
  const one = await page.addAndResize(1);
  const many = await page.addAndResize(50);
  return (['new', 'resized'] as const).map(step => ({
    what: `50 tabs, ${step}: layouts in one relayout`,
    measured: String(many[step]),
    baseline: `${one[step]} with one tab`,
    promise: '1',
    kept: many[step] === 1,
  }));
}
