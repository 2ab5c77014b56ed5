/*
 * Drives the Elements tab by clicks and keys and checks what the tree, the crumbs and the sidebar
 * panes then show. Most tests start with openElements, which returns once the sidebar is there;
 * the one on picking opens the page itself, because the tab must not have been visited yet. The
 * phone fixture is the other end of the connection: tests read the commands it has received, set
 * its replies ahead of the question and push events from it.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { registry } from '../../scrutor/protocol/registry.ts';
import { type Open, test } from '../browser.ts';
import { never } from '../scripted-phone.ts';

const selectedCrumb = (page: Page, label: string) =>
  page.locator(`.crumb.selected[title="${label}"]`).waitFor();
/**
 * The text may match just a part of a row, and the first row in document order counts, so '<li' in
 * the opened list means the first product.
 */
const row = (page: Page, text: string) => page.locator('#elements-content li', { hasText: text }).first();
const pickButton = (page: Page) => page.getByTitle('Select node to inspect');

async function openElements(open: Open, query = 'page=2'): Promise<Page> {
  const page = await open(`scrutor.html?${query}`);
  await page.locator('#tab-elements').click();
  await page.locator('.elements-sidebar').waitFor();
  return page;
}

/** The last tabs have no room in the strip. */
async function showPane(page: Page, title: string): Promise<void> {
  // Some titles contain a space, as in "Event Listeners", which a plain # selector could not
  // express.
  const tab = page.locator(`[id="tab-${title}"]`);
  if (await tab.count()) await tab.click();
  else await page.locator('.elements-sidebar .tabbed-pane-header select').selectOption(title);
}

/**
 * The texts go from the outside in, because a child's row can be clicked once its parent is open.
 * The last one stays selected.
 */
async function expand(page: Page, ...texts: string[]): Promise<void> {
  for (const text of texts) {
    await row(page, text).click({ position: { x: 500, y: 8 } });
    await page.keyboard.press('ArrowRight');
  }
}

async function chooseInMenu(page: Page, text: string, subMenu: string, item: string): Promise<void> {
  await row(page, text).click({ button: 'right', position: { x: 20, y: 8 } });
  // Both menus carry the same class, so an entry's text has to be unique among the open menus;
  // with two matches Playwright would throw.
  await page.locator('.soft-context-menu').getByText(subMenu).hover();
  await page.locator('.soft-context-menu').getByText(item).click();
}

test('a product shows its path, its rules and its box; every pane has something to say', async ({ open }) => {
  const page = await openElements(open);
  const sidebar = page.locator('.elements-sidebar');
  await page.locator('#elements-content li.selected.expanded', { hasText: '<body>' }).waitFor();
  await expand(page, '<main>', '<ul', '<li');
  expect(await page.locator('.crumb').allTextContents()).toEqual([
    'html',
    'body',
    'main',
    'ul#products',
    'li.card.sale',
  ]);
  // innerText below reads the pane once, without waiting, so the struck margin must have arrived
  // first.
  await sidebar.locator('.overloaded', { hasText: 'margin: 4px' }).waitFor();
  // With the s flag the dots run across line breaks, so this checks the order of the sections:
  // inline style, id rule, the two class rules, then what is inherited.
  expect(await sidebar.innerText()).toMatch(
    /element\.style.*#products > li.*\.card\.sale.*\.card \{.*Inherited from body/s,
  );

  // Editing starts at 8, and two steps up give the 10px that the style attribute in the tree and
  // the element.style section must both show.
  await page.locator('.metrics .padding > .top', { hasText: '8' }).dblclick();
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');
  await row(page, '<li class="card sale" style="padding-top: 10px;">').waitFor();
  await sidebar.locator('.styles-section', { hasText: /element\.style.*padding-top: 10px/ }).waitFor();

  await chooseInMenu(page, '<li', 'Force Element State', ':hover');
  await sidebar.getByText('.card:hover').waitFor();
  await page.getByTitle('Element state: :hover').first().waitFor();

  for (const [title, text] of [
    ['Computed', 'Rendered Fonts'],
    ['Computed', 'list-item'],
    ['Event Listeners', 'pointerover'],
    ['Properties', 'HTMLLIElement'],
  ]) {
    await showPane(page, title);
    await sidebar.getByText(text).first().waitFor();
  }

  await expand(page, '<a href="/en/p/');
  const link = row(page, '<img').locator('a');
  await link.hover();
  await page.locator('.image-preview-container', { hasText: '80 × 80 pixels' }).waitFor();

  // The right click selects the image's row. With the menu closed again, ArrowUp moves to the row
  // above, which is the link around the image.
  await link.click({ button: 'right' });
  await page.keyboard.press('Escape');
  await page.keyboard.press('ArrowUp');
  await selectedCrumb(page, 'a');
  // With no menu open, this Escape brings up the console drawer and puts the focus in its prompt.
  await page.keyboard.press('Escape');
  const prompt = page.locator('#console-prompt');
  await prompt.and(page.locator(':focus')).waitFor();
  // Dropped beside it, the link leaves no keys to the tree, where Backspace would delete its node.
  await link.dragTo(page.locator('.drawer .tabbed-pane-header'));
  expect(await page.locator('.elements-tree:focus').count()).toBe(0);
  await link.dragTo(prompt);
  // What is dropped is the full address of the image, whatever form the attribute in the tree has.
  await expect.poll(() => prompt.innerText()).toMatch(/^https:.*\.png$/);
});

