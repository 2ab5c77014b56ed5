/*
 * Runs the front-end in a simulated host together with pages of an extension, and checks what
 * these can add, hear and change. A test touches up to four places: the window itself, the
 * extension's start page, whose velsor object makes panels and panes, the frames that show those,
 * and the phone behind it all. The host is set up before the front-end loads, and an extension is
 * registered once the front-end runs. Many tests check that a frame keeps its document and the
 * keyboard while the window around it is rearranged.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { Phone } from '../../phone/phone.ts';
import { mainSheet } from '../../phone/recording/home-page/addresses.ts';
import type { Command } from '../../phone/window/answers.ts';
import { type Open, test } from '../browser.ts';
import { embed, Site } from './host.ts';
import { shopTools } from './shop-tools.ts';

const rows = '.panel.network .data-grid .name-column';

/** The stored shop, in a host. */
async function openEmbedded(open: Open): Promise<Page> {
  // This first page only supplies the origin for the address below. The host has to be embedded
  // before the front-end is loaded, or its scripts would start without one.
  const page = await open('index.html');
  await embed(page);
  await page.goto(new URL('scrutor.html?page=2', page.url()).href);
  await page.locator(rows).getByText('changes').first().waitFor();
  return page;
}

async function openWithShopTools(open: Open) {
  const page = await openEmbedded(open);
  // The extra page is a lone input, for the test that puts a frame inside a page of the extension.
  const site = await new Site(page, { ...shopTools, 'inner.html': '<input>' }).start();
  await site.register('Shop tools');
  const tab = page.locator('.toolbar .tabbed-pane-header-tab', { hasText: 'Shop' });
  await tab.waitFor();
  // The panel's page adds a list item for what it hears or does. The list is read anew on each
  // call, so this can be polled.
  const said = async () => (await site.frame('panel.html')).locator('li').allTextContents();
  return { page, site, tab, said };
}

test('without an extension, nothing of their server is fetched or offered', async ({ open }) => {
  const page = await open();
  await page.locator('.panel.network').waitFor();
  await page.keyboard.press('F1');
  // The settings have to be drawn first, or the missing "Open links in" would prove nothing.
  await page.locator('#settings-screen').getByText('Console', { exact: true }).first().waitFor();
  expect(await page.getByText('Open links in').count()).toBe(0);
  // Joins the addresses of everything the page has loaded into one string, so that part of a file
  // name is enough to look for.
  const fetched = () =>
    page.evaluate(() =>
      performance
        .getEntriesByType('resource')
        .map(({ name }) => name)
        .join(),
    );
  // The code of the settings is loaded on demand too. Once it is listed, code for extensions would
  // have had the same chance to appear.
  await expect.poll(fetched).toContain('workspace-settings');
  expect(await fetched()).not.toContain('extension');
  // The first extension makes the page load the code that serves extensions.
  await page.evaluate('addExtension("ext://a/", "A")');
  await expect.poll(fetched).toContain('extension-service');
});

test('what a host cannot do, the page does: draw a menu, and copy', async ({ open }) => {
  const page = await openEmbedded(open);
  const row = page.locator(rows).getByText('changes').first();
  // This host draws no menus, so the page has to show its own.
  await row.click({ button: 'right' });
  await page.locator('.soft-context-menu').getByText('Copy Link Address').click();
  await page.evaluate(() => document.body.append(document.createElement('textarea')));
  const field = page.locator('body > textarea');
  await field.focus();
  await page.keyboard.press('ControlOrMeta+V');
  expect(await field.inputValue()).toMatch(/\/changes$/);
});

test('a host that draws the menus reports what was chosen', async ({ open }) => {
  const page = await open('index.html');
  await embed(page);
  // Init scripts run in each new document before its own scripts, so the host already has these
  // functions when the front-end starts. The menu function shows nothing: it picks an entry by its
  // label and reports the id at once. The name copied is not declared, which makes it a property
  // of window that the poll can read.
  await page.addInitScript(`ScrutorFrontendHost.copyText = text => { copied = text; };
    ScrutorFrontendHost.showContextMenu = (event, items) => ScrutorFrontendAPI.contextMenuItemSelected(
      items.find(({ label }) => label === 'Copy Link Address').id);`);
  await page.goto(new URL('scrutor.html?page=2', page.url()).href);
  await page.locator(rows).getByText('changes').first().click({ button: 'right' });
  await expect.poll(() => page.evaluate('window.copied')).toMatch(/\/changes$/);
});

