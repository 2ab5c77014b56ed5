/*
 * Tests what becomes of edited text, tabs, breakpoints and revisions when a script is saved,
 * reverted or loaded anew. Most tests drive a simulated page from scriptedPage(), whose scripts
 * get a new id at each load, so the id in a save tells which page it went to. The reply with a
 * script's source stays the same fifty lines whatever was saved, so typed text that is still there
 * after a load was kept by the frontend. In titles and lists a star marks unsaved text, and in
 * marks() brackets mark a pale breakpoint.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { test } from '../browser.ts';
import { never, type ScriptedPhone } from '../scripted-phone.ts';
import { SourcesDesk, storedData } from './sources-desk.ts';

const fiftyLines = Array.from({ length: 50 }, (_, index) => `line${index + 1}();`).join('\n');

/** A page whose scripts all have the fifty lines; each call loads it anew, with the scripts in that order. */
function scriptedPage(phone: ScriptedPhone): (...names: string[]) => Promise<void> {
  // Shared by the frame and the script ids: the first load gives "a.js-1", the second "a.js-2".
  // Tests that check where a save went count on this.
  let loads = 0;
  // A function, so that each navigation carries the loader id of its own load. The resource tree
  // below is built once, before any load, and keeps "load-0".
  const frame = () => ({
    id: 'main',
    loaderId: `load-${loads}`,
    url: 'http://site.test/',
    mimeType: 'text/html',
  });
  phone.reply('Page.getResourceTree', { result: { frameTree: { frame: frame(), resources: [] } } });
  phone.reply('Debugger.getScriptSource', { result: { scriptSource: fiftyLines } });
  phone.reply('Debugger.setScriptSource', { result: {} });
  return async (...names) => {
    // Events are pushed only after the frontend has enabled the runtime. The old page is then
    // cleared and the frame navigated before the new scripts are announced, so that these count as
    // part of the new page.
    await phone.command('Runtime.enable');
    loads++;
    phone.push({ method: 'Debugger.globalObjectCleared' });
    phone.push({ method: 'Page.frameNavigated', params: { frame: frame() } });
    for (const name of names) {
      const params = {
        scriptId: `${name}-${loads}`,
        url: `http://site.test/${name}`,
        startLine: 0,
        endLine: 50,
      };
      phone.push({ method: 'Debugger.scriptParsed', params });
    }
  };
}

/** Unsaved text at the start of "a.js", whose page has "b.js" as well. */
async function typeInScript(phone: ScriptedPhone, open: () => Promise<Page>) {
  const load = scriptedPage(phone);
  const page = await open();
  const desk = new SourcesDesk(page);
  await load('a.js', 'b.js');
  await desk.openFile('a.js');
  // The caret stands at the start of the file, so the first line becomes "typed();line1();".
  await page.keyboard.insertText('typed();');
  return { load, page, desk };
}

/**
 * Gives the parameters of the newest save, or undefined before the first, which lets a poll simply
 * go on waiting.
 */
const lastSaved = (phone: ScriptedPhone) =>
  phone.received.findLast(({ method }) => method === 'Debugger.setScriptSource')?.params;

test('a script that does not compile keeps its text, and its breakpoints come back with the mended one', async ({
  open,
}) => {
  const page = await open(storedData);
  const desk = new SourcesDesk(page);
  await desk.openFile('app.8f3a.js');
  await desk.lineNumber(1).click();
  await page.locator('.sidebar-pane li', { hasText: 'app.8f3a.js:1' }).waitFor();
  await page.locator('#error-warning-count').click();
  // The console takes the focus when the drawer has come to rest.
  await expect.poll(async () => (await page.locator('.drawer').boundingBox())?.height).toBe(200);
  await desk.editor.focus();
  await page.keyboard.press('Control+Home');
  await page.keyboard.insertText('first(;\n');
  await page.keyboard.press('Control+S');
  await page.getByText(/^LiveEdit compile failed: \w.* at http.*app\.8f3a\.js:\d+:\d+/).waitFor();
  expect([await desk.editor.locator('.cm-line').first().innerText(), await desk.marks()]).toEqual([
    'first(;',
    ['(2)'],
  ]);

  for (const key of ['ArrowLeft', 'ArrowLeft', ')', 'Control+S']) await page.keyboard.press(key);
  await page.getByText('Recompilation and update succeeded.').waitFor();
  await expect.poll(() => desk.marks()).toEqual(['2']);
});

