/*
 * Drives the Emulation and Rendering views of the drawer in a browser page, while a scripted phone
 * on the other end keeps each command it receives. A test acts on the page and then checks both
 * sides: the tab titles, fields and footers that the page shows, and the commands in
 * phone.received. As the two run independently, most checks poll. A test that asks what one step
 * has sent empties phone.received just before that step, so earlier commands have to have arrived
 * by then.
 */
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { test } from '../browser.ts';
import type { ScriptedPhone } from '../scripted-phone.ts';

const shop = 'scrutor.html?page=2';

/** Opens the drawer on a tab, and on one inside that. */
async function showInDrawer(page: Page, ...tabs: string[]): Promise<void> {
  await page.locator('.panel.visible').waitFor();
  await page.getByTitle('Show console.').click();
  for (const tab of tabs) await page.locator(`.drawer #tab-${tab}`).click();
}

/**
 * Returns a function, because expect.poll has to read the page anew on each try. A single read
 * needs the second pair of parentheses, as in titlesOf(page)().
 */
const titlesOf = (page: Page) => () =>
  page.locator('.overrides-view .tabbed-pane-header-tab').allTextContents();
/**
 * Only visible footers count, so an empty list means that no hint is on show.
 */
const footerOf = (page: Page) => () => page.locator('.overrides-footer:visible').allTextContents();
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/**
 * Goes through phone.received on each call and keeps the order of arrival. A method that was not
 * sent gives an empty list.
 */
const sent = (phone: ScriptedPhone, method: string) =>
  phone.received.filter(command => command.method === method).map(({ params }) => params);
/**
 * Gives undefined as long as nothing was sent, which a poll takes as a reason to try again.
 */
const lastSent = (phone: ScriptedPhone, method: string) => () => sent(phone, method).at(-1);

