/*
 * Tests the front-end where it is not alone in the window: in a frame inside another page, and
 * with a host object that carries its messages. openEmbedded builds the outer page and waits until
 * the front-end has listed a request. The tests then push messages from the scripted phone or use
 * the mouse, and look at what the outer page keeps: its focus, its scroll position and the
 * front-end's tabs. The last test loads the front-end directly and replaces its connection by an
 * init script.
 */
import { expect } from 'vitest';
import { type Open, test } from './browser.ts';

/** A page with a text and below it the stored shop, in a frame that is higher than the window. */
async function openEmbedded(open: Open) {
  // setContent keeps the address of the page, so the frame's relative `src` is resolved against
  // the test server.
  const page = await open('index.html');
  await page.setContent(`<textarea style="display: block"></textarea>
    <iframe src="scrutor.html?page=2" width="1000" height="1400"></iframe>`);
  const frame = page.frameLocator('iframe');
  const rows = frame.locator('.panel.network .data-grid .name-column');
  await rows.getByText('changes').first().waitFor();
  return { page, frame, rows, text: page.locator('textarea') };
}

test('whoever types in the page around the front-end stays there, whatever comes up in it', async ({
  open,
  phone,
}) => {
  const { page, frame, text } = await openEmbedded(open);
  const selectedTab = frame.locator('.toolbar .tabbed-pane-header-tab.selected');
  // One letter is typed after each event that could draw the focus into the frame. A letter that
  // went astray would be missing from 'abcd' at the end, which also tells at which step.
  await text.click();
  await page.keyboard.type('a');

  const object = { type: 'object', subtype: 'node', objectId: 'node' };
  phone.push({ method: 'Scrutor.inspect', params: { object, hints: {} } });
  await expect.poll(() => selectedTab.textContent()).toContain('Elements');
  // The tab is selected before the tree is filled, and revealing the node could still take the
  // focus, so the next letter waits for the tree's content.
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

test('the page around the front-end closes a menu by a click, and scrolls for no panel or node', async ({
  open,
  phone,
}) => {
  const { page, frame, rows, text } = await openEmbedded(open);
  await rows.getByText('changes').first().click({ button: 'right' });
  const menu = frame.locator('.soft-context-menu');
  await menu.waitFor();
  // The click falls in the outer document, and the frame gets no mouse event for it; the menu has
  // to close all the same.
  await text.click();
  await menu.waitFor({ state: 'detached' });

  const toolbar = frame.locator('.toolbar');
  for (const panel of ['Timeline', 'Network', 'Elements']) {
    await toolbar.getByText(panel, { exact: true }).click();
    await toolbar.locator('.selected', { hasText: panel }).waitFor();
    // Focusing or scrolling to an element inside a frame can scroll the pages around it too, which
    // would show here.
    expect(await page.evaluate(() => scrollY)).toBe(0);
  }
  const selected = frame.locator('.panel.elements li.selected');
  // A handle stays with this very row, while the locator would find its successor. Once the row is
  // disconnected, the old tree is known to be gone, and `selected` then waits for the new one.
  const before = (await selected.elementHandle())!;
  await page.evaluate(() => scrollTo(0, 500));
  // The reload is given to the phone itself, so no click or key of the test can move the outer
  // page.
  for (const session of phone.sessions) phone.answer(session, { id: 0, method: 'Page.reload', params: {} });
  await expect.poll(() => before.evaluate(row => row.isConnected)).toBe(false);
  await selected.waitFor();
  expect(await page.evaluate(() => scrollY)).toBe(500);
});

test('the wheel over the front-end scrolls the page around it, and a swipe sideways ends in the front-end', async ({
  open,
}) => {
  const { page, frame, text } = await openEmbedded(open);
  // Without the extra width the outer page could not scroll sideways, and a scrollX of 0 would
  // prove nothing.
  await text.evaluate(element => (element.style.width = '2000px'));
  const toolbar = frame.locator('.toolbar');
  await toolbar.hover({ position: { x: 600, y: 10 } });
  await page.mouse.wheel(200, 0);
  // Where the pointer rests, the browser takes both for one swipe.
  await toolbar.hover({ position: { x: 700, y: 10 } });
  await page.mouse.wheel(0, 200);
  const place = () => page.evaluate(() => [scrollX, scrollY]);
  await expect.poll(place).toEqual([0, 200]);
});

test('a panel that comes up while the page around the front-end hides it leaves all tabs there', async ({
  open,
  phone,
}) => {
  const { page, frame } = await openEmbedded(open);
  const tabs = frame.locator('.toolbar .tabbed-pane-header-tab');
  const count = await tabs.count();
  const setDisplay = (display: string) =>
    page.locator('iframe').evaluate((iframe, value) => (iframe.style.display = value), display);
  await setDisplay('none');
  const object = { type: 'object', subtype: 'node', objectId: 'node' };
  phone.push({ method: 'Scrutor.inspect', params: { object, hints: {} } });
  // Inside a frame with `display: none` nothing is visible, so the wait asks for presence in the
  // document instead. The tabs are counted once the frame has its room again.
  await frame.locator('.panel.elements.visible').waitFor({ state: 'attached' });
  await setDisplay('block');
  await expect.poll(() => tabs.count()).toBe(count);
});

/** Runs in the front-end's page before its scripts: a host that has the socket, and hands the messages on. */
const carryMessages = `{
  const socket = new WebSocket('ws://' + location.host + '/mirvash/page/1');
  const opened = new Promise(resolve => socket.addEventListener('open', resolve));
  socket.addEventListener('message', ({ data }) => ScrutorFrontendAPI.dispatchMessage(data));
  window.ScrutorFrontendHost = {
    sendMessageToBackend: message => opened.then(() => socket.send(message)),
    sendMessageToEmbedder() {},
  };
}`;

test('a host may carry the messages; after the backend has taken leave nobody waits for it', async ({
  open,
  phone,
}) => {
  const page = await open('index.html');
  // An init script takes effect from the next navigation on, so it has to be added before `goto`.
  // The first page serves to learn the server's address.
  await page.addInitScript(carryMessages);
  await page.goto(new URL('scrutor.html', page.url()).href);
  await phone.show({ url: 'http://h/article', contentType: 'text/plain', body: 'x' });
  await page.locator('.network-item', { hasText: 'article' }).waitFor();
  phone.push({ method: 'Scrutor.detached', params: { reason: 'replaced' } });
  await page.locator('.help-window-main .error-message', { hasText: 'replaced' }).waitFor();
  await page.locator('.network-summary-bar', { hasText: 'The connection is closed.' }).waitFor();
});
