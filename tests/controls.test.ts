/*
 * Plays recorded exchanges into the page through the phone fixture, then works the page with real
 * keys, mouse clicks and touches. What counts is the outcome a user would notice: where the focus
 * is, how far a list has scrolled, which colours are computed, how high a drawer stands. Focus is
 * compared by class name, so a test notes it before a step and compares it afterwards. Much of the
 * page reacts later than the input, which is why many expectations poll instead of reading once.
 */
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { test } from './browser.ts';

const script = {
  url: 'http://cdn.test/app.js',
  contentType: 'text/javascript',
  body: 'let bag;\n'.repeat(99),
};
/**
 * Two elements with the same classes look alike here, so an equal result shows the kind of element
 * that has the focus, not its identity.
 */
const focused = (page: Page) => page.evaluate(() => document.activeElement?.className);

async function resize(page: Page, width: number, height: number): Promise<void> {
  await page.setViewportSize({ width, height });
  // The new size is awaited inside the page too, as a click or a measurement made before that
  // could still meet the old layout.
  await page.waitForFunction(size => `${innerWidth},${innerHeight}` === size, `${width},${height}`);
  // The page hears of its new size before its next frame.
  await page.evaluate(() => new Promise(requestAnimationFrame));
}

describe('with the keys alone', () => {
  test('a menu in the corner is seen whole, and gives the focus back', async ({ phone, open }) => {
    const page = await open();
    await phone.show(script);
    const row = page.locator('.network-item', { hasText: 'app.js' });
    await row.click({ position: { x: 300, y: 10 } });
    const before = await focused(page);
    const box = (await row.boundingBox())!;
    // The window now ends at the lower edge of the row, rounded up to a whole pixel. A right click
    // 10 pixels from the right edge therefore leaves a menu no room to the right or below, and it
    // has to open towards the other sides.
    await resize(page, 1280, Math.ceil(box.y + box.height));
    await page.mouse.click(1270, box.y + 10, { button: 'right' });

    const menu = page.locator('.soft-context-menu');
    const { x, y, width, height } = (await menu.boundingBox())!;
    // One flag for an edge: left, top, right, bottom. The lower limit is the row's own edge, which
    // may be a fraction of a pixel stricter than the window's.
    expect([x >= 0, y >= 0, x + width <= 1280, y + height <= box.y + box.height]).not.toContain(false);
    const highlighted = menu.locator('.soft-context-menu-item-mouse-over');
    await page.keyboard.press('ArrowDown');
    expect(await highlighted.textContent()).toContain('Open Link in New Tab');
    await page.keyboard.press('ArrowDown');
    expect(await highlighted.textContent()).toContain('Copy Link Address');
    await page.keyboard.press('Escape');
    expect([await menu.count(), await focused(page)]).toEqual([0, before]);
  });

  test('a line is gone to, and the text goes on from there', async ({ phone, open }) => {
    const page = await open();
    await phone.show(script);
    await page.locator('td.name-column', { hasText: 'app.js' }).click();
    await page.locator('#tab-response').click();
    const text = page.locator('.cm-content:visible');
    await text.click();
    for (const [line, key] of [
      ['80', 'Enter'],
      ['20', 'Escape'],
    ] as const) {
      await page.keyboard.press('Control+G');
      // With the dialog open, F1 must not bring up the help window. The number is typed next
      // without a click, so it arrives only if the dialog holds the focus.
      await page.keyboard.press('F1');
      expect(await page.locator('.help-window-main:visible').count()).toBe(0);
      await page.keyboard.type(line);
      await page.keyboard.press(key);
      await page.locator('.dialog').waitFor({ state: 'detached' });
      expect(await focused(page)).toContain('cm-content');
    }
    // The editor draws just the line numbers near the visible part, so this one exists only after
    // the jump. Among the numbers up to 100 no other contains 80.
    await page.locator('.cm-gutterElement', { hasText: '80' }).waitFor();
  });
});

test('after a click on a bar the next keys are for the list; after Tab they press the button', async ({
  phone,
  open,
}) => {
  const page = await open();
  const rows = page.locator('.network-item');
  const list = page.locator('.network-log-grid .data-container');
  const top = () => list.evaluate(({ scrollTop }) => scrollTop);
  const clear = page.getByTitle('Clear', { exact: true });
  await phone.show(script);
  await rows.waitFor();
  // This click leaves the pointer's last target on the Clear button. If the later Space pressed
  // that button again, the rows would vanish and the list could not scroll.
  await clear.click();
  await phone.show(...Array.from({ length: 99 }, () => script));
  // The list follows its end.
  await expect.poll(top).toBeGreaterThan(3000);
  // Scrolling by script leaves the focus alone; a click into the list would give it the very focus
  // that is being tested.
  await list.evaluate(element => element.scrollTo(0, 0));
  await page.keyboard.press('Space');
  await expect.poll(top).toBeGreaterThan(500);

  const record = page.getByTitle('Record Network Log');
  // Recording stops here. Space must then move the list on from its position beyond 500, not press
  // this button.
  await record.click();
  await page.keyboard.press('Space');
  await expect.poll(top).toBeGreaterThan(1000);
  // The first match is shown.
  for (const key of ['Control+F', 'a', 'Escape', 'Enter']) await page.keyboard.press(key);
  await expect.poll(top).toBe(0);
  await page.keyboard.press('Space');
  await expect.poll(top).toBeGreaterThan(500);
  expect(await record.getAttribute('class')).not.toContain('toggled-on');

  // Focus set without the mouse stands for arriving by Tab: now Space does press the button, and
  // the list is emptied.
  await clear.focus();
  await page.keyboard.press('Space');
  await expect.poll(() => rows.count()).toBe(0);
  expect(await focused(page)).toContain('clear');
});

