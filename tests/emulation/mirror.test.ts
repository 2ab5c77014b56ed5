/*
 * Tests the mirror of the device's screen: its button, the picture, and the input it passes on.
 * The picture is judged by the colour at a few places, above all the shop's name, which is olive
 * while the page is at its top and changes when it scrolls. openMirror switches the mirror on and
 * waits for that colour, so tests start from an unscrolled picture. What reached the device is
 * read from the list of commands the phone has received.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { type Open, test } from '../browser.ts';
import type { ScriptedPhone } from '../scripted-phone.ts';

const button = '.screencast-status-bar-item';
const canvas = '.screencast canvas';

/** The colour at a place of the device's screen, which is 360 px wide, each part to the nearest 32. */
function colorAt(page: Page, x: number, y: number): Promise<string> {
  return page.locator(canvas).evaluate(
    (canvas: HTMLCanvasElement, [x, y]) => {
      // Places are given in device pixels and turned into canvas pixels: on a canvas 720 wide the
      // scale is 2, and (120, 28) is read at (240, 56).
      const scale = canvas.width / 360;
      const [red, green, blue] = canvas.getContext('2d')!.getImageData(x * scale, y * scale, 1, 1).data;
      // The coarse steps absorb small losses from JPEG. 255 / 32 is 7.97 and gives 8, so white is
      // '8,8,8'; a part from 80 to 111 gives 3.
      return [red, green, blue].map(part => Math.round(part / 32)).join();
    },
    [x, y],
  );
}

const [olive, white] = ['3,4,2', '8,8,8'];
/** The shop's name stands there until the page is scrolled. */
const heading = (page: Page) => () => colorAt(page, 120, 28);
const sent = (phone: ScriptedPhone, method: RegExp) =>
  phone.received.filter(command => method.test(command.method));

async function openMirror(open: Open): Promise<Page> {
  const page = await open('scrutor.html?page=3');
  await page.click(button);
  await expect.poll(heading(page)).toBe(olive);
  return page;
}

test('a device that says late that it can be mirrored gets its button, and an open mirror returns', async ({
  open,
  phone,
}) => {
  // Does nothing until the front-end has asked; each question then puts in the function that
  // answers it. After the reload, `say` has to belong to the new question, as the old promise is
  // already settled.
  let say = () => {};
  phone.reply(
    'Page.canScreencast',
    () =>
      new Promise(resolve => {
        say = () => resolve({ result: { result: true } });
      }),
  );
  const page = await open('scrutor.html?page=3');
  await page.locator('.network-item').first().waitFor();
  expect(await page.locator(button).count()).toBe(0);
  say();
  await page.click(button);
  await expect.poll(heading(page)).toBe(olive);

  await page.reload();
  await page.locator('.network-item').first().waitFor();
  say();
  await expect.poll(heading(page)).toBe(olive);
});

test('the button shows the shop, drag and wheel scroll it, and switched off it gives its room back', async ({
  open,
  phone,
}) => {
  const page = await openMirror(open);
  // The left edge of the panels equals the width the mirror takes: 427 while it is open and 0 once
  // it is off.
  const panelsLeft = async () => (await page.locator('.main-window').boundingBox())!.x;
  expect(await panelsLeft()).toBe(427);
  expect(await page.inputValue('.screencast-navigation input')).toBe('shop.test/en/');

  await page.mouse.move(200, 400);
  await page.mouse.down();
  // Released over the panels.
  await page.mouse.move(700, 300, { steps: 4 });
  await page.mouse.up();
  await expect.poll(heading(page)).not.toBe(olive);
  // The drag has to be finished before the wheel starts, or the two gestures would mix in the list
  // of commands.
  await expect.poll(() => sent(phone, /^Input/).at(-1)?.params.type).toBe('scrollEnd');
  await page.mouse.move(200, 400);
  await page.mouse.wheel(0, -300);
  await expect.poll(heading(page)).toBe(olive);
  expect(sent(phone, /dispatchMouseEvent/)).toEqual([]);

  await page.keyboard.press('?');
  await page.keyboard.press('Alt+r');
  // Playwright lets go of the modifier last, so the final key event is that of Alt. The '?' must
  // not have opened the front-end's own help.
  await expect.poll(() => sent(phone, /dispatchKeyEvent/).at(-1)?.params.keyIdentifier).toBe('Alt');
  expect(await page.locator('.help-window-outer').count()).toBe(0);

  await page.reload();
  await expect.poll(heading(page)).toBe(olive);
  // The mirror has come back by itself after the reload, so this click switches it off.
  await page.click(button);
  expect([await panelsLeft(), await page.locator(canvas).count()]).toEqual([0, 0]);
  await expect.poll(() => sent(phone, /(start|stop)Screencast/).at(-1)?.method).toBe('Page.stopScreencast');
});

