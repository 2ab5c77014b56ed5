/*
 * Works the timeline panel through the `Timeline` helper: recording, choosing a window of time,
 * searching, saving and loading. Records reach the panel from the stored shop, as events pushed
 * through `phone`, or as the text of a file that `paint` and `fileOf` build. What the panel shows
 * follows a click or an event with a delay, so the tests poll the counter, the button's title or
 * the errors before they compare anything else. Several of them check one panel against another
 * that has loaded the first one's file.
 */
import { expect } from 'vitest';
import { test } from '../browser.ts';
import { Timeline } from './testing.ts';

const storedData = 'scrutor.html?page=2';

/**
 * A `Program` of 3 ms around a `Paint` of 2 ms. The panel counts the pair as one record and lists
 * it under the name of the child.
 */
const paint = (start: number) => ({
  type: 'Program',
  startTime: start,
  endTime: start + 3,
  children: [{ type: 'Paint', startTime: start, endTime: start + 2 }],
});
/**
 * The text of a saved recording: a string for the version, then the records. `fileOf(2)` has them
 * start at 1000 and 1020.
 */
const fileOf = (count: number) =>
  JSON.stringify(['version', ...Array.from({ length: count }, (_, index) => paint(1000 + index * 20))]);

test("a recording of the shop: the window, the CPU's bars, and the ways from a forced layout", async ({
  open,
}) => {
  const timeline = await Timeline.show(await open(storedData));
  const { page } = timeline;
  await timeline.record(100);

  // The timer's task is a bar of the CPU, which begins where the timer's own does.
  const timer = timeline.rows.filter({ hasText: /Timer Fired.*cart\.ts:8/ });
  await timer.locator('.type').click();
  // The sideways position comes from the CPU's bar in the selected row, the height from the strip
  // in the overview. The pointer therefore meets the details just when both draw the task at the
  // same place.
  const { x } = (await timeline.find('.timeline-graph-side.selected .cpu').boundingBox())!;
  const { y } = (await timeline.find('.timeline-utilization-strip').boundingBox())!;
  await page.mouse.move(x + 10, y + 3);
  await page.getByText('CPU - Details').waitFor();

  // While the row is closed it warns on behalf of a child; once it is open, the `Layout` row
  // inside has a warning of its own to click.
  await timer.locator('.timeline-tree-item-child-warning').waitFor();
  await timer.locator('.timeline-tree-item-expand-arrow').click();
  await timeline.rows
    .filter({ hasText: /^Layout/ })
    .locator('.timeline-tree-item-warning')
    .click();
  expect(await timeline.details()).toContain('Forced synchronous layout');
  await timeline.find('.timeline-details-view').getByText('cart.ts:14').click();
  await page.locator('.sources .cm-content').getByText('textContent').first().waitFor();
  // The link has led away to the sources. Back on the tab, the details of the layout must still be
  // there, as the next click needs their node link.
  await page.click('#tab-timeline');
  await timeline.find('.node-link').click();
  await page.locator('.panel.elements li.selected').getByText('products').first().waitFor();

  await page.click('#tab-timeline');
  await timeline.showAll();
  const whole = [await timeline.counter(), await timeline.details()];
  expect(whole[1]).toMatch(/Loading.*Scripting.*Rendering.*Painting.*Idle/);
  // `dragTo` lets go at the middle of its target, so the left edge of the window moves there and
  // the first half of the recording falls out of it.
  await timeline.find('.overview-grid-window-resizer').first().dragTo(timeline.find('.overview-grid'));
  expect(await timeline.counter()).not.toBe(whole[0]);
  expect(await timeline.details()).not.toBe(whole[1]);
  // The range in the title no longer begins with a zero.
  expect(await timeline.detailsTitle()).toMatch(/^DETAILS: [1-9].* – /);
});