test('a panel fills its tab, has a button, hears the find bar and keeps its page', async ({ open }) => {
  const { page, site, tab, said } = await openWithShopTools(open);
  await tab.click();
  const frame = await site.frame('panel.html');
  // The frame starts at the left edge and takes the full width of the window, so no sidebar or
  // margin is left beside it.
  expect(await page.locator('.extension-panel iframe').boundingBox()).toMatchObject({ x: 0, width: 1280 });
  await page.getByTitle('Count requests').click();
  // The pattern asks for at least two digits, so the count has to cover the stored traffic and not
  // just a request or two.
  await expect.poll(said).toEqual([expect.stringMatching(/^[1-9]\d+ requests$/)]);
  await page.locator('button[title="Counted"]:disabled').waitFor();

  const note = frame.getByPlaceholder('Note');
  await note.click();
  // The focus is in the extension's frame, so the window learns of this key only if the frame
  // passes it on.
  await page.keyboard.press('Control+F');
  const query = page.locator('.extension-panel').getByPlaceholder('Find');
  // Typing has to wait until the find field itself has the focus, or the text would end up in the
  // note.
  await query.and(page.locator(':focus')).waitFor();
  await page.keyboard.insertText('walnut');
  await page.keyboard.press('Enter');
  await note.press('Control+G');
  // The three come from the typed text, from Enter and from Control+G in the frame. The two
  // without a query end in a space. slice(1) leaves out the line that counting the requests has
  // added.
  const heard = ['performSearch walnut', 'nextSearchResult ', 'nextSearchResult '];
  // The frame's key comes as a message: Esc in the window could overtake it.
  await expect.poll(async () => (await said()).slice(1)).toEqual(heard);
  await query.press('Escape');
  await expect.poll(async () => (await said()).slice(1)).toEqual([...heard, 'cancelSearch ']);
  // After Escape the focus has to return to the note, because nothing is clicked before this text
  // is typed.
  await page.keyboard.type('kept');

  // Were the first to reload the front-end, the note would be gone.
  await note.press('Alt+R');
  // Moves on from the extension's panel to Network. A frame that is taken out of the document
  // loads its page again when put back, so the note keeps its text only if the frame stays in
  // place.
  await page.keyboard.press('Control+]');
  await page.locator('.panel.network').waitFor();
  await tab.click();
  await expect.poll(() => note.inputValue()).toBe('kept');
});

test('a pane in Elements follows the selection, and one in Sources keeps its page', async ({ open }) => {
  const { page, site } = await openWithShopTools(open);
  await page.setViewportSize({ width: 1800, height: 800 });
  await page.click('#tab-elements');
  await page.locator('#elements-content li.selected').waitFor();
  await page
    .locator('.elements-sidebar .tabbed-pane-header-tabs-drop-down select')
    .selectOption({ label: 'Shop' });
  const selections = async () => Number(await page.locator('.extension-value .value').first().textContent());
  // Selections are compared with an earlier count, as opening the panel has already selected a
  // node.
  const before = await selections();
  await page.locator('#elements-content li', { hasText: '<head' }).first().click();
  await expect.poll(selections).toBeGreaterThan(before);

  await page.click('.toolbar #tab-sources');
  const title = page.locator('.sidebar-pane-title', { hasText: 'Shop' });
  await title.click();
  const frame = await site.frame('pane.html');
  // A variable on the frame's window lasts only as long as its document, so it shows at the end
  // whether the page was loaded again.
  await frame.evaluate('window.mark = 1');
  // Closes the pane, leaves the panel, comes back and opens the pane again. Each of these steps
  // could detach the frame.
  for (const step of [title, page.locator('#tab-network'), page.locator('.toolbar #tab-sources'), title])
    await step.click();
  await frame.getByText('A page of the shop').waitFor();
  expect(await frame.evaluate('mark')).toBe(1);
});

