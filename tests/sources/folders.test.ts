/*
 * Runs the Sources and Elements panels in a browser over a simulated workspace folder. `embed`
 * puts the folder and a host object into the page and reloads, so that the window starts with
 * both. From then on the tests act in two ways: as the user, through menus and keys, and as the
 * world outside, by changing `folder` with `page.evaluate`. Results are read from three places
 * that have to agree: the folder's files, the tabs and rows with their asterisks, and the page's
 * storage. Where a mapping is stored beforehand, the first start has to be over, and `embed` comes
 * after it.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { assets } from '../../phone/recording/home-page/addresses.ts';
import { cartMapFiles } from '../../phone/recording/home-page/scripts.ts';
import { mainStyles } from '../../phone/recording/home-page/styles.ts';
import type { ScrutorFrontendAPI } from '../../scrutor/host/frontend-api.ts';
import { createTestFolder, type TestFolder } from '../../scrutor/workspace/folders/testing.ts';
import { test } from '../browser.ts';
import { SourcesDesk, storedData } from './sources-desk.ts';

/**
 * Exists in the page, where `installHost` puts it on `window`. The declaration lets callbacks of
 * `page.evaluate` name it; used in the test's own process it would throw a ReferenceError.
 */
declare const folder: TestFolder;

/**
 * Both files contain `const walnut`, so a search that finds one of them shows that the other's
 * folder is excluded.
 */
const texts = { 'js/cart.js': 'const walnut = 1;\n', 'build/out.js': 'const walnut = 2;\n' };

/** Runs in the page before its scripts: an embedding host, which takes some of its operations as messages. */
function installHost(create: typeof createTestFolder, texts: Record<string, string>): void {
  // Looked up at each call, since this script runs before the page's own and the API is not there
  // yet.
  const api = () => Reflect.get(window, 'ScrutorFrontendAPI') as typeof ScrutorFrontendAPI;
  // `sessionStorage` outlives a reload, so a folder that was granted once is passed as granted at
  // the next start.
  const folder = create(api, '/home/u/site', texts, 'isGranted' in sessionStorage);
  const ignored = ['loaded', 'isUnderTest', 'inspectedURLChanged', 'setZoomFactor', 'sendMessageToBackend'];
  // The order of the parts matters: the folder's methods replace empty ones of the same name. The
  // spread also copies them, so a method that is later replaced on `folder.host` changes for
  // messages but not for direct calls on this object.
  const ScrutorFrontendHost = {
    ...Object.fromEntries(ignored.map(name => [name, () => {}])),
    ...folder.host,
    platform: () => 'linux',
    port: () => 'unknown',
    getSelectionBackgroundColor: () => '#6e86ff',
    getSelectionForegroundColor: () => '#ffffff',
    sendMessageToEmbedder(message: string) {
      const { method, params } = JSON.parse(message);
      // Set before the call, so that the grant is there after a reload. A test that calls
      // `folder.host.addFileSystem` itself passes by this line and leaves no such mark.
      if (method === 'addFileSystem') sessionStorage.isGranted = true;
      // Read from `folder.host` at the time of the message, which lets a test swap
      // `removeFileSystem` for a while. A method that the folder does not have is passed over.
      Reflect.get(folder.host, method)?.(...params);
    },
  };
  Object.assign(window, { folder, ScrutorFrontendHost });
}

async function embed(page: Page, files: Record<string, string> = texts): Promise<void> {
  // Both functions travel as source text, so neither may use an import or a variable of its
  // module. The files go in as a JSON literal.
  await page.addInitScript(`(${installHost})(${createTestFolder}, ${JSON.stringify(files)})`);
  // Agrees to each question, including one that the reload itself may raise. Tests that want to
  // see or refuse questions from the browser have to remove this listener first.
  page.on('dialog', question => question.accept());
  // An init script takes effect with the next navigation, not in the document that is already
  // loaded.
  await page.reload();
  await page.locator('#tab-sources').click();
}

