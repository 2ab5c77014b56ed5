/*
 * Edits the styles of one product in the Styles pane and checks the pane, the text of the sheet in
 * Sources and the links between them. ProductStyles selects the product and finds rules, rows and
 * fields by their text; its locators search the document anew at each use, so they survive a
 * rebuild of the pane. Where the order of replies and user actions matters, a test wraps the
 * phone's answer method, holds a mouse button down or waits for a certain command before it goes
 * on.
 */
import { setTimeout } from 'node:timers/promises';
import type { Locator, Page } from 'playwright';
import { describe, expect, onTestFinished } from 'vitest';
import { mainStyles } from '../../phone/recording/home-page/styles.ts';
import { test } from '../browser.ts';
import { never } from '../scripted-phone.ts';

/** The Styles pane for the shop's first product, `li.card.sale`. */
class ProductStyles {
  readonly pane: Locator;

  /**
   * Private, so that an instance comes from open, which has waited for the product's rules.
   */
  private constructor(readonly page: Page) {
    this.pane = page.locator('.styles-pane');
  }

  /**
   * Opens the tree from the outside in and ends with the product selected. The wait for its rule
   * matters, because the pane may still show the styles of an outer element after the last click.
   */
  static async open(page: Page): Promise<ProductStyles> {
    await page.locator('#tab-elements').click();
    for (const tag of ['<main>', '<ul id="products">', '<li class="card sale">']) {
      const row = page.locator('#elements-content li').filter({ hasText: tag }).first();
      await row.click({ position: { x: 500, y: 8 } });
      await page.keyboard.press('ArrowRight');
    }
    const styles = new ProductStyles(page);
    await styles.rule('.card.sale').waitFor();
    return styles;
  }

  /** The first with that selector. */
  rule(selector: string): Locator {
    // The exact match keeps ".card" from finding ".card.sale" as well.
    const has = this.page.locator('.selector').getByText(selector, { exact: true });
    return this.pane.locator('.styles-section').filter({ has }).first();
  }

  row(selector: string, name: string): Locator {
    const has = this.page.locator('.gravik-css-property').getByText(name, { exact: true });
    // Takes the direct children of the list; li elements nested deeper do not count as rows of the
    // rule.
    return this.rule(selector).locator('.properties > li').filter({ has });
  }

  /**
   * A rule inside a media query has two such links, first that of the query and then its own,
   * hence the last. The result looks like "main.css:12".
   */
  origin(selector: string): Promise<string | null> {
    return this.rule(selector).locator('[data-uncopyable]').last().getAttribute('data-uncopyable');
  }

  /** Types into the field that the last key has opened, or is about to. */
  async fill(field: 'name' | 'value', text: string): Promise<void> {
    // Keys typed before the field has the focus would go elsewhere. An empty text is useful too:
    // it types nothing but still waits for the field.
    await this.pane.locator(`${field === 'name' ? '.gravik-css-property' : '.value'}:focus`).waitFor();
    await this.page.keyboard.type(text);
  }
}

const lineOf = (text: string) => mainStyles.slice(0, mainStyles.indexOf(text)).split('\n').length;
/**
 * Asks for the computed style, so it does not matter which class strikes the row out. The property
 * is not inherited, so the line must be set on the row itself.
 */
const isStruckOut = (row: Locator) =>
  row.evaluate(element => getComputedStyle(element).textDecorationLine === 'line-through');

