/*
 * Runs the context menu of the traffic list against a scripted phone, and checks the archives it
 * saves, the texts it copies and the commands it sends. A test shows exchanges, waits until the
 * page has all of them, chooses an entry, and then reads the download, the clipboard or
 * phone.received. Bodies are asked from the phone only when needed, so a test decides through
 * phone.reply and phone.refuse whether they arrive, fail or hang. Such answers have to be set
 * before the entry is chosen.
 */
import type { Har } from 'har-format';
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import type { RecordedExchange } from '../phone/recording/recorder.ts';
import { harFaults } from '../scrutor/network/har/testing.ts';
import { test } from './browser.ts';
import { savedBy } from './downloads.ts';
import { never, type ScriptedPhone } from './scripted-phone.ts';

const png = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);
/**
 * An umlaut, an emoji, a line break, quotes and a hash: a body that gets its encoding or its
 * escaping wrong on the way does not come back equal.
 */
const article = { url: 'http://h/article', contentType: 'text/plain', body: 'Überschrift 😀\n"#1"' };

/**
 * Finds every row that contains the text, so the text has to be unique: file-1 would also match
 * file-10 to file-19.
 */
const rowOf = (page: Page, text: string) => page.locator('.network-item', { hasText: text });
/**
 * Takes all children of the menu, separators too. These have no text and show up as '' in the
 * lists of titles.
 */
const itemsOf = (page: Page) => page.locator('.soft-context-menu > *');

/** A row stands in the list from its first event on. Once a later one is there, the page has had them all. */
async function showWhole(phone: ScriptedPhone, page: Page, ...exchanges: RecordedExchange[]): Promise<void> {
  await phone.show(...exchanges);
  // No archive holds this one.
  await phone.show({ url: 'data:,last' });
  await rowOf(page, 'data:,last').waitFor();
}

/** Opens the menu of a request and chooses the entry. */
async function choose(page: Page, request: string, title: string): Promise<void> {
  await rowOf(page, request).click({ button: 'right' });
  await itemsOf(page).getByText(title).click();
}

async function save(page: Page, request: string): Promise<{ name: string; har: Har }> {
  const saved = await savedBy(page, () => choose(page, request, 'Save as HAR with Content'));
  const har = JSON.parse(saved.text);
  return { name: saved.name, har };
}

/**
 * Maps each address to the bytes of its body. An entry without text stays undefined, which keeps a
 * missing body apart from an empty one. The encoding is base64 or absent, and Buffer.from then
 * reads the text as UTF-8; the cast only satisfies the types.
 */
const bodiesOf = ({ log }: Har) =>
  Object.fromEntries(
    log.entries.map(({ request, response }) => {
      const { text, encoding } = response.content;
      return [request.url, text === undefined ? undefined : Buffer.from(text, encoding as 'base64')];
    }),
  );