/** The folder's file stands for the page's main style sheet. */
async function embedWithSheet(page: Page, text: string): Promise<void> {
  await page.locator('.panel.visible').waitFor();
  await page.evaluate(urlPrefix => {
    // The mapping swaps prefixes: `${assets}/main.css` stands for `/css/main.css` within
    // `/home/u/site`. It is stored before `embed`, whose reload makes the window read it.
    const mapping = { fileSystemPath: '/home/u/site', urlPrefix, pathPrefix: '/css/' };
    localStorage.fileSystemMapping = JSON.stringify({ '/home/u/site': [mapping] });
    sessionStorage.isGranted = true;
  }, `${assets}/`);
  await embed(page, { 'css/main.css': text });
  await row(page, 'site/css').waitFor();
}

/** In Elements, from 1.5 to 2. */
async function editLineHeight(page: Page): Promise<void> {
  // The locator is strict, so the click fails if the shown section has more than one value of
  // exactly 1.5.
  await page.locator('.styles-section').getByText('1.5', { exact: true }).click();
  await page.keyboard.insertText('2');
  await page.keyboard.press('Enter');
}

/**
 * A plain object of path to text. Compared whole, it also shows a file too many or too few.
 */
const disk = (page: Page) => page.evaluate(() => Object.fromEntries(folder.files));
/**
 * The match is exact, so `cart.js` does not find `*cart.js`, the row of a file with unsaved text.
 */
const row = (page: Page, title: string) => page.locator('.navigator li').getByText(title, { exact: true });

async function choose(page: Page, title: string, item: string): Promise<void> {
  await row(page, title).click({ button: 'right' });
  await page.locator('.soft-context-menu').getByText(item).click();
}

async function type(page: Page, text: string, key: string): Promise<void> {
  // Replaces the whole content of whatever has the focus. The key decides what follows: Enter
  // commits a name, Control+S saves, and End merely moves the caret and leaves the text unsaved.
  await page.keyboard.press('ControlOrMeta+A');
  await page.keyboard.insertText(text);
  await page.keyboard.press(key);
}

test('files of a folder are created, renamed, edited, excluded, searched and deleted', async ({ open }) => {
  const page = await open('scrutor.html?page=2');
  await embed(page);
  await page.locator('.navigator-domain-tree-item').first().click({ button: 'right' });
  await page.getByText('Add Folder to Workspace').click();
  await row(page, 'site').dblclick();

  await choose(page, 'js', 'New File');
  // Keys go to the element with the focus. Without this wait the name could be typed somewhere
  // else.
  await page.locator('.navigator .editing').waitFor();
  await type(page, 'first.js', 'Enter');
  const tab = page.locator('.sources .tabbed-pane-header-tab.selected', { hasText: /\.js/ });
  await tab.getByText('first.js').waitFor();
  // A click on the row that is selected and has the focus.
  await page.locator('.tree-outline', { hasText: 'first.js' }).focus();
  await row(page, 'first.js').click();
  await page.locator('.navigator .editing').waitFor();
  await type(page, 'shelf.js', 'Enter');
  await tab.getByText('shelf.js').waitFor();

  const editor = page.locator('.sources .cm-content');
  await editor.click();
  await type(page, 'walnut();', 'Control+S');
  // Saving is asynchronous, hence the poll. The comparison with the whole folder also proves that
  // the renaming left no `first.js` behind.
  await expect.poll(() => disk(page)).toEqual({ ...texts, 'js/shelf.js': 'walnut();' });

  // From here the folder refuses to write. The refused text has to stay in the editor with the
  // tab's asterisk, while the disk keeps `walnut();`.
  await page.evaluate(() => Object.assign(folder.failures, { write: 'security' }));
  await type(page, 'oak();', 'Control+S');
  await page
    .getByText("File system error: SECURITY_ERR when setting content for file '/home/u/site//js/shelf.js'")
    .waitFor();
  expect([await tab.textContent(), await editor.textContent()]).toEqual(['shelf.js*', 'oak();']);
  expect((await disk(page))['js/shelf.js']).toBe('walnut();');
  // With the refusal lifted, the same text is saved by a second Control+S, without being typed
  // again.
  await page.evaluate(() => delete folder.failures.write);
  await editor.click();
  await page.keyboard.press('Control+S');
  await expect.poll(async () => (await disk(page))['js/shelf.js']).toBe('oak();');

  await choose(page, 'build', 'Exclude Folder');
  await row(page, 'build').waitFor({ state: 'detached' });
  await page.keyboard.press('Control+Shift+F');
  // The quotes keep the two words together as one phrase. It stands in `js/cart.js` and
  // `build/out.js`, but the excluded folder must not be searched, so one result is left.
  await type(page, '"const walnut"', 'Enter');
  await page.getByText('Search finished.').waitFor();
  expect(await page.locator('.search-result').allTextContents()).toEqual(['site/js/cart.js(1 match)']);
  await page.locator('.search-match').click();
  await tab.getByText('cart.js').waitFor();

  await choose(page, 'shelf.js', 'Delete File');
  await row(page, 'shelf.js').waitFor({ state: 'detached' });
  // Equal to the start: the deleted file is gone, and excluding `build` has left its file on the
  // disk.
  expect(await disk(page)).toEqual(texts);
});