test('a source map that is no JSON leaves the script showing as itself', async ({ phone, open }) => {
  phone.reply('Network.loadResourceForFrontend', {
    result: { statusCode: 200, responseHeaders: {}, content: '<html>' },
  });
  const page = await open(storedData);
  const desk = new SourcesDesk(page);
  await desk.openFile('cart.js:11');
  await desk.lineNumber(11).click();
  await desk.executionLine.filter({ hasText: 'const count' }).waitFor();
  expect([await desk.tabTitles(), await page.getByText('cart.ts').count()]).toEqual([['[cart.js]'], 0]);
});

test('a reload of the page keeps the tabs, the caret and a breakpoint with its condition', async ({
  phone,
  open,
}) => {
  const load = scriptedPage(phone);
  const inBackend = new Map<string, unknown>();
  phone.reply('Debugger.setBreakpointByUrl', ({ params: { url, lineNumber, condition } }) => {
    const breakpointId = `${url}:${lineNumber}`;
    // Like the backend of the bundles, this one outlives a load and refuses a second breakpoint at
    // the same place, even with the same condition.
    if (inBackend.has(breakpointId)) return { error: { code: -32000, message: 'There is one already' } };
    inBackend.set(breakpointId, condition);
    return { result: { breakpointId, locations: [] } };
  });
  phone.reply('Debugger.removeBreakpoint', ({ params }) => {
    inBackend.delete(String(params.breakpointId));
    return { result: {} };
  });
  const page = await open();
  const desk = new SourcesDesk(page);
  await load('a.js', 'b.js', 'c.js');
  for (const query of ['a.js', 'b.js', 'c.js', 'b.js:40']) await desk.openFile(query);
  await desk.choose(desk.lineNumber(38), 'Add Conditional Breakpoint…');
  await page.keyboard.insertText('n > 1');
  await page.keyboard.press('Enter');
  await expect.poll(() => inBackend.size).toBe(1);

  // The scripts come in another order and with a newcomer, so tabs that merely followed the
  // arrival of scripts would end up in the wrong order.
  await load('c.js', 'a.js', 'b.js', 'new.js');
  await page.getByText('new.js', { exact: true }).waitFor();
  await expect.poll(() => desk.tabTitles()).toEqual(['a.js', '[b.js]', 'c.js']);
  await page.getByText('Line 40, Column 1').waitFor();
  await expect.poll(() => desk.marks()).toEqual(['38']);
  await expect.poll(() => [...inBackend]).toEqual([['http://site.test/b.js:37', 'n > 1']]);
});

test('three saves are three revisions, and "revert" brings back what the page had loaded', async ({
  phone,
  open,
}) => {
  const load = scriptedPage(phone);
  const page = await open();
  const desk = new SourcesDesk(page);
  await load('a.js');
  await desk.openFile('a.js');
  // The last round changes two lines before one save, so four edits make three revisions.
  for (const lines of [[1], [2], [20, 21]]) {
    for (const line of lines) {
      await desk.goToLine(line);
      await page.keyboard.insertText('new_');
    }
    await page.keyboard.press('Control+S');
  }
  await desk.choose(desk.editor.locator('.cm-line', { hasText: 'line22' }), 'Local Modifications…');
  const revisions = page.locator('.revision-history-revision:visible');
  expect(await revisions.count()).toBe(3);
  await revisions.first().click();
  // The last part of the class name tells the kind of row, and the last child holds its text
  // without the line numbers before it.
  const rows = await page
    .locator('.revision-history-line')
    .evaluateAll(rows =>
      rows.map(row => `${row.className.split('-').at(-1)} ${row.lastChild!.textContent!.trim()}`),
    );
  expect(rows).toEqual([
    'separator …',
    'removed line20();',
    'added new_line20();',
    'removed line21();',
    'added new_line21();',
    'separator …',
  ]);

  await page
    .locator('.revision-history-file', { hasText: /^a\.js/ })
    .getByText('revert')
    .click();
  await revisions.first().waitFor({ state: 'detached' });
  expect(await desk.editor.innerText()).not.toContain('new_');
  const sent = () => phone.received.findLast(({ method }) => method === 'Debugger.setScriptSource')!.params;
  // Clearing the editor would not be enough: the page still runs the edited script, so the loaded
  // text has to be sent to it, character for character.
  await expect.poll(() => sent().scriptSource).toBe(fiftyLines);
});

test('leaving with unsaved edits asks first, and shows them', async ({ phone, open }) => {
  const load = scriptedPage(phone);
  const page = await open();
  const desk = new SourcesDesk(page);
  await load('a.js', 'b.js');
  await desk.openFile('a.js');
  await page.keyboard.insertText('typed');
  await desk.openFile('b.js');
  await page.locator('#tab-network').click();
  // The wait is set up before the close and awaited after it, so the dialog cannot slip by.
  // Dismissing it keeps the window open, and the tab with the unsaved text has to come forward
  // from behind b.js and the network panel.
  const question = page.waitForEvent('dialog');
  await page.close({ runBeforeUnload: true });
  await (await question).dismiss();
  await expect.poll(() => desk.tabTitles()).toEqual(['[a.js*]', 'b.js']);
});