test('after a click in the bars and lists of a panel the arrow keys still walk its rows', async ({
  open,
}) => {
  const page = await open('scrutor.html?page=2');
  await page.locator('.network-item').nth(3).click();
  const list = await focused(page);
  // Opens the select with the mouse and takes a neighbouring option by key, so the select itself
  // has had the focus before the caller looks where it went.
  const choose = async (select: string) => {
    await page.locator(select).click();
    for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key);
  };
  await choose('.network-timeline-selector');
  await expect.poll(() => focused(page)).toBe(list);

  await page.locator('#tab-console').click();
  await page.locator('.panel.console').getByTitle('Filter').click();
  const filter = await focused(page);
  await page.keyboard.type('nowhere');
  await page.getByText('Show all', { exact: true }).click();
  await expect.poll(() => focused(page)).toBe(filter);

  await page.locator('#tab-elements').click();
  await page.locator('#elements-content li', { hasText: '<main>' }).click();
  // Polled, since the focus may return to the tree only after the click has been handled.
  const inTree = () => expect.poll(() => focused(page)).toContain('elements-tree');
  await page.getByTitle('Toggle Element State').click();
  await inTree();
  await page.getByText(':hover', { exact: true }).click();
  await inTree();
  await choose('select[title="Color format"]');
  await inTree();
});

test('tabs without room are in a list beside the others', async ({ open }) => {
  const page = await open();
  await page.locator('.panel.visible').waitFor();
  await resize(page, 300, 600);
  const list = page.locator('.toolbar .tabbed-pane-header-tabs-drop-down-select');
  await list.selectOption('Logs');
  await page.locator('.panel.logs.visible').waitFor();
  // The tab has to be in the bar before the options are read, because allTextContents does not
  // wait.
  await page.locator('.toolbar #tab-logs.selected').waitFor();
  expect(await list.locator('option').allTextContents()).not.toContain('Logs');
});

test('a palette that is forced on pages gives grounds, texts and selections; icons and bars outlast it', async ({
  phone,
  open,
}) => {
  const page = await open();
  await phone.show(script);
  const row = page.locator('.network-item', { hasText: 'app.js' });
  const bar = row.locator('.network-graph-bar').first();
  await bar.waitFor();
  const barColor = () => bar.evaluate(element => getComputedStyle(element).backgroundColor);
  const before = await barColor();
  await page.emulateMedia({ forcedColors: 'active', colorScheme: 'dark' });
  // Forced colours normally replace backgrounds, so an unchanged value shows that the bar is
  // exempt.
  expect(await barColor()).toBe(before);
  const button = page.getByTitle('Filter', { exact: true });
  const withIcon = await button.screenshot();
  // Hiding the icon must change the picture of the button. Two equal pictures would mean that the
  // icon was already invisible under the forced palette.
  await button.locator('.glyph').evaluateAll(icons => {
    for (const icon of icons) icon.style.visibility = 'hidden';
  });
  expect(withIcon.equals(await button.screenshot())).toBe(false);

  await row.locator('.name-column').click();
  await page.locator('.network-item.selected').waitFor();
  const colors = await page.evaluate(() => {
    const probe = document.body.appendChild(document.createElement('p'));
    const lookOf = (element: Element) => {
      const { color, backgroundColor } = getComputedStyle(element);
      return [color, backgroundColor];
    };
    // Turns names of system colours into computed values, in the same form as those of the page.
    // Both calls share one probe, which works because lookOf copies the two strings before the
    // next call changes the style.
    const system = (color: string, backgroundColor: string) => {
      Object.assign(probe.style, { color, backgroundColor });
      return lookOf(probe);
    };
    return {
      seen: [document.body, document.querySelector('.network-item.selected td')!].map(lookOf),
      system: [system('CanvasText', 'Canvas'), system('HighlightText', 'Highlight')],
    };
  });
  expect(colors.seen).toEqual(colors.system);

  // Whoever presses it to find out whether it records would stop that.
  const record = page.locator('.panel.network .record-profile-status-bar-item');
  const ground = () => record.evaluate(element => getComputedStyle(element).backgroundColor);
  const whileOn = await ground();
  await record.click();
  // The pointer leaves the button, so that a hover style cannot be what makes the grounds differ.
  await page.mouse.move(0, 0);
  expect(await ground()).not.toBe(whileOn);
});

test('a finger drags what the mouse can drag', async ({ open }) => {
  const page = await open();
  await page.locator('.panel.visible').waitFor();
  await page.getByTitle('Show console.').click();
  const drawer = page.locator('.drawer');
  const height = async () => (await drawer.boundingBox())!.height;
  await expect.poll(height).toBe(200);

  const barY = (await drawer.boundingBox())!.y + 10;
  const finger = await page.context().newCDPSession(page);
  // The list of points is empty for touchEnd, as the protocol demands when the last finger is
  // lifted.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...ys: number[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: ys.map(y => ({ x: 900, y })) });
  await touch('touchStart', barY);
  // Distances count from the start, not from the previous move: the last one is 100 pixels up, so
  // the drawer grows from 200 to 300.
  for (const distance of [20, 60, 100]) await touch('touchMove', barY - distance);
  await touch('touchEnd');
  await expect.poll(height).toBe(300);
});
