/*
 * Covers what the window does as a whole, in a browser with a scripted phone: how it starts, how
 * it moves between panels and reloads, and how it reports a connection that is lost or cannot be
 * made. The tests set the phone's answers before `open` where the start depends on them, then push
 * events or cut the connection and read the page. `phone.received` holds the commands in the order
 * they came, which lets a test check what was asked, and also what was not.
 */
import { describe, expect } from 'vitest';
import { askProxy, startServer } from '../phone/testing.ts';
import { registry } from '../scrutor/protocol/registry.ts';
import { test } from './browser.ts';
import { savedBy } from './downloads.ts';

describe('window', () => {
  test('asks two questions, and shows nothing before the second is answered', async ({ phone, open }) => {
    let answer = (_reply: { result: object }) => {};
    // The reply stays open until the test calls `answer`, which becomes the function that settles
    // the promise.
    phone.reply('Worker.canInspectWorkers', () => new Promise(resolve => (answer = resolve)));
    const page = await open();
    await phone.command('Worker.canInspectWorkers');
    // The whole list is compared, so a third question asked before the second answer would fail
    // here too.
    expect(phone.received.map(({ method }) => method)).toEqual([
      'Page.canScreencast',
      'Worker.canInspectWorkers',
    ]);
    expect(await page.locator('.tabbed-pane-header-tab').count()).toBe(0);
    answer({ result: { result: false } });
    await page.locator('.tabbed-pane-header-tab', { hasText: 'Network' }).waitFor();
  });

  test('has its tabs also where the browser starts scripts before the style sheet has come', async ({
    open,
  }) => {
    // This page just provides a window and its address. The script and the route below take effect
    // with the next navigation.
    const page = await open('index.html');
    // Chromium waits for a style sheet, unless a script has put it into the page.
    await page.addInitScript(`document.addEventListener('readystatechange', () => {
      const link = document.querySelector('link[rel="stylesheet"]');
      link?.replaceWith(link.cloneNode());
    }, { once: true });`);
    // The wait begins before `goto`, so that the event cannot be missed. The route then holds back
    // each style sheet until the document has been parsed.
    const parsed = page.waitForEvent('domcontentloaded');
    await page.route('**/*.css', route => parsed.then(() => route.continue()));
    await page.goto(new URL('scrutor.html?page=1', page.url()).href);
    await page.locator('.tabbed-pane-header-tab', { hasText: 'Audits' }).waitFor();
  });

  test('has a ring around the list that has the focus with the first key', async ({ open }) => {
    const page = await open();
    const list = page.locator('.network-log-grid:focus');
    // The ring belongs to a pseudo-element, which no locator can reach, so its computed style is
    // read. The `:focus` in the locator makes this wait for the list to have the focus.
    const ring = () => list.evaluate(element => getComputedStyle(element, '::after').boxShadow);
    const none = 'rgba(0, 0, 0, 0) 0px 0px 0px 1px inset';
    expect(await ring()).toBe(none);
    // A modifier alone does not count as the first key; `Insert` below does.
    await page.keyboard.press('Alt');
    expect(await ring()).toBe(none);
    await page.keyboard.press('Insert');
    const blue = 'rgb(67, 91, 208) 0px 0px 0px 1px inset';
    expect(await ring()).toBe(blue);

    // As from the address bar: the key was pressed elsewhere.
    await page.reload();
    // The reload starts afresh: the list has the focus again, but no key has been noticed yet.
    expect(await ring()).toBe(none);
    await page.keyboard.up('Tab');
    expect(await ring()).toBe(blue);
  });

  test('shows what passes through the proxy', async ({ phone, open }) => {
    // A real server stands behind the proxy here, so the request takes the whole way and is not
    // made up from events.
    const { url } = await startServer((_request, response) => {
      response.writeHead(200, { 'content-type': 'application/json' }).end('{"id":7}');
    });
    const page = await open();
    await phone.command('Network.canClearBrowserCookies');
    await askProxy(phone, `${url}/users?id=7`).answered;
    const row = page.locator('.network-item', { hasText: 'users?id=7' });
    // The text of a row spans several lines, which a plain dot would not cross; hence `[\s\S]`.
    await expect.poll(() => row.innerText()).toMatch(/GET[\s\S]*200[\s\S]*OK[\s\S]*application\/json/);
  });

  test('says why it has lost its phone, and keeps what was captured', async ({ phone, open }) => {
    const page = await open();
    await phone.show({ url: 'http://h/article', contentType: 'text/plain', body: 'x' });
    const row = page.locator('.network-item', { hasText: 'article' });
    await row.waitFor();
    phone.disconnect();
    const screen = page.locator('.help-window-main');
    await screen.waitFor();
    expect(await screen.innerText()).toMatch(
      /^Detached from the target\s+Remote debugging has been terminated with reason: websocket_closed\s+Please re-attach to the new target\.$/,
    );
    await page.keyboard.press('Escape');
    expect(await screen.count()).toBe(0);

    const panel = page.locator('.panel.visible');
    const summary = panel.locator('.network-summary-bar');
    // These two say it in their summary as well, and a button that is disabled must not look as if
    // it were still recording. The two panels after them are checked by their button alone.
    for (const name of ['logs', 'network']) {
      await page.locator(`#tab-${name}`).click();
      await summary.getByText('The connection is closed.').waitFor();
      const button = panel.locator('.record-profile-status-bar-item');
      expect(await button.isDisabled()).toBe(true);
      expect(await button.getAttribute('class')).not.toContain('toggled-on');
    }
    for (const name of ['timeline', 'profiles']) {
      await page.locator(`#tab-${name}`).click();
      await page.locator(`.panel.visible.${name} .record-profile-status-bar-item:disabled`).waitFor();
    }
    await page.locator('#tab-network').click();

    // What was captured must remain usable without a phone: its details open, and it can be saved.
    await row.getByText('article').click();
    await page.locator('.panel.visible').getByText('Headers', { exact: true }).click();
    await page.locator('.panel.visible').getByText('http://h/article').waitFor();
    await page.keyboard.press('Escape');
    await row.click({ button: 'right' });
    const saved = await savedBy(page, () =>
      page.locator('.soft-context-menu').getByText('Save as HAR with Content').click(),
    );
    const { log } = JSON.parse(saved.text);
    expect(log.entries).toHaveLength(1);
  });

  test('says in every empty panel what is missing, and that nothing comes after the connection', async ({
    phone,
    open,
  }) => {
    const page = await open();
    const texts = async () => {
      const found: Record<string, string | null> = {};
      for (const name of [
        'network',
        'connections',
        'logs',
        'threeDimPanel',
        'elements',
        'resources',
        'sources',
        'timeline',
      ]) {
        await page.locator(`#tab-${name}`).click();
        const panel = page.locator(`.panel.visible.${name}`);
        // `textContent` fails when a locator finds more than one element, so this also checks that
        // a panel shows a single notice at a time.
        found[name] = await panel.locator('.empty-view').filter({ visible: true }).textContent();
      }
      return found;
    };
    const noPage = 'No page has arrived.';
    const noTraffic = 'Traffic through the proxy appears here.';
    const noRecord = 'The record button above fills this list.';
    const before = await texts();
    expect(before).toEqual({
      network: noTraffic,
      connections: noRecord,
      logs: noRecord,
      threeDimPanel: noTraffic,
      elements: noPage,
      resources: noPage,
      sources: noPage,
      timeline: noPage,
    });

    phone.disconnect();
    await page.locator('.help-window-main').waitFor();
    await page.keyboard.press('Escape');
    // The names stay and just the texts are replaced, so the second round has to find the same
    // notice in each of the eight panels.
    for (const name in before) before[name] = 'The connection is closed.';
    expect(await texts()).toEqual(before);
  });

  test('says that an address is none, and that the browser has no workers', async ({ open }) => {
    const page = await open('scrutor.html?ws=phone:port/1');
    const reason = page.locator('.help-window-main .error-message');
    expect(await reason.innerText()).toBe('“ws://phone:port/1” is not an address.');
    const missing = 'The connection needs a worker, and the browser did not start one.';
    const address = new URL('scrutor.html?page=1', page.url()).href;
    // Some browsers refuse at once, in others an error without a word follows.
    await page.route('**/socket-worker-*.js', route => route.abort());
    await page.goto(address);
    expect(await reason.innerText()).toBe(missing);
    // The second way to have no worker: the constructor itself is gone from the next load on, and
    // the message has to be the same as for a script that fails to load.
    await page.addInitScript('delete window.Worker');
    await page.goto(address);
    expect(await reason.innerText()).toBe(missing);
  });

  test('gives the reason that the phone gave, once', async ({ phone, open }) => {
    const page = await open();
    await page.locator('#tab-network').waitFor();
    // A reason need not be a text. Turning this object into a string would throw, since its
    // `toString` is a number, so it has to be shown as JSON.
    phone.push({ method: 'Scrutor.detached', params: { reason: { toString: 0 } } });
    const reason = page.locator('.help-window-main .error-message');
    expect(await reason.innerText()).toBe('{"toString":0}');
    await page.keyboard.press('Enter');
    // The tag must come out as plain characters: if it were taken for markup, `innerText` would
    // lack it.
    phone.push({ method: 'Scrutor.detached', params: { reason: 'replaced <b>' } });
    expect(await reason.innerText()).toBe('replaced <b>');
    await page.keyboard.press('Enter');
    phone.disconnect();
    // Waits until the loss has been noticed. Counting sooner would find no notice simply because
    // it had not come yet.
    await page.locator('.network-summary-bar', { hasText: 'The connection is closed.' }).waitFor();
    expect(await reason.count()).toBe(0);
  });

  test('walks through its panels by key, and opens on the last one', async ({ phone, open }) => {
    const page = await open();
    const current = () => page.locator('.toolbar .tabbed-pane-header-tab.selected').innerText();
    await page.locator('.panel.network').waitFor();
    // The clicks leave the trail Network, Connections, Logs, which the first two steps go back
    // along. The keys without Alt then pass the ends of the row: from Network to the last tab, and
    // from there to Network again.
    for (const name of ['connections', 'logs']) await page.locator(`#tab-${name}`).click();
    const steps = [
      ['Control+Alt+[', 'Connections'],
      ['Control+Alt+[', 'Network'],
      ['Control+[', await page.locator('.toolbar .tabbed-pane-header-tab').last().innerText()],
      ['Control+]', 'Network'],
      ['Control+]', 'Connections'],
    ];
    for (const [key, name] of steps) {
      await page.keyboard.press(key);
      // The key is compared along with the name so that a failure tells which step it was.
      expect([key, await current()]).toEqual([key, name]);
    }

    // Forgets the questions of the first load, so that the ones checked below can just come from
    // the second.
    phone.received.length = 0;
    await page.reload();
    await phone.command('Network.canClearBrowserCookies');
    expect(await current()).toBe('Connections');
    // The phone sends traffic once it has seen both, in this order.
    const methods = phone.received.map(({ method }) => method);
    expect(methods.filter(method => method.startsWith('Network.canClear'))).toEqual([
      'Network.canClearBrowserCache',
      'Network.canClearBrowserCookies',
    ]);
    // The exchange arrives while Connections is the open panel, and the list must have it when its
    // tab is shown later.
    await phone.show({ url: 'http://h/article' });
    await page.locator('#tab-network').click();
    await page.locator('.network-item', { hasText: 'article' }).waitFor();
  });

  test('reloads the inspected page or itself, but nothing while a text is typed', async ({ phone, open }) => {
    // The hash is there to be lost: its absence later shows that the window has loaded itself
    // anew.
    const page = await open('scrutor.html?page=1#top');
    await page.locator('.panel.network').waitFor();
    await page.keyboard.press('Control+Shift+R');
    expect((await phone.command('Page.reload')).params).toEqual({ ignoreCache: true });

    await page.evaluate(() => {
      const send = (type: string, key: string) => {
        // Some systems report AltGraph as Control and Alt together. A character typed that way
        // must not pass for a shortcut with either of them.
        const init = { key, ctrlKey: true, altKey: true, modifierAltGraph: true, bubbles: true };
        document.body.dispatchEvent(new KeyboardEvent(type, init));
      };
      send('keydown', 'AltGraph');
      send('keydown', 'r');
      send('keyup', 'AltGraph');
    });
    // Opens the find field and puts the focus there, so the keys that follow belong to a text.
    await page.keyboard.press('Control+F');
    await page.keyboard.press('Alt+R');
    await page.keyboard.type('a?b');
    expect(await page.locator(':focus').inputValue()).toBe('a?b');
    expect(phone.received.map(({ method }) => method)).not.toContain('Scrutor.reset');
    // Escape leaves the field, and the same Alt+R that did nothing a moment ago must now work.
    await page.keyboard.press('Escape');
    await page.keyboard.press('Alt+R');
    await phone.command('Scrutor.reset');
    // The address without its hash is the sign of the new load; the query has to survive it.
    await page.waitForURL(url => !url.hash);
    expect(new URL(page.url()).search).toBe('?page=1');
    // A browser with windows may never close a page that has just begun to load.
    await page.locator('.panel.network').waitFor();
  });

  test('outlives events that make no sense', async ({ phone, open }) => {
    const frame = { id: '1', url: 'http://h/', loaderId: '1', securityOrigin: 'http://h' };
    phone.reply('Page.getResourceTree', { result: { frameTree: { frame } } });
    const page = await open();
    await phone.command('Runtime.enable');
    // Opens the panels one after another, so that the events meet views that have been shown.
    // Network comes last because its list is needed at the end.
    for (const name of ['connections', 'logs', 'threeDimPanel', 'console', 'network'])
      await page.locator(`.toolbar #tab-${name}`).click();
    // The other domains have no receiver; workers would open windows.
    for (const domain of ['Scrutor', 'Network', 'Page', 'Console', 'Runtime', 'Tracing'] as const) {
      for (const [name, parameters] of Object.entries(registry[domain].events)) {
        // The registry gives the parameters as one string, from which the names are picked.
        // `match` returns null when there are none, and the empty list stands in for that.
        const names: string[] = parameters.match(/\w+/g) ?? [];
        const method = `${domain}.${name}`;
        // First the event comes without any parameters, then five more times with the same
        // senseless value for each of them: null, 7, a text, an empty object and a list that holds
        // null.
        phone.push({ method });
        for (const value of [null, 7, 'x', {}, [null]])
          phone.push({ method, params: Object.fromEntries(names.map(name => [name, value])) });
      }
    }
    // An ordinary exchange after all this shows that the window still receives and draws.
    await phone.show({ url: 'http://h/article' });
    await page.locator('.network-item', { hasText: 'article' }).waitFor();
  });
});