test('a pane stays open under the user’s hands when its sidebar goes below, and keeps its page', async ({
  open,
}) => {
  const { page, site } = await openWithShopTools(open);
  const startPage = await site.frame('start.html');
  // Reports a dock side the way a host does, which rearranges the panels.
  const dock = (side: string) => page.evaluate(`ScrutorFrontendAPI.setDockSide('${side}')`);
  for (const panel of ['elements', 'sources']) {
    await page.click(`.toolbar #tab-${panel}`);
    await startPage.evaluate(
      `velsor.panels.${panel}.createSidebarPane('Notes', pane => pane.setPage('panel.html'))`,
    );
    const sidebar = page.locator(`.panel.${panel} :is(.elements-sidebar, .scripts-debug-sidebar)`);
    const note = sidebar.frameLocator('iframe').getByPlaceholder('Note');
    // Elements lists a pane that finds no room for a tab in a drop-down, while Sources shows a
    // title to click.
    const openBeside = () =>
      panel === 'elements'
        ? sidebar.locator('.tabbed-pane-header-tabs-drop-down select').selectOption({ label: 'Notes' })
        : sidebar.locator('.sidebar-pane-title', { hasText: 'Notes' }).click();

    await openBeside();
    // The word is typed in two halves, before and after docking. 'kept' in one piece shows that
    // the page was not reloaded and that typing can go on.
    await note.fill('ke');
    await dock('right');
    // Its frame was hidden for a moment, in which a browser may take the caret from its page.
    await note.click();
    await page.keyboard.type('pt');
    await expect.poll(() => note.inputValue()).toBe('kept');
    // Now another tab covers the notes while the window goes back to the bottom, so that a hidden
    // frame is moved as well.
    await sidebar.locator('.tabbed-pane-header-tab').first().click();
    await dock('bottom');
    await openBeside();
    await expect.poll(() => note.inputValue()).toBe('kept');
  }
});

test('a value that is being typed goes on when the host docks the window elsewhere', async ({ open }) => {
  const page = await openEmbedded(open);
  await page.click('#tab-elements');
  const property = page.locator('.styles-section li', { hasText: 'font-family' }).first();
  // Docks to the right and then back to the bottom, so that both changes of layout happen during
  // an edit.
  for (const [side, text] of [
    ['right', 'first'],
    ['bottom', 'second'],
  ]) {
    await property.locator('.value').click();
    // Two letters come before docking and the rest after it. If the edit ended in between, 'fi'
    // and 'rst' would not make up one value.
    await page.keyboard.type(text.slice(0, 2));
    await page.evaluate(`ScrutorFrontendAPI.setDockSide('${side}')`);
    await page.keyboard.type(text.slice(2));
    await page.keyboard.press('Enter');
    // While it is being edited, the value has the same text already. Leaving out what is still in
    // editing makes this wait for the end of the edit.
    await property
      .locator('.value')
      .getByText(text, { exact: true })
      .and(page.locator(':not(.editing)'))
      .waitFor();
    await page.keyboard.press('Escape');
  }
});