test('a reload is recorded with its three marks, and searched', async ({ open }) => {
  const timeline = await Timeline.show(await open(storedData));
  const { page } = timeline;
  await page.keyboard.press('F5');
  await timeline.find('.overview-grid .resources-red-divider').waitFor();
  // No click has started or ended this recording: the key began it, and it must stop by itself
  // after the load.
  await expect.poll(timeline.buttonTitle).toBe('Record');
  await timeline.showAll();
  for (const place of ['.overview-grid', '.timeline-axis'])
    for (const color of ['blue', 'red', 'green'])
      await timeline.find(`${place} .resources-${color}-divider`).waitFor();

  await page.keyboard.press('Control+f');
  await timeline.panel.getByPlaceholder('Find').fill('timer');
  const matches = () => timeline.find('.search-results-matches').textContent();
  // From a text such as "1 of 7" this takes the 7.
  const count = Number((await matches())!.split(' of ')[1]);
  // A set keeps the order in which values first came and drops repeats, so the result does not
  // depend on how often the shop's timers fired.
  const found = new Set<string | null>();
  for (let index = 1; index <= count; ++index) {
    expect(await matches()).toBe(`${index} of ${count}`);
    found.add(await timeline.find('.selected:has(.highlighted-search-result) .type').textContent());
    await page.keyboard.press('Enter');
  }
  // The loop presses Enter once for each match, and the last press goes round to the first again:
  // with three matches the places are 1, 2, 3 and then 1.
  expect([await matches(), ...found]).toEqual([
    `1 of ${count}`,
    'Install Timer',
    'Timer Fired',
    'Remove Timer',
  ]);
});

test('a saved recording is the same with a backend that knows nothing of it', async ({ open, phone }) => {
  const live = await Timeline.show(await open(storedData));
  await live.record(100);
  const { name, text } = await live.save();
  expect(name).toMatch(/^TimelineRawData-\d{8}T\d{6}\.json$/);

  // Reads the panel in two modes and leaves it in the second. The rows and the counter are
  // therefore those of the memory mode, for both recordings alike.
  const look = async (timeline: Timeline) => {
    await timeline.selectMode('Frames');
    const frames = [await timeline.detailsTitle(), await timeline.details()];
    await timeline.selectMode('Memory');
    const rows = await timeline.rows.locator('.type').allTextContents();
    const counters = await timeline.find('.swatch-checkbox').allTextContents();
    return { frames, rows, counters, count: await timeline.counter() };
  };
  const recorded = await look(live);
  expect(recorded.frames[0]).toMatch(/\(\d+ frames\)/);
  await live.selectMode('Events');

  // The question for the document stays without an answer, so what the second panel shows has to
  // come from the file.
  phone.ignore('DOM.getDocument');
  const loaded = await Timeline.show(await open());
  await loaded.load(text);
  await loaded.rows.first().waitFor();
  expect(await look(loaded)).toEqual(recorded);

  await loaded.rows.first().locator('.type').click();
  // After each press the title must name the selected row, whether or not the key has moved the
  // selection.
  for (let step = 0; step < 40; ++step) {
    await loaded.page.keyboard.press('ArrowRight');
    expect(await loaded.detailsTitle()).toBe(
      `DETAILS: ${await loaded.find('.selected > .type').textContent()}`,
    );
  }
});

test('a recording whose phone goes away shows all that had come', async ({ open, phone }) => {
  const timeline = await Timeline.show(await open(storedData));
  await timeline.recordButton.click();
  // Takes the second number, the total: "12 of 60 records shown" gives 60, however narrow the
  // window is.
  const countIn = async (panel: Timeline) => Number(/of (\d+)/.exec((await panel.counter())!)![1]);
  await expect.poll(() => countIn(timeline)).toBeGreaterThan(50);
  // A lower bound and no exact count, since the shop goes on recording while the calls below are
  // pushed.
  const before = await countIn(timeline);
  for (let index = 0; index < 50; index++) {
    const startTime = Date.now() + index;
    const record = { type: 'FunctionCall', startTime, endTime: startTime + 1 };
    phone.push({ method: 'Timeline.eventRecorded', params: { record } });
  }
  // Nothing has waited for the fifty calls to be shown; those still on their way must not be lost
  // with the connection.
  phone.disconnect();
  await timeline.page.locator('.help-window-main').waitFor();
  await timeline.page.keyboard.press('Escape');
  const loaded = await Timeline.show(await open());
  await loaded.load((await timeline.save()).text);
  await loaded.rows.first().waitFor();
  expect(await countIn(loaded)).toBeGreaterThanOrEqual(before + 50);
  await expect.poll(() => timeline.counter()).toBe(await loaded.counter());
});

