import type { Page } from 'playwright';

/** From the press of a key or button to the end of the first frame that shows a new element of that kind. */
export async function timeUntilPainted(
  page: Page,
  selector: string,
  press: () => Promise<void>,
): Promise<number> {
  const watch = await page.evaluateHandle(selector => {
    const known = new Set(document.querySelectorAll(selector));
    let start = 0;
    for (const type of ['pointerdown', 'keydown'])
      addEventListener(type, event => (start ||= event.timeStamp), { capture: true, once: true });
    const time = new Promise<number>(resolve => {
      const observer = new MutationObserver(() => {
        if ([...document.querySelectorAll(selector)].every(element => known.has(element))) return;
        observer.disconnect();
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)));
      });
      observer.observe(document.body, { childList: true, subtree: true });
    });
    return { time };
  }, selector);
  await press();
  return watch.evaluate(({ time }) => time);
}