test('unsaved text outlives its folder, and can be saved when that is there again', async ({ open }) => {
  const page = await open('scrutor.html?page=2');
  // Granted before `embed`, so the folder is there at the start and needs no menu.
  await page.evaluate(() => Object.assign(sessionStorage, { isGranted: true }));
  await embed(page);
  await row(page, 'site').dblclick();
  await row(page, 'js').dblclick();
  await row(page, 'cart.js').dblclick();
  const tabs = page.locator('#sources-editor-container-tabbed-pane .tabbed-pane-header-tab');
  const editor = page.locator('.sources .cm-content');
  await editor.getByText('walnut').click();
  // End instead of Control+S: the text has to be unsaved when the folder goes.
  await type(page, 'oak();', 'End');

  // Called on the host and not chosen from the menu, so the folder goes without the user having
  // agreed to anything.
  await page.evaluate(() => folder.host.removeFileSystem!('/home/u/site'));
  await row(page, 'site').waitFor({ state: 'detached' });
  await page.keyboard.press('Control+S');
  await page.getByText("when setting content for file '/home/u/site//js/cart.js'").waitFor();
  expect([await tabs.allTextContents(), await editor.textContent()]).toEqual([['cart.js*'], 'oak();']);

  // Back from another window, the file is looked for.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  // The folder comes back with the old text of `cart.js`. The unsaved `oak();` has to win in the
  // editor, and the row's asterisk shows that it is still unsaved.
  await page.evaluate(() => folder.host.addFileSystem!());
  await row(page, '*cart.js').waitFor();
  await editor.getByText('oak();').waitFor();
  // The caret goes to the end, so that `ash();` is appended and the disk receives `oak();ash();`.
  await page.keyboard.press('Control+End');
  await page.keyboard.insertText('ash();');
  await page.keyboard.press('Control+S');
  await expect.poll(async () => (await disk(page))['js/cart.js']).toBe('oak();ash();');
  expect(await tabs.allTextContents()).toEqual(['cart.js']);

  // Another program writes the file meanwhile, and the user wants its text.
  await page.keyboard.insertText('elm();');
  await page.evaluate(() => {
    folder.host.removeFileSystem!('/home/u/site');
    folder.files.set('js/cart.js', 'fir();');
    folder.host.addFileSystem!();
  });
  // The editor held `oak();ash();elm();` unsaved. The listener from `embed` accepts the question,
  // so the disk's text replaces it; the exact match rules out a line that still has some of the
  // old text.
  await editor.getByText('fir();', { exact: true }).waitFor();
  expect(await tabs.allTextContents()).toEqual(['cart.js']);

  // The host keeps a folder that the user wanted to give back. What is typed afterwards was not meant.
  await editor.click();
  await page.keyboard.insertText('elm();');
  // The real method is kept in the page behind a handle, as a function cannot be returned by
  // value. Until it is put back, the menu's request reaches an empty function and the folder
  // stays.
  const takeBack = await page.evaluateHandle(() => {
    const { removeFileSystem } = folder.host;
    folder.host.removeFileSystem = () => {};
    return removeFileSystem!;
  });
  await choose(page, 'site', 'Remove Folder from Workspace');
  await editor.click();
  await page.keyboard.insertText('yew();');
  await takeBack.evaluate(takeBack => {
    folder.host.removeFileSystem = takeBack;
    takeBack('/home/u/site');
  });
  await row(page, 'site').waitFor({ state: 'detached' });
  // The user agreed to lose `elm();` before `yew();` was typed. That agreement does not cover the
  // later text, so the tab stays open with its asterisk.
  expect(await tabs.allTextContents()).toEqual(['cart.js*']);
  await page.evaluate(() => folder.host.addFileSystem!());
  await row(page, '*cart.js').waitFor();

  // The user who gives the folder back agrees to lose it.
  await editor.click();
  await choose(page, 'site', 'Remove Folder from Workspace');
  await tabs.waitFor({ state: 'detached' });
});

