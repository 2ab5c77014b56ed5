/*
 * Checks that breakpoints, marks, tabs and console links of mapped sources stay right while a
 * simulated page loads one bundle after another. Each test hands real bundles to a BundlePage,
 * which plays the backend, and works the frontend through a SourcesDesk. The backend holds
 * breakpoints by their place in the bundle, so stops() translates them back through the present
 * map and shows whether the frontend has moved them.
 */
import { expect } from 'vitest';
import { test } from '../browser.ts';
import { BundlePage, bundle, sourceNames } from './bundle-page.ts';
import { SourcesDesk } from './sources-desk.ts';

test.override('latency', 150);

test('twenty breakpoints in five sources outlast ten builds', async ({ phone, open }) => {
  const site = new BundlePage(phone);
  const page = await open();
  const desk = new SourcesDesk(page);
  await site.load(await bundle(''));
  const lines = [2, 3, 4, 5];
  for (const name of sourceNames) {
    await desk.openFile(`${name}.js`);
    for (const line of lines) await desk.lineNumber(line).click();
    await expect.poll(() => desk.marks()).toEqual(lines.map(String));
  }
  // Twenty places, from src/cart.js:2 to src/user.js:5. They equal the sorted result of stops()
  // only because the names are in alphabetical order and the line numbers have one digit.
  const chosen = sourceNames.flatMap(name => lines.map(line => `src/${name}.js:${line}`));
  await expect.poll(() => site.stops()).toEqual(chosen);

  let text = '';
  for (let count = 1; count <= 10; count++) {
    // This text precedes the sources in the bundle, so each round shifts their code further down,
    // and a breakpoint left at its old place would map to another line.
    text += `console.log('change ${count}');\n`;
    await site.load(await bundle(text));
    await expect.poll(() => site.stops()).toEqual(chosen);
    await expect.poll(() => desk.marks()).toEqual(lines.map(String));
  }
  expect(await page.evaluate(() => JSON.parse(localStorage.breakpoints).length)).toBe(chosen.length);
  // This reloads the frontend, not the page it inspects: the backend still holds its breakpoints
  // and refuses a second one at a taken place.
  await page.reload();
  await site.load(await bundle(text));
  await expect.poll(() => site.stops()).toEqual(chosen);
});

test('marks are pale while the page runs another text of their source, which it has replaced', async ({
  phone,
  open,
}) => {
  const site = new BundlePage(phone);
  const desk = new SourcesDesk(await open());
  const texts = ["console.log('walnut');\n", "console.log('oak');\nconsole.log('ash');\n"];
  const [first, other] = await Promise.all(texts.map(text => bundle(text)));
  await site.load(first);
  await desk.openFile('first.js');
  await desk.lineNumber(1).click();
  for (const [index, marks] of ['(1)', '1', '(1)'].entries()) {
    // Unlike load(), run() announces a script without clearing the page. Index 0 runs the other
    // text and expects (1), index 1 the first text and 1, index 2 the other again and (1).
    site.run(index % 2 ? first : other, `?t=${index}`);
    await expect.poll(() => desk.marks()).toEqual([marks]);
  }
  await site.load(other);
  await expect.poll(() => desk.marks()).toEqual(['1']);
});

test('a file that is asked for while the page comes opens as the new build has it, beside the others', async ({
  phone,
  open,
}) => {
  const site = new BundlePage(phone);
  const page = await open();
  const desk = new SourcesDesk(page);
  await site.load(await bundle("console.log('old');\n"));
  for (const name of ['cart', 'menu']) await desk.openFile(`${name}.js`);
  const next = await bundle("console.log('new');\n".repeat(2));
  await page.keyboard.press('F5');
  await page.keyboard.press('Control+P');
  await page.keyboard.insertText('first.js:2');
  await page.locator('.filtered-item-list-dialog-item.selected', { hasText: 'first' }).waitFor();
  // The hold has to precede the load, since the reply waits on whatever promise stands when the
  // map is asked for.
  const releaseMap = site.holdMap();
  await site.load(next);
  await page.locator('.navigator li', { hasText: 'first.js' }).waitFor({ state: 'detached' });
  await page.keyboard.press('Enter');
  releaseMap();
  await desk.editor.locator('.cm-highlight', { hasText: "console.log('new');" }).waitFor();
  await expect.poll(() => desk.tabTitles()).toEqual(['cart.js', 'menu.js', '[first.js]']);
});

test('a link that the console has kept leads to its line in the page that comes', async ({ phone, open }) => {
  const site = new BundlePage(phone);
  const page = await open();
  await page.evaluate(() => localStorage.setItem('preserveConsoleLog', 'true'));
  await page.reload();
  await page.locator('.panel.visible').waitFor();
  const built = await bundle('');
  await site.load(built);
  const line = built.code.split('\n').findIndex(text => text.includes('cartTwo')) + 1;
  const message = { source: 'console-api', level: 'log', text: 'Kept', url: 'http://site.test/app.js', line };
  phone.push({ method: 'Console.messageAdded', params: { message } });
  const desk = new SourcesDesk(page);
  await desk.openFile('menu.js');
  await page.keyboard.press('Escape');
  const link = page.locator('.console-message-url', { hasText: 'cart.js:3' });
  await link.waitFor();
  const releaseMap = site.holdMap();
  await site.load(built);
  await page.locator('.navigator li', { hasText: 'cart.js' }).waitFor({ state: 'detached' });
  await link.click();
  releaseMap();
  await desk.editor.locator('.cm-highlight', { hasText: 'first.cartTwo()' }).waitFor();
  await expect.poll(() => desk.tabTitles()).toEqual(['menu.js', '[cart.js]']);
});

test('a page that stops while it loads is shown where it stands, as soon as the map has come', async ({
  phone,
  open,
}) => {
  const site = new BundlePage(phone);
  const page = await open();
  const desk = new SourcesDesk(page);
  const built = await bundle('', true);
  await site.load(built);
  await desk.openFile('cart.js');
  await desk.lineNumber(3).click();
  await expect.poll(() => site.stops()).toEqual(['src/cart.js:3']);
  site.runsAtLoad = true;
  // The second time, the bundle's own tab comes back as well.
  for (let load = 1; load <= 2; load++) {
    // With menu.js in front, cart.js has to be brought forward by the pause itself.
    await desk.openFile('menu.js');
    await site.load(built);
    await desk.executionLine.getByText('first.cartTwo()').waitFor();
    await expect.poll(() => desk.tabTitles()).toEqual(['[cart.js]', 'menu.js', 'app.js']);
  }
});