test('what is typed into a page of an extension changes nothing in the inspected one', async ({ open }) => {
  const { page, site } = await openWithShopTools(open);
  await page.click('#tab-elements');
  const startPage = await site.frame('start.html');
  await startPage.evaluate(
    `velsor.panels.elements.createSidebarPane('Notes', pane => pane.setPage('panel.html'))`,
  );
  const panes = page.locator('.elements-sidebar .tabbed-pane-header-tabs-drop-down select');
  await panes.selectOption({ label: 'Notes' });

  const root = page.locator('#elements-content li', { hasText: '<html' }).first();
  // Starts an edit of the lang attribute. The click into the extension's frame two steps later has
  // to end it and keep 'fr'.
  await root.locator('.gravik-html-attribute-value').dblclick();
  await page.keyboard.insertText('fr');
  await page.frameLocator('.elements-sidebar iframe').getByPlaceholder('Note').click();
  await root.getByText('fr', { exact: true }).waitFor();
  // In the window these keys would undo the edit, move through the tree, open an editor for the
  // markup and show the drawer. They are pressed in the note, so only the last may take effect.
  for (const key of ['Control+Z', 'Control+ArrowDown', 'F2', 'Escape']) await page.keyboard.press(key);
  // The last of these keys has been heard.
  await page.locator('#drawer-contents').waitFor();
  // The drawn text has a zero-width space after the equals sign, which has to be part of the
  // comparison. Had Control+Z reached the window, 'fr' would be gone.
  expect(await root.textContent()).toContain('lang=\u200b"fr"');
  // F2 would have opened this editor.
  expect(await page.locator('#elements-content .multiline-editor').count()).toBe(0);
});

test('what is typed into a page of an extension does not go on in a file that comes up', async ({ open }) => {
  const { page, site, tab } = await openWithShopTools(open);
  await tab.click();
  await (await site.frame('panel.html')).getByPlaceholder('Note').click();
  const startPage = await site.frame('start.html');
  // The file comes up through the extension's own call, not through a click, so the user has given
  // no sign of wanting to type into it.
  await startPage.evaluate(`velsor.panels.openResource('${mainSheet}', 4)`);
  const editor = page.locator('.sources .cm-content');
  await editor.getByText('body {').waitFor();
  // Typed as soon as the file is visible. If the editor took the focus on opening, the text would
  // land in the file.
  await page.keyboard.type('note');
  // Edits of a file are marked at once.
  expect(
    await page.locator('.sources .tabbed-pane-header-tab', { hasText: 'main.css' }).allTextContents(),
  ).toEqual(['main.css']);
  expect(await editor.textContent()).not.toContain('note');
});

test('whoever comes back by key to the panel of an extension goes on typing in its page', async ({
  open,
}) => {
  const { page, tab } = await openWithShopTools(open);
  await tab.click();
  const note = page.frameLocator('.extension-panel iframe').getByPlaceholder('Note');
  await note.click();
  await page.keyboard.type('ke');
  // Control+[ goes one panel back, to Audits, and Control+] returns.
  await page.keyboard.press('Control+[');
  await page.locator('.panel.audits.visible').waitFor();
  await page.keyboard.press('Control+]');
  // When the focus is inside a frame, the outer document names the frame element as the active
  // one. Only then may the second half of the word be typed.
  await expect.poll(() => page.evaluate('document.activeElement.localName')).toBe('iframe');
  await page.keyboard.type('pt');
  await expect.poll(() => note.inputValue()).toBe('kept');
});

test('a pause leaves the keys to whoever types into a pane beside the debugger', async ({ open, phone }) => {
  const { page, site } = await openWithShopTools(open);
  await page.click('.toolbar #tab-sources');
  const startPage = await site.frame('start.html');
  await startPage.evaluate(
    `velsor.panels.sources.createSidebarPane('Notes', pane => pane.setPage('panel.html'))`,
  );
  await page.locator('.sidebar-pane-title', { hasText: 'Notes' }).click();
  const note = page.frameLocator('.scripts-debug-sidebar iframe:visible').getByPlaceholder('Note');
  await note.click();
  await page.keyboard.type('ke');
  // Runs the answer method of Phone itself, with the scripted phone as its object, for the first
  // session. This pauses the script without the window having asked for it.
  await Phone.prototype.answer.call(phone, [...phone.sessions][0], {
    id: 0,
    method: 'Debugger.pause',
    params: {},
  });
  // The editor shows that the window has reacted to the pause by opening the code. Without another
  // click, the next letters must still reach the note.
  await page.locator('.sources .cm-content').waitFor();
  await page.keyboard.type('pt');
  await expect.poll(() => note.inputValue()).toBe('kept');
});

