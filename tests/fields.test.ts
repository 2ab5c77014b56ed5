/*
 * Drives the front-end in a browser page against a scripted phone, and checks that a field
 * somebody is typing in loses neither its text nor its keys when the focus wanders or the page
 * loads anew. The table of fields pairs a name with a function that opens that field, so that one
 * scenario can run over many of them. What is on screen is read from the element that has the
 * focus; what was sent is read from the messages the phone has received. Checks that nothing was
 * sent come after a later step has been answered, since an earlier look could miss a message on
 * its way.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { test } from './browser.ts';
import type { ScriptedPhone } from './scripted-phone.ts';
import { SourcesDesk, storedData } from './sources/sources-desk.ts';
import { Resources } from './storage/resources.ts';

/**
 * The text is matched as a substring, so the open-ended '<header' fits whatever attributes follow
 * the tag's name.
 */
const nodeRow = (page: Page, markup: string) =>
  page.locator('#elements-content li', { hasText: markup }).first();

/** At the bracket, where no link is. */
async function selectHeader(page: Page): Promise<void> {
  // A row can be clicked only while its panel is showing, and a test may come here from another
  // one.
  await page.locator('#tab-elements').click();
  await nodeRow(page, '<header').click({ position: { x: 18, y: 8 } });
  // Until its rules have come, those of the body are there, and open no field.
  await page
    .locator('.styles-pane .selector', { hasText: /^header$/ })
    .first()
    .waitFor();
}

/**
 * Makes a road that starts from the selected header, in the shape that the table of fields needs:
 * a function of the page alone.
 */
const atHeader = (open: (page: Page) => Promise<void>) => async (page: Page) => {
  await selectHeader(page);
  await open(page);
};

/** A plain field, as long as the code view's code has not come. */
const markupEditor = (page: Page) => page.locator('.elements-tree-editor').getByRole('textbox');

/**
 * Needs a selected node whose tree has the keys. It waits for the text box, or the first letters
 * typed next would go to the tree.
 */
async function editAsHTML(page: Page): Promise<void> {
  await page.keyboard.press('F2');
  await markupEditor(page).waitFor();
}

/**
 * The text of the field that has the focus; '' when no field has it. Without line breaks: until the code view has been
 * fetched, a plain field does its work, and only that one has them in its text.
 */
const typed = (page: Page) =>
  page.evaluate(() => {
    // Inputs and text areas hold their text in their value, other editable elements in their
    // content. Anything else gives false or undefined here, which the last line turns into ''.
    const element = document.activeElement;
    const isField = element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
    const text = isField ? element.value : element?.matches('[contenteditable]') && element.textContent;
    return (text || '').replaceAll('\n', '');
  });

/** What a browser reports when another of its windows comes to the front, and then this one again. */
const lookAtAnotherWindow = (page: Page) =>
  page.evaluate(() => {
    // Kept before the first event goes out, because a listener may move the focus. The events only
    // report: they don't take the focus away themselves, so keys pressed afterwards still reach
    // the field if it has stayed open.
    const field = document.activeElement!;
    // As in a browser, focusin and focusout bubble while focus and blur don't: 'focusout' gives
    // true, 'focus' and 'blur' give false.
    const report = (type: string, target: EventTarget = field) =>
      target.dispatchEvent(new FocusEvent(type, { bubbles: type.startsWith('focus') && type !== 'focus' }));
    // A browser reports the change of an edited input before its blur, so this comes first.
    if (field instanceof HTMLInputElement) field.dispatchEvent(new Event('change', { bubbles: true }));
    for (const type of ['blur', 'focusout']) report(type);
    for (const type of ['blur', 'focus']) report(type, window);
    for (const type of ['focus', 'focusin']) report(type);
  });

/**
 * The first two patterns are tied to the start of the method's name. The last may match anywhere
 * in the name or the parameters, so half-typed text is found whichever command carries it.
 */
const changes = ({ received }: Pick<ScriptedPhone, 'received'>) =>
  received.filter(({ method, params }) =>
    /^DOM\.(set|remove)|^DOMStorage\.(set|remove)|half/.test(`${method} ${JSON.stringify(params)}`),
  );

/** Each with the road to it. */
const fields: [string, (page: Page) => Promise<unknown>][] = [
  ['an attribute', atHeader(page => page.keyboard.press('Enter'))],
  ['markup', atHeader(editAsHTML)],
  ['a selector', atHeader(page => page.locator('.styles-pane .simple-selector').first().click())],
  [
    'the box model',
    // The header's, not the body's.
    atHeader(page => page.locator('.metrics .padding > .top', { hasText: '8' }).dblclick()),
  ],
  [
    'a condition',
    async page => {
      const desk = new SourcesDesk(page);
      await desk.openFile('cart.ts');
      await desk.choose(desk.lineNumber(1), 'Add Conditional Breakpoint');
    },
  ],
  [
    'a stored value',
    async page => {
      const panel = await Resources.open(page);
      await panel.choose('Local Storage', 'shop.test');
      await panel.view.locator('tr.revealed td').nth(1).dblclick();
    },
  ],
];