describe('Emulation', () => {
  test('a phone is emulated, outlasts a reload of the window, and is reset', async ({ phone, open }) => {
    const page = await open(shop);
    await showInDrawer(page, 'emulation');
    await page.getByRole('combobox', { name: 'Device' }).selectOption('Apple iPhone SE (2020, 2022)');
    await press(page, 'Emulate');
    const allMarked = ['Device', 'Screen ✓', 'User Agent ✓', 'Sensors ✓'];
    await expect.poll(titlesOf(page)).toEqual(allMarked);
    await expect.poll(footerOf(page)).toEqual([expect.stringContaining('reload the page')]);
    await page.click('#tab-viewport');
    // The field shows 1334, twice the height of 667 that the phone is sent further down.
    expect(await page.inputValue('#metrics-override-height')).toBe('1334');
    await page.click('#tab-user-agent');
    expect(await page.getByRole('textbox', { name: 'User agent' }).inputValue()).toContain('iPhone');

    // Even with its tab switched off and the drawer closed.
    await page.getByTitle('Hide drawer.').click();
    await page.keyboard.press('F1');
    await page.click('#tab-general');
    await page.getByLabel("Show 'Emulation' view").uncheck();
    // Forgets the commands sent so far, so that the single metrics command expected below can only
    // come from the reload.
    phone.received.length = 0;
    await page.reload();
    await page.getByLabel('Spoof user agent').waitFor();
    // Read once, without polling: the marks have to be there as soon as the view is.
    expect(await titlesOf(page)()).toEqual(allMarked);
    // Matching against a list of one also fixes the count: a second metrics command would fail
    // here.
    expect(sent(phone, 'Page.setDeviceMetricsOverride')).toMatchObject([{ width: 375, height: 667 }]);

    await page.click('#tab-device');
    await press(page, 'Reset');
    await expect.poll(titlesOf(page)).toEqual(['Device', 'Screen', 'User Agent', 'Sensors']);
    // The reload has already sent metrics of 375 by 667, so only the last command tells whether
    // the reset got through.
    await expect
      .poll(lastSent(phone, 'Page.setDeviceMetricsOverride'))
      .toMatchObject({ width: 0, height: 0 });
    await expect.poll(lastSent(phone, 'Network.setUserAgentOverride')).toEqual({ userAgent: '' });
    await expect.poll(lastSent(phone, 'Page.setTouchEmulationEnabled')).toEqual({ enabled: false });
    await expect.poll(() => sent(phone, 'Page.removeScriptToEvaluateOnLoad')).toHaveLength(1);
  });

  test('on paper, the rule for print holds', async ({ open }) => {
    const page = await open(shop);
    await page.click('#tab-elements');
    const styles = page.locator('.styles-pane');
    // Until the rule for body is drawn the pane may be empty, and the count of 0 below would prove
    // nothing.
    await styles.locator('.selector').getByText('body', { exact: true }).first().waitFor();
    const printRule = styles.getByText('@media print');
    expect(await printRule.count()).toBe(0);
    await showInDrawer(page, 'emulation', 'viewport');
    const box = page.getByRole('checkbox', { name: 'CSS media' });
    await box.check();
    await printRule.waitFor();
    await box.uncheck();
    await printRule.waitFor({ state: 'detached' });
  });

  test('the box turns from the typed angles, and comes back to them', async ({ phone, open }) => {
    const page = await open(shop);
    await showInDrawer(page, 'emulation', 'sensors');
    const fields = await page.locator('.accelerometer-inputs-cell input').all();
    const angles = () => Promise.all(fields.map(field => field.inputValue()));
    const stage = page.locator('.accelerometer-stage');
    // Hovering scrolls the stage into view. The box is measured after that, since its coordinates
    // are relative to the viewport and would be stale after a scroll.
    await stage.hover();
    const { x, y } = (await stage.boundingBox())!;
    // Each distance is measured from the point where the button went down, not from the previous
    // step. So drag(300, 0) goes out and comes back to its start, and drag() presses and releases
    // without a move.
    const drag = async (...distances: number[]) => {
      await page.mouse.move(x + 60, y + 60);
      await page.mouse.down();
      for (const distance of distances) await page.mouse.move(x + 60 + distance, y + 60);
      await page.mouse.up();
      return angles();
    };
    // The accelerometer is still switched off, so dragging must leave the angles alone.
    expect(await drag(30)).toEqual(['0', '0', '0']);
    await page.getByLabel('Accelerometer').check();
    // A drag of 30 pixels to the right adds 30 to the third angle. The next one goes on from there
    // and ends at 60.
    expect(await drag(30)).toEqual(['0', '0', '30']);
    expect(await drag(30)).toEqual(['0', '0', '60']);

    for (const [index, angle] of ['30', '50', '20'].entries()) await fields[index].fill(angle);
    // A mere press must not disturb the typed angles. The drag after it returns to its start, so
    // its turn cancels out and exactly 30, 50 and 20 have to come back.
    await drag();
    expect(await drag(300, 0)).toEqual(['30', '50', '20']);
    await expect
      .poll(lastSent(phone, 'Page.setDeviceOrientationOverride'))
      .toEqual({ alpha: 30, beta: 50, gamma: 20 });
  });

  test('wrong input is marked, and what was in force stays', async ({ phone, open }) => {
    const page = await open(shop);
    await showInDrawer(page, 'emulation');
    await press(page, 'Emulate');
    await page.click('#tab-sensors');
    await page.getByLabel('Emulate geolocation coordinates').check();
    // The command for the ticked box has to arrive before the list is emptied, or it would be
    // taken for one that the wrong input has caused.
    await phone.command('Page.setGeolocationOverride');
    phone.received.length = 0;

    // A lone minus sign is not a number yet, though it is what anyone types first for a negative
    // one.
    await page.fill('#geolocation-override-latitude', '-');
    await page.locator('#geolocation-override-latitude.error-input').waitFor();
    await page.click('#tab-viewport');
    await page.fill('#metrics-override-width', '0');
    await page.fill('#metrics-override-device-scale', 'x');
    await page.locator('#metrics-override-width.error-input').waitFor();
    await page.locator('#metrics-override-device-scale.error-input').waitFor();
    // Whatever was sent has come before this.
    await page.getByRole('checkbox', { name: 'CSS media' }).check();
    await phone.command('Page.setEmulatedMedia');
    // The ending covers the commands for metrics, user agent, geolocation and orientation, whether
    // they set or clear. Page.setEmulatedMedia does not end that way, so the marker command itself
    // is not counted.
    expect(phone.received.filter(({ method }) => method.endsWith('Override'))).toEqual([]);
  });

  test('what another program has stored reads as the default', async ({ phone, open }) => {
    const page = await open(shop);
    await page.locator('.panel.visible').waitFor();
    // The first four entries switch the overrides on, so that the values stored after them matter.
    // Both true and 7 are valid JSON, but 7 is not the object or text that a setting needs.
    await page.evaluate(() => {
      for (const name of ['DeviceMetrics', 'UserAgent', 'Geolocation', 'DeviceOrientation'])
        localStorage.setItem(`override${name}`, 'true');
      for (const name of ['deviceMetrics', 'userAgent', 'geolocationOverride'])
        localStorage.setItem(name, '7');
      // This is valid JSON for a string whose content is a single brace. Parsing that content a
      // second time fails, which is another way to be wrong than the 7 above.
      localStorage.setItem('deviceOrientationOverride', '"{"');
    });
    phone.received.length = 0;
    await page.reload();
    await page.locator('.overrides-view').waitFor();
    // Grouped by method, so the order in which the three arrive does not matter. A second command
    // of any of them would still fail the check.
    expect([
      ...sent(phone, 'Network.setUserAgentOverride'),
      ...sent(phone, 'Page.setGeolocationOverride'),
      ...sent(phone, 'Page.setDeviceOrientationOverride'),
    ]).toEqual([
      { userAgent: '' },
      { latitude: 0, longitude: 0, accuracy: 150 },
      { alpha: 0, beta: 0, gamma: 0 },
    ]);
  });

  test('behind a proxy it says that there is no screen, and asks for no document', async ({
    phone,
    open,
  }) => {
    const page = await open();
    // Rendering is opened on the way to Emulation, so the check for DOM.getDocument covers both
    // views.
    await showInDrawer(page, 'rendering', 'emulation');
    await expect.poll(footerOf(page)).toEqual(['Screen emulation is not available on this page.']);
    expect(sent(phone, 'DOM.getDocument')).toEqual([]);
  });

  test('a backend that never answers holds nothing up', async ({ phone, open }) => {
    // Set before the window opens, so that not even a command from its start gets an answer.
    for (const method of [
      'Network.setUserAgentOverride',
      'Page.clearDeviceOrientationOverride',
      'Page.clearGeolocationOverride',
      'Page.setTouchEmulationEnabled',
      'Page.setEmulatedMedia',
      'Page.setDeviceMetricsOverride',
      'Page.addScriptToEvaluateOnLoad',
    ])
      phone.ignore(method);
    const page = await open();
    await showInDrawer(page, 'emulation');
    await press(page, 'Emulate');
    await expect.poll(titlesOf(page)).toContain('Screen ✓');
    // Nothing has been answered, and still the screen is marked as emulated, with no hint in the
    // footer.
    expect(await footerOf(page)()).toEqual([]);
  });
});