test('a file that an extension saves is saved when the page has taken it', async ({ open, phone }) => {
  const { site } = await openWithShopTools(open);
  const startPage = await site.frame('start.html');
  // Finds a file by the end of its address and replaces its content. evaluate waits for the
  // promise, which gives the code followed by the details: ['OK'] when there are none,
  // ['E_FAILED', 'Busy'] after a refusal.
  const save = (ending: string) =>
    startPage.evaluate(`new Promise(resolve => velsor.inspectedWindow.getResources(resources => {
      const file = resources.find(({ url }) => url.endsWith('${ending}'));
      file.setContent('/* new */', true, ({ code, details }) => resolve([code, ...details]));
    }))`);
  // Style sheets and scripts are saved by different commands, so each needs its own refusal.
  for (const [ending, command] of [
    ['/main.css', 'CSS.setStyleSheetText'],
    ['/vendor.js', 'Debugger.setScriptSource'],
  ]) {
    expect(await save(ending)).toEqual(['OK']);
    // The same file is saved once more, now with a refusal. An extension that was told of success
    // before the phone had answered would get 'OK' here too.
    phone.refuse(command, 'Busy');
    expect(await save(ending)).toEqual(['E_FAILED', 'Busy']);
  }
});

test('"Open links in" offers the extension, which then gets the links', async ({ open }) => {
  const { page, said } = await openWithShopTools(open);
  await page.keyboard.press('F1');
  // Found by the extension's name among its choices, which is there only once the extension has
  // offered to open links.
  const choice = page.locator('#settings-screen select', { has: page.getByText('Shop tools') });
  await choice.selectOption('Shop tools');
  await page.keyboard.press('Escape');
  await page.click('#tab-console');
  await page.locator('.console-message-url').first().click();
  // The extension gets the address, the kind of resource and a line number, which counts from 1.
  await expect.poll(said).toEqual([expect.stringMatching(/^open \S+ script [1-9]\d*$/)]);
});

test('a reload returns to the panel of an extension; what a page has made goes with it', async ({ open }) => {
  const { page, site, tab } = await openWithShopTools(open);
  await tab.click();
  await page.reload();
  await page.locator(rows).getByText('changes').first().waitFor();
  // The reload has removed the extension from the window, so it is registered again. Nothing
  // clicks its tab after this: the window has to select it by itself.
  const startPage = await site.register('Shop tools');
  const selected = page.locator('.toolbar .tabbed-pane-header-tab.selected');
  await expect.poll(() => selected.innerText()).toBe('Shop');

  await page.keyboard.press('F1');
  await page
    .locator('#settings-screen select', { has: page.getByText('Shop tools') })
    .selectOption('Shop tools');
  await page.keyboard.press('Escape');
  await page.click('#tab-audits');
  // The category, the pane and the panel have to exist before the start page is reloaded, or their
  // replacement could not be told from a first arrival.
  const category = page.getByLabel('Shop rules');
  await category.waitFor();
  await page.click('.toolbar #tab-sources');
  const pane = page.locator('.sidebar-pane-title', { hasText: 'Shop' });
  await pane.waitFor();
  await tab.click();
  // The new panel has the same title as the old one, so only the id shows that the tab was
  // replaced.
  const id = await tab.getAttribute('id');
  await startPage.evaluate('location.reload()');
  const isAnother = async () => (await selected.getAttribute('id')) !== id;
  // The three facts are polled together: it is another tab, it is selected although its
  // predecessor is gone, and no old one is left beside it.
  await expect
    .poll(async () => [await isAnother(), await selected.innerText(), await tab.count()])
    .toEqual([true, 'Shop', 1]);
  // One pane means that it was neither lost nor doubled. The same goes for the category below.
  await expect.poll(() => pane.count()).toBe(1);
  await page.click('#tab-audits');
  await expect.poll(() => category.count()).toBe(1);

  // The start page gives way to one that makes nothing, so everything the extension has added must
  // vanish.
  await startPage.goto(`${site.origin}/pane.html`);
  for (const made of [tab, pane, category]) await expect.poll(() => made.count()).toBe(0);
  await page.click('#tab-console');
  // The extension was chosen for links as well. With it gone, the link has to open in Sources
  // again.
  await page.locator('.console-message-url').first().click();
  await page.locator('.panel.sources.visible').waitFor();
});