test('unsaved text outlives a page that loads anew by itself, but not a reload by the user', async ({
  phone,
  open,
}) => {
  const { load, page, desk } = await typeInScript(phone, open);
  await load('a.js', 'b.js');
  await page.locator('.navigator li', { hasText: '*a.js' }).waitFor();
  await expect.poll(() => desk.tabTitles()).toEqual(['[a.js*]']);
  const firstLine = desk.editor.locator('.cm-line').first();
  expect(await firstLine.innerText()).toBe('typed();line1();');
  await page.keyboard.press('Control+S');
  // The save has to carry the id of the second load. With "a.js-1" it would go to a script that
  // has left with the old page.
  await expect
    .poll(() => lastSaved(phone))
    .toMatchObject({ scriptId: 'a.js-2', scriptSource: `typed();${fiftyLines}` });

  await page.keyboard.insertText('gone();');
  await expect.poll(() => desk.tabTitles()).toEqual(['[a.js*]']);
  // The handler has to be in place before F5, because the question about the unsaved text holds up
  // the reload until it is answered.
  page.once('dialog', question => question.accept());
  await page.keyboard.press('F5');
  await phone.command('Page.reload');
  await load('a.js');
  // Neither the unsaved "gone();" nor the saved "typed();" is left: the line has to begin with the
  // text that the new page delivers.
  await firstLine.getByText(/^line1/).waitFor();
});

test('a breakpoint on a line that was saved into the page, and is still in the editor, outlasts a load', async ({
  phone,
  open,
}) => {
  phone.reply('Debugger.setBreakpointByUrl', ({ params: { url, lineNumber } }) => ({
    result: { breakpointId: `${url}:${lineNumber}`, locations: [] },
  }));
  const { load, page, desk } = await typeInScript(phone, open);
  await page.keyboard.press('Enter');
  await page.keyboard.press('Control+S');
  await phone.command('Debugger.setScriptSource');
  await desk.lineNumber(1).click();
  await desk.lineNumber(3).click();
  await expect.poll(() => desk.marks()).toEqual(['1', '3']);
  // The unsaved edit is what keeps the editor's text over the load. The new page runs the bare
  // fifty lines, so both marks turn pale until the next save puts the text into it.
  await page.keyboard.insertText('more();');
  await load('a.js');
  await page.locator('.navigator li', { hasText: '*a.js' }).waitFor();
  await expect.poll(() => desk.marks()).toEqual(['(1)', '(3)']);
  await page.keyboard.press('Control+S');
  await expect.poll(() => desk.marks()).toEqual(['1', '3']);
  const stored = await page.evaluate(() => JSON.parse(localStorage.breakpoints));
  expect(stored.map((item: { lineNumber: number }) => item.lineNumber)).toEqual([0, 2]);
});

test('who opens a file by name finds the unsaved text that its tab has kept over a load', async ({
  phone,
  open,
}) => {
  const { load, page, desk } = await typeInScript(phone, open);
  await desk.openFile('b.js');
  await load('a.js', 'b.js');
  await page.locator('.navigator li', { hasText: 'b.js' }).waitFor();
  await desk.openFile('a.js');
  await desk.editor.getByText('typed();line1();').waitFor();
  // Sorting leaves the order of the tabs out of the test. What counts is that a.js has one tab,
  // the selected one, and not a second with fresh text.
  await expect.poll(async () => (await desk.tabTitles()).toSorted()).toEqual(['[a.js*]', 'b.js']);
});

test('what is saved while the page loads anew goes to the new page', async ({ phone, open }) => {
  const { load, page, desk } = await typeInScript(phone, open);
  // A load without names leaves the page with no script at all, so the save below has nowhere to
  // go until a.js is announced by hand.
  await load();
  await page.locator('.navigator li', { hasText: 'a.js' }).waitFor({ state: 'detached' });
  // No other program has changed the file.
  const questions: string[] = [];
  // An open dialog would block the page, so the handler accepts each one and keeps its message.
  // The list has to be empty at the end.
  page.on('dialog', question => {
    questions.push(question.message());
    void question.accept();
  });
  await page.keyboard.press('Control+S');
  const params = { scriptId: 'a.js-2', url: 'http://site.test/a.js', startLine: 0, endLine: 50 };
  phone.push({ method: 'Debugger.scriptParsed', params });
  await page.locator('.navigator li', { hasText: 'a.js' }).waitFor();
  await expect
    .poll(() => lastSaved(phone))
    .toMatchObject({ scriptId: 'a.js-2', scriptSource: `typed();${fiftyLines}` });
  await expect.poll(() => desk.tabTitles()).toEqual(['[a.js*]']);
  expect(questions).toEqual([]);
});