test("a folder that is mapped in its dialog serves the page's scripts from the next start", async ({
  open,
}) => {
  const page = await open('scrutor.html?page=2');
  await embed(page);
  const openCart = async () => {
    await page.locator('.navigator-domain-tree-item').first().waitFor();
    await page.keyboard.press('Control+P');
    await page.keyboard.insertText('cart.js');
    return page.locator('.filtered-item-list-dialog-item', { hasText: /cart\.js/ });
  };
  await (await openCart()).first().click();
  // The title of the opened tab is the script's URL. Without `/cart.js` it is the prefix that the
  // dialog needs, and `/js` is the folder path that takes its place.
  const url = await page.locator('.sources .selected [title$="/cart.js"]').first().getAttribute('title');

  await page.getByTitle('Settings').click();
  await page.locator('#tab-workspace').click();
  await page.getByRole('button', { name: 'Add folder…' }).click();
  await page.getByTitle('/home/u/site').dblclick();
  await page.getByPlaceholder('URL prefix').fill(url!.replace('/cart.js', ''));
  await page.getByPlaceholder('Folder path').first().fill('/js');
  await page.getByRole('button', { name: 'Done' }).click();

  await page.reload();
  await row(page, 'site').waitFor();
  const found = await openCart();
  // Exactly one entry may be left: the page's script and the folder's file have become the same
  // source. Two entries would mean that the mapping had not been applied.
  await expect.poll(() => found.allTextContents()).toEqual([expect.stringContaining('site/js/cart.js')]);
});

