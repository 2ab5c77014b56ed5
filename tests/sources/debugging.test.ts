/*
 * Follows the debugger from a pause through stepping, scopes, popovers and console commands to the
 * links that lead into a source. Some tests use the stored page alone; others push protocol events
 * by hand, for a script with the id "late" that has no URL. Those tests first wait for a network
 * row, so that the frontend is at work before the events come, and register the replies that a
 * pause or an inspection will need before pushing it. Results are read from what the user would
 * see.
 */
import { setTimeout } from 'node:timers/promises';
import type { Locator } from 'playwright';
import { expect } from 'vitest';
import { test } from '../browser.ts';
import { SourcesDesk, storedData } from './sources-desk.ts';

test('a breakpoint in a mapped source pauses the page, which is stepped through and asked', async ({
  open,
}) => {
  const page = await open(storedData);
  const desk = new SourcesDesk(page);
  const pausedAt = (text: string) => desk.executionLine.filter({ hasText: text }).waitFor();
  const variable = (text: string) => page.locator('.sidebar-pane li', { hasText: text });
  await desk.openFile('cart.ts:12');
  await desk.lineNumber(12).click();
  await page.getByText('Paused on a JavaScript breakpoint.').waitFor();
  await pausedAt('const count = cart.lines.length;');
  await variable('count: undefined').waitFor();
  const { y, height } = (await variable('this: ').boundingBox())!;
  // Being in the document is not enough: the lower edge of the row has to lie above 800 pixels.
  expect(y + height).toBeLessThan(800);

  await page.keyboard.press('F10');
  await pausedAt('cart.total = totalOf(cart.lines);');
  await variable('count: 1').waitFor();
  await page.keyboard.press('F11');
  await pausedAt('let sum = 0;');
  expect(await desk.callStack.locator('.subtitle').allInnerTexts()).toEqual(['cart.ts:19', 'cart.ts:13']);

  const line = desk.editor.locator('.cm-line', { hasText: 'for (const line of lines)' });
  await desk.restOn(line, 'lines');
  await page.locator('.popover', { hasText: 'Array[1]' }).waitFor();
  // The first Escape may close the popover only. The drawer has to stay shut until the second one,
  // which opens the console.
  await page.keyboard.press('Escape');
  expect([await page.locator('.popover').count(), await page.locator('.drawer').isVisible()]).toEqual([
    0,
    false,
  ]);

  await page.keyboard.press('Escape');
  await page.locator('#console-prompt:focus').waitFor();
  // The name is a local of the paused function, so the answer 1 shows that the command ran in that
  // frame. It agrees with the Array[1] of the popover.
  await page.keyboard.insertText('lines.length');
  await page.keyboard.press('Enter');
  await expect.poll(() => page.locator('.console-user-command-result').innerText()).toBe('1');

  await page.keyboard.press('F8');
  await desk.callStack.getByText('Not Paused').waitFor();
  expect(await desk.executionLine.count()).toBe(0);
});

test('a pause is seen although nobody has opened Sources', async ({ phone, open }) => {
  const page = await open(storedData);
  await page.locator('.network-item').first().waitFor();
  phone.push({ method: 'Debugger.scriptParsed', params: { scriptId: 'late', url: '', endLine: 2 } });
  phone.reply('Debugger.getScriptSource', { result: { scriptSource: 'one();\ndebugger;' } });
  const callFrames = [
    { callFrameId: '1', functionName: 'late', location: { scriptId: 'late', lineNumber: 1 } },
  ];
  // Protocol lines count from 0, so lineNumber 1 is the second line of the text, "debugger;".
  phone.push({ method: 'Debugger.paused', params: { callFrames, reason: 'assert' } });
  await page.getByText('Paused on assertion.').waitFor();
  await new SourcesDesk(page).executionLine.getByText('debugger').waitFor();
});

