/*
 * Opens Sources over backends that are of little help and uses what works without a page: watch
 * expressions, search and snippets. The `methods` list comes from the protocol registry, so a
 * command added to one of its domains is covered too. The window has to stay free of errors, and a
 * snippet has to outlive a reload.
 */
import { expect } from 'vitest';
import { registry } from '../../scrutor/protocol/registry.ts';
import { test } from '../browser.ts';
import { SourcesDesk } from './sources-desk.ts';

/** What the panel asks of a backend. */
const methods = (['Debugger', 'DOMDebugger', 'Runtime', 'DOM'] as const)
  .flatMap(domain => Object.keys(registry[domain].commands).map(name => `${domain}.${name}`))
  .concat('Page.getResourceTree');

test.for(['knows only traffic', 'refuses all', 'never answers'])(
  'with a backend that %s, Sources is calm, and what needs no page works',
  async (kind, { phone, open }) => {
    // Set before the window opens, so that its first commands meet this behaviour. For `knows only
    // traffic` nothing is changed.
    for (const method of methods) {
      if (kind === 'refuses all') phone.refuse(method, 'No');
      if (kind === 'never answers') phone.ignore(method);
    }
    const page = await open();
    const desk = new SourcesDesk(page);
    await page.locator('#tab-sources').click();
    await page.getByText('No page has arrived.').waitFor();
    expect(await desk.callStack.innerText()).toBe('Not Paused');

    await page.keyboard.press('F8');
    // The key has to send the command even if it is refused or gets no reply, and the button must
    // stay usable afterwards.
    await phone.command('Debugger.pause');
    expect(await page.locator('.scripts-pause').isEnabled()).toBe(true);

    const watch = page.locator('.watch-expressions > li');
    const enter = async (text: string) => {
      await page.keyboard.press('ControlOrMeta+A');
      await page.keyboard.insertText(text);
      await page.keyboard.press('Enter');
    };
    await page.getByTitle('Add watch expression').click();
    await enter('cart');
    // The double click edits the expression in place, so `total` replaces `cart` and one entry is
    // left.
    await watch.getByText('cart').dblclick();
    await enter('total');
    expect(await watch.locator('.name').allInnerTexts()).toEqual(['total']);
    await watch.hover();
    await page.getByTitle('Delete watch expression.').click();
    await page.getByText('No Watch Expressions').waitFor();

    await page.keyboard.press('Control+Shift+F');
    await enter('cart');
    await page.getByText('No matches found.').first().waitFor();

    await page.locator('#tab-snippets').click();
    await desk.choose(page.locator('.navigator'), 'New');
    await enter('greeting');
    await page.keyboard.insertText('hello()');
    await page.keyboard.press('Control+S');
    const logged = await page.consoleMessages();
    // Compared as texts, so that a failure shows the messages themselves.
    expect(logged.filter(message => message.type() === 'error').map(message => message.text())).toEqual([]);
    expect(await page.locator('#error-warning-count').isVisible()).toBe(false);

    // The snippet and its open tab have to come back from what the window has stored.
    await page.reload();
    await desk.editor.getByText('hello').waitFor();
    expect(await desk.tabTitles()).toEqual(['[greeting]']);
  },
);