test('a finger scrolls the shop, and a second one does not disturb it', async ({ open, phone }) => {
  const page = await openMirror(open);
  // Playwright's mouse has no fingers, so touches go through a protocol session, which needs
  // Chromium. A finger's id is its place in `ys`.
  const fingers = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...ys: number[]) =>
    fingers.send('Input.dispatchTouchEvent', { type, touchPoints: ys.map((y, id) => ({ id, x: 200, y })) });
  await touch('touchStart', 400);
  for (const y of [380, 340]) await touch('touchMove', y);
  // The second finger lands at 200 and rests there while the first goes on from 340. An empty list
  // of points at the end lifts both.
  await touch('touchStart', 340, 200);
  for (const y of [320, 300]) await touch('touchMove', y, 200);
  await touch('touchEnd');
  await expect.poll(heading(page)).not.toBe(olive);
  const felt = () => sent(phone, /^Input/).map(({ params }) => params.type);
  await expect.poll(() => felt().at(-1)).toBe('scrollEnd');
  // With the updates left out, one begin and one end must remain; a second finger that started its
  // own scroll would add to them.
  expect(felt().filter(type => type !== 'scrollUpdate')).toEqual(['scrollBegin', 'scrollEnd']);
});

test('a hovered row of Elements is tinted on the picture, and a node is picked there', async ({ open }) => {
  const page = await openMirror(open);
  await page.click('#tab-elements');
  // The place is in the header, which is 360 × 56, but beside the shop's name, so it is white
  // until the tint covers it.
  expect(await colorAt(page, 210, 28)).toBe(white);
  await page.locator('#elements-content li', { hasText: '<header>' }).hover();
  await expect.poll(() => page.textContent('.screencast-element-title:visible')).toBe('header360 × 56');
  expect(await colorAt(page, 210, 28)).not.toBe(white);

  await page.click('.node-search-status-bar-item');
  await page.click(canvas, { position: { x: 90, y: 150 } });
  await expect.poll(() => page.textContent('#elements-content li.selected')).toContain('card sale');
  // One pick ends the picking, so the button is no longer toggled.
  expect(await page.locator('.node-search-status-bar-item.toggled-on').count()).toBe(0);
});

test('a timeline recording covers the picture, and ends the picking', async ({ open }) => {
  const page = await openMirror(open);
  await page.click('.node-search-status-bar-item');
  await page.locator('.node-search-status-bar-item.toggled-on').waitFor();
  // The mirror leaves the tab no room in the strip.
  await page.setViewportSize({ width: 1800, height: 800 });
  await page.click('#tab-timeline');
  const record = page.locator('.panel.timeline .record-profile-status-bar-item');
  await record.click();
  await expect.poll(() => page.textContent('.screencast-glasspane:visible')).toBe('Timeline is active');
  // The picking was switched on before the recording and has to end without another click on its
  // button.
  await page.locator('.node-search-status-bar-item:not(.toggled-on)').waitFor();
  await record.click();
  await page.locator('.screencast-glasspane').waitFor({ state: 'hidden' });
});

test('going back loads the shop again', async ({ open }) => {
  const page = await openMirror(open);
  await page.click('.screencast-navigation .back');
  await expect.poll(() => page.inputValue('.screencast-navigation input')).toBe('shop.test/');
  // The bar is back at 0% once loading is over, so this also waits for the end of the load.
  await expect.poll(() => page.getAttribute('.screencast-navigation .progress', 'style')).toBe('width: 0%;');
});

test('a frame that is no JPEG leaves the picture, and the next good one is shown', async ({
  open,
  phone,
}) => {
  const page = await openMirror(open);
  // The metadata is well formed and the data is proper Base64, so the frame fails at nothing but
  // the decoding of its picture.
  const metadata = {
    deviceScaleFactor: 1,
    pageScaleFactor: 1,
    viewport: { x: 0, y: 0, width: 9, height: 9 },
  };
  phone.push({ method: 'Page.screencastFrame', params: { data: btoa('no picture'), metadata } });
  // A failed frame leaves no trace to wait for. The message sent after it does: when the pane
  // appears, the frame has already arrived.
  phone.push({ method: 'Page.screencastVisibilityChanged', params: { visible: false } });
  await page.locator('.screencast-glasspane').waitFor();
  expect(await heading(page)()).toBe(olive);

  phone.push({ method: 'Page.screencastVisibilityChanged', params: { visible: true } });
  await page.hover(canvas);
  // Scrolling makes the device send a new frame, whose changed heading shows that the mirror still
  // draws.
  await page.mouse.wheel(0, 100);
  await expect.poll(heading(page)).not.toBe(olive);
});

test('a backend without a screen has no button, whatever was stored', async ({ open, phone }) => {
  phone.refuse('Page.canScreencast', 'No');
  const page = await open('scrutor.html?page=3');
  // The setting can be stored only once a page of this origin is open, and the reload makes the
  // front-end start with it.
  await page.evaluate(() => localStorage.setItem('screencastEnabled', 'true'));
  await page.reload();
  await page.locator('.panel.network').waitFor();
  expect(await page.locator(`${button}, .screencast`).count()).toBe(0);
});
