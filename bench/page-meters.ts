import type { Page } from 'playwright';

/** A browser's remote control: Playwright's session, or a bare browser. */
interface Session {
  send(method: 'Performance.getMetrics'): Promise<{ metrics: { name: string; value: number }[] }>;
}

/** Notes in the page how long tasks took, and inputs until the next frame was painted. */
export async function observe(page: Page): Promise<void> {
  await page.evaluate(() => {
    const longest: Record<string, number> = {};
    Object.assign(window, { longest });
    for (const type of ['longtask', 'event']) {
      new PerformanceObserver(list => {
        for (const { duration } of list.getEntries()) {
          longest[type] = Math.max(longest[type] ?? 0, Math.round(duration));
        }
      }).observe({ type, durationThreshold: 16 } as PerformanceObserverInit);
    }
  });
}

/** The longest since the last call, in milliseconds; 0 when none was worth a note. */
export function longestOf(page: Page, type: 'longtask' | 'event'): Promise<number> {
  return page.evaluate(type => {
    const { longest } = window as unknown as { longest: Record<string, number> };
    const duration = longest[type] ?? 0;
    longest[type] = 0;
    return duration;
  }, type);
}

/** Seconds that the page's thread has worked, and the clock. The session has the domain `Performance` enabled. */
export async function taskTime(session: Session): Promise<{ task: number; time: number }> {
  const { metrics } = await session.send('Performance.getMetrics');
  const read = (wanted: string) => metrics.find(({ name }) => name === wanted)!.value;
  return { task: read('TaskDuration'), time: read('Timestamp') };
}