test('the search reaches the end of a long list, and a copy takes the selected node', async ({ open }) => {
  const page = await openElements(open);
  await selectedCrumb(page, 'body');
  await page.keyboard.press('Control+f');
  await page.keyboard.type('Stockist 1199');
  await page.locator('.highlighted-search-result', { hasText: 'Stockist 1199' }).click();
  await selectedCrumb(page, 'li');
  const field = page.locator('.panel.elements').getByPlaceholder('Find');
  await page.keyboard.press('ControlOrMeta+c');
  // The search field serves to read the clipboard. Every round empties it and pastes again, since
  // the copied text may reach the clipboard some time after the key.
  const pasted = async () => {
    await field.fill('');
    await field.press('ControlOrMeta+v');
    return field.inputValue();
  };
  await expect.poll(pasted).toBe('<li>Stockist 1199</li>');
});

const backends = {
  refuses: () => ({ error: { code: -32000, message: 'No' } }),
  'answers with nothing': () => ({ result: {} }),
  'never answers': never,
};

// The name of an entry fills the %s in the title, and its value is the reply to the commands of
// three domains.
test.for(Object.entries(backends))(
  'before a backend that %s all is calm and empty',
  async ([, reply], { open, phone }) => {
    // Set before the page opens, so that the very first command meets this reply.
    for (const domain of ['DOM', 'CSS', 'Runtime'] as const) {
      for (const command of Object.keys(registry[domain].commands))
        phone.reply(`${domain}.${command}`, reply);
    }
    const page = await openElements(open, 'page=1');
    await phone.command('DOM.getDocument');
    await page.locator('#elements-content').getByText('No page has arrived.').waitFor();
    expect(await page.getByTitle('New Style Rule').isDisabled()).toBe(true);
    await page.locator('#elements-content').click();
    // These keys stand for undo, redo, copy, edit and search; "p" and Enter go to the search field
    // that Control+f has opened.
    for (const key of ['Control+z', 'Control+y', 'Control+c', 'F2', 'Control+f', 'p', 'Enter', 'Escape'])
      await page.keyboard.press(key);
    // No answer does not tell that there is no page.
    if (reply === never) await pickButton(page).click();
    else expect(await pickButton(page).isDisabled()).toBe(true);
    // Once the search has been sent, the keys have done their work, and the counts of zero below
    // mean something.
    await phone.command('DOM.performSearch');

    for (const title of ['Computed', 'Event Listeners', 'DOM Breakpoints', 'Properties', 'Styles']) {
      await showPane(page, title);
      expect(
        await page.locator('.elements-sidebar :is(.section, li, .metrics, .font-stats-item)').count(),
      ).toBe(0);
    }
    expect(await page.locator('#elements-content li, .crumb, .editing, .toolbar .toggled-on').count()).toBe(
      0,
    );
    expect(await page.locator('#error-warning-count').isVisible()).toBe(false);
  },
);