test('pages that write their document anew still forward keys, and go with what they have made', async ({
  open,
}) => {
  const { page, site, tab } = await openWithShopTools(open);
  await tab.click();
  // document.open() removes the listeners of the document and its window while the frame stays the
  // same. Forwarding of keys has to outlast that.
  const writeAnew = `document.open(); document.write('<input id="new">'); document.close()`;
  const panel = await site.frame('panel.html');
  await panel.evaluate(writeAnew);
  await panel.locator('#new').press('Control+F');
  await page.locator('.extension-panel').getByPlaceholder('Find').and(page.locator(':focus')).waitFor();

  const startPage = await site.frame('start.html');
  await startPage.evaluate(writeAnew);
  // The wait for the navigation starts before the reload is asked for, so that a quick one is not
  // missed.
  await Promise.all([startPage.waitForNavigation(), startPage.evaluate('location.reload()')]);
  // Answered after the panel has been made.
  await startPage.evaluate('new Promise(resolve => velsor.network.getHAR(() => resolve()))');
  // One tab means that the panel of the rewritten page went away with that page, and that the
  // reloaded one has made its own.
  expect(await tab.count()).toBe(1);
});

test('a frame within a page of an extension has the API and forwards keys', async ({ open }) => {
  const { page, site, tab } = await openWithShopTools(open);
  await tab.click();
  const panel = await site.frame('panel.html');
  // The frame is added by the panel's own script, so the window has no part in creating it. Its
  // address is relative to the panel's page.
  await panel.evaluate(
    `document.body.append(Object.assign(document.createElement('iframe'), { src: 'inner.html' }));
      document.body.insertAdjacentHTML('beforeend', '<p>About notes</p>')`,
  );
  const inner = await site.frame('inner.html');
  // An answer to getHAR shows that the API works inside the inner frame.
  await inner.evaluate('new Promise(resolve => velsor.network.getHAR(() => resolve()))');
  const field = inner.locator('input');
  await field.press('Control+F');
  await page.locator('.extension-panel').getByPlaceholder('Find').and(page.locator(':focus')).waitFor();
  await page.keyboard.press('Escape');
  // Escape closes the find bar, and the focus has to return to the inner frame, not merely to the
  // panel around it.
  await expect.poll(() => inner.evaluate('document.hasFocus()')).toBe(true);
  await page.keyboard.type('kept');
  await expect.poll(() => field.inputValue()).toBe('kept');

  // Clicking plain text takes the focus out of the inner frame. The window must not give it back,
  // or the x would end up in the field.
  await panel.getByText('About notes').click();
  expect(await panel.evaluate('document.activeElement.tagName')).toBe('BODY');
  await page.keyboard.type('x');
  expect(await field.inputValue()).toBe('kept');
});

test('an audit shows a link, an object and a node', async ({ open, phone }) => {
  const { page } = await openWithShopTools(open);
  // The shop's page evaluates no expression to a node. It gives the one that Elements selects first, the body.
  await page.click('#tab-elements');
  // Selecting a node makes Elements ask for its styles, so this command carries the id of the
  // selected node.
  const { nodeId } = (await phone.command('CSS.getMatchedStylesForNode')).params;
  // Only the expression document.body gets a made-up answer. Everything else goes to the usual
  // answer of Phone, for the first session.
  phone.reply('Runtime.evaluate', async command => {
    const answer = (command: Command) => Phone.prototype.answer.call(phone, [...phone.sessions][0], command);
    if (command.params.expression !== 'document.body') return answer(command);
    // Resolving the node id gives an object that the window can inspect. It is wrapped twice
    // because the outer result belongs to the message and the inner one to the answer of
    // Runtime.evaluate.
    const resolved = await answer({ ...command, method: 'DOM.resolveNode', params: { nodeId } });
    return { result: { result: (resolved as { result: { object: object } }).result.object } };
  });

  await page.click('#tab-audits');
  await page.getByLabel('Shop rules').check();
  await page.getByRole('button', { name: 'Run' }).click();
  const report = page.locator('.audit-result-view');
  await report.getByText('Show the prices').click();
  await report.locator('.object-properties').getByText('href').waitFor();
  await report.locator('.outline-disclosure li', { hasText: 'body' }).first().waitFor();
  await report.locator('a', { hasText: /\.css:2$/ }).click();
  await page.locator('.panel.sources .tabbed-pane-header-tab.selected', { hasText: '.css' }).waitFor();
});