test('unsaved text does not stay with a page that has gone again before its file was there', async ({
  phone,
  open,
}) => {
  const { load, page } = await typeInScript(phone, open);
  const answers: (() => void)[] = [];
  // This takes the place of the reply from scriptedPage(). Each request for a source now stays
  // open until the test answers it, so a page can leave before its file is there.
  phone.reply(
    'Debugger.getScriptSource',
    () => new Promise(resolve => answers.push(() => resolve({ result: { scriptSource: fiftyLines } }))),
  );
  for (const count of [1, 2]) {
    await load('a.js');
    // Waiting for the request of each load makes sure that the first page has asked for its text
    // before the second replaces it.
    await expect.poll(() => answers.length).toBe(count);
  }
  // The oldest request is answered first, so the source of the page that has gone arrives too. The
  // unsaved text must still end up with "a.js-3".
  for (const answer of answers) answer();
  await page.locator('.navigator li', { hasText: '*a.js' }).waitFor();
  await page.keyboard.press('Control+S');
  await expect
    .poll(() => lastSaved(phone))
    .toMatchObject({ scriptId: 'a.js-3', scriptSource: `typed();${fiftyLines}` });
});

test.for([
  { name: 'main.css', method: 'CSS.setStyleSheetText', id: 'styleSheetId', answer: never },
  {
    name: 'app.8f3a.js',
    method: 'Debugger.setScriptSource',
    id: 'scriptId',
    answer: () => ({ error: { code: -32000, message: 'Not any more' } }),
  },
])(
  'a save of $name that the leaving page does not take goes to the next one, and no further',
  async ({ name, method, id, answer }, { phone, open }) => {
    const saved = new Map<unknown, unknown>();
    // The two methods name the id and the text differently, hence the id from the table and the
    // fallback for the text. As the map is keyed by id, its size counts the pages that were sent a
    // save, and only the first of them gets the unwelcome answer.
    phone.reply(method, ({ params }) => {
      saved.set(params[id], params.text ?? params.scriptSource);
      return saved.size === 1 ? answer() : { result: {} };
    });
    const page = await open(storedData);
    const desk = new SourcesDesk(page);
    // The reload is handed straight to the first session of the phone and not asked for through
    // the frontend, which therefore meets a page that loads by itself.
    const loadAnew = () => phone.answer([...phone.sessions][0], { id: 0, method: 'Page.reload', params: {} });
    await desk.openFile(name);
    await page.keyboard.insertText('/*typed*/');
    await page.keyboard.press('Control+S');
    await expect.poll(() => saved.size).toBe(1);

    await loadAnew();
    // A map keeps the order of insertion, so entry 1 is the save that reached the second page.
    await expect.poll(() => [...saved.values()][1]).toMatch(/^\/\*typed/);
    const typed = desk.editor.getByText('/*typed*/');
    await typed.waitFor();

    await loadAnew();
    await typed.waitFor({ state: 'detached' });
    // The second page took the save, so the third load shows its own text and no third id is sent
    // anything.
    expect(saved.size).toBe(2);
  },
);

test('a word that is dragged from the source into the console stays in the source', async ({
  phone,
  open,
}) => {
  const load = scriptedPage(phone);
  const page = await open();
  const desk = new SourcesDesk(page);
  await load('a.js');
  await desk.openFile('a.js');
  await page.keyboard.press('Escape');
  await page.locator('#console-prompt:focus').waitFor();
  // While the drawer is still growing, the editor changes its size, so the pointer work below
  // waits for the final height.
  await expect.poll(async () => (await page.locator('.drawer').boundingBox())?.height).toBe(200);
  const line = desk.editor.locator('.cm-line').first();
  // The double click selects the word "line1". Pressing the button again inside the selection is
  // what can begin a drag.
  await line.dblclick({ position: { x: 10, y: 8 } });
  await line.hover({ position: { x: 10, y: 8 } });
  await page.mouse.down();
  // The browser takes it for a drag, and no selection, only where the pointer begins to move slowly.
  await line.hover({ position: { x: 14, y: 8 } });
  await page.locator('#console-prompt').hover();
  await page.mouse.up();
  await expect.poll(() => page.locator('#console-prompt').innerText()).toContain('line1');
  // The drop has to copy and not move: the line is whole, and the title has no star, so the file
  // counts as unedited.
  expect([await line.innerText(), await desk.tabTitles()]).toEqual(['line1();', ['[a.js]']]);
});
