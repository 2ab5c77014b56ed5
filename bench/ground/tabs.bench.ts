import type { Stage } from '../scene.ts';

/** How often a strip of tabs makes the browser lay out the page, counted in the browser's own trace. */
export default async function tabs({ browser, inPage }: Stage) {
  const page = inPage<typeof import('./tabs.page.ts')>('bench/ground/tabs.page.ts');
  await browser.startTracing(undefined, { categories: ['devtools.timeline', 'blink.user_timing'] });
  await page.addAndResize(1);
  await page.addAndResize(50);
  const events: { name: string; ts: number }[] = JSON.parse(String(await browser.stopTracing())).traceEvents;
  const timesOf = (wanted: string) => events.filter(({ name }) => name === wanted).map(({ ts }) => ts);
  const layouts = (mark: string) => {
    const [start, end] = timesOf(mark);
    return timesOf('Layout').filter(time => start <= time && time <= end).length;
  };
  return ['new', 'resized'].map(step => ({
    what: `50 tabs, ${step}: layouts in one relayout`,
    measured: String(layouts(`50 ${step}`)),
    baseline: `${layouts(`1 ${step}`)} with one tab`,
    promise: '1',
    kept: layouts(`50 ${step}`) === 1,
  }));
}
