/*
 * Checks where keys land when a pause, a dialog, a find bar or a change of panel moves the focus
 * while somebody is typing. The scripted phone plays the backend: `pause` announces a script and
 * stops in it, which brings that file to the front in the middle of a test. Afterwards the tests
 * read the focused element, the editor's text, localStorage or the commands that the phone has
 * received, to see that no key went astray. Keys are mostly sent without a click before them,
 * since a click would itself set the focus under test.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { test } from '../browser.ts';
import type { ScriptedPhone } from '../scripted-phone.ts';
import { SourcesDesk, storedData } from './sources-desk.ts';

const code = 'one();\ntwo();';

/** The page runs into a breakpoint, in a script that nobody has opened. */
async function pause(page: Page, phone: ScriptedPhone): Promise<void> {
  const url = 'http://shop.test/timer.js';
  phone.push({ method: 'Debugger.scriptParsed', params: { scriptId: 'timer', url, endLine: 2 } });
  // The reply has to stand before the pause is pushed, because showing the paused file needs its
  // source.
  phone.reply('Debugger.getScriptSource', { result: { scriptSource: code } });
  // Lines count from zero here, so 1 is the second line of `code`, the `two` that is awaited
  // below.
  const callFrames = [{ callFrameId: '1', functionName: '', location: { scriptId: 'timer', lineNumber: 1 } }];
  phone.push({ method: 'Debugger.paused', params: { callFrames, reason: 'assert' } });
  await page.getByText('Paused on assertion.').waitFor();
  await new SourcesDesk(page).executionLine.getByText('two').waitFor();
}

/**
 * The anchored pattern takes the whole title. A plain string would match a part of it in any case,
 * so `Sources` would also match `Resources`.
 */
const showPanel = (page: Page, name: string) =>
  page.locator('.tabbed-pane-header-tab', { hasText: new RegExp(`^${name}$`) }).click();

/**
 * Ends with the field for the condition open, ready for typing.
 */
const conditional = async (page: Page, file: string) => {
  const desk = new SourcesDesk(page);
  await desk.openFile(file);
  await desk.choose(desk.lineNumber(1), 'Add Conditional Breakpoint');
};

/**
 * Ends while the name of the new snippet is being edited; a caller presses Enter to get on to its
 * text.
 */
const newSnippet = async (page: Page) => {
  await showPanel(page, 'Sources');
  await page.locator('#tab-snippets').click();
  await new SourcesDesk(page).choose(page.locator('.navigator:visible'), 'New');
};

/** What has the focus: the text of a field, or the name of something else. */
const focused = (page: Page) =>
  page.evaluate(() => {
    const element = document.activeElement!;
    const isText = element.matches('input, [contenteditable]');
    // An editable element that is no input has no `value`, so its text is taken; an empty input
    // falls through to its empty text as well.
    return isText ? (element as HTMLInputElement).value || element.textContent : element.className;
  });

/**
 * What `focused` returns when the panel itself has the focus, and no text in it.
 */
const sources = 'panel sources visible';

