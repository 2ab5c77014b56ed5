import { describe, expect } from 'vitest';
import { test } from './browser.ts';

describe("the shop's page", () => {
  test('loads again in the list at F5, with its blue and red marks', async ({ phone, open }) => {
    const window = await open('scrutor.html?page=2');
    const summary = window.locator('.panel.network .network-summary-bar');
    const requests = async () => Number.parseInt((await summary.textContent()) ?? '', 10);
    await expect.poll(requests).toBeGreaterThan(150);
    expect(await window.locator('.network-event-divider').count()).toBe(0);

    await window.keyboard.press('F5');
    await phone.command('Page.reload');
    await window.locator('.network-red-divider').waitFor();
    // In one look: the marks move as long as the time scale grows.
    const scale = window.locator('.network-timeline-grid');
    const [blue, red, end] = await scale.evaluate(element => {
      const place = (color: string) =>
        document.querySelector(`.network-${color}-divider`)!.getBoundingClientRect();
      return [place('blue').x, place('red').x, element.getBoundingClientRect().right];
    });
    expect(blue).toBeLessThan(red);
    expect(red).toBeLessThan(end);
    expect((await scale.boundingBox())!.y).toBe(
      (await window.locator('.panel.network .data-grid').boundingBox())!.y,
    );
    await expect.poll(() => summary.textContent()).toMatch(/load: .*DOMContentLoaded: /);
    expect(await requests()).toBeGreaterThan(50);
    expect(await requests()).toBeLessThan(80);
  });

  test('is told to pass over its breakpoints before Ctrl+R loads it again', async ({ phone, open }) => {
    const window = await open('scrutor.html?page=2');
    await window.locator('.network-item').first().waitFor();
    await window.keyboard.press('Control+r');
    const reload = await phone.command('Page.reload');
    expect(phone.received[phone.received.indexOf(reload) - 1]).toMatchObject({
      method: 'Debugger.setSkipAllPauses',
      params: { skipped: true, untilReload: true },
    });
  });

  test('is not behind the realtime data, and that is no error', async ({ phone, open }) => {
    const window = await open();
    await phone.show({ url: 'http://shop.test/' });
    await window.locator('.network-item').waitFor();
    const logged = await window.consoleMessages();
    expect(logged.filter(message => message.type() === 'error').map(message => message.text())).toEqual([]);
  });
});
