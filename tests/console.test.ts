/*
 * Covers the one console that the panel and the drawer share: where it is shown, what has the
 * focus, and what the user finds again after leaving it. Messages come from the phone, as plain
 * lines or as `Console.messageAdded` events, and the tests act with real keys and mouse moves.
 * Many checks end at the focus, as typing should reach the prompt without another click. Where the
 * focus may follow a moment after its cause, the tests poll for it.
 */
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { test } from './browser.ts';

/**
 * The drawer has a `#tab-console` too, so the search starts from the toolbar.
 */
const openTab = (page: Page, name: string) => page.locator(`.toolbar #tab-${name}`).click();
/**
 * The id of what takes the keys; an element without an id gives an empty string.
 */
const focused = (page: Page) => page.evaluate(() => document.activeElement?.id);

describe('console', () => {
  test('moves between its panel and the drawer', async ({ phone, open }) => {
    const page = await open();
    await phone.command('Network.canClearBrowserCookies');
    const row = page.getByText(`The proxy listens on ${phone.proxyAddress}`);
    // In another panel, Escape opens the drawer with the console in it.
    await page.keyboard.press('Escape');
    await row.waitFor();
    await expect.poll(() => focused(page)).toBe('console-prompt');

    await openTab(page, 'console');
    await row.waitFor();
    expect(await page.locator('.drawer').isVisible()).toBe(false);
    // There is one console, and the panel has it: the drawer shows something else, or closes.
    const drawer = page.locator('.drawer');
    // While the panel has the console, its tab in the drawer leads back there: the click closes
    // the drawer and focuses the prompt.
    await page.keyboard.press('Escape');
    await drawer.locator('#tab-search.selected, #tab-emulation.selected').waitFor();
    await drawer.locator('#tab-console').click();
    await drawer.waitFor({ state: 'hidden' });
    expect(await focused(page)).toBe('console-prompt');
    await page.getByTitle('Show console.').click();
    await drawer.locator('#tab-search.selected, #tab-emulation.selected').waitFor();
    await drawer.locator('#tab-console').click();
    await drawer.waitFor({ state: 'hidden' });

    // On leaving the panel, the console shows up in the drawer again without a further click.
    await openTab(page, 'network');
    await drawer.getByText('The proxy listens on').waitFor();
    for (const tab of ['search', 'console']) await drawer.locator(`#tab-${tab}`).click();
    expect(await focused(page)).toBe('console-prompt');
  });

  test('an expression that never ends leaves the window alive', async ({ phone, open }) => {
    const page = await open();
    await phone.command('Network.canClearBrowserCookies');
    await openTab(page, 'console');
    // `pear` fails at once and `aab` matches. The 2000 letters have no `b`, so the nested `+` can
    // try every way to split them, about twice as many for each further letter.
    phone.push({
      method: 'Network.corvaneConsoleMessages',
      params: { messages: ['pear', 'aab', 'a'.repeat(2000)] },
    });
    await page.getByTitle('Filter', { exact: true }).click();
    await page.getByLabel('Regex').check();
    await page.getByPlaceholder('Filter').fill('(a+)+b');
    // The line that could not be judged is shown rather than dropped, and the notice counts it
    // apart from the match.
    await page.getByText('1 message is shown because the expression takes too long for it.').waitFor();
    await page.getByText('aab', { exact: true }).waitFor();
    expect(await page.getByText('pear').count()).toBe(0);
  });

  test('keeps older messages in view while the user comes and goes', async ({ phone, open }) => {
    const page = await open();
    await openTab(page, 'console');
    const messages = Array.from({ length: 500 }, (_, index) => `line ${index}`);
    phone.push({ method: 'Network.corvaneConsoleMessages', params: { messages } });
    await page.getByText('line 499').waitFor();
    await page.locator('#console-messages').evaluate(list => list.scrollTo(0, 4000));
    const row = page.getByText('line 203');
    await row.waitFor();
    // Measured from the top of the list and not of the window, since the list sits elsewhere when
    // it is in the drawer.
    const placeOfRow = async () => {
      // The prompt has taken the focus, and the list was told of any scroll that came with it.
      await expect.poll(() => focused(page)).toBe('console-prompt');
      await page.evaluate(() => new Promise(requestAnimationFrame));
      return row.evaluate(text => {
        const top = (element: Element) => element.getBoundingClientRect().top;
        return top(text) - top(text.closest('#console-messages')!);
      });
    };
    const place = await placeOfRow();

    await row.click();
    // One digit allows a shift of less than 0.05 px.
    expect(await placeOfRow()).toBeCloseTo(place, 1);
    await openTab(page, 'network');
    await openTab(page, 'console');
    expect(await placeOfRow()).toBeCloseTo(place, 1);
    await openTab(page, 'network');
    await page.keyboard.press('Escape');
    expect(await placeOfRow()).toBeCloseTo(place, 1);

    // Typing ends this: the list goes to its newest line.
    await page.keyboard.type('x');
    await page.getByText('line 499').waitFor();
  });

  test('opens and closes with clicks, and not when its text is selected', async ({ phone, open }) => {
    const page = await open();
    await openTab(page, 'console');
    // Three things that open and close follow: an error with its trace, a group, and an object.
    // The group is ended before the object comes, which therefore stands outside it.
    const frame = { functionName: 'checkout', url: 'http://shop.test/a.js', lineNumber: 1, columnNumber: 1 };
    const error = { source: 'javascript', level: 'error', text: 'something is broken', stackTrace: [frame] };
    phone.push({ method: 'Console.messageAdded', params: { message: error } });
    phone.push({
      method: 'Console.messageAdded',
      params: { message: { type: 'startGroup', text: 'a group' } },
    });
    phone.push({ method: 'Console.messageAdded', params: { message: { text: 'in the group' } } });
    phone.push({ method: 'Console.messageAdded', params: { message: { type: 'endGroup' } } });
    const parameters = [{ type: 'object', objectId: '1', description: 'ShoppingCart' }];
    phone.push({ method: 'Console.messageAdded', params: { message: { parameters } } });
    // The trace starts closed and the group open, so `[false, true]` means that neither was
    // toggled.
    const state = async () => [
      await page.getByText('checkout').isVisible(),
      await page.getByText('in the group').isVisible(),
    ];
    await page.getByText('in the group').waitFor();
    for (const text of ['something is broken', 'a group', 'ShoppingCart']) {
      const { x, y } = (await page.getByText(text, { exact: true }).boundingBox())!;
      // A drag of 35 px within one element ends with a click event too, as the button goes down
      // and up on it. The selection it leaves has to tell it from a plain click.
      await page.mouse.move(x + 5, y + 8);
      await page.mouse.down();
      await page.mouse.move(x + 40, y + 8, { steps: 3 });
      await page.mouse.up();
      expect(await page.evaluate(() => String(getSelection()))).not.toBe('');
      expect(await state()).toEqual([false, true]);
    }
    await page.getByText('something is broken').click();
    await page.getByText('a group').click();
    await expect.poll(state).toEqual([true, false]);

    // The keys stay where the user was typing.
    await page.locator('#console-prompt').click();
    // After ArrowLeft the caret is before the `b`. The click on the object must leave it there, so
    // that `+ ` makes `a + b`.
    await page.keyboard.type('a b');
    await page.keyboard.press('ArrowLeft');
    await page.getByText('ShoppingCart').click();
    await page.locator('.object-properties.expanded').waitFor();
    await page.keyboard.type('+ ');
    expect(await page.locator('#console-prompt').textContent()).toBe('a + b');
  });

  test('takes its errors out of the counter when it is cleared', async ({ phone, open }) => {
    const page = await open();
    await openTab(page, 'console');
    // One message that was repeated three times counts as 3 errors.
    const message = { source: 'javascript', level: 'error', text: 'broken', repeatCount: 3 };
    phone.push({ method: 'Console.messageAdded', params: { message } });
    const counter = page.locator('#error-warning-count');
    await counter.getByText('3').waitFor();

    await page.keyboard.press('Escape');
    await page.locator('.drawer #tab-search').click();
    // Pressed in the search field, the key must not clear the console, so the counter stays.
    await page.getByPlaceholder('Search sources').press('Control+L');
    expect(await counter.isVisible()).toBe(true);
    // Nobody has the focus when a reload has taken away what was clicked.
    await page.evaluate(() => (document.activeElement as HTMLElement).blur());
    await page.keyboard.press('Control+L');
    await counter.waitFor({ state: 'hidden' });
  });

  test('keys after a text was selected in it reach nothing beside it', async ({ open }) => {
    const page = await open('scrutor.html?page=2');
    await openTab(page, 'elements');
    await page.locator('#elements-content li.selected').waitFor();
    await page.keyboard.press('Escape');
    await expect.poll(() => focused(page)).toBe('console-prompt');
    await page.keyboard.type('window');
    await page.keyboard.press('Enter');
    // The double click selects the word in the echoed command, not in the prompt.
    await page.locator('.drawer .console-user-command').getByText('window').dblclick();
    expect(await page.evaluate(() => String(getSelection()))).toBe('window');
    // The tree would take it, and Backspace would then delete a node.
    await page.keyboard.press('ArrowUp');
    // With the focus on the body, neither the tree nor the prompt has taken the key.
    expect(await page.evaluate(() => document.activeElement === document.body)).toBe(true);
  });

  test('lets the user type on after a choice from its menu', async ({ phone, open }) => {
    const page = await open();
    await openTab(page, 'console');
    const panel = page.locator('.panel.console');
    await panel.getByText(`The proxy listens on ${phone.proxyAddress}`).click({ button: 'right' });
    await page.locator('.soft-context-menu').getByText('Clear Console').click();
    await expect.poll(() => panel.locator('.console-message').count()).toBe(0);
    expect(await focused(page)).toBe('console-prompt');
  });

  test('takes the keys when it is asked for, also in a drawer that is open', async ({ open }) => {
    const page = await open();
    await page.locator('.panel.network').waitFor();
    const drawer = page.locator('.drawer');
    // Three starts: a closed drawer, one that shows the console, and one that shows something
    // else.
    for (const tab of [undefined, 'console', 'search']) {
      if (tab) await drawer.locator(`#tab-${tab}`).click();
      await page.locator('.panel.network .data-grid').first().click();
      // Without this check, a prompt that had simply kept the focus would pass.
      expect(await focused(page)).not.toBe('console-prompt');
      await page.keyboard.press('Control+Backquote');
      await expect.poll(() => focused(page)).toBe('console-prompt');
    }
  });

  test('has a find bar of its own in the drawer', async ({ phone, open }) => {
    const page = await open();
    await phone.command('Network.canClearBrowserCookies');
    await page.keyboard.press('Escape');
    await expect.poll(() => focused(page)).toBe('console-prompt');
    await page.getByText('The proxy listens on').waitFor();
    // Pressed in the prompt, so the find bar has to be the drawer's and not that of the panel
    // above it.
    await page.keyboard.press('Control+F');
    await page.keyboard.type('proxy');
    await page.locator('.drawer').getByText('1 of 1').waitFor();
    // Leaves the find bar and gives the focus back to the prompt, so the drawer has to stay open.
    await page.keyboard.press('Escape');
    await expect.poll(() => focused(page)).toBe('console-prompt');
  });
});
