/*
 * Drives the Audits panel of the built pages while a scripted phone plays the backend. Traffic
 * comes either from a local server that is asked through the proxy, or from exchanges which the
 * phone shows directly. The tests wrap an open page in `Audits`, run what they have ticked and
 * compare the marks, links or text of the report. A phone that has to refuse or ignore a method is
 * told so before the page opens, because the page may ask as soon as it loads.
 */
import { brotliCompressSync } from 'node:zlib';
import { describe, expect } from 'vitest';
import { mainStyles } from '../../phone/recording/home-page/styles.ts';
import { askProxy, startServer, until } from '../../phone/testing.ts';
import { test } from '../browser.ts';
import { Audits } from './audits.ts';

/**
 * Repetitive text of 511 characters, so that packing it saves a lot.
 */
const json = JSON.stringify({ items: Array(50).fill('satchel') });
/**
 * The list that `panes()` gives for a category with one quiet line; the copy test spreads it into
 * the lines of its text.
 */
const noPage = ['There is no page to audit.'];

describe('audits', () => {
  test('judge what has passed through the proxy, and lead to its exchanges', async ({ phone, open }) => {
    // Both GET addresses give the same JSON without a caching header, and of the two only
    // `/packed` comes compressed. So the caching rule has two addresses to name and the
    // compression rule one.
    const { url } = await startServer((request, response) => {
      const headers = { 'content-type': 'application/json' };
      if (request.url === '/packed')
        response.writeHead(200, { ...headers, 'content-encoding': 'br' }).end(brotliCompressSync(json));
      else response.writeHead(200, headers).end(request.method === 'POST' ? '{}' : json);
    });
    const page = await open();
    await phone.command('Network.canClearBrowserCookies');
    // One address is asked three times, yet the caching rule must count 2 and not 4: it lists
    // addresses, not requests.
    for (const path of ['plain', 'plain', 'plain', 'packed'])
      await askProxy(phone, `${url}/${path}`).answered;
    await askProxy(phone, `${url}/order`, { method: 'POST', body: '{}' }).answered;
    await page.locator('.network-item', { hasText: /order.*200/ }).waitFor();

    const audits = await Audits.open(page);
    // Nothing is ticked yet. `run` has to tick first, since a click waits for a disabled button
    // until it times out.
    expect(await audits.runButton.isDisabled()).toBe(true);
    expect(await page.getByLabel('Reload Page').isDisabled()).toBe(true);
    await audits.run('Network Utilization');
    expect(await audits.runs.allInnerTexts()).toEqual(['Recorded traffic (1)']);
    const host = url.replace('http://', '');
    const uncached = await audits.openRule('Leverage browser caching (2)');
    expect(await uncached.locator('a').allInnerTexts()).toEqual([`${host}/plain`, `${host}/packed`]);
    const uncompressed = await audits.openRule('Enable gzip compression (1)');
    await uncompressed.getByText(`${host}/plain`).click();
    await page.locator('.network-item-view:visible').waitFor();
    expect(await page.locator('.network-item.selected').innerText()).toContain('plain');
  });

  test('all find something in the shop, also after a reload', async ({ open }) => {
    const page = await open('scrutor.html?page=2');
    await page.locator('.network-summary-bar', { hasText: /\d{3} requests/ }).waitFor();
    const audits = await Audits.open(page);
    // `marks(2, 2)` gives severe, severe, warning, warning: the comparison also demands that the
    // severe rules come first.
    const marks = (severe: number, warning: number) => [
      ...Array(severe).fill('severe'),
      ...Array(warning).fill('warning'),
    ];
    await audits.run('Select All');
    expect(await audits.panes()).toEqual([marks(4, 6), marks(2, 2)]);

    await audits.showLauncher();
    await page.getByLabel('Reload Page').check();
    // The counts stand there for as long as the page loads, and a busy machine may sleep through that.
    const titles = await page.evaluateHandle(() => {
      // The set stays in the page and is read through its handle after the run. Setting
      // `textContent` replaces child nodes, which is why such a change shows up under `childList`.
      const seen = new Set<string>();
      const look = () => seen.add(document.querySelector('.progress-indicator')?.textContent ?? '');
      new MutationObserver(look).observe(document.body, { childList: true, subtree: true });
      return seen;
    });
    await audits.runButton.click();
    await audits.report.waitFor();
    // Both numbers must have left zero: `Loading (3 of 12` fits, `Loading (0 of 12` does not.
    expect(await titles.evaluate(seen => [...seen].join())).toMatch(/Loading \([1-9]\d* of [1-9]/);
    expect(await audits.runs.allInnerTexts()).toEqual([
      'https://shop.test/en/ (1)',
      'https://shop.test/en/ (2)',
    ]);

    const sheets = await audits.openRule('vendor-prefixed');
    await sheets.locator('li', { hasText: 'main.css' }).click();
    await sheets.getByText('.logo').click();
    // `findIndex` counts from 0 and the shown position from 1. If no line began with `.logo`, the
    // sum would be 0, and the wait below would fail.
    const line = mainStyles.split('\n').findIndex(text => text.startsWith('.logo')) + 1;
    await page.locator('.panel.sources').getByText(`Line ${line}, Column 1`).waitFor();

    // The new object can be dropped: the locators in `audits` look up their elements at each use,
    // so they still fit.
    await Audits.open(page);
    await audits.showLauncher();
    await page.getByRole('button', { name: 'Clear', exact: true }).click();
    expect([await audits.runs.count(), await audits.runButton.innerText()]).toEqual([0, 'Run']);
  });

  test('say so when the page has refused what they had to know', async ({ phone, open }) => {
    for (const method of ['Page.getCookies', 'DOM.getDocument', 'CSS.getAllStyleSheets'])
      phone.refuse(method, 'Busy');
    const page = await open('scrutor.html?page=2');
    await page.locator('.network-item').first().waitFor();
    const audits = await Audits.open(page);
    await audits.run('Select All');
    const notes = page.getByText('The page has left questions unanswered: there may be more to report.');
    expect([await notes.count(), await page.getByText('Nothing to report.').count()]).toEqual([2, 0]);
  });

  // The first manner answers with an error, the second leaves the question open; neither may hold
  // up the report.
  test.for(['refuses', 'never answers'])(
    'end at once with a backend that %s',
    async (manner, { phone, open }) => {
      const asked = ['Page.getCookies', 'DOM.getDocument', 'CSS.getAllStyleSheets'];
      for (const method of ['Page.getResourceTree', 'CSS.enable', ...asked]) {
        if (manner === 'refuses') phone.refuse(method, 'Not here');
        else phone.ignore(method);
      }
      const page = await open();
      const audits = await Audits.open(page);
      await audits.run('Select All');
      expect(await audits.panes()).toEqual([['Nothing to report.'], noPage]);

      await phone.show({ url: 'http://a.test/items', contentType: 'application/json', body: json });
      await page.locator('#tab-network').click();
      await page.locator('.network-item', { hasText: /items.*200/ }).waitFor();
      await Audits.open(page);
      // Without choices `run` only presses the button, and the ticks of the first run still hold.
      await audits.run();
      expect(await audits.panes()).toEqual([['severe', 'severe'], noPage]);
      // Looks back over both runs: without a page these questions must not be sent at all.
      expect(phone.received.filter(({ method }) => asked.includes(method))).toEqual([]);
    },
  );

  test('leave a copied report the names of its categories', async ({ open }) => {
    const page = await open();
    const audits = await Audits.open(page);
    await audits.run('Select All');
    await page.keyboard.press('ControlOrMeta+a');
    expect((await page.evaluate(() => String(getSelection()))).split('\n')).toEqual([
      'Network Utilization',
      'Nothing to report.',
      'Web Page Performance',
      ...noPage,
    ]);
  });

  test('show bad input as text, and keep it within a narrow window', async ({ phone, open }) => {
    const page = await open();
    const script = { contentType: 'text/javascript', body: json };
    // Holds a tag that would run a script and a placeholder that a formatting call would swallow.
    const markup = '<img src=x onerror=alert(1)>%s';
    // The long path has no place to break. Plain objects inherit a `constructor`, so a lookup by
    // this host name can find something nobody stored. `max-age=abc` has no valid number and
    // `Expires: 0` no valid date.
    await phone.show(
      { url: 'http://a.test/unanswered', end: 'no answer' },
      { ...script, url: `http://a.test/${markup}` },
      { ...script, url: `http://a.test/${'w'.repeat(500)}` },
      { ...script, url: 'http://constructor/1', headers: ['Cache-Control', 'max-age=abc'] },
      { ...script, url: 'http://constructor/2', headers: ['Expires', '0'] },
      { ...script, url: 'http://constructor/3' },
      { ...script, url: 'http://constructor/4' },
    );
    await until(async () => expect(await page.locator('.network-item', { hasText: '200' }).count()).toBe(6));
    const audits = await Audits.open(page);
    await page.setViewportSize({ width: 700, height: 800 });
    await audits.run('Select All');
    for (const name of ['Combine', 'gzip', 'browser caching']) await audits.openRule(name);
    const text = await audits.report.innerText();
    expect(text).toContain('4 JavaScript resources served from constructor.');
    expect(text).toContain(`a.test/${markup}`);
    expect(text).toMatch(/explicitly non-cacheable.*\s+constructor\/1\s+constructor\/2/);
    expect(await audits.report.locator('img').count()).toBe(0);
    // Zero means that nothing sticks out sideways, not even the 500 letters.
    expect(await audits.report.evaluate(view => view.scrollWidth - view.clientWidth)).toBe(0);
  });
});