describe('the menu of the traffic list', () => {
  test('saves an archive that holds every body there is', async ({ phone, open }) => {
    const page = await open();
    // A text, a picture, a request that fails after its answer, one that gets no answer, and a
    // data address. The archive has an entry for each of these but the last.
    await phone.show(
      article,
      { url: 'http://h/dot.png', contentType: 'image/png', body: png },
      {
        url: 'http://h/lost',
        contentType: 'text/plain',
        body: 'x',
        end: { failed: 'Reset', afterAnswer: true },
      },
      { url: 'http://h/pending', end: 'no answer' },
      { url: 'data:text/plain,x', contentType: 'text/plain', body: 'x' },
    );
    const requestId = 'socket';
    phone.push({ method: 'Network.webSocketCreated', params: { requestId, url: 'ws://h/live' } });
    // The socket gets its handshake request but no response, so its entry has no body. Timestamps
    // are in seconds, hence the division by 1000.
    const request = { headers: { Upgrade: 'websocket' } };
    phone.push({
      method: 'Network.webSocketWillSendHandshakeRequest',
      params: { requestId, timestamp: Date.now() / 1000, request },
    });
    phone.push({ method: 'Network.webSocketClosed', params: { requestId, timestamp: Date.now() / 1000 } });
    await showWhole(phone, page);

    const { name, har } = await save(page, 'article');
    // The name carries the time of saving: eight digits for the day, six for the time.
    expect(name).toMatch(/^traffic-\d{8}T\d{6}\.har$/);
    expect(harFaults(har)).toEqual([]);
    expect(bodiesOf(har)).toEqual({
      'http://h/article': Buffer.from(article.body),
      'http://h/dot.png': png,
      'http://h/lost': undefined,
      'http://h/pending': undefined,
      'ws://h/live': undefined,
    });
    // The picture is the second entry. Its bytes are not text, so JSON can hold them only in an
    // encoded form.
    expect(har.log.entries[1].response.content.encoding).toBe('base64');
    await page.locator('.progress-indicator').waitFor({ state: 'detached' });
  });

  test('names the bodies that were refused, which the next look asks for again', async ({ phone, open }) => {
    const page = await open();
    phone.refuse('Network.getResponseBody', 'The phone is busy');
    await showWhole(phone, page, article);
    const { name, har } = await save(page, 'article');
    // The refusal has to reach two places: the entry in the archive, and a message in the page
    // that names the saved file.
    expect(har.log.entries[0].comment).toContain('The phone is busy');
    await page.getByText(`${name} lacks these response bodies: 1.`).waitFor();

    await rowOf(page, 'article').locator('.name-column').click();
    await page.locator('#tab-response').click();
    await page.getByText('The content could not be loaded: The phone is busy').waitFor();
    // The phone answers from now on. If the failure were remembered, the preview would show it
    // again instead of asking anew.
    phone.reply('Network.getResponseBody', { result: { body: article.body } });
    await page.locator('#tab-preview').click();
    await page.locator('.network-item-view').getByText('Überschrift').waitFor();
  });

  test('saves what it has when the phone goes away meanwhile', async ({ phone, open }) => {
    const page = await open();
    // Requests are numbered from 1 in the order shown, and their ids are strings. The first three
    // get a body, and the others wait without end.
    phone.reply('Network.getResponseBody', ({ params }) =>
      Number(params.requestId) <= 3 ? { result: { body: 'here' } } : never(),
    );
    const urls = Array.from({ length: 20 }, (_, i) => `http://h/file-${i}`);
    await showWhole(phone, page, ...urls.map(url => ({ url, contentType: 'text/plain', body: 'here' })));
    // Not awaited here: saving cannot finish while bodies are outstanding, and the connection has
    // to be cut meanwhile.
    const saved = save(page, 'file-19');
    await page.locator('.progress-indicator', { hasText: 'Collecting content…' }).waitFor();
    const fetches = () => phone.received.filter(({ method }) => method === 'Network.getResponseBody');
    // Six at a time, and one more for each of the three answers that the page has taken.
    await expect.poll(() => fetches().length).toBe(9);
    // At this point three bodies are there, six are asked for and eleven are not yet. Losing the
    // phone must end the wait for all seventeen.
    phone.disconnect();
    const bodies = Object.values(bodiesOf((await saved).har));
    // String() turns a missing body into 'undefined', so that both kinds can be compared in one
    // list, in the order of the log.
    expect(bodies.map(String)).toEqual([...Array(3).fill('here'), ...Array(17).fill('undefined')]);
  });

  test('leaves no file behind when saving is canceled', async ({ phone, open }) => {
    const page = await open();
    // The function given to Promise runs at once, so this placeholder is replaced before anything
    // can call it.
    let answer = () => {};
    const answered = new Promise<{ result: object }>(resolve => {
      answer = () => resolve({ result: { body: article.body } });
    });
    phone.reply('Network.getResponseBody', () => answered);
    await showWhole(phone, page, article);
    const downloads: string[] = [];
    page.on('download', download => downloads.push(download.suggestedFilename()));

    await choose(page, 'article', 'Save as HAR with Content');
    const progress = page.locator('.progress-indicator', { hasText: 'Collecting content…' });
    await progress.getByTitle('Cancel').click();
    await progress.waitFor({ state: 'detached' });
    // The focus must be back inside the list once the progress display is gone, and not be lost
    // with its Cancel button.
    const focused = page.locator('.network-log-grid').locator(':focus');
    expect(await focused.count()).toBe(1);
    // The answer comes after the saving was canceled. The same promise also answers the second
    // save, which therefore gets its body.
    answer();
    const { name, har } = await save(page, 'article');
    expect(bodiesOf(har)).toEqual({ [article.url]: Buffer.from(article.body) });
    // Only the second save may appear. A file from the canceled one would stand here as an
    // additional name.
    expect(downloads).toEqual([name]);
  });

  test('copies without the rights of a trusted page', async ({ phone, open }) => {
    const page = await open();
    await showWhole(phone, page, { ...article, requestHeaders: ['Accept', 'a/b'] });
    // The pasted text needs a field outside the window's own controls. As a direct child of body,
    // it is found without matching any other.
    await page.evaluate(() => document.body.append(document.createElement('textarea')));
    // Reads the clipboard by pasting with the key, as a user would, which needs no permission to
    // read it. Filling with nothing both empties the field and gives it the focus.
    const paste = async () => {
      await page.locator('body > textarea').fill('');
      await page.keyboard.press('ControlOrMeta+V');
      return page.locator('body > textarea').inputValue();
    };
    await choose(page, 'article', 'Copy as cURL');
    expect(await paste()).toBe("curl 'http://h/article' -H 'Accept: a/b' --compressed");
    await choose(page, 'article', 'Copy Response Headers');
    expect(await paste()).toMatch(/^HTTP\/1\.1 200 OK\n/);
    await choose(page, 'article', 'Copy All as HAR');
    const har = JSON.parse(await paste());
    // One entry, although the list has two rows: the data address that showWhole adds stays out of
    // the archive.
    expect([harFaults(har), har.log.entries.length]).toEqual([[], 1]);
  });

  test('stops when the time for copying is over, and names the other way', async ({ phone, open }) => {
    const page = await open();
    await showWhole(phone, page, article);
    // A browser reports a user's action as active only for a short while, and copying depends on
    // it. Fixing the value at false stands for a collection of bodies that took longer than that.
    await page.evaluate(() => Object.defineProperty(navigator.userActivation, 'isActive', { value: false }));
    await choose(page, 'article', 'Copy All as HAR');
    await page.getByText('too long for the clipboard. Use "Save as HAR with Content".').waitFor();
  });

  test('copies nothing over what was asked for later', async ({ phone, open }) => {
    const page = await open();
    let release = () => {};
    const released = new Promise<void>(resolve => (release = resolve));
    // Holds back the code that builds archives until release is called. It has to be in place
    // before the reload, so that the new page has to wait for that code too.
    await page.route('**/har-export-*.js', route => released.then(() => route.continue()));
    await phone.command('Network.canClearBrowserCookies');
    // What is shown next waits for the list of the new page.
    phone.received.length = 0;
    await page.reload();
    await showWhole(phone, page, article);
    await choose(page, 'article', 'Copy All as HAR');
    await choose(page, 'article', 'Copy Link Address');
    // By now both entries have been chosen: the archive, still waiting for its code, and the link
    // address after it.
    release();
    // Needs the same code, and is asked for after the copy.
    await save(page, 'article');
    await page.evaluate(() => document.body.append(document.createElement('textarea')));
    await page.locator('body > textarea').press('ControlOrMeta+V');
    // The link address was asked for last, so the archive that was ready only later must not have
    // replaced it.
    expect(await page.locator('body > textarea').inputValue()).toBe(article.url);
  });

  test('offers what fits the place, asks before it clears, and says what the phone refuses', async ({
    phone,
    open,
  }) => {
    const page = await open();
    await showWhole(phone, page, {
      url: 'http://h/xhr',
      contentType: 'application/json',
      body: '{}',
      type: 'XHR',
    });
    await rowOf(page, 'xhr').click({ button: 'right' });
    // The entries that do not depend on a request. They appear for a row as well as for an empty
    // place in the list.
    const forAll = [
      'Copy All as HAR',
      '',
      'Save as HAR with Content',
      '',
      'Clear Browser Cache',
      'Clear Browser Cookies',
    ];
    // Some entries have a check mark in front, which is removed to compare the bare titles.
    const titles = async () => (await itemsOf(page).allTextContents()).map(text => text.replace('✓ ', ''));
    expect(await titles()).toEqual([
      'Open Link in New Tab',
      '',
      'Copy Link Address',
      'Copy Request Headers',
      'Copy Response Headers',
      'Copy as cURL',
      ...forAll,
      '',
      'Replay XHR',
    ]);
    await itemsOf(page).getByText('Replay XHR').click();
    expect((await phone.command('Network.replayXHR')).params).toEqual({ requestId: '1' });

    // The message is stored before the length is looked at, so the first question is declined and
    // each later one accepted.
    const questions: string[] = [];
    page.on('dialog', dialog => {
      questions.push(dialog.message());
      return questions.length === 1 ? dialog.dismiss() : dialog.accept();
    });
    const list = (await page.locator('.network-log-grid').boundingBox())!;
    for (const title of ['Clear Browser Cache', 'Clear Browser Cookies']) {
      // A point 20 pixels above the lower edge lies below the two rows, so the menu opens for no
      // request.
      await page.mouse.click(list.x + 100, list.y + list.height - 20, { button: 'right' });
      expect(await titles()).toEqual(forAll);
      await itemsOf(page).getByText(title).click();
    }
    // This is the second of the two commands. Once it has arrived, one for the cache would have
    // come before it, so its absence below is proof that declining worked.
    await phone.command('Network.clearBrowserCookies');
    expect(questions).toEqual([
      'Are you sure you want to clear browser cache?',
      'Are you sure you want to clear browser cookies?',
    ]);
    expect(phone.received.map(({ method }) => method)).not.toContain('Network.clearBrowserCache');

    phone.refuse('Network.replayXHR', 'not here');
    await choose(page, 'xhr', 'Replay XHR');
    const summary = page.locator('.panel.network .network-summary-bar');
    await summary.getByText('Replay XHR: not here').waitFor();
    // Opening the menu again has to bring back the usual summary. Its 2 requests are the XHR and
    // the data address from showWhole.
    await rowOf(page, 'xhr').click({ button: 'right' });
    expect(await summary.textContent()).toMatch(/^2 requests/);
  });
});