test('a console command leaves the scopes where they were scrolled to, and no gap where one of them has closed', async ({
  phone,
  open,
}) => {
  const member = (name: string, value: object) => ({ name, value, isOwn: true, enumerable: true });
  const members = Array.from({ length: 300 }, (_, i) => member(`m${i}`, { type: 'number', value: i }));
  const cart = member('cart', { type: 'object', objectId: 'cart', description: 'Basket' });
  phone.reply('Runtime.getProperties', async ({ params: { objectId, accessorPropertiesOnly } }) => {
    // Time for the window to be drawn without the rows.
    await setTimeout(30);
    // The local scope holds the cart alone. Any other object, the cart and the global scope
    // included, has the 300 members m0 to m299, far more rows than fit in view.
    return { result: { result: accessorPropertiesOnly ? [] : objectId === 'local' ? [cart] : members } };
  });
  phone.reply('Debugger.evaluateOnCallFrame', { result: { result: { type: 'number', value: 7 } } });
  const page = await open(storedData);
  await page.locator('.network-item').first().waitFor();
  const location = { scriptId: 'late', lineNumber: 1 };
  const scopeChain = ['local', 'global'].map(type => ({ type, object: { type: 'object', objectId: type } }));
  phone.push({ method: 'Debugger.scriptParsed', params: { scriptId: 'late', url: '', endLine: 2 } });
  phone.push({
    method: 'Debugger.paused',
    params: { callFrames: [{ callFrameId: '1', functionName: '', location, scopeChain }], reason: 'assert' },
  });
  const scopes = page.locator('.scope-chain');
  await scopes.getByText('Basket').click();
  await page.keyboard.press('Escape');
  const scrollTo = (row: Locator) => row.evaluate(element => element.scrollIntoView({ block: 'center' }));
  // The command doubles as its own ordinal: '1' waits for the first result and '2' for the second,
  // so commands have to be run in that order. Whatever the text, the reply is 7.
  const run = async (command: string) => {
    await page.locator('#console-prompt').click();
    await page.keyboard.insertText(command);
    await page.keyboard.press('Enter');
    await page
      .locator('.console-user-command-result')
      .nth(Number(command) - 1)
      .waitFor();
    // The scopes count as settled once no inline minimum height is left on them; positions are
    // measured after that.
    await expect.poll(() => scopes.evaluate(element => (element as HTMLElement).style.minHeight)).toBe('');
  };
  const row = scopes.getByText('m200', { exact: true });
  await scrollTo(row);
  const place = await row.boundingBox();
  await run('1');
  expect(await row.boundingBox()).toEqual(place);

  await scopes.getByText('Basket').click();
  await scopes.getByText('Global').click();
  // The locator is resolved anew at each use. With the cart closed and the global scope open, it
  // now finds the m200 of the global scope.
  await scrollTo(row);
  await run('2');
  const { y } = (await scopes.getByText('Global').boundingBox())!;
  // With m200 centred, some two hundred rows had pushed this heading out of sight above. A
  // positive position means that the view has come back to it.
  expect(y).toBeGreaterThan(0);
});

test('a function that the backend points at is shown at its definition, and then released', async ({
  phone,
  open,
}) => {
  const page = await open(storedData);
  await page.locator('.network-item').first().waitFor();
  phone.push({ method: 'Debugger.scriptParsed', params: { scriptId: 'late', url: '', endLine: 2 } });
  phone.reply('Debugger.getScriptSource', { result: { scriptSource: 'one();\nfunction two() {}' } });
  phone.reply('Debugger.getFunctionDetails', {
    result: { details: { location: { scriptId: 'late', lineNumber: 1 } } },
  });
  phone.push({
    method: 'Scrutor.inspect',
    params: { object: { type: 'function', objectId: 'two' }, hints: {} },
  });
  await page.locator('.cm-line.cm-highlight', { hasText: 'function two' }).waitFor();
  // The object is held in the page by its id until it is released, so the frontend has to let go
  // of it once the definition is known.
  expect((await phone.command('Runtime.releaseObject')).params).toEqual({ objectId: 'two' });
});

test('links lead to the line before Sources was ever shown, and follow pretty print', async ({ open }) => {
  const page = await open(storedData);
  const desk = new SourcesDesk(page);
  const initiator = page.locator('.initiator-column a', { hasText: 'app.8f3a.js' }).first();
  await page.locator('.network-item').first().waitFor();
  await page.locator('.panel.network .filter-status-bar-item').click();
  await page.getByPlaceholder('Filter').fill('collect');
  await initiator.click();
  await desk.editor.locator('.cm-highlight').waitFor();
  expect(await desk.tabTitles()).toEqual(['[app.8f3a.js]']);

  await page.locator('#error-warning-count').click();
  const link = page.locator('.console-error-level .console-message-url').first();
  expect(await link.innerText()).toBe('app.8f3a.js:1');
  const bubble = page.locator('.gravik-html-error-message', { hasText: "Cannot read property 'total'" });
  await link.click();
  // The bubble may have no box yet, or lie too far left in a long line, so its position is polled
  // until the jump has brought it into view.
  await expect.poll(async () => (await bubble.boundingBox())?.x).toBeGreaterThan(225);
  await page.getByTitle('Pretty print').click();
  await expect.poll(() => link.innerText()).not.toBe('app.8f3a.js:1');
  await link.click();
  // On this axis the count runs backwards, so [1] is the nearest code line above the bubble.
  const above = bubble.locator('xpath=../preceding-sibling::*[contains(@class, "cm-line")][1]');
  await expect.poll(() => above.innerText()).toContain('item.price * 17');
  const [, line] = (await link.innerText()).split(':');
  await page.getByText(`Line ${line},`).waitFor();

  await page.locator('#tab-network').click();
  // The pattern wants at least two digits: the old "app.8f3a.js:1" fails, and the network panel
  // has to follow the pretty-printed lines too.
  await expect.poll(() => initiator.innerText()).toMatch(/^app\.8f3a\.js:\d\d+/);
});