test("breakpoints in a mapped source stay at their code through another program's saves", async ({
  open,
}) => {
  const page = await open(storedData);
  // The first start of all ends with the version, and empties what a user without one has stored.
  await page.locator('.panel.visible').waitFor();
  await page.evaluate(urlPrefix => {
    const mapping = { fileSystemPath: '/home/u/site', urlPrefix, pathPrefix: '/src/' };
    localStorage.fileSystemMapping = JSON.stringify({ '/home/u/site': [mapping] });
    sessionStorage.isGranted = true;
  }, `${assets}/src/`);
  // The folder starts with the very text that the page's source map brings, so the breakpoints set
  // below are in code that really runs.
  const source = cartMapFiles.get('src/cart.ts')!;
  await embed(page, { 'src/cart.ts': source });
  const desk = new SourcesDesk(page);
  await desk.openFile('cart.ts:12');
  // Each key is how a line begins once its indentation is gone; each value is the condition for
  // the breakpoint there. Both have to stay in the order of the source, because marks are read
  // from top to bottom.
  const code = { 'const count =': 'count > 9', 'const net =': 'net < 0' };
  // Lines count from 1: a line found at index 11 gives 12. Code that is not in the text gives 0,
  // which is no line.
  const linesIn = (text: string) =>
    Object.keys(code).map(start => text.split('\n').findIndex(line => line.trim().startsWith(start)) + 1);
  for (const [index, condition] of Object.values(code).entries()) {
    await desk.choose(desk.lineNumber(linesIn(source)[index]), 'Add Conditional Breakpoint');
    await page.keyboard.insertText(condition);
    await page.keyboard.press('Enter');
  }
  await expect.poll(() => desk.marks()).toEqual(linesIn(source).map(String));
  // The stand-in evaluates no conditions. A later pause would bring the compiled script to the front.
  await desk.executionLine.waitFor();

  let text = source;
  // Another program's save: the file changes on the disk, and the focus event makes the window
  // look. `text` keeps the latest content, so each change builds on the one before.
  const save = async (change: (text: string) => string) => {
    text = change(text);
    await page.evaluate(text => {
      folder.files.set('src/cart.ts', text);
      window.dispatchEvent(new Event('focus'));
    }, text);
  };
  const stored = () => page.evaluate(() => JSON.parse(localStorage.breakpoints));
  // The line that is being debugged becomes another, and then what it was.
  const codes = ['const count = cart.lines.length;', 'if (!line) return;'];
  // The second round swaps the pair and so restores the source.
  for (const [before, after] of [codes, codes.toReversed()]) {
    await save(text => text.replace(before, after));
    await desk.editor.getByText(after).waitFor();
    // Lines are taken from `source`, as the changed text no longer has `const count =` and would
    // give 0 for it. Marks are pale while the file differs from what runs, and full once it is the
    // same again.
    const lines = linesIn(source).map(line => (text === source ? `${line}` : `(${line})`));
    await expect.poll(() => desk.marks()).toEqual(lines);
    expect(await stored()).toHaveLength(2);
  }
  // Applied one after another, so their order counts: the removal of `// Two.` needs the first
  // change. That one moves each mark down by two lines, from `n` to `(n + 2)`; the last changes
  // nothing but spaces, which `linesIn` trims.
  const changes: ((text: string) => string)[] = [
    text => `// One.\n// Two.\n${text}`,
    text => text.replace(/.*freeShippingFrom.*\n/, ''),
    text => text.replace('cart.lines.push(line);', 'cart.lines.unshift(line);\n    log(line);'),
    text => text.replace(/( *const count = .*)/, '    if (line) {\n  $1\n    }'),
    text => text.replace(/ *const sum[\s\S]*?return .*\n/, ''),
    text => text.replace('const count = cart.lines.length', 'const count = cart.lines.length - 1'),
    text => text.replace(/.*Nobody else.*\n/, '\n\n\n'),
    text => text.replace('// Two.\n', ''),
    text => text.replaceAll('  ', '    '),
  ];
  for (const change of changes) {
    await save(change);
    await expect.poll(() => desk.marks()).toEqual(linesIn(text).map(line => `(${line})`));
  }
  // Storage counts lines from 0, hence the subtraction. Each condition has to be still with its
  // own line of code.
  expect(await stored()).toMatchObject(
    Object.values(code).map((condition, index) => ({ condition, lineNumber: linesIn(text)[index] - 1 })),
  );
  // A program may write in two steps.
  for (const halfWritten of ['', source.slice(0, 100)]) {
    // Neither text has the two lines, so no marks can be shown. The stored breakpoints stay for an
    // empty file but go for one that has some text.
    await save(() => halfWritten);
    await expect.poll(() => desk.marks()).toEqual([]);
    // A window that is closed now has lost nothing of a file that is merely empty for a moment.
    expect(await stored()).toHaveLength(halfWritten ? 0 : 2);
    await save(() => source);
    // Both marks return, even after the second text had emptied the storage, so the window has to
    // remember them while it is open.
    await expect.poll(() => desk.marks()).toEqual(linesIn(source).map(String));
  }

  // Behind another tab, they are where the next page has to stop.
  await desk.openFile('widget.js');
  await save(text => `// One.\n${text}`);
  // The editor now shows another file and has no marks to read, so the storage is asked. Each line
  // has moved down by one.
  await expect
    .poll(async () => (await stored()).map(({ lineNumber }: { lineNumber: number }) => lineNumber + 1))
    .toEqual(linesIn(text));
});