test('a breakpoint on a list outlasts a reload, and its pause links to the nodes', async ({
  open,
  phone,
}) => {
  const page = await openElements(open);
  await expand(page, '<main>', '<ul');
  await chooseInMenu(page, '<ul', 'Break on...', 'Subtree modified');
  const breakpointsSet = () =>
    phone.received.filter(({ method }) => method === 'DOMDebugger.setDOMBreakpoint');
  await page.keyboard.press('F5');
  // One command comes from the menu and the second from setting the breakpoint again after the
  // reload.
  await expect.poll(breakpointsSet).toHaveLength(2);
  await selectedCrumb(page, 'ul#products');
  await showPane(page, 'DOM Breakpoints');
  await page.locator('.elements-sidebar li', { hasText: /ul#products.*Subtree modified/ }).waitFor();

  await row(page, '<li').click({ position: { x: 500, y: 8 } });
  const inspected = () =>
    phone.received.findLast(({ method }) => method === 'Console.addInspectedNode')!.params;
  // The second command holds the id that the list has after the reload, which is the one the pause
  // must name.
  const { nodeId } = breakpointsSet()[1].params;
  // The last inspected node is still the list until the click on the product has taken effect.
  // Without this wait the reply set next could carry the list's id.
  await expect.poll(() => inspected().nodeId).not.toBe(nodeId);
  // The object "target" in the pause thus resolves to the product's node, while nodeId in the same
  // data stays the list.
  phone.reply('DOM.requestNode', { result: inspected() });
  const targetNode = { type: 'object', subtype: 'node', objectId: 'target' };
  const data = { nodeId, type: 'subtree-modified', insertion: true, targetNode };
  phone.push({ method: 'Debugger.paused', params: { callFrames: [], reason: 'DOM', data } });

  const sentence = page.getByText('because a new child was added to its descendant li.card.sale.');
  await page.locator('.panel.sources .breakpoint-hit', { hasText: 'Subtree modified' }).waitFor();
  for (const label of ['ul#products', 'li.card.sale']) {
    // A click on a node's link leads to the Elements tab, so both rounds have to return to Sources
    // for the sentence.
    await page.locator('.toolbar #tab-sources').click();
    await sentence.getByTitle(label).click();
    await selectedCrumb(page, label);
  }
});

test('picking ends with the node selected and the button off; until then no DOM command goes out', async ({
  open,
  phone,
}) => {
  const page = await open('scrutor.html?page=2');
  // Proves that data of the page has arrived; an empty list of DOM commands would mean little
  // before that.
  await page.locator('.network-item').first().waitFor();
  // The dot in the prefix keeps domains such as DOMDebugger out of the comparison.
  expect(phone.received.filter(({ method }) => method.startsWith('DOM.'))).toEqual([]);
  await page.locator('#tab-console').click();
  await page.locator('#console-prompt:focus').waitFor();
  await page.keyboard.press('Control+Shift+C');
  await selectedCrumb(page, 'li.card.sale');
  await pickButton(page).and(page.locator(':not(.toggled-on)')).waitFor();
  const modes = phone.received.filter(({ method }) => method === 'DOM.setInspectModeEnabled');
  // Picking must switch the mode on once and off once, without repeating either command.
  expect(modes.map(({ params }) => params.enabled)).toEqual([true, false]);
  // The arrow key reaches the tree without a click, so picking has also moved the focus out of the
  // console prompt.
  await page.keyboard.press('ArrowUp');
  await selectedCrumb(page, 'ul#products');
});

test('the backend can ask for a node to be shown', async ({ open, phone }) => {
  const page = await openElements(open);
  await selectedCrumb(page, 'body');
  // Uses the parameters sent for the selected body as the reply, so that the pushed object
  // resolves to the body. The next line moves the selection to main, or the last crumb check would
  // pass without the push.
  phone.reply('DOM.requestNode', { result: (await phone.command('Console.addInspectedNode')).params });
  await expand(page, '<main>');
  await page.locator('#tab-logs').click();
  phone.push({
    method: 'Scrutor.inspect',
    params: { object: { type: 'object', subtype: 'node', objectId: 'n' } },
  });
  await selectedCrumb(page, 'body');
  // The object came from the phone and keeps memory there until the panel has released it.
  expect((await phone.command('Runtime.releaseObject')).params).toEqual({ objectId: 'n' });
});

test("a rule's origin opens its sheet, where go to member lists the selectors", async ({ open }) => {
  const page = await openElements(open);
  await page.locator('.styles-section a[data-uncopyable^="main.css"]').first().click();
  await page.locator('.sources .cm-content').waitFor();
  await page.keyboard.press('Control+Shift+O');
  // The query leaves out the punctuation of ".card:hover" and must still find it, as the single
  // entry, with its line number at the end.
  await page.keyboard.type('cardhover');
  await expect
    .poll(() => page.locator('.filtered-item-list-dialog-item').allTextContents())
    .toEqual([expect.stringMatching(/^\.card:hover.*:\d+$/)]);
});