// Each row holds a name, the way into a field, and what has the focus at the end. `count` means
// that the field has kept the keys across the pause, `cou` before it and `nt` after it. `sources`
// means that the focus has moved to the panel, where `nt` must change nothing.
test.for<[string, (page: Page) => Promise<unknown>, string]>([
  ['the console in the drawer', page => page.keyboard.press('Escape'), 'count'],
  ['the console panel', page => showPanel(page, 'Console'), sources],
  ["the traffic's filter", page => page.getByTitle('Filter', { exact: true }).click(), sources],
  ['a watch', page => showPanel(page, 'Sources').then(() => page.getByTitle('Add watch').click()), 'count'],
  [
    'a find bar',
    page => new SourcesDesk(page).openFile('cart.ts').then(() => page.keyboard.press('Control+F')),
    'count',
  ],
  ['a snippet', page => newSnippet(page).then(() => page.keyboard.press('Enter')), sources],
  ["a snippet's name", newSnippet, 'count'],
  ['the condition of a breakpoint', page => conditional(page, 'cart.ts'), sources],
])(
  'a pause takes nothing that is typed in %s anywhere else',
  async ([, openField, expected], { phone, open }) => {
    const page = await open(storedData);
    await page.locator('.network-item').first().waitFor();
    await openField(page);
    await page.keyboard.type('cou');
    expect(await focused(page)).toBe('cou');
    const stored = () => page.evaluate(() => JSON.stringify(localStorage));
    // The typed text must not be in storage yet, or the same search after the pause would prove
    // nothing.
    expect(await stored()).not.toContain('cou');

    await pause(page, phone);
    await page.keyboard.type('nt');
    expect(await focused(page)).toBe(expected);
    // The paused script has to be shown unchanged: a stray `nt` would make its text differ from
    // `code`.
    expect(await new SourcesDesk(page).editor.innerText()).toBe(code);
    // Finds a stored string that begins with `cou`, also behind escaped quotes: `"\"cou` matches,
    // as only signs stand between the first quote and the word, while `"discount` does not.
    expect(await stored()).not.toMatch(/"\W*cou/);
    expect(phone.received.filter(({ params }) => JSON.stringify(params).includes('"cou'))).toEqual([]);
  },
);

test('who is in a text goes on in it by keys after a step into another file, and after a load of the page', async ({
  phone,
  open,
}) => {
  const page = await open(storedData);
  const desk = new SourcesDesk(page);
  await desk.openFile('cart.js');
  // The script that the step will lead into is announced ahead, so that the later pause can refer
  // to its id.
  phone.push({ method: 'Debugger.scriptParsed', params: { scriptId: 'next', url: '', endLine: 2 } });
  await pause(page, phone);
  await desk.editor.click();
  phone.reply('Debugger.stepOver', () => {
    const callFrames = [
      { callFrameId: '1', functionName: '', location: { scriptId: 'next', lineNumber: 0 } },
    ];
    phone.push({ method: 'Debugger.resumed' });
    phone.push({ method: 'Debugger.paused', params: { callFrames, reason: 'other' } });
    return { result: {} };
  });
  await page.keyboard.press('F10');
  await desk.executionLine.getByText('one').waitFor();
  await page.keyboard.press('ArrowDown');
  await page.getByText('Line 2, Column 1').waitFor();

  await desk.openFile('cart.js');
  // The class marks the editor from before the load. The wait below excludes it, so the old
  // editor, still focused for a moment, cannot satisfy the test.
  await desk.editor.evaluate(editor => editor.classList.add('before-load'));
  await page.keyboard.press('F5');
  await page.locator('.cm-content:not(.before-load):focus').waitFor();
});

test('after Esc in the find bar the keys go to the file that a pause has brought meanwhile', async ({
  phone,
  open,
}) => {
  const page = await open(storedData);
  const desk = new SourcesDesk(page);
  await desk.openFile('cart.ts');
  await desk.editor.click();
  await page.keyboard.press('Control+F');
  await page.keyboard.type('cou');
  // The pause changes the file while the find bar still has the focus, so Esc has to lead to the
  // new file and not to the one searched.
  await pause(page, phone);
  await page.keyboard.press('Escape');
  expect(await desk.editor.evaluate(editor => editor === document.activeElement)).toBe(true);
});

test('the first run of a snippet opens the console beside the snippet, which keeps the keys', async ({
  open,
}) => {
  const page = await open(storedData);
  await page.locator('.network-item').first().waitFor();
  await newSnippet(page);
  await page.keyboard.press('Enter');
  await page.keyboard.type('one();');
  await page.keyboard.press('Control+Enter');
  // Typed straight after the run, with no wait, so that these keys may fall into the time in which
  // the drawer opens.
  await page.keyboard.type('two();');
  // Once the drawer has reached its height, `three();` checks the keys again with the console in
  // place.
  await expect.poll(async () => (await page.locator('.drawer').boundingBox())?.height).toBe(200);
  await page.keyboard.type('three();');
  expect(await focused(page)).toBe('one();two();three();');
});

test('a half-typed watch keeps the next keys out of the file after a dialog or the find bar was given up', async ({
  open,
}) => {
  const page = await open(storedData);
  const desk = new SourcesDesk(page);
  await desk.openFile('cart.js');
  const text = await desk.editor.innerText();
  await desk.editor.click();
  await page.getByTitle('Add watch').click();
  await page.keyboard.type('cou');
  for (const key of ['Control+G', 'Control+P', 'F1']) {
    await page.keyboard.press(key);
    // The dialog must have the focus before Esc is pressed, or that key could reach the watch and
    // end its editing.
    await page.locator('.dialog, .help-window-outer').locator(':focus').waitFor();
    await page.keyboard.press('Escape');
    expect(await focused(page)).toBe('cou');
  }
  await page.keyboard.press('Control+F');
  await page.getByPlaceholder('Find').and(page.locator(':focus')).waitFor();
  await page.keyboard.press('Escape');
  await page.keyboard.type('nt');
  // In the file, `nt` and one Backspace would leave an `n` behind, so the keys could not cancel
  // each other out unseen.
  await page.keyboard.press('Backspace');
  expect(await desk.editor.innerText()).toBe(text);
});

test('keys that lead to another panel and back lead back to the file tree, not into the file', async ({
  open,
}) => {
  const page = await open(storedData);
  const desk = new SourcesDesk(page);
  await desk.openFile('cart.js');
  const text = await desk.editor.innerText();
  await page.locator('.navigator:visible li.selected').click();
  await page.keyboard.press('Control+]');
  // Going back before the panel is hidden would not test a return to it.
  await page.locator('.panel.sources').waitFor({ state: 'hidden' });
  await page.keyboard.press('Control+[');
  await page.locator('.navigator:focus').waitFor();
  await page.keyboard.press('x');
  expect(await desk.editor.innerText()).toBe(text);
});

test.for(['Control+P', 'Control+Shift+F'])(
  'what is typed in the console does not go on in an open file after %s and Esc',
  async (key, { open }) => {
    const page = await open(storedData);
    const desk = new SourcesDesk(page);
    await desk.openFile('cart.js');
    const text = await desk.editor.innerText();
    await showPanel(page, 'Console');
    await page.locator('#console-prompt').click();
    await page.keyboard.type('cou');
    await page.keyboard.press(key);
    // One shortcut opens a dialog and the other a field in the drawer; whichever it is needs the
    // focus before Esc.
    await page.locator('.dialog input:focus, .drawer input:focus').waitFor();
    await page.keyboard.press('Escape');
    await page.locator('.panel.sources:focus').waitFor();
    // In the file, `n` and Backspace would cancel out, but Enter would still leave a line break
    // for the comparison to find.
    for (const next of ['n', 'Backspace', 'Enter']) await page.keyboard.press(next);
    expect(await desk.editor.innerText()).toBe(text);
  },
);

test.for(['Control+P', 'Control+Shift+F'])(
  'a key behind %s and Esc does not go on in an open file, also when the panel comes after them',
  async (key, { open }) => {
    const page = await open(storedData);
    const desk = new SourcesDesk(page);
    await desk.openFile('cart.js');
    const text = await desk.editor.innerText();
    await showPanel(page, 'Network');
    let release = () => {};
    // A promise runs its executor at once, so `release` already is the resolver when it is called
    // below.
    const released = new Promise<void>(resolve => (release = resolve));
    // Holds back the code of the sources panel until `release` is called. The route has to be set
    // before the reload that requests it.
    await page.route('**/sources-panel-*.js', route => released.then(() => route.continue()));
    await page.reload();
    await page.locator('.panel.network.visible').waitFor();
    // All three keys are pressed while the panel's code is held back, so the front-end has to
    // remember where they were meant to go.
    for (const next of [key, 'Escape', 'x']) await page.keyboard.press(next);
    release();
    await page.locator('.panel.sources:focus').waitFor();
    expect(await desk.editor.innerText()).toBe(text);
  },
);