test('what another program has written is found by a search and edited in Elements, without a question', async ({
  open,
}) => {
  const page = await open(storedData);
  await embedWithSheet(page, '/* walnut */');
  await page.evaluate(() => {
    const asked: unknown[] = [];
    // `push` returns the new length, which is at least 1, so the replaced `confirm` notes the
    // question and answers false.
    Object.assign(window, { asked, confirm: (question: string) => !asked.push(question) });
  });
  const found = page.locator('.search-match-content');
  await page.keyboard.press('Control+Shift+F');
  const search = async (text: string) => {
    await page.getByPlaceholder('Search sources').fill(text);
    await page.keyboard.press('Enter');
  };
  await search('walnut');
  await found.getByText('walnut').waitFor();

  // The file becomes what the page has loaded. The search has to find the new text, and the edit
  // below has to go through without a question, as nothing on the disk would be lost.
  await page.evaluate(text => {
    folder.files.set('css/main.css', text);
    window.dispatchEvent(new Event('focus'));
  }, mainStyles);
  await search('charset');
  await found.getByText('charset').waitFor();
  await page.click('#tab-elements');
  await editLineHeight(page);
  await expect.poll(async () => (await disk(page))['css/main.css']).toBe(mainStyles.replace('1.5', '2'));
  expect(await page.evaluate('asked')).toEqual([]);
});

/** Whatever is written waits until the handle is called. */
function holdWrites(page: Page) {
  // Wraps three levels, file system, file and writer, since the wait belongs in `createWriter`. A
  // reload builds the host anew and drops the wrapping, so this has to be called after the last
  // one.
  return page.evaluateHandle(() => {
    const host: typeof folder.host = Reflect.get(window, 'ScrutorFrontendHost');
    const { isolatedFileSystem } = host;
    let answer!: () => void;
    // Resolved once and for good: after the answer, later writes pass without waiting.
    const isAnswering = new Promise<void>(resolve => {
      answer = resolve;
    });
    host.isolatedFileSystem = (...name) => {
      const root = isolatedFileSystem!(...name)!;
      const getFile: typeof root.getFile = async (...path) => {
        const file = await root.getFile(...path);
        const createWriter = async () => {
          // Tells the test that the save has reached the folder. It is not reset, so it can mark
          // the first write only.
          Object.assign(window, { isWriting: true });
          await isAnswering;
          // The real writer is asked for after the wait, so a failure that a test sets in the
          // meantime still applies.
          return file.createWriter();
        };
        // A spread copies own members alone. One that is inherited from a class would be lost here
        // and in the root below.
        return { ...file, createWriter };
      };
      return { ...root, getFile };
    };
    return answer;
  });
}

test('a window is not closed over a save that its folder has not answered, unless the user agrees', async ({
  open,
}) => {
  const page = await open('scrutor.html?page=2');
  await page.evaluate(() => Object.assign(sessionStorage, { isGranted: true }));
  await embed(page);
  await row(page, 'site').dblclick();
  await row(page, 'js').dblclick();
  await row(page, 'cart.js').dblclick();
  await page.locator('.sources .cm-content').getByText('walnut').click();
  await type(page, 'oak();', 'End');
  const answer = await holdWrites(page);
  const questions: string[] = [];
  // The listener from `embed` would agree and let the window close. The new one notes the
  // question's type and refuses.
  page.removeAllListeners('dialog');
  page.on('dialog', question => {
    questions.push(question.type());
    question.dismiss();
  });
  // Without this option Playwright closes the page without asking its `beforeunload` handlers.
  // With it, the call does not wait for the page to be closed.
  const close = () => page.close({ runBeforeUnload: true });
  await page.keyboard.press('Control+S');
  await expect.poll(() => page.evaluate(() => 'isWriting' in window)).toBe(true);
  await close();
  await expect.poll(() => questions).toEqual(['beforeunload']);
  expect((await disk(page))['js/cart.js']).toBe(texts['js/cart.js']);

  await answer.evaluate(answer => answer());
  await expect.poll(async () => (await disk(page))['js/cart.js']).toBe('oak();');
  // Listened for before closing, or the event could be missed. With the save answered, the window
  // goes without a second question.
  const isClosed = page.waitForEvent('close');
  await close();
  await isClosed;
  expect(questions).toHaveLength(1);
});