// The letters make 'half' only if the field kept both its focus and its caret: 'hal' and 'fx' give
// 'halfx', and Backspace takes the x. Had the return selected the text, 'fx' would have replaced
// it.
test.for(fields)(
  '%s that is half typed waits for the user to come back, and nobody stores it when the page navigates',
  async ([, openField], { phone, open }) => {
    const page = await open(storedData);
    await openField(page);
    await page.keyboard.type('hal');
    await lookAtAnotherWindow(page);
    await page.keyboard.type('fx');
    await page.keyboard.press('Backspace');
    expect(await typed(page)).toContain('half');

    await page.keyboard.press('F5');
    await expect.poll(() => typed(page)).toBe('');
    // With the field gone, these go to whatever has the focus now, where Delete or Enter could
    // change a node.
    for (const key of ['x', 'h', 'Backspace', 'Delete', 'Enter']) await page.keyboard.press(key);
    // Whatever the keys have sent has come before its answer.
    await selectHeader(page);
    expect(changes(phone)).toEqual([]);
  },
);

// The satisfies clause gives the added rows the type of the table, so that their functions know
// what a page is.
test.for([
  ...fields,
  [
    "a snippet's name",
    async page => {
      await page.locator('#tab-sources').click();
      await page.locator('#tab-snippets').click();
      await new SourcesDesk(page).choose(page.locator('.navigator:visible'), 'New');
    },
  ],
  [
    'a watch',
    async page => {
      await new SourcesDesk(page).openFile('cart.ts');
      await page.getByTitle('Add watch').click();
    },
  ],
] satisfies typeof fields)(
  '%s that is half typed stays open below the drawer; when a click there has ended it, the next keys go to nobody',
  async ([, openField], { phone, open }) => {
    const page = await open(storedData);
    const prompt = page.locator('.drawer #console-prompt');
    const leaveDrawer = async () => {
      await page.keyboard.press('Escape');
      await prompt.waitFor({ state: 'hidden' });
    };
    await openField(page);
    await page.keyboard.type('half');
    await page.keyboard.press('Control+`');
    await prompt.and(page.locator(':focus')).waitFor();
    await leaveDrawer();
    await page.keyboard.press('Backspace');
    // Backspace must have reached the field again: 'half' becomes 'hal', and an f still standing
    // after it fails the match.
    expect(await typed(page)).toMatch(/hal(?!f)/);

    // A handle on the element itself, since the prompt is about to become the active one.
    const field = await page.evaluateHandle(() => document.activeElement as HTMLElement);
    await page.keyboard.press('Control+`');
    await prompt.and(page.locator(':focus')).waitFor();
    await field.evaluate(element => element.focus());
    await prompt.click();
    // An element can outlast its editing, so being in the document is not enough.
    const isOpen = () => field.evaluate(element => element.isConnected && element.isContentEditable);
    const texts = () => page.locator('.panel.visible .cm-content').allInnerTexts();
    // Ending the field by a click may rightly store its text. Only messages after this count are
    // held against the keys, and the code view's text is kept to show whether they typed there.
    const [textsBefore, sentBefore] = [await texts(), phone.received.length];
    await leaveDrawer();
    // A field that the click left open may take the keys, so there is nothing more to check.
    if (await isOpen()) return;
    for (const key of ['Backspace', 'Delete', 'Enter']) await page.keyboard.press(key);
    // Whatever the keys have sent has come before its answer.
    await page.keyboard.press('F5');
    await phone.command('Page.reload');
    // The file closes with the old page, and opens again with the new one.
    await expect.poll(texts).toEqual(textsBefore);
    expect(changes({ received: phone.received.slice(sentBefore) })).toEqual([]);
  },
);

