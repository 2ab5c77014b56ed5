/*
 * Tests the Connections and Logs panels, whose rows come from messages that the phone pushes. The
 * first test scripts the pushes itself, malformed ones among them, and checks rows, summary,
 * selection and keys. The second lets the phone's own sources fill the panels and proves that
 * nothing more arrives once the buttons are off. As absence cannot be waited for, it waits for
 * something later in the same stream instead.
 */
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { TestWindow } from '../phone/testing.ts';
import { test } from './browser.ts';

const openTab = (page: Page, name: string) =>
  page.locator('.tabbed-pane-header-tab', { hasText: name }).click();
const summaryOf = (page: Page) => page.locator('.panel.visible .network-summary-bar').textContent();

describe("the phone's lists", () => {
  test('show what is pushed, and outlive pushes that are malformed', async ({ phone, open }) => {
    phone.reply('Network.corvaneStartSendingConnSnapshots', { result: { result: true } });
    const page = await open();
    await openTab(page, 'Connections');
    await page.getByTitle('Autorefresh connections').click();
    const { params } = await phone.command('Network.corvaneStartSendingConnSnapshots');
    expect(params).toEqual({ interval: '1000' });
    // Four pushes that must change nothing: no params, null for the list, a string for the list,
    // and JSON that breaks off. The good one after them shows that the window still listens.
    phone.push({ method: 'Network.corvaneConnectionsSnapshot' });
    phone.push({ method: 'Network.corvaneConnectionsSnapshot', params: { snapshot: { connections: null } } });
    phone.push({ method: 'Network.corvaneLogsFetch', params: { logs: 'none' } });
    phone.push('{"method":"Network.corvaneConnectionsSnapshot","params":');
    // Null gives no row, and a code may be a number or a string: four entries become three rows,
    // with 12 shown as UNKNOWN for want of a name.
    const connections = [{ statecode: 1 }, null, { statecode: '6' }, { statecode: 12 }];
    phone.push({ method: 'Network.corvaneConnectionsSnapshot', params: { snapshot: { connections } } });

    const states = page.locator('.panel.connections .network-item .state-column');
    await expect.poll(() => states.allTextContents()).toEqual(['ESTABLISHED', 'TIME_WAIT', 'UNKNOWN']);
    expect(await summaryOf(page)).toMatch(/^3 connections ❘ Last update:\w{3} \w{3} \d\d/);

    // A text can be copied, and keys work from where the pointer was, however often the phone pushes.
    await states.nth(1).dblclick({ position: { x: 20, y: 20 } });
    await page.keyboard.press('ArrowDown');
    await expect.poll(() => page.locator('.network-item.selected').innerText()).toContain('UNKNOWN');
    // One more entry in front moves the others down, so rows cannot simply stay in place; the
    // selected text has to survive that.
    phone.push({
      method: 'Network.corvaneConnectionsSnapshot',
      params: { snapshot: { connections: [{ statecode: 10 }, ...connections] } },
    });
    await expect.poll(() => states.count()).toBe(4);
    expect(await page.evaluate(() => String(getSelection()))).toBe('TIME_WAIT');
  });

  test('are filled by the phone as long as their buttons are on', async ({ phone, open }) => {
    const page = await open();
    await openTab(page, 'Connections');
    const toggle = page.getByTitle('Autorefresh connections');
    await toggle.click();
    await page.locator('.panel.connections .scope-bar .ESTABLISHED').click();
    // The window's own socket, at least.
    await page.locator('.panel.connections .network-item', { hasText: 'ESTABLISHED' }).first().waitFor();
    await toggle.click();
    await phone.command('Network.corvaneStopSendingConnSnapshots');

    await openTab(page, 'Logs');
    await page.getByTitle('Capture logcat').click();
    phone.journal.write('W', 'Radio', 'Signal is weak');
    await page.locator('.panel.logs .network-item', { hasText: 'Signal is weak' }).waitFor();
    await page.getByTitle('Capture logcat').click();
    await phone.command('Network.corvaneStopSendingLogs');
    // Written after the stop command was seen, so it must not reach the panel.
    phone.journal.write('W', 'Radio', 'Signal is lost');

    // The entry came behind the last snapshot, so this summary is the last one.
    await openTab(page, 'Connections');
    // The summary holds the time of the last update, so an equal text at the end means that no
    // snapshot came in between.
    const summary = await summaryOf(page);
    // By the second push to a window that began later, the next ones for this window would have come.
    const later = await TestWindow.open(phone);
    await later.send('Network.corvaneStartSendingConnSnapshots', { interval: '1000' });
    await later.wait('corvaneConnectionsSnapshot', 2);
    // This goes straight to the window, behind whatever the journal might have sent. When it is
    // visible, a missing "Signal is lost" is proof and not just a matter of time.
    phone.push({ method: 'Network.corvaneLogsFetch', params: { logs: [{ text: 'The last word' }] } });
    await openTab(page, 'Logs');
    await page.getByText('The last word').waitFor();
    expect(await page.getByText('Signal is lost').count()).toBe(0);
    await openTab(page, 'Connections');
    expect(await summaryOf(page)).toBe(summary);
  });
});