// Each row gives the outcome of the held save, the tabs that are left after it and the text in the
// editor. After a success the tab closes, so there is no text to compare.
test.for([
  ['fails', ['cart.js*'], 'oak();'],
  ['succeeds', [], undefined],
] as const)(
  'a folder that goes during a save leaves the text here until that is over: it %s',
  async ([outcome, titles, text], { open }) => {
    const page = await open('scrutor.html?page=2');
    await page.evaluate(() => Object.assign(sessionStorage, { isGranted: true }));
    await embed(page);
    await row(page, 'site').dblclick();
    await row(page, 'js').dblclick();
    await row(page, 'cart.js').dblclick();
    const editor = page.locator('.sources .cm-content');
    await editor.getByText('walnut').click();
    await type(page, 'oak();', 'End');
    const answer = await holdWrites(page);
    await page.keyboard.press('Control+S');
    await expect.poll(() => page.evaluate(() => 'isWriting' in window)).toBe(true);
    await page.evaluate(() => folder.host.removeFileSystem!('/home/u/site'));
    await row(page, 'site').waitFor({ state: 'detached' });
    const tabs = page.locator('#sources-editor-container-tabbed-pane .tabbed-pane-header-tab');
    expect(await tabs.allTextContents()).toEqual(['cart.js']);

    // Has to come before the answer, as the held write goes on at once when it is given.
    if (outcome === 'fails') await page.evaluate(() => Object.assign(folder.failures, { write: 'security' }));
    await answer.evaluate(answer => answer());
    await expect.poll(() => tabs.allTextContents()).toEqual(titles);
    if (!text) return;
    expect(await editor.textContent()).toBe(text);
    // The folder has the old text still, so that there is nothing to ask.
    const questions: string[] = [];
    // This listener merely takes notes; the one from `embed` is still there and would answer.
    page.on('dialog', question => questions.push(question.message()));
    await page.evaluate(() => folder.host.addFileSystem!());
    await row(page, '*cart.js').waitFor();
    expect(questions).toEqual([]);
  },
);

test('nor over an edit in Elements that is being written, although nobody has opened Sources', async ({
  open,
}) => {
  const page = await open(storedData);
  await embedWithSheet(page, mainStyles);
  await page.click('#tab-elements');
  // The window starts again in Elements, so in this run of it Sources has not been shown.
  await page.reload();
  await page.locator('.styles-section').getByText('1.5', { exact: true }).waitFor();
  const answer = await holdWrites(page);
  await editLineHeight(page);
  await expect.poll(() => page.evaluate(() => 'isWriting' in window)).toBe(true);
  page.removeAllListeners('dialog');
  const question = page.waitForEvent('dialog');
  await page.close({ runBeforeUnload: true });
  // Refusing keeps the window open, so that the held write can still be finished and checked.
  await (await question).dismiss();
  await answer.evaluate(answer => answer());
  await expect.poll(async () => (await disk(page))['css/main.css']).toBe(mainStyles.replace('1.5', '2'));
});

test.for([
  ['is what the page has loaded takes', mainStyles, mainStyles.replace('1.5', '2'), 0],
  ['is another text does not take, unless the user agrees,', '/* mine */', '/* mine */', 1],
] as const)(
  'a mapped style sheet that %s an edit in Elements',
  async ([, text, result, questions], { open }) => {
    const page = await open(storedData);
    await embedWithSheet(page, text);
    await page.evaluate(() => {
      const asked: unknown[] = [];
      Object.assign(window, { asked, confirm: (question: string) => !asked.push(question) });
    });
    await page.click('#tab-elements');
    await editLineHeight(page);
    // Count and disk are polled together. In both rows the expected pair differs from the state
    // before the edit, so the poll cannot succeed too early.
    await expect
      .poll(async () => [await page.evaluate('asked.length'), await disk(page)])
      .toEqual([questions, { 'css/main.css': result }]);
  },
);