describe('Rendering', () => {
  test('a ticked box outlasts a reload, and a refused one jumps back', async ({ phone, open }) => {
    phone.refuse('Page.setShowDebugBorders', 'No layers here');
    const page = await open(shop);
    await showInDrawer(page, 'rendering');
    await page.getByLabel('Frame rate').check();
    // A plain click, because check() fails when the box is not ticked afterwards, and the refusal
    // unticks this one.
    await page.getByLabel('Layer borders').click();
    await phone.command('Page.setShowDebugBorders');
    await expect.poll(() => page.getByLabel('Layer borders').isChecked()).toBe(false);
    await page.reload();
    expect(await page.getByLabel('Frame rate').isChecked()).toBe(true);
    // The list was not emptied: the first command comes from ticking the box, the second from the
    // stored setting after the reload.
    await expect.poll(() => sent(phone, 'Page.setShowFPSCounter')).toEqual([{ show: true }, { show: true }]);
  });

  test('its tab leaves the drawer with its setting, and comes back last', async ({ open }) => {
    const page = await open();
    await showInDrawer(page, 'rendering');
    const tabs = () => page.locator('.drawer .tabbed-pane-header-tab').allTextContents();
    await page.keyboard.press('F1');
    await page.click('#tab-general');
    const box = page.getByLabel("Show 'Rendering' view");
    await box.uncheck();
    // Read without polling, so the tab has to be gone as soon as the box is unticked.
    expect(await tabs()).toEqual(['Console', 'Emulation', 'Search']);
    await box.check();
    expect(await tabs()).toEqual(['Console', 'Emulation', 'Search', 'Rendering']);
  });
});