test.for(['refuses', 'never answers'])(
  'with a backend that %s, the panel stays calm and empty',
  async (kind, { open, phone }) => {
    // The other kind needs no preparation, because the phone answers this command with an error by
    // itself.
    if (kind === 'never answers') phone.ignore('Timeline.start');
    const timeline = await Timeline.show(await open());
    await timeline.recordButton.click();
    // A phone that stays silent gives no error to wait for. The arrival of the command shows that
    // the click has taken effect before the panel is looked at.
    await phone.command('Timeline.start');
    const errors = kind === 'refuses' ? ['Could not start recording: The phone has no such data'] : [];
    await expect.poll(timeline.errors).toEqual(errors);
    for (const mode of ['Frames', 'Memory', 'Events'] as const) {
      await timeline.selectMode(mode);
      expect([await timeline.counter(), await timeline.buttonTitle(), await timeline.detailsTitle()]).toEqual(
        ['0 of 0 records shown', 'Record', 'DETAILS'],
      );
    }
    // The failed start must not block the panel for a file.
    await timeline.load(fileOf(2));
    await expect.poll(timeline.counter).toBe('2 of 2 records shown');
  },
);

test('what is no recording leaves the one on show; of half a one the whole records stay', async ({
  open,
  phone,
}) => {
  const timeline = await Timeline.show(await open());
  const errorCount = () => timeline.page.locator('#error-count').textContent();
  await timeline.load(fileOf(3));
  // A record of `fileOf` is 112 characters long. Cutting 130 takes the closing bracket, the fourth
  // record, its comma and 16 characters of the third, so two whole records are left.
  const half = fileOf(4).slice(0, -130);
  // The number is the count of records on show afterwards. The first three texts are refused and
  // leave the 3 alone; the half one comes twice, to show that a second load replaces the records
  // and does not add to them.
  const files = [
    ['plain text', 3],
    [JSON.stringify({ log: { version: '1.2', entries: [{ time: 1 }] } }), 3],
    ['[{"a":1},{"b":2}]', 3],
    [half, 2],
    [half, 2],
  ] as const;
  await expect.poll(timeline.counter).toBe('3 of 3 records shown');
  for (const [index, [text, count]] of files.entries()) {
    await timeline.load(text);
    // The errors are waited for first, because the counter may already have its expected value
    // before the file has been read.
    await expect.poll(errorCount).toBe(String(index + 1));
    expect(await timeline.counter()).toBe(`${count} of ${count} records shown`);
    expect(await timeline.find('button.status-bar-item:disabled').count()).toBe(0);
  }
  expect((await timeline.errors()).join()).toContain('Malformed timeline data.');

  phone.reply('Timeline.start', { result: {} });
  await timeline.recordButton.click();
  await expect.poll(timeline.buttonTitle).toBe('Stop');
  // The first record has no times and must leave no row; the second, which is sound, must still be
  // shown after it.
  for (const record of [{ type: 'Layout' }, paint(5000)])
    phone.push({ method: 'Timeline.eventRecorded', params: { record } });
  await expect.poll(() => timeline.rows.allTextContents()).toEqual(['Paint']);
});

test("a recording that the page's console starts is followed without the tab being shown", async ({
  open,
  phone,
}) => {
  const page = await open();
  await phone.command('Network.canClearBrowserCookies');
  phone.push({ method: 'Timeline.started', params: { consoleTimeline: true } });
  phone.push({ method: 'Timeline.eventRecorded', params: { record: paint(1000) } });
  // This exchange is sent after the two events. Waiting for its row gives them time to arrive
  // while the tab of the timeline is still closed.
  await phone.show({ url: 'http://shop.test/after' });
  await page.locator('.network-item').waitFor();
  const timeline = await Timeline.show(page);
  expect([await timeline.buttonTitle(), await timeline.counter()]).toEqual(['Stop', '1 of 1 records shown']);
});
