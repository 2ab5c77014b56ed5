import type { Stage } from '../scene.ts';

/** The phone sends all its connections every second, while somebody reads them. */
export default async function connections({ inPage }: Stage) {
  const page = inPage<typeof import('./connections.page.ts')>('bench/panels/connections.page.ts');
  await page.show(500);
  const { cost, parse, moved } = await page.refresh(500);
  return [
    {
      what: '500 connections: one more snapshot',
      measured: `${cost.toFixed(1)} ms, the view moved by ${moved} px`,
      baseline: `${parse.toFixed(1)} ms JSON.parse`,
      promise: 'less than 50 ms, 0 px',
      kept: cost < 50 && moved === 0,
    },
  ];
}