describe('the Styles pane', () => {
  test('shows the cascade of a product, its computed style, and the rule of a forced state', async ({
    open,
  }) => {
    const page = await open('scrutor.html?page=2');
    const styles = await ProductStyles.open(page);
    const outline = await styles.pane.locator('.selector, .sidebar-separator').allTextContents();
    // The two ".card" entries are separate rules, the first of them from the media query.
    expect(outline.slice(0, 4)).toEqual(['#products > li', '.card.sale', '.card', '.card']);
    expect(outline).toEqual(expect.arrayContaining(['Pseudo ::before element', 'Inherited from body']));
    expect(await isStruckOut(styles.row('.card.sale', 'border-radius'))).toBe(true);
    expect(await isStruckOut(styles.row('.card.sale', 'background-color'))).toBe(false);

    await page.getByTitle('Toggle Element State').click();
    await page.getByLabel(':hover').check();
    await styles.rule('.card:hover').waitFor();

    await page.locator('.elements-sidebar').getByText('Computed', { exact: true }).click();
    await page.locator('.computed-style').getByText('background-color').click();
    const trace = page.locator('.computed-style .children.expanded > li');
    // The declarations behind the computed colour, with the winner first.
    expect(await trace.allTextContents()).toEqual(['.card.sale - rgb(255, 248, 235) ', '.card - white ']);
  });

  test('takes a step, a colour and a switch to the file in Sources, and what is typed there back', async ({
    open,
  }) => {
    const page = await open('scrutor.html?page=2');
    const styles = await ProductStyles.open(page);
    await styles.row('#products > li', 'margin').locator('.value').click();
    // One step turns 12px into the 13px that the editor must show further down.
    await page.keyboard.press('ArrowUp');
    await page.keyboard.press('Enter');
    // Enter has committed the value and moves on to a name field. Waiting for that field keeps
    // Escape from coming too early.
    await styles.fill('name', '');
    await page.keyboard.press('Escape');

    await styles.row('#products > li', 'border-color').locator('.swatch').click();
    await page.locator('.spectrum-color').hover();
    await page.mouse.down();
    // Ends the drag far outside the colour field, towards the lower left, where the colour is held
    // at black: the file gets #000000.
    await page.mouse.move(0, 799);
    await page.mouse.up();
    await page.keyboard.press('Enter');
    await styles.rule('.card.sale').hover();
    await styles.row('.card.sale', 'border-radius').getByRole('checkbox').click();
    await styles.rule('.card.sale').locator('.disabled').waitFor();

    // The changes so far stay within their lines, so the rule is still where the recorded sheet
    // has it.
    expect(await styles.origin('#products > li')).toBe(`main.css:${lineOf('#products > li')}`);
    await styles.rule('#products > li').locator('a').click();
    const editor = page.locator('.sources .cm-content');
    await expect.poll(() => editor.textContent()).toMatch(/> li \{\s*margin: 13px;\s*border-color: #000000;/);
    await expect.poll(() => editor.textContent()).toContain('/* border-radius: 0; */');

    // The link has put the cursor on the line of the selector, so End leads behind the opening
    // brace and the new declaration becomes the first of the rule.
    await page.keyboard.press('End');
    await page.keyboard.insertText(' top: 7px;');
    await page.locator('#tab-elements').click();
    await styles.row('#products > li', 'top').getByText('7px').waitFor();
  });

  test('takes a step to the file also after a refused save of what the page has already', async ({
    phone,
    open,
  }) => {
    const page = await open('scrutor.html?page=2');
    const styles = await ProductStyles.open(page);
    await styles.rule('#products > li').locator('a').click();
    const editor = page.locator('.sources .cm-content');
    await editor.getByText('#products > li').waitFor();
    await page.keyboard.press('End');
    await page.keyboard.insertText(' top: 7px;');
    // Waits until the typed text has gone to the page. A refusal set earlier could hit that
    // update, but it is meant for the save with Control+S.
    await phone.command('DOM.markUndoableState');
    phone.refuse('CSS.setStyleSheetText', 'Busy');
    await page.keyboard.press('Control+S');
    await page.locator('.drawer').getByText('Busy').waitFor();

    await page.locator('#tab-elements').click();
    await styles.row('#products > li', 'margin').locator('.value').click();
    await page.keyboard.press('ArrowUp');
    await page.keyboard.press('Enter');
    await page.locator('#tab-sources').click();
    // The file must hold both the text whose save was refused and the step made afterwards in the
    // pane.
    await expect.poll(() => editor.textContent()).toMatch(/> li \{ top: 7px;\s*margin: 13px;/);
  });

  test('keeps the links right to what lies behind a declaration that is added', async ({ open }) => {
    const page = await open('scrutor.html?page=2');
    const styles = await ProductStyles.open(page);
    // The first ".card" rule has a link for its media query and one for itself, which is on the
    // next line.
    const links = () =>
      styles
        .rule('.card')
        .locator('[data-uncopyable^="main.css"]')
        .evaluateAll(found => found.map(link => link.getAttribute('data-uncopyable')));
    const line = lineOf('@media (max-width: 600px)');
    expect(await links()).toEqual([`main.css:${line}`, `main.css:${line + 1}`]);
    await styles.rule('.card.sale').getByText('}').click();
    // The colon moves on to the value, and the semicolon commits it and opens the next name field,
    // so one text fills both fields.
    await styles.fill('name', 'top:3px;');
    await styles.fill('name', '');
    // The new declaration adds a line above the media query, so both links move on by one. The
    // rule checked next lies above the addition and keeps its line.
    await expect.poll(links).toEqual([`main.css:${line + 1}`, `main.css:${line + 2}`]);
    expect(await styles.origin('#products > li')).toBe(`main.css:${lineOf('#products > li')}`);
  });

  test('adds a rule to a sheet of its own, and Ctrl+Z takes its declaration back', async ({ open }) => {
    const page = await open('scrutor.html?page=2');
    const styles = await ProductStyles.open(page);
    await page.getByTitle('New Style Rule').click();
    await page.keyboard.type('main .sale');
    await page.keyboard.press('Tab');
    await styles.fill('name', 'top:3px;');
    await styles.fill('name', '');
    await page.keyboard.press('Escape');
    await expect.poll(() => styles.origin('main .sale')).toMatch(/^scrutor-stylesheet:\d+$/);
    await styles.row('main .sale', 'top').waitFor();
    // Control+z must not land in a text field, which would undo its own typing and leave the
    // declaration alone.
    expect(await styles.pane.locator(':focus').count()).toBe(0);
    await page.keyboard.press('Control+z');
    await styles.row('main .sale', 'top').waitFor({ state: 'detached' });
  });

  test('has the order and the marks of the page after a changed selector and a new rule, while the next field is open', async ({
    phone,
    open,
  }) => {
    const page = await open('scrutor.html?page=2');
    const styles = await ProductStyles.open(page);
    // Bound, because the method is called on its own after it has been replaced.
    const answer = phone.answer.bind(phone);
    let last: Promise<unknown> = Promise.resolve();
    // Puts the answers in a queue: a command is answered 40 ms after the one before it is done.
    // Three commands sent at once get their answers after at least 40, 80 and 120 ms, which leaves
    // time to type while the pane still waits.
    phone.answer = (window, command) => {
      const reply = last.then(() => setTimeout(40)).then(() => answer(window, command));
      last = reply;
      return reply;
    };
    // Gives one line per section with its selector and the names of its overridden declarations,
    // such as ".card.sale: border-radius". Several names are joined by commas, and nothing follows
    // the colon if no declaration is lost.
    const outline = () =>
      styles.pane.locator('.styles-section').evaluateAll(sections =>
        sections.map(section => {
          const lost = [...section.querySelectorAll('.overloaded .gravik-css-property')];
          const names = lost.map(({ textContent }) => textContent);
          const isFaded = section.matches('.no-affect') ? ' (faded)' : '';
          return `${section.querySelector('.selector')?.textContent}${isFaded}: ${names}`;
        }),
      );

    await styles.rule('.card').locator('.selector').click();
    await page.keyboard.type('#products .card');
    await page.keyboard.press('Tab');
    await page.keyboard.press('Tab');
    // Leaves the value half typed, so the field is open while the pane takes its new order.
    await styles.fill('value', '14');
    await expect
      .poll(async () => (await outline()).slice(1, 4))
      .toEqual(['#products .card: ', '#products > li: ', '.card.sale: border-radius']);
    // Goes on in the same field: "14" and "5px" must add up to the 145px checked at the end. A
    // field that was rebuilt or lost its text would give something else.
    await page.keyboard.type('5px');
    await page.keyboard.press('Enter');
    await styles.fill('name', '');
    await page.keyboard.press('Escape');

    await page.getByTitle('New Style Rule').click();
    await page.keyboard.type('li');
    await page.keyboard.press('Enter');
    await styles.fill('name', 'width:1px;');
    // The same with a name: "to" stays open while the width before it gets its mark, and "p:2px;"
    // then completes top:2px.
    await styles.fill('name', 'to');
    await expect.poll(async () => (await outline())[5]).toBe('li: width');
    await page.keyboard.type('p:2px;');
    await styles.fill('name', '');
    await page.keyboard.press('Escape');

    await styles.rule('body').locator('.selector').click();
    await page.keyboard.type('html body');
    await page.keyboard.press('Tab');
    await styles.fill('name', '');
    await page.keyboard.press('Escape');

    const shown = await outline();
    expect(shown).toContain('html body: ');
    const row = (tag: string) => page.locator('#elements-content li').filter({ hasText: tag }).first();
    // Selecting another element and coming back builds the pane afresh from the page. The result
    // must equal what the edits had left, in order and in marks.
    await row('<main>').click({ position: { x: 500, y: 8 } });
    // Without this wait the comparison could still read the old sections.
    await styles.rule('.card.sale').waitFor({ state: 'detached' });
    await row('<li class="card sale">').click({ position: { x: 500, y: 8 } });
    await expect.poll(outline).toEqual(shown);
    expect(await styles.row('#products .card', 'width').textContent()).toContain('145px');
    expect(await styles.row('li', 'top').textContent()).toContain('2px');
  });

  test('that still shows the last element opens a new rule when the next one is there, and gives no key to the tree', async ({
    open,
    phone,
  }) => {
    const page = await open('scrutor.html?page=2');
    const styles = await ProductStyles.open(page);
    const answer = phone.answer.bind(phone);
    let comeNow = () => {};
    // The executor runs at once, so comeNow is the real resolve function before a command can ask
    // for it.
    const isTime = new Promise<void>(resolve => {
      comeNow = resolve;
    });
    // Holds back the matched styles until comeNow is called; other commands are answered straight
    // away.
    phone.answer = (window, command) =>
      command.method === 'CSS.getMatchedStylesForNode'
        ? isTime.then(() => answer(window, command))
        : answer(window, command);

    const footer = page.locator('#elements-content li', { hasText: '<footer' });
    await footer.click({ position: { x: 20, y: 8 } });
    // The footer is selected by now, but its styles are held back, so the pane still shows the
    // product's rule and this click lands in it.
    await styles.rule('.card.sale').getByText('}').click();
    // One "h" hides the selected element.
    await page.keyboard.type('width');
    await page.getByTitle('New Style Rule').click();
    await page.keyboard.type('.last');
    await page.keyboard.press('Tab');
    // The selector was typed before the footer's styles were there; the name field has to open
    // after they arrive.
    comeNow();
    await styles.fill('name', 'top:3px;');
    await styles.row('.last', 'top').waitFor();
    // Had the tree taken the "h" of "width", the tag would carry an extra mark here.
    expect(await footer.textContent()).toContain('<footer>');
  });

  test('keeps bad declarations with a warning, and the old selector for a bad one', async ({ open }) => {
    const page = await open('scrutor.html?page=2');
    const styles = await ProductStyles.open(page);
    await styles.rule('.card.sale').getByText('}').click();
    await styles.fill('name', 'colr:red;');
    await styles.fill('name', 'color:bluu;');
    await styles.fill('name', '');
    await page.keyboard.press('Escape');
    for (const [name, warning] of [
      ['colr', 'Unknown property name.'],
      ['color', 'Invalid property value.'],
    ]) {
      await styles.row('.card.sale', name).getByTitle(warning).waitFor();
      // The bad declarations remain as rows, struck out because they have no effect.
      expect(await isStruckOut(styles.row('.card.sale', name))).toBe(true);
    }

    await styles.rule('.card.sale').locator('.selector').click();
    // The bracket is not closed, so the selector is invalid, and the line break acts as Enter. The
    // row is then found under the old selector.
    await page.keyboard.type('a[\n');
    await styles.row('.card.sale', 'colr').waitFor();
  });

  test('opens the field or the picker whose press has ended an edit of the same rule, however quick the reply', async ({
    phone,
    open,
  }) => {
    const page = await open('scrutor.html?page=2');
    const styles = await ProductStyles.open(page);
    await styles.row('.card.sale', 'border-radius').locator('.value').click();
    await page.keyboard.type('1px');
    await styles.row('.card.sale', 'background-color').locator('.gravik-css-property').hover();
    // Pressing the button takes the focus from the value and so ends its edit. The replies arrive
    // before the button is released, and the press must still open the name it began on.
    await page.mouse.down();
    await phone.command('DOM.markUndoableState');
    await page.mouse.up();
    await styles.pane.locator('.editing').getByText('background-color').waitFor();
    await page.keyboard.press('Escape');

    await styles.row('.card.sale', 'border-radius').locator('.value').click();
    await page.keyboard.type('2px');
    // The same with a normal click, which presses and releases without a pause, on a target that
    // opens the colour picker.
    await styles.row('.card.sale', 'background-color').locator('.swatch').click();
    await page.locator('.spectrum-container').waitFor();
  });

  test('opens the field that was pressed, although the one that closes moves it from under the pointer', async ({
    open,
  }) => {
    const page = await open('scrutor.html?page=2');
    const styles = await ProductStyles.open(page);
    const goal = styles.row('.sale::before', 'content').locator('.value');
    const clickGoal = async () => {
      // The 50 ms between press and release leave time for the closing field to shift the rows
      // below it.
      await goal.click({ delay: 50 });
      await styles.pane.locator('.value:focus').getByText('"Sale"').waitFor();
    };
    // The blank row goes.
    await styles.row('.card', 'width').locator('.value').click();
    await page.keyboard.press('Enter');
    // An empty field may have no size and so not count as visible; being attached is enough here.
    await styles.pane.locator('.gravik-css-property:focus').waitFor({ state: 'attached' });
    await clickGoal();
    // The longhands come back.
    const margin = styles.row('#products > li', 'margin');
    // Opens the longhands under the margin. They are hidden while its value is edited, so closing
    // that field pushes the rows below down again, the opposite direction of the first case.
    await margin.locator('.expand-element').click();
    await margin.locator('.value').click();
    await styles.pane.locator('.value:focus').getByText('12px').waitFor();
    await clickGoal();
  });

  test('opens a field under an ancestor whose style changes 50 times a second', async ({ phone, open }) => {
    const page = await open('scrutor.html?page=2');
    const styles = await ProductStyles.open(page);
    // Measured before the changes begin, because the press below goes by coordinates and not by a
    // locator, which would wait for the element to hold still.
    const box = (await styles.row('#products > li', 'margin').locator('.value').boundingBox())!;
    const rebuilds = () => phone.received.filter(({ method }) => method === 'CSS.getMatchedStylesForNode');
    // The first request was made on the way to the product, so its node is an ancestor.
    const { nodeId } = rebuilds()[0].params;
    let changes = 0;
    // An interval of 20 ms makes 50 changes a second, each with a new value.
    const timer = setInterval(() => {
      const value = `left: ${changes++}px`;
      phone.push({ method: 'DOM.attributeModified', params: { nodeId, name: 'style', value } });
    }, 20);
    // Stops the timer also when an expectation fails.
    onTestFinished(() => clearInterval(timer));
    const before = rebuilds().length;
    // At least two more requests must follow, which proves that the changes do make the pane ask
    // again.
    await expect.poll(() => rebuilds().length).toBeGreaterThan(before + 1);

    await page.mouse.move(box.x + 5, box.y + 5);
    await page.mouse.down();
    const pressedAt = changes;
    // Keeps the button down for more than 30 changes, about 600 ms, so that the press spans
    // several of them.
    await expect.poll(() => changes).toBeGreaterThan(pressedAt + 30);
    await page.mouse.up();
    expect(await styles.pane.locator('.editing').textContent()).toBe('12px');
  });

  test('links to the source of a generated sheet while nobody has edited that, or the edit is undone', async ({
    phone,
    open,
  }) => {
    const map = { version: 3, sources: ['a.scss'], sourcesContent: ['\n'.repeat(20)], mappings: 'AAWA' };
    phone.reply('Network.loadResourceForFrontend', {
      result: { statusCode: 200, responseHeaders: {}, content: JSON.stringify(map) },
    });
    const page = await open('scrutor.html?page=2');
    const styles = await ProductStyles.open(page);

    const styleSheetId = 'generated';
    const sourceURL = 'https://shop.test/a.css';
    const range = { startLine: 0, startColumn: 0, endLine: 0, endColumn: 1 };
    const style = (value: string) => ({
      styleId: { styleSheetId },
      range,
      cssProperties: [{ name: 'top', value, status: 'active' }],
    });
    const selectorList = { selectors: [{ value: 'li', range }] };
    const rule = { ruleId: { styleSheetId }, selectorList, origin: 'regular', style: style('0') };
    phone.reply('CSS.getMatchedStylesForNode', {
      result: { matchedCSSRules: [{ rule, matchingSelectors: [0] }] },
    });
    let top = '0';
    // The text changes before the event goes out, so a reader that asks for the sheet because of
    // the event gets the new one.
    const change = (value: string) => {
      top = value;
      phone.push({ method: 'CSS.styleSheetChanged', params: { styleSheetId } });
    };
    // A function, so that the reply is made from the value of top at the time of the question.
    phone.reply('CSS.getStyleSheetText', () => ({ result: { text: `li { top: ${top} }` } }));
    // The event about the changed sheet leaves before the reply to the edit, so the pane must cope
    // with that order.
    phone.reply('CSS.setPropertyText', () => {
      change('1');
      return { result: { style: style('1') } };
    });
    phone.reply('DOM.undo', () => {
      change('0');
      return { result: {} };
    });
    const header = {
      styleSheetId,
      frameId: 'shop',
      hasSourceURL: true,
      sourceURL,
      sourceMapURL: 'a.css.map',
      origin: 'regular',
    };
    phone.push({ method: 'CSS.styleSheetAdded', params: { header } });
    await expect.poll(() => styles.origin('li')).toBe('a.scss:12');

    await styles.row('li', 'top').locator('.value').click();
    await page.keyboard.type('1\n');
    // The edited text no longer fits the source map, so the link falls back to the generated
    // sheet.
    await expect.poll(() => styles.origin('li')).toBe('a.css:1');

    const product = page.locator('#elements-content li.selected');
    // Gives the focus to the tree, so that Control+Z undoes the edit of the page and not typing in
    // a field.
    await product.click({ position: { x: 500, y: 8 } });
    await page.keyboard.press('Control+Z');
    // The text is the original again, so the source map holds once more.
    await expect.poll(() => styles.origin('li')).toBe('a.scss:12');
  });

  test.for([
    ['refuses', { error: { code: -32000, message: 'No styles' } }],
    ['never answers', never],
  ] as const)('stays empty and calm with a backend that %s', async ([, reply], { phone, open }) => {
    // Covers CSS.getMatchedStylesForNode, CSS.getInlineStylesForNode and
    // CSS.getComputedStyleForNode.
    for (const what of ['MatchedStyles', 'InlineStyles', 'ComputedStyle'])
      phone.reply(`CSS.get${what}ForNode`, reply);
    const page = await open('scrutor.html?page=2');
    await page.locator('#tab-elements').click();
    // Waits for the question, since before it an empty pane would prove nothing.
    await phone.command('CSS.getMatchedStylesForNode');
    // With no styles to build on, the button must not bring up a section.
    await page.getByTitle('New Style Rule').click();
    expect(await page.locator('.styles-section').count()).toBe(0);
    await page.locator('.elements-sidebar').getByText('Computed', { exact: true }).click();
    await page.getByLabel('Show inherited').check();
    expect(await page.locator('.styles-section').count()).toBe(0);
  });
});