/** Opens a channel by hand, as the API would. `replies` tells what was answered. */
const rawPage = `<script>
  const { port1: port, port2 } = new MessageChannel();
  const replies = [];
  port.onmessage = ({ data }) => data.result && replies.push(data.result.entries ? 'archive' : data.result.code);
  parent.postMessage('registerExtension', '*', [port2]);
  port.postMessage({ command: 'getHAR', requestId: 1 });
</script>`;

test('a stranger gets no answer, and a registered page that sends nonsense breaks nothing', async ({
  open,
}) => {
  const page = await openEmbedded(open);
  // Collected from here on, before any of the two sites is started, so that no warning is missed.
  const log: string[] = [];
  page.on('console', message => log.push(message.text()));
  // Both sites serve the same page from origins of their own. Only one is registered, so any
  // difference in how they are treated comes from that.
  const stranger = await new Site(page, { 'start.html': rawPage }).start();
  const registered = await new Site(page, { 'start.html': rawPage }).start();
  const frame = await registered.register('Rude');
  // Puts the stranger's page into a frame of the registered one. Being inside it must not give it
  // any rights.
  await frame.evaluate(
    src => document.body.append(Object.assign(document.createElement('iframe'), { src })),
    `${stranger.origin}/start.html`,
  );
  const inner = await stranger.frame('start.html');
  // The page has already tried its parent, which here is the registered page and not the window.
  // This second attempt goes to the top, over a new channel that reports to the same list of
  // replies.
  await inner.evaluate(`const second = new MessageChannel();
    second.port1.onmessage = port.onmessage;
    top.postMessage('registerExtension', '*', [second.port2]);
    second.port1.postMessage({ command: 'getHAR', requestId: 1 });`);
  await expect.poll(() => log).toContain(`Ignoring unauthorized client request from ${stranger.origin}`);

  // Once its audit starts, the page sends null, an unknown command and a result tree that contains
  // itself, and then asks for the archive again. Messages may carry such a cycle, so it does
  // arrive in the window. The port delivers to the added listener because setting onmessage has
  // already started it.
  await frame.evaluate(`port.postMessage({ command: 'addAuditCategory', id: 'rude', displayName: 'Rude' });
    port.postMessage({ command: 'subscribe', type: 'audit-started-rude' });
    port.addEventListener('message', ({ data }) => {
      if (!data.arguments) return;
      const [resultId] = data.arguments;
      const details = { contents: ['again'], children: [] };
      details.children.push(details);
      port.postMessage(null);
      port.postMessage({ command: 'dropEverything', requestId: 2 });
      port.postMessage({ command: 'addAuditResult', requestId: 3, resultId, displayName: 'Loop', details });
      port.postMessage({ command: 'stopAuditCategoryRun', resultId });
      port.postMessage({ command: 'getHAR', requestId: 4 });
    });`);
  await page.click('#tab-audits');
  await page.getByLabel('Rude').check();
  await page.getByRole('button', { name: 'Run' }).click();
  await page.getByText('This audit was not finished').waitFor();
  // The first archive answers the request made on loading. Then come the unknown command, the
  // endless tree and the last request; null gets no reply. The second archive shows that the
  // window still serves the page after all this.
  await expect
    .poll(() => frame.evaluate('replies'))
    .toEqual(['archive', 'E_NOTSUPPORTED', 'E_BADARG', 'archive']);
  // Checked only now, when the registered page has had all its replies, so that one for the
  // stranger would have had time to come.
  expect(await inner.evaluate('replies')).toEqual([]);
  await page.click('#tab-network');
  await page.locator(rows).getByText('changes').first().waitFor();
});
