import { expect } from 'vitest';
import { test } from './browser.ts';

test('whoever types in the page around the front-end stays there, whatever comes up in it', async ({
  open,
  phone,
}) => {
  const page = await open('index.html');
  await page.setContent('<textarea></textarea><iframe src="scrutor.html?page=2" width="1000" height="600">');
  const frame = page.frameLocator('iframe');
  const selectedTab = frame.locator('.toolbar .tabbed-pane-header-tab.selected');
  const text = page.locator('textarea');
  await frame.locator('.panel.network .data-grid').getByText('broken.json').first().waitFor();
  await text.click();
  await page.keyboard.type('a');

  const object = { type: 'object', subtype: 'node', objectId: 'node' };
  phone.push({ method: 'Scrutor.inspect', params: { object, hints: {} } });
  await expect.poll(() => selectedTab.textContent()).toContain('Elements');
  await frame.locator('.panel.elements').getByText('footer').first().waitFor();
  await page.keyboard.type('b');

  await phone.command('Debugger.enable');
  const location = { scriptId: '1', lineNumber: 0, columnNumber: 0 };
  const callFrames = [{ callFrameId: '1', functionName: 'f', location, scopeChain: [], this: object }];
  phone.push({ method: 'Debugger.paused', params: { callFrames, reason: 'other' } });
  await expect.poll(() => selectedTab.textContent()).toContain('Sources');
  await page.keyboard.type('c');

  phone.disconnect();
  await frame.locator('.help-window-outer').waitFor();
  await page.keyboard.type('d');
  expect(await text.inputValue()).toBe('abcd');
});
