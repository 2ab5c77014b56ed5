import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { test } from './browser.ts';

const page = { url: 'http://shop.test/', contentType: 'text/html', body: '<p>Bags</p>' };
const script = {
  url: 'http://cdn.test/app.js',
  contentType: 'text/javascript',
  body: '// One bag\nlet bag;\n',
};
const data = {
  url: 'http://api.test/bags?id=7',
  contentType: 'application/json',
  body: '{"bags":1}',
  initiator: {
    type: 'script' as const,
    stackTrace: [
      { functionName: 'load', url: 'http://cdn.test/app.js', lineNumber: 2, columnNumber: 5 },
      { functionName: '', url: 'http://shop.test/', lineNumber: 1, columnNumber: 1 },
    ],
  },
};

const nameOf = (window: Page, text: string) => window.locator('td.name-column', { hasText: text });
const columnsOf = (window: Page) => window.locator('#network-container th:visible:not(.corner)').count();
const details = (window: Page) => window.locator('.network-item-view:visible');
const found = (window: Page) => window.locator('.search-results-matches').first();

describe('the traffic list', () => {
  test('gives way to the details of a request, and comes back', async ({ phone, open }) => {
    const window = await open();
    await phone.show(page, script, data);
    await nameOf(window, 'app.js').click();
    await details(window).waitFor();
    expect(await columnsOf(window)).toBe(1);

    await window.keyboard.press('ArrowDown');
    await details(window).getByText('Headers').click();
    await details(window).getByText('http://api.test/bags?id=7').first().waitFor();
    expect(await details(window).count()).toBe(1);
    await window.keyboard.press('Escape');
    expect([await details(window).count(), await columnsOf(window)]).toEqual([0, 8]);

    await nameOf(window, 'bags').click();
    await window.locator('#network-close-button').click();
    expect([await details(window).count(), await columnsOf(window)]).toEqual([0, 8]);

    await nameOf(window, 'bags').click();
    await window.getByTitle('Clear', { exact: true }).click();
    expect(await window.locator('#network-views > *').count()).toBe(1);
    expect(await columnsOf(window)).toBe(8);
  });

  test('is searched, or the text of a response while the user is in there', async ({ phone, open }) => {
    const window = await open();
    await phone.show(page, script, data);
    await nameOf(window, 'app.js').click();
    await window.keyboard.press('Control+f');
    await window.keyboard.type('bag');
    await expect.poll(() => found(window).textContent()).toBe('1 of 1');

    await details(window).getByText('Response').click();
    await details(window).getByText('One').click();
    await window.keyboard.press('Control+f');
    await expect.poll(() => found(window).textContent()).toContain('2');
    await window.keyboard.press('Enter');
    await expect.poll(() => found(window).textContent()).toMatch(/of 2$/);
  });

  test('tells which calls led to a request, and goes to where they are', async ({ phone, open }) => {
    const window = await open();
    await phone.show(page, script, data);
    const initiator = window.locator('.network-script-initiated');
    await initiator.hover();
    await expect
      .poll(() => window.locator('.popover tr').allTextContents())
      .toEqual(['load @ cdn.test/app.js:2', '(anonymous function) @ shop.test/:1']);
    await initiator.locator('a').click();
    await expect.poll(() => window.locator('.highlighted-row').textContent()).toContain('app.js');
  });
});