test('Edit as HTML stays open while the user searches, logs and looks elsewhere; a reload loses no word of it', async ({
  phone,
  open,
}) => {
  const page = await open(storedData);
  await selectHeader(page);
  await editAsHTML(page);
  // The caret stands at the start, so the text becomes 'half <header' and so on.
  await page.keyboard.type('half ');
  const markup = await typed(page);
  expect(markup).toMatch(/^half <header/);

  await markupEditor(page).click({ button: 'right' });
  expect(await page.locator('.soft-context-menu').count()).toBe(0);
  await page.keyboard.press('Control+F');
  await page.keyboard.type('footer');
  await page.keyboard.press('Enter');
  await page.locator('.highlighted-search-result').first().waitFor();
  await page.keyboard.press('Escape');
  // This reads the focused field, so it checks that Escape gave the focus back as well as that the
  // text is whole.
  expect(await typed(page)).toBe(markup);

  await page.getByTitle('Show console.').click();
  await page.locator('.drawer .console-view').waitFor();
  await page.getByTitle('Hide drawer.').click();
  await page.locator('#tab-network').click();
  await page.locator('#tab-elements').click();
  await expect.poll(() => typed(page)).toBe(markup);

  await page.keyboard.press('F5');
  await expect.poll(() => typed(page)).toBe('');
  // The first look shows that the text outlived the reload, the second that leaving it untouched
  // neither drops nor sends it.
  for (let look = 0; look < 2; look++) {
    await selectHeader(page);
    await editAsHTML(page);
    expect(await typed(page)).toBe(markup);
    // Nobody has typed it again.
    await nodeRow(page, '<main').click({ position: { x: 18, y: 8 } });
    await markupEditor(page).waitFor({ state: 'detached' });
  }
  expect(changes(phone)).toEqual([]);
  await selectHeader(page);
  await editAsHTML(page);
  // Only this sends the text, and the check just before shows that nothing was sent earlier.
  await page.keyboard.press('Control+Enter');
  expect((await phone.command('DOM.setOuterHTML')).params.outerHTML).toMatch(/^half <header/);
});

test.for([
  ['Control+]', 'Control+['],
  ['Control+F Control+F', 'Escape'],
])(
  'whoever was typing beside the tree deletes no node after %s and %s',
  async ([there, back], { phone, open }) => {
    const page = await open(storedData);
    for (const openField of [
      () => page.locator('.styles-pane .simple-selector').first().click(),
      () => page.keyboard.press('Enter'),
    ]) {
      await selectHeader(page);
      await openField();
      await page.keyboard.type('x');
      for (const key of there.split(' ')) await page.keyboard.press(key);
      // Either sign will do: another panel has been selected, or the find bar's input has the
      // focus.
      await page.locator('#tab-elements:not(.selected), .panel.elements input:focus').waitFor();
      await page.keyboard.press(back);
      await page.locator('#tab-elements.selected').waitFor();
      for (const key of ['h', 'Backspace', 'Delete']) await page.keyboard.press(key);
    }
    await selectHeader(page);
    // Narrower than the check for changes, because leaving a field may store the typed 'x'. Calls
    // of a function count too, since a key can act on a node through one.
    expect(phone.received.filter(({ method }) => /^DOM\.remove|callFunctionOn/.test(method))).toEqual([]);
  },
);

test.for<[string, string, (page: Page) => Promise<unknown>]>([
  ['the settings are', 'F1', page => page.keyboard.press('Enter')],
  ['the find bar is', 'Control+F', editAsHTML],
])(
  'whoever was typing deletes no node when the page loads anew while %s over the field',
  async ([, key, openField], { phone, open }) => {
    const page = await open(storedData);
    await selectHeader(page);
    await openField(page);
    await page.keyboard.type('half');
    // Taken before the key moves the focus to what opens over the field.
    const field = await page.evaluateHandle(() => document.activeElement!);
    await page.keyboard.press(key);
    // The phone is handed the command directly, so no key press disturbs what lies over the field.
    await phone.answer([...phone.sessions][0], { id: 0, method: 'Page.reload', params: {} });
    // An element that has left the document counts as hidden too, so this ends when the old tree
    // goes.
    await field.waitForElementState('hidden');
    await nodeRow(page, '<header').waitFor();
    await page.keyboard.press('Escape');
    for (const next of ['Backspace', 'Delete']) await page.keyboard.press(next);
    await selectHeader(page);
    expect(changes(phone)).toEqual([]);
  },
);

// 'ca' and 'rt' join to 'cart' only if the focus comes back with the caret at the end; a selected
// text would leave 'rt'.
test('a field that stays open has the focus again when keys lead back to its panel', async ({ open }) => {
  const page = await open(storedData);
  await page.locator('#tab-network').click();
  await page.getByTitle('Filter', { exact: true }).click();
  await page.keyboard.type('ca');
  await page.keyboard.press('Control+]');
  await page.keyboard.press('Control+[');
  await page.keyboard.type('rt');
  expect(await typed(page)).toBe('cart');

  // Keys in the list beside it could remove a recording.
  await page.locator('#tab-profiles').click();
  const choice = page.getByRole('radio', { name: 'Take Heap Snapshot' });
  await choice.click();
  await page.keyboard.press('Control+]');
  await page.keyboard.press('Control+[');
  await choice.and(page.locator(':focus')).waitFor();
});
